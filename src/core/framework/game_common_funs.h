// Layout of windows, and the check of a player's real name. Main thread.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/engine/widgets.h"

struct GameUtility {
  static Node* FindDeepChild(const Node& target, std::string_view childName);  // a direct one first; null for none
  static void ChangeChildLayer(Node& node, int layer);                         // its own, too
};

struct GameCommonFuns {
  static void DestroyChildren(Node* node);                 // no node: nothing
  static void SetParentNormal(Node& child, Node& parent);  // at its centre, unturned and unscaled

  template <class C>
  static std::vector<C*> GetComponentsInChildrens(const Node& node) {  // one of each, depth first, not the node's own
    std::vector<C*> found;
    for (const auto& child : node.Children()) {
      if (C* const own = child->Get<C>()) found.push_back(own);
      for (C* const below : GetComponentsInChildrens<C>(*child)) found.push_back(below);
    }
    return found;
  }

  // Whether a resident's name and identity number belong together. Blocks until the service answers; without an answer
  // they don't.
  static bool SendToWebCheck(std::string_view sName, std::string_view id);
  static std::string HMACSHA1Text(std::string_view EncryptText, std::string_view EncryptKey);
  static inline std::string checkAddress, secretId, secretKey;  // of the service: settings of the operator

  // --- nothing here calls these
  // Where a rectangle sticks to what it stands in. Other nodes stay as they are.
  static void SetLeft(Node& node) { Stick(node, {0, 1}, {0, 0.5f}); }
  static void SetLeftTop(Node& node) { Stick(node, {0, 1}, {0, 1}); }
  static void SetTop(Node& node) { Stick(node, {0.5f, 1}, {0.5f, 1}); }

 private:
  static void Stick(Node& node, Vector2 anchor, Vector2 pivot);
};
