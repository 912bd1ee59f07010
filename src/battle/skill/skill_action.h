// The timed steps of a skill. Whoever drives one tells it the time on his own clock.
#pragma once

#include <string>
#include <vector>

#include "battle/skill/area_effects.h"
#include "battle/skilldata/skill_records.h"
#include "battle/world/life_cycle.h"

enum class TweenState { IDLE, STARTED, STOPED, CANCELED };

class SkillTimeTween : public ISystem {
 public:
  FP StartTime;      // s
  FP Duration = -1;  // s; below 0: no end by time
  TweenState state = TweenState::IDLE;
  bool ResistBullet = false;  // its area removes enemy bullets
  bool IsRunning() const { return state == TweenState::STARTED; }
  bool IsOver() const { return state == TweenState::STOPED || state == TweenState::CANCELED; }

  // The skill is none where a weapon drives the step.
  virtual void Simulate(Entity& caller, Skill* skill, FP time);
  virtual void Reset(Entity&, Skill*) { state = TweenState::IDLE; }
  void StartAction(Entity& caller, Skill* skill, FP time);
  void StopAction(Entity& caller, Skill* skill, FP time);
  void CancelAction(Entity& caller, Skill* skill);

 protected:
  virtual void OnStart(Entity&, Skill*, FP) {}  // since StartTime, like the next two
  virtual void OnStop(Entity&, Skill*, FP) {}
  virtual TweenState OnUpdate(Entity&, Skill*, FP) { return TweenState::STARTED; }
  virtual void OnCancel() {}
  virtual void OnClean(Entity&, Skill*) {}
};

class SkillAction : public SkillTimeTween {
 public:
  SkillAction() = default;
  explicit SkillAction(const QVSkillEditor::SkillAction& record);
  static Ref<SkillAction> CreateSkillAction(const QVSkillEditor::SkillAction& record);  // none for an unknown type
  static std::vector<Ref<SkillAction>> ParseSkillAction(const std::vector<Ref<QVSkillEditor::SkillAction>>& records);
};
