// The configuration of a PassiveSkill: what it changes while it is installed, and how it reacts to events of the
// battle. The game has three of them (passive_cfg.cpp), and installs none.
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
const char* NameOf(PassiveSkillEventType type);  // the event's key on the game's bus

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
  int mValue = 0;  // the chance in percent
  PassivePreConditionType mType() const override { return PassivePreConditionType::Random; }
  bool IsValid() const override;
};

struct PassiveTargetFilterCfg {
  virtual ~PassiveTargetFilterCfg() = default;
  virtual PassiveTargetFilterType mType() const { return PassiveTargetFilterType::None; }
  virtual bool IsValid(const Entity&) const { return true; }
};
// Accepts each target that has HP left. It compares no percentage.
struct PassiveTargetFilter_HpPercent : PassiveTargetFilterCfg {
  PassiveTargetFilterType mType() const override { return PassiveTargetFilterType::HpPercent; }
  bool IsValid(const Entity& target) const override;
};

// Who gets the buffs and skills of a reaction.
struct PassiveSelectTargetCfg {
  PassiveTargetType mTargetType{};  // Enemy and RadiusEnemy find nobody

  // --- nothing reads these
  int mTargetRadius = 0;
  std::vector<std::shared_ptr<const PassiveTargetFilterCfg>> mFilters;
};

// A reaction to events: each target gets the buffs and the skills.
struct PassiveSkillEventCfgBase {
  std::vector<PassiveSkillEventType> mInterestEvents;
  PassiveSkillCondPassType mCondPassType = PassiveSkillCondPassType::And;
  std::vector<std::shared_ptr<const PassivePreConditionCfgBase>> mPreConditions;
  std::vector<PassiveSelectTargetCfg> mTargetCfgs;
  std::vector<int> mAddBuffs, mAddPassiveSkills;
  bool Applies() const;  // true: the preconditions are met. With mCondPassType Or, one of them is enough
};

struct PassiveSkillCfg {
  std::vector<std::string> AttrList;  // such as "Attack + 5"
  std::vector<int> Buffs;
  std::vector<PassiveSkillEventCfgBase> mEventList;

  // --- nothing reads these
  int SkillID = 0, SkillIcon = 0;
  bool ShowUI = false;
  std::vector<int> DeBuffs;
};

// --- nothing here uses these

// Values by which a skill changes a buff, from parts such as "5003" and "a;b".
struct SkillExtraAttrModifier {
  int mTargetBuffID = 0;
  std::vector<std::string> mAttrValueList;
  void Init(const std::vector<std::string>& argArr);
  void Reset() { *this = {}; }
};

enum class LayerRecoverCheckType { Invalid, Monster, Even, Odd, Boss };

// An attribute that recovers on some floors, from parts such as "4" (LayerRecoverCheckType) and "Attack% + 5".
struct LayerRecoverData {
  LayerRecoverCheckType mCheckType = LayerRecoverCheckType::Invalid;
  std::string mAttrStr;
  int mSymbol = 0;   // 1: plus, -1: minus
  float mValue = 0;  // 0.05 for 5 %
  void Init(const std::vector<std::string>& argArr);
};
