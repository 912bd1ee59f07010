// Actions of an active skill that move its hero, or change his size, weapon or looks for a while. At its end, an action
// restores what it has changed, except for his place, and for the clip of a PlayModelAction.
#pragma once

#include "battle/skill/skill_action.h"
#include "battle/world/event_mgr.h"

// A dash ahead. Walls and rocks stop it, entities don't.
//
// The distance in the skill's file is only that of the last step, and the files are made for it. Each frame has a
// longer step than the one before. So with a distance of 6 m and half a second, the hero gets 28 m far.
class JumpAction : public SkillAction {
 public:
  explicit JumpAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller) override;
  TweenState OnUpdate(Entity& caller, FP time) override;
  void OnStop(Entity& caller) override;

 private:
  FP StepAt(FP time) const { return distance / Duration * time; }  // how far the hero moves in the frame at this time

  FP distance;               // of the last step
  TSVector direction;        // in which he looked at the start
  bool isInvisible = false;  // during the dash
};

// The hero grows, and has his usual size again at the end.
class DurationScaleAction : public SkillAction {
 public:
  explicit DurationScaleAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller) override;
  TweenState OnUpdate(Entity& caller, FP time) override;
  void OnStop(Entity& caller) override;

 private:
  FP growTime;               // s until he has the full size
  FP fullSize = 1;           // 1: the usual size
  FP beganAt;                // by the world's time
  bool hasFullSize = false;  // now
};

// The hero fights with another weapon until the action ends, or until he dies.
class ReplaceWeaponAction : public SkillAction {
 public:
  explicit ReplaceWeaponAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller) override;
  void OnStop(Entity& caller) override;

 private:
  void OnBeKill(const std::string& eventString, int nType, const EventArgs& args);
  void RestoreWeapon();
  int weaponID = 0;    // 0: the skill's file names no weapon
  Ref<Entity> holder;  // the hero, while he has the weapon of the skill. Otherwise null
};

// Shows an effect on the hero.
class PlayEffectAction : public SkillAction {
 public:
  explicit PlayEffectAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller) override;
  void OnStop(Entity& caller) override;

 private:
  int effectID = 0;
  bool followsHero = false;
  TSVector offset;           // with followsHero: from him, right, up, forward
  Ref<EffectEntity> effect;  // null: not shown now
};

// The hero's figure plays a clip, until it or the skill is over, or the hero does something else. The action may end
// before the clip.
class PlayModelAction : public SkillAction {
 public:
  explicit PlayModelAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller) override;
  void OnStop(Entity& caller) override;

 private:
  std::string clip;  // empty: the skill's file names none
};
