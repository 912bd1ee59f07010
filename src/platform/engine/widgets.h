// What the user interface consists of. Nothing is drawn, so widgets only hold their state, and a copy of a node takes
// it over.
#pragma once

#include "platform/engine/assets.h"
#include "platform/engine/node.h"

template <class State>
class Widget : public Component, public State {
  void CopyFrom(const Component& original) override {
    static_cast<State&>(*this) = dynamic_cast<const Widget&>(original);
  }
};

// A place on the screen. (0, 0) is the lower left corner of what it stands in, (1, 1) the upper right one.
struct RectangleState {
  Vector2 anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f}, pivot{0.5f, 0.5f};
  Vector2 anchoredPosition, sizeDelta{100, 100};  // never 0 from the start: widths are divided by
};
class Rectangle : public Widget<RectangleState> {
 public:
  Vector2 Size() const;  // grows with what it stands in, as far as its anchors lie apart
};

struct ImageState {
  Ref<Sprite> sprite;
  Ref<Material> material;
};
class Image : public Widget<ImageState> {};

struct ScrollRectState {
  Vector2 position{0, 1};
};
class ScrollRect : public Widget<ScrollRectState> {};
