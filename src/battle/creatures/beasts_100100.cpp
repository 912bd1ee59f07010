// Monsters 100100 to 105105, from the Dummy to the Slow pouncer. Each is a part of this file: first its attacks, if no
// other monster has them, and then its behaviour tree.
//
// How to read the trees: Approach(5) walks until the target is 5 m away, TakeAim(5) faces the target for 5 s, and
// PauseMs(500, 800) pauses for a time between them, which is drawn once for each monster. PauseSecondsWithDraw(1)
// always pauses for a second, but also draws a random number that nothing reads.
#include "battle/ai/trees/monster_tree.h"
#include "battle/combat/entity_data.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/world/frame_time.h"

namespace {

// --- Dummy: does nothing

struct DummyTree : MonsterTree {  // old name: AIBehaviorTree_100100
  BehaviorNode Build() override { return PauseMs(100); }
};

// --- Hopper: comes near, takes aim and leaps onto its target

struct HopperTree : MonsterTree {  // old name: AIBehaviorTree_100101
  BehaviorNode Build() override {
    constexpr FP anywhereInRoom = 100;
    return Sequence({Approach(5), TakeAim(5), LeapOntoTargetWithin(anywhereInRoom), PauseMs(1000)});
  }
};

// --- Sprinter: charges faster and faster, and stops in front of its target

struct SprinterTree : MonsterTree {  // old name: AIBehaviorTree_100102
  BehaviorNode Build() override {
    return Sequence(
        {ChaseFasterAndFaster({.stopWithin = 2, .restSeconds = 1, .extraClipSpeed = 1.3_fp}), PauseMs(500, 800)});
  }
};

// --- Bouncer: runs four times to where its target stands, and rests

// The run leads to where the target stands at the start, even if the target walks away. It ends early if the target is
// within 1.5 m.
struct BouncerRunToPlaceOfTarget : MonsterRoutine {  // old name: AIBehavior_move1034
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    const ::Entity* const target = Target();
    if (!target) co_return;
    const TSVector start = Entity->Position(), end{target->Position().x, 0, target->Position().z};
    SetHeading(TSVector{end.x - start.x, 0, end.z - start.z}.Normalized());
    TurnControl().SetRotate(stick.angle);  // at once, so that its first step leads there, too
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

struct BouncerTree : MonsterTree {  // old name: AIBehaviorTree_101102
  BehaviorNode Build() override {
    return ConditionalSequence{{TargetPresent(), Alive()},
                               {Repeat(4, Leaf<BouncerRunToPlaceOfTarget>()), PauseSeconds(0.5_fp, 0.8_fp)}};
  }
};

// --- Turret: shoots from where it stands

struct TurretTree : MonsterTree {  // old name: AIBehaviorTree_101103
  BehaviorNode Build() override {
    return Sequence({PauseSeconds(0.2_fp, 0.4_fp), Shoot(), PauseSeconds(0.1_fp, 0.3_fp)});
  }
};

// --- Spitter: wanders, or shoots at its target, which is twice as likely

struct SpitterTree : MonsterTree {  // old name: AIBehaviorTree_101104
  BehaviorNode Build() override {
    return RandomOf(
        {{20, WanderStraightMs(500, 700)}, {40, ConditionalSequence{{TargetPresent()}, {Shoot(), PauseMs(600, 800)}}}});
  }
};

// --- Chaser: chases its target for ever

struct ChaserTree : MonsterTree {  // old name: AIBehaviorTree_101106
  BehaviorNode Build() override { return ConditionalSequence{{Alive()}, {Chase()}}; }
};

// --- Jumper: leaps about the room, and strikes where it lands

struct JumperTree : MonsterTree {  // old name: AIBehaviorTree_101107
  BehaviorNode Build() override { return Sequence({PauseMs(500, 1000), LeapToFreePlace(), PauseSecondsWithDraw(1)}); }
};

// --- Racer: sprints at its target every 8 s

struct RacerTree : MonsterTree {  // old name: AIBehaviorTree_101407
  BehaviorNode Build() override {
    const auto maySprint = [this] { return cooldown <= 0; };
    const auto startCooldown = [this] { cooldown = 8; };
    return ConditionalSequence{{maySprint}, {Callback(startCooldown), SprintUnlessBesideTarget()}};
  }
  BehaviorNode SprintUnlessBesideTarget() {
    return Selector(
        {ConditionalSequence{{AwayFromTarget()}, {TurnToTarget(), WalkAndSprintBriefly()}}, PauseMs(500, 1000)});
  }
  void FrameTick(FP deltaTime) override {
    MonsterTree::FrameTick(deltaTime);
    cooldown -= deltaTime;
  }
  FP cooldown;  // s until it may sprint again
};

// --- Gunner and Sniper: shoot, wait and run up to their target. The Gunner waits longer

struct ShootAndRunTree : MonsterTree {
  BehaviorNode RunUpToTarget() {
    // These times don't limit the run: it ends when the monster is beside its target.
    constexpr int minMs = 500, maxMs = 1500;
    return Sequence({Leaf<ChaseUntilBesideTarget>(minMs, maxMs), PauseMs(200, 400)});
  }
};

struct GunnerTree : ShootAndRunTree {  // old name: AIBehaviorTree_102101
  BehaviorNode Build() override {
    return ConditionalSequence{{AliveWithTarget()}, {Shoot(), PauseMs(400, 700), PauseMs(1000, 1500), RunUpToTarget()}};
  }
};

struct SniperTree : ShootAndRunTree {  // old name: AIBehaviorTree_102109
  BehaviorNode Build() override {
    return ConditionalSequence{{AliveWithTarget()}, {Shoot(), PauseMs(1000, 1500), RunUpToTarget()}};
  }
};

// --- Fencer: backs off and sprints, shoots, and then runs at its target

constexpr int fencerGun = 10110201;

// Backs off for a second, and sprints for 0.7 s.
struct FencerBackOffAndSprint : WalkThenSprint {  // old name: AIBehavior_move1009
  explicit FencerBackOffAndSprint(::Entity& entity)
      : WalkThenSprint(entity, {.sprintStart = 1,
                                .sprintEnd = 1.7_fp,
                                .sprintSpeed = 3,
                                .walkStickLength = 2,  // only changes how its heading is rounded
                                .away = true,
                                .walkClip = "Skill"}) {}
};

struct FencerTree : MonsterTree {  // old name: AIBehaviorTree_103101
  BehaviorNode Build() override {
    return Selector({ConditionalSequence{{[this] { return LandAndCheckTarget(); }},
                                         {Leaf<FencerBackOffAndSprint>(), GetActionAttack(fencerGun, TurnFirst),
                                          PauseMs(300), RunStraightMs(1800, 2500)}},
                     Sequence({PauseMs(300, 600), WanderStraightMs(800, 1000)})});
  }
  bool LandAndCheckTarget() const {
    const TSVector position = Entity->Position();
    Entity->SetPosition({position.x, 0, position.z});
    return IsAwayFromTarget();
  }
};

// --- Pursuer: chases its target for ever, like the Chaser

struct PursuerTree : MonsterTree {  // old name: AIBehaviorTree_103102
  BehaviorNode Build() override { return Chase(); }
};

// --- Bruiser: sprints, winds up for a second, and dashes straight ahead, 25 times as fast as it walks

struct BruiserTree : MonsterTree {  // old name: AIBehaviorTree_105101
  BehaviorNode Build() override {
    return Selector(
        {ConditionalSequence{{AwayFromTarget()},
                             {WalkBrieflyAndSprint(), ConditionalSequence{{TargetPresent()}, {TurnToTarget()}},
                              PlayClipOnce("AttackPrev"), PauseMs(1000), RushAheadAtPercent(2500), PauseMs(1500)}},
         Sequence({PauseMs(300, 600), WalkBrieflyAndSprint()})});
  }
};

// --- Slow pouncer: chases its target for about two seconds, or leaps onto it

struct SlowPouncerTree : MonsterTree {  // old name: AIBehaviorTree_105105
  BehaviorNode Build() override {
    constexpr FP anywhereInRoom = 99;
    const auto endStrikeClip = [this] { AniMachine().ResumeHistory(); };
    return RandomOf({{15, ChaseMs(1500, 2500)},
                     {15, Sequence({TakeAim(0.7_fp), LeapSlowlyOntoTargetWithin(anywhereInRoom),
                                    Callback(endStrikeClip), PauseMs(1200, 2600)})}});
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
