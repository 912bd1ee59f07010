// The labels above things and people with which a hero can do something: their name, their answer to a press of his
// button, and a picture of what a person gives.
#pragma once

#include <string>
#include <string_view>

#include "view/hud/object_label.h"

class ObjectNameLabel : public ObjectLabel {
 public:
  ObjectNameLabel() : ObjectLabel(100) {}
  virtual void Init(const std::string& name, BaseEntityView& view);

 protected:
  Child<Image> Image_BG{this, "Image_BG"};
  Child<Text> Text_Name{this, "Text_Name"};
};
using CRoomObjEventName = ObjectNameLabel;  // old name

class ObjectTipsLabel : public ObjectLabel {
 public:
  ObjectTipsLabel() : ObjectLabel(100) {}
  static constexpr int noPrice = -1;
  virtual void Init(const std::string& text, BaseEntityView& view, int price);  // price: or noPrice

 protected:
  Child<Image> Image_BG{this, "Image_BG"};
  Child<Text> Text_Name{this, "Text_Name"};
  Child<Node> Image_Gold{this, "Image_Gold"};  // the coin beside the price, which battles don't show
  Child<Text> Text_GoldNum{this, "Text_GoldNum"};
};
using CRoomObjEventTips = ObjectTipsLabel;  // old name

class OfferPictureLabel : public ObjectLabel {
 public:
  OfferPictureLabel() : ObjectLabel(110) {}
  void Init(std::string_view icon, BaseEntityView& view);

 private:
  Child<Image> Image_BG{this, "Image_BG"}, Image_Icon{this, "Image_Icon"};
};
using CRoomObjEventPreview = OfferPictureLabel;  // old name
