// Passive skills that are configured in code. Nothing in the game installs one. Those that a hero learns have the
// class CSpell.
#include "battle/skill/passive_skill_comp.h"

#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/animator.h"
#include "battle/skill/skill_util.h"
#include "battle/world/config_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/good_data.h"
#include "core/log/diagnostic.h"

// Runs skills that change an entity while it has them and react to events by name. The component
// keeps one skill per id and a second list of skills per event name. AddSkill() starts a skill,
// which registers itself there and applies its attributes and buffs; Dispatch() passes an event's
// name to the registered skills, and they give buffs and further skills to their targets.
// RemoveSkill() undoes what the start did.
PassiveSkill::PassiveSkill(int skillID, PassiveSkillComp& comp, Entity& entSelf)
    : mCfgID(skillID), mCfg(ConfigMgr::GetPassiveSkillCfgByID(skillID)), mComp(&comp), EntSelf(&entSelf) {}
PassiveSkill::~PassiveSkill() = default;

// Registering and unregistering share this walk, so both cover the same names. Two reactions that
// both name Hit lead to two calls with Hit, and RegisterSkillEvent() logs the second one as an
// error.
void PassiveSkill::ForEachEvent(void (PassiveSkillComp::*act)(const std::string&, PassiveSkill&)) {
  for (const auto& event : mCfg.mEventList) {
    for (const auto type : event.mInterestEvents) (mComp->*act)(NameOf(type), *this);
  }
}

void PassiveSkill::CallStart() {
  ForEachEvent(&PassiveSkillComp::RegisterSkillEvent);
  // The parsed changes stay in a member because CallDestroy() reverts this same list.
  for (const std::string& attr : mCfg.AttrList) CSkillUtil::AddAttrsToList(attr, attributeChanges);
  EntSelf->DataEntity->ApplyOrRevert(attributeChanges, CEntityData::apply);
  for (const int buff : mCfg.Buffs) EntSelf->AddBuff(buff);
}

void PassiveSkill::CallDestroy() {
  ForEachEvent(&PassiveSkillComp::UnRegisterSkillEvent);
  EntSelf->DataEntity->ApplyOrRevert(attributeChanges, CEntityData::revert);
  for (const int buff : mCfg.Buffs) EntSelf->RemoveBuff(buff);
}

std::vector<Ref<Entity>> PassiveSkill::TargetsOf(const PassiveSkillEventCfgBase& event) const {
  std::vector<Ref<Entity>> targets;
  for (const auto& select : event.mTargetCfgs) {
    if (select.mTargetType == PassiveTargetType::Self) targets.push_back(Ref(EntSelf));
    if (select.mTargetType != PassiveTargetType::RoomEnemy) continue;
    for (MonsterEntity* const monster : WorldMgr::Get()->GetMonsters()) targets.push_back(Ref<Entity>(monster));
  }
  return targets;
}

void PassiveSkill::OnRecvInterestedEvents(const std::string& eventType) {
  Diagnostic::Trace("[PassiveSkill] OnRecvInterestedEvents eventType==>> " + eventType);
  for (const auto& event : mCfg.mEventList) {
    if (!event.Applies()) continue;
    // The targets are collected first, so a buff that removes a monster can't disturb a loop over
    // the world's own list. Duplicates stay: two RoomEnemy entries and 3 monsters give 6 targets,
    // and each monster gets the buffs twice.
    for (const auto& target : TargetsOf(event)) {
      for (const int buff : event.mAddBuffs) target->AddBuff(buff);
      for (const int skill : event.mAddPassiveSkills) target->AddPassiveSkill(skill);
    }
  }
}

// --- the component

void PassiveSkillComp::AddSkill(int skillID) {
  auto* const owner = dynamic_cast<Entity*>(mEntity);
  if (!owner || mSkillDic.contains(skillID)) return;
  const auto skill = Make<PassiveSkill>(skillID, *this, *owner);
  skill->CallStart();
  mSkillDic[skillID] = skill;
}

void PassiveSkillComp::RemoveSkill(int skillID) {
  // The extracted node still holds a reference, so the skill survives its own unregistering in
  // CallDestroy(). An unknown id gives an empty node and does nothing.
  if (const auto skill = mSkillDic.extract(skillID)) skill.mapped()->CallDestroy();
}

void PassiveSkillComp::RegisterSkillEvent(const std::string& eventType, PassiveSkill& skill) {
  auto& skills = mSkillEventDic[eventType];
  const bool isRegistered = std::ranges::find(skills, Ref(&skill)) != skills.end();
  if (!isRegistered) return skills.push_back(Ref(&skill));
  Diagnostic::Error("[PassiveSkillComp] RegisterSkillEvent 重复添加事件, skillID => {0} / eventType => {1}",
                    skill.mCfgID, eventType);  // "is registered twice"
}

void PassiveSkillComp::UnRegisterSkillEvent(const std::string& eventType, PassiveSkill& skill) {
  std::erase(mSkillEventDic[eventType], Ref(&skill));
}

void PassiveSkillComp::Dispatch(const std::string& eventType) {
  const auto found = mSkillEventDic.find(eventType);
  if (found == mSkillEventDic.end()) return;
  // A copy, because a reaction can add or remove skills and so change the registered list. Its
  // references also keep a removed skill alive until the loop ends.
  const auto skills = found->second;
  for (const auto& skill : skills) skill->OnRecvInterestedEvents(eventType);
}

void PassiveSkillComp::CallDestroy() {
  mSkillEventDic.clear();
  mSkillDic.clear();
}
