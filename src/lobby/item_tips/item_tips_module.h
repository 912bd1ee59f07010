// What the item tip window shows, and beside what. common_function.h fills it.
#pragma once

#include <string>

#include "lobby/module.h"

class Node;
enum class ItemTipType;

class ItemTips_Module : public Module<ItemTips_Module> {
 public:
  struct ModuleData {
    ItemTipType mType{};
    int itemID = 0;
    Weak<Node> mTarget;
    float offsetX = 0, offsetY = 0;
    std::string customName, customContent, addtionalContent;
    bool isReverse = false;  // it stands on the other side. For the caller, just before
  };
};
