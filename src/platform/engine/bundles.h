// Files that hold many assets and may need each other. Here a bundle is a text: behind the bytes that are skipped, each
// line names the kind and the name of an asset ("Sprite sword_01"). A manifest lists the others, each with those that
// it needs ("Bundle images_itemicon shader_ui"). Where the folder of bundles is missing, as in the sample game, every
// bundle opens and gives what is built in. Main thread.
#pragma once

#include <unordered_map>

#include "platform/engine/assets.h"

struct BundleManifest : Asset {
  static constexpr const char* name = "assetbundlemanifest";
  std::map<std::string, std::vector<std::string>, std::less<>> needs;  // also what those need, which comes first
};

class Bundle : public Object {
 public:
  // None when there is no such file, when it is none of ours, and when it is open already.
  static Ref<Bundle> Open(const std::string& file, int64_t offset);
  static void UnloadAll(bool withAssets);

  explicit Bundle(std::string file);
  ~Bundle() override;

  // An asset is the same object for all who use it, and goes with the last of them. What is built in is found by its
  // path; without one, by the name of the bundle.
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
  void Unload(bool withAssets);  // or without those that somebody uses. It gives nothing more
  bool IsOpen() const;

 private:
  using Test = bool (*)(const Asset*);
  template <class T>
  static bool Is(const Asset* asset) {
    return dynamic_cast<const T*>(asset);
  }
  struct Entry {
    const struct AssetKind* kind;
    Weak<Asset> taken;
  };
  bool Read();
  static Ref<Asset> Take(const std::string& name, Entry& entry);
  Ref<Asset> Find(const std::string& name, Test test);
  std::vector<Ref<Asset>> FindAll(Test test);
  std::string PathOf(const std::string& name) const;

  const std::string file;
  int64_t offset = 0;
  bool isBuiltIn = false;
  std::unordered_multimap<std::string, Entry> entries;
  Ref<Asset> manifest;
};

// A file that is opened in the next frame, or as soon as somebody needs it; and again when somebody has closed it
// since. Who lets go of the request ends it.
class BundleRequest : public Object {
 public:
  static Ref<BundleRequest> Start(const std::string& file, int64_t offset);
  BundleRequest(std::string file, int64_t offset) : file(std::move(file)), offset(offset) {}
  bool IsDone() const { return done; }
  const Ref<Bundle>& Get();

 private:
  const std::string file;
  const int64_t offset;
  bool done = false;
  Ref<Bundle> bundle;
};
