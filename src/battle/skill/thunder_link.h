// Chain lightning: the bolt between two places, which weapons, bullets and spells draw, too, and the skill that links
// its hero to the monsters around him by it.
#pragma once

#include <map>

#include "battle/skill/skill_action.h"

struct BulletLinkData {
  TSVector SrcPos, DstPos;
};

// A bolt that is only seen, for so many ms. Null: the table has no such effect.
constexpr int thunderLinkFx = 4000231;
Ref<EffectEntity> DrawThunderLink(Entity& caller, const BulletLinkData& link, int duration, int fxID = thunderLinkFx);
// It also hurts the caller's enemies on the way, and stops bullets.
Ref<EffectEntity> DrawHurtingThunderLink(Entity& caller, const BulletLinkData& link, int duration);

// Each frame anew to the nearest. Who stays linked is hurt at intervals.
class ThunderLinkAction : public SkillAction {
 public:
  explicit ThunderLinkAction(const QVSkillEditor::SkillAction& record);

 protected:
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  void TrigHurts(Entity& caller, const std::vector<Ref<Entity>>& targets);
  FP Radius, HurtInterval;
  int MaxTargetNum = 0;
  int HurtNum = 0;  // above 0: in place of his attack
  std::vector<Ref<EffectEntity>> LinkEffectList;
  std::map<int, FP> HurtRecordDic;  // when each was hurt last, by run-time id
};
