// Passive skills that are configured in code. There are three of them, and nothing in the game installs one.
#include "battle/skill/passive_cfg.h"

#include <algorithm>

#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/world/config_mgr.h"
#include "battle/world/random_mgr.h"
#include "config/tables/goods.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

const char* NameOf(PassiveSkillEventType type) {
  static constexpr const char* names[] = {"None",      "EnterMonsRoom", "Hit",  "BeHit", "BeColid", "EnterLevel",
                                          "PassLevel", "OpenDoor",      "Time", "Born",  "Die"};
  return names[std::size_t(type)];
}

bool PassivePreConditionCfg_Random::IsValid() const { return RandomMgr::Get().Range(0, 100) < mValue; }

// In spite of the name, this compares no percentage: it accepts each target that has HP left.
bool PassiveTargetFilter_HpPercent::IsValid(const Entity& target) const {
  return target.HPMaxValue() > 0 && target.HPValue() > 0;
}

bool PassiveSkillEventCfgBase::Applies() const {
  // Counts them all, so that the number of random draws doesn't depend on their results.
  const auto met = std::ranges::count_if(mPreConditions, [](const auto& condition) { return condition->IsValid(); });
  const bool areAllMet = met == std::ssize(mPreConditions);  // also if there are none
  return areAllMet || (mCondPassType == PassiveSkillCondPassType::Or && met > 0);
}

void SkillExtraAttrModifier::Init(const std::vector<std::string>& argArr) {
  if (argArr.size() < 2) return Diagnostic::Error("[SkillExtraAttrModifier] Init argArr.Length < 2");
  mTargetBuffID = ParseInt(argArr[0]).value_or(0);
  if (argArr[1].empty()) return;
  for (const auto piece : Split(argArr[1], ';')) mAttrValueList.emplace_back(piece);
}

void LayerRecoverData::Init(const std::vector<std::string>& argArr) {
  const auto attr = argArr.size() > 1 ? Split(argArr[1], ' ') : std::vector<std::string_view>();
  if (attr.size() < 3) return Diagnostic::Error("[LayerRecoverData] Init needs a type and an attribute");
  mCheckType = LayerRecoverCheckType(ParseInt(argArr[0]).value_or(0));
  mAttrStr = attr[0];
  mSymbol = CDT_Goods_Goods::GetSymbol(attr[1]);
  mValue = ParseFloat(attr[2]).value_or(0);
  if (mAttrStr.find('%') != std::string::npos) mValue /= 100;
}

// An unknown id gives a configuration that does nothing.
PassiveSkillCfg ConfigMgr::GetPassiveSkillCfgByID(int skillID) {
  PassiveSkillCfg cfg;
  cfg.SkillID = skillID;
  if (skillID == 1) {
    PassiveSkillEventCfgBase buffMonsters;
    buffMonsters.mInterestEvents = {PassiveSkillEventType::EnterMonsRoom};
    buffMonsters.mAddBuffs = {1};
    buffMonsters.mTargetCfgs = {{.mTargetType = PassiveTargetType::RoomEnemy}};
    cfg.mEventList = {buffMonsters};
  } else if (skillID == 2) {
    cfg.AttrList = {"Attack + 5"};
  } else if (skillID == 3) {
    cfg.Buffs = {2};
  }
  return cfg;
}
