// The files that belong to the application, by their paths without an extension.
//
// Texts and data are real files. Pictures, sounds and other art don't exist in this version. Instead, each path in a
// folder for art gives a placeholder: an asset that has a path, but no content.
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
  int width = 0, height = 0;  // pixels
  std::vector<Color> pixels;  // row by row, beginning with the lower left pixel; empty: a placeholder
};
struct Sprite : Asset {    // a picture, which is a part of a texture
  Vector2 size{100, 100};  // pixels
  Ref<Texture> texture;    // null: a placeholder
  Vector2 corner;          // the sprite's lower left corner in the texture, in pixels
  Vector2 pivot{0.5f, 0.5f};
};
struct MaterialState {
  std::string shader;
  std::map<std::string, std::variant<float, Color, Vector2, Ref<Texture>>> properties;
  std::set<std::string> keywords;  // parts of the shader that are switched on
  bool HasProperty(const std::string& name) const { return properties.contains(name); }
};
struct Material : Asset, MaterialState {};

class Assets {
 public:
  // --- files; any thread

  static std::string Root();  // the folder with the files
  static void SetRoot(std::string folder);
  static void AddFile(std::string path, std::string bytes);  // is read in place of a real file with this path
  static void ClearAddedFiles();
  static std::optional<std::string> ReadBytes(std::string_view path);  // nothing: there is no such file

  // --- objects; main thread

  // Returns the same object for a path each time. Null: it isn't in a folder for art, and wasn't added.
  template <class T>
  static Ref<T> Load(const std::string& path) {
    const Ref<Asset> asset = FindOrCreate(typeid(T), path, [] { return Ref<Asset>(Make<T>()); });
    return Ref<T>(static_cast<T*>(asset.Get()));  // has this class, since it was found by it
  }
  template <class T>
  static void AddAsset(std::string path, Ref<T> asset) {
    AddAsset(typeid(T), std::move(path), asset);
  }

  // --- templates; main thread
  //
  // A template is a node that the game copies, for each monster or window of a kind, for example. It is built when the
  // game needs it for the first time.
  //
  // `build` gets a new node, whose name is the last part of the path, and adds components and children to it.
  //
  // If the path ends with "/" or "_", the function builds all templates whose paths begin with it, and the node's name
  // tells it which. If there is no template of that name, the function destroys the node.
  static void AddTemplate(std::string path, void (*build)(Node& root));
  // The template is a node with this component, and with the children that the component names (children.h).
  template <class C>
  static void AddTemplate(std::string path) {
    AddTemplate(std::move(path), [](auto& root) { root.template Add<C>(); });
  }
  static Node* FindTemplate(const std::string& path);  // clone it, but don't change it. Null: there is none

 private:
  static Ref<Asset> FindOrCreate(std::type_index type, const std::string& path, Ref<Asset> (*create)());
  static void AddAsset(std::type_index type, std::string path, Ref<Asset> asset);
};
