// A change of an attribute, such as "Attack + 10": as cells of the game's data have it, and as the player reads it.
#pragma once

#include <string>

#include "platform/text.h"

// One change of an attribute, written as "Attack + 10" or "CritRate% - 12.5".
struct GoodData {
  std::string goodType;  // "Attack", "CritRate%"
  int64_t value = 0;     // below 0 for "-"; if percent, in hundredths of a percent
  bool percent = false;
  std::string ToString() const { return Format("GoodData:{0} {1}", goodType, value); }

  // --- nothing here calls these
  std::string GetSymbolString() const { return value < 0 ? "-" : "+"; }
};

struct GoodShowData {  // texts for a window
  std::string goodType, iconname, symbol, value;
  std::string ToString() const { return Format("{0} {1} {2}", goodType, symbol, value); }
};
