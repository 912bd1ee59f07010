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

constexpr int charge = 10021;                                // an active skill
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
};

TEST_F(SkillsTest, RunsTheSkillOfTheFileWhenItsButtonIsPressed) {
  Dummy().SetPosition(run.Hero().Position() + TSVector{0, 0, 1});
  const int64_t healthy = Dummy().HPValue();
  run.Take<LMEvent_SkillStart>(), run.Take<LMEvent_SkillCDStart>();
  run.Step(1, SkillBtns::ActiveSkill);
  const auto started = run.Take<LMEvent_SkillStart>();
  ASSERT_EQ(started.size(), 1u);
  EXPECT_EQ(started[0].Time, 1);
  run.Step(4);
  EXPECT_LT(Dummy().HPValue(), healthy);
  EXPECT_TRUE(Dummy().GetBuffByID(slowed));
  run.Step(1, SkillBtns::ActiveSkill);  // ignored during the skill
  EXPECT_THAT(run.Take<LMEvent_SkillStart>(), IsEmpty());
  EXPECT_THAT(run.Take<LMEvent_SkillCDStart>(), IsEmpty());
  run.Step(30);
  const auto waits = run.Take<LMEvent_SkillCDStart>();
  ASSERT_EQ(waits.size(), 1u);
  EXPECT_EQ(std::pair(waits[0].CDTime, waits[0].CurTime), std::pair(7.0f, 0.0f));
  EXPECT_EQ(ActiveSkill().state, SkillState::STOPED);
  EXPECT_THAT(run.World().GetEntities<EffectEntityCircle>().size() + run.World().GetEntities<EffectEntity>().size(),
              0u);
  ActiveSkill().ChangeCDTimer(-100);
  Dummy().SetPosition(run.Hero().Position() + run.Hero().transform->Forward() * 3);
  Dummy().DataEntity->CurrentHP = healthy;
  run.Step(1, SkillBtns::ActiveSkill);
  EXPECT_EQ(run.Take<LMEvent_SkillStart>().size(), 1u);
  run.Step(8);
  EXPECT_LT(Dummy().HPValue(), healthy);  // the skill's bullet reaches the monster
}

// The skill runs for 1 s, and can start again after 8 s.
TEST_F(SkillsTest, TellsTheButtonInTheRightFrameAboutTheCooldown) {
  run.Take<LMEvent_SkillCDStart>();
  run.Step(1, SkillBtns::ActiveSkill);
  int frames = 0;
  const auto until = [&](auto test) {
    for (; !test() && frames < 200; ++frames) run.Step();
    return frames;
  };
  EXPECT_EQ(until([&] { return !run.Take<LMEvent_SkillCDStart>().empty(); }), 16);
  EXPECT_EQ(until([&] { return !run.Hero().SkillComp->IsSkillInCD(); }), 122);

  const auto change = [&](FP time) {
    run.Take<LMEvent_SkillCDStart>();
    run.Hero().SkillComp->AddSkillCD(time);
    run.Step();
    std::vector<std::pair<float, float>> told;
    for (const auto& event : run.Take<LMEvent_SkillCDStart>()) told.emplace_back(event.CDTime, event.CurTime);
    return told;
  };
  run.Step(1, SkillBtns::ActiveSkill);
  EXPECT_THAT(change(-0.5_fp), IsEmpty());  // during the skill, the button only shows the cooldown earlier
  EXPECT_THAT(change(-3), ElementsAre(Pair(7, FloatNear(2.566f, 0.001f))));
  EXPECT_THAT(change(-10), ElementsAre(std::pair(7.0f, 7.0f)));
  EXPECT_FALSE(run.Hero().SkillComp->IsSkillInCD());
}

// This skill has a buff, a charge that hurts, and bullets from the sky.
TEST_F(SkillsTest, StartsTheActionsOfASkillAtTheirTimes) {
  Player& hero = run.Hero();
  hero.SkillComp->ChangeActiveSkill(charge);
  hero.SetPosition(hero.Position() + TSVector{0, 0, 2});
  const TSVector start = hero.Position(), ahead = hero.transform->Forward();
  Dummy().SetPosition(start + ahead * 2);
  constexpr int64_t healthy = 1'000'000;
  Dummy().DataEntity->MaxHP = Dummy().DataEntity->CurrentHP = healthy;
  run.Take<LMEvent_BindView>();
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step(1);
  EXPECT_TRUE(hero.GetBuffByID(strong));
  run.Step(5);
  EXPECT_LT(Dummy().HPValue(), healthy);
  run.Step(2);
  EXPECT_GT((hero.Position() - start).Dot(ahead), 3.9_fp);
  run.Step(9);
  int shots = 0;
  for (const auto& event : run.Take<LMEvent_BindView>()) shots += event.Entity->TypeEntity == ETypeEntity::Bullet;
  EXPECT_EQ(shots, 3);
  Dummy().DataEntity->CurrentHP = healthy;
  run.Step(2);
  EXPECT_EQ(ActiveSkill().state, SkillState::STOPED);
  run.Step(12);
  EXPECT_LT(Dummy().HPValue(), healthy);
}

// The hero always looks at his target, so he looks back when he has passed it.
TEST_F(SkillsTest, ChargesStraightAheadBeyondTheTarget) {
  Player& hero = run.Hero();
  hero.SkillComp->ChangeActiveSkill(charge);
  hero.SetPosition(hero.Position() + TSVector{0, 0, 2});
  const TSVector start = hero.Position(), ahead = hero.transform->Forward();
  Dummy().SetPosition(start + ahead * 2);
  run.stick = {0, -1};
  run.Step(1, SkillBtns::ActiveSkill);
  FP way;
  bool looksBack = false;
  for (int frame = 0; frame < 7; ++frame) {
    run.Step();
    const FP now = (hero.Position() - start).Dot(ahead);
    EXPECT_GT(now, way) << frame;
    way = now;
    looksBack |= hero.transform->Forward().Dot(ahead) < 0;
  }
  EXPECT_GT(way, 3.9_fp);
  EXPECT_TRUE(looksBack);
}

TEST_F(SkillsTest, StopsTheSkillWhenTheHeroGetsAnotherOne) {
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step(1);
  const Ref<Skill> old(&ActiveSkill());
  run.Hero().SkillComp->ChangeActiveSkill(charge);
  EXPECT_EQ(old->state, SkillState::STOPED);
  EXPECT_EQ(ActiveSkill().Cfg().Id, charge);
  EXPECT_EQ(run.Hero().SkillComp->SkillList.size(), 1u);
  run.Hero().SkillComp->ChangeActiveSkill(99999);  // which has no file
  run.Step(1, SkillBtns::ActiveSkill);
  EXPECT_FALSE(run.Hero().SkillComp->IsSkillInCD());
}

TEST_F(SkillsTest, LeavesAHeroOnTheGroundWhoDiesDuringHisSkill) {
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step(2);
  LevelRun::Kill(run.Hero());
  ASSERT_TRUE(run.StepUntil([&] { return ActiveSkill().state == SkillState::STOPED; }, 30));
  EXPECT_EQ(run.Hero().AnimComp->AniFSMMachine->CurStateName(), "Dead");
}

TEST_F(SkillsTest, StopsAChargeWhenTheHeroIsStunned) {
  Player& hero = run.Hero();
  hero.SkillComp->ChangeActiveSkill(charge);
  hero.SetPosition(hero.Position() + TSVector{0, 0, 2});
  const TSVector start = hero.Position();
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step(4);
  const TSVector place = hero.Position();
  EXPECT_NE(place, start);
  hero.DataEntity->UpdateDizzy(1);
  ASSERT_TRUE(run.StepUntil([&] { return ActiveSkill().state == SkillState::STOPED; }, 30));
  EXPECT_EQ(hero.AnimComp->AniFSMMachine->CurStateName(), "Dizzy");
  hero.DataEntity->UpdateDizzy(-1);
  run.Step(2);
  EXPECT_EQ(hero.AnimComp->AniFSMMachine->CurStateName(), "Idle");
  EXPECT_EQ(hero.Position(), place);
}

TEST_F(SkillsTest, RestoresTheAttributesWhenPassiveSkillsAreRemoved) {
  Player& hero = run.Hero();
  CSkillAgent& skills = *hero.SkillAgent;
  const auto attributes = [&] {
    return std::tuple(hero.HPMaxValue(), hero.DataEntity->attribute->AttackValue.Value(), hero.GetDebuffList().size());
  };
  const auto before = attributes();
  for (const int id : {2001, 2002, 2004, 2001, 77777}) hero.AddPassiveSkill(id);  // one twice, one unknown
  EXPECT_THAT(skills.GetSkillList(), ElementsAre(2001, 2002, 2004));
  EXPECT_THAT(skills.GetShowSkillList(), ElementsAre(2001, 2002, 2004));
  EXPECT_EQ(hero.HPMaxValue(), std::get<0>(before) + 20);
  EXPECT_THAT(hero.GetDebuffList(), ElementsAre(stunned));
  EXPECT_TRUE(skills.GetSkillByID(2004)->GetSpellEffByID(2101));
  for (const int id : {2004, 2002, 2001, 2001}) hero.RemovePassiveSkill(id);
  EXPECT_EQ(attributes(), before);
  EXPECT_THAT(skills.GetSkillList(), IsEmpty());
}

TEST_F(SkillsTest, HurtsTheEnemiesInTheShapeOfAnArea) {
  const TSVector middle{5, 0, -15};
  Dummy().SetPosition(middle + TSVector{0, 0, 2});
  const auto hurtBy = [&](const EffectArgs& args, int frames) {
    int times = 0;
    const auto area = CreateArea(args);
    for (int64_t hp = Dummy().HPMaxValue(); frames >= 0; --frames, run.Step()) {
      times += Dummy().HPValue() != hp;
      hp = 1'000'000;
      Dummy().DataEntity->CurrentHP = hp;
    }
    area->DisposeAll();
    return times;
  };
  Dummy().DataEntity->MaxHP = Dummy().DataEntity->CurrentHP = 1'000'000;
  const auto often = std::make_shared<IntervalCheckData>(IntervalCheckData{true, 0.5_fp});
  const auto circle = [&](FP radius) {
    return EffectArgs{
        .pos = middle, .size = {0, 0, radius}, .shapeType = ShapeType::CIRCLE, .targetMask = EffectEntity::Enemies};
  };
  EffectArgs again = circle(3), late = circle(3), sector = circle(0), friends = circle(3);
  again.intervalData = often;
  late.firstHurtDelayMs = 300;
  friends.targetMask = EffectEntity::Friends;
  sector.shapeType = ShapeType::SECTOR;
  sector.size = {3, 90, 0};
  EffectArgs behind = sector;
  behind.rot = Rotation::Euler(0, 180, 0);
  const struct {
    const char* what;
    EffectArgs args;
    int times;
  } cases[] = {{"once", circle(3), 1},          {"too small", circle(1.9_fp), 0}, {"every half second", again, 4},
               {"after a moment", late, 1},     {"friends only", friends, 0},     {"in its sector", sector, 1},
               {"behind the sector", behind, 0}};
  for (const auto& [what, args, times] : cases) EXPECT_EQ(hurtBy(args, 25), times) << what;
}

TEST_F(SkillsTest, HidesAndRemovesEffectsInTime) {
  const auto timed = run.World().CreateEffect<PureEffectEntity>({.caller = &run.Hero(), .AutoDeletLogic = 3000});
  run.Step(46);
  EXPECT_FALSE(timed->IsDisposed());
  run.Step(1);
  EXPECT_TRUE(timed->IsDisposed());

  const auto mark = run.World().CreateEffect<PureEffectEntity>({.caller = &run.Hero()});
  mark->OnBindView();
  mark->SetActive(false);
  mark->PlayEffect({5, 0, -15}, 1000);
  run.Step(14);
  EXPECT_TRUE(mark->IsActive);
  run.Step(4);
  EXPECT_FALSE(mark->IsActive);
  EXPECT_EQ(mark->Position(), TSVector::one * 1000);
  mark->PlayFollowTarget(&run.Hero(), {0, 2, 0}, 1);
  run.Step(2);
  EXPECT_EQ(mark->Position(), run.Hero().Position() + TSVector::up * 2);
  run.Step(15);
  EXPECT_FALSE(mark->IsActive);
}

// The calls are s(tart), u(pdate), e(nd) and c(ancel). Simulate() gets the times 0.1, 0.2 to 0.8 s.
TEST_F(SkillsTest, StartsUpdatesAndEndsStepsAtTheirTimes) {
  struct Step : SkillAction {
    std::string calls;
    TweenState result = TweenState::STARTED;
    void OnStart(Entity&, Skill*, FP) override { calls += 's'; }
    TweenState OnUpdate(Entity&, Skill*, FP) override { return calls += 'u', result; }
    void OnStop(Entity&, Skill*, FP) override { calls += 'e'; }
    void OnCancel() override { calls += 'c'; }
  };
  const auto play = [&](FP start, FP duration, TweenState answer) {
    const auto step = Make<Step>();
    step->StartTime = start, step->Duration = duration, step->result = answer;
    for (int i = 1; i <= 8; ++i) step->Simulate(run.Hero(), nullptr, FP(i) / 10);
    return step->calls;
  };
  EXPECT_EQ(play(0.2_fp, 0, TweenState::STARTED), "sue");
  EXPECT_EQ(play(0.5_fp, FP(2) / 10, TweenState::STARTED), "suue");
  EXPECT_EQ(play(0.5_fp, -1, TweenState::STARTED), "suuu");
  EXPECT_EQ(play(0, -1, TweenState::STOPED), "sue");
  EXPECT_EQ(play(0, -1, TweenState::CANCELED), "suc");
  LevelRun::Kill(run.Hero());
  EXPECT_EQ(play(0.2_fp, 0, TweenState::STARTED), "c");  // a dead hero starts no step
}

}  // namespace
