// What the actions of an active skill do to its hero, and that he is himself again afterwards, however the skill ended.
// Actions that attack: skill_parts_test.cpp.
//
// Some tests run a whole skill. Others call Simulate() of a single action in each frame, with the seconds since the
// start of the skill, as a skill does.
#include "battle/skill/hero_actions.h"

#include "battle/combat/arena.h"
#include "battle/entity/animator.h"
#include "battle/entity/assist_entity.h"
#include "battle/skill/action_records.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_comp.h"
#include "battle/world/frame_time.h"
#include "platform/engine/assets.h"
#include "shell/events/views.h"
#include "support/failures.h"
#include "support/sample_game.h"

using namespace ActionRecords;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int skillWeapon = weapons::shotgun;  // the hero's own weapon is a blade
constexpr int otherSkill = 10021;              // an active skill
constexpr int shieldFx = 4000203;

struct HeroActionsTest : ArenaTest {
  HeroActionsTest() : ArenaTest("") {}  // adds no rows to the data of the sample game

  // For 0.7 s, the hero has another weapon, is larger, has an effect and a clip, and jumps invisibly.
  void StartSkill() {
    const auto record = Make<QVSkillEditor::Skill>();
    record->Actions = {LendWeapon{.duration = 700, .weaponID = skillWeapon}.Record(),
                       Grow{.duration = 700, .growTime = 300, .size = 2000}.Record(),
                       ShowEffect{.duration = 700, .effectID = shieldFx, .followsHero = true}.Record(),
                       PlayClip{.duration = 700, .clip = "Skill01"}.Record(),
                       Jump{.duration = 700, .distance = 0.2f, .isInvisible = true}.Record()};
    const auto skill = Make<Skill>();
    skill->InitByCfg(Hero(), std::make_shared<SkillCfgOne>(SkillCfgOne{.SkillCD = 1, .SkillConfig = record}));
    Hero().SkillComp->SkillList = {skill};
    skill->TriggerSkill();
    run.Step(5);  // all of its actions have begun, and none is over
  }
  int HeldWeapon() { return Hero().WeaponComp->GetCurWeaponData()->ID; }
  std::string_view AnimationState() { return Hero().AnimComp->AniFSMMachine->CurStateName(); }
};

TEST_F(HeroActionsTest, RestoresTheHeroHoweverTheSkillEnds) {
  const int ownWeapon = HeldWeapon();
  const struct {
    const char* what;
    std::function<void()> end;
    std::string_view animation = "Idle";  // afterwards
  } cases[] = {
      {"by time", [&] { run.Step(1s); }},
      {"by another skill", [&] { Hero().SkillComp->ChangeActiveSkill(otherSkill); }},
      {"by a reset, which starts it again",
       [&] {
         Hero().SkillComp->SkillList[0]->ResetSkill();
         EXPECT_EQ(HeldWeapon(), ownWeapon);
         run.Step();
         EXPECT_EQ(HeldWeapon(), skillWeapon);
         run.Step(1s);  // until the skill is over
       }},
      {"by the next map",
       [&] {
         run.Map().GotoNextMap();
         EXPECT_TRUE(run.StepUntil([&] { return run.Map().CurMapIndex == 2; }));
         run.Step(4s);  // until he has appeared on this map
       }},
      {"by the hero's death",
       [&] {
         LevelRun::Kill(Hero());
         EXPECT_EQ(HeldWeapon(), ownWeapon);
         const TSVector place = Hero().Position();
         run.Step(1s);
         EXPECT_EQ(Hero().Position(), place);  // the skill's jump doesn't go on
       },
       "Dead"},
  };
  for (const auto& [what, end, animation] : cases) {
    SCOPED_TRACE(what);
    run.Take<LMEvent_ViewSetScale>();
    StartSkill();
    EXPECT_EQ(HeldWeapon(), skillWeapon);
    EXPECT_EQ(AnimationState(), "Skill01");
    EXPECT_FALSE(Hero().IsActive);  // invisible
    EXPECT_EQ(run.World().GetEntities<EffectEntity>().size(), 1u);

    end();
    run.Step(2);
    EXPECT_EQ(HeldWeapon(), ownWeapon);
    EXPECT_EQ(AnimationState(), animation);
    EXPECT_TRUE(Hero().IsActive);
    EXPECT_TRUE(Hero().AllowMove());  // nothing of the skill blocks him, also after a revival
    EXPECT_TRUE(run.World().GetEntities<EffectEntity>().empty());
    EXPECT_EQ(run.Take<LMEvent_ViewSetScale>().back().Scale, 1);
  }
}

TEST_F(HeroActionsTest, GivesANewHeroHisOwnWeaponAndNotTheOneOfTheSkill) {
  run.ChangeContext([](BattleContext& run) { run.iRoleID = heroes::ranger; });  // the player's choice
  StartSkill();
  ASSERT_EQ(HeldWeapon(), skillWeapon);
  run.World().OnChangeHero();
  EXPECT_EQ(HeldWeapon(), weapons::pistol);  // with which the ranger starts
}

TEST_F(HeroActionsTest, DoesNotCrashWhenTheBattleEndsDuringASkill) { StartSkill(); }  // the destructors end the battle

TEST_F(HeroActionsTest, LogsOneErrorForAWrongArgumentAndDoesNothing) {
  constexpr int unknownID = 999999, helper = 160001, bullet = 80001001;
  const auto state = [&] {
    int entities = 0;
    run.World().ForEachEntity([&](const BaseEntity&) { ++entities; });
    return std::tuple(entities, HeldWeapon(), Hero().Position());
  };
  const auto before = state();
  const struct {
    const char* what;
    RecordRef record;
  } cases[] = {
      {"no such weapon", LendWeapon{.weaponID = unknownID}.Record()},
      {"size 0", Grow{.size = 0}.Record()},
      {"no such effect", ShowEffect{.effectID = unknownID}.Record()},
      {"no arguments", MakeRecord(Type::PLAY_ACTION, 0, {})},
      {"no arguments either", MakeRecord(Type::RANGE_HATRED, 0, {})},
      {"one argument is missing", MakeRecord(Type::JUMP, 0, {Unused(), Unused(), Unused(), Unused()})},
      {"no such buff", AddBuff{.buffID = unknownID}.Record()},
      {"no such bullet", CallBullets{.count = 3, .bulletID = unknownID}.Record()},
      {"too many bullets", CallBullets{.count = 2'000'000'000, .bulletID = bullet}.Record()},
      {"too many helpers", CallHelpers{.helperID = helper, .count = 2'000'000'000}.Record()},
      {"a monster as a helper", CallHelpers{.helperID = monsters::dummy, .count = 1}.Record()},
  };
  for (const auto& [what, record] : cases) {
    ErrorLog log;
    const auto action = SkillAction::CreateSkillAction(*record);
    for (int second = 0; second < 3; ++second) action->Simulate(Hero(), second);
    EXPECT_THAT(log.Take(), ElementsAre("QVSkillEditor.SkillAction skill data error")) << what;
    run.Step();
    EXPECT_EQ(state(), before) << what;
  }
}

// In this test, the hero's death ends the first clip halfway.
TEST_F(HeroActionsTest, PlaysAClipAgainAfterARevival) {
  StartSkill();
  EXPECT_EQ(AnimationState(), "Skill01");
  LevelRun::Kill(Hero());
  run.Step(1s);
  Hero().OnRevive();
  Heal(Hero());
  run.Step(5);
  StartSkill();
  EXPECT_EQ(AnimationState(), "Skill01");
}

// The jump has 8 frames. In the first one, the hero moves by 1/8 of the distance, in the second one by 2/8, and so on.
TEST_F(HeroActionsTest, JumpsInvisiblyAndFasterAndFaster) {
  constexpr float distance = 0.5f;
  const auto jump = Create(Jump{.duration = 8 * 66, .distance = distance, .isInvisible = true});
  const TSVector start = Hero().Position();
  jump->Simulate(Hero(), 0);  // only starts the jump
  EXPECT_FALSE(Hero().IsActive);
  EXPECT_FALSE(Hero().AllowMove());
  for (int frame = 1; frame <= 4; ++frame) jump->Simulate(Hero(), LogicFrameDeltaFP * frame);
  EXPECT_NEAR((Hero().Position() - start).z.ToFloat(), distance * (1 + 2 + 3 + 4) / 8, 0.001);
  for (int frame = 5; frame <= 9; ++frame) jump->Simulate(Hero(), LogicFrameDeltaFP * frame);
  EXPECT_TRUE(jump->IsOver());
  EXPECT_TRUE(Hero().IsActive);
  EXPECT_TRUE(Hero().AllowMove());
}

TEST_F(HeroActionsTest, JumpsUpToTheWall) {
  const auto jump = Create(Jump{.duration = 500, .distance = 60});
  for (int frame = 0; frame < 9; ++frame) jump->Simulate(Hero(), LogicFrameDeltaFP * frame);
  EXPECT_TRUE(jump->IsOver());
  constexpr double wall = 3.5, heroRadius = 0.3;
  EXPECT_NEAR((Hero().Position() - middle).z.ToFloat(), wall - heroRadius, 0.01);
}

TEST_F(HeroActionsTest, LetsTheHeroWalkAgainIfHeDiesDuringAJump) {
  const auto jump = Create(Jump{.duration = 500});
  Hero().AnimComp->ForceState("Skill");  // a melee strike, which has blocked him before the jump. His death ends it
  Hero().BlockMove(BlockReason::MeleeStrike);
  jump->Simulate(Hero(), 0);
  LevelRun::Kill(Hero());
  run.Step();
  jump->Simulate(Hero(), LogicFrameDeltaFP);
  EXPECT_TRUE(jump->IsOver());
  EXPECT_TRUE(Hero().AllowMove());
}

TEST_F(HeroActionsTest, LetsTheHeroGrowSlowlyAndShrinkAtOnce) {
  const auto grow = Create(Grow{.duration = 500, .growTime = 250, .size = 2000});
  std::vector<float> sizes;
  for (int frame = 0; frame < 10; ++frame) {
    run.Take<LMEvent_ViewSetScale>();
    grow->Simulate(Hero(), LogicFrameDeltaFP * frame);
    run.Step();
    for (const auto& event : run.Take<LMEvent_ViewSetScale>()) sizes.push_back(event.Scale.ToFloat());
  }
  const auto near = [](float size) { return testing::FloatNear(size, 0.001f); };
  // In 66 ms he grows by 66/250. After 250 ms he has the full size, and after 500 ms his own.
  EXPECT_THAT(sizes, ElementsAre(near(1.264f), near(1.528f), near(1.792f), near(2), near(1)));
}

struct LightningTest : HeroActionsTest {
  LightningTest() { ChangeAttribute(Hero(), "HitRate%", 100 * percent); }
  const Ref<SkillAction> link =
      Create(LinkLightning{.duration = -1, .radius = 3000, .maxTargets = 2, .hurtInterval = 500});
  // Runs the action for this number of frames. Returns the frames in which the target lost HP, counted from 0.
  std::vector<int> FramesWithDamage(Entity& target, int frames) {
    std::vector<int> found;
    for (int frame = 0; frame < frames; ++frame) {
      Heal(target);
      link->Simulate(Hero(), 0);  // always 0: this action has no end by time
      if (LostHP(target) > 0) found.push_back(frame);
      EXPECT_LE(CountBolts(), 2);
      run.Step();
    }
    return found;
  }
  std::ptrdiff_t CountBolts() {
    return std::ranges::count_if(run.World().GetEntities<PureEffectEntity>(), [](const PureEffectEntity* effect) {
      const FP length = effect->size.z;
      const bool isBolt = length >= 2;  // other effects are shorter than the way to the nearest target
      return isBolt && !IsDeadOrRemoved(effect);
    });
  }
};

TEST_F(LightningTest, LinksTheNearestMonstersAndHurtsThemAtIntervals) {
  const auto first = AddTarget({0, 0, 2}), second = AddTarget({2.5_fp, 0, 0}), third = AddTarget({0, 0, -2.8_fp});
  // The action starts in frame 0, and links from frame 1 on. 500 ms are 8 frames.
  EXPECT_THAT(FramesWithDamage(*first, 18), ElementsAre(1, 9, 17));
  EXPECT_EQ(CountBolts(), 2);
  EXPECT_GT(LostHP(*second), 0);
  EXPECT_EQ(LostHP(*third), 0);

  first->SetPosition(middle + TSVector{0, 0, 3.2_fp});       // out of reach
  EXPECT_THAT(FramesWithDamage(*third, 2), ElementsAre(0));  // the first hit on each monster comes at once

  LevelRun::Kill(Hero());
  link->Simulate(Hero(), 0);
  EXPECT_TRUE(link->IsOver());
  EXPECT_EQ(CountBolts(), 0);
}

TEST_F(LightningTest, DoesNotReachAMonsterAtExactlyItsRadius) {
  const auto inside = AddTarget({0, 0, 2.9_fp}), atTheRadius = AddTarget({3, 0, 0});
  EXPECT_THAT(FramesWithDamage(*atTheRadius, 3), IsEmpty());
  EXPECT_GT(LostHP(*inside), 0);
}

TEST_F(HeroActionsTest, LetsTheHeroAttackAgainAfterAClip) {
  const TSVector targetOffset{0, 0, 1.5_fp};
  const auto target = AddTarget(targetOffset);
  ChangeAttribute(Hero(), "HitRate%", 100 * percent);
  constexpr int pressedFrames = 15, cycleFrames = 20;  // a bow shoots when the button is released
  constexpr int framesForAnAttack = 80;                // enough for each of the weapons
  int frameCount = 0;
  const auto stepWithAttack = [&] {
    const bool isPressed = ++frameCount % cycleFrames < pressedFrames;
    // The frame gets this together with the input of Step().
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
        {.isInputFire = isPressed, .touchState = isPressed ? int(InputUIEventType::PressDown) : 0});
    run.Step();
    Heal(Hero());
    Hero().SetPosition(middle);
    target->SetPosition(middle + targetOffset);
  };
  for (const int weapon : {weapons::pistol, weapons::bow, weapons::laser, weapons::blade}) {
    Hero().WeaponComp->TmpReplaceWeapon(weapon);
    // The clip interrupts attacks at different times.
    for (int waitFrames = 0; waitFrames < cycleFrames; waitFrames += 3) {
      for (int frame = 0; frame < waitFrames; ++frame) stepWithAttack();
      const auto clip = Create(PlayClip{.duration = 500, .clip = "Skill01"});
      for (int frame = 0; !clip->IsOver(); ++frame) {
        clip->Simulate(Hero(), LogicFrameDeltaFP * frame);
        stepWithAttack();
      }
      run.Step(600ms);  // until his last bullets have landed
      Heal(*target);
      for (int frame = 0; frame < framesForAnAttack && LostHP(*target) == 0; ++frame) stepWithAttack();
      EXPECT_GT(LostHP(*target), 0) << weapon << " after " << waitFrames << " frames: " << AnimationState();
    }
    Hero().WeaponComp->TmpResumeWeapon();
  }
}

// --- helpers

struct SummonTest : HeroActionsTest {
  static constexpr int helper = 160001;
  static constexpr std::size_t helperCount = 3;
  const Ref<SkillAction> summon =
      Create(CallHelpers{.duration = 500, .helperID = helper, .count = helperCount, .radius = 2500});
  // The fight is in the start room, and this is the next one.
  TSVector MiddleOfHall() { return run.Map().GetRoomInsts()[1]->GetRoomCenterWorldPos(); }
  std::vector<TSVector> HelperPositions() {
    std::vector<TSVector> places;
    for (const auto* helper : run.World().GetEntities<AssistCalledEntity>()) {
      if (!IsDeadOrRemoved(helper)) places.push_back(helper->Position());
    }
    return places;
  }
};

TEST_F(SummonTest, CallsHelpersToTheNearestMonstersUntilTheSkillEnds) {
  CRoomInstance& room = *run.Map().GetCurRoomInstance();
  for (const auto& monster : room.GetCurRoomMonsters()) monster->DisposeAll();
  const auto near = AddTarget({3, 0, 0}), far = AddTarget({-4, 0, 0});
  near->RoomIndex = far->RoomIndex = room.index;  // usually, the room creates its monsters
  const TSVector hero = middle + TSVector{0, 0, 1};
  Hero().SetPosition(hero);
  summon->Simulate(Hero(), 0);
  run.Step();
  const auto places = HelperPositions();
  ASSERT_EQ(places.size(), helperCount);
  // Of the free cells up to 2 m around the monster, the helper has got the one that is nearest to the room's middle.
  EXPECT_EQ(places[0], (middle + TSVector{1, 0, 0}));
  EXPECT_LE(places[1].DistanceTo(far->Position()), 3);
  // There is no third monster, so the third helper is 2 cells from the hero. The radius is rounded down.
  const TSVector offset = places[2] - hero;
  EXPECT_EQ(Max(Abs(offset.x), Abs(offset.z)), 2);
}

TEST_F(SummonTest, HelpersLeaveAMomentAfterTheEndOfTheAction) {
  const auto countEffects = [&] { return run.World().GetEntities<PureEffectEntity>().size(); };
  const std::size_t effectsBefore = countEffects();
  summon->Simulate(Hero(), 0);
  summon->StopAction(Hero());
  run.Step(5);
  EXPECT_EQ(HelperPositions().size(), helperCount);  // they disappear 0.8 s after the end
  summon->StartAction(Hero());
  run.Step(600ms);
  EXPECT_EQ(HelperPositions().size(), helperCount);  // the new ones, since the others have disappeared
  summon->StopAction(Hero());
  run.Step(4s);  // until all have disappeared
  EXPECT_THAT(HelperPositions(), IsEmpty());
  EXPECT_EQ(countEffects(), effectsBefore);
}

TEST_F(SummonTest, CallsHelpersAroundAHeroWhoIsOutsideOfTheRoom) {
  const TSVector place = MiddleOfHall();
  Hero().SetPosition(place);
  summon->Simulate(Hero(), 0);
  // One metre away from him, at 60, 180 and 300 degrees to the right of the direction in which he looks.
  const auto places = HelperPositions();
  ASSERT_EQ(places.size(), helperCount);
  for (const TSVector helper : places) EXPECT_NEAR(helper.DistanceTo(place).ToFloat(), 1, 0.001);
  const float sin60 = 0.866f;
  EXPECT_NEAR((places[0] - place).x.ToFloat(), sin60, 0.001);
  EXPECT_NEAR((places[1] - place).z.ToFloat(), -1, 0.001);
}

TEST_F(SummonTest, AHelperWhoWouldBeBehindAWallAppearsOnTheOtherSide) {
  Hero().SetPosition(MiddleOfHall());
  Hero().SelfMoveBy({20, 0, 0}, {.throughEntity = true, .slipping = false});  // to the wall on his right
  summon->Simulate(Hero(), 0);
  const auto places = HelperPositions();
  ASSERT_EQ(places.size(), helperCount);
  // The first helper would be as far on his right.
  EXPECT_NEAR((places[0] - Hero().Position()).x.ToFloat(), -0.866, 0.001);
}

}  // namespace
