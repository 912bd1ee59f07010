// What is packed with the application, by path and without extension. Texts and data files are real: a missing one is
// missing, and never made up. There is no art: below the folders where it would lie, every path gives an asset that
// remembers its path.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <typeindex>

#include "platform/object.h"

class Node;

struct Asset : Object {
  std::string path;
};
struct Sprite : Asset {};
struct Texture : Asset {};
struct Material : Asset {};

class Assets {
 public:
  // Any thread.
  static std::string Root();
  static void SetRoot(std::string folder);                   // where the packed files lie
  static void Provide(std::string path, std::string bytes);  // before any packed file of that path
  static void Clear();                                       // of what was provided
  static std::optional<std::string> Bytes(std::string_view path);

  // Main thread.
  template <class T>
  static Ref<T> Load(const std::string& path) {  // the same object each time; none when there is none
    const Ref<Asset> asset = Find(typeid(T), path, [] { return Ref<Asset>(Make<T>()); });
    return Ref<T>(static_cast<T*>(asset.Get()));
  }
  template <class T>
  static void Provide(std::string path, Ref<T> asset) {
    Provide(typeid(T), std::move(path), asset);
  }

  // Objects of a scene that are copied where they are needed. A path that ends with "/" stands for all below it.
  static void AddTemplate(std::string path, void (*build)(Node& root));
  static Node* Template(const std::string& path);  // the same each time, and never part of the scene; null for none

 private:
  static Ref<Asset> Find(std::type_index type, const std::string& path, Ref<Asset> (*make)());
  static void Provide(std::type_index type, std::string path, Ref<Asset> asset);
};
