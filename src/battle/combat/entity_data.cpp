#include "battle/combat/entity_data.h"

#include <algorithm>

#include "battle/combat/buff_records.h"
#include "battle/combat/cells.h"
#include "battle/combat/exp_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/level/room_instance.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_run.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/constants.h"
#include "config/tables/effects.h"
#include "config/tables/goods.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"
#include "shell/events/hud.h"
#include "shell/post.h"

namespace {

bool IsHero(const Entity* entity) { return entity->TypeEntity == ETypeEntity::Hero; }

Ref<PlayerView> ViewOf(Entity* entity) {
  auto* const player = dynamic_cast<Player*>(entity);
  return player ? player->mPlayerView : nullptr;
}

// So many ten-thousandths of it.
FP Share(int64_t part, int64_t whole) { return Quotient(Int128(part) * whole, 10000); }

std::vector<FP> Numbers(std::string_view text) { return CellDecimals(text, ';'); }

}  // namespace

// --- rules that passive spells switch on

void KillRateRecoverData::Init(const std::vector<std::string>& texts) {
  Enable = true;
  DataList.clear();
  for (const std::string& text : texts) {
    const auto v = Numbers(text);
    if (text.empty()) Diagnostic::Error("[KillRateRecoverDataOne] ctor argStr is empty");
    if (!text.empty() && v.size() < 3) Diagnostic::Error("[KillRateRecoverDataOne] ctor argArr.Length < 3");
    DataList.push_back(v.size() < 3 ? KillRateRecoverDataOne()
                                    : KillRateRecoverDataOne{v[0] / 100, v[1] / 100, v[2].Floor()});
  }
}

const KillRateRecoverDataOne* KillRateRecoverData::FilterDataOne(FP hpPercent) const {
  const KillRateRecoverDataOne* found = nullptr;
  for (const auto& one : DataList) {
    if (Enable && one.HpPer > hpPercent) found = &one;
  }
  return found;
}

void OverShieldData::Init(int onceNum, int maxNum, int fxID, int fxIDEnd) {
  const auto& effects = CDTMgr::Instance().DT_Fx_Fx;
  *this = {onceNum, maxNum, fxID, fxIDEnd, effects.GetItemByID(fxID), effects.GetItemByID(fxIDEnd)};
}

void IceElemExtraData::Init(const std::vector<std::string>& argArr) {
  if (argArr.size() < 4) return Diagnostic::Error("[IceElemExtraData] Init argArr.Length < 4");
  const auto number = [&](std::size_t i) { return ParseInt(argArr[i]).value_or(0); };
  *this = {.mInterval = number(0), .mDizzyTime = number(1), .mFormuStr = argArr[2], .mCD = number(3)};
}

void TargetAttrData::Init(const std::vector<std::string>& args) {
  if (args.size() < 2) return;
  std::vector<GoodData> goods;
  for (const std::string_view good : Split(args[1], ';')) goods.push_back(CDT_Goods_Goods::GetGoodData(good));
  *this = {ParseInt(args[0]).value_or(0), std::make_shared<const std::vector<GoodData>>(std::move(goods)), true};
}

// --- life

CEntityData::CEntityData()
    : mBuffFormuModifier(std::make_shared<BuffFormuModifier>()), exp_data(std::make_unique<ExpData>()) {}
CEntityData::~CEntityData() = default;

void CEntityData::Init(Entity& entity, int entityID) {
  EntityID = entityID;
  EntSelf = &entity;
  mTimerSys = TimerSystem::Get();
  InitAttribute();
  MaxHP = CurrentHP = GetHpMaxValue();
  CurrentShield = int(attribute->Shield.Value());
  MpMax = CurrentMP = GetMPValueMax();
  if (!IsHero(EntSelf)) return;
  attribute->OnAddCurrentShield = [this](int64_t value) { OnAddCurShield(value); };
  attribute->OnMpCostUpdate = [this](int64_t) {
    if (EntSelf->WeaponComp) EntSelf->WeaponComp->SendChangeCostMpView(EntSelf->WeaponComp->GetCurWeaponData().Get());
  };
}

void CEntityData::DeInit() { attribute->OnAddCurrentShield = attribute->OnMpCostUpdate = {}; }

void CEntityData::InitAttribute() {
  attribute = Make<CAttributeBase>(EntityID);
  if (IsHero(EntSelf)) {
    recoveShield = std::make_unique<RecoveShield>();
    const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(EntityID);
    const auto v = CellNumbers(row ? row->sShieldRecovery : "", '|');
    if (v.size() == 3) {
      recoveShield->cfg_OutTimeBattle = v[0];
      recoveShield->cfg_RecoveSpace = v[1];
      recoveShield->cfg_RecoveValue = v[2];
    } else {
      Diagnostic::Error("InitAttribute error in sShieldRecovery");
    }
  } else {
    AddAttrOnTeamModle();
  }
  attribute->OnHPUpdate = [this](int64_t before) { OnHPUpdate(before); };
  attribute->OnMPMaxUpdate = [this](int64_t before) { OnMPMaxUpdate(before); };
}

// The more heroes, the stronger everybody else.
void CEntityData::AddAttrOnTeamModle() {
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(EntityID);
  if (!row) return;
  const auto apply = [&](std::string_view list, const char* key) {
    for (const std::string& entry : CDTMgr::SpliteStrToString(list, '|')) {
      const auto v = CellNumbers(entry, ';');
      if (v.size() >= 2 && v[0] == BattleRun::Get().TeamCount()) {
        attribute->Excute(key, v[1]);
        return;
      }
    }
  };
  apply(row->sAttackTeamAdd, "Attack");
  apply(row->sHpTeamAdd, "HPMax%");
}

// --- hit points and mana

int64_t CEntityData::GetHpMaxValue() const {
  return (FP(attribute->HPValue.Value()) * (1 + attribute->HPValuePercent.Value())).Floor();
}
int64_t CEntityData::GetMPValueMax() const {
  return (FP(attribute->MPValueMax.Value()) * (1 + attribute->MPValueMaxPercent.Value())).Floor();
}
FP CEntityData::GetHPPercent() const { return MaxHP == 0 ? FP(1) : FP(CurrentHP) / FP(MaxHP); }

namespace {

// A raised maximum raises what there is, a lowered one cuts it.
void Follow(int64_t& current, int64_t& max, int64_t before, int64_t after) {
  max = after;
  current = after > before ? current + after - before : std::min(current, after);
}

}  // namespace

void CEntityData::OnHPUpdate(int64_t before) {
  Follow(CurrentHP, MaxHP, before, std::max<int64_t>(GetHpMaxValue(), 1));
  EntSelf->DispatchEvent(EntityEvent::MaxHpChange, 0, {before, MaxHP, CurrentHP});
}
void CEntityData::OnMPMaxUpdate(int64_t before) {
  Follow(CurrentMP, MpMax, before, std::max<int64_t>(GetMPValueMax(), 1));
  EntSelf->DispatchEvent(EntityEvent::MaxMPChange, 0, {before, MpMax, CurrentMP});
}

void CEntityData::SendMPView(int64_t change) {
  if (IsHero(EntSelf)) X2MBridge::Send_LMEvent_MPValueChange(ViewOf(EntSelf), int(CurrentMP), int(MpMax), int(change));
}
void CEntityData::ChangeMPValue(int64_t cost) {
  CurrentMP = std::min(std::max<int64_t>(CurrentMP - cost, 0), MpMax);
  SendMPView(-cost);
}
void CEntityData::Attribute_MP(int64_t value) {
  CurrentMP = std::min(CurrentMP + value, MpMax);
  SendMPView(value);
}

void CEntityData::SendChangeHPView() {
  if (!IsHero(EntSelf)) return;
  X2MBridge::Post(LMEvent_HpValueChange{.View = ViewOf(EntSelf), .HpValue = int(CurrentHP), .HpValueMax = int(MaxHP)});
}

// --- changes by key

bool CEntityData::ExcuteAttributes(std::string_view name, int64_t value, bool isUseMedicine) {
  const bool known = attribute->Excute(name, value);
  if (name == "AttackSpeed%" && EntSelf->AnimComp->AniFSMMachine)
    EntSelf->AnimComp->AniFSMMachine->ChangeAttackSpeedAdd(FP(value) / 10000);
  return known || ModifyAttrByStr(name, value, isUseMedicine);
}
bool CEntityData::ExcuteAttributes(const GoodData& good) { return ExcuteAttributes(good.goodType, good.value); }
bool CEntityData::ExcuteAttributes(std::string_view text) {
  return ExcuteAttributes(CDT_Goods_Goods::GetGoodData(text));
}

void CEntityData::Hold(const std::vector<GoodData>& changes, int symbol) {
  for (const GoodData& change : changes) {
    const std::string_view name = change.goodType;
    const bool once =
        name.starts_with("HPRecover") || name.starts_with("MPRecover") || name == "ShieldRecover" || name == "Exp";
    if (symbol > 0 || !once) ExcuteAttributes(name, change.value * symbol);
  }
}

bool CEntityData::ModifyAttrByStr(std::string_view name, int64_t value, bool isUseMedicine) {
  if (name == "HPRecover" || name == "HPRecover ") {
    Attribute_HP(value + (isUseMedicine ? attribute->ExtraRecoverHP.ValueCount() : 0));
  } else if (name == "HPRecover%") {
    Attribute_HPPercent(value);
  } else if (name == "HPRecoverBase%") {
    Attribute_HPBasePercent(value);
  } else if (name == "HPRecoverFixed") {
    WorldMgr::Get()->SendRecover(EntSelf, value);
  } else if (name == "HPRecoverFixed%") {
    WorldMgr::Get()->SendRecover(EntSelf, Share(value, attribute->GetHPBase()).Ceil());
  } else if (name == "MPRecover" || name == "MPRecover ") {
    Attribute_MP(value + (isUseMedicine ? attribute->ExtraRecoverMP.ValueCount() : 0));
  } else if (name == "MaxLevel") {
    MaxLevel += int(value);
  } else if (name == "Exp") {
    AddExp(FP(value) * (1 + attribute->ExpGet.Value()));
  } else if (name == "Invincible") {
    UpdateInvincible(value > 0);
  } else {
    if (!name.empty()) Diagnostic::Error("[CEntityData] nobody knows the attribute {0}", name);  // else it is reported
    return false;
  }
  return true;
}

FP CEntityData::GetHP2HPAddPercent() const { return attribute->HP2HPAddPercent.Value() * (1 - GetHPPercent()); }

void CEntityData::SendHeal(FP value) {
  int64_t heal = value.Floor();
  if (heal < 0) heal = std::max(heal, 1 - CurrentHP);  // it never kills
  WorldMgr::Get()->SendRecover(EntSelf, heal);
}
void CEntityData::Attribute_HP(int64_t value) {
  SendHeal(FP(value) +
           FP(attribute->HPAdd.Value()) * (1 + attribute->HPAddPercent.Value()) * (1 + GetHP2HPAddPercent()));
}
void CEntityData::Attribute_HPPercent(int64_t value) {
  SendHeal((Share(value, GetHpMaxValue()) + FP(attribute->HPAdd.Value())) * (1 + attribute->HPAddPercent.Value()) *
           (1 + GetHP2HPAddPercent()));
}
void CEntityData::Attribute_HPBasePercent(int64_t value) {
  SendHeal((Share(value, attribute->GetHPBase()) + FP(attribute->HPAdd.Value())) *
           (1 + attribute->HPAddPercent.Value()));
}

void CEntityData::ExcuteBuffs(Entity* source, int buffId, std::string_view name, FP value) {
  const FP hit = GetBuffValueInternal(name, value.Ceil());
  WorldMgr::Get()->SendHit_Buff(EntSelf, source, hit.Floor(), WorldMgr::GetElement(name), buffId);
}

// --- levels

void CEntityData::InitExp() {
  Exp = 0;
  explist.clear();
  for (const TExp_exp& row : CDTMgr::Instance().DT_Exp_Exp.GetAllItems()) explist[row.iID] = row.iExp;
  exp_data->Init(Level, Exp, explist);
}

void CEntityData::AddExp(FP value) {
  ExpAdd += value;
  const CMapMgr* const map = CMapMgr::Get();
  const CRoomInstance* const room = map ? map->GetCurRoomInstance() : nullptr;
  if (!room || room->RoomState() != ERoomState::eFight) CanLevelUp();  // else when the room is passed
}

void CEntityData::CanLevelUp() {
  if (Level == MaxLevel) return;
  exp_data->Play(std::exchange(ExpAdd, 0), *EntSelf);
  Level = exp_data->currentlevel;
  Exp = exp_data->currentvalue;
}

FP CEntityData::GetSpeed() const {
  return FP(attribute->MoveSpeed.Value()) * accelerateFactor * (1 + attribute->MoveSpeedPercent.Value()) / 100;
}

// --- elements of the arrows

void CEntityData::AddElement(GameBattleElementEnum e) { CountElement(e, 1); }
void CEntityData::RemoveElement(GameBattleElementEnum e) { CountElement(e, -1); }

void CEntityData::CountElement(GameBattleElementEnum e, int change) {
  mBuffAttrList[e] += change;
  // None of the single elements has a look of its own.
  const bool both =
      mBuffAttrList[GameBattleElementEnum::eFire] > 0 && mBuffAttrList[GameBattleElementEnum::eThunder] > 0;
  ArrowHeadType = both ? GameBattleElementEnum::eThunderFire : GameBattleElementEnum::eNone;
}
