// Packs rectangles into a larger one. It keeps all the largest free rectangles, which overlap, and puts each new one
// into a corner of the one that suits it best.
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
    RectBestShortSideFit,  // least is left over on the side where less is left over
    RectBestLongSideFit,   // or on the other one
    RectBestAreaFit,       // least of the free area is left over
    RectBottomLeftRule,    // its top lies lowest
    RectContactPointRule   // most of its edge touches others, or the border
  };
  struct Size {
    int width, height;
  };

  DynamicPack(int width, int height, bool rotations = true) { Init(width, height, rotations); }
  void Init(int width, int height, bool rotations = true);                   // empty again
  PackedRect Insert(int width, int height, FreeRectChoiceHeuristic method);  // of height 0: it does not fit
  // The best fitting one first, as many as fit. The others stay in the list.
  std::vector<PackedRect> Insert(std::vector<Size>& sizes, FreeRectChoiceHeuristic method);
  float Occupancy() const;
  const std::vector<PackedRect>& UsedRectangles() const { return usedRectangles; }
  const std::vector<PackedRect>& FreeRectangles() const { return freeRectangles; }

 private:
  struct Choice {
    PackedRect place;
    int score1, score2;  // lower is better
  };
  Choice ScoreRect(int width, int height, FreeRectChoiceHeuristic method) const;
  int ContactPointScoreNode(const PackedRect& place) const;
  void PlaceRect(const PackedRect& place);
  bool SplitFreeNode(const PackedRect& free, const PackedRect& used);
  void PruneFreeList();

  int binWidth = 0, binHeight = 0;
  bool allowRotations = true;  // by a quarter
  std::vector<PackedRect> usedRectangles, freeRectangles;
};
