// Boss 150010 has five skills:
//   01  it dashes with a wall ahead, which pushes heroes along
//   02  it calls three monsters
//   03  a bomb. After it has burst, a ring of eight bullets and another of five come from there
//   04  a bullet that splits again and again
//   05  it leaps at its target, and three shocks run outward from there
#include <vector>

#include "battle/ai/patterns/dashes.h"
#include "battle/ai/patterns/leaps.h"
#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/summons.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/bombs.h"
#include "battle/bullet/curving_bullets.h"
#include "battle/bullet/homing_bullets.h"
#include "battle/bullet/splitting_bullets.h"
#include "battle/bullet/walking_wall.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"

namespace {

// --- bullets

class Bullet15001001 : public Bullet11002201 {  // the wall of skill 01. It pushes heroes, but blocks no way
 public:
  Bullet15001001() { PassesShields = false; }

 private:
  void OnBindPhysics(int id) override { OnCreatePhxBox(id, {2, 4, 2.5_fp}); }
};

// Skill 03: the bomb, which tips over while it flies. Where it bursts, two rings of bullets follow: the first ones
// curve to the boss's target, the others are homing.
class Bullet1500100301 : public BulletRangeBomb {
  void CallStart() override {
    BulletRangeBomb::CallStart();
    if (EntityOwn) euler = EntityOwn->transform->GetRotation().EulerAngles();
    euler.x = -45;
    transform->SetRotation(Rotation::Euler(euler.x, euler.y, euler.z));
  }
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);
    BulletRangeBomb::FrameTick();
    if (IsDeadOrRemoved(this)) return;
    if (euler.x < 75) euler.x += 60 * LogicFrameDeltaFP;
    transform->SetRotation(Rotation::Euler(euler.x, euler.y, euler.z));
  }
  // The timers keep the ended bomb in memory until its rings have come.
  void OnExplode() override {
    BulletRangeBomb::OnExplode();
    const auto ring = [self = Ref(this), place = Position()](int id, int count) {
      return [=](FP) { self->CreateBullets(id, count, place); };
    };
    mTimerSys->AddDelayToTrrgger(ring(1500100302, 8), 0.5_fp);
    mTimerSys->AddDelayToTrrgger(ring(1500100303, 5), 1.4_fp);
  }
  void CreateBullets(int id, int count, TSVector place) {
    if (IsDeadOrRemoved(EntityOwn.Get())) return;
    for (int i = 0; i < count; ++i) FireForOwner(id, place, Rotation::Euler(0, i * (360 / count), 0));
  }
  TSVector euler;  // degrees
};

// Skill 05: three shocks, 0.65 s apart. The first hurts the heroes within 4 m, the second those from 4 to 8 m, and the
// third those from 8 to 12 m.
class Bullet15001005 : public BulletBaseEntity {
  void OnBindPhysics(int) override {}
  void CallStart() override {
    BulletBaseEntity::CallStart();
    liveTime = 2.5_fp;  // s
  }
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);
    BulletBaseEntity::FrameTick();
    if (IsDeadOrRemoved(this) || IsDeadOrRemoved(EntityOwn.Get()) || curTrigTime == 3) return;
    if (curTrigTime > 0 && mWorldMgr->CurTime() <= trigStartTime + 0.65_fp) return;
    constexpr FP width = 4;
    const FP inner = width * curTrigTime;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      const FP distance = player->Position().DistanceTo(Position());
      if (inner < distance && distance < inner + width) TrigHurt(*player);
    }
    trigStartTime = mWorldMgr->CurTime();
    ++curTrigTime;
  }
  int curTrigTime = 0;  // shocks so far
  FP trigStartTime;     // world time of the last one
};

// --- skills

struct AIBehavior_move15001001 : AIBehavior_move110022 {  // skill 01: dashes with its wall ahead
  using AIBehavior_move110022::AIBehavior_move110022;
  void Initialize() override {
    AIBehavior_move110022::Initialize();
    EquipWeapon(15001001);
  }
  FP BulletForward() const override { return 2; }
  bool playRunAnim() const override { return false; }
};

struct AIBehavior_move15001003 : AIBehavior_routine {  // skill 03: throws the bomb after a delay
  AIBehavior_move15001003(::Entity& entity, FP delay) : AIBehavior_routine(entity), Delay(delay) {}
  Routine Run() override {
    Entity->playAttackWhenAniEnd = false;
    SetClipSpeed("Skill01", 1);
    AniMachine().ChangeState("Skill01");
    co_await For(Delay);
    EquipWeapon(1500100301);
    Shoot({0, 4, 2});
  }
  const FP Delay;  // s
};

struct AIBehavior_move15001004 : AIBehvaior_move13001501 {  // skill 04: one bullet splits until there were eight
  explicit AIBehavior_move15001004(::Entity& entity)
      : AIBehvaior_move13001501(entity, {.weapon = 15001004, .maxBullets = 8}) {}
  void Initialize() override {
    AIBehvaior_move13001501::Initialize();
    SetClipSpeed("Skill03", 1);
    AniMachine().ChangeState("Skill03");
  }
  TSVector bulletOffset() const override { return {0, 1, 2}; }
};

struct AIBehavior_move15001005 : AIBehavior_FixedParabola {  // skill 05: the leap, and its shocks at the end
  explicit AIBehavior_move15001005(::Entity& entity) : AIBehavior_FixedParabola(entity, 8) {}
  void StartParabola() override {
    AIBehavior_FixedParabola::StartParabola();
    SetClip("Skill02", "Call");
    SetClipSpeed("Skill02", distance > 0 ? 5 / distance : 0.5_fp);
    AniMachine().ForceState("Skill02");
  }
  void OnEndIfAlive() override {
    EquipWeapon(15001005);
    Shoot();
    AniMachine().ChangeState("Idle");
  }
};

struct AIBehaviorTree_150010 : AIBehaviorTree_phaseBoss {
  Skills CreateAIRoot() override {
    const std::vector callable{110025, 110026, 120022, 120023, 120024, 130019, 130020, 140011};
    return {
        {"15001001", Sequence({PlayClip("Skill"), PauseMs(500), Leaf<AIBehavior_move15001001>(200), PauseMs(750),
                               ChangeAniState("Idle")})},
        {"15001002", Sequence({PlayClip("Call"), PauseMs(150),
                               SummonAround({.count = 3, .secondsApart = 0.25_fp, .kinds = callable, .spread = 8})})},
        {"15001003", Sequence({TurnToTarget(), Leaf<AIBehavior_move15001003>(0.3_fp)})},
        {"15001004", Sequence({TurnToTarget(), Leaf<AIBehavior_move15001004>()})},
        {"15001005", Sequence({Leaf<AIBehavior_move15001005>(), PauseMs(250), ChangeAniState("Idle")})}};
  }
};

}  // namespace

void RegisterBoss150010(const CreatureClasses& all) {
  all.bullets.Add<Bullet15001001>(15001001);
  all.bullets.Add<Bullet1500100301>(1500100301);
  all.bullets.Add<Bullet11002101>(1500100302);
  all.bullets.Add<BulletTracker>(1500100303);
  all.bullets.Add<BulletDivide>(15001004);
  all.bullets.Add<Bullet15001005>(15001005);
  all.trees.Add<AIBehaviorTree_150010>(150010);
}
