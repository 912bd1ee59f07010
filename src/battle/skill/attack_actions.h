// Actions of an active skill that attack: hits, bullets, buffs, a lure, and a charge through the enemies.
#pragma once

#include "battle/skill/skill_action.h"
#include "battle/skill/skill_shape.h"

// An area that moves with the caller and hurts the enemies in it. Melee weapons use this action for each hit of a
// swing: they set the fields, and call Start() and Stop(). In a skill's file, the action only names an effect. So its
// area is no larger than a point, and hurts the first enemy that touches the middle of the hero.
class SkillHitAction : public SkillAction {
 public:
  SkillHitAction() = default;
  explicit SkillHitAction(const QVSkillEditor::SkillAction& record);

  TSVector offsetPos;  // of the area, from the caller: right, up, forward
  TSVector center;     // of its body, from there
  SkillShape skillShape;
  int FxID = 0;                        // the effect that shows the area
  std::string hitEffectName;           // the path of that effect
  FP Scale = 1;                        // of that effect
  int hittedFxID = 0;                  // the effect on an enemy that is hit. 0: the usual one
  int DebuffID = 0, CritDebuffID = 0;  // buffs for enemies that are hit, and that are hit critically. 0: none
  int TargetMask = 0;                  // whom a circle or a sector hurts: bits of EffectEntity::Target
  bool ResistBullet = false;           // enemy bullets can't pass the area
  bool ReboundBullet = false;          // enemy bullets fly back
  bool ThroughEntity = false;          // the area hurts more than one enemy

  bool AutoRelease = false;  // only tests read it

  void Start(Entity& caller) { OnStart(caller); }
  void Stop(Entity& caller) { OnStop(caller); }

 protected:
  void OnStart(Entity& caller) override;
  void OnStop(Entity& caller) override;

 private:
  Ref<EffectEntity> area;  // null: not there now
};

// Bullets that come from the sky, one after the other. Each bullet flies to the monster that is the nearest to the
// caller when the bullet starts.
class CallBulletAction : public SkillAction {
 public:
  explicit CallBulletAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller) override;

 private:
  void Shoot(Entity& caller, TSVector sky) const;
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
  void OnStart(Entity& caller) override;

 private:
  int buffID = 0;
};

// A lure ("hatred") at the caller's place: monsters around walk there and stay, also if he goes away. Bosses ignore it.
// See lure.cpp.
class RangeHatredAction : public SkillAction {
 public:
  explicit RangeHatredAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller) override;
  TweenState OnUpdate(Entity& caller, FP time) override;
  void OnStop(Entity& caller) override;

 private:
  FP radius;
  int effectID = 0;                // shown on the monsters. 0: none
  TSVector center;                 // where they walk to
  std::vector<Ref<Entity>> lured;  // the monsters that are lured now
};

// The caller runs straight ahead, through everything but walls and rocks. He starts slowly and gets faster.
//
// The run ends with the first frame after its Duration, when he has gone farther than the distance in the skill's file:
// with 4 m and 0.4 s, he gets 5.3 m far. The files are made for it.
class ChargeAction : public SkillAction {
 public:
  explicit ChargeAction(const QVSkillEditor::SkillAction& record);

 protected:
  void OnStart(Entity& caller) override;
  TweenState OnUpdate(Entity& caller, FP time) override;

 private:
  FP DistanceAfter(FP time) const;  // from the start of the run, without walls
  FP distance;                      // after exactly the Duration
  TSVector start, direction;
};
