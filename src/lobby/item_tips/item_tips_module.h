// What the item tip window shows.
#pragma once

#include <string>

#include "platform/object.h"

class Node;
enum class ItemTipType;

struct ItemTips_Module {
  struct Data {
    ItemTipType mType;
    int itemID;
    Weak<Node> mTarget;
    float offsetX, offsetY;
    std::string customName, customContent, addtionalContent;
  };
  static inline Data data{};
};
