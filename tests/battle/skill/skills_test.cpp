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
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "support/failures.h"
#include "support/level_run.h"
#include "view/controls/skill_btns.h"

using testing::ElementsAre;
using testing::FloatNear;
using testing::IsEmpty;
using testing::Pair;

namespace {

// Active skills. The hero has the first one: a blast that slows, and a bullet. It runs for 1 s, and can start again
// after 8 s. The second one has a buff, a charge that hurts, and bullets from the sky.
constexpr int burst = 10011, onslaught = 10021;
constexpr int strong = 5001, stunned = 5002, slowed = 5004;  // buffs

struct SkillsTest : testing::Test {
  LevelRun run;
  SkillsTest() { run.EnterHall(); }
  Entity& Dummy() { return *run.Map().GetRoomInsts()[1]->GetCurRoomMonsters()[0]; }
  Ref<EffectEntity> CreateArea(EffectArgs args) {
    args.caller = &run.Hero();
    return run.World().CreateEffect(args);
  }
  Skill& ActiveSkill() { return *run.Hero().SkillComp->SkillList[0]; }
  // Gives the hero a skill with a charge, and space enough for it.
  void PrepareCharge() {
    run.Hero().SkillComp->ChangeActiveSkill(onslaught);
    run.Hero().SetPosition(run.Hero().Position() + TSVector{0, 0, 2});
  }
};

TEST_F(SkillsTest, RunsTheSkillOfTheFileWhenItsButtonIsPressed) {
  Dummy().SetPosition(run.Hero().Position() + TSVector{0, 0, 1});
  const int64_t healthy = Dummy().HPValue();
  run.Take<LMEvent_SkillStart>(), run.Take<LMEvent_SkillCDStart>();
  run.Step(1, SkillBtns::ActiveSkill);
  const auto starts = run.Take<LMEvent_SkillStart>();
  ASSERT_EQ(starts.size(), 1u);
  EXPECT_EQ(starts[0].Time, 1);
  run.Step(4);
  EXPECT_LT(Dummy().HPValue(), healthy);
  EXPECT_TRUE(Dummy().GetBuffByID(slowed));

  run.Step(1, SkillBtns::ActiveSkill);  // ignored while the skill runs
  EXPECT_THAT(run.Take<LMEvent_SkillStart>(), IsEmpty());
  EXPECT_THAT(run.Take<LMEvent_SkillCDStart>(), IsEmpty());

  run.Step(1.95s);
  const auto cooldowns = run.Take<LMEvent_SkillCDStart>();
  ASSERT_EQ(cooldowns.size(), 1u);
  EXPECT_EQ(cooldowns[0].CDTime, 8 - 1);  // without the time for which the skill has run
  EXPECT_EQ(cooldowns[0].CurTime, 0);
  EXPECT_EQ(ActiveSkill().state, SkillState::STOPED);
  EXPECT_TRUE(run.World().GetEntities<EffectEntityCircle>().empty());
  EXPECT_TRUE(run.World().GetEntities<EffectEntity>().empty());

  ActiveSkill().ChangeCDTimer(-100);
  const TSVector beyondTheBlast = run.Hero().Position() + run.Hero().transform->Forward() * 3;
  Dummy().SetPosition(beyondTheBlast);
  Dummy().DataEntity->CurrentHP = healthy;
  run.Step(1, SkillBtns::ActiveSkill);
  EXPECT_EQ(run.Take<LMEvent_SkillStart>().size(), 1u);
  run.Step(500ms);
  EXPECT_LT(Dummy().HPValue(), healthy);  // the skill's bullet has reached the dummy
}

TEST_F(SkillsTest, TellsTheButtonInTheRightFrameAboutTheCooldown) {
  run.Take<LMEvent_SkillCDStart>();
  run.Step(1, SkillBtns::ActiveSkill);
  int frames = 0;
  const auto framesUntil = [&](auto test) {
    for (; !test() && frames < 200; ++frames) run.Step();
    return frames;
  };
  EXPECT_EQ(framesUntil([&] { return !run.Take<LMEvent_SkillCDStart>().empty(); }), 16);  // 1 s
  EXPECT_EQ(framesUntil([&] { return !run.Hero().SkillComp->IsSkillInCD(); }), 122);      // 8 s

  const auto cooldownsAfterChange = [&](FP change) {
    run.Take<LMEvent_SkillCDStart>();
    run.Hero().SkillComp->AddSkillCD(change);
    run.Step();
    std::vector<std::pair<float, float>> shown;  // how long, and how much of it is over
    for (const auto& event : run.Take<LMEvent_SkillCDStart>()) shown.emplace_back(event.CDTime, event.CurTime);
    return shown;
  };
  run.Step(1, SkillBtns::ActiveSkill);
  EXPECT_THAT(cooldownsAfterChange(-0.5_fp), IsEmpty());  // 7.5 s are left: the button still shows the run of the skill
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
  run.Take<LMEvent_BindView>();
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step(1);
  EXPECT_TRUE(hero.GetBuffByID(strong));  // at once

  // The charge takes 0.4 s for 4 units. It hits the dummy on the way.
  run.Step(5);
  EXPECT_LT(Dummy().HPValue(), healthy);
  run.Step(2);
  EXPECT_GT((hero.Position() - start).Dot(ahead), 3.9_fp);

  // Then come three bullets, one each 0.15 s. They have a long way.
  run.Step(550ms);
  int bullets = 0;
  for (const auto& event : run.Take<LMEvent_BindView>()) bullets += event.Entity->TypeEntity == ETypeEntity::Bullet;
  EXPECT_EQ(bullets, 3);
  Dummy().DataEntity->CurrentHP = healthy;
  run.Step(2);
  EXPECT_EQ(ActiveSkill().state, SkillState::STOPED);
  run.Step(750ms);
  EXPECT_LT(Dummy().HPValue(), healthy);
}

// The hero always looks at his target, so he looks back when he has passed it.
TEST_F(SkillsTest, ChargesStraightAheadBeyondTheTarget) {
  Player& hero = run.Hero();
  PrepareCharge();
  const TSVector start = hero.Position(), ahead = hero.transform->Forward();
  Dummy().SetPosition(start + ahead * 2);
  run.stick = {0, -1};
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
  EXPECT_GT(distance, 3.9_fp);  // of 4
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

  constexpr int skillWithoutFile = 99999;
  run.Hero().SkillComp->ChangeActiveSkill(skillWithoutFile);
  run.Step(1, SkillBtns::ActiveSkill);
  EXPECT_FALSE(run.Hero().SkillComp->IsSkillInCD());
}

TEST_F(SkillsTest, LeavesAHeroOnTheGroundWhoDiesDuringHisSkill) {
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step(2);
  LevelRun::Kill(run.Hero());
  ASSERT_TRUE(run.StepUntil([&] { return ActiveSkill().state == SkillState::STOPED; }, 1.95s));
  EXPECT_EQ(run.Hero().AnimComp->AniFSMMachine->CurStateName(), "Dead");
}

TEST_F(SkillsTest, StopsAChargeWhenTheHeroIsStunned) {
  Player& hero = run.Hero();
  PrepareCharge();
  const TSVector start = hero.Position();
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step(4);
  const TSVector placeOfStun = hero.Position();
  EXPECT_NE(placeOfStun, start);
  hero.DataEntity->UpdateDizzy(1);  // he is stunned
  ASSERT_TRUE(run.StepUntil([&] { return ActiveSkill().state == SkillState::STOPED; }, 1.95s));
  EXPECT_EQ(hero.AnimComp->AniFSMMachine->CurStateName(), "Dizzy");
  hero.DataEntity->UpdateDizzy(-1);
  run.Step(2);
  EXPECT_EQ(hero.AnimComp->AniFSMMachine->CurStateName(), "Idle");
  EXPECT_EQ(hero.Position(), placeOfStun);
}

TEST_F(SkillsTest, RestoresTheAttributesWhenPassiveSkillsAreRemoved) {
  constexpr int moreHP = 2001, moreAttack = 2002, stunning = 2004, unknown = 77777;  // skills
  constexpr int spellOfStunning = 2101;
  Player& hero = run.Hero();
  CSkillAgent& skills = *hero.SkillAgent;
  const auto attributes = [&] {
    return std::tuple(hero.HPMaxValue(), hero.DataEntity->attribute->AttackValue.Value(), hero.GetDebuffList().size());
  };
  const auto before = attributes();
  const int64_t maxHPBefore = hero.HPMaxValue();
  for (const int id : {moreHP, moreAttack, stunning, moreHP, unknown}) hero.AddPassiveSkill(id);
  EXPECT_THAT(skills.GetSkillList(), ElementsAre(moreHP, moreAttack, stunning));
  EXPECT_THAT(skills.GetShowSkillList(), ElementsAre(moreHP, moreAttack, stunning));
  EXPECT_EQ(hero.HPMaxValue(), maxHPBefore + 20);
  EXPECT_THAT(hero.GetDebuffList(), ElementsAre(stunned));
  EXPECT_TRUE(skills.GetSkillByID(stunning)->GetSpellEffByID(spellOfStunning));
  for (const int id : {stunning, moreAttack, moreHP, moreHP}) hero.RemovePassiveSkill(id);
  EXPECT_EQ(attributes(), before);
  EXPECT_THAT(skills.GetSkillList(), IsEmpty());
}

TEST_F(SkillsTest, HurtsTheEnemiesInTheShapeOfAnArea) {
  const TSVector place{5, 0, -15};
  Dummy().SetPosition(place + TSVector{0, 0, 2});
  constexpr int64_t manyHP = 1'000'000;
  Dummy().DataEntity->MaxHP = Dummy().DataEntity->CurrentHP = manyHP;
  const auto countHits = [&](const EffectArgs& args) {
    int hits = 0;
    const auto area = CreateArea(args);
    for (int frame = 0; frame <= 25; ++frame, run.Step()) {  // 1.65 s
      hits += Dummy().HPValue() != manyHP;
      Dummy().DataEntity->CurrentHP = manyHP;
    }
    area->DisposeAll();
    return hits;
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
    int hits;
  } cases[] = {{"a circle", circle(3), 1},
               {"a circle that is too small", circle(1.9_fp), 0},
               {"a circle that hurts each half second", repeated, 4},
               {"a circle that hurts later", delayed, 1},
               {"a circle for friends", forFriends, 0},
               {"a sector", sector, 1},
               {"a sector on the other side", turnedSector, 0}};
  for (const auto& [what, args, hits] : cases) EXPECT_EQ(countHits(args), hits) << what;
}

TEST_F(SkillsTest, RemovesEffectsWhenTheirTimeIsOver) {
  const auto effect = run.World().CreateEffect<PureEffectEntity>({.caller = &run.Hero(), .AutoDeletLogic = 3000});
  run.Step(3s);  // 3.04 s. The next frame removes it
  EXPECT_FALSE(effect->IsDisposed());
  run.Step(1);
  EXPECT_TRUE(effect->IsDisposed());
}

TEST_F(SkillsTest, HidesEffectsThatCanBePlayedAgain) {
  const auto effect = run.World().CreateEffect<PureEffectEntity>({.caller = &run.Hero()});
  effect->OnBindView();
  effect->SetActive(false);
  constexpr int oneSecond = 1000;  // ms
  effect->PlayEffect({5, 0, -15}, oneSecond);
  run.Step(900ms);
  EXPECT_TRUE(effect->IsActive);
  run.Step(4);
  EXPECT_FALSE(effect->IsActive);
  EXPECT_EQ(effect->Position(), TSVector::one * 1000);  // out of sight

  effect->PlayFollowTarget(&run.Hero(), {0, 2, 0}, 1);  // above him, for 1 s
  run.Step(2);
  EXPECT_EQ(effect->Position(), run.Hero().Position() + TSVector::up * 2);
  run.Step(950ms);
  EXPECT_FALSE(effect->IsActive);
}

// The calls are s(tart), u(pdate), e(nd) and c(ancel). Simulate() gets the times 0.1, 0.2 to 0.8 s.
TEST_F(SkillsTest, StartsUpdatesAndEndsStepsAtTheirTimes) {
  struct Step : SkillAction {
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
    const auto step = Make<Step>();
    step->StartTime = start;
    step->Duration = duration;
    step->result = resultOfUpdate;
    for (int i = 1; i <= 8; ++i) step->Simulate(run.Hero(), FP(i) / 10);
    return step->calls;
  };
  EXPECT_EQ(callsOf(0.2_fp, 0, TweenState::STARTED), "sue");
  EXPECT_EQ(callsOf(0.5_fp, FP(2) / 10, TweenState::STARTED), "suue");
  EXPECT_EQ(callsOf(0.5_fp, -1, TweenState::STARTED), "suuu");  // it has no end
  EXPECT_EQ(callsOf(0, -1, TweenState::STOPED), "sue");
  EXPECT_EQ(callsOf(0, -1, TweenState::CANCELED), "suc");
  LevelRun::Kill(run.Hero());
  EXPECT_EQ(callsOf(0.2_fp, 0, TweenState::STARTED), "c");  // a dead hero starts no step
}

}  // namespace
