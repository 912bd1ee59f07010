/*
 * Gives a boss's bullets their flight patterns: rings that are placed frame by frame, and shots
 * that get one direction at their start. The ring classes empty OnMove() and set their positions
 * after the base FrameTick(). That call may end the bullet, so they check IsDisposed() before they
 * move it.
 */
#include "battle/bullet/boss_150006.h"

#include "battle/bullet/bullet_move.h"
#include "battle/entity/entity.h"
#include "battle/world/game_mgr.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"

void HeroBullet::OnCustomCollisionEnter(const CustomTSCollision& col) {
  if (!enableCol) return;
  const Ref<BaseEntity> body(col.Entity());
  auto* const living = dynamic_cast<Entity*>(body.Get());
  if (living && living != EntityOwn.Get() && !WorldMgr::IsSameTeam(EntityOwn.Get(), living)) {
    if (living->TypeEntity == ETypeEntity::Hero) TrigHurt(*living);
    EndOnTouched(*living);
  } else if (CheckHitWall(body.Get()) && !body->ReboundBullet && !MoveMgr().HasDestTarget()) {
    // Dispose() prefers EndTarget as the host to stick to, so an older target must go.
    EndTarget = nullptr;
    EndTargetNotEntity = body;
    CallReachWall(true, true, true);
  }
  GameMgr::DispatchEvent(EntityEvent::Entity_OnCustomCollisionEnter, ID, {col.gameObject});
}

// The collider comes 0.1 s late, so the bullet touches nothing before. The call names HeroBullet,
// since a virtual call would start the delay again.
void Bullet15000605::OnBindPhysics(int id) {
  TimerSystem::Get()->AddDelayToTrrgger(
      [self = Ref(this), id](FP) {
        if (!IsGone(self.Get())) self->HeroBullet::OnBindPhysics(id);
      },
      0.1_fpf);
}

void Bullet15000605::FrameTick() {
  HeroBullet::FrameTick();
  if (IsDisposed()) return;
  // Waits for Idx, then places the bullet once: Idx 3 puts it 5 m out, 90 degrees from its own
  // forward. Until then dir is zero, and CanMove has no effect.
  if (Idx != -1 && !std::exchange(HasRotate, true)) {
    dir = Rotation::Euler(0, 30 * Idx, 0) * transform->Forward().Normalized();
    SetPosition(Position() + dir * 5);
  }
  if (CanMove) SetPosition(Position() + dir * 0.25_fp);
}

namespace {

// One of a ring that moves out, spins for a second, and drifts to the target while it goes on spinning and widening.
class Bullet15000601 : public HeroBullet {
 public:
  void OnInitialize() override {
    HeroBullet::OnInitialize();
    // 0.45 s to reach the circle, then 1 s of spin.
    timeFrame = WorldMgr::Get()->CurTime() + 0.45_fpf + 1;
    if (EntityOwn) centerPos = EntityOwn->Position();
    liveTime = 99;
    // Needs centerPos. Without a target drift stays zero, and FrameTick() tries again after the
    // spin.
    FindDrift();
  }
  void OnMove() override {}
  void FrameTick() override {
    HeroBullet::FrameTick();
    if (IsDisposed()) return;
    const FP now = WorldMgr::Get()->CurTime();
    if (now <= timeFrame - 1) {
      // Each frame halves the gap to a circle of 1.5 m: from 0.5 m out to 1, then to 1.25.
      const TSVector goal = centerPos + (Position() - centerPos).Normalized() * 1.5_fp;
      SetPosition(Position().Lerp(goal, 0.5_fp));
      oldPos = Position() - centerPos;
    } else if (now <= timeFrame) {
      Spin();
    } else {
      if (drift == TSVector::zero) FindDrift();
      // The length of drift is 1, so the centre moves 1 m a frame, and doesn't follow a target
      // that moves later. The wider oldPos shows in the next frame.
      centerPos += drift;
      Spin();
      oldPos += oldPos.Normalized() * 0.2_fp;
    }
    if (!EntityOwn) aliveTime = 99;  // the next frame ends it
  }

 private:
  void FindDrift() {
    const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
    if (target) drift = (target->Position() - centerPos).Normalized();
  }
  void Spin() {
    SetPosition(centerPos + Rotation::Euler(0, 10, 0) * oldPos);
    oldPos = Position() - centerPos;
  }
  FP timeFrame;  // the end of the spin on the spot
  TSVector centerPos, oldPos, drift;
};

class Bullet15000602 : public BulletBaseEntity {  // scatters
 public:
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    const int angle = RandomMgr::Get().Range(-30, 30);
    const TSVector out = EntityOwn ? Position() - EntityOwn->Position() : transform->Forward();
    moveDir = (Rotation::Euler(0, angle, 0) * out).Normalized();
    // CallStart() takes moveDir from the bullet's forward, so both must agree.
    transform->LookAt(Position() + moveDir);
    liveTime = 99;
  }
};

class Bullet1500060301 : public HeroBullet {  // one of a wall
 public:
  void OnInitialize() override {
    HeroBullet::OnInitialize();
    moveDir = transform->Forward();
    liveTime = 20;
  }
};

}  // namespace

void ListBullets150006(EntityClasses& classes) {
  classes.Add<Bullet15000601>(15000601);
  classes.Add<Bullet15000602>(15000602);
  classes.Add<Bullet1500060301>(1500060301, 1500060302);
  classes.Add<Bullet15000605>(15000605);
}
