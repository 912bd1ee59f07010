// The name that hangs over a thing or a hero as long as one can do something with him.
#pragma once

#include <string>

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class BaseEntityView;

class CRoomObjEventName : public Component {
 public:
  virtual void Init(const std::string& name, BaseEntityView& view);
  float offsetX = 0, offsetY = 100;

 protected:
  void LateUpdate() override;
  Child<Image> Image_BG{this, "Image_BG"};
  Child<Text> Text_Name{this, "Text_Name"};
  Weak<BaseEntityView> objShow;
};
