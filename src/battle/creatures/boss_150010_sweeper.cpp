// Boss 150010 has five skills:
//   01  it dashes with a wall ahead, which pushes heroes along
//   02  it calls three monsters
//   03  a bomb. After it has burst, a ring of eight bullets and another of five come from there
//   04  a bullet that splits again and again
//   05  it leaps at its target, and three shocks run outward from there
// The clips "Skill01" to "Skill05" have numbers of their own: a skill may show any of them.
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

// --- weapons. Each fires the bullet with the same id
constexpr int wallWeapon = 15001001;
constexpr int bombWeapon = 1500100301;
constexpr int curvingWeapon = 1500100302;  // the first ring after the bomb
constexpr int homingWeapon = 1500100303;   // the second ring
constexpr int splittingWeapon = 15001004;
constexpr int shockWeapon = 15001005;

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
    euler.x = -45;  // its tip points up
    transform->SetRotation(Rotation::Euler(euler.x, euler.y, euler.z));
  }
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);  // this frame may end the bullet
    BulletRangeBomb::FrameTick();
    if (IsDeadOrRemoved(this)) return;
    constexpr int degreesPerSecond = 60;
    if (euler.x < 75) euler.x += degreesPerSecond * LogicFrameDeltaFP;
    transform->SetRotation(Rotation::Euler(euler.x, euler.y, euler.z));
  }
  void OnExplode() override {
    BulletRangeBomb::OnExplode();
    MakeRingLater({.weapon = curvingWeapon, .count = 8}, 0.5_fp);
    MakeRingLater({.weapon = homingWeapon, .count = 5}, 1.4_fp);
  }
  struct Ring {
    int weapon, count;
  };
  void MakeRingLater(Ring ring, FP delay) {  // the timer keeps the ended bomb in memory until then
    mTimerSys->AddDelayToTrrgger([self = Ref(this), ring, place = Position()](FP) { self->CreateBullets(ring, place); },
                                 delay);
  }
  void CreateBullets(Ring ring, TSVector place) {
    if (IsDeadOrRemoved(EntityOwn.Get())) return;
    for (int i = 0; i < ring.count; ++i) {
      FireForOwner(ring.weapon, place, Rotation::Euler(0, i * (360 / ring.count), 0));
    }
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
    const Ref<BulletBaseEntity> keep(this);  // this frame may end the bullet
    BulletBaseEntity::FrameTick();
    if (IsDeadOrRemoved(this) || IsDeadOrRemoved(EntityOwn.Get()) || curTrigTime == 3) return;
    constexpr FP secondsApart = 0.65_fp;
    if (curTrigTime > 0 && mWorldMgr->CurTime() <= trigStartTime + secondsApart) return;
    constexpr FP width = 4;  // of the ring in which a shock hurts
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

// Skill 01: dashes with its wall ahead.
struct AIBehavior_move15001001 : AIBehavior_move110022 {
  static constexpr int dashSpeedPercent = 200;  // of its own speed
  explicit AIBehavior_move15001001(::Entity& entity) : AIBehavior_move110022(entity, dashSpeedPercent) {}
  void Initialize() override {
    AIBehavior_move110022::Initialize();
    EquipWeapon(wallWeapon);
  }
  FP BulletForward() const override { return 2; }
  bool playRunAnim() const override { return false; }
};

struct AIBehavior_move15001003 : AIBehavior_routine {  // skill 03: throws the bomb
  using AIBehavior_routine::AIBehavior_routine;
  Routine Run() override {
    Entity->playAttackWhenAniEnd = false;  // the end of an attack's clip fires nothing
    SetClipSpeed("Skill01", 1);
    AniMachine().ChangeState("Skill01");
    co_await For(0.3_fp);
    EquipWeapon(bombWeapon);
    Shoot({0, 4, 2});
  }
};

struct AIBehavior_move15001004 : AIBehvaior_move13001501 {  // skill 04: one bullet splits until there were eight
  explicit AIBehavior_move15001004(::Entity& entity)
      : AIBehvaior_move13001501(entity, {.weapon = splittingWeapon, .maxBullets = 8}) {}
  void Initialize() override {
    AIBehvaior_move13001501::Initialize();
    SetClipSpeed("Skill03", 1);
    AniMachine().ChangeState("Skill03");
  }
  TSVector bulletOffset() const override { return {0, 1, 2}; }
};

// Skill 05: the leap, and its shocks at the end.
struct AIBehavior_move15001005 : AIBehavior_FixedParabola {
  static constexpr int leapSpeed = 8;  // m a second
  explicit AIBehavior_move15001005(::Entity& entity) : AIBehavior_FixedParabola(entity, leapSpeed) {}
  void StartParabola() override {
    AIBehavior_FixedParabola::StartParabola();
    SetClip("Skill02", "Call");
    SetClipSpeed("Skill02", distance > 0 ? 5 / distance : 0.5_fp);  // the longer the leap, the slower
    AniMachine().ForceState("Skill02");
  }
  void OnEndIfAlive() override {
    EquipWeapon(shockWeapon);
    Shoot();
    AniMachine().ChangeState("Idle");
  }
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct AIBehaviorTree_150010 : AIBehaviorTree_phaseBoss {
  Skills CreateAIRoot() override {
    return {
        {"15001001",
         Sequence({PlayClip("Skill"), PauseMs(500), DashWithWallAhead(), PauseMs(750), ChangeAniState("Idle")})},
        {"15001002", Sequence({PlayClip("Call"), PauseMs(150),
                               SummonAround({.count = 3,
                                             .secondsApart = 0.25_fp,
                                             .kinds = {110025, 110026, 120022, 120023, 120024, 130019, 130020, 140011},
                                             .spread = 8})})},
        {"15001003", Sequence({TurnToTarget(), ThrowBomb()})},
        {"15001004", Sequence({TurnToTarget(), ShootBulletThatSplits()})},
        {"15001005", Sequence({LeapAtTargetWithShocks(), PauseMs(250), ChangeAniState("Idle")})}};
  }
  BehaviorNode DashWithWallAhead() { return Leaf<AIBehavior_move15001001>(); }
  BehaviorNode ThrowBomb() { return Leaf<AIBehavior_move15001003>(); }
  BehaviorNode ShootBulletThatSplits() { return Leaf<AIBehavior_move15001004>(); }
  BehaviorNode LeapAtTargetWithShocks() { return Leaf<AIBehavior_move15001005>(); }
};

}  // namespace

void RegisterBoss150010(const CreatureClasses& all) {
  all.bullets.Add<Bullet15001001>(wallWeapon);
  all.bullets.Add<Bullet1500100301>(bombWeapon);
  all.bullets.Add<Bullet11002101>(curvingWeapon);
  all.bullets.Add<BulletTracker>(homingWeapon);
  all.bullets.Add<BulletDivide>(splittingWeapon);
  all.bullets.Add<Bullet15001005>(shockWeapon);
  all.trees.Add<AIBehaviorTree_150010>(150010);
}
