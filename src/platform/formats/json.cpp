#include "platform/formats/json.h"

#include <nlohmann/json.hpp>

#include "platform/failure.h"

using Tree = nlohmann::ordered_json;

// FromTree and Writer call themselves for each level. A text with very many levels would use up the stack.
static constexpr int maxDepth = 200;

static Json FromTree(const Tree& tree) {
  switch (tree.type()) {
    case Tree::value_t::boolean: return tree.get<bool>();
    case Tree::value_t::number_integer: return tree.get<int64_t>();
    case Tree::value_t::number_unsigned: {
      const uint64_t number = tree.get<uint64_t>();
      const bool fitsIntoLong = number <= INT64_MAX;
      return fitsIntoLong ? Json(int64_t(number)) : Json(double(number));
    }
    case Tree::value_t::number_float: return tree.get<double>();
    case Tree::value_t::string: return tree.get<std::string>();
    case Tree::value_t::array: {
      Json::List list;
      for (const Tree& item : tree) list.push_back(FromTree(item));
      return list;
    }
    case Tree::value_t::object: {
      Json::Members members;
      for (const auto& [name, item] : tree.items()) members.emplace_back(name, FromTree(item));
      return members;
    }
    default: return {};  // null
  }
}

Json Json::Parse(std::string_view text) {
  try {
    return FromTree(Tree::parse(text, [](int depth, Tree::parse_event_t, Tree&) {
      if (depth > maxDepth) throw Failure("JSON nested too deeply");
      return true;
    }));
  } catch (const Tree::parse_error& error) {  // its own message quotes the text, which may hold secrets
    throw Failure("damaged JSON at byte " + std::to_string(error.byte));
  } catch (const Tree::exception&) { throw Failure("damaged JSON: a number that is too large"); }
}

struct Json::Writer {  // converts a value to a Tree, which can write itself
  Tree operator()(std::monostate) const { return {}; }
  Tree operator()(const List& list) const {
    Tree tree = Tree::array();
    for (const Json& item : list) tree.push_back(std::visit(*this, item.value));
    return tree;
  }
  Tree operator()(const Members& members) const {
    Tree tree = Tree::object();
    for (const auto& [name, item] : members) tree[name] = std::visit(*this, item.value);
    return tree;
  }
  Tree operator()(const auto& plain) const { return plain; }
};

std::string Json::ToString() const {
  constexpr int onOneLine = -1;
  constexpr bool escapeNonAscii = false;
  return std::visit(Writer(), value).dump(onOneLine, ' ', escapeNonAscii, Tree::error_handler_t::replace);
}

bool Json::Bool(bool defaultValue) const {
  const bool* found = std::get_if<bool>(&value);
  return found ? *found : defaultValue;
}
int64_t Json::Long(int64_t defaultValue) const {
  const int64_t* found = std::get_if<int64_t>(&value);
  return found ? *found : defaultValue;
}
double Json::Double(double defaultValue) const {
  if (const int64_t* whole = std::get_if<int64_t>(&value)) return double(*whole);
  const double* found = std::get_if<double>(&value);
  return found ? *found : defaultValue;
}
std::string Json::Text(std::string defaultValue) const {
  const std::string* found = std::get_if<std::string>(&value);
  return found ? *found : defaultValue;
}
const Json::List& Json::Items() const {
  static const List none;
  const List* found = std::get_if<List>(&value);
  return found ? *found : none;
}
const Json::Members& Json::Fields() const {
  static const Members none;
  const Members* found = std::get_if<Members>(&value);
  return found ? *found : none;
}
const Json& Json::operator[](std::string_view name) const {
  static const Json null;
  for (const auto& [field, item] : Fields()) {
    if (field == name) return item;
  }
  return null;
}
