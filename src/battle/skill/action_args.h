// Reads the arguments of a skill's action from its record. If an argument is missing or makes no sense, this is logged
// when the action is made. The action then does nothing useful until its time is over, and the rest of the skill works.
// Records may have more arguments than the action reads.
#pragma once

#include <string>

#include "battle/skilldata/skill_records.h"
#include "core/log/diagnostic.h"

using ActionRecord = QVSkillEditor::SkillAction;

constexpr int MaxPerAction = 1000;  // bullets, helpers or targets of an action. More than that: the file is damaged

inline bool CheckArg(bool isValid) {  // logs an error if not
  if (!isValid) Diagnostic::Error("QVSkillEditor.SkillAction skill data error");
  return isValid;
}
inline bool HasArgs(const ActionRecord& record, std::size_t count) { return CheckArg(record.Args.size() >= count); }

// Read the argument at an index, from 0 on, which has to exist. It may have no value: the result is then 0 or empty.
inline int IntArg(const ActionRecord& record, std::size_t i) { return record.Args[i] ? record.Args[i]->IntValue : 0; }
inline FP FloatArg(const ActionRecord& record, std::size_t i) {
  return record.Args[i] ? FP::FromFloat(record.Args[i]->FloatValue) : FP(0);
}
inline std::string StringArg(const ActionRecord& record, std::size_t i) {
  const auto& arg = record.Args[i];
  return arg && arg->StrValue ? std::string(*arg->StrValue) : std::string();
}
// Turns ms into seconds, and mm into metres: 1500 is 1.5.
inline FP ThousandthsArg(const ActionRecord& record, std::size_t i) { return FP(IntArg(record, i)) / 1000; }
inline TSVector ToMetres(const Ref<QVSkillEditor::Vector3f>& thousandths) {  // null: zero
  if (!thousandths) return {};
  return TSVector{FP::FromFloat(thousandths->X), FP::FromFloat(thousandths->Y), FP::FromFloat(thousandths->Z)} / 1000;
}
inline TSVector PositionArg(const ActionRecord& record, std::size_t i) {
  return record.Args[i] ? ToMetres(record.Args[i]->Vector3Value) : TSVector();
}
