#include "platform/engine/assets.h"

#include <algorithm>
#include <fstream>
#include <map>
#include <mutex>
#include <sstream>

#include "platform/engine/widgets.h"
#include "platform/text.h"

namespace {

struct FileStore {
  std::mutex mutex;
  std::string root = ".";                                      // the folder with the files
  std::map<std::string, std::string, std::less<>> addedFiles;  // bytes by path
};
FileStore& store = *new FileStore;  // never deleted: threads may read files while the process ends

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

// Only looks at as many characters of the path as the folder has. If these end with the folder, they are equal to it.
bool StartsWithIgnoreCase(std::string_view path, std::string_view folder) {
  return EndsWithIgnoreCase(path.substr(0, folder.size()), folder);
}

std::map<std::pair<std::type_index, std::string>, Ref<Asset>> assets;  // by class and path
using TemplateBuilder = void (*)(Node& root);
std::map<std::string, TemplateBuilder> templateBuilders;  // by path, or by the begin of several paths
std::map<std::string, Weak<Node>> templates;              // by path; empty: not built yet, or unknown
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
  // The path may come from outside, and could lead out of the folder.
  if (file.find("/../") != file.npos) return {};
  {
    const std::lock_guard lock(store.mutex);
    if (const auto found = store.addedFiles.find(path); found != store.addedFiles.end()) return found->second;
    file.insert(0, store.root);
  }
  for (const char* extension : {".bytes", ".txt", ".tmx", ".json"}) {
    if (auto bytes = ReadFile(file + extension)) return bytes;
  }
  return {};
}

Ref<Asset> Assets::FindOrCreate(std::type_index type, const std::string& path, Ref<Asset> (*create)()) {
  if (const auto found = assets.find({type, path}); found != assets.end()) return found->second;
  const bool isArt = std::ranges::any_of(artFolders, [&](auto folder) { return StartsWithIgnoreCase(path, folder); });
  if (!isArt) return nullptr;
  AddAsset(type, path, create());
  return assets[{type, path}];
}

void Assets::AddAsset(std::type_index type, std::string path, Ref<Asset> asset) {
  asset->path = path;
  assets[{type, std::move(path)}] = std::move(asset);
}

void Assets::AddTemplate(std::string path, void (*build)(Node& root)) { templateBuilders[std::move(path)] = build; }

// Returns the function that builds the template with this path. For "a/b_1", these keys are tried: "a/b_1", "a/b_" and
// "a/". Null: there is none.
static TemplateBuilder FindBuilder(std::string path) {
  for (;;) {
    if (const auto found = templateBuilders.find(path); found != templateBuilders.end()) return found->second;
    if (path.ends_with('/') || path.ends_with('_')) path.pop_back();
    const std::size_t separator = path.find_last_of("/_");
    if (separator == path.npos) return nullptr;
    path.resize(separator + 1);
  }
}

Node* Assets::FindTemplate(const std::string& path) {
  if (Node* const built = templates[path].Get()) return built;
  const TemplateBuilder build = FindBuilder(path);
  if (!build) return nullptr;
  if (!templateRoot) {
    Node& root = Node::Create("Templates");
    root.SetActive(false);
    root.KeepAcrossScenes();
    templateRoot = &root;
  }
  Node& node = Node::Create(path.substr(path.rfind('/') + 1), templateRoot.Get());
  // A window needs a Rectangle before its children are created, so that these get one, too (children.cpp).
  if (StartsWithIgnoreCase(path, "Prefab/UI/")) node.Add<Rectangle>();
  const Weak<Node> newTemplate(&node);
  build(node);
  templates[path] = newTemplate;  // empty if the function has destroyed the node
  return newTemplate.Get();
}
