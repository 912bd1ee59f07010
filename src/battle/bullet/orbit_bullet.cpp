#include "battle/bullet/orbit_bullet.h"

#include "battle/world/physics_objects.h"

static constexpr FP parentMoveSpd = 0.4_fp;  // units a frame

static TSVector GetMoveDir(FP angle) { return {Sin(angle), 0, Cos(angle)}; }

void Bullet12001101::SetParentBullet(Ref<BulletBaseEntity> parent) {
  parentBullet = std::move(parent);
  if (!parentBullet) return;
  parentPos = parentBullet->Position();
  parentDir = GetMoveDir(parentBullet->transform->GetAngle());
}

void Bullet12001101::CallStart() {
  BulletBaseEntity::CallStart();
  enableOverDistance = false;
  MoveSpd = parentMoveSpd;
  angle = transform->GetAngle();
  dir = GetMoveDir(angle);
}

void Bullet12001101::OnTick() {
  BulletBaseEntity::OnTick();
  if (isParent) {
    SetPosition(Position() + dir * MoveSpd);
    return;
  }
  MoveSpd = 0.8_fp;
  angle = (angle + 6) % 360;
  if (!IsGone(parentBullet.Get())) {
    parentPos = parentBullet->Position();
  } else {
    parentPos += parentDir * parentMoveSpd;
  }
  const FP c = Cos(angle), s = Sin(angle);
  SetPosition(parentPos + TSVector{originPos.x * c - originPos.z * s, 0, originPos.x * s + originPos.z * c});
}

void Bullet12001101::LetGo() {
  parentBullet = nullptr;
  BulletBaseEntity::LetGo();
}
