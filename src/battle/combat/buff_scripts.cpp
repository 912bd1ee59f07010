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

// Freezes the owner, which is a stun, again and again, as the mIceExtraData of the source (_EntTarg) says. Nothing here
// sets that, so the owner is never frozen.
class Freeze : public CBuffEffect {
 protected:
  void OnBegin() override {
    if (_EntTarg) mIceExtraData = _EntTarg->DataEntity->mIceExtraData;
    mLastTrigTime = Now() + _BuffCfg->iDelay_time;
  }
  void OnRenew(Entity* source) override {
    if (source) mIceExtraData = source->DataEntity->mIceExtraData;
  }
  void OnCheckDizzy() override {
    const FP interval = mIceExtraData.mInterval / 1000;  // whole seconds: 1500 ms count as 1 s
    if (Now() - mLastTrigTime < interval || mIceExtraData.mFormuStr.empty()) return;
    CEntityData& own = *_EntSelf->DataEntity;
    if (!own.GetCanDizzy(mIceExtraData.mCD / 1000)) return;
    const bool freezes = RandomMgr::Get().Range(0, 100) < _BuffCfg->iDizzyChance;
    mLastTrigTime += interval;  // also without luck, the next attempt comes only after the interval
    const int64_t extra = _EntTarg ? _EntTarg->DataEntity->attribute->DizzyExtraTime.Value() : 0;
    // The end of the stun. An attempt without luck still prolongs an earlier stun.
    mNextIceRemoveTime = Now() + FP::FromFloat(float(extra + mIceExtraData.mDizzyTime) / 1000.0f);
    if (!freezes) return;
    own.SetDizzyTime(Now());
    BeginStun();
    ApplyBuff(ReadEffect(mIceExtraData.mFormuStr, true));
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
    if (args.size() < 2 || args[1].As<int>() != _EntSelf->ID || _BuffCfg->sArgs.empty()) return;
    _TmEnd += FP(ParseInt(_BuffCfg->sArgs).value_or(0)) / 1000;
  }
};

// Changes an argument of one of the owner's passive spells, and doesn't take the change back. sArgsContent has the
// skill, the spell, the argument's index and its new value: "2110|2210|1|90".
class ModifySkill : public CBuffEffect {
 protected:
  void OnBegin() override {
    const auto parts = CDTMgr::SpliteStrToString(_BuffCfg->sArgsContent, '|');
    const auto number = [&](std::size_t i) { return i < parts.size() ? ParseInt(parts[i]).value_or(0) : 0; };
    CSpell* const skill = _EntSelf->SkillAgent ? _EntSelf->SkillAgent->GetSkillByID(number(0)) : nullptr;
    CPassiveSpell* const spell = skill ? skill->GetSpellEffByID(number(1)) : nullptr;
    if (spell && parts.size() > 3) {
      spell->ModifyAttr(number(2), parts[3]);
    } else {
      Diagnostic::Warn("[BuffAlone4000] OnStart mTargetAlone == null, mSkillID = {0}", number(0));
    }
  }
};

// Gives another buff to the enemies around the owner, each time that one of the row's effects comes. sArgs: the range
// in thousandths of a unit, and the buff: "4000|9006".
class Range : public CBuffEffect {
 protected:
  void ApplyBuff(const CBuffEffDat&) override {
    const auto v = CellNumbers(_BuffCfg->sArgs, '|');
    if (v.size() < 2) return;
    WorldMgr& world = *WorldMgr::Get();
    for (const auto& entity : world.GetRoundEntities(*_EntSelf, FP(v[0]) / 1000))
      world.SendBuff(entity.Get(), _EntSelf, v[1]);
  }
};

// Gives the owner a share of his missing energy, once. sArgs: percent. The first argument of the buff divides the
// amount: 1000 for all of it, 2000 for half. Without an argument, nothing happens.
class RecoverPercentMP : public CBuffEffect {
 protected:
  void OnBegin() override {
    if (_BuffCfg->sArgs.empty() || _ArgCfgs.empty() || _ArgCfgs[0] <= 0) return;
    CEntityData& own = *_EntSelf->DataEntity;
    const int64_t missing = std::max<int64_t>(own.MpMax - own.CurrentMP, 0);
    const int amount = (FP(missing * ParseInt(_BuffCfg->sArgs).value_or(0)) / 100).Ceil();
    own.ChangeMPValue(-(FP(amount) / (_ArgCfgs[0] / 1000)).Ceil());
  }
};

// Removes the owner's buffs of a BuffNewType, which is in sArgs.
class RemoveBuffType : public CBuffEffect {
 protected:
  void OnBegin() override {
    _EntSelf->ExeCmd(GameBattleActType::EBattle_Action_Remove_Buffs_NewType,
                     BuffNewType(ParseInt(_BuffCfg->sArgs).value_or(0)));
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
