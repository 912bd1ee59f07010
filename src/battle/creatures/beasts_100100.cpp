// Monsters 100100 to 105105. The behaviour trees at the end tell what each of them does.
#include "battle/ai/trees/monster_tree.h"
#include "battle/combat/entity_data.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/world/frame_time.h"

namespace {

// --- patterns: steps that only one tree has

// in the game: AIBehavior_move1009
struct FencerBackOffAndSprint : WalkThenSprint {  // backs off for a second, and then sprints for 0.7 s
  explicit FencerBackOffAndSprint(::Entity& entity)
      : WalkThenSprint(entity, {.sprintStart = 1,
                                .sprintEnd = 1.7_fp,
                                .moveRatio = 3,
                                .walkStickLength = 2,
                                .away = true,
                                .walkClip = "Skill"}) {}
};

// Runs to the place where its target stands at the start. It stops early if it comes within 1.5 m of the target.
struct BouncerRunToPlaceOfTarget : MonsterRoutine {  // in the game: AIBehavior_move1034
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    const ::Entity* const target = Target();
    if (!target) co_return;
    const TSVector start = Entity->Position(), end{target->Position().x, 0, target->Position().z};
    SetHeading(TSVector{end.x - start.x, 0, end.z - start.z}.Normalized());
    TurnControl().SetRotate(m_MoveData.angle);  // at once, so that its first step leads there, too
    StartWalk();
    for (FP distanceLeft = start.DistanceTo(end); IsAwayFromTarget(); co_await NextFrame()) {
      Walk();
      distanceLeft -= Entity->DataEntity->GetSpeed() * LogicFrameDeltaFP;
      if (distanceLeft <= 0) co_return;
    }
  }
  bool IsAwayFromTarget() const {
    const ::Entity* const target = Target();
    return target && Entity->Position().DistanceTo(target->Position()) > 1.5_fp;
  }
};

// --- behaviour trees: what each monster does
// Approach(5) walks until the target is 5 m away.

// in the game: AIBehaviorTree_100100
struct DummyTree : MonsterTree {  // does nothing
  BehaviorNode Build() override { return PauseMs(100); }
};

// in the game: AIBehaviorTree_100101
struct HopperTree : MonsterTree {  // comes near, takes aim and leaps onto its target
  BehaviorNode Build() override {
    return Sequence({Approach(5), TakeAim(5), LeapOntoTargetWithin(100), PauseMs(1000)});
  }
};

// in the game: AIBehaviorTree_100102
struct SprinterTree : MonsterTree {  // charges faster and faster, then stops in front of its target
  BehaviorNode Build() override {
    return Sequence(
        {ChaseFasterAndFaster({.stopWithin = 2, .restSeconds = 1, .extraClipSpeed = 1.3_fp}), PauseMs(500, 800)});
  }
};

// in the game: AIBehaviorTree_101102
struct BouncerTree : MonsterTree {  // runs four times to where its target stands, and rests
  BehaviorNode Build() override {
    return ConditionalSequence{{TargetPresent(), Alive()},
                               {Repeat(4, RunToPlaceOfTarget()), PauseSeconds(0.5_fp, 0.8_fp)}};
  }
  BehaviorNode RunToPlaceOfTarget() { return Leaf<BouncerRunToPlaceOfTarget>(); }
};

// in the game: AIBehaviorTree_101103
struct TurretTree : MonsterTree {  // shoots from where it stands
  BehaviorNode Build() override {
    return Sequence({PauseSeconds(0.2_fp, 0.4_fp), Shoot(), PauseSeconds(0.1_fp, 0.3_fp)});
  }
};

// in the game: AIBehaviorTree_101104
struct SpitterTree : MonsterTree {  // wanders, or shoots at its target, which is twice as likely
  BehaviorNode Build() override {
    return RandomOf(
        {{20, WanderStraightMs(500, 700)}, {40, ConditionalSequence{{TargetPresent()}, {Shoot(), PauseMs(600, 800)}}}});
  }
};

// in the game: AIBehaviorTree_101106
struct ChaserTree : MonsterTree {  // chases its target for ever
  BehaviorNode Build() override { return ConditionalSequence{{Alive()}, {Chase()}}; }
};

// in the game: AIBehaviorTree_101107
struct JumperTree : MonsterTree {  // leaps about the room and strikes where it lands
  BehaviorNode Build() override { return Sequence({PauseMs(500, 1000), LeapToFreePlace(), PauseSecondsWithDraw(1)}); }
};

// in the game: AIBehaviorTree_101407
struct RacerTree : MonsterTree {  // sprints at its target every 8 s
  BehaviorNode Build() override {
    const auto maySprint = [this] { return mCDSkill3 <= 0; };
    const auto startCooldown = [this] { mCDSkill3 = 8; };
    return ConditionalSequence{{maySprint}, {Callback(startCooldown), Skill3()}};
  }
  void FrameTick(FP deltaTime) override {
    MonsterTree::FrameTick(deltaTime);
    mCDSkill3 -= deltaTime;
  }

 private:
  BehaviorNode Skill3() {  // the sprint. It only pauses if it stands right at its target
    return Selector(
        {ConditionalSequence{{AwayFromTarget()}, {TurnToTarget(), WalkAndSprintBriefly()}}, PauseMs(500, 1000)});
  }
  FP mCDSkill3;  // s until it may sprint again
};

// in the game: AIBehaviorTree_102101
struct GunnerTree : MonsterTree {  // shoots, waits and runs up to its target
  BehaviorNode Build() override {
    return ConditionalSequence{{AliveWithTarget()},
                               {Shoot(), PauseMs(400, 700), PauseMs(1000, 1500), ChaseUntilNear()}};
  }

 protected:
  BehaviorNode ChaseUntilNear() {
    constexpr int min = 500, max = 1500;  // ms. A time between them is drawn, but it doesn't limit the chase
    return Sequence({Leaf<ChaseUntilBesideTarget>(min, max), PauseMs(200, 400)});
  }
};

// in the game: AIBehaviorTree_102109
struct SniperTree : GunnerTree {  // the same, with a shorter rest after the shot
  BehaviorNode Build() override {
    return ConditionalSequence{{AliveWithTarget()}, {Shoot(), PauseMs(1000, 1500), ChaseUntilNear()}};
  }
};

// in the game: AIBehaviorTree_103101
struct FencerTree : MonsterTree {  // backs off and sprints, shoots, then runs at its target
  BehaviorNode Build() override {
    constexpr int gun = 10110201;
    return Selector({ConditionalSequence{{[this] { return LandAndCheckTarget(); }},
                                         {BackOffAndSprint(), GetActionAttack(gun, TurnFirst), PauseMs(300),
                                          RunStraightMs(1800, 2500)}},
                     Sequence({PauseMs(300, 600), WanderStraightMs(800, 1000)})});
  }

 private:
  BehaviorNode BackOffAndSprint() { return Leaf<FencerBackOffAndSprint>(); }
  bool LandAndCheckTarget() const {  // also puts the monster on the ground
    const TSVector position = Entity->Position();
    Entity->SetPosition({position.x, 0, position.z});
    return GetCanMoveToHatred();
  }
};

// in the game: AIBehaviorTree_103102
struct PursuerTree : MonsterTree {  // chases its target for ever
  BehaviorNode Build() override { return Chase(); }
};

// in the game: AIBehaviorTree_105101
struct BruiserTree : MonsterTree {  // sprints, winds up for a second, and dashes straight ahead
  BehaviorNode Build() override {
    return Selector(
        {ConditionalSequence{{AwayFromTarget()},
                             {WalkBrieflyAndSprint(), ConditionalSequence{{TargetPresent()}, {TurnToTarget()}},
                              PlayClipOnce("AttackPrev"), PauseMs(1000), RushAheadAtPercent(2500), PauseMs(1500)}},
         Sequence({PauseMs(300, 600), WalkBrieflyAndSprint()})});
  }
};

// in the game: AIBehaviorTree_105105
struct SlowPouncerTree : MonsterTree {  // chases its target for about two seconds, or leaps onto it
  BehaviorNode Build() override {
    const auto endClip = [this] { AniMachine().ResumeHistory(); };
    return RandomOf(
        {{15, ChaseMs(1500, 2500)},
         {15, Sequence({TakeAim(0.7_fp), LeapSlowlyOntoTargetWithin(99), Callback(endClip), PauseMs(1200, 2600)})}});
  }
};

}  // namespace

void RegisterBeasts100100(const CreatureClasses& all) {
  all.trees.Add<DummyTree>(100100);
  all.trees.Add<HopperTree>(100101);
  all.trees.Add<SprinterTree>(100102);
  all.trees.Add<BouncerTree>(101102);
  all.trees.Add<TurretTree>(101103);
  all.trees.Add<SpitterTree>(101104);
  all.trees.Add<ChaserTree>(101106);
  all.trees.Add<JumperTree>(101107);
  all.trees.Add<RacerTree>(101407);
  all.trees.Add<GunnerTree>(102101);
  all.trees.Add<SniperTree>(102109);
  all.trees.Add<FencerTree>(103101);
  all.trees.Add<PursuerTree>(103102);
  all.trees.Add<BruiserTree>(105101);
  all.trees.Add<SlowPouncerTree>(105105);
}
