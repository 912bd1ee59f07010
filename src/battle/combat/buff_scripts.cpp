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
    if (Source()) rule = Source()->DataEntity->mIceExtraData;
    lastAttempt = startTime;
  }
  void OnRenew(Entity* source) override {
    if (source) rule = source->DataEntity->mIceExtraData;
  }
  void OnFrame() override {
    const FP interval = FP(rule.mInterval) / 1000, cooldown = FP(rule.mCD) / 1000;  // s
    if (Now() - lastAttempt < interval || rule.mFormuStr.empty()) return;
    if (!owner->DataEntity->GetCanDizzy(cooldown)) return;
    const bool succeeds = RandomMgr::Get().Range(0, 100) < row->iDizzyChance;
    lastAttempt += interval;  // also after a failed attempt

    // An attempt that fails still prolongs an earlier stun, because it also moves the time at which the stun ends.
    const int64_t extraTime = Source() ? Source()->DataEntity->attribute->DizzyExtraTime.Value() : 0;
    stunEndTime = Now() + FP::FromFloat(float(extraTime + rule.mDizzyTime) / 1000.0f);
    if (!succeeds) return;
    BeginStun();
    ApplyEffect(ReadEffect(rule.mFormuStr, Timing::Repeated));
  }

 private:
  IceElemExtraData rule;
  FP lastAttempt;  // on the battle's clock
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
    const bool isOwnKill = args.size() >= 2 && args[1].As<int>() == owner->ID;  // args[1]: the killer
    if (isOwnKill) endTime += FP(ParseInt(row->sArgs).value_or(0)) / 1000;
  }
};

// Changes an argument of one of the owner's passive spells, and doesn't take the change back. sArgsContent has the
// skill, the spell, the argument's index and its new value: "2110|2210|1|90".
class ModifySkill : public CBuffEffect {
 protected:
  void OnBegin() override {
    const auto words = CDTMgr::SpliteStrToString(row->sArgsContent, '|');
    const auto number = [&](std::size_t i) { return i < words.size() ? ParseInt(words[i]).value_or(0) : 0; };
    const int skillID = number(0), spellID = number(1), index = number(2);
    CSpell* const skill = owner->SkillAgent ? owner->SkillAgent->GetSkillByID(skillID) : nullptr;
    CPassiveSpell* const spell = skill ? skill->GetSpellEffByID(spellID) : nullptr;
    if (spell && words.size() > 3) {
      const std::string& newValue = words[3];
      spell->ModifyAttr(index, newValue);
    } else {
      Diagnostic::Warn("[BuffAlone4000] OnStart mTargetAlone == null, mSkillID = {0}", skillID);
    }
  }
};

// Gives another buff to the enemies around the owner, each time that one of the row's effects comes. sArgs: the range
// in mm and the buff, such as "4000|9006".
class Range : public CBuffEffect {
 protected:
  void ApplyEffect(const HpEffect&) override {
    const auto numbers = CellNumbers(row->sArgs, '|');
    if (numbers.size() < 2) return;
    const FP radius = FP(numbers[0]) / 1000;
    const int buff = numbers[1];
    WorldMgr& world = *WorldMgr::Get();
    for (const auto& enemy : world.GetRoundEntities(*owner, radius)) world.SendBuff(enemy.Get(), owner, buff);
  }
};

// Gives the owner a share of his missing energy, once. sArgs: percent. The time of the area that gave the buff divides
// the amount: 1000 ms for all of it, 2000 for half. A single number that came with the buff counts as this time (see
// Arg()). Without a number, nothing happens.
class RecoverPercentMP : public CBuffEffect {
 protected:
  void OnBegin() override {
    const FP divisor = Arg(2, Arg(0, 0)) / 1000;
    if (row->sArgs.empty() || divisor <= 0) return;
    const int percent = ParseInt(row->sArgs).value_or(0);
    CEntityData& data = *owner->DataEntity;
    const int64_t missing = std::max<int64_t>(data.MpMax - data.CurrentMP, 0);
    const int share = (FP(missing * percent) / 100).Ceil();
    const int energy = (FP(share) / divisor).Ceil();
    data.ChangeMPValue(-energy);  // gives it
  }
};

// Removes the owner's buffs of a BuffNewType, which is in sArgs.
class RemoveBuffType : public CBuffEffect {
 protected:
  void OnBegin() override {
    const auto type = BuffNewType(ParseInt(row->sArgs).value_or(0));
    owner->ExeCmd(GameBattleActType::EBattle_Action_Remove_Buffs_NewType, type);
  }
};

// The buff's first number multiplies its effects. In spite of the name, the buff needn't be lightning.
class Thunder : public CBuffEffect {
 protected:
  FP ScaleHpChange(FP hpChange) override { return hpChange * Arg(0, 1); }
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
