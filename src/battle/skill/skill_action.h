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
  void CancelAction(Entity& caller, Skill* skill, FP time, FP reason);

 protected:
  virtual void OnStart(Entity&, Skill*, FP) {}  // since StartTime, like the next two
  virtual void OnStop(Entity&, Skill*, FP) {}
  virtual TweenState OnUpdate(Entity&, Skill*, FP) { return TweenState::STARTED; }
  virtual void OnCancel(Entity&, Skill*, FP, FP) {}
  virtual void OnClean(Entity&, Skill*) {}
};

class SkillAction : public SkillTimeTween {
 public:
  SkillAction() = default;
  explicit SkillAction(const QVSkillEditor::SkillAction& record);
  static Ref<SkillAction> CreateSkillAction(const QVSkillEditor::SkillAction& record);  // none for an unknown type
  static std::vector<Ref<SkillAction>> ParseSkillAction(const std::vector<Ref<QVSkillEditor::SkillAction>>& records);
};

// The size of an area, as the skill editor writes it.
struct SkillShape {
  int shapeType = 0;  // 1 circle, 2 box, 3 sector, 4 triangle, 5 capsule
  FP Width, Height, Radius, Angle;

  bool Intersect(TSVector point, TSVector center) const;  // of circles and sectors, whatever the angle; others fail
  static TSVector RotateRound(TSVector direction, TSVector axis, FP degrees);  // of length 1
};

// An area that hurts for a while: the blow of a skill, or of a melee swing.
class SkillHitAction : public SkillAction {
 public:
  SkillHitAction() = default;
  explicit SkillHitAction(const QVSkillEditor::SkillAction& record);

  std::string hitEffectName;   // the path of its view
  TSVector offsetPos, center;  // right, up and forward of the caller
  SkillShape skillShape;
  int hittedFxID = 0, FxID = 0;
  int DebuffID = 0, CritDebuffID = 0, TargetMask = 0;
  bool AutoRelease = false, IsElemBullet = false, ReboundBullet = false, ThroughEntity = false;
  FP Scale = 1;

  void Start(Entity& caller, Skill* skill, FP time) { OnStart(caller, skill, time); }
  void Stop(Entity& caller, Skill* skill, FP time) { OnStop(caller, skill, time); }

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;
  void OnClean(Entity& caller, Skill* skill) override;

 private:
  Ref<EffectEntity> mEffEnt;
};

// Fires bullets from high up beside the caller at whatever monster is the nearest then.
class CallBulletAction : public SkillAction {
 public:
  explicit CallBulletAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;

 private:
  void Shoot(Entity& caller, TSVector origin) const;
  TSVector FindTargetPos(Entity& caller) const;
  int BulletNum = 0, BulletID = 0;
  FP BulletInterval, TargetSearchRange, DefaultRange;
};

class AddBuffAction : public SkillAction {
 public:
  explicit AddBuffAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;

 private:
  int buffID = 0;
};

// Draws the monsters around to where the caller stood at its start. Bosses don't mind.
class RangeHatredAction : public SkillAction {
 public:
  explicit RangeHatredAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  FP Radius;
  int TargetFxID = 0;
  TSVector CenterPos;
  std::vector<Ref<Entity>> TargetList;
};

// Moves the caller ahead, faster and faster, through everything but walls.
class ChargeAction : public SkillAction {
 public:
  explicit ChargeAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;

 private:
  FP distance;
  TSVector orignalPos;
};
