// The animation states of heroes and monsters, with the clips of the sample game. ChangeState() refuses a state that
// may not follow the present one. ForceState() only refuses to end "Dead", unless the next state is "Idle".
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
    constexpr int hopper = 100101;  // a monster. In a room without a fight, it stands still
    run.Step(3);
    monster = run.World().CreateEntity<MonsterEntity>(hopper, {6, 0, -5}, Rotation::identity);
    run.Step(3);
  }
  AniFSMMachine_entity& Machine() { return *monster->AnimComp->AniFSMMachine; }
  int FramesUntilItLeaves(std::string_view state) {  // 100: it stays in the state
    EXPECT_EQ(Machine().CurStateName(), state);
    int frames = 0;
    while (Machine().CurStateName() == state && frames < 100) run.Step(), ++frames;
    return frames;
  }

  LevelRun run;
  Ref<MonsterEntity> monster;
};

TEST_F(AnimatorTest, AMachineChangesOnlyToStatesThatMayFollow) {
  struct Case {
    const char *from, *to;
    bool allowed;
  };
  const auto check = [](AniFSMMachine_entity& machine, const Case& c) {
    ASSERT_TRUE(machine.ForceState(c.from));
    EXPECT_EQ(machine.ChangeState(c.to), c.allowed) << c.from << " to " << c.to;
    EXPECT_EQ(machine.CurStateName(), c.allowed ? c.to : c.from);
  };
  const Case ofHeroes[] = {{"AttackEnd", "Skill", false},  {"AttackEnd", "Run", true}, {"Continuous", "Run", false},
                           {"Continuous", "Dizzy", true},  {"Dizzy", "Dizzy", true},   {"JumpPrev", "Idle", false},
                           {"Continuous", "Skill06", true}};
  // Monsters have neither "Victory" nor "FowardSkill".
  const Case ofMonsters[] = {
      {"Idle", "Victory", false}, {"Idle", "FowardSkill", false}, {"Skill01", "Hitted", false}, {"Idle", "Run", true}};
  for (const Case& c : ofHeroes) check(*run.Hero().AnimComp->AniFSMMachine, c);
  for (const Case& c : ofMonsters) check(Machine(), c);
}

TEST_F(AnimatorTest, OnlyAForcedIdleEndsDeath) {
  ASSERT_TRUE(Machine().ChangeState("Dead"));
  for (const char* const state : {"Run", "Skill01", "Dead"}) EXPECT_FALSE(Machine().ForceState(state));
  EXPECT_FALSE(Machine().ChangeState("Idle"));
  EXPECT_TRUE(Machine().ForceState("Idle"));
}

TEST_F(AnimatorTest, ASkillEndsInTheHistoryStateIfTheMachineHasNoSkillEnd) {
  Machine().RemoveState("SkillEnd");
  Machine().ForceState("Skill");
  EXPECT_GT(FramesUntilItLeaves("Skill"), 2);
  EXPECT_EQ(Machine().CurStateName(), "Idle");  // the history state is "Run" while the monster walks, and else "Idle"
}

TEST_F(AnimatorTest, ANewTransitionLetsAStateFollow) {
  Machine().ForceState("Continuous");
  EXPECT_FALSE(Machine().ChangeState("Run"));
  EXPECT_TRUE(Machine().CreateTransition("Continuous", "Run"));
  EXPECT_TRUE(Machine().ChangeState("Run"));
  EXPECT_FALSE(Machine().CreateTransition("Continuous", "Victory"));  // monsters don't have "Victory"
}

// After an attack, a hit or a stun, the machine resumes the history state. That is "Idle" for a monster that stands. A
// state that replaces "Idle" gets its name, and so it is resumed in its place.
TEST_F(AnimatorTest, AStateThatReplacesIdleIsTheHistoryStateWithAnotherClip) {
  const auto lyingDown = Make<AniFSMState>("LyingDown", "Dead", *monster);  // the name, and the clip
  constexpr bool mayFollowNoState = true;
  Machine().ForceState("Continuous");
  Machine().ReplaceState(*Machine().GetState("Idle"), lyingDown, mayFollowNoState);
  EXPECT_FALSE(Machine().ChangeState("Idle"));  // since it may follow no state
  Machine().ResumeHistory();
  EXPECT_EQ(Machine().CurStateName(), "Idle");
  run.Step();
  EXPECT_EQ(std::ranges::count(run.Take<LMEvent_AniPlay>(), "Dead", &LMEvent_AniPlay::AniName), 1);
}

TEST_F(AnimatorTest, TheWindUpOfAFlameThrowerFiresNothingAndLastsUntilAnotherState) {
  int attacks = 0;
  monster->Action_OnAttack = [&] { ++attacks; };
  Machine().Terminate();
  monster->AnimComp->AniFSMMachine = Make<AniFSMMachine_roleFire>(*monster);  // of monsters that spit fire
  Machine().Initialize();
  EXPECT_TRUE(Machine().ChangeState("AttackPrev"));
  EXPECT_EQ(FramesUntilItLeaves("AttackPrev"), 100);  // its clip would take 17
  EXPECT_EQ(attacks, 0);
  EXPECT_TRUE(Machine().ChangeState("AttackEnd"));
}

TEST_F(AnimatorTest, AWindUpTakesASecondDividedByTheAttackSpeed) {
  int attacks = 0;
  monster->Action_OnAttack = [&] { ++attacks; };
  const auto framesOfWindUp = [&](FP attacksPerSecond) {
    Machine().SetAttackAniSpeed(attacksPerSecond, WeaponType::Gun);
    Machine().ForceState("AttackPrev");
    return FramesUntilItLeaves("AttackPrev");
  };
  EXPECT_EQ(framesOfWindUp(2), 9);   // the first frame that is later than half a second after the first tick
  EXPECT_EQ(framesOfWindUp(0), 17);  // 0 means one attack a second
  EXPECT_EQ(attacks, 2);
}

TEST_F(AnimatorTest, AWindUpFiresNothingIfTheViewGetsAnotherModel) {
  int attacks = 0;
  monster->Action_OnAttack = [&] { ++attacks; };
  Machine().ForceState("AttackPrev");
  monster->SetAniObjOver();  // the view has another model, so the states begin anew
  run.Step(2s);
  EXPECT_EQ(attacks, 0);
}

TEST_F(AnimatorTest, AStateWithoutAClipEndsAtOnce) {
  ASSERT_EQ(monster->AnimComp->GetClipLen("Call"), 0);
  Machine().SetAniSpeed("Call", 3);  // has no effect
  Machine().ForceState("Call");
  EXPECT_LE(FramesUntilItLeaves("Call"), 2);
}

TEST_F(AnimatorTest, AStateWithACancelledClipTakesItsTimeButShowsNothing) {
  const auto countShownClips = [&] {
    run.Take<LMEvent_AniPlay>();
    Machine().ForceState("Hitted");
    EXPECT_GT(FramesUntilItLeaves("Hitted"), 2);
    return std::ranges::count(run.Take<LMEvent_AniPlay>(), "Hitted", &LMEvent_AniPlay::AniName);
  };
  constexpr bool isCancelled = true;
  Machine().CancelAni("Hitted", isCancelled);
  EXPECT_EQ(countShownClips(), 0);
  Machine().CancelAni("Hitted", !isCancelled);
  EXPECT_EQ(countShownClips(), 1);
}

// A raw clip is played by its name, and needs no state for it.
TEST_F(AnimatorTest, ARawClipReportsWhetherItEndedOrWasLeftEarly) {
  std::vector<std::string> reports;
  const auto play = [&](const std::string& name, const char* clip) {
    Machine().PlayAni({.aniClipName = clip,
                       .isResume = true,  // "Idle" follows
                       .begin = [&reports, name] { reports.push_back(name + " begins"); },
                       .end = [&reports, name] { reports.push_back(name + " ends"); },
                       .abort = [&reports, name](FP) { reports.push_back(name + " breaks off"); }});
  };
  play("first", "Dead");  // 0.8 s
  run.Step(3);
  play("second", "Hitted");                    // 0.3 s
  EXPECT_FALSE(Machine().ChangeState("Run"));  // without canAbort, only another raw clip may end it early
  run.Step(500ms);
  EXPECT_THAT(reports, ElementsAre("first begins", "first breaks off", "second begins", "second ends"));
  EXPECT_EQ(Machine().CurStateName(), "Idle");
}

TEST_F(AnimatorTest, ARawClipCanStartWhenAnotherOneEnds) {
  bool ended = false;
  const auto second = [&] { Machine().PlayAni({.aniClipName = "Dead", .end = [&] { ended = true; }}); };
  Machine().PlayAni({.aniClipName = "Hitted", .isResume = true, .end = second});
  run.Step(1s);  // the first clip takes 0.3 s, the second one 0.8 s
  EXPECT_EQ(Machine().CurStateName(), "RAW");
  run.Step(600ms);
  EXPECT_TRUE(ended);
}

TEST_F(AnimatorTest, TheClipOfAWeaponHasTheLengthOfItsBaseClip) {
  // The clip of a weapon has the name of its base clip in its own. Other clips have no base clip.
  const std::pair<const char*, const char*> cases[] = {{"GunIdle", "Idle"},
                                                       {"MofaFowardAttackPrev", "FowardAttackPrev"},
                                                       {"BowAttackPrevFoward", "AttackPrev"},
                                                       {"JianpanFowardPrepare", "FowardPrepare"},
                                                       {"ShuangdaoAttack1", "ShuangdaoAttack1"}};
  for (const auto& [clip, base] : cases) EXPECT_EQ(AnimatorComp::TransferAnimName(clip), base);
  constexpr FP length = 2.5_fp;
  monster->AnimComp->SetClipLen("Idle", length);
  EXPECT_EQ(monster->AnimComp->GetClipLen("GunIdle"), length);
  EXPECT_EQ(monster->AnimComp->GetOwnClipLen("GunIdle"), 0);
}

}  // namespace
