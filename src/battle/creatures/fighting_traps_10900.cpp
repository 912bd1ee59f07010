// Traps 10900 to 10905, which stand in rooms until somebody destroys them.
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/lasers.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/objects/fighting_trap.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"

using enum EAIBehaviorState;

namespace {

// --- patterns

// Looks out for heroes, and succeeds as long as its target lives. The first one wakes the trap: nobody leaves its room
// until it is destroyed.
struct AIBehavior_move1090401 : AIBehavior_move {
  explicit AIBehavior_move1090401(::Entity& entity) : AIBehavior_move(entity), m_FindRange(entity.GetScoutRange()) {}
  EAIBehaviorState FrameTick(FP) override {
    if (!IsGone(Entity->AttackTarget())) return SUCCESS;
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    FP best = 99999;
    for (Player* const player : worldMgr->GetPlayers()) {
      const FP distance = player->Position().DistanceTo(Entity->Position());
      if (player->IsDead() || distance > m_FindRange || distance >= best) continue;
      best = distance;
      if (!room || !room->IsPosInRoom(player->Position()) || !room->IsPosInRoom(Entity->Position())) continue;
      Entity->SetAttackTarget(player);
      if (auto* const trap = dynamic_cast<NeutralTrapEntity*>(Entity)) trap->OnNeutralTrapAwake();
    }
    return FAIL;
  }
  const FP m_FindRange;
};

struct AIBehavior_move10905 : AIBehavior_move {  // grows for good when it is hurt for the first time
  explicit AIBehavior_move10905(::Entity& entity) : AIBehavior_move(entity), m_OldHP(entity.HPValue()) {}
  EAIBehaviorState FrameTick(FP) override {
    if (Entity->HPValue() == m_OldHP || std::exchange(isBig, true)) return RUNNING;
    const TSVector size = TSVector::one * 2;
    Entity->transform->SetScale(size);
    AppearAt(Entity->Position());
    if (const auto effect = LoadEffect(4000310)) {
      effect->SetPosition(Entity->Position());
      effect->SetScale(size);
      effect->SetActive(true);
    }
    return RUNNING;
  }
  const int64_t m_OldHP;
  bool isBig = false;
};

// --- minds

struct TrapTree : MonsterTree {
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Act();
  }
  virtual BehaviorNode Act() { return Pause(5000); }
  void Terminate() override {
    const WorldMgr* const world = WorldMgr::Get();
    const bool taken = !world || world->MapEnds || world->BattleEnds;
    if (!taken && Entity->Weapon) GoOff(Entity->Weapon->BulletCreater());
    MonsterTree::Terminate();
  }
  virtual void GoOff(CWeaponBulletCreater&) {}  // it was destroyed
};

struct AIBehaviorTree_10900 : TrapTree {  // leaves a cross of light
  void GoOff(CWeaponBulletCreater& weapon) override {
    for (const int angle : {0, 90, 180, 270}) {
      if (auto* const light = dynamic_cast<BulletLaser*>(weapon.CreateBulletOne().Get())) {
        light->offsetAngle = angle;
      }
    }
  }
};

struct AIBehaviorTree_10901 : TrapTree {  // its weapon goes off
  void GoOff(CWeaponBulletCreater& weapon) override {
    if (Entity->HPValue() == 0) weapon.CreateBulletOne();
  }
};
struct AIBehaviorTree_10902 : AIBehaviorTree_10901 {};
struct AIBehaviorTree_10903 : AIBehaviorTree_10901 {};

struct AIBehaviorTree_10904 : TrapTree {  // wakes up, and walks up to heroes
  BehaviorNode Act() override {
    return Selector(
        {Sequence({Leaf<AIBehavior_move1090401>(), Approach(2), Turn(), Callback([this] { Strike(); }), Pause(2000)}),
         Pause(1000)});
  }
  void Strike() {
    Entity->AnimComp->AniFSMMachine->ChangeState("Skill01");
    if (Entity->Weapon) Entity->Weapon->BulletCreater().CreateBulletOne(TSVector::forward);
  }
};

struct AIBehaviorTree_10905 : AIBehaviorTree_10901 {
  BehaviorNode Act() override { return Leaf<AIBehavior_move10905>(); }
};

}  // namespace

void ListFightingTraps10900(const CreatureClasses& all) {
  all.trees.Add<AIBehaviorTree_10900>(10900);
  all.trees.Add<AIBehaviorTree_10901>(10901);
  all.trees.Add<AIBehaviorTree_10902>(10902);
  all.trees.Add<AIBehaviorTree_10903>(10903);
  all.trees.Add<AIBehaviorTree_10904>(10904);
  all.trees.Add<AIBehaviorTree_10905>(10905);
}
