// The hero's active skill, passive skills, and the areas that hurt, on the sample level.
#include <gmock/gmock.h>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/level/room_instance.h"
#include "battle/skill/area_effects.h"
#include "battle/skill/passive_spell.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_agent.h"
#include "battle/skill/skill_comp.h"
#include "battle/world/physics_objects.h"
#include "battle/world/view_states.h"
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "support/failures.h"
#include "support/level_run.h"
#include "support/sample_game.h"
#include "view/controls/skill_btns.h"

using testing::ElementsAre;
using testing::FloatNear;
using testing::IsEmpty;
using testing::Pair;
using testing::SizeIs;

namespace {

// Active skills of the sample game. The hero has the first one. It has a blast that slows, lightning, a helper and a
// bullet, lasts 1 s, and can start again after 8 s. The second one has a buff, a charge that hurts, and bullets from
// the sky. It lasts 0.8 s.
constexpr int burst = 10011, onslaught = 10021;
constexpr int burstBullet = 80001002;
constexpr int strong = 5001, stunned = 5002, slowed = 5004, excited = 5008;  // buffs

struct SkillsTest : testing::Test {
  LevelRun run;
  SkillsTest() { run.EnterHall(); }
  CRoomInstance& Hall() { return *run.Map().GetRoomInsts()[1]; }
  Entity& Dummy() { return *Hall().GetCurRoomMonsters()[0]; }
  Ref<EffectEntity> CreateArea(EffectArgs args) {
    args.caller = &run.Hero();
    return run.World().CreateEffect(args);
  }
  Skill& ActiveSkill() { return *run.Hero().SkillComp->SkillList[0]; }
  std::vector<int> TakeBullets() {  // the ids of those that were fired since the last call
    std::vector<int> ids;
    for (const auto& event : run.Take<LMEvent_BindView>()) {
      if (event.Entity->TypeEntity == ETypeEntity::Bullet) ids.push_back(event.Entity->IDType);
    }
    return ids;
  }
  // Gives the hero a skill with a charge, and space enough for it and the jump that follows.
  void PrepareCharge() {
    run.Hero().SkillComp->ChangeActiveSkill(onslaught);
    run.Hero().SetPosition(run.Hero().Position() + TSVector{0, 0, 3});
  }
};

// Then the view follows him, and not the stick. This skill charges, and then jumps.
TEST_F(SkillsTest, TheViewLearnsOfEachStepThatASkillMakes) {
  PrepareCharge();
  const Player& hero = run.Hero();
  run.Step(1, SkillBtns::ActiveSkill);
  int steps = 0;
  EntityViewState shown;
  for (int frame = 0; frame < 15; ++frame) {  // the skill takes 0.8 s
    const TSVector before = hero.Position();
    run.Step();
    hero.FillViewState(shown);
    if (hero.Position() == before) continue;
    ++steps;
    EXPECT_TRUE(shown.isMovedBySkill) << frame;
  }
  EXPECT_GE(steps, 6 + 3);  // of the charge, and of the jump
  EXPECT_FALSE(shown.isMovedBySkill);
}

TEST_F(SkillsTest, TheButtonStartsTheActiveSkill) {
  Dummy().SetPosition(run.Hero().Position() + TSVector{0, 0, 1});
  const int64_t healthy = Dummy().HPValue();
  run.Take<LMEvent_SkillStart>(), TakeBullets();
  run.Step(1, SkillBtns::ActiveSkill);
  const auto starts = run.Take<LMEvent_SkillStart>();
  ASSERT_THAT(starts, SizeIs(1));
  EXPECT_EQ(starts[0].Time, 1);  // s that the skill lasts
  run.Step(4);                   // until the blast has hit the dummy
  EXPECT_LT(Dummy().HPValue(), healthy);
  EXPECT_TRUE(Dummy().GetBuffByID(slowed));
  Dummy().SetHPValue(healthy);
  Dummy().SetPosition(run.Hero().Position() + TSVector{0, 0, 3});  // the blast doesn't reach as far
  run.Step(500ms);                                                 // until the skill's bullet has hit the dummy
  EXPECT_THAT(TakeBullets(), ElementsAre(burstBullet));
  EXPECT_LT(Dummy().HPValue(), healthy);
  run.Step(1s);  // until it is over
  EXPECT_EQ(ActiveSkill().state, SkillState::STOPED);
  EXPECT_THAT(run.World().GetEntities<EffectEntity>(), IsEmpty());
}

// The clip "Skill01" takes 0.5 s, and the skill 1 s. The hero has a blade, so his attack is the state "Skill".
TEST_F(SkillsTest, TheHeroShowsTheGestureOfHisSkillUntilItIsOverOrHeWalksOrAttacks) {
  const auto walk = [&] { run.stick = {1, 0}; };
  const auto attack = [] {
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
        {.isInputFire = true, .touchState = int(InputUIEventType::PressDown)});
  };
  const struct {
    const char* what;
    std::function<void()> act;  // what the player does when the gesture has been shown for two frames
    int framesOfGesture;
    std::string_view nextState;
  } cases[] = {{"nothing", [] {}, 7, "Idle"}, {"he walks", walk, 2, "Run"}, {"he attacks", attack, 2, "Skill"}};
  const auto state = [&] { return run.Hero().AnimComp->AniFSMMachine->CurStateName(); };
  for (const auto& [what, act, framesOfGesture, nextState] : cases) {
    run.Hero().SkillComp->ChangeActiveSkill(burst);  // a new one has no cooldown
    run.Step(1, SkillBtns::ActiveSkill);
    run.Step();
    int frames = 0;
    for (; state() == "Skill01"; run.Step()) {
      if (++frames == 2) act();
    }
    EXPECT_EQ(std::pair(frames, state()), std::pair(framesOfGesture, nextState)) << what;
    run.stick = {};
    run.Step(1s);  // until the skill is over
  }
}

TEST_F(SkillsTest, TheButtonStartsTheSkillAgainOnlyAfterItsCooldown) {
  const auto startsByPress = [&] {
    run.Take<LMEvent_SkillStart>();
    run.Step(1, SkillBtns::ActiveSkill);
    return !run.Take<LMEvent_SkillStart>().empty();
  };
  EXPECT_TRUE(startsByPress());
  run.Step(5);
  EXPECT_FALSE(startsByPress());  // while it runs
  run.Step(6s);
  EXPECT_FALSE(startsByPress());  // 6.5 s after its start. It can start again after 8 s
  run.Step(2s);
  EXPECT_TRUE(startsByPress());
}

TEST_F(SkillsTest, AnAttributeShortensTheCooldown) {
  run.Hero().DataEntity->attribute->Excute("ActiveSkillCD_Minus%", 25 * percent);
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step(5.8s);
  EXPECT_TRUE(run.Hero().SkillComp->IsSkillInCD());
  run.Step(300ms);  // 6.1 s after its start. 75 % of 8 s are 6 s
  EXPECT_FALSE(run.Hero().SkillComp->IsSkillInCD());
}

TEST_F(SkillsTest, AnInvisibleHeroIsSeenAgainOnlyIfThePressStartsHisSkill) {
  const auto isInvisibleAfterPress = [&] {
    run.Hero().SetInvisible();
    run.Step(1, SkillBtns::ActiveSkill);
    return run.Hero().IsInvisible;
  };
  EXPECT_FALSE(isInvisibleAfterPress());
  run.Step(5);
  EXPECT_TRUE(isInvisibleAfterPress());  // while it runs
  run.Step(6s);
  EXPECT_TRUE(isInvisibleAfterPress());  // during its cooldown of 8 s
  run.Step(2s);
  EXPECT_FALSE(isInvisibleAfterPress());
}

// First, the button shows for 1 s that the skill runs. Then it shows the rest of the cooldown, which is 7 s.
TEST_F(SkillsTest, TheButtonShowsTheCooldownFromTheEndOfTheSkillOn) {
  run.Take<LMEvent_SkillCDStart>();
  run.Step(1, SkillBtns::ActiveSkill);
  int frame = 0;  // since the press
  const auto frameOf = [&](auto test) {
    for (; !test() && frame < 200; ++frame) run.Step();
    return frame;
  };
  std::vector<LMEvent_SkillCDStart> cooldowns;
  EXPECT_EQ(frameOf([&] { return !(cooldowns = run.Take<LMEvent_SkillCDStart>()).empty(); }), 16);  // 1 s
  EXPECT_EQ(std::pair(cooldowns[0].CDTime, cooldowns[0].CurTime), std::pair(7.0f, 0.0f));
  EXPECT_EQ(frameOf([&] { return !run.Hero().SkillComp->IsSkillInCD(); }), 122);  // 8 s
}

TEST_F(SkillsTest, TheButtonShowsAShorterCooldownAtOnceUnlessItShowsTheSkill) {
  const auto cooldownsAfterChange = [&](FP change) {
    run.Take<LMEvent_SkillCDStart>();
    run.Hero().SkillComp->AddSkillCD(change);
    run.Step();
    std::vector<std::pair<float, float>> shown;  // how long, and how much of it is over
    for (const auto& event : run.Take<LMEvent_SkillCDStart>()) shown.emplace_back(event.CDTime, event.CurTime);
    return shown;
  };
  run.Step(1, SkillBtns::ActiveSkill);
  EXPECT_THAT(cooldownsAfterChange(-0.5_fp), IsEmpty());  // 7.5 s are left, more than the button will show
  // A frame later, 7.434 - 3 = 4.434 s are left of the 7 s that the button shows.
  EXPECT_THAT(cooldownsAfterChange(-3), ElementsAre(Pair(7, FloatNear(7 - 4.434f, 0.001f))));
  EXPECT_THAT(cooldownsAfterChange(-10), ElementsAre(Pair(7, 7)));
  EXPECT_FALSE(run.Hero().SkillComp->IsSkillInCD());
}

TEST_F(SkillsTest, StartsTheActionsOfASkillAtTheirTimes) {
  Player& hero = run.Hero();
  PrepareCharge();
  const TSVector start = hero.Position(), ahead = hero.transform->Forward();
  Dummy().SetPosition(start + ahead * 2);
  constexpr int64_t healthy = 1'000'000;
  Dummy().DataEntity->MaxHP = Dummy().DataEntity->CurrentHP = healthy;
  run.Step(1, SkillBtns::ActiveSkill);
  TakeBullets();
  std::vector<int> framesWithBullet;
  int frame = 1;  // since the press
  const auto stepTo = [&](int lastFrame) {
    for (; frame < lastFrame; ++frame) {
      run.Step();
      if (!TakeBullets().empty()) framesWithBullet.push_back(frame);
    }
  };
  stepTo(2);
  EXPECT_TRUE(hero.GetBuffByID(strong));  // at once

  // The charge takes 0.4 s for 4 m. It hits the dummy on the way.
  stepTo(7);
  EXPECT_LT(Dummy().HPValue(), healthy);
  stepTo(9);
  EXPECT_GT((hero.Position() - start).Dot(ahead), 3.9_fp);

  // Three bullets come from the sky after 0.4 s, 0.55 s and 0.7 s.
  stepTo(18);
  EXPECT_THAT(framesWithBullet, ElementsAre(7, 9, 11));
  Dummy().DataEntity->CurrentHP = healthy;  // so that only bullets can have hurt it below
  run.Step(2);
  EXPECT_EQ(ActiveSkill().state, SkillState::STOPED);
  run.Step(750ms);  // until the bullets have landed
  EXPECT_LT(Dummy().HPValue(), healthy);
}

// The hero always looks at his target, so he looks back when he has passed it.
TEST_F(SkillsTest, ChargesStraightAheadBeyondTheTarget) {
  Player& hero = run.Hero();
  PrepareCharge();
  const TSVector start = hero.Position(), ahead = hero.transform->Forward();
  Dummy().SetPosition(start + ahead * 2);
  run.stick = {0, -1};  // the player also steers him ahead
  run.Step(1, SkillBtns::ActiveSkill);
  FP distance;
  bool hasLookedBack = false;
  for (int frame = 0; frame < 7; ++frame) {
    run.Step();
    const FP newDistance = (hero.Position() - start).Dot(ahead);
    EXPECT_GT(newDistance, distance) << frame;
    distance = newDistance;
    hasLookedBack |= hero.transform->Forward().Dot(ahead) < 0;
  }
  EXPECT_GT(distance, 3.9_fp);  // of 4 m
  EXPECT_TRUE(hasLookedBack);
}

TEST_F(SkillsTest, StopsTheSkillWhenTheHeroGetsAnotherOne) {
  ASSERT_EQ(ActiveSkill().Cfg().Id, burst);
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step(1);
  const Ref<Skill> oldSkill(&ActiveSkill());
  run.Hero().SkillComp->ChangeActiveSkill(onslaught);
  EXPECT_EQ(oldSkill->state, SkillState::STOPED);
  EXPECT_EQ(ActiveSkill().Cfg().Id, onslaught);
  EXPECT_EQ(run.Hero().SkillComp->SkillList.size(), 1u);
}

TEST_F(SkillsTest, AHeroHasNoActiveSkillIfItsFileIsMissing) {
  constexpr int skillWithoutFile = 99999;
  run.Hero().SkillComp->ChangeActiveSkill(skillWithoutFile);
  run.Step(1, SkillBtns::ActiveSkill);
  EXPECT_THAT(run.Hero().SkillComp->SkillList, IsEmpty());
  EXPECT_FALSE(run.Hero().SkillComp->IsSkillInCD());
}

TEST_F(SkillsTest, LeavesAHeroOnTheGroundWhoDiesDuringHisSkill) {
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step(2);
  LevelRun::Kill(run.Hero());
  ASSERT_TRUE(run.StepUntil([&] { return ActiveSkill().state == SkillState::STOPED; }, 2s));
  EXPECT_EQ(run.Hero().AnimComp->AniFSMMachine->CurStateName(), "Dead");
}

TEST_F(SkillsTest, StopsAChargeWhenTheHeroIsStunned) {
  Player& hero = run.Hero();
  PrepareCharge();
  const TSVector start = hero.Position();
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step(4);  // the charge isn't over yet
  const TSVector placeOfStun = hero.Position();
  EXPECT_NE(placeOfStun, start);
  LevelRun::Stun(hero);
  ASSERT_TRUE(run.StepUntil([&] { return ActiveSkill().state == SkillState::STOPED; }, 2s));
  EXPECT_EQ(hero.AnimComp->AniFSMMachine->CurStateName(), "Dizzy");
  LevelRun::EndStun(hero);
  run.Step(2);
  EXPECT_EQ(hero.AnimComp->AniFSMMachine->CurStateName(), "Idle");
  EXPECT_EQ(hero.Position(), placeOfStun);
}

TEST_F(SkillsTest, PassiveSkillsWorkUntilTheyAreRemoved) {
  constexpr int moreHP = 2001, moreAttack = 2002, stunning = 2004, exciting = 2016, unknown = 77777;  // skills
  constexpr int spellOfStunning = 2101;
  Player& hero = run.Hero();
  CSkillAgent& skills = *hero.SkillAgent;
  const auto maxHP = hero.HPMaxValue();
  const auto attack = [&] { return hero.DataEntity->attribute->AttackValue.Value(); };
  const auto attackBefore = attack();
  for (const int id : {moreHP, moreAttack, stunning, exciting, moreHP, unknown}) hero.AddPassiveSkill(id);
  EXPECT_THAT(skills.GetSkillList(), ElementsAre(moreHP, moreAttack, stunning, exciting));
  EXPECT_EQ(hero.HPMaxValue(), maxHP + 20);    // the second time has no effect
  EXPECT_EQ(attack(), attackBefore + 3 + 10);  // by a skill, and by the buff of another one
  EXPECT_TRUE(hero.HasBuff(excited));
  EXPECT_THAT(hero.GetDebuffList(), ElementsAre(stunned));  // for those whom he hits
  EXPECT_TRUE(skills.GetSkillByID(stunning)->GetSpellEffByID(spellOfStunning));
  for (const int id : {stunning, exciting, moreAttack, moreHP, moreHP}) hero.RemovePassiveSkill(id);
  EXPECT_EQ(std::pair(hero.HPMaxValue(), attack()), std::pair(maxHP, attackBefore));
  EXPECT_FALSE(hero.HasBuff(excited));
  EXPECT_THAT(hero.GetDebuffList(), IsEmpty());
  EXPECT_THAT(skills.GetSkillList(), IsEmpty());
}

TEST_F(SkillsTest, HurtsTheEnemiesInTheShapeOfAnArea) {
  const TSVector place{5, 0, -15};
  Dummy().SetPosition(place + TSVector{0, 0, 2});
  constexpr int64_t manyHP = 1'000'000;
  Dummy().DataEntity->MaxHP = Dummy().DataEntity->CurrentHP = manyHP;
  const auto framesWithHit = [&](const EffectArgs& args) {
    std::vector<int> frames;
    const auto area = CreateArea(args);
    for (int frame = 0; frame <= 25; ++frame, run.Step()) {  // 1.65 s
      if (Dummy().HPValue() != manyHP) frames.push_back(frame);
      Dummy().DataEntity->CurrentHP = manyHP;
    }
    area->DisposeAll();
    return frames;
  };

  const auto circle = [&](FP radius) {
    return EffectArgs{
        .pos = place, .size = {0, 0, radius}, .shapeType = ShapeType::CIRCLE, .targetMask = EffectEntity::Enemies};
  };
  EffectArgs repeated = circle(3), delayed = circle(3), forFriends = circle(3), sector = circle(0);
  repeated.intervalData = std::make_shared<IntervalCheckData>(IntervalCheckData{.Enable = true, .Interval = 0.5_fp});
  delayed.firstHurtDelayMs = 300;
  forFriends.targetMask = EffectEntity::Friends;
  sector.shapeType = ShapeType::SECTOR;
  sector.size = {3, 90, 0};  // the radius, and the angle
  EffectArgs turnedSector = sector;
  turnedSector.rot = Rotation::Euler(0, 180, 0);

  const struct {
    const char* what;
    EffectArgs args;
    std::vector<int> framesWithHit;  // each frame has 66 ms
  } cases[] = {{"a circle", circle(3), {0}},
               {"a circle that is too small", circle(1.9_fp), {}},
               {"a circle that hurts each half second", repeated, {0, 8, 16, 24}},
               {"a circle that hurts after 300 ms", delayed, {5}},
               {"a circle for friends", forFriends, {}},
               {"a sector", sector, {0}},
               {"a sector on the other side", turnedSector, {}}};
  for (const auto& [what, args, frames] : cases) EXPECT_EQ(framesWithHit(args), frames) << what;
}

TEST_F(SkillsTest, RemovesEffectsWhenTheirTimeIsOver) {
  const auto effect = run.World().CreateEffect<PureEffectEntity>({.caller = &run.Hero(), .AutoDeletLogic = 3000});
  run.Step(3s);  // 3.04 s: the time is over, and the next frame removes the effect
  EXPECT_FALSE(effect->IsDisposed());
  run.Step(1);
  EXPECT_TRUE(effect->IsDisposed());
}

// PlayEffect() and PlayFollowTarget() don't remove the effect, so that its owner can play it again.
TEST_F(SkillsTest, HidesPlayedEffectsWhenTheirTimeIsOver) {
  const auto effect = run.World().CreateEffect<PureEffectEntity>({.caller = &run.Hero()});
  effect->OnBindView();
  effect->SetActive(false);
  effect->PlayEffect({5, 0, -15}, 1000);  // ms
  run.Step(900ms);
  EXPECT_TRUE(effect->IsActive);
  run.Step(4);
  EXPECT_FALSE(effect->IsActive);
  EXPECT_EQ(effect->Position(), TSVector::one * 1000);  // out of sight

  // It is played again before its time is over, as for a monster who vanishes twice in a row.
  effect->PlayEffect({5, 0, -15}, 1000);
  run.Step(800ms);
  effect->PlayEffect({4, 0, -15}, 1000);
  run.Step(900ms);
  EXPECT_TRUE(effect->IsActive);
  run.Step(4);
  EXPECT_FALSE(effect->IsActive);

  const TSVector above{0, 2, 0};
  effect->PlayFollowTarget(&run.Hero(), above, 1);  // s, in spite of the ms above
  run.Step(2);
  EXPECT_EQ(effect->Position(), run.Hero().Position() + above);
  run.Step(950ms);
  EXPECT_FALSE(effect->IsActive);
}

// The calls are s(tart), u(pdate), e(nd) and c(ancel). Simulate() gets the times 0.1, 0.2 to 0.8 s. The first call at
// or after the start time only starts the action. Each later one updates it, and ends it if its time is over.
TEST_F(SkillsTest, StartsUpdatesAndEndsActionsAtTheirTimes) {
  struct LoggingAction : SkillAction {
    std::string calls;
    TweenState result = TweenState::STARTED;
    void OnStart(Entity&) override { calls += 's'; }
    TweenState OnUpdate(Entity&, FP) override {
      calls += 'u';
      return result;
    }
    void OnStop(Entity&) override { calls += 'e'; }
    void OnCancel(Entity&) override { calls += 'c'; }
  };
  const auto callsOf = [&](FP start, FP duration, TweenState resultOfUpdate) {
    const auto action = Make<LoggingAction>();
    action->StartTime = start;
    action->Duration = duration;
    action->result = resultOfUpdate;
    for (int i = 1; i <= 8; ++i) action->Simulate(run.Hero(), FP(i) / 10);
    return action->calls;
  };
  EXPECT_EQ(callsOf(0.2_fp, 0, TweenState::STARTED), "sue");
  EXPECT_EQ(callsOf(0.5_fp, 0.2_fp, TweenState::STARTED), "suue");
  EXPECT_EQ(callsOf(0.5_fp, -1, TweenState::STARTED), "suuu");  // it has no end
  EXPECT_EQ(callsOf(0, -1, TweenState::STOPED), "sue");
  EXPECT_EQ(callsOf(0, -1, TweenState::CANCELED), "suc");
  LevelRun::Kill(run.Hero());
  EXPECT_EQ(callsOf(0.2_fp, 0, TweenState::STARTED), "c");  // a dead hero starts nothing
}

}  // namespace
