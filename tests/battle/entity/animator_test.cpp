// The animation states of heroes and monsters, with the clips of the sample game.
#include "battle/entity/animator.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "battle/weapon/weapon_data.h"
#include "shell/events/views.h"
#include "support/level_run.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class AnimatorTest : public testing::Test {
 protected:
  AnimatorTest() {
    run.Step(3);
    monster = run.World().CreateEntity<MonsterEntity>(100101, {6, 0, -5}, Rotation::identity);
    run.Step(3);
  }
  AniFSMMachine_entity& Machine() { return *monster->AnimComp->AniFSMMachine; }
  int FramesIn(std::string_view state) {  // until the state is left. 100: it stays
    int frames = 0;
    while (Machine().CurStateName() == state && frames < 100) run.Step(), ++frames;
    return frames;
  }

  LevelRun run;
  Ref<MonsterEntity> monster;
};

TEST_F(AnimatorTest, ChangesOnlyToStatesThatMayFollow) {
  const struct {
    bool hero;
    const char *from, *to;
    bool allowed;
  } cases[] = {{true, "AttackEnd", "Skill", false},   {true, "AttackEnd", "Run", true},
               {true, "Continuous", "Run", false},    {true, "Continuous", "Dizzy", true},
               {true, "Dizzy", "Dizzy", true},        {true, "JumpPrev", "Idle", false},
               {true, "Continuous", "Skill06", true}, {false, "Idle", "Victory", false},
               {false, "Idle", "FowardSkill", false}, {false, "Skill01", "Hitted", false}};
  for (const auto& c : cases) {
    AniFSMMachine_entity& machine = c.hero ? *run.Hero().AnimComp->AniFSMMachine : Machine();
    ASSERT_TRUE(machine.ForceState(c.from));
    EXPECT_EQ(machine.ChangeState(c.to), c.allowed) << c.from << " to " << c.to;
    EXPECT_EQ(machine.CurStateName(), c.allowed ? c.to : c.from);
  }
}

TEST_F(AnimatorTest, LeavesDeathOnlyForAForcedIdle) {
  ASSERT_TRUE(Machine().ChangeState("Dead"));
  for (const char* const state : {"Run", "Skill01", "Dead"}) EXPECT_FALSE(Machine().ForceState(state));
  EXPECT_FALSE(Machine().ChangeState("Idle"));
  EXPECT_TRUE(Machine().ForceState("Idle"));
}

TEST_F(AnimatorTest, GoesOnWhenStatesAreRemovedLinkedOrReplaced) {
  Machine().RemoveState("SkillEnd");  // without this state, a skill ends in the history state
  Machine().ForceState("Skill");
  EXPECT_GT(FramesIn("Skill"), 2);
  EXPECT_EQ(Machine().CurStateName(), "Idle");

  EXPECT_FALSE(Machine().CreateTransition("Continuous", "Victory"));  // monsters don't have "Victory"
  EXPECT_TRUE(Machine().CreateTransition("Continuous", "Run"));
  Machine().ForceState("Continuous");
  EXPECT_TRUE(Machine().ChangeState("Run"));

  // The new state gets the name "Idle", and comes back in the old one's place.
  const auto rest = Make<AniFSMState>("Rest", "Dead", *monster);
  Machine().ReplaceState(*Machine().GetState("Idle"), rest, true);
  EXPECT_FALSE(Machine().ChangeState("Idle"));
  Machine().ResumeHistory();
  EXPECT_EQ(Machine().CurStateName(), "Idle");
  run.Step();
  EXPECT_EQ(std::ranges::count(run.Take<LMEvent_AniPlay>(), "Dead", &LMEvent_AniPlay::AniName), 1);
}

TEST_F(AnimatorTest, FiresNothingAfterTheWindUpOfAFlameThrower) {
  int attacks = 0;
  monster->Action_OnAttack = [&] { ++attacks; };
  Machine().Terminate();
  monster->AnimComp->AniFSMMachine = Make<AniFSMMachine_roleFire>(*monster);
  Machine().Initialize();
  EXPECT_TRUE(Machine().ChangeState("AttackPrev"));
  EXPECT_EQ(FramesIn("AttackPrev"), 100);  // its clip would take 17
  EXPECT_EQ(attacks, 0);
  EXPECT_TRUE(Machine().ChangeState("AttackEnd"));
}

TEST_F(AnimatorTest, RunsAsManyWindUpsASecondAsTheAttackSpeedSays) {
  int attacks = 0;
  monster->Action_OnAttack = [&] { ++attacks; };
  const auto windUp = [&](FP rate) {
    Machine().SetAttackAniSpeed(rate, WeaponType::Gun);
    Machine().ForceState("AttackPrev");
    return FramesIn("AttackPrev");
  };
  EXPECT_EQ(windUp(2), 9);  // the first frame that is later than half a second after the first tick
  EXPECT_EQ(windUp(0), 17);
  EXPECT_EQ(attacks, 2);

  // A new model begins with "Idle": the old wind-up fires nothing.
  Machine().ForceState("AttackPrev");
  monster->SetAniObjOver();
  run.Step(30);
  EXPECT_EQ(attacks, 2);
}

TEST_F(AnimatorTest, EndsAStateWithoutAClipAtOnce) {
  Machine().SetAniSpeed("Call", 3);
  Machine().ForceState("Call");
  EXPECT_LE(FramesIn("Call"), 2);
}

TEST_F(AnimatorTest, RunsAStateWhoseClipIsCancelledWithoutShowingIt) {
  const auto shown = [&] {
    run.Take<LMEvent_AniPlay>();
    Machine().ForceState("Hitted");
    EXPECT_GT(FramesIn("Hitted"), 2);
    return std::ranges::count(run.Take<LMEvent_AniPlay>(), "Hitted", &LMEvent_AniPlay::AniName);
  };
  Machine().CancelAni("Hitted", true);
  EXPECT_EQ(shown(), 0);
  Machine().CancelAni("Hitted", false);
  EXPECT_EQ(shown(), 1);
}

TEST_F(AnimatorTest, ReportsWhetherARawClipEndedOrWasLeftEarly) {
  std::vector<std::string> heard;
  const auto play = [&](const std::string& name, const char* clip) {
    Machine().PlayAni({.aniClipName = clip,
                       .isResume = true,
                       .begin = [&heard, name] { heard.push_back(name + " begins"); },
                       .end = [&heard, name] { heard.push_back(name + " ends"); },
                       .abort = [&heard, name](FP) { heard.push_back(name + " breaks off"); }});
  };
  play("first", "Dead");  // 1 s
  run.Step(3);
  play("second", "Hitted");
  EXPECT_FALSE(Machine().ChangeState("Run"));  // not before its end
  run.Step(8);
  EXPECT_THAT(heard, ElementsAre("first begins", "first breaks off", "second begins", "second ends"));
  EXPECT_EQ(Machine().CurStateName(), "Idle");
}

TEST_F(AnimatorTest, PlaysARawClipThatTheEndOfAnotherOneStarts) {
  bool ended = false;
  const auto second = [&] { Machine().PlayAni({.aniClipName = "Dead", .end = [&] { ended = true; }}); };
  Machine().PlayAni({.aniClipName = "Hitted", .isResume = true, .end = second});
  run.Step(15);  // the first clip takes 0.3 s, the second one 1 s
  EXPECT_EQ(Machine().CurStateName(), "RAW");
  run.Step(10);
  EXPECT_TRUE(ended);
}

TEST_F(AnimatorTest, TakesTheLengthOfAWeaponsClipFromItsBaseClip) {
  const std::pair<const char*, const char*> cases[] = {{"GunIdle", "Idle"},
                                                       {"MofaFowardAttackPrev", "FowardAttackPrev"},
                                                       {"BowAttackPrevFoward", "AttackPrev"},
                                                       {"JianpanFowardPrepare", "FowardPrepare"},
                                                       {"ShuangdaoAttack1", "ShuangdaoAttack1"}};
  for (const auto& [clip, base] : cases) EXPECT_EQ(AnimatorComp::TransferAnimName(clip), base);
  EXPECT_EQ(monster->AnimComp->GetClipLen("GunIdle"), 1);
  EXPECT_EQ(monster->AnimComp->GetOwnClipLen("GunIdle"), 0);
}

}  // namespace
