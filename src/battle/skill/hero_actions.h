// Actions of an active skill that move its hero, or change his size, weapon or looks for a while. At its end, an action
// restores what it has changed, except for his place. If he is dead or stunned by then, his animation stays as it is.
#pragma once

#include "battle/skill/skill_action.h"
#include "battle/world/event_mgr.h"

// A dash ahead. Walls and rocks stop it, entities don't.
class JumpAction : public SkillAction {
 public:
  explicit JumpAction(const QVSkillEditor::SkillAction& record);
  // How far the hero moves in the frame at this time. The steps grow from frame to frame, and the last one is as long
  // as `distance`. So he gets much farther than that: with 6 m in half a second, about 28 m.
  FP GetCurrnetDistance(FP time) const { return distance / Duration * time; }

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  FP distance;           // of the last step
  TSVector originDir;    // in which he looked at the start
  bool isFlash = false;  // the hero is invisible during the dash
};

// The hero grows, and has his old size again at the end.
class DurationScaleAction : public SkillAction {
 public:
  explicit DurationScaleAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  FP Dur;                        // s until he has the full size
  FP Scale = 1;                  // the full size
  FP CurStartTime;               // by the world's time
  bool ScaleChangeOver = false;  // he has the full size
};

// The hero fights with another weapon until the action ends, or until he dies.
class ReplaceWeaponAction : public SkillAction {
 public:
  explicit ReplaceWeaponAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  void OnBeKill(const std::string& eventString, int nType, const EventArgs& args);
  void RestoreWeapon();
  int WeaponID = 0;    // 0: the skill's file names no weapon
  Ref<Entity> Caller;  // the hero, while he has the weapon of the skill. Otherwise null
};

// Shows an effect on the hero.
class PlayEffectAction : public SkillAction {
 public:
  explicit PlayEffectAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  int FxID = 0;
  TSVector offset;  // from the hero: right, up, forward. Only used if the effect follows him
  bool FollowTarget = false;
  Ref<EffectEntity> effectEntity;  // null: not shown now
};

// The hero's figure plays a clip.
class PlayModelAction : public SkillAction {
 public:
  explicit PlayModelAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  void OnClean(Entity& caller, Skill* skill) override;

 private:
  std::string actionName;
};
