// The player chooses something from the warehouse: a seed for a plot, or an egg for the pasture.
#pragma once

#include "config/row.h"
#include "core/framework/module.h"

struct TItem;

class UseItem_Module : public Module<UseItem_Module> {
 public:
  struct ModuleData {
    int UseType = 0;  // 0: a seed, 1: an egg. Told before the window opens
  };
  struct Use {
    int above, upTo;  // ids of items
    const char *title, *confirm;
    void (*choose)(int item);
  };
  const Use* Current();  // or none

  struct Offer {
    int id;
    int64_t count;
    Row<TItem> item;
  };
  std::vector<Offer> Offers();  // the best quality first
};
