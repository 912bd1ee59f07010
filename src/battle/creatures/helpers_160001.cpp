// Two fighters whom a hero summons: the Squire (160001) and the Pikeman (160002). While they have no target, they stay
// near their hero.
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/level/room_instance.h"

namespace {

struct HelperTree : MonsterTree {
  EntityEventHandles DicEntityEventNHandle() override { return {}; }  // stuns and hits don't interrupt the tree
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());
    const auto hasNoTarget = [this] { return !HasTarget(); };
    return Selector(
        {ConditionalSequence{{hasNoTarget}, {Sequence({FollowHero(), ChangeAniState("Idle"), PauseMs(1000, 2000)})}},
         ConditionalSequence{{TargetPresent()}, Fight()}});
  }
  BehaviorNode FollowHero() {
    constexpr FP distance = 1.8_fp;
    return Leaf<WalkUpToTarget>(distance, EntityTargetType::CallerTarget);
  }
  virtual BehaviorNodes Fight() = 0;
};

// --- Squire: shoots, and wanders for a second

struct SquireWander : WanderAboutRoom {
  using WanderAboutRoom::WanderAboutRoom;
  void Initialize() override {
    homeRoom = nullptr;  // the base class would stay in the room of the first walk, but helpers change rooms
    WanderAboutRoom::Initialize();
  }
};

struct SquireTree : HelperTree {  // old name: AIBehaviorTree_160001
  BehaviorNodes Fight() override { return {TurnToTarget(), Shoot(), Leaf<SquireWander>(1)}; }
};

// --- Pikeman: comes near, thrusts with his pike, and rests

constexpr int pikemanPike = 2000356;

struct PikemanThrustAndRest : MonsterRoutine {  // old name: AIBehavior_move16000201
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    AniMachine().ChangeAni("Skill", "ChanggunAttack1");
    AniMachine().ForceState("Skill");
    EquipWeapon(pikemanPike);
    Shoot();
    co_await ForActingTime(2);
  }
};

struct PikemanTree : HelperTree {  // old name: AIBehaviorTree_160002
  BehaviorNodes Fight() override { return {TurnToTarget(), Approach(2), Leaf<PikemanThrustAndRest>()}; }
};

}  // namespace

void RegisterHelpers160001(const CreatureClasses& all) {
  all.trees.Add<SquireTree>(160001);
  all.trees.Add<PikemanTree>(160002);
}
