// The choice of an item from the warehouse that the player wants to use: a seed for a farm plot, or an egg for the
// ranch.
#pragma once

#include "config/row.h"
#include "core/framework/module.h"

struct TItem;

class UseItem_Module : public Module<UseItem_Module> {
 public:
  enum { ChoosesSeed, ChoosesEgg };  // values of UseType
  struct ModuleData {
    int UseType = ChoosesSeed;  // set it before the window opens
  };
  struct UseKind {
    int firstId, lastId;             // the ids of the items that the window offers
    const char *title, *buttonText;  // the texts of the window and its button
    void (*onChosen)(int item);
  };
  const UseKind* CurrentUse();  // for UseType; null: that is unknown

  struct UsableItem {
    int id;
    int64_t count;
    Row<TItem> item;  // null: this client doesn't know the item
  };
  std::vector<UsableItem> UsableItems();  // the best quality first
};
