// Helpers 160001 and 160002: fighters whom a hero has called. While they have no target, they stay near that hero.
#include "battle/ai/patterns/timed_move.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/level/room_instance.h"

namespace {

struct AIBehavior_move16000201 : TimedMove {  // a thrust with a lance, and a rest
  using TimedMove::TimedMove;
  void Initialize() override {
    TimedMove::Initialize();
    AniMachine().ChangeAni("Skill", "ChanggunAttack1");
    AniMachine().ForceState("Skill");
    Attack();
  }
  virtual void Attack() {
    EquipWeapon(2000356);
    Shoot();
  }
};

struct HelperTree : MonsterTree {
  EntityEventHandles DicEntityEventNHandle() override { return {}; }  // stuns and hits don't interrupt the tree
  BehaviorNode Build() override {
    Entity->ChangeWeapon(RowWeapon());
    return Selector({CondiSequence{{[this] { return !HasTarget(); }},
                                   {Sequence({Leaf<AIBehavior_nearTarget>(reach(), EntityTargetType::CallerTarget),
                                              ChangeAniState("Idle"), PauseMs(1000, 2000)})}},
                     CondiSequence{{TargetPresent()}, Fight()}});
  }
  virtual FP reach() const = 0;  // how near to the hero it stays
  virtual BehaviorNodes Fight() = 0;
};

struct AIBehaviorTree_160001 : HelperTree {  // shoots, and steps about
  FP reach() const override { return 1.3_fp; }
  BehaviorNodes Fight() override { return {TurnToTarget(), Shoot(), Leaf<Stroll>(1)}; }
  struct Stroll : AIBehavior_randomMove {  // in the room where the helper is now, and not in the first one
    using AIBehavior_randomMove::AIBehavior_randomMove;
    void Initialize() override {
      curRoom = nullptr;
      AIBehavior_randomMove::Initialize();
    }
  };
};

struct AIBehaviorTree_160002 : HelperTree {  // closes in and thrusts
  FP reach() const override { return 1; }
  BehaviorNodes Fight() override { return {TurnToTarget(), Approach(2), Leaf<AIBehavior_move16000201>(2)}; }
};

}  // namespace

void RegisterHelpers160001(const CreatureClasses& all) {
  all.trees.Add<AIBehaviorTree_160001>(160001);
  all.trees.Add<AIBehaviorTree_160002>(160002);
}
