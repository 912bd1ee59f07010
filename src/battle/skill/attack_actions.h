// Actions of an active skill that attack: hits, bullets, buffs, a lure, and a charge through the enemies.
#pragma once

#include "battle/skill/skill_action.h"
#include "battle/skill/skill_shape.h"

// An area that moves with the caller and hurts his enemies. Melee weapons use this action, too, for the hits of a
// swing: they set the fields, and call Start() and Stop().
class SkillHitAction : public SkillAction {
 public:
  SkillHitAction() = default;
  explicit SkillHitAction(const QVSkillEditor::SkillAction& record);

  std::string hitEffectName;  // the path of its effect
  TSVector offsetPos;         // of the area from the caller: right, up, forward
  TSVector center;            // of its body from there
  SkillShape skillShape;
  int hittedFxID = 0, FxID = 0;
  int DebuffID = 0, CritDebuffID = 0, TargetMask = 0;  // see EffectEntity
  bool ReboundBullet = false;                          // enemy bullets fly back
  bool ThroughEntity = false;                          // it hurts more than one enemy
  FP Scale = 1;                                        // of the effect

  bool AutoRelease = false;  // only tests read it

  void Start(Entity& caller) { OnStart(caller, nullptr, 0); }
  void Stop(Entity& caller) { OnStop(caller, nullptr, 0); }

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  Ref<EffectEntity> mEffEnt;  // the area, while it lasts
};

// Bullets that come from the sky, one after the other. Each flies to the monster that is the nearest at its start.
class CallBulletAction : public SkillAction {
 public:
  explicit CallBulletAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;

 private:
  void Shoot(Entity& caller, TSVector origin) const;
  TSVector FindTargetPos(Entity& caller) const;
  int BulletNum = 0, BulletID = 0;
  FP BulletInterval;  // s
  FP TargetSearchRange;
  FP DefaultRange;  // without a monster, they hit the ground this far ahead
};

class AddBuffAction : public SkillAction {
 public:
  explicit AddBuffAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;

 private:
  int buffID = 0;
};

// A lure: monsters around the caller's place at its start walk there and stay (lure.cpp). Bosses ignore it.
class RangeHatredAction : public SkillAction {
 public:
  explicit RangeHatredAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  FP Radius;
  int TargetFxID = 0;  // shown on the monsters
  TSVector CenterPos;
  std::vector<Ref<Entity>> TargetList;  // who is lured now
};

// The caller runs straight ahead, through everything but walls and rocks. He starts slowly and gets faster.
class ChargeAction : public SkillAction {
 public:
  explicit ChargeAction(const QVSkillEditor::SkillAction& record);
  FP GetCurrnetDistance(FP time) const;  // from the start

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;

 private:
  FP distance;  // in all
  TSVector orignalPos, originDir;
};
