#include "battle/skilldata/record_json.h"

#include <cmath>

#include "platform/failure.h"
#include "platform/formats/json.h"

namespace QVSkillEditor {

namespace {

// Reads the value of one member into the field with the same name.
//
// Json can't tell the type of a value. But it returns the given default if the type is wrong. So a value that changes
// with the default has the wrong type.
class JsonReader final : public FieldVisitor {
 public:
  JsonReader(const std::string& name, const Json& json) : name(name), json(json) {}

  void Visit(int, const char* field, int32_t& value) override {
    if (IsNamed(field)) value = Integer(json);
  }
  void Visit(int, const char* field, bool& value) override {
    if (!IsNamed(field)) return;
    value = json.Bool();
    if (value != json.Bool(!value)) ThrowWrongType("yes or no");
  }
  void Visit(int, const char* field, float& value) override {
    if (IsNamed(field)) value = float(Number());
  }
  void Visit(int, const char* field, FP& value) override {
    if (IsNamed(field)) value = FP::FromFloat(float(Number()));
  }
  void Visit(int, const char* field, Text& value) override {
    if (!IsNamed(field)) return;
    value = json.Text();
    if (value->empty() && !json.Text("other").empty()) ThrowWrongType("a text");
  }
  void Visit(int, const char* field, std::vector<int32_t>& value) override {
    if (!IsNamed(field)) return;
    for (const Json& item : json.Items()) value.push_back(Integer(item));
  }
  void Visit(int key, const char* field, std::optional<std::vector<int32_t>>& value) override {
    if (IsNamed(field)) Visit(key, field, value.emplace());
  }
  void Visit(int, const char* field, RecordSlot& records) override {
    if (!IsNamed(field)) return;
    if (!records.isList) return ReadJson(json, records.Add());
    for (const Json& item : json.Items()) ReadJson(item, records.Add());
  }
  void VisitEnum(int key, const char* field, int32_t& value, ZeroRule) override { Visit(key, field, value); }

  bool found = false;  // the record has a field with this name

 private:
  [[noreturn]] void ThrowWrongType(const char* wanted) const { throw Failure(name + " takes " + wanted); }
  int32_t Integer(const Json& number) const {
    const int64_t value = number.Long(INT64_MAX);  // this default is refused as too large
    if (value != int32_t(value)) ThrowWrongType("a whole number");
    return int32_t(value);
  }
  double Number() const {
    const double value = json.Double(NAN);
    if (std::isnan(value)) ThrowWrongType("a number");
    return value;
  }

  bool IsNamed(const char* field) {
    const bool isIt = name == field;
    found = found || isIt;
    return isIt;
  }

  const std::string& name;
  const Json& json;
};

}  // namespace

void ReadJson(const Json& text, Record& record) {
  record.SetDefaults();
  for (const auto& [name, value] : text.Fields()) {
    if (name == "//") continue;  // a comment
    JsonReader reader(name, value);
    record.VisitFields(reader);
    if (!reader.found) throw Failure("there is no field " + name);
  }
}

}  // namespace QVSkillEditor
