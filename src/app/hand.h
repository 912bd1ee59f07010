// The hand of a player: it presses what it can read, and fails when there is nothing of the kind.
//   Hand hand([&] { Engine::Frame(); });
//   hand.Type("账号", "abc_def");
//   hand.Press("登录");
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/engine/node.h"

class Hand {
 public:
  explicit Hand(std::function<void()> nextFrame) : nextFrame(std::move(nextFrame)) {}

  std::vector<std::string> Read() const;  // all texts on the screen, front to back
  void Press(std::string_view text);      // the front-most thing that reads so, until its click has come
  void Press(Node& thing);                // one without a text
  void Hold(Node& thing, int frames);     // presses it that long
  void Drag(Node& thing, Vector2 by, Node* over = nullptr);  // pixels; and lets go over something else
  void Type(std::string_view field, std::string text);       // found by what stands in it or beside it

 private:
  void Put(Node& thing);  // the finger
  void Lift();
  std::function<void()> nextFrame;
};
