// The records of skill actions for tests. In a skill file, the arguments of an action have no names, only an order. So
// here is a struct for each type of action, with the arguments that the game reads.
#pragma once

#include "battle/skill/skill_action.h"

namespace ActionRecords {

using QVSkillEditor::ContentValue;
using Type = QVSkillEditor::SkillAction::ActionType;
using RecordRef = Ref<QVSkillEditor::SkillAction>;

// --- arguments
inline Ref<ContentValue> Unused() { return Make<ContentValue>(); }
inline Ref<ContentValue> Whole(int value) {
  const auto arg = Make<ContentValue>();
  arg->IntValue = value;
  return arg;
}
inline Ref<ContentValue> Decimal(float value) {
  const auto arg = Make<ContentValue>();
  arg->FloatValue = value;
  return arg;
}
inline Ref<ContentValue> String(std::string value) {
  const auto arg = Make<ContentValue>();
  arg->StrValue = std::move(value);
  return arg;
}

inline Ref<ContentValue> Position(float x, float y, float z) {  // in thousandths of a unit
  const auto arg = Make<ContentValue>();
  arg->Vector3Value = Make<QVSkillEditor::Vector3f>();
  arg->Vector3Value->X = x;
  arg->Vector3Value->Y = y;
  arg->Vector3Value->Z = z;
  return arg;
}

inline RecordRef MakeRecord(Type type, int duration, std::vector<Ref<ContentValue>> args) {
  const auto record = Make<QVSkillEditor::SkillAction>();
  record->actionType = type;
  record->Duration = duration;
  record->Args = std::move(args);
  return record;
}

// --- the types of actions. Times are in ms, lengths in thousandths of a unit. A duration of -1 has no end.
struct PlayClip {
  int duration = 0;
  std::string clip;
  RecordRef Record() const { return MakeRecord(Type::PLAY_ACTION, duration, {String(clip), Unused()}); }
};
struct ShowEffect {
  int duration = 0, effectID = 0;
  bool followsHero = false;
  RecordRef Record() const {
    return MakeRecord(Type::PLAY_EFFECT, duration,
                      {String(std::to_string(effectID)), Unused(), Unused(), Whole(followsHero)});
  }
};
struct Hit {  // by an area around the hero
  int duration = 0, effectID = 0;
  RecordRef Record() const {
    return MakeRecord(Type::HIT_POINT, duration,
                      {String(std::to_string(effectID)), Unused(), Unused(), Unused(), Unused(), Unused()});
  }
};
struct AddBuff {
  int buffID = 0;
  RecordRef Record() const { return MakeRecord(Type::ADD_BUFF, 0, {String(std::to_string(buffID))}); }
};
struct Jump {
  int duration = 0;
  float distance = 0;  // units
  bool isInvisible = false;
  RecordRef Record() const {
    return MakeRecord(Type::JUMP, duration, {Unused(), Unused(), Decimal(distance), Unused(), Whole(isInvisible)});
  }
};
struct Charge {
  int duration = 0;
  float distance = 0;  // units
  RecordRef Record() const {
    return MakeRecord(Type::CHARGE, duration, {Unused(), Unused(), Decimal(distance), Unused()});
  }
};
struct LinkLightning {
  int duration = 0, radius = 0, maxTargets = 0, hurtInterval = 0, attack = 0;
  RecordRef Record() const {
    return MakeRecord(Type::THUNDER_LINK, duration,
                      {Whole(radius), Whole(maxTargets), Whole(hurtInterval), Whole(attack), Unused(), Unused()});
  }
};
struct Lure {
  int duration = 0, radius = 0, effectID = 0;
  RecordRef Record() const { return MakeRecord(Type::RANGE_HATRED, duration, {Whole(radius), Whole(effectID)}); }
};
struct LendWeapon {
  int duration = 0, weaponID = 0;
  RecordRef Record() const { return MakeRecord(Type::REPLACE_WEAPON, duration, {Whole(weaponID)}); }
};
struct Grow {
  int duration = 0;
  int growTime = 0;  // until the hero has the full size
  int size = 0;      // in thousandths of the usual one
  RecordRef Record() const { return MakeRecord(Type::DURATION_SCALE, duration, {Whole(growTime), Whole(size)}); }
};
struct CallBullets {
  int duration = 0, count = 0, bulletID = 0, interval = 0, searchRange = 0, defaultRange = 0;
  RecordRef Record() const {
    return MakeRecord(
        Type::CALL_BULLET, duration,
        {Whole(count), Whole(bulletID), Unused(), Whole(interval), Whole(searchRange), Whole(defaultRange)});
  }
};
struct CallHelpers {
  int duration = 0, helperID = 0, count = 0, radius = 0;
  RecordRef Record() const {
    return MakeRecord(Type::SUMMON_ASSIST, duration,
                      {Whole(helperID), Whole(count), Unused(), Whole(radius), Unused()});
  }
};

// The action that the game makes from the record.
template <class Action>
Ref<::SkillAction> Create(const Action& action) {
  return ::SkillAction::CreateSkillAction(*action.Record());
}

}  // namespace ActionRecords
