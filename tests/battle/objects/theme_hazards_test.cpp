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
    Hero().DataEntity->ExcuteAttributes("HPMax%", 10000 * percent);  // so that he survives all of it
    MoveHeroTo(middle);
    // A fight without monsters, which doesn't end.
    hall->CurLayer = hall->TotalLayer;
    for (MonsterEntity* const monster : run.World().GetMonsters()) monster->DisposeAll();
    hall->SetRoomState(ERoomState::eFight);
  }
  HazardSystem& System() { return *run.World().GetSystem<HazardSystem>(); }
  const MechanismList& Put(HazardTheme type) {  // into the hall
    const auto manager = System().m_MechanismRoomDic[1] = Make<RoomHazards>(hall, type);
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

TEST_F(Mechanisms, OnlyRoomsWithFightsHaveHazardsAndOnlyInSomeThemes) {
  using enum ERoomType;
  const auto roomsWithHazards = [](int theme) {
    std::vector<ERoomType> rooms;
    for (const ERoomType room : {eRoomStart, eMonster, eRoomEnd, eBoss, eEvent, eShopping}) {
      if (RoomHazards::IsAllowToCreateMechanism(room, theme)) rooms.push_back(room);
    }
    return rooms;
  };
  for (const int theme : {2, 4, 5, 7, 9}) EXPECT_THAT(roomsWithHazards(theme), ElementsAre(eMonster, eBoss)) << theme;
  EXPECT_THAT(roomsWithHazards(int(HazardTheme::EMagic)), ElementsAre(eMonster));
  for (const int theme : {1, 6, 8}) EXPECT_THAT(roomsWithHazards(theme), IsEmpty()) << theme;
}

// A turn lasts for 3 s, and the pause for 8 s. Spikes strike 2 s after the turn has begun.
TEST_F(Mechanisms, SpikesStrikeOnceInEachTurnAndThenMove) {
  const auto& spikes = Put(HazardTheme::EHill);
  ASSERT_THAT(spikes, SizeIs(6));  // 8 for each 100 cells
  const auto places = [&] {
    std::vector<TSVector> all;
    for (const auto& spike : spikes) all.push_back(spike->Position());
    return all;
  };
  const auto firstPlaces = places();
  for (const TSVector place : firstPlaces) EXPECT_TRUE(hall->IsFree(place));
  MoveHeroTo(firstPlaces[0]);
  EXPECT_EQ(LostHPWithin(26), 0);  // with the steps before, this is nearly 2 s
  EXPECT_EQ(LostHPWithin(60), 2);  // a single strike
  EXPECT_EQ(places(), firstPlaces);
  run.Step(5.9s);  // until the next turn
  EXPECT_NE(places(), firstPlaces);
}

TEST_F(Mechanisms, HazardsAreOffWhileNobodyIsNear) {
  const auto& spikes = Put(HazardTheme::EHill);
  MoveHeroTo(middle + TSVector{0, 0, 60});
  run.Step(2);
  Hero().SetPosition(spikes[0]->Position());  // without a step, so he doesn't count as near
  EXPECT_EQ(LostHPWithin(45), 0);
}

TEST_F(Mechanisms, AHeroOnTwoBurningTilesIsHurtOnceASecond) {
  const auto& tiles = Put(HazardTheme::EEarthCore);
  tiles[1]->SetPosition(tiles[0]->Position() + TSVector{0.5_fp, 0, 0});
  for (std::size_t i = 2; i < tiles.size(); ++i) tiles[i]->SetPosition({});
  MoveHeroTo(tiles[0]->Position() + TSVector{0.2_fp, 0, 0});
  EXPECT_EQ(LostHPWithin(33), 2);  // 2.2 s
  run.Step(1.3s);                  // until the tiles are off
  Hero().SetPosition(middle + TSVector{0, 0, 40});
  EXPECT_EQ(LostHPWithin(200), 0);
}

TEST_F(Mechanisms, QuicksandPullsHeroesAndHurtsAllInItsMiddle) {
  constexpr int64_t damage = 4;
  Put(HazardTheme::EDesert);
  const auto monsterInMiddle = AddTarget({-1, 0, 0}), monsterOutside = AddTarget({0, 0, -3});
  Heal(*monsterInMiddle), Heal(*monsterOutside);
  MoveHeroTo(middle + TSVector{3, 0, 0});
  const FP before = Hero().Position().DistanceTo(middle);
  run.Step(3);
  EXPECT_LT(Hero().Position().DistanceTo(middle), before - 0.4_fp);  // 4 m a second
  EXPECT_EQ(LostHPWithin(30), damage);
  EXPECT_EQ(std::pair(LostHP(*monsterInMiddle), LostHP(*monsterOutside)), std::pair(damage, int64_t(0)));
  // When the quicksand disappears, the hero stands still.
  System().OnEnterNewMap();
  const TSVector place = Hero().Position();
  run.Step(600ms);
  EXPECT_EQ(Hero().Position(), place);
}

TEST_F(Mechanisms, ASharkThrowsAHeroOutAndPullsHimInAgain) {
  Put(HazardTheme::EOcean);
  MoveHeroTo(middle + TSVector{1, 0, 0});
  FP farthest = 0;
  for (int i = 0; i < 60; ++i) {
    run.Step();
    farthest = std::max(farthest, Hero().Position().x - middle.x);
  }
  EXPECT_GT(farthest, 2.5_fp);  // up to the wall
  EXPECT_LT(Hero().Position().x - middle.x, 1);
}

TEST_F(Mechanisms, ALightningPlateWarnsThenStrikesAndThenHasACircle) {
  hall->SetRoomState(ERoomState::ePassed);
  const auto& plates = Put(HazardTheme::EMagic);
  ASSERT_THAT(plates, SizeIs(1));
  MoveHeroTo(plates[0]->Position());
  EXPECT_EQ(LostHPWithin(60), 0);  // not after the room's fight
  hall->SetRoomState(ERoomState::eFight);
  run.Step();
  MoveHeroTo(plates[0]->Position());
  EXPECT_EQ(LostHPWithin(20), 0);  // the warning lasts for 1.5 s
  EXPECT_EQ(LostHPWithin(5), 2);   // the strike
  EXPECT_EQ(LostHPWithin(60), 1);  // the circle
}

TEST_F(Mechanisms, HazardsEndWithTheirMap) {
  const Ref<ThemeHazard> spike = Put(HazardTheme::EHill)[0];
  run.Map().GotoNextMap();
  run.Step(1.3s);
  EXPECT_TRUE(spike->IsDisposed());
  EXPECT_THAT(System().m_MechanismRoomDic, IsEmpty());
}

}  // namespace
