// Where things lie on the screen, as a finger finds them. Nothing is drawn, so who only reads texts sees neither what
// lies on one spot nor what lies beside the screen:
//   ExpectInReach(window, window.Below<BackPack_Item>());
// Where a list is longer than what shows of it, ExpectApart is enough.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "platform/engine/widgets.h"

struct Place {
  Vector2 min, max;                           // its lower left corner, and the upper right one
  Vector2 Shared(const Place& other) const {  // how much of it also belongs to the other one; below 0: nothing
    return {std::min(max.x, other.max.x) - std::max(min.x, other.min.x),
            std::min(max.y, other.max.y) - std::max(min.y, other.min.y)};
  }
  bool LiesOn(const Place& other) const { return Shared(other).x > 0.5f && Shared(other).y > 0.5f; }
  bool LiesWithin(const Place& frame) const {
    const Vector2 missing = max - min - Shared(frame);
    return missing.x < 0.5f && missing.y < 0.5f;
  }
};

inline Place PlaceOf(const Node& thing) {
  const Placement seen = thing.World();
  const Rectangle& place = thing.Require<Rectangle>();
  const Vector2 size = place.Size(), lower = size * place.pivot * -1;
  const Vector3 one = seen * Vector3{lower.x, lower.y, 0};
  const Vector3 other = seen * Vector3{lower.x + size.x, lower.y + size.y, 0};
  return {{std::min(one.x, other.x), std::min(one.y, other.y)}, {std::max(one.x, other.x), std::max(one.y, other.y)}};
}

template <class Thing>
void ExpectApart(const std::vector<Thing*>& things) {  // none lies on another
  EXPECT_GT(things.size(), 1u);
  for (std::size_t i = 0; i < things.size(); ++i) {
    for (std::size_t other = 0; other < i; ++other) {
      EXPECT_FALSE(PlaceOf(things[i]->GetNode()).LiesOn(PlaceOf(things[other]->GetNode())))
          << things[i]->GetNode().name << " " << i << " lies on " << other;
    }
  }
}

template <class Thing>
void ExpectInReach(const Node& window, const std::vector<Thing*>& things) {
  ExpectApart(things);
  for (const Thing* const thing : things) {
    const Place place = PlaceOf(thing->GetNode());
    EXPECT_TRUE(place.LiesWithin(PlaceOf(window)))
        << thing->GetNode().name << " lies outside, from " << place.min.x << ", " << place.min.y << " to "
        << place.max.x << ", " << place.max.y;
  }
}
