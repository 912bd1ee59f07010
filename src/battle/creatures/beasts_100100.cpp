// Monsters 100100 to 105105. The behaviour trees at the end tell what each of them does.
#include "battle/ai/trees/monster_tree.h"
#include "battle/combat/entity_data.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/world/frame_time.h"

namespace {

// --- patterns: the steps of the trees below

struct AIBehavior_move1009 : AIBehavior_sprint {  // backs off for a second, and then sprints
  explicit AIBehavior_move1009(::Entity& entity)
      : AIBehavior_sprint(entity, {.sprintStart = 1,
                                   .sprintEnd = 1.7_fp,
                                   .moveRatio = 3,
                                   .walkStickLength = 2,
                                   .away = true,
                                   .walkClip = "Skill"}) {}
};

// Runs to the place where its target stood at the start, or until it is within 1.5 m of the target.
struct AIBehavior_move1034 : AIBehavior_routine {
  using AIBehavior_routine::AIBehavior_routine;
  Routine Run() override {
    const ::Entity* const target = Target();
    if (!target) co_return;
    const TSVector position = Entity->Position(), end{target->Position().x, 0, target->Position().z};
    SetHeading(TSVector{end.x - position.x, 0, end.z - position.z}.Normalized());
    TurnControl().SetRotate(m_MoveData.angle);
    StartWalk();
    for (FP left = position.DistanceTo(end); IsAwayFromTarget(); co_await NextFrame()) {
      Walk();
      left -= Entity->DataEntity->GetSpeed() * LogicFrameDeltaFP;
      if (left <= 0) co_return;
    }
  }
  bool IsAwayFromTarget() const {
    const ::Entity* const target = Target();
    return target && Entity->Position().DistanceTo(target->Position()) > 1.5_fp;
  }
};

// --- behaviour trees: what each monster does
// Pause(1000) waits 1000 ms, and Pause(0.5_fp, 1) 0.5 to 1 s.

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
    return CondiSequence{{TargetPresent(), Alive()},
                         {Repeat(4, Leaf<AIBehavior_move1034>()), PauseSeconds(0.5_fp, 0.8_fp)}};
  }
};

struct AIBehaviorTree_101103 : MonsterTree {  // shoots from where it stands
  BehaviorNode Build() override {
    return Sequence({PauseSeconds(0.2_fp, 0.4_fp), Shoot(), PauseSeconds(0.1_fp, 0.3_fp)});
  }
};

struct AIBehaviorTree_101104 : MonsterTree {  // wanders, or shoots at its target, which is twice as likely
  BehaviorNode Build() override {
    return RandomOf({{20, Sequence({WanderStraightMs(500, 700)})},
                     {40, CondiSequence{{TargetPresent()}, {Shoot(), PauseMs(600, 800)}}}});
  }
};

struct AIBehaviorTree_101106 : MonsterTree {  // chases its target for ever
  BehaviorNode Build() override { return CondiSequence{{Alive()}, {Chase()}}; }
};

struct AIBehaviorTree_101107 : MonsterTree {  // leaps about the room and strikes where it lands
  BehaviorNode Build() override {
    return RandomOf({{5, Sequence({PauseMs(500, 1000), LeapToFreePlace(), PauseMs(1000, 1000)})}});
  }
};

struct AIBehaviorTree_101407 : MonsterTree {  // sprints at its target every 8 s
  BehaviorNode Build() override {
    return RandomOf({{15, CondiSequence{{[this] { return mCDSkill3 <= 0; }},
                                        {Callback([this] { mCDSkill3 = 8; }), Sequence({Skill3()})}}}});
  }
  void FrameTick(FP deltaTime) override {
    MonsterTree::FrameTick(deltaTime);
    mCDSkill3 -= deltaTime;
  }

 private:
  BehaviorNode Skill3() {
    return Selector({CondiSequence{{AwayFromTarget()}, {Sequence({TurnToTarget(), WalkAndSprintBriefly()})}},
                     Sequence({PauseMs(500, 1000)})});
  }
  FP mCDSkill3;  // s until it may sprint again
};

struct AIBehaviorTree_102101 : MonsterTree {  // shoots, waits and runs up to its target
  BehaviorNode Build() override {
    return CondiSequence{
        {AliveWithTarget()},
        {Sequence({Shoot(), PauseMs(400, 700)}), RandomOf({{10, Sequence({PauseMs(1000, 1500), Approach()})}})}};
  }

 protected:
  BehaviorNode Approach() { return Sequence({Leaf<AIBehavior_move1018>(500, 1500), PauseMs(200, 400)}); }
};

struct AIBehaviorTree_102109 : AIBehaviorTree_102101 {  // the same, with a shorter rest after the shot
  BehaviorNode Build() override {
    return CondiSequence{{AliveWithTarget()}, {RandomOf({{10, Sequence({Shoot(), PauseMs(1000, 1500), Approach()})}})}};
  }
};

struct AIBehaviorTree_103101 : MonsterTree {  // backs off and sprints, shoots, then runs at its target
  BehaviorNode Build() override {
    return Selector({CondiSequence{{[this] { return LandAndCheckTarget(); }},
                                   {Leaf<AIBehavior_move1009>(), GetActionAttack(10110201, TurnFirst), PauseMs(300),
                                    RunStraightMs(1800, 2500)}},
                     Sequence({PauseMs(300, 600), WanderStraightMs(800, 1000)})});
  }

 private:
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
    const BehaviorNode jump = LeapSlowlyOntoTargetWithin(99);
    return RandomOf({{15, ChaseMs(1500, 2500)},
                     {15, Sequence({TakeAim(0.7_fp), jump, Callback([this] { AniMachine().ResumeHistory(); }),
                                    PauseMs(1200, 2600)})}});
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
