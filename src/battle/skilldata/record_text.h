// Records from readable text, for the sample content and for tests: a JSON object with the fields that matter, by their
// names. Enumerations are numbers; a member "//" is a remark.
#pragma once

#include "battle/skilldata/record.h"

class Json;

namespace QVSkillEditor {
void ReadText(const Json& text,
              Record& record);  // a Failure names a field that is unknown or takes another kind of value
}
