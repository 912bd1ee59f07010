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

// in the game: Bullet15001001
class SweeperWall : public WalkingWall {  // the wall of skill 01. It pushes heroes, but blocks no way
 public:
  SweeperWall() { PassesShields = false; }

 private:
  void OnBindPhysics(int id) override { OnCreatePhxBox(id, {2, 4, 2.5_fp}); }
};

// Skill 03: the bomb, which tips over while it flies. Where it bursts, two rings of bullets follow: the first ones
// curve to the boss's target, the others are homing.
class SweeperBomb : public ExplodingBullet {  // in the game: Bullet1500100301
  void CallStart() override {
    ExplodingBullet::CallStart();
    if (EntityOwn) euler = EntityOwn->transform->GetRotation().EulerAngles();
    euler.x = -45;  // its tip points up
    transform->SetRotation(Rotation::Euler(euler.x, euler.y, euler.z));
  }
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);  // this frame may end the bullet
    ExplodingBullet::FrameTick();
    if (IsDeadOrRemoved(this)) return;
    constexpr int degreesPerSecond = 60;
    if (euler.x < 75) euler.x += degreesPerSecond * LogicFrameDeltaFP;
    transform->SetRotation(Rotation::Euler(euler.x, euler.y, euler.z));
  }
  void OnExplode() override {
    ExplodingBullet::OnExplode();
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
class SweeperShocks : public BulletBaseEntity {  // in the game: Bullet15001005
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
struct SweeperDashWithWall : RushWithBulletAhead {  // in the game: AIBehavior_move15001001
  static constexpr int dashSpeedPercent = 200;      // of its own speed
  explicit SweeperDashWithWall(::Entity& entity) : RushWithBulletAhead(entity, dashSpeedPercent) {}
  void Initialize() override {
    RushWithBulletAhead::Initialize();
    EquipWeapon(wallWeapon);
  }
  FP BulletForward() const override { return 2; }
  bool playRunAnim() const override { return false; }
};

// in the game: AIBehavior_move15001003
struct SweeperThrowBomb : MonsterRoutine {  // skill 03: throws the bomb
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    Entity->playAttackWhenAniEnd = false;  // the end of an attack's clip fires nothing
    SetClipSpeed("Skill01", 1);
    AniMachine().ChangeState("Skill01");
    co_await For(0.3_fp);
    EquipWeapon(bombWeapon);
    Shoot({0, 4, 2});
  }
};

// in the game: AIBehavior_move15001004
struct SweeperShootSplittingBullet : FireBulletThatSplits {  // skill 04: one bullet splits until there were eight
  explicit SweeperShootSplittingBullet(::Entity& entity)
      : FireBulletThatSplits(entity, {.weapon = splittingWeapon, .maxBullets = 8}) {}
  void Initialize() override {
    FireBulletThatSplits::Initialize();
    SetClipSpeed("Skill03", 1);
    AniMachine().ChangeState("Skill03");
  }
  TSVector bulletOffset() const override { return {0, 1, 2}; }
};

// Skill 05: the leap, and its shocks at the end.
struct SweeperLeapWithShocks : JumpAlongCurve {  // in the game: AIBehavior_move15001005
  static constexpr int leapSpeed = 8;            // m a second
  explicit SweeperLeapWithShocks(::Entity& entity) : JumpAlongCurve(entity, leapSpeed) {}
  void StartParabola() override {
    JumpAlongCurve::StartParabola();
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

struct SweeperTree : PhasedBossTree {  // in the game: AIBehaviorTree_150010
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
  BehaviorNode DashWithWallAhead() { return Leaf<SweeperDashWithWall>(); }
  BehaviorNode ThrowBomb() { return Leaf<SweeperThrowBomb>(); }
  BehaviorNode ShootBulletThatSplits() { return Leaf<SweeperShootSplittingBullet>(); }
  BehaviorNode LeapAtTargetWithShocks() { return Leaf<SweeperLeapWithShocks>(); }
};

}  // namespace

void RegisterBoss150010(const CreatureClasses& all) {
  all.bullets.Add<SweeperWall>(wallWeapon);
  all.bullets.Add<SweeperBomb>(bombWeapon);
  all.bullets.Add<CurvingBullet>(curvingWeapon);
  all.bullets.Add<HomingBullet>(homingWeapon);
  all.bullets.Add<DividingBullet>(splittingWeapon);
  all.bullets.Add<SweeperShocks>(shockWeapon);
  all.trees.Add<SweeperTree>(150010);
}
