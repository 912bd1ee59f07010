// The player's input: keyboard, game pad, and fingers or the mouse. This version reads no devices. The host, a test or
// the scripted player calls the functions here instead.
#pragma once

#include <map>
#include <set>
#include <string>

#include "platform/engine/node.h"
#include "platform/handler.h"

class InputField;

struct PointerEvent {
  Vector2 position;         // pixels, on the screen
  Weak<Node> target;        // the node under the pointer; empty: there is none
  Vector2 delta;            // the distance from the last event's position, in units of the windows' layout
  bool isDragging = false;  // a component has taken OnBeginDrag since the press
};

struct Input {
  static float RawAxis(const std::string& name) { return axes[name]; }  // -1 to 1
  static inline std::map<std::string, float> axes;                      // by name, such as "Horizontal"
  static inline std::set<std::string> heldKeys;                         // the keys that are held down, such as "F"
  static inline Weak<InputField> selectedField;  // the player types into it; empty: none. Only InputField changes this

  // The components get these events in the next frame. `target` is the node under the pointer. If a component in front
  // of this node catches the pointer (CatchesPointer), its node gets the events instead.
  //
  // Each finger has a number. While a finger presses or drags a node, other fingers have no effect on that node.
  static void PointerDown(Node& target, Vector2 position = {}, int finger = 0);
  static void PointerMove(Node* target, Vector2 position, int finger = 0);  // null: no node is under the pointer
  static void PointerUp(int finger = 0);                                    // at the finger's last position

  static inline HandlerList<Vector2> onPress;                   // called with the position, before the components
  static Node* PointerTarget(int finger = 0);                   // the node that got the last event; null: none
  static bool IsCovered(const Node& target, Vector2 position);  // true: a press would reach another node instead
  // While CatchesPointer() is called. True: for a press or its end; false: for a move.
  static inline bool isPressOrRelease = false;

  static inline float pixelsPerUnit = 1;      // pixels in a unit of the windows' layout
  static constexpr float dragThreshold = 10;  // a finger that moves less doesn't drag. Units, but at least 10 pixels

 private:
  friend class Engine;
  friend Component;
  static void Detach(Component& hidden);
  static void Reset();
};
