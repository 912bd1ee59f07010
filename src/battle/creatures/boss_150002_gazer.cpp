// Boss 150002 and his five skills: three beams, a fan of bullets, and monsters whom he calls.
#include <array>

#include "battle/ai/patterns/summons.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/ground_beams.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/entity/facing.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

namespace {

// --- bullets

class Bullet15000202 : public BulletSweepingBeam {
 public:
  Bullet15000202() : BulletSweepingBeam({.offsetAngle = 45, .beyond = 6, .beforeWall = 0.2_fpf}) {}
  TSVector offset() const override { return {0, 0, 0.7_fp}; }
  FP LaunchHeight() const override { return 2.8_fp; }
  void OnAwaked() override {
    sparkEffect = CreateEffect("Prefab/Monster/Bullet/Boss_150002_02_Boom");
    markEffect = CreateEffect("Prefab/Monster/Bullet/Boss_150002_02_Crack");
    BulletSweepingBeam::OnAwaked();
  }
};

// Stays on the place where its owner's target stood, and blasts there in the end.
class Bullet15000203 : public BulletGroundBeam {
 public:
  int MaxSubBulletCnt() const override { return 99; }
  FP LaunchHeight() const override { return 2.5_fp; }
  void CallStart() override {
    BulletGroundBeam::CallStart();
    const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
    if (!target) return;
    distance = EntityOwn->Position().DistanceTo(target->Position());
    Point(PitchTo(distance), EntityOwn->transform->GetAngle());
  }
  void OnTick() override {
    BulletGroundBeam::OnTick();
    Point(eulerAngle.x, eulerAngle.y);
  }
  void GoOff() override {
    BulletGroundBeam::GoOff();
    if (IsGone(EntityOwn.Get())) return;
    const TSVector end = GroundPoint(transform->GetAngle(), distance, 0.1_fp);
    if (Entity* const target = EntityOwn->AttackTarget(); target && target->Position().DistanceTo(end) < 3) {
      TrigHurt(*target);
    }
    if (const auto effect = CreateEffect("Prefab/Monster/Bullet/Monster_130005_Boom")) { effect->PlayOnce(end, 1000); }
  }

 private:
  FP distance;
};

class Bullet15000204 : public BulletBaseEntity {
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    OnCreatePhxCapsule(id, 3, 0.3_fp);
    GoLogic->SetLayer(CLayerMgr::Bullet);
  }
};

// --- skills

struct AIBehavior_move15000201 : AIBehavior_move15000202 {  // a beam that runs towards its target and beyond
  explicit AIBehavior_move15000201(::Entity& entity) : AIBehavior_move15000202(entity, 15000201) {}
  void OnTurned() override { startAtkTime = Now(); }
  void Attack() override { Carry(Shoot({0, 0, 10})); }
};

// Three beams, each after a turn and a moment in which its target can get away.
struct AIBehavior_move15000203 : AIBehavior_told {
  using AIBehavior_told::AIBehavior_told;
  bool GoesOn() override { return Target(); }
  Routine Run() override {
    TakeUp(15000203);
    Machine().ChangeState("Skill02");
    const auto aim = [this] { Turning().RotateUpdate(Target()); };
    for (int beam = 0; beam < 3; ++beam) {
      const FP start = Now();
      if (beam > 0) {
        co_await For(0.2_fp);
        co_await NextFrame();
      }
      for (aim(); !IsExpire(start, 0.5_fp); aim()) co_await NextFrame();
      Machine().ChangeState("Skill02");
      co_await For(1);
      ShootAimed();
      Machine().ChangeState("Idle");
    }
  }
};

// Lays a fan of bullets around itself, and lets them go one by one, on a path that winds through the fan.
struct AIBehavior_move15000204 : AIBehavior_told {
  using AIBehavior_told::AIBehavior_told;
  using Fan = std::array<Ref<BulletBaseEntity>, 36>;  // in the order in which they go
  Routine Run() override {
    TakeUp(15000204);
    for (Rotate(); !isRotateFinish; Rotate()) co_await NextFrame();
    Machine().ChangeState("Skill03");
    Fan bulletsData;
    for (int i = 0; i < int(bulletsData.size()); ++i) {
      co_await NextFrame();
      Build(i / 6, i % 6, bulletsData);
    }
    for (const auto& bullet : bulletsData) {
      co_await For(0.1_fp);
      if (bullet) bullet->EnableMoving(true);
    }
    co_await NextFrame();
  }
  FP maxRotateTime() const override { return 1; }

  // Each group has two at each of three distances, left and right.
  void Build(int group, int place, Fan& bulletsData) {
    const FP distance = 1.5_fp + (2 - place / 2) * 1.5_fp, angle = (group + 1) * 13.5_fp;
    const FP aside = distance * Sin(angle) + 1.7_fp * group - 0.1_fp;
    const bool right = place % 2 != 0;
    const auto bullet = ShootAimed({right ? aside : -aside, 0.5_fp, distance * Cos(angle)});
    Hold(bullet);
    const int turn = (right ? group + 1 : -group) + 12 * (place / 2);
    bulletsData[std::size_t(7 <= turn && turn <= 18 ? 30 - turn : turn + 5)] = bullet;
  }
};

struct AIBehaviorTree_150002 : AIBehaviorTree_judgedBoss {
  Skills CreateAIRoot() override {
    return {{"15000201", Leaf<AIBehavior_move15000201>()},
            {"15000202", Leaf<AIBehavior_move15000202>(15000202)},
            {"15000203", Leaf<AIBehavior_move15000203>()},
            {"15000204", Leaf<AIBehavior_move15000204>()},
            {"15000205", Leaf<AIBehavior_move15000205>(0.2_fp, 2, 0)}};
  }
};

}  // namespace

void ListBoss150002(const CreatureClasses& all) {
  all.bullets.Add<BulletRunningBeam>(15000201);
  all.bullets.Add<Bullet15000202>(15000202);
  all.bullets.Add<Bullet15000203>(15000203);
  all.bullets.Add<Bullet15000204>(15000204);
  all.trees.Add<AIBehaviorTree_150002>(150002);
}
