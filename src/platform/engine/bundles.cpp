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
  std::string_view name;  // as in the text of a bundle
  Ref<Asset> (*make)();
  void (*end)(Asset& asset);  // calls Object::End
};

namespace {

template <class T>
struct FromFile : T {
  using T::End;  // is protected in Object
};
template <class T>
constexpr AssetKind KindOf(std::string_view name) {
  return {name, [] { return Ref<Asset>(Make<FromFile<T>>()); },
          [](Asset& asset) { static_cast<FromFile<T>&>(asset).End(); }};
}
constexpr AssetKind kinds[] = {KindOf<Sprite>("Sprite"),
                               KindOf<Texture>("Texture"),
                               KindOf<Material>("Material"),
                               KindOf<AudioClip>("AudioClip"),
                               KindOf<AnimationClip>("AnimationClip"),
                               KindOf<AnimationController>("AnimationController")};

// The open bundles by file. Never deleted: bundles may be closed while the process ends.
std::map<std::string, Bundle*>& OpenBundles() {
  static auto& open = *new std::map<std::string, Bundle*>;
  return open;
}

using Dependencies = decltype(BundleManifest::dependencies);

// Adds all bundles that this one needs to the list, each behind those that it needs itself. `direct` is what the
// manifest says of each bundle.
void CollectDependencies(const Dependencies& direct, const std::string& name, std::vector<std::string>& all) {
  const auto found = direct.find(name);
  if (found == direct.end()) return;
  for (const std::string& needed : found->second) {
    if (std::ranges::find(all, needed) != all.end()) continue;
    const std::size_t place = all.size();
    all.push_back(needed);  // first, or bundles that need each other would never end
    CollectDependencies(direct, needed, all);
    std::rotate(all.begin() + std::ptrdiff_t(place), all.begin() + std::ptrdiff_t(place) + 1, all.end());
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
  bundle->isBuiltIn = !std::filesystem::exists(std::filesystem::path(file).parent_path());
  return bundle->isBuiltIn || bundle->Read() ? bundle : nullptr;
}

bool Bundle::Read() {
  std::ifstream text(file, std::ios::binary);
  if (!std::filesystem::is_regular_file(file) || !text.seekg(offset)) return false;
  Dependencies direct;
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
    entries.insert({name, {kind, {}}});
  }
  if (direct.empty()) return true;
  const auto made = Make<BundleManifest>();
  for (const auto& [name, needed] : direct) {
    std::vector<std::string>& all = made->dependencies[name];
    all = {name};  // so that Collect doesn't add it
    CollectDependencies(direct, name, all);
    all.erase(all.begin());
  }
  manifest = made;
  return true;
}

Ref<Asset> Bundle::LoadEntry(const std::string& name, Entry& entry) {
  if (Asset* const known = entry.loaded.Get()) return Ref<Asset>(known);
  const Ref<Asset> made = entry.kind->make();
  made->path = name;
  entry.loaded = made;
  return made;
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

std::string Bundle::PathOf(const std::string& name) const {  // "images_itemicon" and "7": "images/itemicon/7"
  std::string folder = std::filesystem::path(file).filename().string();
  std::ranges::replace(folder, '_', '/');
  return folder + "/" + name;
}

void Bundle::Unload(bool withAssets) {
  for (auto& [name, entry] : std::exchange(entries, {})) {
    if (const Ref<Asset> asset(entry.loaded.Get()); asset && withAssets) entry.kind->end(*asset);
  }
  manifest = nullptr;
  isBuiltIn = false;
  if (IsOpen()) OpenBundles().erase(file);
}

void Bundle::UnloadAll(bool withAssets) {
  const auto all = OpenBundles();  // a copy: Unload() removes the bundle from the list
  for (const auto& [file, bundle] : all) bundle->Unload(withAssets);
}

Ref<BundleRequest> BundleRequest::Start(const std::string& file, int64_t offset) {
  const auto request = Make<BundleRequest>(file, offset);
  Engine::CallInNextFrame([known = Weak<BundleRequest>(request)] {
    if (known) known->Get();
  });
  return request;
}

const Ref<Bundle>& BundleRequest::Get() {
  if (!std::exchange(done, true) || (bundle && !bundle->IsOpen())) bundle = Bundle::Open(file, offset);
  return bundle;
}
