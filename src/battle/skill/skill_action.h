// The timed steps of an active skill.
#pragma once

#include <string>
#include <vector>

#include "battle/skill/area_effects.h"
#include "battle/skilldata/skill_records.h"
#include "battle/world/life_cycle.h"

enum class TweenState { IDLE, STARTED, STOPED, CANCELED };

// False: the caller of a skill is dead or stunned.
bool CanAct(const Entity& caller);

// A step of a skill, with a start and a duration. The skill calls Simulate() in each frame, with the time since the
// skill was triggered. The step then starts, updates and stops itself.
class SkillTimeTween : public ISystem {
 public:
  FP StartTime;      // s
  FP Duration = -1;  // s; below 0: it has no end by time
  TweenState state = TweenState::IDLE;
  bool ResistBullet = false;  // enemy bullets can't pass the area of this step. Only SkillHitAction reads it
  bool IsRunning() const { return state == TweenState::STARTED; }
  bool IsOver() const { return state == TweenState::STOPED || state == TweenState::CANCELED; }

  // The caller is the hero with the skill. The skill is null if the step belongs to a weapon.
  virtual void Simulate(Entity& caller, Skill* skill, FP time);
  virtual void Reset(Entity&, Skill*) { state = TweenState::IDLE; }  // the step can start again
  void StartAction(Entity& caller, Skill* skill, FP time);
  void StopAction(Entity& caller, Skill* skill, FP time);
  void CancelAction(Entity& caller, Skill* skill);

 protected:
  // What the step does. The last argument is the time since StartTime.
  virtual void OnStart(Entity&, Skill*, FP) {}
  virtual TweenState OnUpdate(Entity&, Skill*, FP) { return TweenState::STARTED; }  // or an end: STOPED, CANCELED
  virtual void OnStop(Entity&, Skill*, FP) {}
  virtual void OnCancel() {}                // the hero was dead when the step should have started
  virtual void OnClean(Entity&, Skill*) {}  // after OnStop() or OnCancel()
};

// A step that does a single thing, such as a jump. Each type of action has its own class. A few types do nothing: they
// are objects of this class, and only make the skill last longer.
class SkillAction : public SkillTimeTween {
 public:
  SkillAction() = default;
  explicit SkillAction(const QVSkillEditor::SkillAction& record);
  static Ref<SkillAction> CreateSkillAction(const QVSkillEditor::SkillAction& record);  // null: unsupported type
  static std::vector<Ref<SkillAction>> ParseSkillAction(const std::vector<Ref<QVSkillEditor::SkillAction>>& records);
};
