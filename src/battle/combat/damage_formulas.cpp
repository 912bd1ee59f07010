// How much a hit hurts. `hpChange` is what it does to the victim's HP so far, and is negative for damage. So the
// attacker's bonuses are subtracted from it, and the victim's defence is added.
//
// GetHurt() has the formulas for all hits. A bullet or a touch goes through these steps: the attacker's bonuses and
// critical hits, a miss, a block, the victim's defence. Traps, buffs and skills only have the last one.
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

struct Bonus {  // the two attributes for the same thing
  ValueBase Set::*flat;
  ValueFPBase Set::*percent;
};
#define BONUS(name) \
  Bonus { &Set::name, &Set::name##Percent }

// A character's row has its size (iQuality: small, normal, …) and its kind (iBoiType: human, wild, mechanical or
// elemental), as numbers from 1 on. These are the attributes for each number, in this order. To: the attacker's bonuses
// against such victims. From: the victim's resistance to such attackers.
constexpr Bonus toQuality[] = {BONUS(HitToQualitySmall), BONUS(HitToQualityNormal), BONUS(HitToQualityBig),
                               BONUS(HitToQualityHuge), BONUS(HitToQualitySuperHuge)};
constexpr Bonus toBoi[] = {BONUS(HitToBoiHuman), BONUS(HitToBoiWild), BONUS(HitToBoiMachanical),
                           BONUS(HitToBoiElement)};
constexpr Bonus fromQuality[] = {BONUS(HitFromQualitySmall), BONUS(HitFromQualityNormal), BONUS(HitFromQualityBig),
                                 BONUS(HitFromQualityHuge), BONUS(HitFromQualitySuperHuge)};
constexpr Bonus fromBoi[] = {BONUS(HitFromBoiHuman), BONUS(HitFromBoiWild), BONUS(HitFromBoiMachanical),
                             BONUS(HitFromBoiElement)};

template <std::size_t n>
Bonus BonusFor(const Bonus (&bonuses)[n], int number) {  // the last one also holds for unknown numbers
  return bonuses[number >= 1 && std::size_t(number) < n ? std::size_t(number - 1) : n - 1];
}

const struct Element {
  std::string_view name;
  GameBattleElementEnum element;
  Bonus add, resist;  // the attacker's, and the victim's
} elements[] = {{"Att_Fire", GameBattleElementEnum::eFire, BONUS(Att_Fire_Add), BONUS(Att_Fire_Resist)},
                {"Att_Poison", GameBattleElementEnum::ePoison, BONUS(Att_Poison_Add), BONUS(Att_Poison_Resist)},
                {"Att_Ice", GameBattleElementEnum::eIce, BONUS(Att_Ice_Add), BONUS(Att_Ice_Resist)},
                {"Att_Thunder", GameBattleElementEnum::eThunder, BONUS(Att_Thunder_Add), BONUS(Att_Thunder_Resist)}};

const Element* FindElement(std::string_view name) {
  const auto found = std::ranges::find(elements, name, &Element::name);
  return found != std::end(elements) ? &*found : nullptr;
}

FP Strengthen(FP hpChange, const Set& attacker, Bonus bonus) {
  return (hpChange - FP((attacker.*bonus.flat).Value())) * (1 + (attacker.*bonus.percent).Value());
}
FP Weaken(FP hpChange, const Set& victim, Bonus resistance) {  // hpChange: damage, below 0
  const FP left = Min(hpChange + FP((victim.*resistance.flat).Value()), 0);
  return left * (1 - (victim.*resistance.percent).Value());
}

bool Succeeds(FP chance) { return RandomMgr::Get().Range(FP(0), FP(1)) < chance; }  // makes a random draw

// Both return null if no bullet has hit.
BulletBaseEntity* BulletOf(const CAttackData& hit) {
  return hit.bulletdata ? hit.bulletdata->bulletObj.Get() : nullptr;
}
BulletAttack* BulletAttackOf(const CAttackData& hit) {
  BulletBaseEntity* const bullet = BulletOf(hit);
  return bullet ? bullet->DataMgr().RunningAtkData.Get() : nullptr;
}

// Changes of the attacker's attributes that hold for a single hit. The destructor restores the old values. Only tests
// make hits with such changes.
struct TemporaryBoost {
  Ref<CAttributeBase> set;
  std::unique_ptr<const AttributeValues> before;  // null: nothing has changed
  void Apply(CEntityData& attacker, const std::vector<GoodData>& changes) {
    set = attacker.attribute;
    if (!before) before = std::make_unique<AttributeValues>(*set);
    for (const GoodData& change : changes) set->Excute(change);
  }
  ~TemporaryBoost() {
    if (before) static_cast<AttributeValues&>(*set) = *before;
  }
};

Row<TCharacter_Char> CharacterRow(const CEntityData& data) { return data.EntSelf->Data_table; }

}  // namespace

FP AddElementBonus(const CAttributeBase& source, std::string_view name, FP hpChange) {
  if (hpChange >= 0) return hpChange;  // a heal, or nothing
  if (const Element* const element = FindElement(name)) hpChange = Strengthen(hpChange, source, element->add);
  return Min(Strengthen(hpChange, source, BONUS(Att_Element_Add)), 0);  // a large debuff doesn't turn it into a heal
}

CAttackData CEntityData::GetHurt(CAttackData hit) {
  Entity* const attacker = hit.source.Get();

  // --- changes of the attacker's attributes for this hit
  TemporaryBoost boost;  // until this function returns
  if (attacker && hit.bulletdata) {
    CEntityData& attackerData = *attacker->DataEntity;
    if (hit.bulletdata->goodCfg) boost.Apply(attackerData, *hit.bulletdata->goodCfg);
    const TargetAttrData& rule = attackerData.mTargetAttrData;
    if (rule.mEnable && hit.sourcetype == EAttackSource::eBullet) {
      ++mOnAttackCnt;
      if (rule.CheckApplyEff(mOnAttackCnt)) boost.Apply(attackerData, *rule.mAttrData);
    }
  }

  // --- the formulas
  FP hpChange = hit.attack_Before;
  switch (hit.sourcetype) {
    case EAttackSource::eBullet:
    case EAttackSource::eBody:
      hpChange = ApplyAttackerBonuses(hit, hpChange);
      if (attacker && IsMissedBy(*attacker)) {
        hit.attack_Real = 0;
        hit.type = EAttackType::Miss;
        EntSelf->DispatchEvent(EntityEvent::Miss, 0);
        return hit;
      }
      if (Succeeds(attribute->BlockRate.Value())) {
        hpChange *= 0.5_fp;
        hit.type = EAttackType::Block;
      }
      hpChange = ApplyResistances(hit, hpChange);
      break;
    case EAttackSource::eTrap:
      hpChange = Min(hpChange + FP(attribute->TrapDefCount.Value()), -1) * (1 - attribute->TrapDef.Value());
      break;
    case EAttackSource::eBuff:
    case EAttackSource::eSkill: hpChange = Weaken(hpChange, *attribute, BONUS(Att_Element_Resist)); break;
    default: break;
  }
  hit.attack_Real = std::min(hpChange.Ceil(), -1);  // each hit takes at least 1 HP
  return hit;
}

bool CEntityData::IsMissedBy(const Entity& attacker) const {
  constexpr FP leastChance = 0.05_fpf;  // one hit of twenty lands, whatever the attributes are
  const FP chance = attacker.DataEntity->attribute->HitRate.Value() - attribute->MissRate.Value();
  return !Succeeds(Clamp(chance, leastChance, 1));
}

// --- critical hits

// base: the chance of the attacker, or of the shot.
static FP CritChance(FP base, const CEntityData& attacker, const CEntityData& victim) {
  const TargetLowHpData& wounds = attacker.TargLowHpData;  // the more HP the victim has lost, the higher the chance
  if (wounds.Enable) base += (1 - victim.GetHPPercent()) / wounds.TargetHpPer * wounds.CritAddPer;
  return base - victim.attribute->CritDefRate.Value();
}

// Draws whether the hit is critical, and returns the new hpChange. Some bullets fly on only through victims that they
// hit critically. So this function also decides whether such a bullet ends.
static FP ApplyCrit(const CEntityData& victim, CAttackData& hit, FP hpChange) {
  const CEntityData& attacker = *hit.source->DataEntity;
  const CAttributeBase& bonuses = *attacker.attribute;
  BulletBaseEntity* const bullet = BulletOf(hit);
  const Ref<BulletAttack> attack(BulletAttackOf(hit));
  const bool isShot = hit.sourcetype == EAttackSource::eBullet && attack;  // the chances are those at the shot

  const bool isSuperCrit = Succeeds(isShot ? attack->CritSuperRate : bonuses.CritSuperRate.Value());
  if (isSuperCrit) {  // ends no bullet that needs a critical hit to fly on
    hit.type = EAttackType::Crit;
    return hpChange * bonuses.CritSuperValue.Value();
  }

  const FP chance = CritChance(isShot ? attack->CritRate : bonuses.CritRatePercent.Value(), attacker, victim);
  const bool isCrit = Succeeds(chance);
  const bool needsCritToPass = bullet && bullet->CritThrough && !bullet->ThroughEntity;  // ThroughEntity: always passes
  if (!isCrit) {
    if (needsCritToPass && !bullet->IsLaserSegment()) {
      hit.bulletdata->endsBullet = true;
      bullet->CallReachWall(false);  // false: without the sound and the effect of its end
    }
    return hpChange;
  }

  hit.type = EAttackType::Crit;
  hpChange *= bonuses.CritValue.Value();
  if (!attack) return hpChange;
  if (attack->CritDebuffID > 0) hit.debuffs.push_back({hit.source, attack->CritDebuffID, {}});
  if (needsCritToPass) bullet->OnThroughEntity(*victim.EntSelf);
  if (attacker.EnableElemCrit) return hpChange * (attack->CritFac + attacker.ExtraRate);
  return attack->IsElem ? hpChange : hpChange * attack->CritFac;
}

// --- the attacker's side

// The change of a hit's damage by the detours of its bullet: -0.3 for one, and 0.7 × 0.7 - 1 for two of the same kind.
static FP DetourDamageChange(const BulletBaseEntity& bullet, const CAttributeBase& bonuses) {
  const BulletState& data = bullet.DataMgr();
  const std::pair<int, FP> changes[] = {{data._ArrowEjectCnt, bonuses.BulletEjectCeofPercent.Value()},
                                        {data._ReboundWallCnt, bonuses.BulletReboundCeofPercent.Value()},
                                        {data._EntThroughCnt, bonuses.BulletThroughCeofPercent.Value()}};
  FP sum = 0;
  for (const auto& [count, change] : changes) {
    if (count < 1) continue;
    FP factor = 1 + change;
    for (int i = 1; i < count; ++i) factor *= Abs(1 + change);  // Abs: the sign stays that of the first detour
    sum += factor - 1;
  }
  return sum;
}

// A bullet hurts 30 % less after each detour. Bounces off walls are the only detours that are counted. Leaps to
// another enemy and enemies on the way have the same value.
const int CAttributeBase::damageChangePerDetour = -3000;

FP CEntityData::ApplyAttackerBonuses(CAttackData& hit, FP hpChange) const {
  Entity* const attacker = hit.source.Get();
  if (!attacker) return hpChange * hit.attackRatio;
  const CAttributeBase& bonuses = *attacker->DataEntity->attribute;
  BulletBaseEntity* const bullet = BulletOf(hit);

  // --- the attacker's own strength, and critical hits
  const bool isHero = attacker->TypeEntity == ETypeEntity::Hero;
  if (isHero) {
    hpChange -= FP(bonuses.ReliqueAttackValue.Value());
    hpChange *= 1 + bonuses.ReliqueAttackValuePercent.Value();
    hpChange *= 1 + bonuses.EquipAttackValuePercent.Value();
  }
  hpChange *= 1 + bonuses.Attack_Value.Value();
  if (isHero) hpChange -= FP(bonuses.EquipAttackValue.Value());
  hpChange = ApplyCrit(*this, hit, hpChange);
  hpChange -= FP(attacker->DataEntity->MaxHP) * bonuses.HpMax_ToAttackAddPercent.Value();

  // --- bonuses against this kind of victim. Flat ones count at once, and the sum of all percentages at the end
  FP ratio = 1;
  const FP flatFactor = bonuses.AttackModify.Value();
  const auto add = [&](Bonus bonus) {
    hpChange -= FP((bonuses.*bonus.flat).Value()) * flatFactor;
    ratio += (bonuses.*bonus.percent).Value();
  };
  constexpr int fromNearby = 1, fromAfar = 2;  // how the victim attacks, in its iAttackrangetype
  const auto victim = CharacterRow(*this);
  add(BONUS(HitToGround));
  if (victim && victim->iAttackrangetype == fromNearby) add(BONUS(HitToNear));
  if (victim && victim->iAttackrangetype == fromAfar) add(BONUS(HitToFar));
  if (EntSelf->TypeEntity == ETypeEntity::Boss) add(BONUS(HitToBoss));
  if (bullet) ratio += DetourDamageChange(*bullet, bonuses);
  if (victim) {
    add(BonusFor(toQuality, victim->iQuality));
    add(BonusFor(toBoi, victim->iBoiType));
  }
  add(hit.sourcetype == EAttackSource::eBody ? BONUS(BodyAttackAdjust) : BONUS(BulletAttackAdjust));
  hpChange -= FP(bonuses.Physic_Attack_Add.Value()) * flatFactor;
  ratio += bonuses.Physic_Attack_AddPercent.Value() * flatFactor;  // the only percentage that it scales

  // --- the bullet's elements, and its debuff
  if (bullet && bullet->WeaponCfg) {
    hpChange = ApplyElements(bonuses, *bullet, hit, hpChange);
    if (const int debuff = bullet->WeaponCfg->iDebuffID) {
      const auto row = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(debuff);
      // Resistance to the debuff's element weakens the hit, too.
      hpChange = ResistElement(row ? row->sAttribute : std::string_view(), hpChange).Ceil();
      hit.debuffs.push_back({hit.source, debuff, bullet->GetBuffArgs()});
    }
  }
  return hpChange * hit.attackRatio * ratio;
}

// The bonuses and the victim's resistance for each element of the bullet: "Att_Fire|Att_Ice".
FP CEntityData::ApplyElements(const CAttributeBase& bonuses, const BulletBaseEntity& bullet, CAttackData& hit,
                              FP hpChange) const {
  const auto names = CDTMgr::SpliteStrToString(bullet.WeaponCfg->sArgs, '|');
  for (const std::string& name : names) {
    if (const Element* const element = FindElement(name)) {
      hpChange = Strengthen(hpChange, bonuses, element->add);
      hit.elementType = element->element;
    }
    hpChange = ResistElement(name, hpChange);
  }
  return Strengthen(hpChange, bonuses, BONUS(Att_Element_Add));
}

// --- the victim's side

FP CEntityData::ResistElement(std::string_view name, FP hpChange) const {
  const Element* const element = FindElement(name);
  return element ? Weaken(hpChange, *attribute, element->resist) : FP(hpChange.Ceil());
}

// First all flat values count, then all percentages. At least 1 HP of damage is left between them.
FP CEntityData::ApplyResistances(const CAttackData& hit, FP hpChange) const {
  const CAttributeBase& defence = *attribute;
  FP factor = 1;
  const auto resist = [&](Bonus resistance) {
    hpChange += FP((defence.*resistance.flat).Value());
    factor *= 1 - (defence.*resistance.percent).Value();
  };
  if (hit.source) {
    if (const auto attacker = CharacterRow(*hit.source->DataEntity)) {
      resist(BonusFor(fromQuality, attacker->iQuality));
      resist(BonusFor(fromBoi, attacker->iBoiType));
    }
    if (hit.source->TypeEntity == ETypeEntity::Boss) factor *= 1 - defence.HitFromBoss.Value();
    resist(BONUS(Physic_Attack_Resist));
    factor *= 1 - defence.Damage_Resistance.Value();
  }
  const bool isTouch = hit.sourcetype == EAttackSource::eBody;  // false: a bullet
  hpChange = Min(hpChange + FP((isTouch ? defence.BodyHittedCount : defence.BulletReduce).Value()), -1);
  factor *= 1 - (isTouch ? defence.BodyHitted : defence.BulletReducePercent).Value();
  return hpChange * factor;
}

// --- a bullet's hit: it hurts more from nearby, and may kill a weak victim at once

// The bonus is full at the distance 0, and ends at the distance DistanceAttackValueDis. Without that attribute, the
// bonus is full at any distance.
static FP FactorFromNearby(const Entity& attacker, const Entity& victim) {
  const CAttributeBase& bonuses = *attacker.DataEntity->attribute;
  const FP bonus = bonuses.DistanceAttackValuePercent.Value(), end = bonuses.DistanceAttackValueDis.Value();
  if (end <= 0) return 1 + bonus;
  const FP share = victim.Position().DistanceTo(attacker.Position()) / end;
  return share < 1 ? 1 + (1 - share) * bonus : FP(1);
}

CAttackData CAttackedControl::GetHurtByBullet(CAttackData hit, FP hitratio) const {
  const Entity& victim = *_EntBelong;
  const Entity* const attacker = hit.source.Get();
  FP hpChange = FP(hit.attack_Before) * hitratio;
  if (attacker) hpChange *= FactorFromNearby(*attacker, victim);
  hit.attack_Before = hpChange.Floor();
  hit = victim.DataEntity->GetHurt(hit);

  // A wounded victim may die at once, even if the bullet has missed. Bosses don't.
  if (!attacker || victim.TypeEntity == ETypeEntity::Boss) return hit;
  const CAttributeBase& bonuses = *attacker->DataEntity->attribute;
  const bool isWounded = victim.DataEntity->GetHPPercent() < bonuses.KillMonsterLessHP.Value();
  if (isWounded && Succeeds(bonuses.KillMonsterLessHPRatio.Value())) {
    hit.attack_Real = -1'579'388'472;  // more HP than anybody has. The number itself means nothing
    hit.type = EAttackType::HeadShot;
  }
  return hit;
}

// --- damage that comes back to the attacker

void CAttackedControl::Rebound(const CAttackData& hit) const {
  Entity* const attacker = hit.source.Get();
  if (!attacker || hit.type == EAttackType::Rebound) return;  // it comes back only once
  const CAttributeBase& own = *_EntBelong->DataEntity->attribute;
  int64_t amount = std::max<int64_t>(own.ReboundHit.Value(), 0);
  const FP share = own.ReboundTargetPercent.Value();
  if (share > 0 && attacker->TypeEntity != ETypeEntity::Boss)
    amount += (FP(attacker->DataEntity->MaxHP) * share).Floor();
  if (amount < 1) return;
  CAttackData back = hit;
  back.attack_Before = -amount;
  WorldMgr::Get()->SendHit_Rebound(attacker, _EntBelong, back);
}

// --- less damage by heavy hits

int CEntityData::ChangeDecreaseHurt(int damage) const {
  const auto [heavyPercent, lessPercent, isEnabled] = DecreaseData;
  if (!isEnabled) return damage;
  const FP whole = 100;  // percent
  const bool isHeavy = Int128(damage) * whole.raw >= Int128(MaxHP) * heavyPercent.raw;
  return isHeavy ? damage - int(Int128(damage) * lessPercent.raw / whole.raw) : damage;
}

// --- attack. Large debuffs lower it to 0, and not below: otherwise its damage would heal

int64_t CEntityData::GetAttackBase(int64_t extra) const {
  ValueBase attack = attribute->AttackValue;
  attack.AddValueCount(extra);
  return std::max((FP(attack.Value()) * (1 + attribute->AttackValuePercent.Value())).Floor(), 0);
}
int64_t CEntityData::GetAttack(int64_t extra) const {
  return (FP(GetAttackBase(extra)) * (1 + mHP2AttackRatio * (1 - GetHPPercent())) * attribute->AttackModify.Value())
      .Floor();
}
int64_t CEntityData::GetBodyHit() const { return std::max<int64_t>(attribute->BodyHit.Value(), 0); }
