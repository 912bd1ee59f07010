// Helpers for the nodes of windows, and the check of a player's real name. Main thread.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/date_time.h"
#include "platform/engine/widgets.h"

struct GameUtility {
  static Node* FindDeepChild(const Node& target, std::string_view childName);  // direct children first; null: none
  static void ChangeChildLayer(Node& node, int layer);                         // also of the node itself
};

struct GameCommonFuns {
  static void DestroyChildren(Node* node);                 // null: does nothing
  static void SetParentNormal(Node& child, Node& parent);  // without offset, rotation and scale

  // The components of all nodes below this one, depth first, and at most one of each node.
  template <class C>
  static std::vector<C*> GetComponentsInChildrens(const Node& node) {
    std::vector<C*> found;
    for (const auto& child : node.Children()) {
      if (C* const own = child->Get<C>()) found.push_back(own);
      for (C* const below : GetComponentsInChildrens<C>(*child)) found.push_back(below);
    }
    return found;
  }

  // Asks a web service whether the name belongs to the identity number. Blocks for up to 10 s. Throws a Failure if the
  // service doesn't reply, or can't check the name now. utcNow: signs the request. The service refuses a wrong time.
  static bool SendToWebCheck(std::string_view sName, std::string_view id, DateTime utcNow);
  static std::string HMACSHA1Text(std::string_view EncryptText, std::string_view EncryptKey);
  static inline std::string identityCheckUrl, secretId, secretKey;  // of that service; the host sets them

  // --- nothing here calls these
  // Anchor a rectangle to a side or corner of its parent. Do nothing to nodes that aren't rectangles.
  static void SetLeft(Node& node) { SetAnchor(node, {0, 1}, {0, 0.5f}); }
  static void SetLeftTop(Node& node) { SetAnchor(node, {0, 1}, {0, 1}); }
  static void SetTop(Node& node) { SetAnchor(node, {0.5f, 1}, {0.5f, 1}); }

 private:
  static void SetAnchor(Node& node, Vector2 anchor, Vector2 pivot);
};
