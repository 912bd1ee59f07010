// Food that the hero eats out of his bag. Each piece heals, or gives an attribute, or stays in the bag.
#include "battle/combat/foods.h"

#include <gmock/gmock.h>

#include "battle/combat/entity_data.h"
#include "config/tables/constants.h"
#include "proto/battle_room.h"
#include "proto/enums.h"
#include "proto/frame_sync.h"
#include "shell/events/effects.h"
#include "shell/events/network.h"
#include "shell/events/reports.h"
#include "support/level_run.h"
#include "support/sample_game.h"
#include "support/table_rows.h"

using items::bread, items::pumpkinSoup;

namespace {

constexpr int healOfBread = 50;
constexpr int soup = 9102;          // heals 5 HP each second, for 10 s
constexpr int candy = 9103;         // heals 5 HP in each frame, for 0.5 s
constexpr int spice = 9101;         // 20 % more damage of critical hits, for 2 s
constexpr int tea = 9104;           // 5 points more for the shield, for 2 s
constexpr int coffee = 9105;        // 20 % more speed, for 2 s
constexpr int wine = 9106;          // 20 % less speed, for 2 s
constexpr int rottenApple = 9107;   // takes 30 HP
constexpr int sleepingPill = 9108;  // takes more energy than the hero has
constexpr Duration longerThanSoup = 13s;

// An item with one effect.
std::string FoodRow(int id, std::string_view effect, int ms) {
  return TableRow("Item", {{"iID", id}, {"sValues", id}}) +
         TableRow("Buff_alone", {{"iID", id}, {"iBuffID", id}, {"sAttributes", effect}, {"iTime", ms}});
}
const std::string rows = FoodRow(soup, "HPRecover + 1000/5", 10000) + FoodRow(candy, "HPRecover + 5", 500) +
                         FoodRow(spice, "CritDamage% + 20", 2000) + FoodRow(tea, "ShieldMax + 5", 2000) +
                         FoodRow(coffee, "MoveSpeed% + 20", 2000) + FoodRow(wine, "MoveSpeed% - 20", 2000) +
                         FoodRow(rottenApple, "HPRecover - 30", 0) + FoodRow(sleepingPill, "MPRecover - 99999", 0);

struct FoodsTest : testing::Test {
  LevelRun run{[] { AddToSampleGame(rows); }};
  FoodsTest() {
    run.Step(4s);  // the hero has appeared
    Hero().SetHPValue(100);
  }
  Player& Hero() { return run.Hero(); }
  void Eat(int food) {  // as the bar of the bag does
    constexpr int placeInBag = 0;
    Hero().FoodBuffComp->AddFoodBuff(food, food, placeInBag);
  }
  std::size_t PiecesTakenFromBag() {  // since the last call
    run.Step();
    return run.Take<LMEvent_ChangeBagItem>().size();
  }
  void JoinTeam() {
    run.SetTeamBattle();
    run.World().CreateEntity<Player>(heroes::ranger, {8, 0, -5}, Rotation::identity)->InitWeapon();
    StepInTeam(3);
  }
  // Also stands in for the battle server, which sends each input back.
  void StepInTeam(int frames) {
    for (; frames > 0; --frames) {
      run.Step();
      for (const auto& sent : run.Take<LMEvent_SendUdpSyncData>()) {
        const Ref input(dynamic_cast<TFrameOnePlayerInput*>(sent.tarsMsg.Get()));
        if (!input) continue;
        const auto frame = Make<TOneGroupFrameData>();
        frame->FrameID = input->FrameID;
        frame->FrameData = {input};
        const auto push = Make<TNotifySync>();
        push->OneGroupFrameData = {frame};
        GameMgr::DispatchEvent(NetEvent::OnServerFrame, 0, {push});
      }
    }
  }
};

TEST_F(FoodsTest, SomeFoodHealsForAWhile) {
  Eat(soup);
  run.Step(longerThanSoup);
  EXPECT_EQ(Hero().HPValue(), 100 + 10 * 5);
  Eat(candy);
  run.Step(1s);
  EXPECT_EQ(Hero().HPValue(), 150 + 7 * 5);  // 0.5 s end in the eighth frame, which heals no more
}

TEST_F(FoodsTest, PumpkinSoupGivesAttackForThirtySeconds) {
  const auto attack = [&] { return Hero().DataEntity->attribute->AttackValue.Value(); };
  const int64_t before = attack();
  for (int helping = 0; helping < 2; ++helping) {
    Eat(pumpkinSoup);
    run.Step(29.9s);
    EXPECT_EQ(attack(), before + 10);
    run.Step(0.3s);
    EXPECT_EQ(attack(), before);
  }
}

TEST_F(FoodsTest, ADeadHeroEatsNothing) {
  JoinTeam();
  run.Kill(Hero());
  Eat(bread);
  Eat(pumpkinSoup);
  EXPECT_EQ(PiecesTakenFromBag(), 0);
}

// Bread heals in the next logic frame, which may come late in a team. More food would end it before.
TEST_F(FoodsTest, FoodThatHealsAtOnceIsOnlyEatenWhenTheLastPieceHasHealed) {
  constexpr int porridge = 5101;  // heals like bread
  Eat(bread);
  Eat(bread);
  Eat(porridge);
  EXPECT_EQ(PiecesTakenFromBag(), 1);
  run.Step(300ms);  // the first piece has healed by then
  EXPECT_EQ(Hero().HPValue(), 100 + healOfBread);
  Eat(bread);
  EXPECT_EQ(PiecesTakenFromBag(), 1);
  run.Step(300ms);
  EXPECT_EQ(Hero().HPValue(), 100 + 2 * healOfBread);
}

TEST_F(FoodsTest, FoodThatIsStillAtWorkIsOnlyEatenAgainIfItHealsLonger) {
  Eat(pumpkinSoup);
  EXPECT_EQ(PiecesTakenFromBag(), 1);
  Eat(pumpkinSoup);  // would neither give more attack nor last longer
  EXPECT_EQ(PiecesTakenFromBag(), 0);

  Eat(soup);
  run.Step(5s);
  EXPECT_EQ(Hero().HPValue(), 100 + 5 * 5);
  Eat(soup);
  EXPECT_EQ(PiecesTakenFromBag(), 2);
  run.Step(longerThanSoup);
  EXPECT_EQ(Hero().HPValue(), 100 + (5 + 10) * 5);
}

TEST_F(FoodsTest, TheHeroIsOnlyHeardEatingWhenHeEats) {
  constexpr int eatingSound = 20035;
  Eat(pumpkinSoup);
  Eat(pumpkinSoup);  // stays in the bag, since the first one is still at work
  run.Step();
  EXPECT_EQ(std::ranges::count(run.Take<LMEvent_L2M_PlaySound>(), eatingSound, &LMEvent_L2M_PlaySound::SoundId), 1);
}

TEST_F(FoodsTest, SoupGivesNothingForTheTimeInWhichTheHeroWasDead) {
  JoinTeam();
  Eat(soup);
  run.Kill(Hero());
  StepInTeam(FramesOf(longerThanSoup));
  Hero().OnRevive();
  StepInTeam(10);
  EXPECT_EQ(Hero().HPValue(), 1);
}

TEST_F(FoodsTest, FoodCanChangeAttributesForAWhile) {
  CEntityData& own = *Hero().DataEntity;
  const auto criticalDamage = [&] { return own.attribute->CritValue.ValueLong(); };
  const auto maxShield = [&] { return own.GetMaxShield(); };
  const auto shield = [&] { return int64_t(own.CurrentShield); };
  const auto speed = [&] { return own.attribute->MoveSpeedPercent.ValueLong(); };
  const struct {
    int food;
    std::function<int64_t()> read;
    int64_t change;
  } cases[] = {{spice, criticalDamage, 20 * percent},
               {tea, maxShield, 5},
               {tea, shield, 5},
               {coffee, speed, 20 * percent},
               {wine, speed, -20 * percent}};
  const auto expectChanges = [&] {
    for (const auto& [food, read, change] : cases) {
      SCOPED_TRACE(food);
      const int64_t before = read();
      Eat(food);
      StepInTeam(5);
      EXPECT_EQ(read(), before + change);
      StepInTeam(FramesOf(2s));
      EXPECT_EQ(read(), before);
    }
  };
  expectChanges();
  JoinTeam();
  expectChanges();
}

TEST_F(FoodsTest, BadFoodTakesHpAndEnergy) {
  Hero().DataEntity->CurrentShield = 0;  // it would stop some damage
  Eat(rottenApple);
  Eat(sleepingPill);
  run.Step(300ms);
  EXPECT_EQ(Hero().HPValue(), 100 - 30);
  EXPECT_EQ(Hero().DataEntity->CurrentMP, 0);
}

}  // namespace
