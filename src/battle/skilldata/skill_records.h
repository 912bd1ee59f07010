// A skill as the skill editor writes it: a timeline of actions and particle emitters. Times are in milliseconds.
//
// The battle makes its own objects from these records. They have the same names, but without the namespace: a Skill is
// made from a QVSkillEditor::Skill. The battle ignores what is called unused here.
#pragma once

#include "battle/skilldata/record.h"
#include "battle/world/area_shape.h"

namespace QVSkillEditor {

struct Vector3f : RecordOf<Vector3f> {
  float X = 0, Y = 0, Z = 0;
  void VisitFields(FieldVisitor& visitor) override;
};
struct Vector2f : RecordOf<Vector2f> {
  float X = 0, Y = 0;
  void VisitFields(FieldVisitor& visitor) override;
};
struct Vector2i : RecordOf<Vector2i> {
  int32_t X = 0, Y = 0;
  void VisitFields(FieldVisitor& visitor) override;
};
struct RectF : RecordOf<RectF> {
  float X = 0, Y = 0, Width = 0, Height = 0;
  void VisitFields(FieldVisitor& visitor) override;
};

// One argument of an action or a path. The code that reads the argument knows which member is set.
struct ContentValue : RecordOf<ContentValue> {
  bool BoolValue = false;
  int32_t IntValue = 0;
  Text StrValue;
  float FloatValue = 0;
  Ref<Vector3f> Vector3Value;
  void VisitFields(FieldVisitor& visitor) override;
};

struct SkillAction : RecordOf<SkillAction> {
  // clang-format off
  enum class ActionType : int32_t {
    UNKNOWN, PLAY_ACTION, PLAY_EFFECT, HIT_POINT, MOVE_LIMIT, CANCEL_LIMIT, ADD_BUFF, MAKE_SKILL, WAIT_COMBO, PLAY_SOUND,
    SHOW_WARNING, JUMP, SUMMONED, EMIT_PARTICLE, CAMERA_SHAKE, CAMERA_BLUR, CAMERA_BLACK, SLOW_ACTION, CHARGE,
    THUNDER_LINK, RANGE_HATRED, REPLACE_WEAPON, DURATION_SCALE, CALL_BULLET, SUMMON_ASSIST
  };
  // clang-format on
  ActionType actionType{};
  int32_t StartTime = 0, Duration = 0;
  std::vector<Ref<ContentValue>> Args;
  void VisitFields(FieldVisitor& visitor) override;
};

struct SkillShapeNew : RecordOf<SkillShapeNew> {
  ::ShapeType shapeType{};
  FP Radius, Width, Height, Angle;
  void VisitFields(FieldVisitor& visitor) override;
};

// The way of a particle.
struct SkillPath : RecordOf<SkillPath> {
  enum class PathType : int32_t { NONE, LINE, FOLLOW, HELIX, SCALE, PARABOLA, FIXED_POSITION };
  enum class BasePoint : int32_t { TARGET, SELF };
  PathType pathType{};
  BasePoint basePoint{};  // unused
  std::vector<Ref<ContentValue>> Args;
  void VisitFields(FieldVisitor& visitor) override;
};

struct SkillParticle : RecordOf<SkillParticle> {
  int32_t Id = 0, StartTime = 0, Duration = 0;
  std::vector<Ref<SkillAction>> Actions;
  Text Effect;               // the id of an effect; of a bullet if IsBullet is set
  int32_t HurtInterval = 0;  // ms between two hits of its area; 0: it hits once
  Text HitEffect;            // the id of an effect
  Ref<SkillPath> Path;
  Ref<SkillShapeNew> HitShape;  // unused: the effect has a shape
  bool IsBullet = false, FollowTarget = false;
  std::optional<std::vector<int32_t>> HitBuffs;  // its area gives these buffs in place of damage. none: it hurts
  void VisitFields(FieldVisitor& visitor) override;
};

struct SkillParticleEmitter : RecordOf<SkillParticleEmitter> {
  enum class EmitterType : int32_t { FIXED, RANDOM };
  int32_t Id = 0, StartTime = 0, Duration = 0;
  Ref<Vector3f> EmitterPosition;  // from the hero, in mm: right, up, forward
  std::vector<Ref<SkillParticle>> Particles;

  // --- unused
  EmitterType emitterType{};
  Ref<SkillShapeNew> EmitterShape;
  int32_t MaxCount = 0;
  Ref<SkillParticle> ParticleTemplate;
  void VisitFields(FieldVisitor& visitor) override;
};

// Unused.
struct SkillEvent : RecordOf<SkillEvent> {
  enum class EventType : int32_t { UNKNOWN, SKILL_OVER, ACTION_OVER, PARTICLE_OVER };
  int32_t Id = 0;
  EventType eventType{};
  std::vector<Ref<ContentValue>> Conditions;
  std::vector<Ref<SkillAction>> Actions;
  void VisitFields(FieldVisitor& visitor) override;
};

// Unused.
struct SkillActionGroup : RecordOf<SkillActionGroup> {
  enum class GroupType : int32_t { PARALLEL, SEQUENCE };
  int32_t Id = 0;
  GroupType groupType{};
  std::vector<Ref<SkillAction>> Actions;
  void VisitFields(FieldVisitor& visitor) override;
};

// The root of a skill file.
struct Skill : RecordOf<Skill> {
  enum class SkillType : int32_t { NONE, GENERAL };
  enum class TargetType : int32_t { ENEMY, FRIEND, SELF, ENEMY_BULLET = 4 };
  int32_t TargetMask = 0;              // the targets of its areas: bits of EffectEntity::Target
  int32_t SkillCD = 0, SkillTime = 0;  // the cooldown, and how long the skill runs
  std::vector<Ref<SkillAction>> Actions;
  std::vector<Ref<SkillParticleEmitter>> Emitters;

  // --- unused
  int32_t Id = 0;
  SkillType skillType{};
  int32_t CastingDistance = 0;
  std::vector<Ref<SkillEvent>> Events;
  std::vector<Ref<SkillActionGroup>> ActionGroups;
  std::vector<TargetType> TargetTypes;  // not in the files, either
  void VisitFields(FieldVisitor& visitor) override;
};

// --- unused: lists of ids
struct SkillID : RecordOf<SkillID> {
  Text Id, StrID;
  void VisitFields(FieldVisitor& visitor) override;
};
struct SkillIDS : RecordOf<SkillIDS> {
  std::vector<Ref<SkillID>> Skills;
  void VisitFields(FieldVisitor& visitor) override;
};
struct StringID : RecordOf<StringID> {
  Text Id;
  void VisitFields(FieldVisitor& visitor) override;
};
struct AllStringID : RecordOf<AllStringID> {
  std::vector<Ref<StringID>> Ids;
  void VisitFields(FieldVisitor& visitor) override;
};

}  // namespace QVSkillEditor
