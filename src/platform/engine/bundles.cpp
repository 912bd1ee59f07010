#include "platform/engine/bundles.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "platform/engine/animator.h"
#include "platform/engine/audio.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/text.h"

struct AssetKind {
  std::string_view name;  // in the text of a bundle
  Ref<Asset> (*create)();
  void (*end)(Asset& asset);  // calls Object::End()
};

namespace {

template <class T>
struct BundledAsset : T {
  using T::End;  // is protected in Object
};
template <class T>
constexpr AssetKind KindOf(std::string_view name) {
  return {.name = name,
          .create = [] { return Ref<Asset>(Make<BundledAsset<T>>()); },
          .end = [](Asset& asset) { static_cast<BundledAsset<T>&>(asset).End(); }};
}
constexpr AssetKind kinds[] = {KindOf<Sprite>("Sprite"),
                               KindOf<Texture>("Texture"),
                               KindOf<Material>("Material"),
                               KindOf<AudioClip>("AudioClip"),
                               KindOf<AnimationClip>("AnimationClip"),
                               KindOf<AnimationController>("AnimationController")};

// The open bundles by file. The map is never deleted: bundles may be closed while the process ends.
std::map<std::string, Bundle*>& OpenBundles() {
  static auto& openBundles = *new std::map<std::string, Bundle*>;
  return openBundles;
}

using Dependencies = decltype(BundleManifest::dependencies);

// Appends all bundles that a bundle needs to the list, each behind the bundles that it needs itself. `direct` has only
// the direct dependencies, as the manifest lists them.
void CollectDependencies(const Dependencies& direct, const std::string& name, std::vector<std::string>& list) {
  const auto found = direct.find(name);
  if (found == direct.end()) return;
  for (const std::string& needed : found->second) {
    if (std::ranges::find(list, needed) != list.end()) continue;
    // The bundle is added first, so that the recursion ends even if two bundles need each other. Then it is moved
    // behind its own dependencies.
    const auto index = std::ptrdiff_t(list.size());
    list.push_back(needed);
    CollectDependencies(direct, needed, list);
    std::rotate(list.begin() + index, list.begin() + index + 1, list.end());
  }
}

}  // namespace

Bundle::Bundle(std::string name) : file(std::move(name)) { OpenBundles()[file] = this; }
Bundle::~Bundle() {
  if (IsOpen()) OpenBundles().erase(file);
}

bool Bundle::IsOpen() const {
  const auto found = OpenBundles().find(file);
  return found != OpenBundles().end() && found->second == this;
}

Ref<Bundle> Bundle::Open(const std::string& file, int64_t offset) {
  if (OpenBundles().contains(file)) {
    Console::Write(ConsoleLevel::Error, "The bundle is open already: " + file);
    return nullptr;
  }
  const auto bundle = Make<Bundle>(file);
  bundle->offset = offset;
  bundle->loadsPlaceholders = !std::filesystem::exists(std::filesystem::path(file).parent_path());
  return bundle->loadsPlaceholders || bundle->Read() ? bundle : nullptr;
}

bool Bundle::Read() {
  std::ifstream text(file, std::ios::binary);
  if (!std::filesystem::is_regular_file(file) || !text.seekg(offset)) return false;
  Dependencies direct;
  // A line is "Sprite sword_01", for example, or in the manifest "Bundle images_itemicon shader_ui".
  for (std::string line; std::getline(text, line);) {
    const auto words = Split(Trim(line), ' ');
    if (words.size() < 2) return false;
    const std::string name(words[1]);
    if (words[0] == "Bundle") {
      direct[name].assign(words.begin() + 2, words.end());
      continue;
    }
    const auto* const kind = std::ranges::find(kinds, words[0], &AssetKind::name);
    if (kind == std::end(kinds)) return false;
    entries.insert({name, {.kind = kind, .loaded = {}}});
  }
  const bool isManifest = !direct.empty();
  if (!isManifest) return true;

  const auto newManifest = Make<BundleManifest>();
  for (const auto& [name, needed] : direct) {
    std::vector<std::string>& list = newManifest->dependencies[name];
    list = {name};  // so that the bundle itself isn't added, even if one of the others needs it
    CollectDependencies(direct, name, list);
    list.erase(list.begin());
  }
  manifest = newManifest;
  return true;
}

Ref<Asset> Bundle::LoadEntry(const std::string& name, Entry& entry) {
  if (Asset* const loaded = entry.loaded.Get()) return Ref<Asset>(loaded);
  const Ref<Asset> asset = entry.kind->create();
  asset->path = name;
  entry.loaded = asset;
  return asset;
}

Ref<Asset> Bundle::Find(const std::string& name, Test test) {
  if (manifest && name == BundleManifest::name) return test(manifest.Get()) ? manifest : nullptr;
  const auto [first, end] = entries.equal_range(name);
  for (auto entry = first; entry != end; ++entry) {
    if (const Ref<Asset> asset = LoadEntry(name, entry->second); test(asset.Get())) return asset;
  }
  return nullptr;
}

std::vector<Ref<Asset>> Bundle::FindAll(Test test) {
  std::vector<Ref<Asset>> all;
  for (auto& [name, entry] : entries) {
    if (const Ref<Asset> asset = LoadEntry(name, entry); test(asset.Get())) all.push_back(asset);
  }
  return all;
}

// For the asset "7" in the bundle "images_itemicon", returns "images/itemicon/7".
std::string Bundle::PlaceholderPath(const std::string& name) const {
  std::string folder = std::filesystem::path(file).filename().string();
  std::ranges::replace(folder, '_', '/');
  return folder + "/" + name;
}

void Bundle::Unload(bool withAssets) {
  for (auto& [name, entry] : std::exchange(entries, {})) {
    if (const Ref<Asset> asset(entry.loaded.Get()); asset && withAssets) entry.kind->end(*asset);
  }
  manifest = nullptr;
  loadsPlaceholders = false;
  if (IsOpen()) OpenBundles().erase(file);
}

void Bundle::UnloadAll(bool withAssets) {
  const auto bundles = OpenBundles();  // a copy: Unload() removes the bundle from the map
  for (const auto& [file, bundle] : bundles) bundle->Unload(withAssets);
}

Ref<BundleRequest> BundleRequest::Start(const std::string& file, int64_t offset) {
  const auto request = Make<BundleRequest>(file, offset);
  Engine::CallInNextFrame([weak = Weak<BundleRequest>(request)] {
    if (weak) weak->Get();
  });
  return request;
}

const Ref<Bundle>& BundleRequest::Get() {
  const bool isFirstCall = !std::exchange(done, true);
  const bool wasClosed = bundle && !bundle->IsOpen();
  if (isFirstCall || wasClosed) bundle = Bundle::Open(file, offset);
  return bundle;
}
