// What hangs over a thing or a person as long as one can do something with him: his name, what he says to a press, and
// a picture of what he gives.
#pragma once

#include <string>
#include <string_view>

#include "view/hud/object_label.h"

class CRoomObjEventName : public ObjectLabel {
 public:
  CRoomObjEventName() : ObjectLabel(100) {}
  virtual void Init(const std::string& name, BaseEntityView& view);

 protected:
  Child<Image> Image_BG{this, "Image_BG"};
  Child<Text> Text_Name{this, "Text_Name"};
};

class CRoomObjEventTips : public ObjectLabel {
 public:
  CRoomObjEventTips() : ObjectLabel(100) {}
  static constexpr int noPrice = -1;
  virtual void Init(const std::string& text, BaseEntityView& view, int price);

 protected:
  Child<Image> Image_BG{this, "Image_BG"};
  Child<Text> Text_Name{this, "Text_Name"};
  Child<Node> Image_Gold{this, "Image_Gold"};  // only outside of battles
  Child<Text> Text_GoldNum{this, "Text_GoldNum"};
};

class CRoomObjEventPreview : public ObjectLabel {
 public:
  CRoomObjEventPreview() : ObjectLabel(110) {}
  void Init(std::string_view icon, BaseEntityView& view);

 private:
  Child<Image> Image_BG{this, "Image_BG"}, Image_Icon{this, "Image_Icon"};
};
