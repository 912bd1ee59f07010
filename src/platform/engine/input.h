// What the player does with keyboard, game pad and pointer. Without devices the host tells it.
#pragma once

#include <map>
#include <set>
#include <string>

#include "platform/engine/node.h"
#include "platform/handler.h"

struct PointerEvent {
  Vector2 position;      // on the screen, in pixels
  Weak<Node> target;     // under the pointer; none beside everything
  Vector2 delta;         // since the last event, in units of the layout
  bool dragged = false;  // something is being dragged since the press
};

struct Input {
  static float RawAxis(const std::string& name) { return axes[name]; }  // -1 to 1, in this frame
  static inline std::map<std::string, float> axes;
  static inline std::set<std::string> keys;  // that are held down

  // A finger by its number, or the mouse. The next frame tells the components there, or whoever in front of them
  // catches it. What one finger holds ignores the others.
  static void PointerDown(Node& target, Vector2 position = {}, int finger = 0);
  static void PointerMove(Node* target, Vector2 position, int finger = 0);  // none: beside everything
  static void PointerUp(int finger = 0);                                    // where it is

  static inline HandlerList<Vector2> onPress;                   // wherever it is, and before anybody there hears of it
  static Node* UnderPointer(int finger = 0);                    // what got its last event
  static bool IsCovered(const Node& target, Vector2 position);  // a press there would not reach it
  static inline bool pointerGoesDown = false;                   // while it is looked for who catches it
  static inline float unit = 1;  // of the layout of windows, in pixels; set when the client starts
  // A finger may tremble by so many units, and by as many pixels at least.
  static constexpr float dragThreshold = 10;

 private:
  friend class Engine;
  friend Component;
  static void LetGo(Component& hidden);
  static void Reset();
};
