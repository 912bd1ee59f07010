// A label on the screen that follows the view of an entity, and hides when the view is gone. The base of names, tips
// and previews.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class BaseEntityView;

class ObjectLabel : public Component {
 public:
  float offsetX = 0, offsetY;  // on the screen, from the view to the label

 protected:
  explicit ObjectLabel(float offsetY) : offsetY(offsetY) {}
  void LateUpdate() override;    // after the views have moved in this frame
  Weak<BaseEntityView> objShow;  // the view
};

// Makes a label's background as wide as its content and both margins together. The height stays.
void FitBackground(const Image& background, float contentWidth, float margins = 60);

// Registers a template for a widget. Widgets and all their children need a Rectangle.
template <class C>
void RegisterWidget(const char* path) {
  Assets::AddTemplate(path, [](Node& root) {
    if (!root.Get<Rectangle>()) root.Add<Rectangle>();  // before C: then the children that C makes get one, too
    root.Add<C>();
  });
}
