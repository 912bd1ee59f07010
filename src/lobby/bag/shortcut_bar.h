// The shortcut bar: the first slots of the bag, each with a button that uses its item. The windows of town and run have
// one, and fill it again at each notification N::Mode_BagItem::UpdateDataDes:
//   Child<ShortcutBar> Shortcut{this, "Shortcut"};
//   void OnFill() override { Shortcut->Fill(); }
// The player's first press on an item selects it. The second one shows its button, the third one hides it, and so on.
#pragma once

#include "lobby/bag/backpack_item.h"
#include "lobby/bag/backpack_module.h"

class ShortcutBar : public Component {
 public:
  void Fill();

 private:
  void Awake() override;
  void OnTap(BackPack_Item& tapped);
  ChildArray<BackPack_Item> boxes{this, "Box", BackPack_Module::shortcutCount};
};
