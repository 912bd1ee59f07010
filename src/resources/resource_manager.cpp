#include "resources/resource_manager.h"

#include <algorithm>

#include "platform/text.h"

static std::string Lower(std::string_view text) {
  std::string lower(text);
  for (char& c : lower) c = c >= 'A' && c <= 'Z' ? char(c + 32) : c;
  return lower;
}

bool ResourceManager::ShouldLoadByAb(std::string_view path) {
  static constexpr std::string_view begins[] = {"uipanel",   "atlas",  "resource",           "effect", "images",
                                                "materials", "shader", "animatorcontroller", "sound"};
  const std::string lower = Lower(path);
  return std::ranges::any_of(begins, [&](auto begin) { return lower.starts_with(begin); });
}

std::string ResourceManager::GetAbName(std::string_view path, std::string& assetName) {
  const std::size_t slash = path.rfind('/');
  assetName = slash == path.npos ? "" : path.substr(slash + 1);
  if (slash == path.npos) return "";
  std::string bundle = Lower(path.substr(0, slash));
  std::ranges::replace(bundle, '/', '_');
  const bool hasItsOwn =
      bundle.starts_with("atlas") || assetName.ends_with("UIPanel") || assetName.ends_with("UIPanel2");
  return hasItsOwn ? bundle + "_" + Lower(assetName) : bundle;
}

std::string ResourceManager::AssetName(std::string_view path) {
  std::string name;
  GetAbName(path, name);
  return name;
}
