// Reads records from JSON, for the sample content and for tests:
//
//     {"//": "a comment", "SkillCD": 8000, "Actions": [{"actionType": 11, "Duration": 500}]}
//
// Fields that are left out keep their default. Enumerations are numbers.
#pragma once

#include "battle/skilldata/record.h"

class Json;

namespace QVSkillEditor {
// Throws a Failure if the record has no such field, or if the field has another type.
void ReadText(const Json& text, Record& record);
}  // namespace QVSkillEditor
