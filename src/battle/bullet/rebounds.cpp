// Bullets that turn back: walls reflect them, and shields throw them back at the shooter's side.
#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bullet_data.h"
#include "battle/entity/entity.h"
#include "battle/level/room_instance.h"
#include "battle/skill/area_effects.h"
#include "battle/world/math_utils.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"

// The direction after a bounce off the wall at this place. If it leads out of the room, the bullet bounces as if it had
// hit another side of the wall.
TSVector BulletMover::Reflect(const CustomTSRaycastHit& wall, TSVector direction, TSVector place) const {
  TSVector reflected = direction.ReflectedAt(wall.normal);
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (!mBullet->EntityOwn || !room || !room->IsPosInRoom(mBullet->EntityOwn->Position())) return reflected;
  const CustomTSTransform* const body = wall.gameObject->Transform();
  if (!body) return reflected;
  for (const TSVector normal : {body->Forward(), -body->Forward(), body->Right(), -body->Right()}) {
    const TSVector later = place + reflected * 3;  // after 3 more metres
    if (room->IsPosInRoom(later)) break;
    reflected = direction.ReflectedAt(normal);
  }
  return reflected;
}

// An enemy's shield throws the bullet back. From then on, the bullet belongs to the enemy. If the bullet's row doesn't
// allow that, the shield may stop the bullet.
BulletMover::HitResult BulletMover::OnHitShield(const BaseEntity& shield, TSVector way, Step& step) {
  const auto* const area = dynamic_cast<const EffectEntity*>(&shield);
  const auto* const bullet = dynamic_cast<const BulletBaseEntity*>(&shield);
  const Ref<Entity> enemy = area ? area->Caller : bullet ? bullet->EntityOwn : nullptr;
  if (WorldMgr::IsSameTeam(enemy.Get(), mBullet->EntityOwn.Get())) return HitResult::FliesOn;
  const bool canBeThrownBack = mBullet->WeaponCfg->iCanBeRebound >= 1;
  if (!canBeThrownBack) {
    if (mBullet->WeaponCfg->iCanBeResist >= 1) step.blocked = true;  // ApplyHits() ends the bullet
    return HitResult::FliesOn;
  }
  MoveIfPerHit(step, way);  // to the shield. Most bullets have made their step already
  mBullet->EntityOwn = enemy;
  mBullet->WeaponData = nullptr;
  mBullet->MoveReverse();
  return HitResult::IsThrownBack;
}

void BulletMover::BounceOrEnd() {
  if (mBullet->IsInProtecting) return;
  BulletState& data = mBullet->DataMgr();
  if (data._ReboundWallCnt < data._ReboundWallCntMax) {
    ++data._ReboundWallCnt;
  } else {
    mBullet->CallReachWall();
  }
}

void BulletBaseEntity::MoveReverse() {
  _MoveMgr->heading += 180;
  _MoveMgr->ApplyHeading();
}

void BulletBaseEntity::OnReboundWall(TSVector reflectDir) {
  if (WeaponCfg->iHitWallEffectID != 0) {
    constexpr int ownScale = 0;  // the scale of the effect's row
    BulletEffects::PlayEffect(WeaponCfg->iHitWallEffectID, Position(), transform->GetRotation(), ownScale);
  }
  _MoveMgr->heading = MathUtils::getAngle(reflectDir);
  _MoveMgr->ApplyHeading();
}
