// Traps 10900 to 10905, which stand in rooms until somebody destroys them. Most of them go off then.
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

namespace {

struct TrapTree : MonsterTree {
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());
    return Act();
  }
  virtual BehaviorNode Act() { return PauseMs(5000); }  // most traps only wait
  void Terminate() override {
    const WorldMgr* const world = WorldMgr::Get();
    const bool isMapEnding = !world || world->IsMapEnding || world->IsBattleEnding;
    if (!isMapEnding && Entity->Weapon) OnDestroyed(Entity->Weapon->BulletCreater());
    MonsterTree::Terminate();
  }
  virtual void OnDestroyed(MonsterVolleys&) {}  // gets what fires the trap's weapon
};

// --- Lantern: fires four beams in a cross when it is destroyed

struct LanternTrapTree : TrapTree {  // old name: AIBehaviorTree_10900
  void OnDestroyed(MonsterVolleys& weapon) override {
    for (const int angle : {0, 90, 180, 270}) {
      const auto made = weapon.CreateBulletOne();
      if (auto* const beam = dynamic_cast<LaserBeam*>(made.Get())) beam->offsetAngle = angle;
    }
  }
};

// --- Puffball, Mine and a plain trap: fire one bullet when a hit destroys them. Only their rows differ

struct ShootingTrapTree : TrapTree {  // old name: AIBehaviorTree_10901
  void OnDestroyed(MonsterVolleys& weapon) override {
    const bool isByHit = Entity->HPValue() == 0;
    if (isByHit) weapon.CreateBulletOne();
  }
};
struct PuffballTrapTree : ShootingTrapTree {};  // old name: AIBehaviorTree_10902
struct MineTrapTree : ShootingTrapTree {};      // old name: AIBehaviorTree_10903

// --- Lurker: wakes up when a hero comes near, walks up to him, and strikes

struct LurkerTrapTree : TrapTree {  // old names: AIBehaviorTree_10904, AIBehavior_move1090401
  BehaviorNode Act() override {
    const auto findTarget = [this] {  // fails in the frame in which the trap finds a hero
      const bool hasTarget = !IsDeadOrRemoved(Entity->AttackTarget());
      if (!hasTarget) LookForHero();
      return hasTarget;
    };
    return Selector(
        {Sequence({Callback(findTarget), Approach(2), TurnToTarget(), Callback([this] { Strike(); }), PauseMs(2000)}),
         PauseMs(1000)});
  }
  // Finds the nearest hero in the room. This wakes the trap: if the room's fight was won already, it begins again, and
  // lasts until the trap is destroyed.
  void LookForHero() {
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || !room->IsPosInRoom(Entity->Position())) return;
    const FP range = Entity->GetScoutRange();
    FP nearest = 99999;  // m; farther than any hero
    for (const auto& hero : room->GetCurRoomPlayers()) {
      const FP distance = hero->Position().DistanceTo(Entity->Position());
      if (distance > range || distance >= nearest) continue;
      nearest = distance;
      Entity->SetAttackTarget(hero.Get());
      if (auto* const trap = dynamic_cast<NeutralTrapEntity*>(Entity)) trap->OnNeutralTrapAwake();
    }
  }
  void Strike() {
    AniMachine().ChangeState("Skill01");
    if (Entity->Weapon) Entity->Weapon->BulletCreater().CreateBulletOne(TSVector::forward);
  }
};

// --- Sponge: grows to twice its size when it is hurt, and fires a bullet when a hit destroys it

struct SpongeTrapGrowWhenHurt : MonsterRoutine {  // old name: AIBehavior_move10905
  explicit SpongeTrapGrowWhenHurt(::Entity& entity) : MonsterRoutine(entity), healthyHP(entity.HPValue()) {}
  Routine Run() override {
    for (;; co_await NextFrame()) {
      const bool isHurt = Entity->HPValue() != healthyHP;
      if (isHurt && !hasGrown) Grow();
    }
  }
  void Grow() {
    hasGrown = true;
    const TSVector size = TSVector::one * 2;
    Entity->transform->SetScale(size);
    TeleportTo(Entity->Position());  // this tells the view the new size
    const auto effect = LoadEffect(growthEffect);
    effect->SetPosition(Entity->Position());
    effect->SetScale(size);
    effect->SetActive(true);
  }
  const int64_t healthyHP;
  bool hasGrown = false;
};

struct SpongeTrapTree : ShootingTrapTree {  // old name: AIBehaviorTree_10905
  BehaviorNode Act() override { return Leaf<SpongeTrapGrowWhenHurt>(); }
};

}  // namespace

void RegisterFightingTraps10900(const CreatureClasses& all) {
  all.trees.Add<LanternTrapTree>(10900);
  all.trees.Add<ShootingTrapTree>(10901);
  all.trees.Add<PuffballTrapTree>(10902);
  all.trees.Add<MineTrapTree>(10903);
  all.trees.Add<LurkerTrapTree>(10904);
  all.trees.Add<SpongeTrapTree>(10905);
}
