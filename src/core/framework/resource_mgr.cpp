#include "core/framework/resource_mgr.h"

#include "core/log/diagnostic.h"
#include "platform/engine/assets.h"

std::string ResourceMgr::LoadText(std::string_view path) {
  auto text = Assets::Bytes(path);
  if (!text) Diagnostic::Error("LoadText error path: {0}", path);
  return text ? *std::move(text) : "";
}

std::optional<std::string> ResourceMgr::LoadTextBytes(std::string_view path) {
  auto bytes = Assets::Bytes(path);
  if (!bytes) Diagnostic::Error("LoadTextBytes error path: {0}", path);
  return bytes;
}
