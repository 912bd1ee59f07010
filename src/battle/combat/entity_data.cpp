/*
 * Sets up an entity's combat state, reads the texts of rules that passive spells switch on, and
 * applies changes given by key. Init creates the attributes, takes the starting HP, energy and
 * shield from them, and then connects a hero's callbacks. Later changes enter through
 * ExcuteAttributes, which tries the attribute object first and other keys only if that doesn't
 * know the name. When an attribute changes, callbacks holding a bare pointer lead back into this
 * object. Buff damage isn't subtracted here but leaves as a hit through WorldMgr.
 */
#include "battle/combat/entity_data.h"

#include "battle/combat/buff_records.h"
#include "battle/combat/experience.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/effects.h"
#include "config/tables/goods.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

namespace {

bool IsHero(const Entity* entity) { return entity->TypeEntity == ETypeEntity::Hero; }

}  // namespace

// --- rules that passive spells switch on

// Each text is such as "50;20;3": with less than 50 % of the HP, a kill gives 3 HP with a chance of 20 %.
void KillRateRecoverData::Init(const std::vector<std::string>& texts) {
  // Bands are appended, so a second call keeps the earlier ones.
  for (const std::string& text : texts) {
    const auto numbers = CellDecimals(text, ';');
    KillRateRecoverDataOne band;  // stays empty if the text is damaged, and then never heals
    if (numbers.size() >= 3) {
      band = {.HpPer = numbers[0] / 100, .Rate = numbers[1] / 100, .Num = numbers[2].Floor()};
    } else if (text.empty()) {
      Diagnostic::Error("[KillRateRecoverDataOne] ctor argStr is empty");
    } else {
      Diagnostic::Error("[KillRateRecoverDataOne] ctor argArr.Length < 3");
    }
    DataList.push_back(band);
  }
}

// Later bands win, so the order of the texts matters. With bands for 0.5 and then 0.2, a share of
// 0.1 gives the second, 0.3 the first, and exactly 0.5 null. The pointer leads into DataList and
// may dangle once Init adds a band.
const KillRateRecoverDataOne* KillRateRecoverData::FilterDataOne(FP hpPercent) const {
  const KillRateRecoverDataOne* last = nullptr;
  for (const auto& band : DataList) {
    if (hpPercent < band.HpPer) last = &band;
  }
  return last;
}

void OverShieldData::Init(int onceNum, int maxNum, int fxID, int fxIDEnd) {
  const auto& effects = CDTMgr::Instance().DT_Fx_Fx;
  *this = {onceNum, maxNum, fxID, fxIDEnd, effects.GetItemByID(fxID), effects.GetItemByID(fxIDEnd)};
}

void IceElemExtraData::Init(const std::vector<std::string>& argArr) {
  // Too few values leave the earlier settings untouched, by default an empty formula.
  if (argArr.size() < 4) return Diagnostic::Error("[IceElemExtraData] Init argArr.Length < 4");
  // Text that isn't a number becomes 0, not the member's default.
  const auto number = [&](std::size_t i) { return ParseInt(argArr[i]).value_or(0); };
  *this = {.mInterval = number(0), .mDizzyTime = number(1), .mFormuStr = argArr[2], .mCD = number(3)};
}

void TargetAttrData::Init(const std::vector<std::string>& args) {
  // Without both parts the rule stays as it was. With {"2", ...}, CheckApplyEff holds from times =
  // 3 on.
  if (args.size() < 2) return;
  std::vector<GoodData> goods;
  for (const std::string_view good : Split(args[1], ';')) goods.push_back(CDT_Goods_Goods::GetGoodData(good));
  *this = {ParseInt(args[0]).value_or(0), std::make_shared<const std::vector<GoodData>>(std::move(goods)), true};
}

// --- life

CEntityData::CEntityData()
    : mBuffFormuModifier(std::make_shared<BuffFormuModifier>()), exp_data(std::make_unique<ExpData>()) {}
// Defined here because the header only declares ExpData, and unique_ptr needs the whole type to
// delete it.
CEntityData::~CEntityData() = default;

void CEntityData::Init(Entity& entity, int entityID) {
  EntityID = entityID;
  EntSelf = &entity;
  mTimerSys = TimerSystem::Get();
  // Reads EntityID and EntSelf, so they are set first; the values below need the attributes that
  // it creates.
  InitAttribute();
  MaxHP = CurrentHP = GetHpMaxValue();
  CurrentShield = int(attribute->Shield.Value());
  MpMax = CurrentMP = GetMPValueMax();
  if (!IsHero(EntSelf)) return;
  attribute->OnAddCurrentShield = [this](int64_t value) { OnAddCurShield(value); };
  attribute->OnAddMaxShield = [this](int64_t value) { OnAddMaxShield(value); };
  attribute->OnMpCostUpdate = [this](int64_t) {
    if (EntSelf->WeaponComp) EntSelf->WeaponComp->SendChangeCostMpView(EntSelf->WeaponComp->GetCurWeaponData().Get());
  };
}

void CEntityData::DeInit() {
  attribute->OnAddCurrentShield = attribute->OnAddMaxShield = attribute->OnMpCostUpdate = {};
}

void CEntityData::InitAttribute() {
  attribute = Make<CAttributeBase>(EntityID);
  if (IsHero(EntSelf)) {
    recoveShield = std::make_unique<RecoveShield>();
    const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(EntityID);
    const auto numbers = CellNumbers(row ? row->sShieldRecovery : "", '|');  // for their units, see RecoveShield
    // With any other count, the error is logged and recoveShield still exists, with its three
    // settings at 0.
    if (numbers.size() == 3) {
      recoveShield->cfg_OutTimeBattle = numbers[0];
      recoveShield->cfg_RecoveSpace = numbers[1];
      recoveShield->cfg_RecoveValue = numbers[2];
    } else {
      Diagnostic::Error("InitAttribute error in sShieldRecovery");
    }
  } else {
    AddAttrOnTeamModle();  // more attack and HP in larger teams
  }
  // Connected after the team bonus, so that first bonus doesn't reach these handlers; Init reads
  // the maxima afterwards.
  attribute->OnHPUpdate = [this](int64_t before) { OnHPUpdate(before); };
  attribute->OnMPMaxUpdate = [this](int64_t before) { OnMPMaxUpdate(before); };
}

// --- changes by key

bool CEntityData::ExcuteAttributes(std::string_view name, int64_t value) {
  const bool isDone = attribute->Excute(name, value);
  if (name == "AttackSpeed%") {
    // The value is in ten-thousandths: 2500 adds 0.25, and taking it back adds -0.25.
    if (EntSelf->AnimComp->AniFSMMachine) EntSelf->AnimComp->AniFSMMachine->ChangeAttackSpeedAdd(FP(value) / 10000);
    const auto& weapons = EntSelf->WeaponComp;  // null: not a hero. His other weapons follow when he changes to them
    if (weapons && weapons->CurData()) weapons->UpdateFinalSpeed(*weapons->CurData());
  }
  return isDone || ExcuteOtherKey(name, value);
}
bool CEntityData::ExcuteAttributes(const GoodData& good) { return ExcuteAttributes(good.goodType, good.value); }
bool CEntityData::ExcuteAttributes(std::string_view text) {
  return ExcuteAttributes(CDT_Goods_Goods::GetGoodData(text));
}

// Reverting sends the same change with the opposite sign: 30 points of attack come back as -30,
// while a heal is skipped.
void CEntityData::ApplyOrRevert(const std::vector<GoodData>& changes, int symbol) {
  for (const GoodData& change : changes) {
    const std::string_view name = change.goodType;
    const bool happensOnce =
        name.starts_with("HPRecover") || name.starts_with("MPRecover") || name == "ShieldRecover" || name == "Exp";
    if (symbol == apply || !happensOnce) ExcuteAttributes(name, change.value * symbol);
  }
}

void CEntityData::ExcuteBuffs(Entity* source, int buffId, std::string_view element, FP hpChange) {
  // Rounding up moves damage towards zero: -2.5 becomes -2.
  FP change = hpChange.Ceil();
  if (change < 0) change = Min(ResistElement(element, change), -1);  // resistance leaves at least 1 HP of damage
  WorldMgr::Get()->SendHit_Buff(EntSelf, source, change.Floor(), WorldMgr::GetElement(element), buffId);
}

// m a second. The attribute is in cm a second. With large debuffs, the entity stands still, and doesn't walk backwards.
FP CEntityData::GetSpeed() const {
  // Both parts are clamped separately, since two negative ones would multiply to a forward speed.
  // 300 cm with a bonus of 0.2 gives 3.6 m; a malus of -1.5 gives 0.
  const FP ownSpeed = attribute->MoveSpeed.Value(), factor = 1 + attribute->MoveSpeedPercent.Value();
  return Max(ownSpeed, 0) * accelerateFactor * Max(factor, 0) / 100;
}

// --- elements of the arrows

void CEntityData::AddElement(GameBattleElementEnum e) { ChangeElementCount(e, 1); }
void CEntityData::RemoveElement(GameBattleElementEnum e) { ChangeElementCount(e, -1); }

void CEntityData::ChangeElementCount(GameBattleElementEnum e, int change) {
  // Counts, not flags, let several sources give one element: with fire 2 and thunder 1, the first
  // removal of fire keeps the look and the second ends it.
  mBuffAttrList[e] += change;
  // Arrowheads look special only with fire and thunder together.
  const bool hasBoth =
      mBuffAttrList[GameBattleElementEnum::eFire] > 0 && mBuffAttrList[GameBattleElementEnum::eThunder] > 0;
  ArrowHeadType = hasBoth ? GameBattleElementEnum::eThunderFire : GameBattleElementEnum::eNone;
}
