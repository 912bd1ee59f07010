#include "battle/combat/buff.h"

#include <algorithm>
#include <optional>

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

constexpr int attackWithoutSource = 200;          // for "AttackBase%"
constexpr int frostBuffID = 1008;                 // doesn't stun at its start, but later, by its script
constexpr int achievementBuffs[] = {9507, 9426};  // count for an achievement if HP are missing

std::string_view WithoutBrackets(std::string_view text) {
  while (!text.empty() && (text.front() == '(' || text.front() == ' ')) text.remove_prefix(1);
  while (!text.empty() && (text.back() == ')' || text.back() == ' ')) text.remove_suffix(1);
  return text;
}

bool IsFormula(std::string_view entry) { return entry.find(':') != entry.npos; }

int DrawPercent() { return RandomMgr::Get().Range(0, 100); }

}  // namespace

FP CBuffEffect::Now() const { return TimerSystem::Get()->AliveTime(); }
bool CBuffEffect::HasLevels() const { return row->iOverType == BuffOverType::HasLevels; }

// --- the start

void CBuffEffect::Initialize(Entity& target, Entity* source, std::vector<FP> numbers, Row<TBuff_alone> buffRow) {
  row = buffRow;
  BuffID = row->iBuffID;
  owner = &target;
  giver = Ref<Entity>(source);
  args = std::move(numbers);
  isFromWeapon = owner->DataEntity->keepsShares;
  const bool isFromOwnHero = source ? source->IsSelf : owner->IsSelf;
  if (std::ranges::count(achievementBuffs, BuffID) && isFromOwnHero && owner->HPValue() < owner->HPMaxValue()) {
    X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE::EN_ACHI_TYPE_BUFF_RECOVER, 1);
  }
  TimeReset();
  BeginBuff();
  OnBegin();
}

void CBuffEffect::BeginBuff() {
  const bool isStun = row->iBuffType == stunBuffType;
  const bool hasFailed = isStun && DrawPercent() >= row->iDizzyChance;
  if (hasFailed) return ApplyFirstEffects();  // the buff stays, but isn't shown, and changes no attribute

  const bool stunsNow = isStun && BuffID != frostBuffID;
  if (stunsNow) {
    owner->DataEntity->SetDizzyTime(Now());
    BeginStun();
  }
  const bool isImmune = stunsNow && owner->DataEntity->attribute->DizzyImmune.ValueCount() > 0;
  if (!isImmune) lastingVisual = Show(Lasting);
  ApplyFirstEffects();
  ApplyAttributes();
  ReadRepeatedEffects();

  const GameBattleElementEnum element = WorldMgr::GetElement(row->sAttribute);
  if (element == GameBattleElementEnum::eFire || element == GameBattleElementEnum::eIce)  // the body burns or freezes
    X2MBridge::Post(LMEvent_BodyAddElem{.view = owner->EntView, .elemType = element});
}

void CBuffEffect::ApplyFirstEffects() {
  if (row->sAttribute == "Att_Thunder") return BeginLightning();
  for (const std::string& entry : EffectEntries(row->sFirstEffects)) ApplyEffect(ReadEffect(entry, Timing::Once));
}

// Strikes the owner. By chance, the lightning then leaps to the whole team around the owner, and also strikes the owner
// once more. The row says "SelfFixedDamage - 10|OtherFixedDamage - 7|Range + 3", or shares of the source's attack:
// "SelfAttack% - 20".
void CBuffEffect::BeginLightning() {
  FP toOwner, toTeam;  // changes of HP
  FP range;            // m
  for (const std::string& entry : EffectEntries(row->sFirstEffects)) {
    if (IsFormula(entry)) {  // always for the team
      toTeam = ReadEffect(entry, Timing::Once).amount;
      continue;
    }
    const GoodData good = CDT_Goods_Goods::GetGoodData(entry);
    if (good.goodType == "SelfFixedDamage") toOwner = good.value;
    if (good.goodType == "OtherFixedDamage") toTeam = good.value;
    if (good.goodType == "Range") range += good.value;
    if (!Source()) continue;
    const FP shareOfAttack = Quotient(Int128(good.value) * Source()->DataEntity->GetAttackBase(), 10000);
    if (good.goodType == "SelfAttack%") toOwner = shareOfAttack;
    if (good.goodType == "OtherAttack%") toTeam = shareOfAttack;
  }

  const std::string_view element = row->sAttribute;
  const auto strengthen = [&](FP& hpChange) {
    const FP factor = Arg(0, 1);
    hpChange *= factor;
    if (Source()) hpChange = AddElementBonus(*Source()->DataEntity->attribute, element, hpChange);
  };
  strengthen(toOwner);
  strengthen(toTeam);

  if (toOwner != 0) owner->DataEntity->ExcuteBuffs(Source(), BuffID, element, toOwner);
  // ThunderEffectPercent is in ten-thousandths.
  const bool leaps =
      Source() && DrawPercent() < Source()->DataEntity->attribute->ThunderEffectPercent.ValueLong() / 100;
  if (!leaps) return;
  for (const auto& struck : WorldMgr::Get()->GetRoundFriends(*owner, range)) {  // and the owner, unless it is hidden
    struck->DataEntity->ExcuteBuffs(Source(), BuffID, element, toTeam);
  }
}

void CBuffEffect::ApplyAttributes() {
  for (const std::string& entry : CDTMgr::SpliteStrToString(row->sAttributes, '|')) {
    if (IsFormula(entry)) {
      ApplyLevelAttribute(entry);
      continue;
    }
    attributeChanges.push_back(CDT_Goods_Goods::GetGoodData(entry));
    ChangeAttributes({attributeChanges.back()}, CEntityData::apply);
  }
}

// All changes by this buff go through here, so that its end gives back no HP that the owner lacked before.
void CBuffEffect::ChangeAttributes(const std::vector<GoodData>& changes, int symbol) {
  CEntityData& own = *owner->DataEntity;
  HiddenLosses* const outer = std::exchange(own.hiddenByBuff, &hiddenLosses);
  own.ApplyOrRevert(changes, symbol);
  own.hiddenByBuff = outer;
}

// --- effects on the HP

// "HP - 50|Attack% - 20". A modifier replaces the effects, but gives none to a buff that has none.
std::vector<std::string> CBuffEffect::EffectEntries(std::string_view cell) const {
  if (!cell.empty() && modifier && !modifier->mFormuStr.empty())
    return CDTMgr::SpliteStrToString(modifier->mFormuStr, '#');
  return CDTMgr::SpliteStrToString(cell, '|');
}

// "HP - 50". A repeated effect has its interval in ms before the number: "HP - 1000/50".
HpEffect CBuffEffect::ReadEffect(std::string_view entry, Timing timing) {
  if (IsFormula(entry)) return ReadFormula(entry);
  HpEffect effect{.intervalStart = Now()};
  const auto words = Split(entry, ' ');
  if (words.size() < 3) return effect;
  const std::string_view kind = words[0], sign = words[1];
  const auto numbers = Split(words[2], '/');
  const bool hasInterval = timing == Timing::Repeated && numbers.size() > 1;
  effect.kind = kind;
  effect.amount = ParseFP(numbers[hasInterval ? 1 : 0]) * CDT_Goods_Goods::GetSymbol(sign);
  if (hasInterval) {
    const int interval = ParseInt(numbers[0]).value_or(-1);
    if (interval < 0) Diagnostic::Error("[CBuffEffect] an interval is no number: {0}", entry);  // then only once
    effect.interval = FP(std::max(interval, 0)) / 1000;
  }
  return effect;
}

// "(100 * 2 + Lv):500" takes 100 × (2 + 1) HP every 500 ms. Another effect may stand behind the formula, and its value
// is added: "(100 * 2 + Lv)!(HP - 50):500".
HpEffect CBuffEffect::ReadFormula(std::string_view entry) {
  HpEffect effect{.intervalStart = Now()};
  const auto parts = Split(entry, ':');     // "(100 * 2 + Lv)!(HP - 50)", "500"
  const auto terms = Split(parts[0], '!');  // "(100 * 2 + Lv)", "(HP - 50)"
  const auto words = Split(WithoutBrackets(terms[0]), ' ');
  if (words.size() < 4) {
    Diagnostic::Error("[CBuffEffect] a formula has too few parts: {0}", entry);
    return effect;
  }
  // "Lv" and all other words count as 1. The numbers in the tables are made for this.
  constexpr FP lastWord = 1;
  const FP sum = MathUtils::CalcValueByStrOp(ParseFP(words[2]), lastWord, words[3]);
  effect.kind = "HP";
  effect.amount = -MathUtils::CalcValueByStrOp(ParseFP(words[0]), sum, words[1]);
  if (terms.size() > 1) {
    const HpEffect extra = ReadEffect(WithoutBrackets(terms[1]), Timing::Once);
    effect.amount += extra.kind.empty() ? FP(1) : GetHPChange(extra);  // 1: the text isn't an effect
  }
  if (parts.size() > 1) effect.interval = FP(ParseInt(parts[1]).value_or(0)) / 1000;
  return effect;
}

void CBuffEffect::ReadRepeatedEffects() {
  for (const std::string& entry : EffectEntries(row->sEffects))
    repeatedEffects.push_back(ReadEffect(entry, Timing::Repeated));
}

// Returns the effects that come in this frame, and begins their next intervals.
std::vector<HpEffect> CBuffEffect::TakeDueEffects() {
  std::vector<HpEffect> due;
  for (HpEffect& effect : repeatedEffects) {
    const bool comesOnce = effect.interval == 0;
    const bool isDue = comesOnce ? effect.count == 0 : Now() - effect.intervalStart >= effect.interval;
    if (!isDue) continue;
    effect.intervalStart += effect.interval;
    ++effect.count;
    due.push_back(effect);
  }
  return due;
}

void CBuffEffect::ApplyEffect(const HpEffect& effect) {
  if (effect.kind.empty()) return;
  FP hpChange = ScaleHpChange(GetHPChange(effect));
  if (Source()) hpChange = AddElementBonus(*Source()->DataEntity->attribute, row->sAttribute, hpChange);
  if (Abs(hpChange) < 1) return;
  const FP additionalDamage = Arg(1, 0);
  owner->DataEntity->ExcuteBuffs(Source(), BuffID, row->sAttribute, hpChange - additionalDamage);
}

// The change of HP, negative for damage. Unknown kinds change nothing.
FP CBuffEffect::GetHPChange(const HpEffect& effect) const {
  const std::string_view kind = effect.kind;
  if (kind == "HP" || kind == "HPRecover" || kind == "FixedDamage") return effect.amount;
  // Multiplies before it divides, so that 20 % of 10 are 2. A little less would do only 1 damage.
  const auto share = [&](int64_t whole) { return FP(whole) * effect.amount / 100; };

  // --- shares of what the owner has
  const CEntityData& own = *owner->DataEntity;
  if (kind == "TargetHPMax%" || kind == "HPRecover%") return share(own.MaxHP);
  if (kind == "TargetHP%") return share(own.CurrentHP);
  if (kind == "HPRecoverBase%") return share(own.MaxHP);

  // --- shares of what the source has
  if (!Source()) return kind == "AttackBase%" ? share(attackWithoutSource) : FP(0);
  const CEntityData& source = *Source()->DataEntity;
  if (kind == "Attack%") {
    const auto weapon = Source()->Weapon ? Source()->Weapon->DataMgr().WeapCfg : nullptr;  // null for heroes
    const FP attack = share(source.GetAttackBase(weapon ? weapon->iAttack : 0));
    return attack != 0 ? attack : share(source.GetBodyHit());  // or of its damage by touch
  }
  if (kind == "AttackBase%") return share(source.GetAttackBase());
  if (kind == "BodyHit%") return share(source.GetBodyHit());
  if (kind == "SourceHPMax%") return share(source.MaxHP);
  if (kind == "SourceHP%") return share(source.CurrentHP);
  return 0;
}

// --- each frame

void CBuffEffect::OnTick() {
  const FP now = Now();
  if (isFinished || isDisposed) return;
  if (now < startTime) {  // the row has a delay. The first intervals begin at its end
    for (HpEffect& effect : repeatedEffects) effect.intervalStart = startTime;
    return;
  }
  if (stunEndTime > 0 && now >= stunEndTime) {
    stunEndTime = -1;
    EndStun();
  }
  OnFrame();
  // The due effects are copies: a hit may lower the buff's level, which replaces repeatedEffects, or end the buff.
  for (const HpEffect& effect : TakeDueEffects()) {
    if (!isDisposed) ApplyEffect(effect);
  }
  const bool lastsForever = row->iTime == 0;
  if (isDisposed || lastsForever || now < endTime) return;
  finalVisual = Show(Final);
  isFinished = true;
}

// --- levels

// At the highest level, the owner may also get another buff (NextBuffID). Then this one goes back to level 0.
void CBuffEffect::IncreaseLevel() {
  level += levels.mIncLev;
  const int extraLevels = Source() ? int(Source()->DataEntity->attribute->BuffLevExtraLimit.Value()) : 0;
  const int maxLevel = levels.mMaxLev + extraLevels;
  if (level >= maxLevel) {
    level = maxLevel;
    if (levels.NextBuffID > 0) {
      level = 0;
      owner->AddBuffInternal(levels.NextBuffID, args);
      if (isDisposed) return;  // the next buff has ended this one
    }
  }
  ApplyLevelAttributes();
  RenewEffects(Intervals::GoOn);
  if (row->iShowOnHead == 1)
    X2MBridge::Post(LMEvent_OnBuffAdd{.View = owner->EntView, .buffID = BuffID, .Level = level});
}

// At level 0 the buff ends, except for those of the type CannotRemove.
void CBuffEffect::DecreaseLevel() {
  const Ref<CBuffEffect> keep(this);  // the changes below may end this buff
  level = std::max(level - levels.mDecLev, 0);
  ApplyLevelAttributes();
  if (level == 0 && row->iBuffNewType != int(BuffNewType::CannotRemove)) {
    owner->ExeCmd(GameBattleActType::EBattle_Action_Remove_Buff,
                  GameBattleTransle::BuffStruct{Ref<Entity>(owner), BuffID, {}});
  } else {
    RenewEffects(Intervals::BeginAgain);
  }
}

void CBuffEffect::ApplyLevelAttributes() {
  for (const std::string& entry : CDTMgr::SpliteStrToString(row->sAttributes, '|')) {
    if (IsFormula(entry)) ApplyLevelAttribute(entry);
  }
}

// A change that follows the buff's level: "(Attack + 10):*:BuffLv" adds 10 for each level. Only the difference to the
// change in force is applied.
void CBuffEffect::ApplyLevelAttribute(const std::string& entry) {
  const auto parts = Split(entry, ':');  // "(Attack + 10)", "*", "BuffLv"
  if (parts.size() < 3) {
    Diagnostic::Error("[BuffAloneBase] RefreshDynamicAttrs attrList.Length < 3");
    return;
  }
  GoodData change = CDT_Goods_Goods::GetGoodData(WithoutBrackets(parts[0]));
  const int factor = parts[2] == "BuffLv" ? level : 1;
  change.value = MathUtils::CalcValueByStrOp(change.value, factor, parts[1]).Floor();
  auto inForce = std::ranges::find(levelChanges, change.goodType, &GoodData::goodType);
  if (inForce == levelChanges.end()) {
    levelChanges.push_back(change);
  } else {
    change.value -= inForce->value;  // now the difference
    inForce->value += change.value;
  }
  if (change.value != 0) ChangeAttributes({change}, CEntityData::apply);
}

// Reads the repeated effects again, because the values of formulas may have changed. An effect that comes only once
// doesn't come again. A stun that has failed gets its repeated effects here, if it has levels. So a buff can always
// hurt, and only sometimes stun.
void CBuffEffect::RenewEffects(Intervals intervals) {
  const auto old = std::exchange(repeatedEffects, {});
  ReadRepeatedEffects();
  for (std::size_t i = 0; i < std::min(old.size(), repeatedEffects.size()); ++i) {
    repeatedEffects[i].count = old[i].count;
    if (intervals == Intervals::GoOn) repeatedEffects[i].intervalStart = old[i].intervalStart;
  }
}

// --- the end

void CBuffEffect::Dispose() {
  if (std::exchange(isDisposed, true)) return;
  // If a weapon has raised the owner's maximum HP by this buff, he has only kept his share of them. So he also keeps
  // his share when the buff ends, even if the weapon is still in his hand. Otherwise each change to it would heal him.
  std::optional<KeepShares> ofMaxHpAndEnergy;
  if (isFromWeapon) ofMaxHpAndEnergy.emplace(*owner->DataEntity);
  for (auto* const changes : {&attributeChanges, &levelChanges})
    ChangeAttributes(std::exchange(*changes, {}), CEntityData::revert);
  EndStun();
  RemoveVisuals();
  OnDispose();
  if (row->iShowOnHead == 1)
    X2MBridge::Post(LMEvent_OnBuffRemove{.View = owner->EntView, .buffID = BuffID, .Level = level});
}

// --- what the player sees

void CBuffEffect::RemoveVisuals() {
  if (const auto shown = std::exchange(lastingVisual, nullptr)) shown->DisposeAll();
  const auto last = std::exchange(finalVisual, nullptr);
  if (last && !last->AutoDeleteLogic) last->DisposeAll();  // the others end by themselves when they have played
}

Ref<EffectEntity> CBuffEffect::Show(Visual visual) {
  const auto ids = CellNumbers(row->sFxId, '|');
  const int effect = visual < ids.size() ? ids[visual] : 0;
  if (effect == 0) return nullptr;
  if (row->iOverType == BuffOverType::Independent) {  // only the newest of several buffs is shown
    for (const auto& other : owner->GetBuffListByID(BuffID)) other->RemoveVisuals();
  }
  if (!CDTMgr::Instance().DT_Fx_Fx.GetItemByID(effect)) {
    Diagnostic::Error("CBuffEffect error CreateEffectByID: {0}", effect);
    return nullptr;
  }
  TSVector scale = TSVector::one;
  if (owner->Data_table) {
    const auto xyz = CellDecimals(owner->Data_table->sEffectScale, '|');
    if (xyz.size() == 3) scale = {xyz[0], xyz[1], xyz[2]};
  }
  return CSkillUtil::CreateEffect(effect, *owner, scale);
}
