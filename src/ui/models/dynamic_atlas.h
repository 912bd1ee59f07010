// An atlas that is filled while the game runs: one texture into which others are copied. It returns them as sprites.
// Only a demonstration uses it (boot/demos).
#pragma once

#include <optional>

#include "platform/engine/assets.h"
#include "ui/models/dynamic_pack.h"

class DynamicAtlas {
 public:
  struct SourceInfo {
    std::string Name;
    PackedRect Rect;       // its place in the atlas, in pixels
    Ref<Texture> texture;  // the atlas
    Ref<Sprite> GetSprite(Vector2 pivot = {0.5f, 0.5f}) const;
  };

  DynamicAtlas(int size, std::string name)
      : DynamicAtlas(size, size, std::move(name), DynamicPack::RectBestShortSideFit) {}
  DynamicAtlas(int width, int height, std::string name, DynamicPack::FreeRectChoiceHeuristic method);
  bool Insert(const Texture& source);                    // false: there is no room for it
  void Apply() { isApplied = true; }                     // only a mark: Insert() has copied the pixels
  std::optional<SourceInfo> Get(std::string_view name);  // the first one of that name
  SourceInfo Get(std::size_t index);

  const Ref<Texture>& GetTexture() const { return texture; }
  const std::string& Name() const { return texture->path; }
  PackedRect Rect() const { return {0, 0, texture->width, texture->height}; }
  DynamicPack::FreeRectChoiceHeuristic Method() const { return method; }
  float Occupancy() const { return rectsPack.Occupancy(); }
  std::size_t Lenght() const { return names.size(); }  // how many textures were inserted

  // --- nothing here calls these
  bool IsApplied() const { return isApplied; }

 private:
  Ref<Texture> texture = Make<Texture>();
  bool isApplied = false;
  DynamicPack::FreeRectChoiceHeuristic method;
  DynamicPack rectsPack;
  std::vector<std::string> names;  // of the inserted textures, in the order of rectsPack.UsedRectangles()
};
