// What is packed with the application, by path and without extension. Texts and data files are real: a missing one is
// missing, and never made up. There is no art: below the folders where it would lie, whatever their case, every path
// gives an asset that remembers its path.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <typeindex>
#include <variant>
#include <vector>

#include "platform/engine/space.h"
#include "platform/object.h"

class Node;

struct Asset : Object {
  std::string path;
};
struct Color {
  float r = 1, g = 1, b = 1, a = 1;
  bool operator==(const Color&) const = default;
  Color operator+(Color other) const { return {r + other.r, g + other.g, b + other.b, a + other.a}; }
  Color operator-(Color other) const { return {r - other.r, g - other.g, b - other.b, a - other.a}; }
  Color operator*(float factor) const { return {r * factor, g * factor, b * factor, a * factor}; }
};
struct Texture : Asset {
  int width = 0, height = 0;
  std::vector<Color> pixels;  // row by row from the lower left; empty for a placeholder
};
struct Sprite : Asset {
  Vector2 size{100, 100};
  Ref<Texture> texture;  // that it was cut from; a placeholder has none
  Vector2 corner;        // its lower left one, there
  Vector2 pivot{0.5f, 0.5f};
};
struct MaterialState {
  std::string shader;
  std::map<std::string, std::variant<float, Color, Vector2, Ref<Texture>>> properties;
  std::set<std::string> keywords;  // that are switched on
  bool HasProperty(const std::string& name) const { return properties.contains(name); }
};
struct Material : Asset, MaterialState {};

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

  // Objects of a scene that are copied where they are needed. A path that ends with "/" or "_" stands for all that
  // begin with it; its builder finds the rest of the path in the root's name, and destroys the root of what there is
  // not. The children that a component names come with it (children.h).
  static void AddTemplate(std::string path, void (*build)(Node& root));
  template <class C>
  static void AddTemplate(std::string path) {
    AddTemplate(std::move(path), [](auto& root) { root.template Add<C>(); });
  }
  static Node* Template(const std::string& path);  // the same each time, and never part of the scene; null for none

 private:
  static Ref<Asset> Find(std::type_index type, const std::string& path, Ref<Asset> (*make)());
  static void Provide(std::type_index type, std::string path, Ref<Asset> asset);
};
