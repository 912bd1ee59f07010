// Spells about the hero's shield, his HP, and his damage. The class has the name of the spell's script.
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/level/room_instance.h"
#include "battle/skill/passive_spell.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_util.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/effects.h"

namespace {

// Again and again, a shield opens in front of the hero and stops bullets. Between two shields, the spell charges by
// itself, in the charge time of the weapon in his hand.
class CumulateShield : public CPassiveSpell {
  enum ArgIndex : std::size_t { unused, duration };  // duration: ms from the full charge to the end of the shield

 protected:
  void OnLoad() override {
    if (!CheckArgs(2, "[CPassiveSpellCumulateShield] OnLoad argCnt < 2")) return;
    ListenToHero(EntityEvent::CumulateFull, {this, &CumulateShield::OnCumulateFull});
    EachFrame({this, &CumulateShield::OnTimeUpdate});
    SetCharging(true);
  }
  void OnUnLoad() override {
    DisposeEffect();
    SetCharging(false);
  }

 private:
  void SetCharging(bool on) {
    if (hero->IsDisposed()) return;
    if (const auto weapon = hero->WeaponComp->GetCurWeaponData()) hero->WeaponComp->SetSpellCharge(*weapon, on);
  }

  enum class State { Charging, Opening, Open };

  void OnCumulateFull(const std::string&, int, const EventArgs&) {
    DisposeEffect();
    state = State::Opening;
    sinceFullCharge = 0;
    constexpr int openingFx = 4000211;
    shown = WorldMgr::Get()->CreateEffect<EffectEntity>(
        {.pos = hero->Position(), .effPath = CSkillUtil::EffectPath(openingFx), .caller = hero});
  }

  void OnTimeUpdate(FP delta) {
    if (state == State::Charging) return;
    sinceFullCharge += delta;
    constexpr FP openingTime = 0.1_fp;
    if (state == State::Opening && sinceFullCharge >= openingTime) {
      state = State::Open;
      DisposeEffect();
      OpenShield();
    }
    if (sinceFullCharge < Seconds(duration)) return;
    state = State::Charging;
    DisposeEffect();
    SetCharging(true);
  }

  void OpenShield() {
    constexpr int shieldFx = 4000203;
    const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(shieldFx);
    if (!fx) return;
    const EffectShapeData shape(*fx);
    constexpr FP ahead = 1;  // of the hero
    shown = WorldMgr::Get()->CreateEffect<EffectEntity>({.pos = hero->Position() + hero->transform->Forward() * ahead,
                                                         .center = shape.center,
                                                         .size = {shape.width, shape.height, shape.radius},
                                                         .offsetPos = {0, 0, ahead},
                                                         .effPath = std::string(fx->sPath),
                                                         .caller = hero,
                                                         .followTarget = true,
                                                         .targetMask = EffectEntity::Bullets,
                                                         .resistBullet = true,
                                                         .enableHurt = false});
  }

  void DisposeEffect() { hero->DisposeEffect(std::exchange(shown, nullptr).Get()); }

  State state = State::Charging;
  FP sinceFullCharge;       // s
  Ref<EffectEntity> shown;  // the opening, or the shield
};

// When the hero's shield breaks, the monsters around him get a buff.
class ShieldBreakShock : public CPassiveSpell {
  enum ArgIndex : std::size_t { radius, effectID, buffID };  // radius: in mm

 protected:
  void OnLoad() override {
    if (CheckArgs(3, "[CPassiveSpellShieldBreakShock] OnLoad argCnt < 3") && CheckBuffArg(buffID))
      ListenToHero(EntityEvent::ShieldBreak, {this, &ShieldBreakShock::OnShieldBreak});
  }

 private:
  void OnShieldBreak(const std::string&, int, const EventArgs&) {
    // --- the effect
    WorldMgr& world = *WorldMgr::Get();
    const int fxID = Integer(effectID);
    constexpr int effectTime = 3000;  // ms
    world.CreateEffect<PureEffectEntity>({.pos = hero->Position(),
                                          .effPath = CSkillUtil::EffectPath(fxID),
                                          .caller = hero,
                                          .AutoDeletLogic = effectTime,
                                          .fxID = fxID});

    // --- the buffs
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room) return;
    for (const auto& monster : room->GetCurRoomMonsters()) {
      const bool isNear = monster->Position().DistanceTo(hero->Position()) <= Number(radius) / 1000;
      if (isNear) world.SendBuff(monster.Get(), hero, Integer(buffID));
    }
  }
};

// The end of the active skill heals the hero by a part of his shield. The shield stays as it is.
class ShieldToHP : public CPassiveSpell {
  enum ArgIndex : std::size_t { percentOfShield };

 protected:
  void OnLoad() override {
    if (CheckArgs(1, "[CPassiveSpellShieldToHP] OnInstall argCnt < 1"))
      ListenToHero(EntityEvent::SkillOver, {this, &ShieldToHP::OnSkillOver});
  }

 private:
  void OnSkillOver(const std::string&, int, const EventArgs&) {
    CEntityData& heroData = *hero->DataEntity;
    heroData.Attribute_HP((FP(heroData.GetCurrentShield()) * Number(percentOfShield) / 100).Floor());
  }
};

// Sets a rule in the hero's CEntityData, such as ShieldOverData. There is one rule of each kind: that of the newest
// spell.
class RuleSpell : public CPassiveSpell {
 protected:
  virtual void SetRule() = 0;
  virtual void EndRule() = 0;
  void BeginRule() {
    hero->DataEntity->ruleSpells.push_back(this);
    SetRule();
  }
  void OnUnLoad() override {
    auto& spells = hero->DataEntity->ruleSpells;
    std::erase(spells, this);
    EndRule();
    // The others set their rules again, since one may be of the same kind. The newest is the last, so its rule holds.
    for (CPassiveSpell* const other : spells) static_cast<RuleSpell*>(other)->SetRule();
  }
};

// Healing beyond the maximum HP gives the hero layers of a shield.
class OverRecoverShield : public RuleSpell {
  // layerEndFx: the effect of a layer that is used up. Nothing reads onceNum.
  enum ArgIndex : std::size_t { onceNum, maxLayers, shieldFx, layerEndFx };

 protected:
  void OnLoad() override {
    if (CheckArgs(4, "[CPassiveSpellOverRecoverShield] OnLoad argCnt < 4")) BeginRule();
  }
  void SetRule() override {
    auto& rule = hero->DataEntity->ShieldOverData;
    rule = std::make_shared<OverShieldData>();
    rule->Init(Integer(onceNum), Integer(maxLayers), Integer(shieldFx), Integer(layerEndFx));
  }
  void EndRule() override {  // the hero also loses the layers that he has
    hero->DataEntity->ShieldOverData->Reset();
    hero->DataEntity->CurOverShieldNum = 0;
    hero->AddOverShieldEffect(false);  // removes it
  }
};

// Large hits hurt the hero less.
class DecreaseHurt : public RuleSpell {
  // "30|50": a hit that takes at least 30 % of the maximum HP does 50 % less damage.
  enum ArgIndex : std::size_t { fromPercent, lessPercent };

 protected:
  void OnLoad() override {
    if (CheckArgs(2, "[CPassiveSpellDecreaseHurt] OnLoad argCnt < 2")) BeginRule();
  }
  void SetRule() override { hero->DataEntity->DecreaseData.Init(Number(fromPercent), Number(lessPercent)); }
  void EndRule() override { hero->DataEntity->DecreaseData.Reset(); }
  void OnModifyAttr(int idx, const std::string& text) override {
    if (ChangeArg(idx, text, "CPassiveSpellDecreaseHurt")) SetRule();
  }
};

// The hero has a buff as long as his HP are below or above a limit.
class PlayerBloodAngry : public CPassiveSpell {
  enum ArgIndex : std::size_t { comparison, hpPercent, buffID };  // the first one is "<", "<=", ">" or ">="

 protected:
  void OnLoad() override {
    if (!CheckArgs(3, "[CPassiveSpellPlayerBloodAngry] OnLoad argCnt < 3", hpPercent) || !CheckBuffArg(buffID)) return;
    ListenToHero(EntityEvent::HPChange, {this, &PlayerBloodAngry::OnChangeHP});
    ListenToHero(EntityEvent::MaxHpChange, {this, &PlayerBloodAngry::OnMaxHPChange});
    UpdateBuff(hero->HPValue(), hero->HPMaxValue());
  }
  void OnUnLoad() override { SetBuffActive(false); }
  void OnModifyAttr(int idx, const std::string& text) override {
    ChangeArg(idx, text, "CPassiveSpellPlayerBloodAngry");
  }

 private:
  void SetBuffActive(bool isActive) {
    if (hasBuff == isActive) return;
    hasBuff = isActive;
    if (isActive) {
      hero->AddBuff(Integer(buffID));
    } else {
      hero->RemoveBuffByID(Integer(buffID));
    }
  }
  // The last HP counts as 0 %, even if the maximum is small. With a maximum of 1 it is also 100 %, so the hero always
  // has the buff.
  void UpdateBuff(int64_t hp, int64_t max) {
    const FP hpShare = hp == 1 ? FP(0) : FP(hp) / FP(max);
    SetBuffActive(hp > 0 && (max == 1 || IsWithinLimit(hpShare)));
  }
  bool IsWithinLimit(FP hpShare) const {
    const FP limit = Number(hpPercent) / 100;
    const std::string& symbol = mArgs[comparison];
    return (symbol == "<" && hpShare < limit) || (symbol == "<=" && hpShare <= limit) ||
           (symbol == ">" && hpShare > limit) || (symbol == ">=" && hpShare >= limit);
  }
  void OnChangeHP(const std::string&, int, const EventArgs& args) {
    const auto hp = args[0].As<int64_t>(), max = args[1].As<int64_t>();
    UpdateBuff(hp, max);
  }
  void OnMaxHPChange(const std::string&, int, const EventArgs& args) {  // args[0] is the maximum before
    const auto hp = args[2].As<int64_t>(), max = args[1].As<int64_t>();
    UpdateBuff(hp, max);
  }
  bool hasBuff = false;
};

// The more HP a target has lost, the more likely the hero's hits on it are critical.
class TargetLowHpAddCrit : public RuleSpell {
  // "10|5": for each 10 % of the HP that are lost, the chance is 5 % higher.
  enum ArgIndex : std::size_t { lostPercent, chancePercent };

 protected:
  void OnLoad() override {
    if (!CheckArgs(2, "[CPassiveSpellTargetLowHpAddCrit] OnLoad argCnt < 2")) return;
    if (Number(lostPercent) <= 0) {
      FailLoad("[CPassiveSpellTargetLowHpAddCrit] OnLoad needs a share of the target's HP");
      return;
    }
    BeginRule();
  }
  void SetRule() override {
    hero->DataEntity->TargLowHpData.Init(Number(lostPercent) / 100, Number(chancePercent) / 100);
  }
  void EndRule() override { hero->DataEntity->TargLowHpData.Reset(); }
};

}  // namespace

void RegisterShieldSpells(SpellClasses& classes) {
  classes.Add<CumulateShield>("CumulateShield");
  classes.Add<ShieldBreakShock>("ShieldBreakShock");
  classes.Add<ShieldToHP>("ShieldToHP");
  classes.Add<OverRecoverShield>("OverRecoverShield");
  classes.Add<DecreaseHurt>("DecreaseHurt");
  classes.Add<PlayerBloodAngry>("PlayerBloodAngry");
  classes.Add<TargetLowHpAddCrit>("TargetLowHpAddCrit");
}
