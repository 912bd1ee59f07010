// The hazards of themed rooms, each kind in a hall of 9 x 9 cells.
#include "battle/objects/theme_hazard_turns.h"

#include <gmock/gmock.h>

#include "battle/combat/arena.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

constexpr const char* rows = R"(
[Buff_alone]
iID  iBuffID  sNotes  iOverType  iBuffType  iDizzyChance  iBuffNewType  sAttributes  iTime  sFxId
91   9419     Burnt   0          0          0             0             ""           500    ""
92   9523     Struck  0          0          0             0             ""           500    ""
)";

struct Mechanisms : ArenaTest {
  Mechanisms() : ArenaTest(rows) {
    hall = run.Map().GetRoomInsts()[1];
    middle = hall->GetRoomCenterWorldPos();
    middle.y = 0;
    Hero().DataEntity->ExcuteAttributes("HPMax%", 1000000);
    MoveHeroTo(middle);
    hall->CurLayer = hall->TotalLayer;
    for (MonsterEntity* const monster : run.World().GetMonsters()) monster->DisposeAll();
    hall->SetRoomState(ERoomState::eFight);
  }
  MechanismSystem& System() { return *run.World().GetSystem<MechanismSystem>(); }
  const MechanismList& Put(EMechanismType type) {
    const auto manager = System().m_MechanismRoomDic[1] = Make<CMechanismRoomMgr>(hall, type);
    run.Step();
    MoveHeroTo(middle);
    run.Step();  // the hero is near, so the hazards are on
    return manager->Mechanisms();
  }
  void MoveHeroTo(TSVector place) {  // after a small step: hazards notice heroes only when they move
    Hero().SetPosition(place - TSVector{0.1_fp, 0, 0});
    run.stick = {1, 0};
    run.Step();
    run.stick = {};
    run.Step();
    Hero().SetPosition(place);
  }
  int64_t LostHPWithin(int frames) {
    Heal(Hero());
    Hero().DataEntity->CurrentShield = 0;
    run.Step(frames);
    return LostHP(Hero());
  }
  Ref<CRoomInstance> hall;
};

TEST_F(Mechanisms, AreOnlyAllowedInTheFightsOfTheirThemes) {
  using enum ERoomType;
  const auto served = [](int theme) {
    std::vector<ERoomType> rooms;
    for (const ERoomType room : {eRoomStart, eMonster, eRoomEnd, eBoss, eEvent, eShopping}) {
      if (CMechanismRoomMgr::IsAllowToCreateMechanism(room, theme)) rooms.push_back(room);
    }
    return rooms;
  };
  for (const int theme : {2, 4, 5, 7, 9}) EXPECT_THAT(served(theme), ElementsAre(eMonster, eBoss)) << theme;
  EXPECT_THAT(served(10), ElementsAre(eMonster));
  for (const int theme : {1, 6, 8}) EXPECT_THAT(served(theme), IsEmpty()) << theme;
}

TEST_F(Mechanisms, OfSpikesStrikeOnceInEachTurn) {
  const auto& spikes = Put(EMechanismType::EHill);
  ASSERT_THAT(spikes, SizeIs(6));
  const auto places = [&] {
    std::vector<TSVector> all;
    for (const auto& spike : spikes) all.push_back(spike->Position());
    return all;
  };
  const auto first = places();
  for (const TSVector place : first) EXPECT_TRUE(hall->IsFree(place));
  MoveHeroTo(first[0]);
  EXPECT_EQ(LostHPWithin(26), 0);
  EXPECT_EQ(LostHPWithin(60), 2);
  EXPECT_EQ(places(), first);
  run.Step(90);  // 8 s after the first 3
  EXPECT_NE(places(), first);
}

TEST_F(Mechanisms, AreOffWhileNobodyIsNear) {
  const auto& spikes = Put(EMechanismType::EHill);
  MoveHeroTo(middle + TSVector{0, 0, 60});
  run.Step(2);
  Hero().SetPosition(spikes[0]->Position());  // without a step
  EXPECT_EQ(LostHPWithin(45), 0);
}

// He stands on two tiles, and is hurt like on one.
TEST_F(Mechanisms, OfTilesBurnAHeroOnceASecond) {
  const auto& tiles = Put(EMechanismType::EEarthCore);
  tiles[1]->SetPosition(tiles[0]->Position() + TSVector{0.5_fp, 0, 0});
  for (std::size_t i = 2; i < tiles.size(); ++i) tiles[i]->SetPosition({});
  MoveHeroTo(tiles[0]->Position() + TSVector{0.2_fp, 0, 0});
  EXPECT_EQ(LostHPWithin(33), 2);
  run.Step(20);  // the tiles are gone
  Hero().SetPosition(middle + TSVector{0, 0, 40});
  EXPECT_EQ(LostHPWithin(200), 0);
}

TEST_F(Mechanisms, OfSandPullHeroesAndStrikeInTheMiddle) {
  Put(EMechanismType::EDesert);
  const auto bystander = AddTarget({-1, 0, 0}), far = AddTarget({0, 0, -3});
  Heal(*bystander), Heal(*far);
  MoveHeroTo(middle + TSVector{3, 0, 0});
  const FP before = Hero().Position().DistanceTo(middle);
  run.Step(3);
  EXPECT_LT(Hero().Position().DistanceTo(middle), before - 0.4_fp);  // 4 a second
  EXPECT_EQ(LostHPWithin(30), 4);
  EXPECT_EQ(std::pair(LostHP(*bystander), LostHP(*far)), std::pair(int64_t(4), int64_t(0)));
  System().OnEnterNewMap();
  const TSVector place = Hero().Position();
  run.Step(10);
  EXPECT_EQ(Hero().Position(), place);
}

TEST_F(Mechanisms, OfTheSeaThrowOutBittenHeroes) {
  Put(EMechanismType::EOcean);
  MoveHeroTo(middle + TSVector{1, 0, 0});
  FP farthest = 0;
  for (int i = 0; i < 60; ++i) {
    run.Step();
    farthest = std::max(farthest, Hero().Position().x - middle.x);
  }
  EXPECT_GT(farthest, 2.5_fp);                   // up to the wall
  EXPECT_LT(Hero().Position().x - middle.x, 1);  // it has pulled him in again
}

TEST_F(Mechanisms, OfMagicWarnThenStrikeAndGlow) {
  hall->SetRoomState(ERoomState::ePassed);
  const auto& plates = Put(EMechanismType::EMagic);
  ASSERT_THAT(plates, SizeIs(1));
  MoveHeroTo(plates[0]->Position());
  EXPECT_EQ(LostHPWithin(60), 0);
  hall->SetRoomState(ERoomState::eFight);
  run.Step();
  MoveHeroTo(plates[0]->Position());
  EXPECT_EQ(LostHPWithin(20), 0);
  EXPECT_EQ(LostHPWithin(5), 2);
  EXPECT_EQ(LostHPWithin(60), 1);
}

TEST_F(Mechanisms, EndWithTheirMap) {
  const Ref<MechanismEntity> spike = Put(EMechanismType::EHill)[0];
  run.Map().GotoNextMap(false);
  run.Step(20);
  EXPECT_TRUE(spike->IsDisposed());
  EXPECT_THAT(System().m_MechanismRoomDic, IsEmpty());
}

}  // namespace
