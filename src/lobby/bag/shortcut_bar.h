// What the hero has at hand: the first slots of the bag, and what he can do with each item where he stands. For the
// windows of town and run, which hear N::Mode_BagItem::UpdateDataDes:
//   Child<ShortcutBar> Shortcut{this, "Shortcut"};
//   void OnFill() override { Shortcut->Fill(); }
// The first press chooses an item, the next ones show and hide the button that uses it.
#pragma once

#include "lobby/bag/backpack_item.h"
#include "lobby/bag/backpack_module.h"

class ShortcutBar : public Component {
 public:
  void Fill();

 private:
  void Awake() override;
  void OnTap(const BackPack_Item& tapped);
  Cells<BackPack_Item> boxes{this, "Box", BackPack_Module::shortcuts};
};
