#include "platform/engine/assets.h"

#include <algorithm>
#include <fstream>
#include <map>
#include <mutex>
#include <sstream>

#include "platform/engine/widgets.h"
#include "platform/text.h"

namespace {

struct Store {
  std::mutex mutex;
  std::string root = ".";
  std::map<std::string, std::string, std::less<>> addedFiles;
};
Store& store = *new Store;  // never deleted: threads may read files while the process ends

std::optional<std::string> ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) return {};
  std::ostringstream bytes;
  bytes << file.rdbuf();
  return std::move(bytes).str();
}

// Below these folders, each path gives a placeholder. Texts and data are in other folders.
constexpr std::string_view artFolders[] = {"Animation/", "Animator/", "AnimatorController/", "Atlas/", "Shader/",
                                           "Effect/",    "Images/",   "Materials/",          "Meshs/", "Music/",
                                           "Sound/"};

bool StartsWith(std::string_view path, std::string_view folder) {  // ignores the case
  return EndsWithIgnoreCase(path.substr(0, folder.size()), folder);
}

std::map<std::pair<std::type_index, std::string>, Ref<Asset>> assets;
std::map<std::string, void (*)(Node&)> templateBuilders;
std::map<std::string, Weak<Node>> templates;
// The parent of all templates. It is inactive, so they never wake, and Node::Find skips them.
Weak<Node> templateRoot;

}  // namespace

std::string Assets::Root() {
  const std::lock_guard lock(store.mutex);
  return store.root;
}

void Assets::SetRoot(std::string folder) {
  const std::lock_guard lock(store.mutex);
  store.root = std::move(folder);
}

void Assets::AddFile(std::string path, std::string bytes) {
  const std::lock_guard lock(store.mutex);
  store.addedFiles[std::move(path)] = std::move(bytes);
}

void Assets::ClearAddedFiles() {
  const std::lock_guard lock(store.mutex);
  store.addedFiles.clear();
}

std::optional<std::string> Assets::ReadBytes(std::string_view path) {
  std::string file = "/" + std::string(path);
  if (file.find("/../") != file.npos) return {};  // paths may come from outside, and stay below the root
  {
    const std::lock_guard lock(store.mutex);
    if (const auto found = store.addedFiles.find(path); found != store.addedFiles.end()) return found->second;
    file.insert(0, store.root);
  }
  for (const char* ending : {".bytes", ".txt", ".tmx", ".json"}) {
    if (auto bytes = ReadFile(file + ending)) return bytes;
  }
  return {};
}

Ref<Asset> Assets::Find(std::type_index type, const std::string& path, Ref<Asset> (*make)()) {
  if (const auto known = assets.find({type, path}); known != assets.end()) return known->second;
  if (std::ranges::none_of(artFolders, [&](auto folder) { return StartsWith(path, folder); })) return nullptr;
  AddAsset(type, path, make());
  return assets[{type, path}];
}

void Assets::AddAsset(std::type_index type, std::string path, Ref<Asset> asset) {
  asset->path = path;
  assets[{type, std::move(path)}] = std::move(asset);
}

void Assets::AddTemplate(std::string path, void (*build)(Node& root)) { templateBuilders[std::move(path)] = build; }

// The function for this path, or for the family with the longest matching path. Null: there is none.
static void (*FindBuilder(std::string path))(Node&) {
  for (;;) {
    if (const auto found = templateBuilders.find(path); found != templateBuilders.end()) return found->second;
    if (path.ends_with('/') || path.ends_with('_')) path.pop_back();
    const std::size_t end = path.find_last_of("/_");
    if (end == path.npos) return nullptr;
    path.resize(end + 1);
  }
}

Node* Assets::FindTemplate(const std::string& path) {
  if (Node* const known = templates[path].Get()) return known;
  const auto build = FindBuilder(path);
  if (!build) return nullptr;
  if (!templateRoot) {
    Node& root = Node::Create("Templates");
    root.SetActive(false);
    root.KeepAcrossScenes();
    templateRoot = &root;
  }
  Node& made = Node::Create(path.substr(path.rfind('/') + 1), templateRoot.Get());
  const Weak<Node> built(&made);
  if (StartsWith(path, "Prefab/UI/")) made.Add<Rectangle>();  // first, so that its children get one, too (children.cpp)
  build(made);
  templates[path] = built;  // empty if the function has destroyed it
  return built.Get();
}
