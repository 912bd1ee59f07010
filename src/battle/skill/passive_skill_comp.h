// Passive skills that are configured in code (passive_cfg.h). Each entity can have them, but nothing in the game
// installs one. The passive skills that a hero learns are others: see passive_spell.h.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "battle/skill/passive_cfg.h"
#include "battle/world/component.h"
#include "battle/world/life_cycle.h"

struct GoodData;
class PassiveSkillComp;

class PassiveSkill : public BaseLifeCycle {
 public:
  PassiveSkill(int skillID, PassiveSkillComp& comp, Entity& entSelf);
  ~PassiveSkill() override;
  const int mCfgID;

  void CallStart() override;
  void CallDestroy() override;
  void OnRecvInterestedEvents(const std::string& eventType);

 private:
  void ForEachEvent(void (PassiveSkillComp::*act)(const std::string& eventType, PassiveSkill& skill));
  std::vector<Ref<Entity>> TargetsOf(const PassiveSkillEventCfgBase& event) const;

  const PassiveSkillCfg mCfg;
  std::vector<GoodData> attributeChanges;
  PassiveSkillComp* const mComp;  // owns this
  Entity* const EntSelf;          // owns mComp
};

class PassiveSkillComp : public BaseComponent {
 public:
  void RegisterSkillEvent(const std::string& eventType, PassiveSkill& skill);
  void UnRegisterSkillEvent(const std::string& eventType, PassiveSkill& skill);
  void Dispatch(const std::string& eventType);  // to the skills that are registered for this event
  void CallDestroy() override;

  // --- nothing here calls these
  void AddSkill(int skillID);
  void RemoveSkill(int skillID);

 private:
  std::map<int, Ref<PassiveSkill>> mSkillDic;
  std::map<std::string, std::vector<Ref<PassiveSkill>>> mSkillEventDic;  // by the event's name
};
