// Monsters 100100 to 105105. The behaviour trees at the end tell what each of them does.
#include "battle/ai/trees/monster_tree.h"
#include "battle/combat/entity_data.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/world/frame_time.h"

namespace {

// --- patterns: steps that only one tree has

struct AIBehavior_move1009 : AIBehavior_sprint {  // backs off for a second, and then sprints for 0.7 s
  explicit AIBehavior_move1009(::Entity& entity)
      : AIBehavior_sprint(entity, {.sprintStart = 1,
                                   .sprintEnd = 1.7_fp,
                                   .moveRatio = 3,
                                   .walkStickLength = 2,
                                   .away = true,
                                   .walkClip = "Skill"}) {}
};

// Runs to the place where its target stands at the start. It stops early if it comes within 1.5 m of the target.
struct AIBehavior_move1034 : AIBehavior_routine {
  using AIBehavior_routine::AIBehavior_routine;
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

struct AIBehaviorTree_100100 : MonsterTree {  // does nothing
  BehaviorNode Build() override { return PauseMs(100); }
};

struct AIBehaviorTree_100101 : MonsterTree {  // comes near, takes aim and leaps onto its target
  BehaviorNode Build() override {
    return Sequence({Approach(5), TakeAim(5), LeapOntoTargetWithin(100), PauseMs(1000)});
  }
};

struct AIBehaviorTree_100102 : MonsterTree {  // charges faster and faster, then stops in front of its target
  BehaviorNode Build() override {
    return Sequence(
        {ChaseFasterAndFaster({.stopWithin = 2, .restSeconds = 1, .extraClipSpeed = 1.3_fp}), PauseMs(500, 800)});
  }
};

struct AIBehaviorTree_101102 : MonsterTree {  // runs four times to where its target stands, and rests
  BehaviorNode Build() override {
    return CondiSequence{{TargetPresent(), Alive()}, {Repeat(4, RunToPlaceOfTarget()), PauseSeconds(0.5_fp, 0.8_fp)}};
  }
  BehaviorNode RunToPlaceOfTarget() { return Leaf<AIBehavior_move1034>(); }
};

struct AIBehaviorTree_101103 : MonsterTree {  // shoots from where it stands
  BehaviorNode Build() override {
    return Sequence({PauseSeconds(0.2_fp, 0.4_fp), Shoot(), PauseSeconds(0.1_fp, 0.3_fp)});
  }
};

struct AIBehaviorTree_101104 : MonsterTree {  // wanders, or shoots at its target, which is twice as likely
  BehaviorNode Build() override {
    return RandomOf(
        {{20, WanderStraightMs(500, 700)}, {40, CondiSequence{{TargetPresent()}, {Shoot(), PauseMs(600, 800)}}}});
  }
};

struct AIBehaviorTree_101106 : MonsterTree {  // chases its target for ever
  BehaviorNode Build() override { return CondiSequence{{Alive()}, {Chase()}}; }
};

struct AIBehaviorTree_101107 : MonsterTree {  // leaps about the room and strikes where it lands
  BehaviorNode Build() override { return Sequence({PauseMs(500, 1000), LeapToFreePlace(), PauseSecondsWithDraw(1)}); }
};

struct AIBehaviorTree_101407 : MonsterTree {  // sprints at its target every 8 s
  BehaviorNode Build() override {
    const auto maySprint = [this] { return mCDSkill3 <= 0; };
    const auto startCooldown = [this] { mCDSkill3 = 8; };
    return CondiSequence{{maySprint}, {Callback(startCooldown), Skill3()}};
  }
  void FrameTick(FP deltaTime) override {
    MonsterTree::FrameTick(deltaTime);
    mCDSkill3 -= deltaTime;
  }

 private:
  BehaviorNode Skill3() {  // the sprint. It only pauses if it stands right at its target
    return Selector({CondiSequence{{AwayFromTarget()}, {TurnToTarget(), WalkAndSprintBriefly()}}, PauseMs(500, 1000)});
  }
  FP mCDSkill3;  // s until it may sprint again
};

struct AIBehaviorTree_102101 : MonsterTree {  // shoots, waits and runs up to its target
  BehaviorNode Build() override {
    return CondiSequence{{AliveWithTarget()}, {Shoot(), PauseMs(400, 700), PauseMs(1000, 1500), ChaseUntilNear()}};
  }

 protected:
  BehaviorNode ChaseUntilNear() {
    constexpr int min = 500, max = 1500;  // ms. A time between them is drawn, but it doesn't limit the chase
    return Sequence({Leaf<AIBehavior_move1018>(min, max), PauseMs(200, 400)});
  }
};

struct AIBehaviorTree_102109 : AIBehaviorTree_102101 {  // the same, with a shorter rest after the shot
  BehaviorNode Build() override {
    return CondiSequence{{AliveWithTarget()}, {Shoot(), PauseMs(1000, 1500), ChaseUntilNear()}};
  }
};

struct AIBehaviorTree_103101 : MonsterTree {  // backs off and sprints, shoots, then runs at its target
  BehaviorNode Build() override {
    constexpr int gun = 10110201;
    return Selector(
        {CondiSequence{{[this] { return LandAndCheckTarget(); }},
                       {BackOffAndSprint(), GetActionAttack(gun, TurnFirst), PauseMs(300), RunStraightMs(1800, 2500)}},
         Sequence({PauseMs(300, 600), WanderStraightMs(800, 1000)})});
  }

 private:
  BehaviorNode BackOffAndSprint() { return Leaf<AIBehavior_move1009>(); }
  bool LandAndCheckTarget() const {  // also puts the monster on the ground
    const TSVector position = Entity->Position();
    Entity->SetPosition({position.x, 0, position.z});
    return GetCanMoveToHatred();
  }
};

struct AIBehaviorTree_103102 : MonsterTree {  // chases its target for ever
  BehaviorNode Build() override { return Chase(); }
};

struct AIBehaviorTree_105101 : MonsterTree {  // sprints, winds up for a second, and dashes straight ahead
  BehaviorNode Build() override {
    return Selector(
        {CondiSequence{{AwayFromTarget()},
                       {WalkBrieflyAndSprint(), CondiSequence{{TargetPresent()}, {TurnToTarget()}},
                        PlayClipOnce("AttackPrev"), PauseMs(1000), RushAheadAtPercent(2500), PauseMs(1500)}},
         Sequence({PauseMs(300, 600), WalkBrieflyAndSprint()})});
  }
};

struct AIBehaviorTree_105105 : MonsterTree {  // chases its target for about two seconds, or leaps onto it
  BehaviorNode Build() override {
    const auto endClip = [this] { AniMachine().ResumeHistory(); };
    return RandomOf(
        {{15, ChaseMs(1500, 2500)},
         {15, Sequence({TakeAim(0.7_fp), LeapSlowlyOntoTargetWithin(99), Callback(endClip), PauseMs(1200, 2600)})}});
  }
};

}  // namespace

void RegisterBeasts100100(const CreatureClasses& all) {
  all.trees.Add<AIBehaviorTree_100100>(100100);
  all.trees.Add<AIBehaviorTree_100101>(100101);
  all.trees.Add<AIBehaviorTree_100102>(100102);
  all.trees.Add<AIBehaviorTree_101102>(101102);
  all.trees.Add<AIBehaviorTree_101103>(101103);
  all.trees.Add<AIBehaviorTree_101104>(101104);
  all.trees.Add<AIBehaviorTree_101106>(101106);
  all.trees.Add<AIBehaviorTree_101107>(101107);
  all.trees.Add<AIBehaviorTree_101407>(101407);
  all.trees.Add<AIBehaviorTree_102101>(102101);
  all.trees.Add<AIBehaviorTree_102109>(102109);
  all.trees.Add<AIBehaviorTree_103101>(103101);
  all.trees.Add<AIBehaviorTree_103102>(103102);
  all.trees.Add<AIBehaviorTree_105101>(105101);
  all.trees.Add<AIBehaviorTree_105105>(105105);
}
