// The box that tells of what the player holds: what it shows, and beside what.
#pragma once

#include <string>

#include "core/framework/module.h"

class Node;
enum class ItemTipType { Skill, Item, Equip, Char, Buff, Skin, Custom };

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
  static void ShowItemTipInternal(int itemId, Weak<Node> target, float offsetX, float offsetY, ItemTipType type,
                                  std::string addtionalContent = "");

  // --- nothing here calls these
  static void ShowItemTipCustom(Weak<Node> target, float offsetX, float offsetY, std::string name, std::string content,
                                ItemTipType type = ItemTipType::Custom);
};
