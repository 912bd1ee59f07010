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
  const bool ownHero = source ? source->IsSelf : owner.IsSelf;
  if (std::ranges::count(achievementBuffs, BuffID) && ownHero && owner.HPValue() < owner.HPMaxValue()) {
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
    // Without luck, only the first effects come: the stun isn't shown, no attribute changes, and nothing is repeated.
    if (DrawPercent() >= _BuffCfg->iDizzyChance) return ApplyFirstEffects();
    if (BuffID == frostBuffID) {
      mNextIceRemoveTime = Now() + 1;
    } else {
      _EntSelf->DataEntity->SetDizzyTime(Now());
      BeginStun();
      isShown = _EntSelf->DataEntity->attribute->DizzyImmune.ValueCount() <= 0;
    }
  }
  if (isShown) {
    if (auto effect = ShowEffect(0)) _TmpEff.push_back(std::move(effect));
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

// Reads "HP - 50", "HP - 1000/50" with an interval in ms, or a formula with its interval: "(100 * 2 + Lv):500" takes
// 100 × (2 + 1) HP, because the last word always counts as 1. A formula may have another effect behind it, whose value
// is added: "(100 * 2 + Lv)!(HP - 50):500".
CBuffEffDat CBuffEffect::ReadEffect(std::string_view entry, bool repeats) {
  CBuffEffDat dat;
  dat.m_NowTime = Now();
  if (entry.find(':') != entry.npos) {
    const auto parts = Split(entry, ':');
    const auto formula = Split(parts[0], '!');
    const auto words = Split(WithoutBrackets(formula[0]), ' ');
    if (words.size() < 4) {
      Diagnostic::Error("[CBuffEffect] a formula has too few parts: {0}", entry);
      return dat;
    }
    dat.m_HurtTp = "HP";
    dat.m_Num = -MathUtils::CalcValueByStrOp(ParseFP(words[0]),
                                             MathUtils::CalcValueByStrOp(ParseFP(words[2]), 1, words[3]), words[1]);
    if (formula.size() > 1) {
      const CBuffEffDat extra = ReadEffect(WithoutBrackets(formula[1]), false);
      dat.m_Num += extra.m_HurtTp.empty() ? FP(1) : GetHPChange(extra);
    }
    if (parts.size() > 1) dat.m_RefreshTime = FP(ParseInt(parts[1]).value_or(0)) / 1000;
    return dat;
  }
  const auto words = Split(entry, ' ');
  if (words.size() < 3) return dat;
  const auto amount = Split(words[2], '/');
  dat.m_HurtTp = words[0];
  dat.m_Num = ParseFP(repeats && amount.size() > 1 ? amount[1] : amount[0]) * CDT_Goods_Goods::GetSymbol(words[1]);
  if (IsPercentage(words[0])) dat.m_Num /= 100;
  if (repeats && amount.size() > 1) {
    const int interval = ParseInt(amount[0]).value_or(-1);
    if (interval < 0) Diagnostic::Error("[CBuffEffect] an interval is no number: {0}", entry);  // then only once
    dat.m_RefreshTime = FP(std::max(interval, 0)) / 1000;
  }
  return dat;
}

void CBuffEffect::ApplyFirstEffects() {
  if (_BuffCfg->sAttribute == "Att_Thunder") return BeginLightning();
  for (const std::string& entry : EffectEntries(_BuffCfg->sFirstEffects)) ApplyBuff(ReadEffect(entry, false));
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
  auto held = std::ranges::find(mDynamicAttrs, good.goodType, &GoodData::goodType);
  if (held == mDynamicAttrs.end()) {
    mDynamicAttrs.push_back(good);
  } else {
    good.value -= held->value;
    held->value += good.value;
  }
  if (good.value != 0) _EntSelf->DataEntity->ExcuteAttributes(good);
}

// --- lightning

// Strikes the owner, and by chance also all of his team around him. Then the owner is hurt twice. The row says
// "SelfFixedDamage - 10|OtherFixedDamage - 7|Range + 3", or shares of the source's attack: "SelfAttack% - 20".
void CBuffEffect::BeginLightning() {
  FP range, self, others;
  for (const std::string& entry : EffectEntries(_BuffCfg->sFirstEffects)) {
    if (entry.find(':') != entry.npos) {
      others = ReadEffect(entry, false).m_Num;
      continue;
    }
    const GoodData good = CDT_Goods_Goods::GetGoodData(entry);
    if (good.goodType == "SelfFixedDamage") self = good.value;
    if (good.goodType == "OtherFixedDamage") others = good.value;
    if (good.goodType == "Range") range += good.value;
    if (!_EntTarg) continue;
    const FP attack = FP(good.value) / 10000 * _EntTarg->DataEntity->GetAttackBase();
    if (good.goodType == "SelfAttack%") self = attack;
    if (good.goodType == "OtherAttack%") others = attack;
  }
  const FP factor = _ArgCfgs.empty() ? FP(1) : _ArgCfgs[0];
  const auto strengthened = [&](FP v) {
    return _EntTarg ? AddElementBonus(*_EntTarg->DataEntity->attribute, _BuffCfg->sAttribute, v * factor) : v * factor;
  };
  self = strengthened(self);
  others = strengthened(others);
  const std::string_view name = _BuffCfg->sAttribute;
  if (self != 0) _EntSelf->DataEntity->ExcuteBuffs(_EntTarg.Get(), BuffID, name, self);
  if (!_EntTarg || DrawPercent() >= _EntTarg->DataEntity->attribute->ThunderEffectPercent.ValueLong() / 100) return;
  for (const auto& entity : WorldMgr::Get()->GetRoundFriends(*_EntSelf, range)) {
    entity->DataEntity->ExcuteBuffs(_EntTarg.Get(), BuffID, name, others);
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
  if (!_EntTarg) return kind == "AttackBase%" ? attackWithoutSource * amount : FP(0);
  const CEntityData& source = *_EntTarg->DataEntity;
  if (kind == "Attack%") {
    const auto weapon = _EntTarg->Weapon ? _EntTarg->Weapon->DataMgr().WeapCfg : nullptr;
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
  FP v = OnValue(GetHPChange(dat));
  if (_EntTarg) v = AddElementBonus(*_EntTarg->DataEntity->attribute, _BuffCfg->sAttribute, v);
  if (Abs(v) < 1) return;
  if (_ArgCfgs.size() > 1) v -= _ArgCfgs[1];
  _EntSelf->DataEntity->ExcuteBuffs(_EntTarg.Get(), BuffID, _BuffCfg->sAttribute, v);
}

void CBuffEffect::BeginEffs() {
  for (const std::string& entry : EffectEntries(_BuffCfg->sEffects)) _Effs.push_back(ReadEffect(entry, true));
}

void CBuffEffect::RenewEffs(bool keepTime) {
  const auto old = std::exchange(_Effs, {});
  BeginEffs();
  for (std::size_t i = 0; i < std::min(old.size(), _Effs.size()); ++i) {
    _Effs[i].m_HitCnt = old[i].m_HitCnt;
    if (keepTime) _Effs[i].m_NowTime = old[i].m_NowTime;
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
    const bool once = effect.m_RefreshTime == 0;
    if (once ? effect.m_HitCnt > 0 : now - effect.m_NowTime < effect.m_RefreshTime) continue;
    effect.m_NowTime += effect.m_RefreshTime;
    ++effect.m_HitCnt;
    due.push_back(effect);
  }
  for (const CBuffEffDat& effect : due) {
    if (!disposed) ApplyBuff(effect);
  }
  if (disposed || _isForever || now < _TmEnd) return;
  if (!_ExtraEff) _ExtraEff = ShowEffect(1);
  _isFinish = true;
}

// --- levels

// At the highest level, the owner may also get another buff (NextBuffID). Then this one goes back to level 0.
void CBuffEffect::IncreaseLevel() {
  if (_BuffCfg->iOverType != BuffOverType::HasLevels) return;
  _Level += levels.mIncLev;
  const int limit = levels.mMaxLev + (_EntTarg ? int(_EntTarg->DataEntity->attribute->BuffLevExtraLimit.Value()) : 0);
  if (_Level >= limit) {
    _Level = limit;
    if (levels.NextBuffID > 0) {
      _Level = 0;
      _EntSelf->AddBuffInternal(levels.NextBuffID, _ArgCfgs);
      if (disposed) return;
    }
  }
  RefreshDynamicAttrs();
  RenewEffs(true);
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
    RenewEffs(false);
  }
}

// --- the end

void CBuffEffect::Dispose() {
  if (std::exchange(disposed, true)) return;
  for (auto* const list : {&_AttDatList, &mDynamicAttrs})
    _EntSelf->DataEntity->ApplyOrRevert(std::exchange(*list, {}), -1);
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

// sFxId has two effects: index 0 is shown while the buff lasts, and index 1 at its end. null: nothing to show.
Ref<EffectEntity> CBuffEffect::ShowEffect(std::size_t index) {
  const auto ids = CellNumbers(_BuffCfg->sFxId, '|');
  if (index >= ids.size() || ids[index] == 0) return nullptr;
  if (_BuffCfg->iOverType == BuffOverType::Independent) {  // only the newest of several buffs is shown
    for (const auto& other : _EntSelf->GetBuffListByID(BuffID)) other->RemoveVisuals();
  }
  if (!CDTMgr::Instance().DT_Fx_Fx.GetItemByID(ids[index])) {
    Diagnostic::Error("CBuffEffect error CreateEffectByID: {0}", ids[index]);
    return nullptr;
  }
  TSVector scale = TSVector::one;
  if (_EntSelf->Data_table) {
    const auto v = CellDecimals(_EntSelf->Data_table->sEffectScale, '|');
    if (v.size() == 3) scale = {v[0], v[1], v[2]};
  }
  return CSkillUtil::CreateEffect(ids[index], *_EntSelf, scale);
}
