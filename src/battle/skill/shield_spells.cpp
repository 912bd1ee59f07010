// Spells about the hero's shield, his HP, and his damage. The class has the name of the spell's script.
//
// Some of them only set a rule in his CEntityData, such as ShieldOverData. There is only one rule of each kind. So if
// he has two such spells, the last one sets the rule, and the first one that he loses removes it.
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
// itself, in the charge time of the weapon in his hand. Argument 1: ms from the full charge to the end of the shield.
class CumulateShield : public CPassiveSpell {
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
    if (_EntSrc->IsDisposed() || !_EntSrc->WeaponComp) return;
    if (const auto weapon = _EntSrc->WeaponComp->GetCurWeaponData()) _EntSrc->WeaponComp->SetSpellCharge(*weapon, on);
  }

  void OnCumulateFull(const std::string&, int, const EventArgs&) {
    constexpr int opening = 4000211;  // it is seen first, and then the shield
    DisposeEffect();
    running = true;
    opened = false;
    PastTime = 0;
    shown = WorldMgr::Get()->CreateEffect<EffectEntity>(
        {.pos = _EntSrc->Position(), .effPath = CSkillUtil::EffectPath(opening), .caller = _EntSrc});
  }

  void OnTimeUpdate(FP delta) {
    if (!running) return;
    PastTime += delta;
    constexpr FP openTime = 0.1_fp;
    if (!opened && PastTime >= openTime) {
      opened = true;
      DisposeEffect();
      OpenShield();
    }
    if (PastTime < Seconds(1)) return;
    running = false;
    DisposeEffect();
    SetCharging(true);
  }

  void OpenShield() {
    constexpr int shield = 4000203;
    const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(shield);
    if (!fx) return;
    const EffectShapeData shape(*fx);
    shown = WorldMgr::Get()->CreateEffect<EffectEntity>({.pos = _EntSrc->Position() + _EntSrc->transform->Forward(),
                                                         .center = shape.center,
                                                         .size = {shape.width, shape.height, shape.radius},
                                                         .offsetPos = {0, 0, 1},
                                                         .effPath = std::string(fx->sPath),
                                                         .caller = _EntSrc,
                                                         .followTarget = true,
                                                         .targetMask = EffectEntity::Bullets,
                                                         .resistBullet = true,
                                                         .enableHurt = false});
    if (shown) shown->ForceResistBullet = true;
  }

  void DisposeEffect() { _EntSrc->DisposeEffect(std::exchange(shown, nullptr).Get()); }

  Ref<EffectEntity> shown;  // the opening, or the shield
  bool running = false, opened = false;
  FP PastTime;  // s since the full charge
};

// Each hit on the hero's shield gives the monsters around him a buff, even if the shield holds. Arguments: the distance
// in thousandths, the effect, the buff.
class ShieldBreakShock : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (!dynamic_cast<Player*>(_EntSrc)) {
      FailLoad("[CPassiveSpellShieldBreakShock] OnLoad m_Entity is not Entity");
    } else if (CheckArgs(3, "[CPassiveSpellShieldBreakShock] OnLoad argCnt < 3") && CheckBuffArg(2)) {
      ListenToHero(EntityEvent::ShieldBreak, {this, &ShieldBreakShock::OnShieldBreak});
    }
  }

 private:
  void OnShieldBreak(const std::string&, int, const EventArgs&) {
    WorldMgr& world = *WorldMgr::Get();
    const int effect = Integer(1);
    world.CreateEffect<PureEffectEntity>({.pos = _EntSrc->Position(),
                                          .effPath = CSkillUtil::EffectPath(effect),
                                          .caller = _EntSrc,
                                          .AutoDeletLogic = 3000,
                                          .fxID = effect});
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room) return;
    for (const auto& monster : room->GetCurRoomMonsters()) {
      const bool reached = monster->Position().DistanceTo(_EntSrc->Position()) <= Number(0) / 1000;
      if (reached && !WorldMgr::IsSameTeam(_EntSrc, monster.Get())) world.SendBuff(monster.Get(), _EntSrc, Integer(2));
    }
  }
};

// The end of the active skill heals the hero by a part of his shield, which he keeps. Argument: percent.
class ShieldToHP : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (CheckArgs(1, "[CPassiveSpellShieldToHP] OnInstall argCnt < 1"))
      ListenToHero(EntityEvent::SkillOver, {this, &ShieldToHP::OnSkillOver});
  }

 private:
  void OnSkillOver(const std::string&, int, const EventArgs&) {
    CEntityData& own = *_EntSrc->DataEntity;
    own.Attribute_HP((FP(own.GetCurrentShield()) * Number(0) / 100).Floor());
  }
};

// Healing beyond the maximum HP gives the hero layers of a shield. Arguments: a number that nothing reads, the most
// layers, the effect of the shield, the effect of a layer that is used up.
class OverRecoverShield : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(4, "[CPassiveSpellOverRecoverShield] OnLoad argCnt < 4")) return;
    auto& rule = _EntSrc->DataEntity->ShieldOverData;
    rule = std::make_shared<OverShieldData>();
    rule->Init(Integer(0), Integer(1), Integer(2), Integer(3));
  }
  void OnUnLoad() override {  // he loses the layers, too
    _EntSrc->DataEntity->ShieldOverData->Reset();
    _EntSrc->DataEntity->CurOverShieldNum = 0;
    _EntSrc->AddOverShieldEffect(false);
  }
};

// Large hits hurt the hero less. Arguments: from which percentage of his maximum HP on, and by how many percent.
class DecreaseHurt : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (CheckArgs(2, "[CPassiveSpellDecreaseHurt] OnLoad argCnt < 2")) Apply();
  }
  void OnUnLoad() override { _EntSrc->DataEntity->DecreaseData.Reset(); }
  void OnModifyAttr(int idx, const std::string& text) override {
    if (ChangeArg(idx, text, "CPassiveSpellDecreaseHurt")) Apply();
  }

 private:
  void Apply() { _EntSrc->DataEntity->DecreaseData.Init(Number(0), Number(1)); }
};

// The hero has a buff as long as his HP are below or above a limit. Arguments: "<", "<=", ">" or ">="; percent; the
// buff. With a single HP, or a maximum of one, he always has the buff.
class PlayerBloodAngry : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(3, "[CPassiveSpellPlayerBloodAngry] OnLoad argCnt < 3", 1) || !CheckBuffArg(2)) return;
    ListenToHero(EntityEvent::HPChange, {this, &PlayerBloodAngry::OnChangeHP});
    ListenToHero(EntityEvent::MaxHpChange, {this, &PlayerBloodAngry::OnMaxHPChange});
    UpdateBuff(_EntSrc->HPValue(), _EntSrc->HPMaxValue());
  }
  void OnUnLoad() override { SetBuffActive(false); }
  void OnModifyAttr(int idx, const std::string& text) override {
    ChangeArg(idx, text, "CPassiveSpellPlayerBloodAngry");
  }

 private:
  void SetBuffActive(bool hold) {  // gives or takes the buff, if that changes anything
    if (std::exchange(mBuffAdded, hold) == hold) return;
    if (hold) {
      _EntSrc->AddBuff(Integer(2));
    } else {
      _EntSrc->RemoveBuffByID(Integer(2));
    }
  }
  void UpdateBuff(int64_t hp, int64_t max) {
    SetBuffActive(hp > 0 && (hp == 1 || max == 1 || Compare(FP(hp) / FP(max))));
  }
  bool Compare(FP share) const {
    const FP wanted = Number(1) / 100;
    const std::string& how = mArgs[0];
    return (how == "<" && share < wanted) || (how == "<=" && share <= wanted) || (how == ">" && share > wanted) ||
           (how == ">=" && share >= wanted);
  }
  void OnChangeHP(const std::string&, int, const EventArgs& args) {  // HP, its maximum, the share, the change
    if (args.size() >= 4) UpdateBuff(args[0].As<int64_t>(), args[1].As<int64_t>());
  }
  void OnMaxHPChange(const std::string&, int, const EventArgs& args) {  // its maximum before and now, HP
    if (args.size() >= 3) UpdateBuff(args[2].As<int64_t>(), args[1].As<int64_t>());
  }
  bool mBuffAdded = false;
};

// The more HP a target has lost, the more critical hits it gets. Arguments, in percent: the lost HP, and how much they
// raise the chance.
class TargetLowHpAddCrit : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(2, "[CPassiveSpellTargetLowHpAddCrit] OnLoad argCnt < 2")) return;
    if (Number(0) <= 0) {
      FailLoad("[CPassiveSpellTargetLowHpAddCrit] OnLoad needs a share of the target's HP");
      return;
    }
    _EntSrc->DataEntity->TargLowHpData.Init(Number(0) / 100, Number(1) / 100);
  }
  void OnUnLoad() override { _EntSrc->DataEntity->TargLowHpData.Reset(); }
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
