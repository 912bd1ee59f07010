// The records of skill actions for tests. In a skill file, the arguments of an action have no names, only an order.
// Here each type of action that does something has a struct, which names the arguments that the game reads.
#pragma once

#include "battle/skill/skill_action.h"

namespace ActionRecords {

using QVSkillEditor::ContentValue;
using Type = QVSkillEditor::SkillAction::ActionType;
using RecordRef = Ref<QVSkillEditor::SkillAction>;

// --- arguments
// The game doesn't read this argument, but the record has to have it.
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

inline Ref<ContentValue> Position(float x, float y, float z) {  // mm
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

// --- the types of actions. Times are in ms, and lengths in mm if nothing else is said. A duration of -1 has no end.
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
struct Hit {  // hurts the first enemy whom the middle of the hero touches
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
struct Jump {  // each step is longer than the one before
  int duration = 0;
  float distance = 0;  // m, only of the last step
  bool isInvisible = false;
  RecordRef Record() const {
    return MakeRecord(Type::JUMP, duration, {Unused(), Unused(), Decimal(distance), Unused(), Whole(isInvisible)});
  }
};
struct Charge {  // a run through all enemies
  int duration = 0;
  float distance = 0;  // m, of the whole run
  RecordRef Record() const {
    return MakeRecord(Type::CHARGE, duration, {Unused(), Unused(), Decimal(distance), Unused()});
  }
};
struct LinkLightning {  // links the hero to the nearest monsters
  int duration = 0, radius = 0, maxTargets = 0, hurtInterval = 0;
  int attack = 0;  // of each hit; 0: the hero's own
  RecordRef Record() const {
    return MakeRecord(Type::THUNDER_LINK, duration,
                      {Whole(radius), Whole(maxTargets), Whole(hurtInterval), Whole(attack), Unused(), Unused()});
  }
};
struct Lure {  // monsters come to the place where the hero has begun the skill
  int duration = 0, radius = 0;
  int effectID = 0;  // shown on the monsters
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
struct CallBullets {  // from the sky
  int duration = 0, count = 0, bulletID = 0, interval = 0;
  int searchRange = 0;   // for the monster to which a bullet flies
  int defaultRange = 0;  // ahead of the hero: where the bullets land without a monster
  RecordRef Record() const {
    return MakeRecord(
        Type::CALL_BULLET, duration,
        {Whole(count), Whole(bulletID), Unused(), Whole(interval), Whole(searchRange), Whole(defaultRange)});
  }
};
struct CallHelpers {  // each of them comes to another monster
  int duration = 0, helperID = 0, count = 0;
  int radius = 0;  // around the hero, for helpers without a monster. Rounded down to whole cells of 1 m
  RecordRef Record() const {
    return MakeRecord(Type::SUMMON_ASSIST, duration,
                      {Whole(helperID), Whole(count), Unused(), Whole(radius), Unused()});
  }
};

// The action that the game makes from the record. Mind the names: the record's class is QVSkillEditor::SkillAction.
template <class Action>
Ref<::SkillAction> Create(const Action& action) {
  return ::SkillAction::CreateSkillAction(*action.Record());
}

}  // namespace ActionRecords
