// Reads the arguments of a skill's action from its record. If an argument is missing or makes no sense, this is logged
// when the action is made. The action then does nothing useful until its time is over, and the rest of the skill works.
// Records may have more arguments than the action reads.
#pragma once

#include <string>

#include "battle/skilldata/skill_records.h"
#include "core/log/diagnostic.h"

using ActionRecord = QVSkillEditor::SkillAction;

constexpr int MaxPerAction = 1000;  // bullets or helpers of an action. More than that: the file is damaged

inline bool CheckArg(bool sensible) {  // logs an error if not
  if (!sensible) Diagnostic::Error("QVSkillEditor.SkillAction skill data error");
  return sensible;
}
inline bool HasArgs(const ActionRecord& record, std::size_t count) { return CheckArg(record.Args.size() >= count); }

// 0 or empty: the record has no value there.
inline int IntArg(const ActionRecord& record, std::size_t i) { return record.Args[i] ? record.Args[i]->IntValue : 0; }
inline std::string StringArg(const ActionRecord& record, std::size_t i) {
  const auto& arg = record.Args[i];
  return arg && arg->StrValue ? std::string(*arg->StrValue) : std::string();
}
