// How much a hit hurts. `hpChange` is what it does to the victim's HP so far, and is negative for damage. So the
// attacker's bonuses are subtracted from it, and the victim's defence is added.
#include <algorithm>
#include <memory>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/attacked_control.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/characters.h"
#include "config/tables/goods.h"
#include "config/tables/skills.h"

namespace {

using Set = CAttributeBase;

struct Pair {  // a flat bonus, and a percentage for the same thing
  ValueBase Set::*value;
  ValueFPBase Set::*percent;
};
#define PAIR(name) \
  Pair { &Set::name, &Set::name##Percent }

// A character's row has his size (iQuality: small, normal, …) and his kind (iBoiType: human, wild, mechanical or
// elemental), as numbers from 1 on. These are the attributes for each number, in this order. To: the attacker's,
// against such victims. From: the victim's own, if he is of this size or kind.
constexpr Pair toQuality[] = {PAIR(HitToQualitySmall), PAIR(HitToQualityNormal), PAIR(HitToQualityBig),
                              PAIR(HitToQualityHuge), PAIR(HitToQualitySuperHuge)};
constexpr Pair toBoi[] = {PAIR(HitToBoiHuman), PAIR(HitToBoiWild), PAIR(HitToBoiMachanical), PAIR(HitToBoiElement)};
constexpr Pair fromQuality[] = {PAIR(HitFromQualitySmall), PAIR(HitFromQualityNormal), PAIR(HitFromQualityBig),
                                PAIR(HitFromQualityHuge), PAIR(HitFromQualitySuperHuge)};
constexpr Pair fromBoi[] = {PAIR(HitFromBoiHuman), PAIR(HitFromBoiWild), PAIR(HitFromBoiMachanical),
                            PAIR(HitFromBoiElement)};

template <std::size_t n>
Pair PairFor(const Pair (&pairs)[n], int number) {  // the last pair also holds for unknown numbers
  return pairs[number >= 1 && std::size_t(number) < n ? std::size_t(number - 1) : n - 1];
}

const struct Element {
  std::string_view name;
  GameBattleElementEnum element;
  Pair add, resist;
} elements[] = {{"Att_Fire", GameBattleElementEnum::eFire, PAIR(Att_Fire_Add), PAIR(Att_Fire_Resist)},
                {"Att_Poison", GameBattleElementEnum::ePoison, PAIR(Att_Poison_Add), PAIR(Att_Poison_Resist)},
                {"Att_Ice", GameBattleElementEnum::eIce, PAIR(Att_Ice_Add), PAIR(Att_Ice_Resist)},
                {"Att_Thunder", GameBattleElementEnum::eThunder, PAIR(Att_Thunder_Add), PAIR(Att_Thunder_Resist)}};

const Element* FindElement(std::string_view name) {
  const auto found = std::ranges::find(elements, name, &Element::name);
  return found != std::end(elements) ? &*found : nullptr;
}

FP AddBonus(const Set& attacker, Pair bonus, FP hpChange) {
  return (hpChange - FP((attacker.*bonus.value).Value())) * (1 + (attacker.*bonus.percent).Value());
}
FP ApplyResistance(const Set& victim, Pair resistance, FP hpChange) {
  return (hpChange + FP((victim.*resistance.value).Value())) * (1 - (victim.*resistance.percent).Value());
}

FP Draw() { return RandomMgr::Get().Range(FP(0), FP(1)); }  // compared with a chance

// Both return null if no bullet has hit.
BulletBaseEntity* BulletOf(const CAttackData& record) {
  return record.bulletdata ? record.bulletdata->bulletObj.Get() : nullptr;
}
BulletAttack* SnapshotOf(const CAttackData& record) {
  BulletBaseEntity* const bullet = BulletOf(record);
  return bullet ? bullet->DataMgr().RunningAtkData.Get() : nullptr;
}

// Changes of the attacker's attributes that hold for a single hit. The destructor restores the old values. Only tests
// make hits with such changes.
struct TemporaryBoost {
  Ref<CAttributeBase> set;
  std::unique_ptr<const AttributeValues> before;  // null: nothing has changed
  void Apply(CEntityData& data, const std::vector<GoodData>& goods) {
    set = data.attribute;
    if (!before) before = std::make_unique<AttributeValues>(*set);
    for (const GoodData& good : goods) set->Excute(good);
  }
  ~TemporaryBoost() {
    if (before) static_cast<AttributeValues&>(*set) = *before;
  }
};

Row<TCharacter_Char> CharacterRow(const CEntityData& data) { return data.EntSelf->Data_table; }

}  // namespace

FP AddElementBonus(const CAttributeBase& source, std::string_view name, FP hpChange) {
  if (const Element* const element = FindElement(name)) hpChange = AddBonus(source, element->add, hpChange);
  return AddBonus(source, PAIR(Att_Element_Add), hpChange);
}

const TargetAttrData* CEntityData::AddTargetOnAttackCnt(const CAttackData& record) {
  if (record.sourcetype != EAttackSource::eBullet || !record.bulletdata || !record.source) return nullptr;
  const TargetAttrData& rule = record.source->DataEntity->mTargetAttrData;
  if (!rule.mEnable) return nullptr;
  ++mOnAttackCnt;
  return &rule;
}

CAttackData CEntityData::GetHurt(CAttackData record) {
  Entity* const source = record.source.Get();
  const bool isDirect = record.sourcetype == EAttackSource::eBullet || record.sourcetype == EAttackSource::eBody;

  TemporaryBoost boost;  // of the attacker, until this function returns
  if (source && record.bulletdata && record.bulletdata->goodCfg) {
    boost.Apply(*source->DataEntity, *record.bulletdata->goodCfg);
  }
  const TargetAttrData* const rule = AddTargetOnAttackCnt(record);
  if (rule && rule->CheckApplyEff(mOnAttackCnt)) boost.Apply(*source->DataEntity, *rule->mAttrData);

  FP hpChange = record.attack_Before;
  if (isDirect) {
    hpChange = GetAttackToAdjust(record, hpChange);
    if (GetMiss(source)) {
      record.attack_Real = 0;
      record.type = EAttackType::Miss;
      EntSelf->DispatchEvent(EntityEvent::Miss, 0);
      return record;
    }
    if (Draw() < attribute->BlockRate.Value()) {
      hpChange *= 0.5_fp;
      record.type = EAttackType::Block;
    }
  }
  switch (record.sourcetype) {
    case EAttackSource::eBullet:
    case EAttackSource::eBody: {
      const FP factor = GetHurtFromAdjust(record, hpChange);  // changes hpChange, too
      hpChange *= factor;
      break;
    }
    case EAttackSource::eTrap:
      hpChange = Min(hpChange + FP(attribute->TrapDefCount.Value()), -1) * (1 - attribute->TrapDef.Value());
      break;
    case EAttackSource::eBuff:
    case EAttackSource::eSkill: hpChange = ApplyResistance(*attribute, PAIR(Att_Element_Resist), hpChange); break;
    default: break;
  }
  record.attack_Real = std::min(hpChange.Ceil(), -1);  // each hit takes at least 1 HP
  return record;
}

bool CEntityData::GetMiss(const Entity* source) const {
  if (!source) return false;
  constexpr FP leastChance = 0.05_fpf;  // to hit
  const FP chance = Clamp(source->DataEntity->attribute->HitRate.Value() - attribute->MissRate.Value(), leastChance, 1);
  return Draw() >= chance;
}

// A bullet hurts 30 % less after each detour. Bounces off walls are the only detours that are counted yet. Leaps to
// another enemy and enemies on the way have the same value.
const int CAttributeBase::damageChangePerDetour = -3000;

// Draws whether the hit is critical, and returns the new hpChange. Some bullets fly on only through those whom they hit
// critically. So this function also decides whether such a bullet ends.
static FP ApplyCrit(const CEntityData& victim, CAttackData& record, FP hpChange) {
  Entity* const source = record.source.Get();
  const CEntityData& attacker = *source->DataEntity;
  const CAttributeBase& bonuses = *attacker.attribute;
  BulletBaseEntity* const bullet = BulletOf(record);
  const Ref<BulletAttack> snapshot(SnapshotOf(record));
  const bool isShot = record.sourcetype == EAttackSource::eBullet && snapshot;  // the chances are those at the shot
  const FP superChance = isShot ? snapshot->CritSuperRate : bonuses.CritSuperRate.Value();
  if (Draw() < superChance) {
    record.type = EAttackType::Crit;
    return hpChange * bonuses.CritSuperValue.Value();
  }
  FP chance = isShot ? snapshot->CritRate : bonuses.CritRatePercent.Value();
  if (const auto& wounds = attacker.TargLowHpData; wounds.Enable)  // a wounded victim is hit critically more often
    chance += (1 - victim.GetHPPercent()) / wounds.TargetHpPer * wounds.CritAddPer;
  chance -= victim.attribute->CritDefRate.Value();
  const bool needsCritToPass = bullet && bullet->CritThrough && !bullet->ThroughEntity;  // ThroughEntity: always passes
  if (Draw() >= chance) {
    if (needsCritToPass && !bullet->IsLaserSegment()) {
      record.bulletdata->endsBullet = true;
      bullet->CallReachWall(false);
    }
    return hpChange;
  }

  record.type = EAttackType::Crit;
  hpChange *= bonuses.CritValue.Value();
  if (!bullet || !snapshot) return hpChange;
  if (snapshot->CritDebuffID > 0) record.debuffs.push_back({Ref(source), snapshot->CritDebuffID, {}});
  if (needsCritToPass) bullet->OnThroughEntity(*victim.EntSelf);
  if (snapshot->IsElem && !attacker.EnableElemCrit) return hpChange;
  return hpChange * (snapshot->CritFac + (attacker.EnableElemCrit ? attacker.ExtraRate : FP(0)));
}

// The change of a hit's damage by the detours of its bullet: -0.3 for one, and 0.7 × 0.7 - 1 for two of the same kind.
static FP DetourDamageChange(const BulletBaseEntity& bullet, const CAttributeBase& bonuses) {
  const BulletState& data = bullet.DataMgr();
  const std::pair<int, FP> changes[] = {{data._ArrowEjectCnt, bonuses.BulletEjectCeofPercent.Value()},
                                        {data._ReboundWallCnt, bonuses.BulletReboundCeofPercent.Value()},
                                        {data._EntThroughCnt, bonuses.BulletThroughCeofPercent.Value()}};
  FP bonus = 0;
  for (const auto& [count, percent] : changes) {
    if (count < 1) continue;
    FP factor = 1 + percent;
    for (int i = 1; i < count; ++i) factor *= Abs(1 + percent);
    bonus += factor - 1;
  }
  return bonus;
}

// First the attacker's own bonuses and the critical hit, then the bonuses against this kind of victim. The percentages
// of the latter are added up in "ratio".
FP CEntityData::GetAttackToAdjust(CAttackData& record, FP hpChange) {
  Entity* const source = record.source.Get();
  if (!source) return hpChange * record.attackRatio;
  const CAttributeBase& bonuses = *source->DataEntity->attribute;
  const bool isHero = source->TypeEntity == ETypeEntity::Hero;
  if (isHero) {
    hpChange -= FP(bonuses.ReliqueAttackValue.Value());
    hpChange *= 1 + bonuses.ReliqueAttackValuePercent.Value();
    hpChange *= 1 + bonuses.EquipAttackValuePercent.Value();
  }
  hpChange *= 1 + bonuses.Attack_Value.Value();
  if (isHero) hpChange -= FP(bonuses.EquipAttackValue.Value());
  BulletBaseEntity* const bullet = BulletOf(record);
  hpChange = ApplyCrit(*this, record, hpChange);
  hpChange -= FP(source->DataEntity->GetHpMaxValue()) * bonuses.HpMax_ToAttackAddPercent.Value();

  FP ratio = 1;
  const FP modify = bonuses.AttackModify.Value();
  const auto add = [&](Pair bonus) {
    hpChange -= FP((bonuses.*bonus.value).Value()) * modify;
    ratio += (bonuses.*bonus.percent).Value();
  };
  constexpr int fromNearby = 1, fromAfar = 2;  // how the victim attacks, in its iAttackrangetype
  const auto victim = CharacterRow(*this);
  add(PAIR(HitToGround));
  if (victim && victim->iAttackrangetype == fromNearby) add(PAIR(HitToNear));
  if (victim && victim->iAttackrangetype == fromAfar) add(PAIR(HitToFar));
  if (EntSelf->TypeEntity == ETypeEntity::Boss) add(PAIR(HitToBoss));
  if (bullet) ratio += DetourDamageChange(*bullet, bonuses);
  if (victim) {
    add(PairFor(toQuality, victim->iQuality));
    add(PairFor(toBoi, victim->iBoiType));
  }
  add(record.sourcetype == EAttackSource::eBody ? PAIR(BodyAttackAdjust) : PAIR(BulletAttackAdjust));
  hpChange -= FP(bonuses.Physic_Attack_Add.Value()) * modify;
  ratio += bonuses.Physic_Attack_AddPercent.Value() * modify;  // the only percentage that AttackModify scales
  if (bullet && bullet->WeaponCfg) {
    hpChange = ExcuteElement(*source->DataEntity, *bullet, hpChange, record);
    if (const int debuff = bullet->WeaponCfg->iDebuffID) {
      const auto row = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(debuff);
      // Resistance to the debuff's element weakens the hit, too.
      hpChange = GetBuffValueInternal(row ? row->sAttribute : std::string_view(), hpChange).Ceil();
      record.debuffs.push_back({Ref(source), debuff, bullet->GetBuffArgs()});
    }
  }
  return hpChange * record.attackRatio * ratio;
}

// Adds the flat values of the defence to hpChange, and returns the factor of all its percentages. They are apart
// because at least 1 HP of damage has to be left before the percentages count.
FP CEntityData::GetHurtFromAdjust(const CAttackData& record, FP& hpChange) const {
  const CAttributeBase& defence = *attribute;
  FP factor = 1;
  const auto resist = [&](Pair resistance) {
    hpChange += FP((defence.*resistance.value).Value());
    factor *= 1 - (defence.*resistance.percent).Value();
  };
  if (record.source) {
    if (const auto own = CharacterRow(*this)) {  // in spite of the names HitFrom..., not the attacker's kind
      resist(PairFor(fromQuality, own->iQuality));
      resist(PairFor(fromBoi, own->iBoiType));
    }
    if (record.source->TypeEntity == ETypeEntity::Boss) factor *= 1 - defence.HitFromBoss.Value();
    resist(PAIR(Physic_Attack_Resist));
    factor *= 1 - defence.Damage_Resistance.Value();
  }
  const bool isTouch = record.sourcetype == EAttackSource::eBody;  // false: a bullet
  hpChange = Min(hpChange + FP((isTouch ? defence.BodyHittedCount : defence.BulletReduce).Value()), -1);
  return factor * (1 - (isTouch ? defence.BodyHitted : defence.BulletReducePercent).Value());
}

// The elements of a bullet: "Att_Fire|Att_Ice". The victim's resistance is included.
FP CEntityData::ExcuteElement(const CEntityData& source, const BulletBaseEntity& bullet, FP hpChange,
                              CAttackData& record) {
  const auto names = CDTMgr::SpliteStrToString(bullet.WeaponCfg->sArgs, '|');
  for (const std::string& name : names) {
    if (const Element* const element = FindElement(name)) {
      hpChange = AddBonus(*source.attribute, element->add, hpChange);
      record.elementType = element->element;
    }
    hpChange = GetBuffValueInternal(name, hpChange);
  }
  return AddBonus(*source.attribute, PAIR(Att_Element_Add), hpChange);
}

FP CEntityData::GetBuffValueInternal(std::string_view name, FP hpChange) const {
  const Element* const element = FindElement(name);
  return element ? ApplyResistance(*attribute, element->resist, hpChange) : FP(hpChange.Ceil());
}

// --- a bullet's hit: it hurts more from nearby, and may kill a weak victim at once

bool CAttackedControl::ComputeBulletDamage(CAttackData& record, const CAttackedData& hitData, int64_t& value) {
  Entity& self = *_EntBelong;
  if (!record.bulletdata || !record.bulletdata->weaponCfg) return false;
  const Entity* const source = record.source.Get();
  FP hpChange = FP(record.attack_Before) * hitData.hitratio;
  if (source) {
    // The bonus is full at the distance 0, and ends at the distance DistanceAttackValueDis. If that attribute is 0, the
    // division gives -1, and the bonus counts twice.
    const CAttributeBase& bonuses = *source->DataEntity->attribute;
    const FP distance = self.Position().DistanceTo(source->Position());
    const FP share = distance / FP(bonuses.DistanceAttackValueDis.Value());
    if (share < 1) hpChange *= 1 + (1 - share) * bonuses.DistanceAttackValuePercent.Value();
  }
  record.attack_Before = hpChange.Floor();
  record = self.DataEntity->GetHurt(record);
  value = record.attack_Real;

  // The hit may kill a wounded victim at once.
  if (record.type == EAttackType::Rebound || self.TypeEntity == ETypeEntity::Boss || !source) return true;
  const CAttributeBase& bonuses = *source->DataEntity->attribute;
  const bool isWounded = self.DataEntity->GetHPPercent() < bonuses.KillMonsterLessHP.Value();
  if (isWounded && Draw() < bonuses.KillMonsterLessHPRatio.Value()) {
    constexpr int64_t deadly = -8888888888888888888;  // its low 32 bits, which count, are 1.6 billion HP of damage
    value = deadly;
    record.type = EAttackType::HeadShot;
  }
  return true;
}

// --- damage that comes back to the attacker

void CAttackedControl::Rebound(const CAttackData& record, int64_t value) {
  Entity* const source = record.source.Get();
  if (!source || value >= 0 || record.type == EAttackType::Rebound) return;  // 0: a bullet that does no damage
  const CAttributeBase& own = *_EntBelong->DataEntity->attribute;
  int64_t amount = std::max<int64_t>(own.ReboundHit.Value(), 0);
  const FP share = own.ReboundTargetPercent.Value();
  if (share > 0 && source->TypeEntity != ETypeEntity::Boss) amount += (FP(source->DataEntity->MaxHP) * share).Floor();
  if (amount < 1) return;
  CAttackData back = record;
  back.attack_Before = -amount;
  back.attack_Real = value;
  WorldMgr::Get()->SendHit_Rebound(source, _EntBelong, back);
}

// --- less damage by heavy hits

int CEntityData::ChangeDecreaseHurt(int damage) const {
  const FP whole = 100;  // percent
  const auto [heavyPercent, lessPercent, isEnabled] = DecreaseData;
  const bool isHeavy = Int128(damage) * whole.raw >= Int128(GetHpMaxValue()) * heavyPercent.raw;
  if (!isEnabled || !isHeavy) return damage;
  return damage - int(Int128(damage) * lessPercent.raw / whole.raw);
}

// --- attack

int64_t CEntityData::GetAttackBase(int64_t extra) const {
  ValueBase attack = attribute->AttackValue;
  attack.AddValueCount(extra);
  return (FP(attack.Value()) * (1 + attribute->AttackValuePercent.Value())).Floor();
}
int64_t CEntityData::GetAttack(int64_t extra) const {
  return (FP(GetAttackBase(extra)) * (1 + mHP2AttackRatio * (1 - GetHPPercent())) * attribute->AttackModify.Value())
      .Floor();
}
int64_t CEntityData::GetBodyHit() const { return attribute->BodyHit.Value(); }
