// Steps of a skill that act on others: blows, bullets, buffs, who is drawn near; and the charge through them.
#pragma once

#include "battle/skill/skill_action.h"
#include "battle/skill/skill_shape.h"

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

  // For a weapon, which keeps its own time.
  void Start(Entity& caller) { OnStart(caller, nullptr, 0); }
  void Stop(Entity& caller) { OnStop(caller, nullptr, 0); }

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

// Draws the monsters around to where the caller stood at its start (lure.cpp). Bosses don't mind.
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
  FP GetCurrnetDistance(FP time) const;  // from where it began

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;

 private:
  FP distance;
  TSVector orignalPos, originDir;
};
