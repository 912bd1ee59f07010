// Each field with its key in skill files, and its name in JSON. A key is 8 times the number of the field, and a code
// for its type: see record.h.
#include "battle/skilldata/skill_records.h"

namespace QVSkillEditor {

// The code 5 marks a float: 13 is 8 * 1 + 5, and 21 is 8 * 2 + 5. The visitor gets each member by
// reference, so it can replace the value.
void Vector3f::VisitFields(FieldVisitor& v) {
  v.Visit(13, "X", X);
  v.Visit(21, "Y", Y);
  v.Visit(29, "Z", Z);
}

void Vector2f::VisitFields(FieldVisitor& v) {
  v.Visit(13, "X", X);
  v.Visit(21, "Y", Y);
}

// Whole numbers have the code 0, so X has the key 8 here, not 13 as in Vector2f.
void Vector2i::VisitFields(FieldVisitor& v) {
  v.Visit(8, "X", X);
  v.Visit(16, "Y", Y);
}

void RectF::VisitFields(FieldVisitor& v) {
  v.Visit(13, "X", X);
  v.Visit(21, "Y", Y);
  v.Visit(29, "Width", Width);
  v.Visit(37, "Height", Height);
}

void ContentValue::VisitFields(FieldVisitor& v) {
  v.Visit(8, "BoolValue", BoolValue);
  v.Visit(16, "IntValue", IntValue);
  v.Visit(26, "StrValue", StrValue);
  v.Visit(37, "FloatValue", FloatValue);
  // Texts and nested records share the code 2: 42 is 8 * 5 + 2.
  v.Visit(42, "Vector3Value", Vector3Value);
}

void SkillAction::VisitFields(FieldVisitor& v) {
  v.Visit(8, "actionType", actionType);
  v.Visit(16, "StartTime", StartTime);
  v.Visit(24, "Duration", Duration);
  // A list of records has one key for the whole list, with the same code as a single record.
  v.Visit(34, "Args", Args);
}

void SkillShapeNew::VisitFields(FieldVisitor& v) {
  v.Visit(8, "shapeType", shapeType);
  // An FP has the code of a float, and the JSON readers convert it with FP::FromFloat.
  v.Visit(21, "Radius", Radius);
  v.Visit(29, "Width", Width);
  v.Visit(37, "Height", Height);
  v.Visit(45, "Angle", Angle);
}

void SkillPath::VisitFields(FieldVisitor& v) {
  v.Visit(8, "pathType", pathType);
  v.Visit(16, "basePoint", basePoint);
  v.Visit(26, "Args", Args);
}

// The lowest three bits of the keys 45, 47 and 68 don't fit the types of their fields, but files have them so.
void SkillParticle::VisitFields(FieldVisitor& v) {
  v.Visit(8, "Id", Id);
  v.Visit(16, "StartTime", StartTime);
  v.Visit(24, "Duration", Duration);
  v.Visit(34, "Actions", Actions);
  v.Visit(42, "Effect", Effect);
  // The keys 42, 45 and 47 all have the field number 5, so only the whole key tells Effect,
  // HurtInterval and HitEffect apart. The same goes for 64 and 68, with the number 8.
  v.Visit(45, "HurtInterval", HurtInterval);
  v.Visit(47, "HitEffect", HitEffect);
  v.Visit(50, "Path", Path);
  v.Visit(58, "HitShape", HitShape);
  v.Visit(64, "IsBullet", IsBullet);
  v.Visit(68, "FollowTarget", FollowTarget);
  // 72 is 8 * 9 + 0, the code of a single whole number, although this is a list. If no visitor
  // touches the optional, it stays absent, which isn't the same as an empty list.
  v.Visit(72, "HitBuffs", HitBuffs);
}

void SkillParticleEmitter::VisitFields(FieldVisitor& v) {
  v.Visit(8, "Id", Id);
  v.Visit(16, "StartTime", StartTime);
  v.Visit(24, "Duration", Duration);
  v.Visit(32, "emitterType", emitterType);
  v.Visit(42, "EmitterShape", EmitterShape);
  v.Visit(50, "EmitterPosition", EmitterPosition);
  v.Visit(56, "MaxCount", MaxCount);
  v.Visit(66, "ParticleTemplate", ParticleTemplate);
  v.Visit(74, "Particles", Particles);
}

void SkillEvent::VisitFields(FieldVisitor& v) {
  v.Visit(8, "Id", Id);
  v.Visit(16, "eventType", eventType);
  v.Visit(26, "Conditions", Conditions);
  v.Visit(34, "Actions", Actions);
}

void SkillActionGroup::VisitFields(FieldVisitor& v) {
  v.Visit(8, "Id", Id);
  v.Visit(16, "groupType", groupType);
  v.Visit(26, "Actions", Actions);
}

// Visitors get down to the smaller records from here: emitters hold particles, these hold actions,
// and these hold arguments. TargetTypes isn't listed, so ReadJson refuses a member with that name.
void Skill::VisitFields(FieldVisitor& v) {
  v.Visit(8, "Id", Id);
  v.Visit(16, "skillType", skillType);
  v.Visit(24, "TargetMask", TargetMask);
  v.Visit(32, "CastingDistance", CastingDistance);
  v.Visit(40, "SkillCD", SkillCD);
  v.Visit(48, "SkillTime", SkillTime);
  v.Visit(58, "Actions", Actions);
  v.Visit(66, "Emitters", Emitters);
  v.Visit(74, "Events", Events);
  v.Visit(82, "ActionGroups", ActionGroups);
}

void SkillID::VisitFields(FieldVisitor& v) {
  v.Visit(10, "Id", Id);
  v.Visit(18, "StrID", StrID);
}
void SkillIDS::VisitFields(FieldVisitor& v) { v.Visit(10, "Skills", Skills); }
void StringID::VisitFields(FieldVisitor& v) { v.Visit(10, "Id", Id); }
void AllStringID::VisitFields(FieldVisitor& v) { v.Visit(10, "Ids", Ids); }

}  // namespace QVSkillEditor
