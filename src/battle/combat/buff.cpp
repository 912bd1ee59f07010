#include "battle/combat/buff.h"

#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/skill/area_effects.h"
#include "battle/skill/skill_util.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/math_utils.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/characters.h"
#include "config/tables/effects.h"
#include "config/tables/goods.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"
#include "proto/enums.h"
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "shell/post.h"

namespace {

constexpr int attackWithoutSource = 200;
constexpr int frostBuffID = 1008;                 // its script stuns the owner later, and not its start
constexpr int achievementBuffs[] = {9507, 9426};  // buffs that count for an achievement

enum FxPlace : std::size_t { whileItLasts, atItsEnd };  // in sFxId: "4000101|4000102"

std::string_view WithoutBrackets(std::string_view text) {
  while (!text.empty() && (text.front() == '(' || text.front() == ' ')) text.remove_prefix(1);
  while (!text.empty() && (text.back() == ')' || text.back() == ' ')) text.remove_suffix(1);
  return text;
}

bool IsPercentage(std::string_view kind) { return kind.find('%') != kind.npos; }

int DrawPercent() { return RandomMgr::Get().Range(0, 100); }

}  // namespace

FP CBuffEffect::Now() const { return TimerSystem::Get()->AliveTime(); }

void CBuffEffect::Initialize(Entity& owner, Entity* source, std::vector<FP> args, Row<TBuff_alone> row) {
  _BuffCfg = row;
  BuffID = row->iBuffID;
  _EntSelf = &owner;
  _EntTarg = Ref<Entity>(source);
  _ArgCfgs = std::move(args);
  _isForever = row->iTime == 0;
  const bool isFromOwnHero = source ? source->IsSelf : owner.IsSelf;
  if (std::ranges::count(achievementBuffs, BuffID) && isFromOwnHero && owner.HPValue() < owner.HPMaxValue()) {
    X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE::EN_ACHI_TYPE_BUFF_RECOVER, 1);
  }
  TimeReset();
  BeginBuff();
  OnBegin();
}

// --- the start

void CBuffEffect::BeginBuff() {
  bool isShown = true;
  if (_BuffCfg->iBuffType == stunBuffType) {
    const bool stuns = DrawPercent() < _BuffCfg->iDizzyChance;
    if (!stuns) return ApplyFirstEffects();  // nothing is shown then, no attribute changes, and no effect is repeated
    if (BuffID == frostBuffID) {
      mNextIceRemoveTime = Now() + 1;
    } else {
      _EntSelf->DataEntity->SetDizzyTime(Now());
      BeginStun();
      isShown = _EntSelf->DataEntity->attribute->DizzyImmune.ValueCount() <= 0;  // false: immune
    }
  }
  if (isShown) {
    if (auto effect = ShowEffect(whileItLasts)) _TmpEff.push_back(std::move(effect));
  }
  ApplyFirstEffects();
  ApplyAttributes();
  BeginEffs();
  const auto element = _BuffCfg->sAttribute == "Att_Fire"  ? GameBattleElementEnum::eFire
                       : _BuffCfg->sAttribute == "Att_Ice" ? GameBattleElementEnum::eIce
                                                           : GameBattleElementEnum::eNone;
  if (element != GameBattleElementEnum::eNone)
    X2MBridge::Post(LMEvent_BodyAddElem{.view = _EntSelf->EntView, .elemType = element});
}

// "HP - 50|Attack% - 20". A modifier replaces the effects, but gives none to a buff that has none.
std::vector<std::string> CBuffEffect::EffectEntries(std::string_view cell) const {
  if (!cell.empty() && _FormuModifier && !_FormuModifier->mFormuStr.empty())
    return CDTMgr::SpliteStrToString(_FormuModifier->mFormuStr, '#');
  return CDTMgr::SpliteStrToString(cell, '|');
}

// "HP - 50". A repeated effect has its interval in ms before the number: "HP - 1000/50".
CBuffEffDat CBuffEffect::ReadEffect(std::string_view entry, Timing timing) {
  if (entry.find(':') != entry.npos) return ReadFormula(entry);
  CBuffEffDat dat;
  dat.m_NowTime = Now();
  const auto words = Split(entry, ' ');
  if (words.size() < 3) return dat;
  const std::string_view kind = words[0], sign = words[1];
  const auto numbers = Split(words[2], '/');
  const bool hasInterval = timing == Timing::Repeated && numbers.size() > 1;
  dat.m_HurtTp = kind;
  dat.m_Num = ParseFP(numbers[hasInterval ? 1 : 0]) * CDT_Goods_Goods::GetSymbol(sign);
  if (IsPercentage(kind)) dat.m_Num /= 100;
  if (hasInterval) {
    const int interval = ParseInt(numbers[0]).value_or(-1);
    if (interval < 0) Diagnostic::Error("[CBuffEffect] an interval is no number: {0}", entry);  // then only once
    dat.m_RefreshTime = FP(std::max(interval, 0)) / 1000;
  }
  return dat;
}

// "(100 * 2 + Lv):500" takes 100 × (2 + 1) HP every 500 ms: the last word always counts as 1. Another effect may stand
// behind the formula, and its value is added: "(100 * 2 + Lv)!(HP - 50):500".
CBuffEffDat CBuffEffect::ReadFormula(std::string_view entry) {
  CBuffEffDat dat;
  dat.m_NowTime = Now();
  const auto parts = Split(entry, ':');     // "(100 * 2 + Lv)!(HP - 50)", "500"
  const auto terms = Split(parts[0], '!');  // "(100 * 2 + Lv)", "(HP - 50)"
  const auto words = Split(WithoutBrackets(terms[0]), ' ');
  if (words.size() < 4) {
    Diagnostic::Error("[CBuffEffect] a formula has too few parts: {0}", entry);
    return dat;
  }
  const FP sum = MathUtils::CalcValueByStrOp(ParseFP(words[2]), 1, words[3]);
  dat.m_HurtTp = "HP";
  dat.m_Num = -MathUtils::CalcValueByStrOp(ParseFP(words[0]), sum, words[1]);
  if (terms.size() > 1) {
    const CBuffEffDat extra = ReadEffect(WithoutBrackets(terms[1]), Timing::Once);
    dat.m_Num += extra.m_HurtTp.empty() ? FP(1) : GetHPChange(extra);
  }
  if (parts.size() > 1) dat.m_RefreshTime = FP(ParseInt(parts[1]).value_or(0)) / 1000;
  return dat;
}

void CBuffEffect::ApplyFirstEffects() {
  if (_BuffCfg->sAttribute == "Att_Thunder") return BeginLightning();
  for (const std::string& entry : EffectEntries(_BuffCfg->sFirstEffects)) ApplyBuff(ReadEffect(entry, Timing::Once));
}

void CBuffEffect::ApplyAttributes() {
  for (const std::string& entry : CDTMgr::SpliteStrToString(_BuffCfg->sAttributes, '|')) {
    if (entry.find(':') != entry.npos) {
      ApplyDynamicAttr(entry);
      continue;
    }
    const GoodData good = CDT_Goods_Goods::GetGoodData(entry);
    _AttDatList.push_back(good);
    _EntSelf->DataEntity->ExcuteAttributes(good);
  }
}

void CBuffEffect::RefreshDynamicAttrs() {
  for (const std::string& entry : CDTMgr::SpliteStrToString(_BuffCfg->sAttributes, '|')) {
    if (entry.find(':') != entry.npos) ApplyDynamicAttr(entry);
  }
}

// A change that follows the buff's level: "(Attack + 10):*:BuffLv" adds 10 for each level. Only the difference to the
// change in force is applied.
void CBuffEffect::ApplyDynamicAttr(const std::string& entry) {
  const auto parts = Split(entry, ':');
  if (parts.size() < 3) {
    Diagnostic::Error("[BuffAloneBase] RefreshDynamicAttrs attrList.Length < 3");
    return;
  }
  GoodData good = CDT_Goods_Goods::GetGoodData(WithoutBrackets(parts[0]));
  good.value = MathUtils::CalcValueByStrOp(good.value, parts[2] == "BuffLv" ? _Level : 1, parts[1]).Floor();
  auto inForce = std::ranges::find(mDynamicAttrs, good.goodType, &GoodData::goodType);
  if (inForce == mDynamicAttrs.end()) {
    mDynamicAttrs.push_back(good);
  } else {
    good.value -= inForce->value;  // now the difference
    inForce->value += good.value;
  }
  if (good.value != 0) _EntSelf->DataEntity->ExcuteAttributes(good);
}

// --- lightning

// Strikes the owner, and by chance also all of his team around him. Then the owner is hurt twice. The row says
// "SelfFixedDamage - 10|OtherFixedDamage - 7|Range + 3", or shares of the source's attack: "SelfAttack% - 20".
void CBuffEffect::BeginLightning() {
  FP range, toOwner, toOthers;  // m, and two changes of HP
  for (const std::string& entry : EffectEntries(_BuffCfg->sFirstEffects)) {
    if (entry.find(':') != entry.npos) {
      toOthers = ReadEffect(entry, Timing::Once).m_Num;
      continue;
    }
    const GoodData good = CDT_Goods_Goods::GetGoodData(entry);
    if (good.goodType == "SelfFixedDamage") toOwner = good.value;
    if (good.goodType == "OtherFixedDamage") toOthers = good.value;
    if (good.goodType == "Range") range += good.value;
    if (!Source()) continue;
    const FP shareOfAttack = FP(good.value) / 10000 * Source()->DataEntity->GetAttackBase();
    if (good.goodType == "SelfAttack%") toOwner = shareOfAttack;
    if (good.goodType == "OtherAttack%") toOthers = shareOfAttack;
  }

  const std::string_view element = _BuffCfg->sAttribute;
  const FP factor = _ArgCfgs.empty() ? FP(1) : _ArgCfgs[0];
  const auto strengthened = [&](FP change) {
    if (!Source()) return change * factor;
    return AddElementBonus(*Source()->DataEntity->attribute, element, change * factor);
  };
  toOwner = strengthened(toOwner);
  toOthers = strengthened(toOthers);

  if (toOwner != 0) _EntSelf->DataEntity->ExcuteBuffs(Source(), BuffID, element, toOwner);
  if (!Source() || DrawPercent() >= Source()->DataEntity->attribute->ThunderEffectPercent.ValueLong() / 100) return;
  for (const auto& struck : WorldMgr::Get()->GetRoundFriends(*_EntSelf, range)) {
    struck->DataEntity->ExcuteBuffs(Source(), BuffID, element, toOthers);
  }
}

// --- effects

// The change of HP, negative for damage. Unknown kinds change nothing.
FP CBuffEffect::GetHPChange(const CBuffEffDat& dat) const {
  const std::string_view kind = dat.m_HurtTp;
  const FP amount = dat.m_Num;
  if (kind == "HP" || kind == "HPRecover" || kind == "FixedDamage") return amount;
  const CEntityData& own = *_EntSelf->DataEntity;
  if (kind == "TargetHPMax%" || kind == "HPRecover%") return FP(own.MaxHP) * amount;
  if (kind == "TargetHP%") return FP(own.CurrentHP) * amount;
  if (kind == "HPRecoverBase%") return FP(own.GetHpMaxValue()) * amount;
  if (!Source()) return kind == "AttackBase%" ? attackWithoutSource * amount : FP(0);
  const CEntityData& source = *Source()->DataEntity;
  if (kind == "Attack%") {
    const auto weapon = Source()->Weapon ? Source()->Weapon->DataMgr().WeapCfg : nullptr;  // null for heroes
    const FP attack = FP(source.GetAttackBase(weapon ? weapon->iAttack : 0)) * amount;
    return attack != 0 ? attack : FP(source.GetBodyHit()) * amount;
  }
  if (kind == "AttackBase%") return FP(source.GetAttackBase()) * amount;
  if (kind == "BodyHit%") return FP(source.GetBodyHit()) * amount;
  if (kind == "SourceHPMax%") return FP(source.MaxHP) * amount;
  if (kind == "SourceHP%") return FP(source.CurrentHP) * amount;
  return 0;
}

void CBuffEffect::ApplyBuff(const CBuffEffDat& dat) {
  if (dat.m_HurtTp.empty()) return;
  FP change = OnValue(GetHPChange(dat));
  if (Source()) change = AddElementBonus(*Source()->DataEntity->attribute, _BuffCfg->sAttribute, change);
  if (Abs(change) < 1) return;
  if (_ArgCfgs.size() > 1) change -= _ArgCfgs[1];  // additional damage
  _EntSelf->DataEntity->ExcuteBuffs(Source(), BuffID, _BuffCfg->sAttribute, change);
}

void CBuffEffect::BeginEffs() {
  for (const std::string& entry : EffectEntries(_BuffCfg->sEffects))
    _Effs.push_back(ReadEffect(entry, Timing::Repeated));
}

void CBuffEffect::RenewEffs(Intervals intervals) {
  const auto old = std::exchange(_Effs, {});
  BeginEffs();
  for (std::size_t i = 0; i < std::min(old.size(), _Effs.size()); ++i) {
    _Effs[i].m_HitCnt = old[i].m_HitCnt;
    if (intervals == Intervals::GoOn) _Effs[i].m_NowTime = old[i].m_NowTime;
  }
}

void CBuffEffect::OnTick() {
  const FP now = Now();
  if (now < _TmStart || _isFinish || disposed) return;
  if (mNextIceRemoveTime > 0 && now >= mNextIceRemoveTime) {
    mNextIceRemoveTime = -1;
    EndStun();
  }
  OnCheckDizzy();
  // First count all effects that are due, then apply them: a hit may lower the buff's level, which replaces _Effs, or
  // end the buff.
  std::vector<CBuffEffDat> due;
  for (CBuffEffDat& effect : _Effs) {
    const bool comesOnce = effect.m_RefreshTime == 0;
    const bool isDue = comesOnce ? effect.m_HitCnt == 0 : now - effect.m_NowTime >= effect.m_RefreshTime;
    if (!isDue) continue;
    effect.m_NowTime += effect.m_RefreshTime;
    ++effect.m_HitCnt;
    due.push_back(effect);
  }
  for (const CBuffEffDat& effect : due) {
    if (!disposed) ApplyBuff(effect);
  }
  if (disposed || _isForever || now < _TmEnd) return;
  if (!_ExtraEff) _ExtraEff = ShowEffect(atItsEnd);
  _isFinish = true;
}

// --- levels

// At the highest level, the owner may also get another buff (NextBuffID). Then this one goes back to level 0.
void CBuffEffect::IncreaseLevel() {
  if (_BuffCfg->iOverType != BuffOverType::HasLevels) return;
  _Level += levels.mIncLev;
  const int extraLevels = Source() ? int(Source()->DataEntity->attribute->BuffLevExtraLimit.Value()) : 0;
  const int maxLevel = levels.mMaxLev + extraLevels;
  if (_Level >= maxLevel) {
    _Level = maxLevel;
    if (levels.NextBuffID > 0) {
      _Level = 0;
      _EntSelf->AddBuffInternal(levels.NextBuffID, _ArgCfgs);
      if (disposed) return;
    }
  }
  RefreshDynamicAttrs();
  RenewEffs(Intervals::GoOn);
  if (_BuffCfg->iShowOnHead == 1)
    X2MBridge::Post(LMEvent_OnBuffAdd{.View = _EntSelf->EntView, .buffID = BuffID, .Level = _Level});
}

// At level 0 the buff ends, except for those of the type CannotRemove.
void CBuffEffect::DecreaseLevel() {
  const Ref<CBuffEffect> keep(this);
  _Level -= levels.mDecLev;
  RefreshDynamicAttrs();
  if (_BuffCfg->iOverType == BuffOverType::HasLevels && _Level <= 0 &&
      _BuffCfg->iBuffNewType != int(BuffNewType::CannotRemove)) {
    _EntSelf->ExeCmd(GameBattleActType::EBattle_Action_Remove_Buff,
                     GameBattleTransle::BuffStruct{Ref<Entity>(_EntSelf), BuffID, {}});
  } else {
    RenewEffs(Intervals::BeginAgain);
  }
}

// --- the end

void CBuffEffect::Dispose() {
  if (std::exchange(disposed, true)) return;
  for (auto* const changes : {&_AttDatList, &mDynamicAttrs})
    _EntSelf->DataEntity->ApplyOrRevert(std::exchange(*changes, {}), CEntityData::revert);
  EndStun();
  RemoveVisuals();
  OnDispose();
  if (_BuffCfg->iShowOnHead == 1)
    X2MBridge::Post(LMEvent_OnBuffRemove{.View = _EntSelf->EntView, .buffID = BuffID, .Level = _Level});
}

void CBuffEffect::RemoveVisuals() {
  auto effects = std::exchange(_TmpEff, {});
  for (std::size_t i = effects.size(); i-- > 0;) effects[i]->DisposeAll();
  const auto last = std::exchange(_ExtraEff, nullptr);
  if (last && !last->AutoDeleteLogic) last->DisposeAll();
}

Ref<EffectEntity> CBuffEffect::ShowEffect(std::size_t place) {
  const auto ids = CellNumbers(_BuffCfg->sFxId, '|');
  const int effect = place < ids.size() ? ids[place] : 0;
  if (effect == 0) return nullptr;
  if (_BuffCfg->iOverType == BuffOverType::Independent) {  // only the newest of several buffs is shown
    for (const auto& other : _EntSelf->GetBuffListByID(BuffID)) other->RemoveVisuals();
  }
  if (!CDTMgr::Instance().DT_Fx_Fx.GetItemByID(effect)) {
    Diagnostic::Error("CBuffEffect error CreateEffectByID: {0}", effect);
    return nullptr;
  }
  TSVector scale = TSVector::one;
  if (_EntSelf->Data_table) {
    const auto xyz = CellDecimals(_EntSelf->Data_table->sEffectScale, '|');
    if (xyz.size() == 3) scale = {xyz[0], xyz[1], xyz[2]};
  }
  return CSkillUtil::CreateEffect(effect, *_EntSelf, scale);
}
