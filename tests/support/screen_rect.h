// Checks the layout of windows. Tests don't draw anything, so otherwise nobody would notice widgets that cover each
// other or lie outside of the screen:
//   ExpectAllFit(window, window.Below<BackPack_Item>());
// For a list that is longer than its window, use ExpectNoOverlap.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "platform/engine/widgets.h"

struct ScreenRect {
  Vector2 min, max;                                     // the lower left corner, and the upper right one
  Vector2 OverlapSize(const ScreenRect& other) const {  // the size of the common part; below 0: there is none
    return {std::min(max.x, other.max.x) - std::max(min.x, other.min.x),
            std::min(max.y, other.max.y) - std::max(min.y, other.min.y)};
  }
  bool Overlaps(const ScreenRect& other) const { return OverlapSize(other).x > 0.5f && OverlapSize(other).y > 0.5f; }
  bool IsInside(const ScreenRect& frame) const {
    const Vector2 missing = max - min - OverlapSize(frame);
    return missing.x < 0.5f && missing.y < 0.5f;
  }
};

inline ScreenRect ScreenRectOf(const Node& thing) {  // on the screen
  const Transform seen = thing.WorldTransform();
  const Rectangle& place = thing.Require<Rectangle>();
  const Vector2 size = place.Size(), lower = size * place.pivot * -1;
  const Vector3 one = seen * Vector3{lower.x, lower.y, 0};
  const Vector3 other = seen * Vector3{lower.x + size.x, lower.y + size.y, 0};
  return {{std::min(one.x, other.x), std::min(one.y, other.y)}, {std::max(one.x, other.x), std::max(one.y, other.y)}};
}

template <class Thing>
void ExpectNoOverlap(const std::vector<Thing*>& things) {  // no thing covers another
  EXPECT_GT(things.size(), 1u);
  for (std::size_t i = 0; i < things.size(); ++i) {
    for (std::size_t other = 0; other < i; ++other) {
      EXPECT_FALSE(ScreenRectOf(things[i]->GetNode()).Overlaps(ScreenRectOf(things[other]->GetNode())))
          << things[i]->GetNode().name << " " << i << " lies on " << other;
    }
  }
}

// No thing covers another, and all lie in the window.
template <class Thing>
void ExpectAllFit(const Node& window, const std::vector<Thing*>& things) {
  ExpectNoOverlap(things);
  for (const Thing* const thing : things) {
    const ScreenRect place = ScreenRectOf(thing->GetNode());
    EXPECT_TRUE(place.IsInside(ScreenRectOf(window)))
        << thing->GetNode().name << " lies outside, from " << place.min.x << ", " << place.min.y << " to "
        << place.max.x << ", " << place.max.y;
  }
}
