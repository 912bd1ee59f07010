// Opens the item tip: a small box with a name and a text, beside the icon that the player holds.
#pragma once

#include <string>

#include "core/framework/module.h"

class Node;
enum class ItemTipType { Skill, Item, Equip, Char, Buff, Skin, Custom };

class ItemTips_Module : public Module<ItemTips_Module> {
 public:
  struct ModuleData {
    ItemTipType mType{};
    int itemID = 0;      // its id in the table that mType names
    Weak<Node> mTarget;  // the icon
    // Units of the window. The box overlaps the icon by offsetX, and stands offsetY above it.
    float offsetX = 0, offsetY = 0;
    std::string customName, customContent;  // for ItemTipType::Custom
    std::string addtionalContent;           // one more line below the text
    bool isReverse = false;                 // the box stands to the left of the icon. Set it before each call
  };
  static void ShowItemTipInternal(int itemId, Weak<Node> target, float offsetX, float offsetY, ItemTipType type,
                                  std::string addtionalContent = "");

  // --- nothing here calls these
  static void ShowItemTipCustom(Weak<Node> target, float offsetX, float offsetY, std::string name, std::string content,
                                ItemTipType type = ItemTipType::Custom);
};
