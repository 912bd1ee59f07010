#include "platform/engine/assets.h"

#include <fstream>
#include <map>
#include <mutex>
#include <sstream>

namespace {

struct Store {
  std::mutex mutex;
  std::string root = ".";
  std::map<std::string, std::string, std::less<>> provided;
};
Store& store = *new Store;                   // threads may still read while the process ends

std::optional<std::string> ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) return {};
  std::ostringstream bytes;
  bytes << file.rdbuf();
  return std::move(bytes).str();
}

}  // namespace

void Assets::SetRoot(std::string folder) {
  const std::lock_guard lock(store.mutex);
  store.root = std::move(folder);
}

void Assets::Provide(std::string path, std::string bytes) {
  const std::lock_guard lock(store.mutex);
  store.provided[std::move(path)] = std::move(bytes);
}

void Assets::Clear() {
  const std::lock_guard lock(store.mutex);
  store.provided.clear();
}

std::optional<std::string> Assets::Bytes(std::string_view path) {
  std::string file;
  {
    const std::lock_guard lock(store.mutex);
    if (const auto found = store.provided.find(path); found != store.provided.end()) return found->second;
    file = store.root + "/" + std::string(path);
  }
  for (const char* ending : {".bytes", ".txt", ".tmx", ".json"}) {
    if (auto bytes = ReadFile(file + ending)) return bytes;
  }
  return {};
}
