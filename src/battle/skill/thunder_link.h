// Bolts of lightning between two places, for weapons, bullets and skills; and the active skill that links its hero to
// the monsters around him with them.
#pragma once

#include <map>

#include "battle/skill/skill_action.h"

struct BulletLinkData {
  TSVector SrcPos, DstPos;
};

// A bolt that is only seen, for so many ms. Null: the table has no such effect.
constexpr int thunderLinkFx = 4000231;
Ref<EffectEntity> CreateThunderLink(Entity& caller, const BulletLinkData& link, int duration, int fxID = thunderLinkFx);
// A bolt that also hurts the caller's enemies on its way, and stops bullets.
Ref<EffectEntity> CreateHurtingThunderLink(Entity& caller, const BulletLinkData& link, int duration);

// Draws new bolts to the nearest monsters in each frame. A monster that stays linked is hurt at intervals.
class ThunderLinkAction : public SkillAction {
 public:
  explicit ThunderLinkAction(const QVSkillEditor::SkillAction& record);

 protected:
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  void TrigHurts(Entity& caller, const std::vector<Ref<Entity>>& targets);
  FP Radius;
  FP HurtInterval;  // s
  int MaxTargetNum = 0;
  int HurtNum = 0;  // the attack value of a hit; 0: the hero's own
  std::vector<Ref<EffectEntity>> LinkEffectList;
  std::map<int, FP> HurtRecordDic;  // the time of the last hit, by the monster's run-time id
};
