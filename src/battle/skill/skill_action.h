// The steps of an active skill.
#pragma once

#include <string>
#include <vector>

#include "battle/skill/area_effects.h"
#include "battle/skilldata/skill_records.h"
#include "battle/world/life_cycle.h"

enum class TweenState { IDLE, STARTED, STOPED, CANCELED };

// False: the hero with the skill is dead or stunned.
bool CanAct(const Entity& caller);

// A step of a skill: an action, an emitter of particles, or a particle. The caller is the hero with the skill.
//
// Simulate() is called in each frame, and calls the functions below when their time has come: OnStart() in the first
// frame, OnUpdate() in each later one, and OnStop() at the end. It is an ISystem only because of the particles, which
// the world ticks.
class SkillStep : public ISystem {
 public:
  FP StartTime;      // s
  FP Duration = -1;  // s; below 0: it has no end by time
  TweenState state = TweenState::IDLE;
  bool IsRunning() const { return state == TweenState::STARTED; }
  bool IsOver() const { return state == TweenState::STOPED || state == TweenState::CANCELED; }

  void Simulate(Entity& caller, FP time);             // s since the skill was triggered
  virtual void Reset() { state = TweenState::IDLE; }  // the step can start again
  void StartAction(Entity& caller);
  void StopAction(Entity& caller);

 protected:
  virtual void OnStart(Entity&) {}
  // The argument is the time since StartTime. Returns STARTED to go on; STOPED or CANCELED end the step early.
  virtual TweenState OnUpdate(Entity&, FP) { return TweenState::STARTED; }
  virtual void OnStop(Entity&) {}
  virtual void OnCancel(Entity&) {}  // in place of OnStart(), if the hero is dead by then

 private:
  void CancelAction(Entity& caller);
};
using SkillTimeTween = SkillStep;  // old name

// A step that does a single thing, such as a jump. Each type of action has its own class. A few types do nothing: they
// are objects of this class, and only make the skill last longer.
class SkillAction : public SkillStep {
 public:
  SkillAction() = default;
  explicit SkillAction(const QVSkillEditor::SkillAction& record);
  static Ref<SkillAction> CreateSkillAction(const QVSkillEditor::SkillAction& record);  // null: unsupported type
  static std::vector<Ref<SkillAction>> ParseSkillAction(const std::vector<Ref<QVSkillEditor::SkillAction>>& records);
};
