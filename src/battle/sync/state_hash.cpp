#include "battle/sync/state_hash.h"

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/buff.h"
#include "battle/combat/buff_mgr.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/boss_parts.h"
#include "battle/entity/player.h"
#include "battle/world/battle_data.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"

// Run-time ids are no part of it: they go on counting from one world to the next.
uint64_t StateHash(const WorldMgr& world) {
  StateHasher hash;
  hash(world.CurTick, RandomMgr::Get().Seed());
  for (const auto& [id, entity] : world.EntitiesByID()) {
    // On each device pickups fly to the hero who plays there.
    if (entity->TypeEntity != ETypeEntity::Foods) entity->AddTo(hash);
  }
  for (const auto& bullet : world.BulletList) bullet->AddTo(hash);
  for (const auto& part : world.EntityCompList) part->AddTo(hash);
  return hash.value;
}

namespace {

int64_t Raw(const ValueBase& value) { return value.Value(); }
int64_t Raw(const ValueFPBase& value) { return value.Value().raw; }
int64_t Raw(const ValueReduce& value) { return value.Value().raw; }
int64_t Raw(const ValueMult& value) { return value.ValueLong(); }
int64_t Raw(const ValueLargest& value) { return value.ValueLong(); }
int64_t Raw(const ValueRange& value) { return value.Count() + value.Min() * int64_t(1 << 20) + value.Max(); }

// Each number has a weight of its own, an odd one, so that no change of one is lost. A processor adds up several at
// once, which it can't when each waits for the one before.
uint64_t SumOf(const AttributeValues& values) {
  uint64_t sum = 0, weight = 0x9E37'79B9'7F4A'7C15u;
#define ATTRIBUTE(type, name) sum += uint64_t(Raw(values.name)) * weight, weight += 0x3C6E'F372'FE94'F82Au;
#include "battle/combat/attribute_list.inc"
  return sum;
}

}  // namespace

void BaseEntity::AddTo(StateHasher& hash) const {
  const Rotation rotation = transform->GetRotation();
  hash(int(TypeEntity), IDType, IsDead(), IsDeleate());
  hash(Position());
  hash(rotation.x.raw, rotation.y.raw, rotation.z.raw, rotation.w.raw);
}

void Entity::AddTo(StateHasher& hash) const {
  BaseEntity::AddTo(hash);
  if (!DataEntity) return;
  const CEntityData& data = *DataEntity;
  hash(data.CurrentHP, data.CurrentMP, data.CurrentShield, data.CurOverShieldNum, data.DizzyCount,
       data.InvincibleCount);
  if (data.attribute) hash(SumOf(*data.attribute));
  if (AnimComp && AnimComp->AniFSMMachine) hash(AnimComp->AniFSMMachine->CurStateNumber());
  for (const auto& controller : _AttackList) controller->AddTo(hash);
}

void Player::AddTo(StateHasher& hash) const {
  Entity::AddTo(hash);
  if (!_BattleData) return;
  hash(_BattleData->GetGold());
  for (const PropData& item : _BattleData->GetItemList()) hash(item.IiD, item.Numebr, item.Wear);
}

void CBuffMgr::AddTo(StateHasher& hash) const {
  for (const auto& [id, buff] : _BuffDic) hash(id, buff->Level(), buff->EndTime().raw);
  for (const auto& buff : _OverList) hash(buff->BuffID, buff->Level(), buff->EndTime().raw);
}
