// Passive skills as data: what they change while they are installed, and how they answer the events of a battle.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"
#include "platform/fixed.h"

enum class PassiveSkillEventType {
  None,
  EnterMonsRoom,
  Hit,
  BeHit,
  BeColid,
  EnterLevel,
  PassLevel,
  OpenDoor,
  Time,
  Born,
  Die
};
const char* NameOf(PassiveSkillEventType type);  // under which the event is sent

enum class PassiveSkillCondPassType { And, Or };
enum class PassivePreConditionType { None, Random, RoleID };
enum class PassiveTargetFilterType { None, CharID, CharValue, HpPercent };
enum class PassiveTargetType { Self, Enemy, RadiusEnemy, RoomEnemy };

struct PassivePreConditionCfgBase {
  virtual ~PassivePreConditionCfgBase() = default;
  virtual PassivePreConditionType mType() const { return PassivePreConditionType::None; }
  virtual bool IsValid() const { return true; }
};
struct PassivePreConditionCfg_Random : PassivePreConditionCfgBase {
  int mValue = 0;  // percent
  PassivePreConditionType mType() const override { return PassivePreConditionType::Random; }
  bool IsValid() const override;
};

struct PassiveTargetFilterCfg {
  virtual ~PassiveTargetFilterCfg() = default;
  virtual PassiveTargetFilterType mType() const { return PassiveTargetFilterType::None; }
  virtual bool IsValid(const Entity&) const { return true; }
};
struct PassiveTargetFilter_HpPercent : PassiveTargetFilterCfg {  // who has any HP left
  PassiveTargetFilterType mType() const override { return PassiveTargetFilterType::HpPercent; }
  bool IsValid(const Entity& target) const override;
};

struct PassiveSelectTargetCfg {
  PassiveTargetType mTargetType{};
  int mTargetRadius = 0;
  std::vector<std::shared_ptr<const PassiveTargetFilterCfg>> mFilters;
};

struct PassiveSkillEventCfgBase {
  std::vector<PassiveSkillEventType> mInterestEvents;
  PassiveSkillCondPassType mCondPassType = PassiveSkillCondPassType::And;
  std::vector<std::shared_ptr<const PassivePreConditionCfgBase>> mPreConditions;
  std::vector<PassiveSelectTargetCfg> mTargetCfgs;
  std::vector<int> mAddBuffs, mAddPassiveSkills;
  bool Applies() const;  // by its preconditions
};

struct PassiveSkillCfg {
  int SkillID = 0, SkillIcon = 0;
  bool ShowUI = false;
  std::vector<std::string> AttrList;  // "Attack + 5"
  std::vector<int> Buffs, DeBuffs;
  std::vector<PassiveSkillEventCfgBase> mEventList;
};

// Values by which a skill changes a buff.
struct SkillExtraAttrModifier {
  int mTargetBuffID = 0;
  std::vector<std::string> mAttrValueList;
  void Init(const std::vector<std::string>& argArr);
  void Reset() { *this = {}; }
};

enum class LayerRecoverCheckType { Invalid, Monster, Even, Odd, Boss };

// An attribute that recovers on some floors.
struct LayerRecoverData {
  LayerRecoverCheckType mCheckType = LayerRecoverCheckType::Invalid;
  std::string mAttrStr;
  int mSymbol = 0;
  float mValue = 0;
  void Init(const std::vector<std::string>& argArr);
};
