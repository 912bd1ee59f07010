// Bolts of lightning between two places, for weapons, bullets and skills. And the action of an active skill that links
// the hero to the monsters around him by bolts.
#pragma once

#include <map>

#include "battle/skill/skill_action.h"

struct BulletLinkData {  // the ends of a bolt
  TSVector SrcPos, DstPos;
};
constexpr int thunderLinkFx = 4000231;

// A bolt that is only seen. duration: ms. Null: the table has no such effect.
Ref<EffectEntity> CreateThunderLink(Entity& caller, const BulletLinkData& link, int duration, int fxID = thunderLinkFx);
// A bolt that also hurts the caller's enemies between its ends, and stops bullets.
Ref<EffectEntity> CreateHurtingThunderLink(Entity& caller, const BulletLinkData& link, int duration);

// Draws new bolts from the hero to the nearest monsters in each frame. A monster that stays linked is hurt at
// intervals.
class ThunderLinkAction : public SkillAction {
 public:
  explicit ThunderLinkAction(const QVSkillEditor::SkillAction& record);

 protected:
  TweenState OnUpdate(Entity& caller, FP time) override;
  void OnStop(Entity& caller) override;

 private:
  void TrigHurts(Entity& caller, const std::vector<Ref<Entity>>& targets);
  FP radius;
  FP hurtInterval;  // s
  int maxTargets = 0;
  int attack = 0;                        // the attack value of a hit; 0: the hero's own
  std::vector<Ref<EffectEntity>> bolts;  // of this frame
  std::map<int, FP> lastHits;            // their times, by the run-time ids of the monsters
};
