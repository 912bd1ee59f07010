// Helpers 160001 and 160002: fighters whom a hero has called. While they have no target, they stay near that hero.
#include "battle/ai/patterns/timed_move.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/level/room_instance.h"

namespace {

// Thrusts with a lance, and rests.
struct AIBehavior_move16000201 : TimedMove {
  using TimedMove::TimedMove;
  void Initialize() override {
    TimedMove::Initialize();
    AniMachine().ChangeAni("Skill", "ChanggunAttack1");
    AniMachine().ForceState("Skill");
    constexpr int lance = 2000356;
    EquipWeapon(lance);
    Shoot();
  }
};

struct HelperTree : MonsterTree {
  EntityEventHandles DicEntityEventNHandle() override { return {}; }  // stuns and hits don't interrupt the tree
  BehaviorNode Build() override {
    Entity->ChangeWeapon(RowWeapon());
    const auto hasNoTarget = [this] { return !HasTarget(); };
    return Selector(
        {CondiSequence{{hasNoTarget}, {Sequence({FollowHero(), ChangeAniState("Idle"), PauseMs(1000, 2000)})}},
         CondiSequence{{TargetPresent()}, Fight()}});
  }
  BehaviorNode FollowHero() {
    constexpr FP distance = 1.8_fp;
    return Leaf<AIBehavior_nearTarget>(distance, EntityTargetType::CallerTarget);
  }
  virtual BehaviorNodes Fight() = 0;
};

struct AIBehaviorTree_160001 : HelperTree {  // shoots, and steps about
  BehaviorNodes Fight() override { return {TurnToTarget(), Shoot(), StepAbout(1)}; }
  BehaviorNode StepAbout(FP seconds) { return Leaf<Stroll>(seconds); }
  struct Stroll : AIBehavior_randomMove {
    using AIBehavior_randomMove::AIBehavior_randomMove;
    void Initialize() override {
      curRoom = nullptr;  // the base class would go on in the room of the first stroll, but helpers change rooms
      AIBehavior_randomMove::Initialize();
    }
  };
};

struct AIBehaviorTree_160002 : HelperTree {  // closes in and thrusts
  BehaviorNodes Fight() override { return {TurnToTarget(), Approach(2), ThrustAndRest(2)}; }
  BehaviorNode ThrustAndRest(FP seconds) { return Leaf<AIBehavior_move16000201>(seconds); }
};

}  // namespace

void RegisterHelpers160001(const CreatureClasses& all) {
  all.trees.Add<AIBehaviorTree_160001>(160001);
  all.trees.Add<AIBehaviorTree_160002>(160002);
}
