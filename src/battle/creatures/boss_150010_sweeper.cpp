// The Sweeper, boss 150010. Its skills:
//   01  it dashes with a wall ahead, which pushes heroes along
//   02  it calls three monsters
//   03  a bomb. After it has burst, a ring of eight bullets and another of five come from there
//   04  a bullet that splits again and again
//   05  it leaps at its target, and three shocks run outward from there
// The clips "Skill01" to "Skill05" don't belong to the skills with these numbers: a skill may show any of them.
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

// --- skill 01: dashes with a wall ahead

constexpr int wallWeapon = 15001001;

// Pushes heroes, but blocks no way.
class SweeperWall : public WalkingWall {  // old name: Bullet15001001
 public:
  SweeperWall() { PassesShields = false; }

 private:
  void OnBindPhysics(int id) override { OnCreatePhxBox(id, {2, 4, 2.5_fp}); }
};

struct SweeperDashWithWall : RushWithBulletAhead {  // old name: AIBehavior_move15001001
  static constexpr int percentOfItsSpeed = 200;
  explicit SweeperDashWithWall(::Entity& entity) : RushWithBulletAhead(entity, percentOfItsSpeed) {}
  void Initialize() override {
    RushWithBulletAhead::Initialize();
    EquipWeapon(wallWeapon);
  }
  FP BulletForward() const override { return 2; }
  bool PlaysRunClip() const override { return false; }
};

// --- skill 03: a bomb, and two rings of bullets from where it explodes

constexpr int bombWeapon = 1500100301;
constexpr int curvingWeapon = 1500100302;  // the first ring curves to the target
constexpr int homingWeapon = 1500100303;   // the second ring follows the target

class SweeperBomb : public ExplodingBullet {  // old name: Bullet1500100301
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
    if (euler.x < 75) euler.x += degreesPerSecond * LogicFrameDeltaFP;  // it tips over
    transform->SetRotation(Rotation::Euler(euler.x, euler.y, euler.z));
  }
  void OnExplode() override {
    ExplodingBullet::OnExplode();
    MakeRingLater({.weapon = curvingWeapon, .bullets = 8}, 0.5_fp);
    MakeRingLater({.weapon = homingWeapon, .bullets = 5}, 1.4_fp);
  }
  struct Ring {
    int weapon, bullets;
  };
  void MakeRingLater(Ring ring, FP delay) {
    // The timer keeps the ended bomb in memory until then.
    mTimerSys->AddDelayToTrrgger([self = Ref(this), ring, place = Position()](FP) { self->MakeRing(ring, place); },
                                 delay);
  }
  void MakeRing(Ring ring, TSVector place) {
    if (IsDeadOrRemoved(EntityOwn.Get())) return;
    for (int i = 0; i < ring.bullets; ++i) {
      FireForOwner(ring.weapon, place, Rotation::Euler(0, i * (360 / ring.bullets), 0));
    }
  }
  TSVector euler;  // its rotation, in degrees
};

struct SweeperThrowBomb : MonsterRoutine {  // old name: AIBehavior_move15001003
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

// --- skill 04: a bullet that splits

constexpr int splittingWeapon = 15001004;

// The bullet splits until there were eight.
struct SweeperShootSplittingBullet : FireBulletThatSplits {  // old name: AIBehavior_move15001004
  explicit SweeperShootSplittingBullet(::Entity& entity)
      : FireBulletThatSplits(entity, {.weapon = splittingWeapon, .maxBullets = 8}) {}
  void Initialize() override {
    FireBulletThatSplits::Initialize();
    SetClipSpeed("Skill03", 1);
    AniMachine().ChangeState("Skill03");
  }
  // 2 m along the z axis of the world, wherever the boss faces. The fights are made with this: 2 m ahead of the boss,
  // the bullet would at once hit a hero who stands near, without a warning.
  TSVector bulletOffset() const override { return {0, 1, 2}; }
};

// --- skill 05: leaps at its target, and sends out shocks

constexpr int shockWeapon = 15001005;

// Three shocks, 0.65 s apart. The first hurts the heroes within 4 m, the second those from 4 to 8 m, and the third
// those from 8 to 12 m.
class SweeperShocks : public BulletBaseEntity {  // old name: Bullet15001005
  void OnBindPhysics(int) override {}
  void CallStart() override {
    BulletBaseEntity::CallStart();
    liveTime = 2.5_fp;  // s
  }
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);  // this frame may end the bullet
    BulletBaseEntity::FrameTick();
    if (IsDeadOrRemoved(this) || IsDeadOrRemoved(EntityOwn.Get()) || shocksDone == 3) return;
    constexpr FP secondsApart = 0.65_fp;
    if (shocksDone > 0 && mWorldMgr->CurTime() <= lastShockTime + secondsApart) return;
    constexpr FP width = 4;  // of the ring in which a shock hurts
    const FP inner = width * shocksDone;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      const FP distance = player->Position().DistanceTo(Position());
      if (inner < distance && distance < inner + width) TrigHurt(*player);
    }
    lastShockTime = mWorldMgr->CurTime();
    ++shocksDone;
  }
  int shocksDone = 0;
  FP lastShockTime;  // of the world
};

struct SweeperLeapWithShocks : JumpAlongCurve {  // old name: AIBehavior_move15001005
  static constexpr int leapSpeed = 8;            // m a second
  explicit SweeperLeapWithShocks(::Entity& entity) : JumpAlongCurve(entity, leapSpeed) {}
  void OnTakeOff() override {
    JumpAlongCurve::OnTakeOff();
    SetClip("Skill02", "Call");
    SetClipSpeed("Skill02", distance > 0 ? 5 / distance : 0.5_fp);  // the longer the leap, the slower
    AniMachine().ForceState("Skill02");
  }
  void OnEndIfAlive() override {  // where it lands
    EquipWeapon(shockWeapon);
    Shoot();
    AniMachine().ChangeState("Idle");
  }
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct SweeperTree : PhasedBossTree {  // old name: AIBehaviorTree_150010
  Skills CreateAIRoot() override {
    return {{"15001001", Sequence({PlayClip("Skill"), PauseMs(500), Leaf<SweeperDashWithWall>(), PauseMs(750),
                                   ChangeAniState("Idle")})},
            {"15001002",
             Sequence({PlayClip("Call"), PauseMs(150),
                       SummonAround({.count = 3, .secondsApart = 0.25_fp, .kinds = {110025, 110026}, .metres = 8})})},
            {"15001003", Sequence({TurnToTarget(), Leaf<SweeperThrowBomb>()})},
            {"15001004", Sequence({TurnToTarget(), Leaf<SweeperShootSplittingBullet>()})},
            {"15001005", Sequence({Leaf<SweeperLeapWithShocks>(), PauseMs(250), ChangeAniState("Idle")})}};
  }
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
