// Chain lightning: the bolt between two places, which weapons, bullets and spells draw, too, and the skill that links
// its hero to the monsters around him by it.
#pragma once

#include <map>

#include "battle/skill/skill_action.h"

struct BulletLinkData {
  TSVector SrcPos, DstPos;
};

// It is seen for so many ms, and may hurt its caller's enemies on the way and stop bullets. None where the game's data
// have no such effect.
Ref<EffectEntity> DrawThunderLink(Entity& caller, const BulletLinkData& link, int duration, int fxID = 4000231,
                                  bool hurts = false);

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
