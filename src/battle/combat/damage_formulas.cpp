// How much a hit hurts. Damage is negative in all formulas, so bonuses of the attacker are subtracted from it, and the
// defence of the victim is added.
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

struct Pair {  // a flat value and a percentage of one thing
  ValueBase Set::*value;
  ValueFPBase Set::*percent;
};
#define PAIR(name) \
  Pair { &Set::name, &Set::name##Percent }

// The attributes for each iQuality and iBoiType of a character's row, from 1 on. Quality is the character's size, and
// Boi its kind: human, wild, mechanical or elemental. The last pair also holds for all other numbers.
constexpr Pair toQuality[] = {PAIR(HitToQualitySmall), PAIR(HitToQualityNormal), PAIR(HitToQualityBig),
                              PAIR(HitToQualityHuge), PAIR(HitToQualitySuperHuge)};
constexpr Pair toBoi[] = {PAIR(HitToBoiHuman), PAIR(HitToBoiWild), PAIR(HitToBoiMachanical), PAIR(HitToBoiElement)};
constexpr Pair fromQuality[] = {PAIR(HitFromQualitySmall), PAIR(HitFromQualityNormal), PAIR(HitFromQualityBig),
                                PAIR(HitFromQualityHuge), PAIR(HitFromQualitySuperHuge)};
constexpr Pair fromBoi[] = {PAIR(HitFromBoiHuman), PAIR(HitFromBoiWild), PAIR(HitFromBoiMachanical),
                            PAIR(HitFromBoiElement)};

template <std::size_t n>
Pair PairFor(const Pair (&pairs)[n], int kind) {
  return pairs[kind >= 1 && std::size_t(kind) < n ? std::size_t(kind - 1) : n - 1];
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

// The attacker's bonus, and the victim's resistance. v is negative for damage, so a bonus is subtracted.
FP AddBonus(const Set& set, Pair pair, FP v) {
  return (v - FP((set.*pair.value).Value())) * (1 + (set.*pair.percent).Value());
}
FP ApplyResistance(const Set& set, Pair pair, FP v) {
  return (v + FP((set.*pair.value).Value())) * (1 - (set.*pair.percent).Value());
}

FP Draw() { return RandomMgr::Get().Range(FP(0), FP(1)); }

// null: the hit isn't from a bullet.
BulletBaseEntity* BulletOf(const CAttackData& record) {
  return record.bulletdata ? record.bulletdata->bulletObj.Get() : nullptr;
}
CBulletAtkData* SnapshotOf(const CAttackData& record) {
  BulletBaseEntity* const bullet = BulletOf(record);
  return bullet ? bullet->DataMgr().RunningAtkData.Get() : nullptr;
}

Row<TCharacter_Char> CharacterRow(const CEntityData& data) { return data.EntSelf->Data_table; }

}  // namespace

FP AddElementBonus(const CAttributeBase& source, std::string_view name, FP v) {
  if (const Element* const element = FindElement(name)) v = AddBonus(source, element->add, v);
  return AddBonus(source, PAIR(Att_Element_Add), v);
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
  const bool direct = record.sourcetype == EAttackSource::eBullet || record.sourcetype == EAttackSource::eBody;

  // Changes of the attacker's attributes that hold for this hit alone. The destructor restores the old values. Nothing
  // here makes hits with such changes.
  struct Boost {
    Ref<CAttributeBase> set;
    std::unique_ptr<const AttributeValues> before;
    void Apply(CEntityData& data, const std::vector<GoodData>& goods) {
      set = data.attribute;
      if (!before) before = std::make_unique<AttributeValues>(*set);
      for (const GoodData& good : goods) set->Excute(good);
    }
    ~Boost() {
      if (before) static_cast<AttributeValues&>(*set) = *before;
    }
  } boost;
  if (source && record.bulletdata && record.bulletdata->goodCfg) {
    boost.Apply(*source->DataEntity, *record.bulletdata->goodCfg);
  }
  const TargetAttrData* const rule = AddTargetOnAttackCnt(record);
  if (rule && rule->CheckApplyEff(mOnAttackCnt)) boost.Apply(*source->DataEntity, *rule->mAttrData);

  FP v = record.attack_Before;
  if (direct) {
    v = GetAttackToAdjust(record, v);
    if (GetMiss(source)) {
      record.attack_Real = 0;
      record.type = EAttackType::Miss;
      EntSelf->DispatchEvent(EntityEvent::Miss, 0);
      return record;
    }
    if (Draw() < attribute->BlockRate.Value()) {
      v *= 0.5_fp;
      record.type = EAttackType::Block;
    }
  }
  switch (record.sourcetype) {
    case EAttackSource::eBullet:
    case EAttackSource::eBody: {
      const FP m = GetHurtFromAdjust(record, v);  // changes v, too
      v *= m;
      break;
    }
    case EAttackSource::eTrap:
      v = Min(v + FP(attribute->TrapDefCount.Value()), -1) * (1 - attribute->TrapDef.Value());
      break;
    case EAttackSource::eBuff:
    case EAttackSource::eSkill: v = ApplyResistance(*attribute, PAIR(Att_Element_Resist), v); break;
    default: break;
  }
  record.attack_Real = std::min(v.Ceil(), -1);  // each hit takes at least 1 HP
  return record;
}

bool CEntityData::GetMiss(const Entity* source) const {
  if (!source) return false;
  const FP hits = Clamp(source->DataEntity->attribute->HitRate.Value() - attribute->MissRate.Value(), 0.05_fpf, 1);
  return Draw() >= hits;
}

// A bullet hurts 30 % less after each detour. Bounces off walls are the only detours that are counted yet. Leaps to
// another enemy and enemies on the way have the same value.
const int CAttributeBase::damageChangePerDetour = -3000;

// Draws whether the hit is critical, and returns the damage. A bullet that flies on only through those whom it hits
// critically learns here whether it does.
static FP ApplyCrit(const CEntityData& victim, CAttackData& record, FP v) {
  Entity* const source = record.source.Get();
  const CEntityData& attacker = *source->DataEntity;
  const CAttributeBase& bonuses = *attacker.attribute;
  BulletBaseEntity* const bullet = BulletOf(record);
  const Ref<CBulletAtkData> snapshot(SnapshotOf(record));
  const bool goesBySnapshot = record.sourcetype == EAttackSource::eBullet && snapshot;  // the chances at the shot count
  if (Draw() < (goesBySnapshot ? snapshot->CritSuperRate : bonuses.CritSuperRate.Value())) {
    record.type = EAttackType::Crit;
    return v * bonuses.CritSuperValue.Value();
  }
  FP chance = goesBySnapshot ? snapshot->CritRate : bonuses.CritRatePercent.Value();
  if (const auto& weak = attacker.TargLowHpData; weak.Enable)
    chance += (1 - victim.GetHPPercent()) / weak.TargetHpPer * weak.CritAddPer;
  chance -= victim.attribute->CritDefRate.Value();
  const bool mayPassVictim = bullet && bullet->CritThrough && !bullet->ThroughEntity;  // ThroughEntity: passes anyway
  if (Draw() < chance) {
    record.type = EAttackType::Crit;
    v *= bonuses.CritValue.Value();
    if (!bullet || !snapshot) return v;
    if (snapshot->CritDebuffID > 0) record.debuffs.push_back({Ref(source), snapshot->CritDebuffID, {}});
    if (mayPassVictim) bullet->OnThroughEntity(*victim.EntSelf);
    if (snapshot->IsElem && !attacker.EnableElemCrit) return v;
    return v * (snapshot->CritFac + (attacker.EnableElemCrit ? attacker.ExtraRate : FP(0)));
  }
  if (mayPassVictim && !bullet->IsLaserSegment()) {
    record.bulletdata->endsBullet = true;
    bullet->CallReachWall(false);
  }
  return v;
}

// The change of a hit's damage by the detours of its bullet: -0.3 for one, and 0.7 × 0.7 - 1 for two of the same kind.
static FP DetourDamageChange(const BulletBaseEntity& bullet, const CAttributeBase& bonuses) {
  const CBulletDataMgr& data = bullet.DataMgr();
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
FP CEntityData::GetAttackToAdjust(CAttackData& record, FP v) {
  Entity* const source = record.source.Get();
  if (!source) return v * record.attackRatio;
  const CAttributeBase& bonuses = *source->DataEntity->attribute;
  const bool isHero = source->TypeEntity == ETypeEntity::Hero;
  if (isHero) {
    v -= FP(bonuses.ReliqueAttackValue.Value());
    v *= 1 + bonuses.ReliqueAttackValuePercent.Value();
    v *= 1 + bonuses.EquipAttackValuePercent.Value();
  }
  v *= 1 + bonuses.Attack_Value.Value();
  if (isHero) v -= FP(bonuses.EquipAttackValue.Value());
  BulletBaseEntity* const bullet = BulletOf(record);
  v = ApplyCrit(*this, record, v);
  v -= FP(source->DataEntity->GetHpMaxValue()) * bonuses.HpMax_ToAttackAddPercent.Value();

  FP ratio = 1;
  const FP modify = bonuses.AttackModify.Value();
  const auto add = [&](Pair pair) {
    v -= FP((bonuses.*pair.value).Value()) * modify;
    ratio += (bonuses.*pair.percent).Value();
  };
  const auto victim = CharacterRow(*this);
  add(PAIR(HitToGround));
  if (victim && victim->iAttackrangetype == 1) add(PAIR(HitToNear));  // attacks from nearby
  if (victim && victim->iAttackrangetype == 2) add(PAIR(HitToFar));   // shoots
  if (EntSelf->TypeEntity == ETypeEntity::Boss) add(PAIR(HitToBoss));
  if (bullet) ratio += DetourDamageChange(*bullet, bonuses);
  if (victim) {
    add(PairFor(toQuality, victim->iQuality));
    add(PairFor(toBoi, victim->iBoiType));
  }
  add(record.sourcetype == EAttackSource::eBody ? PAIR(BodyAttackAdjust) : PAIR(BulletAttackAdjust));
  v -= FP(bonuses.Physic_Attack_Add.Value()) * modify;
  ratio += bonuses.Physic_Attack_AddPercent.Value() * modify;  // the only percentage that AttackModify scales
  if (bullet && bullet->WeaponCfg) {
    v = ExcuteElement(*source->DataEntity, *bullet, v, record);
    if (const int debuff = bullet->WeaponCfg->iDebuffID) {
      const auto row = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(debuff);
      // Resistance to the debuff's element weakens the hit, too.
      v = GetBuffValueInternal(row ? row->sAttribute : std::string_view(), v).Ceil();
      record.debuffs.push_back({Ref(source), debuff, bullet->GetBuffArgs()});
    }
  }
  return v * record.attackRatio * ratio;
}

// Adds the flat values of the defence to v, and returns the factor of all its percentages. They are apart because at
// least 1 HP of damage has to be left before the percentages count.
FP CEntityData::GetHurtFromAdjust(const CAttackData& record, FP& v) const {
  const CAttributeBase& defence = *attribute;
  FP factor = 1;
  const auto resist = [&](Pair pair) {
    v += FP((defence.*pair.value).Value());
    factor *= 1 - (defence.*pair.percent).Value();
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
  const bool body = record.sourcetype == EAttackSource::eBody;
  v = Min(v + FP((body ? defence.BodyHittedCount : defence.BulletReduce).Value()), -1);
  return factor * (1 - (body ? defence.BodyHitted : defence.BulletReducePercent).Value());
}

// The elements of a bullet: "Att_Fire|Att_Ice". The victim's resistance is included.
FP CEntityData::ExcuteElement(const CEntityData& source, const BulletBaseEntity& bullet, FP v, CAttackData& record) {
  const auto names = CDTMgr::SpliteStrToString(bullet.WeaponCfg->sArgs, '|');
  for (const std::string& name : names) {
    if (const Element* const element = FindElement(name)) {
      v = AddBonus(*source.attribute, element->add, v);
      record.elementType = element->element;
    }
    v = GetBuffValueInternal(name, v);
  }
  return AddBonus(*source.attribute, PAIR(Att_Element_Add), v);
}

FP CEntityData::GetBuffValueInternal(std::string_view name, FP value) const {
  const Element* const element = FindElement(name);
  return element ? ApplyResistance(*attribute, element->resist, value) : FP(value.Ceil());
}

// --- a bullet's hit: it hurts more from nearby, and may kill a weak victim at once

bool CAttackedControl::ComputeBulletDamage(CAttackData& record, const CAttackedData& hitData, int64_t& value) {
  Entity& self = *_EntBelong;
  if (!record.bulletdata || !record.bulletdata->weaponCfg) return false;
  const Entity* const source = record.source.Get();
  FP v = FP(record.attack_Before) * hitData.hitratio;
  if (source) {
    const CAttributeBase& bonuses = *source->DataEntity->attribute;
    // 0: no distance, 1: the distance from which there is no bonus. Without such a distance, the division gives -1, and
    // the bonus counts twice.
    const FP way = self.Position().DistanceTo(source->Position()) / FP(bonuses.DistanceAttackValueDis.Value());
    if (way < 1) v *= 1 + (1 - way) * bonuses.DistanceAttackValuePercent.Value();
  }
  record.attack_Before = v.Floor();
  record = self.DataEntity->GetHurt(record);
  value = record.attack_Real;

  if (record.type == EAttackType::Rebound || self.TypeEntity == ETypeEntity::Boss || !source) return true;
  const CAttributeBase& bonuses = *source->DataEntity->attribute;
  if (self.DataEntity->GetHPPercent() >= bonuses.KillMonsterLessHP.Value()) return true;
  if (RandomMgr::Get().Range(FP(0), FP(1)) < bonuses.KillMonsterLessHPRatio.Value()) {
    value = -8888888888888888888;  // kills at once: its low 32 bits are 1.6 billion HP of damage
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
  const FP hundred = 100;
  const auto [from, less, enabled] = DecreaseData;
  if (!enabled || Int128(damage) * hundred.raw < Int128(GetHpMaxValue()) * from.raw) return damage;
  return damage - int(Int128(damage) * less.raw / hundred.raw);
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
