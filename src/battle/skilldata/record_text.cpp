/*
 * Fills a record from a JSON object by matching names. For each member, a new reader goes through
 * the record's whole field list, and only the field with that name takes the value. Nested records
 * and lists of records lead back to ReadText, so a tree of records is read by recursion.
 */
#include "battle/skilldata/record_text.h"

#include "platform/failure.h"
#include "platform/formats/json.h"

namespace QVSkillEditor {

namespace {

class TextReader final : public FieldVisitor {
 public:
  TextReader(const std::string& name, const Json& json) : name(name), json(json) {}

  void Visit(int, const char* field, int32_t& value) override {
    if (IsNamed(field)) value = int32_t(json.Long());
  }
  void Visit(int, const char* field, bool& value) override {
    if (IsNamed(field)) value = json.Bool();
  }
  void Visit(int, const char* field, float& value) override {
    if (IsNamed(field)) value = float(json.Double());
  }
  void Visit(int, const char* field, FP& value) override {
    if (IsNamed(field)) value = FP::FromFloat(float(json.Double()));
  }
  void Visit(int, const char* field, Text& value) override {
    if (IsNamed(field)) value = json.Text();
  }
  void Visit(int, const char* field, std::vector<int32_t>& value) override {
    if (!IsNamed(field)) return;
    for (const Json& item : json.Items()) value.push_back(int32_t(item.Long()));
  }
  void Visit(int key, const char* field, std::optional<std::vector<int32_t>>& value) override {
    // Compares the names itself, since the Visit for plain lists sets found. The emplace makes the
    // list present even if the JSON list is empty, so that differs from a field left out.
    if (name == field) Visit(key, field, value.emplace());
  }
  void Visit(int, const char* field, RecordSlot& records) override {
    if (!IsNamed(field)) return;
    if (!records.isList) return ReadText(json, records.Add());
    for (const Json& item : json.Items()) ReadText(item, records.Add());
  }
  void VisitEnum(int key, const char* field, int32_t& value, ZeroRule) override { Visit(key, field, value); }

  bool found = false;

 private:
  bool IsNamed(const char* field) { return name == field && (found = true); }

  const std::string& name;
  const Json& json;
};

}  // namespace

void ReadText(const Json& text, Record& record) {
  record.Preset();
  for (const auto& [name, value] : text.Fields()) {
    // Without this, a comment would be refused as an unknown field.
    if (name == "//") continue;
    TextReader reader(name, value);
    record.Fields(reader);
    // Known only after the whole field list was visited, as the match may be its last entry.
    if (!reader.found) throw Failure("there is no field " + name);
  }
}

}  // namespace QVSkillEditor
