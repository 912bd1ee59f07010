#include "battle/bullet/strikes.h"

#include "battle/bullet/bullet_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/objects/boxes.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"

std::vector<Entity*> TargetAndFriends(Entity* target) {
  if (!target) return {};
  std::vector<Entity*> all{target};
  if (target->TypeEntity != ETypeEntity::Hero) return all;
  for (Player* const hero : WorldMgr::Get()->GetPlayers()) {
    if (hero != target && !hero->IsDead() && !hero->IsInvisible) all.push_back(hero);
  }
  return all;
}

void InstantExplosion::CallStart() {
  ExplodingBullet::CallStart();
  if (!EntityOwn) return;
  const FP radius = Radius();
  const auto hurtIfNear = [&](Entity* entity) {
    if (entity->Position().DistanceTo(Position()) >= radius) return;
    TrigHurt(*entity);
    hasHurt = true;
  };
  Entity* const target = EntityOwn->AttackTarget();
  for (Entity* const each : TargetAndFriends(target)) hurtIfNear(each);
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

// The bomb may have touched somebody before its start. It doesn't hurt the same hero once more. If it was a hero's
// helper, the helper has taken the hit for the heroes.
void StrikingBomb::CallStart() {
  ExplodingBullet::CallStart();
  const bool hasTouchedHelper = DataMgr().hittedTime > int(hurtHeroes.size());
  if (!EntityOwn || hasTouchedHelper) return;
  for (Entity* const target : TargetAndFriends(EntityOwn->AttackTarget())) {
    const bool isNear = target->Position().DistanceTo(Position()) < Radius();
    if (isNear && !hurtHeroes.contains(target->ID)) TrigHurt(*target);
  }
}

void StrikingBomb::TrigHurt(IAttackable& target, int extraHurt) {
  ExplodingBullet::TrigHurt(target, extraHurt);
  if (const auto* const hero = dynamic_cast<Player*>(&target)) hurtHeroes.insert(hero->ID);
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
