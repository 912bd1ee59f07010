/*
 * Copies textures into one large texture, at places that a DynamicPack picks. Each successful
 * Insert() adds one name here and one rectangle in the pack, so the same index finds both in
 * Get(). The sprites share the atlas and differ only in their corner and size.
 */
#include "ui/models/dynamic_atlas.h"

#include <algorithm>

// The pack must not rotate: Insert() copies rows as they are, and they wouldn't fit a place with
// swapped sides.
DynamicAtlas::DynamicAtlas(int width, int height, std::string name, DynamicPack::FreeRectChoiceHeuristic method)
    : method(method), rectsPack(width, height, DynamicPack::WithoutRotations) {
  texture->path = std::move(name);
  texture->width = width;
  texture->height = height;
  texture->pixels.resize(std::size_t(width) * std::size_t(height), Color{0, 0, 0, 0});
}

bool DynamicAtlas::Insert(const Texture& source) {
  const PackedRect place = rectsPack.Insert(source.width, source.height, method);
  const bool hasRoom = place.height > 0;
  if (!hasRoom) return false;
  names.push_back(source.path);
  isApplied = false;
  if (source.pixels.empty()) return true;  // without pixels, it only takes up its place
  // Each row is copied alone, since the next one begins a whole atlas width later. In an atlas 256
  // wide with the place at (10, 20), row 3 begins at 23 * 256 + 10 = 5898.
  for (int row = 0; row < source.height; ++row) {
    const auto sourceRow = source.pixels.begin() + std::ptrdiff_t(row) * source.width;
    const auto atlasRow = texture->pixels.begin() + std::ptrdiff_t(place.y + row) * texture->width;
    std::copy_n(sourceRow, source.width, atlasRow + place.x);
  }
  return true;
}

std::optional<DynamicAtlas::SourceInfo> DynamicAtlas::Get(std::string_view name) {
  const auto found = std::ranges::find(names, name);
  if (found == names.end()) return {};
  return Get(std::size_t(found - names.begin()));
}

DynamicAtlas::SourceInfo DynamicAtlas::Get(std::size_t index) {
  if (!isApplied) Apply();
  // at() throws if the index is too large.
  return {names.at(index), rectsPack.UsedRectangles().at(index), texture};
}

Ref<Sprite> DynamicAtlas::SourceInfo::GetSprite(Vector2 pivot) const {
  const auto sprite = Make<Sprite>();
  sprite->path = Name;
  sprite->texture = texture;
  sprite->corner = {float(Rect.x), float(Rect.y)};
  sprite->size = {float(Rect.width), float(Rect.height)};
  sprite->pivot = pivot;
  return sprite;
}
