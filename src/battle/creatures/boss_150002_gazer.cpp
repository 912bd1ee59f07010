// The Gazer, boss 150002. Its skills:
//   01  a beam runs over the floor from the boss to just behind its target
//   02  a beam sweeps over the floor in front of the boss
//   03  three beams, each at the place where its target stands, with a blast when the beam ends
//   04  a fan of 36 bullets appears, and they fly off one by one
//   05  it calls two monsters
// The clips "Skill01" to "Skill05" don't belong to the skills with these numbers: a skill may show any of them.
#include <array>

#include "battle/ai/patterns/summons.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/ground_beams.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

namespace {

// --- skill 01: a beam runs to the target, and a little beyond

constexpr int runningBeamWeapon = 15000201;

struct GazerRunBeamToTarget : MonsterRoutine {  // old name: AIBehavior_move15000201
  explicit GazerRunBeamToTarget(::Entity& entity)
      : MonsterRoutine(entity), beamSeconds(BulletLifetime(runningBeamWeapon)) {}
  Routine Run() override {
    EquipWeapon(runningBeamWeapon);
    while (!TurnTowardsTarget()) co_await NextFrame();
    const FP turned = Now();
    co_await NextFrame();  // the body follows the turn a frame later
    if (!Target()) co_return;
    DisposeAtEnd(Shoot(Ahead(10)));  // its first tick moves the beam to the boss
    while (!IsExpire(turned, beamSeconds)) co_await NextFrame();
  }
  FP MaxTurnSeconds() const override { return 1; }

  const FP beamSeconds;
};

// --- skill 02: a beam sweeps over the floor

constexpr int sweepingBeamWeapon = 15000202;

class GazerSweepingBeam : public SweepingBeam {  // old name: Bullet15000202
 public:
  GazerSweepingBeam() : SweepingBeam({.offsetAngle = 45, .behindTarget = 6, .beforeWall = 0.2_fpf}) {}
  TSVector offset() const override { return {0, 0, 0.7_fp}; }
  FP LaunchHeight() const override { return 2.8_fp; }
  void OnAwaked() override {
    sparkEffect = CreateEffect("Prefab/Monster/Bullet/Boss_150002_02_Boom");
    markEffect = CreateEffect("Prefab/Monster/Bullet/Boss_150002_02_Crack");
    SweepingBeam::OnAwaked();
  }
};

// --- skill 03: three beams, each with a blast at its end

constexpr int blastingBeamWeapon = 15000203;

// Stays on the place where the boss's target stood. When the beam ends, a blast there hurts the target if that is
// within 3 m, and nobody else: strikes.h says why.
class GazerBlastingBeam : public GroundBeam {  // old name: Bullet15000203
 public:
  int MaxSubBulletCnt() const override { return 99; }  // the most segments of the beam
  FP LaunchHeight() const override { return 2.5_fp; }
  void CallStart() override {
    GroundBeam::CallStart();
    const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
    if (!target) return;
    distance = EntityOwn->Position().DistanceTo(target->Position());
    SetAngles(PitchTo(distance), EntityOwn->transform->GetAngle());
  }
  void OnTick() override {
    GroundBeam::OnTick();
    SetAngles(eulerAngle.x, eulerAngle.y);  // keeps its direction
  }
  void OnExplode() override {
    GroundBeam::OnExplode();
    if (IsDeadOrRemoved(EntityOwn.Get())) return;
    const TSVector end = GroundPoint(transform->GetAngle(), distance, 0.1_fp);
    constexpr FP blastRadius = 3;
    Entity* const target = EntityOwn->AttackTarget();
    if (target && target->Position().DistanceTo(end) < blastRadius) TrigHurt(*target);
    if (const auto effect = CreateEffect("Prefab/Monster/Bullet/Monster_130005_Boom")) { effect->PlayOnce(end, 1000); }
  }

 private:
  FP distance;  // along the ground, from the boss to the place
};

struct GazerFireBlastingBeams : MonsterRoutine {  // old name: AIBehavior_move15000203
  using MonsterRoutine::MonsterRoutine;
  bool CanContinue() override { return Target(); }
  Routine Run() override {
    EquipWeapon(blastingBeamWeapon);
    AniMachine().ChangeState("Skill02");
    const auto aim = [this] { TurnToIfStanding(Target()); };
    for (int beam = 0; beam < 3; ++beam) {
      // Aims for half a second. After a beam, the boss rests for the first part of this time.
      const FP start = Now();
      if (beam > 0) {
        co_await For(0.2_fp);
        co_await NextFrame();
      }
      for (aim(); !IsExpire(start, 0.5_fp); aim()) co_await NextFrame();

      // Stands still for a second, so that its target can get away.
      AniMachine().ChangeState("Skill02");
      co_await For(1);
      ShootAimed();
      AniMachine().ChangeState("Idle");
    }
  }
};

// --- skill 04: a fan of bullets that fly off one by one

constexpr int fanWeapon = 15000204;

class GazerFanBullet : public BulletBaseEntity {  // old name: Bullet15000204
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    constexpr FP length = 3, radius = 0.3_fp;
    OnCreatePhxCapsule(id, length, radius);
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};

// Makes a fan of bullets in front of the boss, one a frame, and then releases them one by one. The fan has three rows
// across the way to the target.
struct GazerReleaseFan : MonsterRoutine {  // old name: AIBehavior_move15000204
  using MonsterRoutine::MonsterRoutine;
  static constexpr int rows = 3, columns = 12;
  using Fan = std::array<Ref<BulletBaseEntity>, rows * columns>;  // in the order of their release
  Routine Run() override {
    EquipWeapon(fanWeapon);
    while (!TurnTowardsTarget()) co_await NextFrame();
    AniMachine().ChangeState("Skill03");
    Fan fan;
    for (int pair = 0; pair < columns / 2; ++pair) {  // from the middle outward
      for (int row = 0; row < rows; ++row) {
        for (const bool isRight : {false, true}) {
          co_await NextFrame();
          AddBullet(fan, {row, pair, isRight});
        }
      }
    }
    for (const auto& bullet : fan) {
      co_await For(0.1_fp);
      if (bullet) bullet->EnableMoving(true);
    }
    co_await NextFrame();  // part of the boss's timing
  }
  FP MaxTurnSeconds() const override { return 1; }

  struct Place {
    int row;       // 0: the farthest one
    int pair;      // of columns, 0: the middle ones
    bool isRight;  // of the two columns
  };
  void AddBullet(Fan& fan, Place place) {
    const auto& [row, pair, isRight] = place;
    // Each row is an arc around the boss, but stretched to the left and right.
    const FP distance = (rows - row) * 1.5_fp, angle = (pair + 1) * 13.5_fp;
    const FP aside = distance * Sin(angle) + 1.7_fp * pair - 0.1_fp;
    const auto bullet = ShootAimed({isRight ? aside : -aside, 0.5_fp, distance * Cos(angle)});
    HoldBullet(bullet);
    // The release runs along the farthest row from left to right, back along the middle one, and to the right again.
    const int column = isRight ? columns / 2 + pair : columns / 2 - 1 - pair;  // from left to right
    const int turnInRow = row == 1 ? columns - 1 - column : column;
    fan[std::size_t(row * columns + turnInRow)] = bullet;
  }
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct GazerTree : CyclingBossTree {  // old name: AIBehaviorTree_150002
  Skills CreateAIRoot() override {
    return {{"15000201", Leaf<GazerRunBeamToTarget>()},
            {"15000202", Leaf<FireAndWaitForBullet>(sweepingBeamWeapon)},
            {"15000203", Leaf<GazerFireBlastingBeams>()},
            {"15000204", Leaf<GazerReleaseFan>()},
            {"15000205", SummonAround({.count = 2, .secondsApart = 0.2_fp, .kinds = {140001}})}};
  }
};

}  // namespace

void RegisterBoss150002(const CreatureClasses& all) {
  all.bullets.Add<RunningBeam>(runningBeamWeapon);
  all.bullets.Add<GazerSweepingBeam>(sweepingBeamWeapon);
  all.bullets.Add<GazerBlastingBeam>(blastingBeamWeapon);
  all.bullets.Add<GazerFanBullet>(fanWeapon);
  all.trees.Add<GazerTree>(150002);
}
