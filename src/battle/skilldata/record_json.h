// Reads records from JSON, for the sample content and for tests:
//
//     {"//": "a comment", "SkillCD": 8000, "Actions": [{"actionType": 11, "Duration": 500}]}
//
// Fields that are left out keep their default. Enumerations are numbers.
#pragma once

#include "battle/skilldata/record.h"

class Json;

namespace QVSkillEditor {
// Throws a Failure if the record has no such field, or if a number, a text or a bool has another type. For a list or
// a record, a value of another type counts as empty.
void ReadJson(const Json& text, Record& record);
}  // namespace QVSkillEditor
