// Actions of an active skill that attack: hits, bullets, buffs, a lure, and a charge through the enemies.
#pragma once

#include "battle/skill/skill_action.h"
#include "battle/skill/skill_shape.h"

// An area that moves with the caller and hurts the enemies in it. Melee weapons also use this action, for each hit of a
// swing: they set the fields, and call Start() and Stop().
class SkillHitAction : public SkillAction {
 public:
  SkillHitAction() = default;
  explicit SkillHitAction(const QVSkillEditor::SkillAction& record);

  TSVector offsetPos;  // of the area from the caller: right, up, forward
  TSVector center;     // of its body from there
  SkillShape skillShape;
  int FxID = 0;                        // the effect that shows the area
  std::string hitEffectName;           // the path of that effect
  FP Scale = 1;                        // of that effect
  int hittedFxID = 0;                  // the effect on an enemy that is hit. 0: the usual one
  int DebuffID = 0, CritDebuffID = 0;  // buffs for enemies that are hit, and that are hit critically. 0: none
  int TargetMask = 0;                  // whom a circle or a sector hurts: bits of EffectEntity::Target
  bool ReboundBullet = false;          // enemy bullets fly back
  bool ThroughEntity = false;          // the area hurts more than one enemy

  bool AutoRelease = false;  // only tests read it

  void Start(Entity& caller) { OnStart(caller, nullptr, 0); }
  void Stop(Entity& caller) { OnStop(caller, nullptr, 0); }

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  Ref<EffectEntity> mEffEnt;  // the area, while it lasts
};

// Bullets that come from the sky, one after the other. Each bullet flies to the monster that is the nearest to the
// caller when the bullet starts.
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
  FP DefaultRange;  // without a monster, the bullets hit the ground this far ahead of the caller
};

class AddBuffAction : public SkillAction {
 public:
  explicit AddBuffAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;

 private:
  int buffID = 0;
};

// A lure ("hatred") at the caller's place: monsters around walk there and stay, also if he goes away. Bosses ignore it.
// See lure.cpp.
class RangeHatredAction : public SkillAction {
 public:
  explicit RangeHatredAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;

 private:
  FP Radius;
  int TargetFxID = 0;                   // shown on the monsters
  TSVector CenterPos;                   // where they walk to
  std::vector<Ref<Entity>> TargetList;  // the monsters that are lured now
};

// The caller runs straight ahead, through everything but walls and rocks. He starts slowly and gets faster.
class ChargeAction : public SkillAction {
 public:
  explicit ChargeAction(const QVSkillEditor::SkillAction& record);
  FP GetCurrnetDistance(FP time) const;  // from the start of the run, after so many seconds

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;

 private:
  FP distance;                     // of the whole run
  TSVector orignalPos, originDir;  // where the run starts, and where to
};
