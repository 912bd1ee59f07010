// The player's input: keyboard, game pad, and fingers or the mouse. This version reads no devices. The host, a test or
// the scripted player calls the functions here instead.
#pragma once

#include <map>
#include <set>
#include <string>

#include "platform/engine/node.h"
#include "platform/handler.h"

struct PointerEvent {
  Vector2 position;         // pixels, on the screen
  Weak<Node> target;        // the node under the pointer; empty: there is none
  Vector2 delta;            // the way since the last event, in Input::pixelsPerUnit
  bool isDragging = false;  // a component has taken OnBeginDrag since the press
};

struct Input {
  static float RawAxis(const std::string& name) { return axes[name]; }  // -1 to 1
  static inline std::map<std::string, float> axes;                      // such as "Horizontal"
  static inline std::set<std::string> heldKeys;                         // that are held down, such as "F"

  // The components get these events in the next frame. `target` is the node under the pointer. A component in front of
  // it may catch the pointer (CatchesPointer), and then gets the events. Each finger has a number. While one of them
  // holds or drags a node, the others have no effect on that node.
  static void PointerDown(Node& target, Vector2 position = {}, int finger = 0);
  static void PointerMove(Node* target, Vector2 position, int finger = 0);  // null: there is no node
  static void PointerUp(int finger = 0);                                    // at its last position

  static inline HandlerList<Vector2> onPress;                   // each press, before the components get it
  static Node* PointerTarget(int finger = 0);                   // the node that got its last event; null: none
  static bool IsCovered(const Node& target, Vector2 position);  // true: a press would not reach the node
  static inline bool isPressOrRelease = false;  // for CatchesPointer: a press, or its end. False: a move

  static inline float pixelsPerUnit = 1;      // pixels in a unit of the windows' layout
  static constexpr float dragThreshold = 10;  // units, and pixels at least: a shorter way is no drag

 private:
  friend class Engine;
  friend Component;
  static void Detach(Component& hidden);
  static void Reset();
};
