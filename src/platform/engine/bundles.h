// A bundle is a file with many assets. Its assets may need those of other bundles. Main thread.
//
// Since there is no art, a bundle is a text here. Each line has the kind and the name of an asset: "Sprite sword_01".
// One bundle is the manifest: it lists the other bundles, each with those that it needs: "Bundle images_itemicon
// shader_ui".
//
// The sample game has no folder with bundles. Then each bundle can be opened, and loads the placeholders of Assets.
#pragma once

#include <unordered_map>

#include "platform/engine/assets.h"

struct BundleManifest : Asset {
  static constexpr const char* name = "assetbundlemanifest";
  // A bundle, and all bundles that it needs, directly or not. A bundle comes behind those that it needs itself.
  std::map<std::string, std::vector<std::string>, std::less<>> dependencies;
};

class Bundle : public Object {
 public:
  // The offset is the number of bytes before the text. Null: there is no such file, it isn't a bundle, or it is open
  // already.
  static Ref<Bundle> Open(const std::string& file, int64_t offset);
  static void UnloadAll(bool withAssets);

  explicit Bundle(std::string file);
  ~Bundle() override;

  // Returns the same object as long as there is a Ref to it. Null: there is no asset of that name and class. The path
  // is for a placeholder; empty: it is made of the names of the bundle and the asset.
  template <class T>
  Ref<T> Load(const std::string& name, const std::string& path = "") {
    if (isBuiltIn) return Assets::Load<T>(path.empty() ? PathOf(name) : path);
    return Ref<T>(dynamic_cast<T*>(Find(name, Is<T>).Get()));
  }
  template <class T>
  std::vector<Ref<T>> LoadAll() {
    std::vector<Ref<T>> all;
    for (const Ref<Asset>& asset : FindAll(Is<T>)) all.push_back(Ref<T>(dynamic_cast<T*>(asset.Get())));
    return all;
  }
  // Closes the file. True: its assets end, even if there are Refs to them.
  void Unload(bool withAssets);
  bool IsOpen() const;

 private:
  using Test = bool (*)(const Asset*);  // whether the asset has the wanted class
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
  std::string PathOf(const std::string& name) const;

  const std::string file;
  int64_t offset = 0;
  bool isBuiltIn = false;                               // there is no folder with bundles: it loads placeholders
  std::unordered_multimap<std::string, Entry> entries;  // by name. Assets of several kinds may have the same one
  Ref<Asset> manifest;                                  // null: it is an ordinary bundle
};

// Opens a bundle in the next frame, if there still is a Ref to the request.
class BundleRequest : public Object {
 public:
  static Ref<BundleRequest> Start(const std::string& file, int64_t offset);
  BundleRequest(std::string file, int64_t offset) : file(std::move(file)), offset(offset) {}
  bool IsDone() const { return done; }
  // Opens the bundle now if it isn't open, or not any more. Null: Bundle::Open has failed.
  const Ref<Bundle>& Get();

 private:
  const std::string file;
  const int64_t offset;
  bool done = false;
  Ref<Bundle> bundle;
};
