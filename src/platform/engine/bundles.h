// A bundle is a file with many assets. Its assets may need those of other bundles. Main thread.
//
// Since there is no art, a bundle is a text here. Each line has the kind and the name of an asset: "Sprite sword_01".
//
// One bundle is the manifest. Its lines list the other bundles, each with the bundles that it needs directly. For
// example, "Bundle images_itemicon shader_ui" means that images_itemicon needs shader_ui.
//
// The sample game has no folder with bundles. In that case, each bundle can be opened, and loads placeholders (Assets).
#pragma once

#include <unordered_map>

#include "platform/engine/assets.h"

struct BundleManifest : Asset {
  static constexpr const char* name = "assetbundlemanifest";
  // The names of all bundles that a bundle needs, directly or not, in an order in which they can be loaded: each comes
  // behind the bundles that it needs itself.
  std::map<std::string, std::vector<std::string>, std::less<>> dependencies;
};

class Bundle : public Object {
 public:
  // The text begins at this offset in the file. Null: there is no such file, it isn't a bundle, or it is open already.
  static Ref<Bundle> Open(const std::string& file, int64_t offset);
  static void UnloadAll(bool withAssets);  // calls Unload() of all open bundles

  explicit Bundle(std::string file);  // Open() calls this
  ~Bundle() override;

  // Returns the same object as long as there is a Ref to it. Null: there is no asset of that name and class. If the
  // bundle loads placeholders, this one gets the path; empty: a path from the names of the bundle and the asset.
  template <class T>
  Ref<T> Load(const std::string& name, const std::string& path = "") {
    if (loadsPlaceholders) return Assets::Load<T>(path.empty() ? PlaceholderPath(name) : path);
    return Ref<T>(dynamic_cast<T*>(Find(name, Is<T>).Get()));
  }
  template <class T>
  std::vector<Ref<T>> LoadAll() {
    std::vector<Ref<T>> all;
    for (const Ref<Asset>& asset : FindAll(Is<T>)) all.push_back(Ref<T>(dynamic_cast<T*>(asset.Get())));
    return all;
  }
  void Unload(bool withAssets);  // closes the bundle. True: its assets end, even if there are Refs to them
  bool IsOpen() const;

 private:
  using Test = bool (*)(const Asset*);  // tells whether the asset has the requested class
  template <class T>
  static bool Is(const Asset* asset) {
    return dynamic_cast<const T*>(asset);
  }
  struct Entry {
    const struct AssetKind* kind;
    Weak<Asset> loaded;  // empty: not loaded, or not in use any more
  };
  bool Read();  // false: it isn't a bundle
  static Ref<Asset> LoadEntry(const std::string& name, Entry& entry);
  Ref<Asset> Find(const std::string& name, Test test);
  std::vector<Ref<Asset>> FindAll(Test test);
  std::string PlaceholderPath(const std::string& name) const;

  const std::string file;
  int64_t offset = 0;
  bool loadsPlaceholders = false;                       // since there is no folder with bundles
  std::unordered_multimap<std::string, Entry> entries;  // by name. Assets of different kinds may have the same name
  Ref<Asset> manifest;                                  // null: this bundle isn't the manifest
};

// Opens a bundle in the next frame, unless the last Ref to the request is gone by then.
class BundleRequest : public Object {
 public:
  static Ref<BundleRequest> Start(const std::string& file, int64_t offset);
  BundleRequest(std::string file, int64_t offset) : file(std::move(file)), offset(offset) {}
  bool IsDone() const { return done; }
  // Returns the bundle, and opens it now if it isn't open. Null: Bundle::Open() has failed.
  const Ref<Bundle>& Get();

 private:
  const std::string file;
  const int64_t offset;
  bool done = false;
  Ref<Bundle> bundle;
};
