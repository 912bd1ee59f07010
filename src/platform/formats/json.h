// JSON, read and written.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

// A value of any kind. Asking for a member that is not there, or for another kind, answers the default.
class Json {
 public:
  using List = std::vector<Json>;
  using Members = std::vector<std::pair<std::string, Json>>;  // in the order in which they were written

  Json() = default;
  Json(bool value) : value(value) {}
  Json(int value) : value(int64_t(value)) {}
  Json(int64_t value) : value(value) {}
  Json(double value) : value(value) {}
  Json(std::string text) : value(std::move(text)) {}
  Json(const char* text) : value(std::string(text)) {}
  Json(List list) : value(std::move(list)) {}
  Json(Members members) : value(std::move(members)) {}

  static Json Parse(std::string_view text);  // a Failure says where it is damaged
  std::string ToString() const;

  bool IsNull() const { return std::holds_alternative<std::monostate>(value); }
  bool IsObject() const { return std::holds_alternative<Members>(value); }
  bool Bool(bool otherwise = false) const;
  int64_t Long(int64_t otherwise = 0) const;
  double Double(double otherwise = 0) const;
  std::string Text(std::string otherwise = "") const;
  const List& Items() const;
  const Members& Fields() const;
  bool Has(std::string_view name) const;
  const Json& operator[](std::string_view name) const;  // null when missing

 private:
  struct Writer;
  std::variant<std::monostate, bool, int64_t, double, std::string, List, Members> value;
};
