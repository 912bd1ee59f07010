// Built-in resources by their path. A path that leads nowhere is an error record.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class ResourceMgr {
 public:
  static std::string LoadText(std::string_view path);                         // empty when missing
  static std::optional<std::string> LoadTextBytes(std::string_view path);
};
