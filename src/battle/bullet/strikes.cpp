#include "battle/bullet/strikes.h"

#include "battle/bullet/bullet_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/objects/boxes.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"

// Hurts the enemies and boxes in its reach at its start. Of the heroes, only its owner's target is hurt.
void InstantExplosion::CallStart() {
  ExplodingBullet::CallStart();
  if (!EntityOwn) return;
  const FP radius = Radius();
  const auto hurtIfNear = [&](Entity* entity) {
    if (!entity || entity->Position().DistanceTo(Position()) >= radius) return;
    TrigHurt(*entity);
    hasHurt = true;
  };
  Entity* const target = EntityOwn->AttackTarget();
  hurtIfNear(target);
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (!room) return;
  for (const auto& other : room->GetCurRoomMonsters()) {
    if (other.Get() != target && !WorldMgr::IsSameTeam(EntityOwn.Get(), other.Get())) hurtIfNear(other.Get());
  }
  for (const auto& box : room->BoxesWithin(radius, Position())) {
    box->BeHitted(3);  // counts as three hits
    hasHurt = true;
  }
}

void InstantExplosion::OnTick() {
  ExplodingBullet::OnTick();
  if (hasHurt) End(BulletEnd::Hit);
}

// Hurts its owner's target at its start if that is near. Then the bomb flies, and explodes at its end.
void StrikingBomb::CallStart() {
  ExplodingBullet::CallStart();
  Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  const bool hasHurt = DataMgr().hittedTime > 0;  // it may have touched somebody already
  if (target && !hasHurt && target->Position().DistanceTo(Position()) < Radius()) TrigHurt(*target);
}

// Hurts all heroes around it in its first frame.
void LandingShock::OnTick() {
  ExplodingBullet::OnTick();
  if (std::exchange(hasStruck, true)) return;
  const TSVector ground{Position().x, 0, Position().z};
  for (Player* const player : mWorldMgr->GetPlayers()) {
    if (player->Position().DistanceTo(ground) < Radius()) TrigHurt(*player);
  }
}
