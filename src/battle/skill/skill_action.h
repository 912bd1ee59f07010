// The timed steps of an active skill.
#pragma once

#include <string>
#include <vector>

#include "battle/skill/area_effects.h"
#include "battle/skilldata/skill_records.h"
#include "battle/world/life_cycle.h"

enum class TweenState { IDLE, STARTED, STOPED, CANCELED };

// A step with a start and a duration. The skill calls Simulate() in each frame, with the time since the skill was
// triggered. The step then starts, updates and stops itself.
class SkillTimeTween : public ISystem {
 public:
  FP StartTime;      // s
  FP Duration = -1;  // s; below 0: it has no end by time
  TweenState state = TweenState::IDLE;
  bool ResistBullet = false;  // of an action that makes an area: enemy bullets can't pass it
  bool IsRunning() const { return state == TweenState::STARTED; }
  bool IsOver() const { return state == TweenState::STOPED || state == TweenState::CANCELED; }

  // In all of these, the skill is null if the step belongs to a weapon.
  virtual void Simulate(Entity& caller, Skill* skill, FP time);
  virtual void Reset(Entity&, Skill*) { state = TweenState::IDLE; }
  void StartAction(Entity& caller, Skill* skill, FP time);
  void StopAction(Entity& caller, Skill* skill, FP time);
  void CancelAction(Entity& caller, Skill* skill);

 protected:
  // The time is that since StartTime.
  virtual void OnStart(Entity&, Skill*, FP) {}
  virtual TweenState OnUpdate(Entity&, Skill*, FP) { return TweenState::STARTED; }  // STOPED: it ends now
  virtual void OnStop(Entity&, Skill*, FP) {}
  virtual void OnCancel() {}                // instead of OnStart(): the hero has died before
  virtual void OnClean(Entity&, Skill*) {}  // after OnStop() and OnCancel()
};

// What an active skill does at a certain time. Most supported types have their own class. An action of this class
// only makes the skill last longer.
class SkillAction : public SkillTimeTween {
 public:
  SkillAction() = default;
  explicit SkillAction(const QVSkillEditor::SkillAction& record);
  static Ref<SkillAction> CreateSkillAction(const QVSkillEditor::SkillAction& record);  // null: unsupported type
  static std::vector<Ref<SkillAction>> ParseSkillAction(const std::vector<Ref<QVSkillEditor::SkillAction>>& records);
};
