// Packs rectangles into a larger one. The list of free rectangles has each one that can't be made larger, so they
// overlap. A new rectangle goes into the lower left corner of the free one that suits it best.
#pragma once

#include <vector>

#include "platform/engine/space.h"

struct PackedRect {
  int x = 0, y = 0, width = 0, height = 0;  // x and y of the lower left corner
  int Right() const { return x + width; }
  int Top() const { return y + height; }
  bool operator==(const PackedRect&) const = default;
};

class DynamicPack {
 public:
  enum FreeRectChoiceHeuristic {
    // The free rectangle is larger than the new one by a rest in width and a rest in height.
    RectBestShortSideFit,  // the smaller rest is as small as possible
    RectBestLongSideFit,   // the larger rest is as small as possible
    RectBestAreaFit,       // the smallest area stays free
    RectBottomLeftRule,    // the top of the new rectangle is as low as possible
    RectContactPointRule   // it touches other rectangles and the border as much as possible
  };
  struct Size {
    int width, height;
  };

  static constexpr bool WithoutRotations = false;  // Insert() never swaps width and height
  DynamicPack(int width, int height, bool rotations = true) { Init(width, height, rotations); }
  void Init(int width, int height, bool rotations = true);                   // removes all rectangles
  PackedRect Insert(int width, int height, FreeRectChoiceHeuristic method);  // height 0: it doesn't fit
  // Inserts the size that fits best, again and again until no other fits. Removes the inserted ones from `sizes`.
  std::vector<PackedRect> Insert(std::vector<Size>& sizes, FreeRectChoiceHeuristic method);
  float Occupancy() const;  // the used part of the area, from 0 to 1
  const std::vector<PackedRect>& UsedRectangles() const { return usedRectangles; }
  const std::vector<PackedRect>& FreeRectangles() const { return freeRectangles; }

 private:
  struct Choice {
    PackedRect place;
    int score1, score2;  // lower is better; score2 decides if score1 is equal
  };
  Choice ScoreRect(int width, int height, FreeRectChoiceHeuristic method) const;
  int ContactPointScoreNode(const PackedRect& place) const;
  void PlaceRect(const PackedRect& place);
  bool SplitFreeNode(const PackedRect& free, const PackedRect& used);  // false: they don't overlap
  void PruneFreeList();                                                // removes free rectangles that are inside others

  int binWidth = 0, binHeight = 0;
  bool allowRotations = true;  // true: Insert() may swap width and height
  std::vector<PackedRect> usedRectangles, freeRectangles;
};
