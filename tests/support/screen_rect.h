// Checks the layout of windows. Tests don't draw anything, so otherwise nobody would notice widgets that cover each
// other or lie outside of the screen:
//   ExpectAllFit(window, window.GetAllBelow<BackPack_Item>());
// For a list that is longer than its window, use ExpectNoOverlap.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "platform/engine/widgets.h"

struct ScreenRect {
  static constexpr float tolerance = 0.5f;              // smaller overlaps don't count
  Vector2 min, max;                                     // the lower left corner, and the upper right one
  Vector2 OverlapSize(const ScreenRect& other) const {  // the size of the common part; below 0: there is none
    return {std::min(max.x, other.max.x) - std::max(min.x, other.min.x),
            std::min(max.y, other.max.y) - std::max(min.y, other.min.y)};
  }
  bool Overlaps(const ScreenRect& other) const {
    return OverlapSize(other).x > tolerance && OverlapSize(other).y > tolerance;
  }
  bool IsInside(const ScreenRect& frame) const {
    const Vector2 outside = max - min - OverlapSize(frame);  // the size of the part that isn't in the frame
    return outside.x < tolerance && outside.y < tolerance;
  }
};

inline ScreenRect ScreenRectOf(const Node& widget) {
  const Transform transform = widget.WorldTransform();
  const Rectangle& rectangle = widget.Require<Rectangle>();
  const Vector2 size = rectangle.Size(), lower = size * rectangle.pivot * -1;
  // Two opposite corners. If the widget is mirrored, the first may be the upper or the right one.
  const Vector3 first = transform * Vector3{lower.x, lower.y, 0};
  const Vector3 second = transform * Vector3{lower.x + size.x, lower.y + size.y, 0};
  return {{std::min(first.x, second.x), std::min(first.y, second.y)},
          {std::max(first.x, second.x), std::max(first.y, second.y)}};
}

// Expects at least two widgets with a size, and that none covers another.
template <class T>
void ExpectNoOverlap(const std::vector<T*>& widgets) {
  EXPECT_GT(widgets.size(), 1u);
  for (std::size_t i = 0; i < widgets.size(); ++i) {
    const ScreenRect rect = ScreenRectOf(widgets[i]->GetNode());
    EXPECT_TRUE(rect.Overlaps(rect)) << widgets[i]->GetNode().name << " " << i << " has no size";
    for (std::size_t other = 0; other < i; ++other) {
      EXPECT_FALSE(rect.Overlaps(ScreenRectOf(widgets[other]->GetNode())))
          << widgets[i]->GetNode().name << " " << i << " lies on " << other;
    }
  }
}

// The same, and that all of them lie in the window.
template <class T>
void ExpectAllFit(const Node& window, const std::vector<T*>& widgets) {
  ExpectNoOverlap(widgets);
  for (const T* const widget : widgets) {
    const ScreenRect rect = ScreenRectOf(widget->GetNode());
    EXPECT_TRUE(rect.IsInside(ScreenRectOf(window)))
        << widget->GetNode().name << " lies outside, from " << rect.min.x << ", " << rect.min.y << " to " << rect.max.x
        << ", " << rect.max.y;
  }
}
