// A stack of items, in a bag or on the way into it.
#pragma once

#include <cstdint>

struct PropData {
  int Numebr = 0;      // how many
  int Locaposint = 0;  // the slot in the bag
  int IiD = 0;         // the item's id in the item table
  int16_t Wear = 100;  // of a tool: how much use is left
  bool Enable = true;  // nothing reads it
  int64_t UID = 0;     // its unique id; 0: none

  bool operator==(const PropData&) const = default;
};
