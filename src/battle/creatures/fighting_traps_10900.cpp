// Traps 10900 to 10905. They stand in rooms until somebody destroys them, and most of them go off then.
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

// --- patterns: the steps that only these trees have

// Looks for the nearest hero in the room. It succeeds while the trap has a target, and fails in the frame in which it
// finds one. The first target wakes the trap: if the room's fight was won already, it begins again, and lasts until the
// trap is destroyed.
struct LurkerTrapFindHero : MonsterPattern {  // in the game: AIBehavior_move1090401
  explicit LurkerTrapFindHero(::Entity& entity) : MonsterPattern(entity), m_FindRange(entity.GetScoutRange()) {}
  EAIBehaviorState FrameTick(FP) override {
    if (!IsDeadOrRemoved(Entity->AttackTarget())) return SUCCESS;
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    FP nearest = 99999;  // m; farther than any hero
    for (Player* const player : worldMgr->GetPlayers()) {
      const FP distance = player->Position().DistanceTo(Entity->Position());
      if (player->IsDead() || distance > m_FindRange || distance >= nearest) continue;
      nearest = distance;
      const bool areBothInRoom = room && room->IsPosInRoom(player->Position()) && room->IsPosInRoom(Entity->Position());
      if (!areBothInRoom) continue;
      Entity->SetAttackTarget(player);
      if (auto* const trap = dynamic_cast<NeutralTrapEntity*>(Entity)) trap->OnNeutralTrapAwake();
    }
    return FAIL;
  }
  const FP m_FindRange;  // m
};

// in the game: AIBehavior_move10905
struct SpongeTrapGrowth : MonsterPattern {  // grows to twice its size when it is hurt for the first time
  explicit SpongeTrapGrowth(::Entity& entity) : MonsterPattern(entity), m_OldHP(entity.HPValue()) {}
  EAIBehaviorState FrameTick(FP) override {
    if (Entity->HPValue() == m_OldHP || std::exchange(isBig, true)) return RUNNING;
    const TSVector size = TSVector::one * 2;
    Entity->transform->SetScale(size);
    TeleportTo(Entity->Position());  // this tells the view the new size
    if (const auto effect = LoadEffect(growthEffect)) {
      effect->SetPosition(Entity->Position());
      effect->SetScale(size);
      effect->SetActive(true);
    }
    return RUNNING;
  }
  const int64_t m_OldHP;  // its HP when it was made
  bool isBig = false;
};

// --- behaviour trees: what each monster does
// Approach(2) walks until the target is 2 m away.

struct TrapTree : MonsterTree {  // waits, and goes off when it is destroyed, but not when its map ends
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Act();
  }
  virtual BehaviorNode Act() { return PauseMs(5000); }
  void Terminate() override {
    const WorldMgr* const world = WorldMgr::Get();
    const bool isMapEnding = !world || world->IsMapEnding || world->IsBattleEnding;
    if (!isMapEnding && Entity->Weapon) OnDestroyed(Entity->Weapon->BulletCreater());
    MonsterTree::Terminate();
  }
  virtual void OnDestroyed(MonsterVolleys&) {}
};

// in the game: AIBehaviorTree_10900
struct LanternTrapTree : TrapTree {  // fires four beams in a cross when it is destroyed
  void OnDestroyed(MonsterVolleys& weapon) override {
    for (const int angle : {0, 90, 180, 270}) {
      if (auto* const beam = dynamic_cast<LaserBeam*>(weapon.CreateBulletOne().Get())) beam->offsetAngle = angle;
    }
  }
};

// in the game: AIBehaviorTree_10901
struct ShootingTrapTree : TrapTree {  // fires a bullet of its weapon when a hit destroys it
  void OnDestroyed(MonsterVolleys& weapon) override {
    const bool isByHit = Entity->HPValue() == 0;
    if (isByHit) weapon.CreateBulletOne();
  }
};
// in the game: AIBehaviorTree_10902
struct PuffballTrapTree : ShootingTrapTree {};  // these differ only by their rows
// in the game: AIBehaviorTree_10903
struct MineTrapTree : ShootingTrapTree {};

// in the game: AIBehaviorTree_10904
struct LurkerTrapTree : TrapTree {  // wakes up when a hero comes near, walks up to him, and strikes
  BehaviorNode Act() override {
    return Selector(
        {Sequence({FindTarget(), Approach(2), TurnToTarget(), Callback([this] { Strike(); }), PauseMs(2000)}),
         PauseMs(1000)});
  }
  BehaviorNode FindTarget() { return Leaf<LurkerTrapFindHero>(); }
  void Strike() {
    AniMachine().ChangeState("Skill01");
    if (Entity->Weapon) Entity->Weapon->BulletCreater().CreateBulletOne(TSVector::forward);
  }
};

// in the game: AIBehaviorTree_10905
struct SpongeTrapTree : ShootingTrapTree {  // grows when it is hurt, and fires when it is destroyed
  BehaviorNode Act() override { return GrowWhenHurt(); }
  BehaviorNode GrowWhenHurt() { return Leaf<SpongeTrapGrowth>(); }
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
