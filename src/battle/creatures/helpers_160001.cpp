// Helpers 160001 and 160002: fighters whom a hero has called. While they have no target, they stay near that hero.
#include "battle/ai/patterns/timed_move.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/level/room_instance.h"

namespace {

// Thrusts with a lance, and rests.
struct PikemanThrust : ActAndWait {  // in the game: AIBehavior_move16000201
  using ActAndWait::ActAndWait;
  void Initialize() override {
    ActAndWait::Initialize();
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
        {ConditionalSequence{{hasNoTarget}, {Sequence({FollowHero(), ChangeAniState("Idle"), PauseMs(1000, 2000)})}},
         ConditionalSequence{{TargetPresent()}, Fight()}});
  }
  BehaviorNode FollowHero() {
    constexpr FP distance = 1.8_fp;
    return Leaf<WalkUpToTarget>(distance, EntityTargetType::CallerTarget);
  }
  virtual BehaviorNodes Fight() = 0;
};

// in the game: AIBehaviorTree_160001
struct ShootingHelperTree : HelperTree {  // shoots, and steps about
  BehaviorNodes Fight() override { return {TurnToTarget(), Shoot(), StepAbout(1)}; }
  BehaviorNode StepAbout(FP seconds) { return Leaf<Stroll>(seconds); }
  struct Stroll : WanderAboutRoom {
    using WanderAboutRoom::WanderAboutRoom;
    void Initialize() override {
      curRoom = nullptr;  // the base class would go on in the room of the first stroll, but helpers change rooms
      WanderAboutRoom::Initialize();
    }
  };
};

// in the game: AIBehaviorTree_160002
struct PikemanTree : HelperTree {  // closes in and thrusts
  BehaviorNodes Fight() override { return {TurnToTarget(), Approach(2), ThrustAndRest(2)}; }
  BehaviorNode ThrustAndRest(FP seconds) { return Leaf<PikemanThrust>(seconds); }
};

}  // namespace

void RegisterHelpers160001(const CreatureClasses& all) {
  all.trees.Add<ShootingHelperTree>(160001);
  all.trees.Add<PikemanTree>(160002);
}
