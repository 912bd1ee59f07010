// Hangs over a thing of the scene, and hides as soon as that has gone. The base of names, tips and previews.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class BaseEntityView;

class ObjectLabel : public Component {
 public:
  float offsetX = 0, offsetY;  // on the screen, from where the thing stands

 protected:
  explicit ObjectLabel(float offsetY) : offsetY(offsetY) {}
  void LateUpdate() override;  // when everybody has moved
  Weak<BaseEntityView> objShow;
};

void FitGround(const Image& ground, float content, float margins = 60);  // as wide as both; its height stays

// A template that stands on the screen, like all that stands in it.
template <class C>
void ListOnScreen(const char* path) {
  Assets::AddTemplate(path, [](Node& root) {
    if (!root.Get<Rectangle>()) root.Add<Rectangle>();  // first: so that its children become some, too
    root.Add<C>();
  });
}
