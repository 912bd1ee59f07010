// Actions of a skill that change its hero for a while: where he is, how large, what he holds, how he looks. Each gives
// back at its end what it took. Who falls or is stunned meanwhile stays as he is.
#pragma once

#include "battle/skill/skill_action.h"
#include "battle/world/event_mgr.h"

// Dashes ahead, with steps that grow. Walls stop it, entities don't.
class JumpAction : public SkillAction {
 public:
  explicit JumpAction(const QVSkillEditor::SkillAction& record);
  FP GetCurrnetDistance(FP time) const { return distance / Duration * time; }  // of the step at this time

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  FP distance;
  TSVector originDir;
  bool isFlash = false;  // he is not seen until it ends
};

class DurationScaleAction : public SkillAction {
 public:
  explicit DurationScaleAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  FP Dur, Scale = 1;  // until the full size is reached
  FP CurStartTime;
  bool ScaleChangeOver = false;
};

// He fights with another weapon, until it ends or he falls.
class ReplaceWeaponAction : public SkillAction {
 public:
  explicit ReplaceWeaponAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  void OnBeKill(const std::string& eventString, int nType, const EventArgs& args);
  void Resume();
  int WeaponID = 0;
  Ref<Entity> Caller;  // while he has the weapon
};

class PlayEffectAction : public SkillAction {
 public:
  explicit PlayEffectAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  int FxID = 0;
  TSVector offset;  // along his right, up and forward, while it follows him
  bool FollowTarget = false;
  Ref<EffectEntity> effectEntity;
};

class PlayModelAction : public SkillAction {
 public:
  explicit PlayModelAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  void OnClean(Entity& caller, Skill* skill) override;

 private:
  std::string actionName;
};
