// The hazards of themed rooms. No level has any, so each test puts one kind into a hall of 9 x 9 cells.
#include "battle/objects/theme_hazard_turns.h"

#include <gmock/gmock.h>

#include "battle/combat/arena.h"
#include "support/sample_game.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

struct ThemeHazards : ArenaTest {
  ThemeHazards() : ArenaTest("") {
    hall = run.Map().GetRoomInsts()[1];
    middle = hall->GetRoomCenterWorldPos();
    middle.y = 0;
    Hero().DataEntity->ExcuteAttributes("HPMax%", 10000 * percent);  // so that he survives all of it
    PlaceHero(middle);
    // A fight without monsters, which doesn't end: nobody can die, and no other wave comes.
    hall->CurLayer = hall->TotalLayer;
    for (MonsterEntity* const monster : run.World().GetMonsters()) monster->DisposeAll();
    hall->SetRoomState(ERoomState::eFight);
  }
  HazardSystem& System() { return *run.World().GetSystem<HazardSystem>(); }
  void RemoveHazards() { System().OnEnterNewMap(); }
  const MechanismList& Put(HazardTheme theme) {
    constexpr int anyKey = 1;
    const auto hazards = System().m_MechanismRoomDic[anyKey] = RoomHazards::CreateMechanismRoomMgr(hall, int(theme));
    run.Step(2);  // creates them, and begins their first turn
    PlaceHero(middle);
    run.Step();  // switches them on, since a hero is near
    run.LetObjectsNotice(Hero());
    return hazards->Mechanisms();
  }
  void PlaceHero(TSVector place) {
    Hero().SetPosition(place);
    run.LetObjectsNotice(Hero());
  }
  int64_t LostHPWithin(Duration time) {
    Heal(Hero());
    Hero().DataEntity->CurrentShield = 0;  // it would take the damage
    run.Step(time);
    return LostHP(Hero());
  }
  Ref<CRoomInstance> hall;
};

TEST_F(ThemeHazards, OnlyRoomsWithFightsHaveHazardsAndOnlyInSomeThemes) {
  using enum ERoomType;
  using enum HazardTheme;
  const auto roomsWithHazards = [](auto theme) {
    std::vector<ERoomType> rooms;
    for (const ERoomType room : {eRoomStart, eMonster, eRoomEnd, eBoss, eEvent, eShopping}) {
      if (RoomHazards::IsAllowToCreateMechanism(room, int(theme))) rooms.push_back(room);
    }
    return rooms;
  };
  for (const auto theme : {EHill, EDesert, EEarthCore, EOcean, EBiohazard}) {
    EXPECT_THAT(roomsWithHazards(theme), ElementsAre(eMonster, eBoss)) << int(theme);
  }
  EXPECT_THAT(roomsWithHazards(EMagic), ElementsAre(eMonster));
  for (const int theme : {1, int(EIce), 8})  // 1 and 8 aren't in HazardTheme
    EXPECT_THAT(roomsWithHazards(theme), IsEmpty()) << theme;
}

// A turn lasts for 3 s, and the pause after it for 8 s. Spikes strike 2 s after the turn has begun, and take 2 HP.
TEST_F(ThemeHazards, SpikesStrikeOnceInEachTurnAndThenMove) {
  const auto& spikes = Put(HazardTheme::EHill);
  ASSERT_THAT(spikes, SizeIs(6));  // 8 for each 100 cells. The hall has 81
  const auto places = [&] {
    std::vector<TSVector> all;
    for (const auto& spike : spikes) all.push_back(spike->Position());
    return all;
  };
  const auto expectOneStrike = [&] {  // a turn has just begun
    PlaceHero(spikes[0]->Position());
    EXPECT_EQ(LostHPWithin(1.8s), 0);
    EXPECT_EQ(LostHPWithin(4s), 2);  // until some time in the pause
  };
  const auto firstPlaces = places();
  for (const TSVector place : firstPlaces) EXPECT_TRUE(hall->IsFree(place));  // not in a wall or an object
  expectOneStrike();
  EXPECT_EQ(places(), firstPlaces);
  ASSERT_TRUE(run.StepUntil([&] { return places() != firstPlaces; }, 6s));
  expectOneStrike();
}

TEST_F(ThemeHazards, SpikesComeOutInAllPartsOfTheRoom) {
  std::map<std::pair<int, int>, int> spikesIn;  // by column and row of a block with 3 x 3 cells
  constexpr int turns = 300;
  for (int turn = 0; turn < turns; ++turn) {
    for (const auto& spike : Put(HazardTheme::EHill)) {
      const Vector2Int cell = hall->GetRoomXY(spike->Position());
      ++spikesIn[{cell.x / 3, cell.y / 3}];
    }
    RemoveHazards();
  }
  EXPECT_THAT(spikesIn, SizeIs(9));
  // There are 6 spikes for 9 blocks. So each block has one about every other turn, or more often.
  for (const auto& [block, count] : spikesIn) EXPECT_GT(count, 0.45 * turns) << block.first << ' ' << block.second;
}

TEST_F(ThemeHazards, HazardsAreOffWhileNobodyIsNear) {
  const auto& spikes = Put(HazardTheme::EHill);
  const TSVector farAway = middle + TSVector{0, 0, 60};
  PlaceHero(farAway);
  run.Step(2);  // switches them off
  // Unlike PlaceHero(), this doesn't tell the hazards that he is there. So they stay off, though spikes could hit him.
  Hero().SetPosition(spikes[0]->Position());
  EXPECT_EQ(LostHPWithin(3s), 0);  // a whole turn
}

TEST_F(ThemeHazards, AHeroOnTwoBurningTilesIsHurtOnceASecond) {
  const auto& tiles = Put(HazardTheme::EEarthCore);
  tiles[1]->SetPosition(tiles[0]->Position() + TSVector{0.5_fp, 0, 0});
  for (std::size_t i = 2; i < tiles.size(); ++i) tiles[i]->SetPosition({});  // far from the hero
  PlaceHero(tiles[0]->Position() + TSVector{0.2_fp, 0, 0});                  // on both tiles
  run.Step();                                                                // the first burn
  for (int second = 0; second < 2; ++second) EXPECT_EQ(LostHPWithin(1.05s), 1);
}

TEST_F(ThemeHazards, BurningTilesForgetTheHeroWhenTheyMove) {
  const auto& tiles = Put(HazardTheme::EEarthCore);
  const TSVector place = tiles[0]->Position();
  PlaceHero(place);
  EXPECT_GT(LostHPWithin(3s), 0);
  ASSERT_TRUE(run.StepUntil([&] { return tiles[0]->Position() != place; }));
  EXPECT_EQ(LostHPWithin(3s), 0);  // he still stands where the tile was
}

TEST_F(ThemeHazards, QuicksandPullsHeroesAndHurtsAllInItsMiddle) {
  constexpr int64_t damage = 4;
  constexpr double pull = 4 * 0.066;  // m in a frame: 4 m a second
  Put(HazardTheme::EDesert);
  const auto monsterInMiddle = AddTarget({-1, 0, 0}), monsterOutside = AddTarget({0, 0, -3});
  PlaceHero(middle + TSVector{3, 0, 0});
  run.Step();
  const FP before = Hero().Position().DistanceTo(middle);
  run.Step();
  EXPECT_NEAR((before - Hero().Position().DistanceTo(middle)).ToFloat(), pull, 0.001);
  EXPECT_EQ(LostHPWithin(2s), damage);  // it strikes 1 s after the hero has come to the middle
  EXPECT_EQ(std::pair(LostHP(*monsterInMiddle), LostHP(*monsterOutside)), std::pair(damage, int64_t(0)));
}

TEST_F(ThemeHazards, AHeroShootsWhileQuicksandPullsHim) {
  Hero().WeaponComp->OnPickWeapon(weapons::pistol, {.createPos = middle});
  Put(HazardTheme::EDesert);
  PlaceHero(middle + TSVector{3, 0, 0});
  GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
      {.isInputFire = true, .touchState = int(InputUIEventType::PressDown)});  // a tap
  run.Step(200ms);
  ASSERT_GT(Hero().Position().DistanceTo(middle), 1) << "it still pulls him";
  EXPECT_THAT(Bullets(), SizeIs(1));
}

TEST_F(ThemeHazards, QuicksandReleasesTheHeroWhenItDisappears) {
  Put(HazardTheme::EDesert);
  PlaceHero(middle + TSVector{3, 0, 0});
  run.Step(2);  // it pulls him
  RemoveHazards();
  const TSVector place = Hero().Position();
  ASSERT_GT(place.DistanceTo(middle), 2);  // so it would still pull him
  run.Step(600ms);
  EXPECT_EQ(Hero().Position(), place);
}

TEST_F(ThemeHazards, ASharkThrowsAHeroOutAndPullsHimInAgain) {
  Put(HazardTheme::EOcean);
  const auto distance = [&] { return Hero().Position().x - middle.x; };
  Hero().DataEntity->CurrentShield = 0;
  ASSERT_TRUE(run.StepUntil([&] { return LostHP(Hero()) > 0; }, 2s));
  EXPECT_TRUE(run.StepUntil([&] { return distance() > 2.5_fp; }, 200ms));  // up to the wall, with 16 m a second
  EXPECT_TRUE(run.StepUntil([&] { return distance() < 1; }, 1s));
}

TEST_F(ThemeHazards, ALightningPlateWarnsThenStrikesAndThenHasACircle) {
  const auto& plates = Put(HazardTheme::EMagic);
  ASSERT_THAT(plates, SizeIs(1));
  PlaceHero(plates[0]->Position());
  EXPECT_EQ(LostHPWithin(1.4s), 0);  // the warning lasts for 1.5 s
  EXPECT_EQ(LostHPWithin(300ms), 2);
  EXPECT_EQ(LostHPWithin(4s), 1);  // the circle of lightning has 2 s, and hurts after the first one
}

// Only spikes and burning tiles go on after the fight.
TEST_F(ThemeHazards, QuicksandSharksAndPlatesDoNotStrikeAfterTheFight) {
  for (const auto theme : {HazardTheme::EDesert, HazardTheme::EOcean, HazardTheme::EMagic}) {
    SCOPED_TRACE(int(theme));
    Put(theme);
    EXPECT_GT(LostHPWithin(3s), 0);
    RemoveHazards();
    hall->SetRoomState(ERoomState::ePassed);
    Put(theme);
    EXPECT_EQ(LostHPWithin(3s), 0);
    RemoveHazards();
    hall->SetRoomState(ERoomState::eFight);
  }
}

TEST_F(ThemeHazards, HazardsEndWithTheirMap) {
  const Ref<ThemeHazard> spike = Put(HazardTheme::EHill)[0];
  run.Map().GotoNextMap();
  run.Step(2s);  // until the next map is there
  EXPECT_TRUE(spike->IsDisposed());
  EXPECT_THAT(System().m_MechanismRoomDic, IsEmpty());
}

}  // namespace
