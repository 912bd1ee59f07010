#include "battle/sync/state_hash.h"

#include <array>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/buff.h"
#include "battle/combat/buff_mgr.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/boss_part.h"
#include "battle/entity/player.h"
#include "battle/level/room_instance.h"
#include "battle/skill/skill_agent.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_data.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"

// Run-time ids are left out: they go on counting from one world to the next, and devices differ in them.
uint64_t StateHash(const WorldMgr& world) {
  StateHasher hash;
  hash(world.CurTick, RandomMgr::Get().Seed());
  for (const auto& [id, entity] : world.EntitiesByID()) {
    // Pickups are left out: on each device they fly to the own hero.
    if (entity->TypeEntity != ETypeEntity::Foods) entity->AddTo(hash);
  }
  for (const auto& bullet : world.BulletList) bullet->AddTo(hash);
  for (const auto& part : world.EntityCompList) part->AddTo(hash);
  if (const CMapMgr* const map = CMapMgr::Get()) {
    hash(map->CurMapIndex, map->CurRoomIndex);
    for (const auto& room : map->GetRoomInsts()) hash(int(room->RoomState()), room->CurLayer, room->Hidden);
  }
  return hash.value;
}

namespace {

// --- attributes. Raw() returns the number that the battle uses, whatever the attribute's type

int64_t Raw(const ValueBase& value) { return value.Value(); }
int64_t Raw(const ValueFPBase& value) { return value.Value().raw; }
int64_t Raw(const ValueReduce& value) { return value.Value().raw; }
int64_t Raw(const ValueMult& value) { return value.ValueLong(); }
int64_t Raw(const ValueLargest& value) { return value.ValueLong(); }
int64_t Raw(const ValueRange& value) {  // three numbers in one
  return value.Count() + value.Min() * int64_t(1 << 20) + value.Max();
}

void Add(StateHasher& hash, const AttributeValues& values) {
#define ATTRIBUTE(type, name) hash(Raw(values.name));
#include "battle/combat/attribute_list.inc"
}

void Add(StateHasher& hash, const CWeaponComp& weapons) {
  hash(weapons.GetMainWeaponID(), weapons.IsInHandMode());
  for (const auto& weapon : weapons.WeaponList()) {
    hash(weapon->ID, weapon->Part->PartId, weapon->isOnCD, weapon->_cd.raw, weapon->CumulateVal);
  }
}

}  // namespace

void BaseEntity::AddTo(StateHasher& hash) const {
  const Rotation rotation = transform->GetRotation();
  hash(int(TypeEntity), IDType, IsDead(), IsRemoved());
  hash(Position());
  hash(rotation.x.raw, rotation.y.raw, rotation.z.raw, rotation.w.raw);
  if (Body()) hash(Body()->Layer(), Body()->IsInWorld());
}

void KeptShare::AddTo(StateHasher& hash) const {
  if (last >= 0) hash(first, firstMax);  // a weapon has changed this maximum
}

void Entity::AddTo(StateHasher& hash) const {
  BaseEntity::AddTo(hash);
  if (!DataEntity) return;
  const CEntityData& data = *DataEntity;
  hash(data.CurrentHP, data.CurrentMP, data.CurrentShield, data.CurOverShieldNum, data.DizzyCount,
       data.InvincibleCount);
  for (const KeptShare* const share : {&data.hpShare, &data.energyShare, &data.shieldShare}) share->AddTo(hash);
  if (data.attribute) Add(hash, *data.attribute);
  if (AnimComp && AnimComp->AniFSMMachine) hash(AnimComp->AniFSMMachine->CurStateNumber());
  for (const auto& controller : _AttackList) controller->AddTo(hash);  // only CBuffMgr adds something
}

void Player::AddTo(StateHasher& hash) const {
  Entity::AddTo(hash);
  hash(CurRoomIndex, int(skill1BtnState), OptTarget ? OptTarget->IDType : 0);
  if (WeaponComp) Add(hash, *WeaponComp);
  if (SkillAgent) {
    for (const int skill : SkillAgent->GetSkillList()) hash(skill);
  }
  if (!_BattleData) return;
  hash(_BattleData->GetGold());
  for (const PropData& item : _BattleData->GetItemList()) hash(item.IiD, item.Numebr, item.Wear);
}

void CBuffMgr::AddTo(StateHasher& hash) const {
  for (const auto& [id, buff] : buffsByID) hash(id, buff->Level(), buff->EndTime().raw);
  for (const auto& buff : independentBuffs) hash(buff->BuffID, buff->Level(), buff->EndTime().raw);
}

// --- the older hash, by primes. Nothing here calls it

namespace {

constexpr auto primers = [] {  // all primes below 10 000
  std::array<int, 1229> primes{};
  std::array<bool, 10'000> divisible{};  // a sieve: compilers limit the steps of a constant expression
  std::size_t count = 0;
  for (std::size_t number = 2; number < divisible.size(); ++number) {
    if (divisible[number]) continue;
    primes[count++] = int(number);
    for (std::size_t i = number * number; i < divisible.size(); i += number) divisible[i] = true;
  }
  return primes;
}();
static_assert(primers.back() == 9973);

}  // namespace

int PrimerLUT::GetPrimer(int idx) {
  const int count = int(primers.size());
  const int index = idx % count;  // negative for a negative idx
  return primers[std::size_t(index < 0 ? index + count : index)];
}

int WorldState::GetHash(int& primeIndex) const {  // goes on to the next two primes
  const auto first = uint32_t(PrimerLUT::GetPrimer(primeIndex++));
  const auto second = uint32_t(PrimerLUT::GetPrimer(primeIndex++));
  return int(uint32_t(CurFrame) * first + uint32_t(EntityCnt) * second + 1);  // unsigned: it may overflow
}

int HashCodeExtension::GetHash(TSVector2 val) { return PrimerLUT::GetPrimer(val.x) + 17 * PrimerLUT::GetPrimer(val.y); }

int HashCodeExtension::GetHash(TSVector val) {
  return PrimerLUT::GetPrimer(val.x) + 31 * PrimerLUT::GetPrimer(val.y) + 37 * PrimerLUT::GetPrimer(val.z);
}
