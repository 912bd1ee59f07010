// The labels above pickups while the own hero is in reach: their name and price, and the values of a weapon.
#pragma once

#include "battle/forward.h"
#include "view/hud/object_label.h"

class ItemPickup;
class SkillPickup;
class BoxPickup;
struct TItem;

class ItemPickupLabel : public ObjectLabel {
 public:
  ItemPickupLabel() : ObjectLabel(60) {}
  void Init(const ItemPickup& pickup, BaseEntityView& view);

  // --- nothing here calls these
  void SetNameColor(float r, float g, float b, float a) { Text_Name->color = {r, g, b, a}; }

 private:
  void ShowStats(const TItem& item);  // the values of a weapon or of its part
  Child<Node> child{this, "child"};   // the parent of everything that the label shows
  Child<Image> Image_BG{this, "child/Image_BG"};
  Child<Text> Text_Name{this, "child/Text_Name"}, Text_Des{this, "child/Text_Des"};
  Child<Node> WeaponInfoPanel{this, "child/WeaponInfoPanel"}, WeaponPartInfoPanel{this, "child/WeaponPartInfoPanel"};
  Child<Text> attackValue{this, "child/WeaponInfoPanel/attackValue"},
      energyValue{this, "child/WeaponInfoPanel/energyValue"}, critValue{this, "child/WeaponInfoPanel/critValue"},
      offsetValue{this, "child/WeaponInfoPanel/offsetValue"}, partDesc{this, "child/WeaponPartInfoPanel/partDesc"};
};
using CGameObjItemName = ItemPickupLabel;  // old name

class SkillPickupLabel : public ObjectLabel {
 public:
  SkillPickupLabel() : ObjectLabel(60) {}
  void Init(const SkillPickup& pickup, BaseEntityView& view);

 private:
  Child<Image> Image_BG{this, "child/Image_BG"};
  Child<Text> Text_Name{this, "child/Text_Name"}, Text_Des{this, "child/Text_Des"};
};
using CGameObjSkillName = SkillPickupLabel;  // old name

class BoxPickupLabel : public ObjectLabel {
 public:
  BoxPickupLabel() : ObjectLabel(60) {}
  void Init(const BoxPickup& pickup, BaseEntityView& view);

 private:
  Child<Image> Image_BG{this, "child/Image_BG"};
  Child<Text> Text_Name{this, "child/Text_Name"};
};
using CGameObjBoxName = BoxPickupLabel;  // old name
