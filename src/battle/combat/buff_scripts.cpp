// The scripts of the buff table: a row's sScriptID is the name of one of these classes.
#include "battle/combat/buff.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/passive_spell.h"
#include "battle/skill/skill_agent.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"

namespace {

// Freezes the owner again and again. To be frozen ("dizzy", "ice") is a stun. The mIceExtraData of the source says how
// often and how long. Nothing here sets that, so the owner is never frozen.
class Freeze : public CBuffEffect {
 protected:
  void OnBegin() override {
    if (Source()) mIceExtraData = Source()->DataEntity->mIceExtraData;
    mLastTrigTime = Now() + _BuffCfg->iDelay_time;
  }
  void OnRenew(Entity* source) override {
    if (source) mIceExtraData = source->DataEntity->mIceExtraData;
  }
  void OnCheckDizzy() override {
    const FP interval = mIceExtraData.mInterval / 1000;  // whole seconds: 1500 ms count as 1 s
    if (Now() - mLastTrigTime < interval || mIceExtraData.mFormuStr.empty()) return;
    CEntityData& victim = *_EntSelf->DataEntity;
    if (!victim.GetCanDizzy(mIceExtraData.mCD / 1000)) return;
    const bool succeeds = RandomMgr::Get().Range(0, 100) < _BuffCfg->iDizzyChance;
    mLastTrigTime += interval;  // also after a failed attempt

    // An attempt that fails still prolongs an earlier stun, because it also moves the time at which the stun ends.
    const int64_t extraTime = Source() ? Source()->DataEntity->attribute->DizzyExtraTime.Value() : 0;
    mNextIceRemoveTime = Now() + FP::FromFloat(float(extraTime + mIceExtraData.mDizzyTime) / 1000.0f);
    if (!succeeds) return;
    victim.SetDizzyTime(Now());
    BeginStun();
    ApplyBuff(ReadEffect(mIceExtraData.mFormuStr, Timing::Repeated));
  }

 private:
  IceElemExtraData mIceExtraData;
  FP mLastTrigTime;
};

// Each kill by the owner prolongs this buff. sArgs: by how many ms.
class KillContinue : public CBuffEffect {
 protected:
  void OnBegin() override {
    if (CMapMgr* const map = CMapMgr::Get()) map->AddEvent(EntityEvent::BeKill, {this, &KillContinue::OnBeKill});
  }
  void OnDispose() override {
    if (CMapMgr* const map = CMapMgr::Get()) map->RemoveEvent(EntityEvent::BeKill, {this, &KillContinue::OnBeKill});
  }

 private:
  void OnBeKill(const std::string&, int, const EventArgs& args) {
    const bool isOwnKill = args.size() >= 2 && args[1].As<int>() == _EntSelf->ID;  // args[1]: the killer
    if (isOwnKill) _TmEnd += FP(ParseInt(_BuffCfg->sArgs).value_or(0)) / 1000;
  }
};

// Changes an argument of one of the owner's passive spells, and doesn't take the change back. sArgsContent has the
// skill, the spell, the argument's index and its new value: "2110|2210|1|90".
class ModifySkill : public CBuffEffect {
 protected:
  void OnBegin() override {
    const auto args = CDTMgr::SpliteStrToString(_BuffCfg->sArgsContent, '|');
    const auto number = [&](std::size_t i) { return i < args.size() ? ParseInt(args[i]).value_or(0) : 0; };
    const int skillID = number(0), spellID = number(1), index = number(2);
    CSpell* const skill = _EntSelf->SkillAgent ? _EntSelf->SkillAgent->GetSkillByID(skillID) : nullptr;
    CPassiveSpell* const spell = skill ? skill->GetSpellEffByID(spellID) : nullptr;
    if (spell && args.size() > 3) {
      spell->ModifyAttr(index, args[3]);
    } else {
      Diagnostic::Warn("[BuffAlone4000] OnStart mTargetAlone == null, mSkillID = {0}", skillID);
    }
  }
};

// Gives another buff to the enemies around the owner, each time that one of the row's effects comes. sArgs: the range
// in thousandths of a unit, and the buff: "4000|9006".
class Range : public CBuffEffect {
 protected:
  void ApplyBuff(const CBuffEffDat&) override {
    const auto args = CellNumbers(_BuffCfg->sArgs, '|');
    if (args.size() < 2) return;
    const FP radius = FP(args[0]) / 1000;
    const int buff = args[1];
    WorldMgr& world = *WorldMgr::Get();
    for (const auto& enemy : world.GetRoundEntities(*_EntSelf, radius)) world.SendBuff(enemy.Get(), _EntSelf, buff);
  }
};

// Gives the owner a share of his missing energy, once. sArgs: percent. The first argument of the buff divides the
// amount: 1000 for all of it, 2000 for half. Without an argument, nothing happens.
class RecoverPercentMP : public CBuffEffect {
 protected:
  void OnBegin() override {
    const FP divisor = _ArgCfgs.empty() ? FP(0) : _ArgCfgs[0];  // in thousandths
    if (_BuffCfg->sArgs.empty() || divisor <= 0) return;
    const int percent = ParseInt(_BuffCfg->sArgs).value_or(0);
    CEntityData& owner = *_EntSelf->DataEntity;
    const int64_t missing = std::max<int64_t>(owner.MpMax - owner.CurrentMP, 0);
    const int share = (FP(missing * percent) / 100).Ceil();
    const int energy = (FP(share) / (divisor / 1000)).Ceil();
    owner.ChangeMPValue(-energy);  // gives it
  }
};

// Removes the owner's buffs of a BuffNewType, which is in sArgs.
class RemoveBuffType : public CBuffEffect {
 protected:
  void OnBegin() override {
    const auto type = BuffNewType(ParseInt(_BuffCfg->sArgs).value_or(0));
    _EntSelf->ExeCmd(GameBattleActType::EBattle_Action_Remove_Buffs_NewType, type);
  }
};

// The first argument of the buff multiplies its effects.
class Thunder : public CBuffEffect {
 protected:
  FP OnValue(FP value) override { return _ArgCfgs.empty() ? value : value * _ArgCfgs[0]; }
};

}  // namespace

Ref<CBuffEffect> CBuffFactory::CreateBuff(std::string_view typeStr) {
  if (typeStr == "Freeze") return Make<Freeze>();
  if (typeStr == "KillContinue") return Make<KillContinue>();
  if (typeStr == "ModifySkill") return Make<ModifySkill>();
  if (typeStr == "Range") return Make<Range>();
  if (typeStr == "RecoverPercentMP") return Make<RecoverPercentMP>();
  if (typeStr == "RemoveBuffType") return Make<RemoveBuffType>();
  if (typeStr == "Thunder") return Make<Thunder>();
  return Make<CBuffEffect>();
}
