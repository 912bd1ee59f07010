// How actions read what the skill editor has written. What is missing or makes no sense is reported once, when the
// skill is loaded, and costs that action alone.
#pragma once

#include <string>

#include "battle/skilldata/skill_records.h"
#include "core/log/diagnostic.h"

using ActionRecord = QVSkillEditor::SkillAction;

constexpr int MostAtOnce = 1000;  // bullets, helpers: more are a damaged file

inline bool IsSensible(bool sensible) {
  if (!sensible) Diagnostic::Error("QVSkillEditor.SkillAction skill data error");
  return sensible;
}
inline bool HasArgs(const ActionRecord& record, std::size_t count) { return IsSensible(record.Args.size() >= count); }

inline int IntArg(const ActionRecord& record, std::size_t i) { return record.Args[i] ? record.Args[i]->IntValue : 0; }
inline std::string StringArg(const ActionRecord& record, std::size_t i) {
  const auto& arg = record.Args[i];
  return arg && arg->StrValue ? std::string(*arg->StrValue) : std::string();
}
