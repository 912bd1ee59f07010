// Turns objects into JSON texts, and back. A class needs two members for this, as the battle's messages have them:
// fieldNames, such as "iId, sName", and Visit(), which calls back with all fields. The texts are for logs, and leave
// out passwords, tokens and hashes.
//
// Nothing here calls it. It is a tool to find the frame in which two devices begin to compute different battles.
#pragma once

#include "platform/failure.h"
#include "platform/formats/json.h"
#include "platform/object.h"
#include "platform/text.h"

class JsonUtil {
 public:
  template <class T>
  static std::string ToJson(const T& object) {
    return ToValue(object).ToString();
  }
  template <class T>
  static Ref<T> ToObject(std::string_view text) {  // a field that isn't in the text keeps its default
    const Json json = Json::Parse(text);
    if (!json.IsObject()) throw Failure("the JSON text holds no object");
    const Ref<T> object = Make<T>();
    FromValue(json, *object);
    return object;
  }

 private:
  static bool IsSecret(std::string_view name) {  // the name of a field
    return name.ends_with("assword") || name.ends_with("Token") || name.ends_with("Hash");
  }

  // The JSON form of a value. The last three branches are objects, lists, and Refs or optionals of another value.
  template <class T>
  static Json ToValue(const T& value) {
    if constexpr (std::is_same_v<T, bool> || std::is_same_v<T, std::string>) {
      return value;
    } else if constexpr (std::is_floating_point_v<T>) {
      return double(value);
    } else if constexpr (std::is_integral_v<T>) {
      return int64_t(value);
    } else if constexpr (requires { T::fieldNames; }) {
      Json::Members members;
      value.Visit([&, names = Split(T::fieldNames, ',')](const auto&... fields) {
        std::size_t i = 0;
        (members.emplace_back(Trim(names[i++]), ToValue(fields)), ...);
      });
      std::erase_if(members, [](const auto& member) { return IsSecret(member.first); });
      return members;
    } else if constexpr (requires { value.begin(); }) {
      Json::List list;
      for (const auto& element : value) list.push_back(ToValue(element));
      return list;
    } else {
      return value ? ToValue(*value) : Json();
    }
  }

  // Reads the value from its JSON form. The last four branches are objects, lists, optionals and Refs.
  template <class T>
  static void FromValue(const Json& json, T& value) {
    if constexpr (std::is_same_v<T, bool>) {
      value = json.Bool(value);
    } else if constexpr (std::is_same_v<T, std::string>) {
      value = json.Text(value);
    } else if constexpr (std::is_floating_point_v<T>) {
      value = T(json.Double(value));
    } else if constexpr (std::is_integral_v<T>) {
      value = T(json.Long(value));
    } else if constexpr (requires { T::fieldNames; }) {
      value.Visit([&, names = Split(T::fieldNames, ',')](auto&... fields) {
        std::size_t i = 0;
        (FromValue(json[Trim(names[i++])], fields), ...);
      });
    } else if constexpr (requires { value.begin(); }) {
      value.clear();
      for (const Json& element : json.Items()) FromValue(element, value.emplace_back());
    } else if constexpr (requires { value.emplace(); }) {
      json.IsNull() ? value.reset() : FromValue(json, value.emplace());
    } else {
      value = nullptr;
      if (json.IsNull()) return;
      value = Make<std::remove_reference_t<decltype(*value)>>();
      FromValue(json, *value);
    }
  }
};
