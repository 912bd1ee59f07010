// An item in a bag or on its way into one.
#pragma once

#include <cstdint>

struct PropData {
  int Numebr = 0;
  int Locaposint = 0;  // the place in the bag
  int IiD = 0;         // the row of the item table
  int16_t Wear = 100;
  bool Enable = true;
  int64_t UID = 0;

  bool operator==(const PropData&) const = default;
};
