// Reads and writes JSON.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

// A value of any kind. Data from outside can be read without a test of each step: json["user"]["id"].Long(7) is 7 if
// one of the two fields is missing, or if the id isn't a whole number.
class Json {
 public:
  using List = std::vector<Json>;
  using Members = std::vector<std::pair<std::string, Json>>;  // the fields of an object, in the order of the text

  Json() = default;
  Json(bool value) : value(value) {}
  Json(int value) : value(int64_t(value)) {}
  Json(int64_t value) : value(value) {}
  Json(double value) : value(value) {}
  Json(std::string text) : value(std::move(text)) {}
  Json(const char* text) : value(std::string(text)) {}
  Json(List list) : value(std::move(list)) {}
  Json(Members members) : value(std::move(members)) {}

  static Json Parse(std::string_view text);  // throws a Failure that tells where the text is damaged
  std::string ToString() const;              // on one line, without spaces

  bool IsNull() const { return std::holds_alternative<std::monostate>(value); }
  bool IsObject() const { return std::holds_alternative<Members>(value); }

  // Each returns the default if the value is of another kind.
  bool Bool(bool defaultValue = false) const;
  int64_t Long(int64_t defaultValue = 0) const;
  double Double(double defaultValue = 0) const;  // also for a whole number
  std::string Text(std::string defaultValue = "") const;
  const List& Items() const;                            // empty if this isn't a list
  const Members& Fields() const;                        // empty if this isn't an object
  const Json& operator[](std::string_view name) const;  // the field of an object; the JSON value null if it is missing

 private:
  struct Writer;
  std::variant<std::monostate, bool, int64_t, double, std::string, List, Members> value;
};
