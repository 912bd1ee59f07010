// The hand of a player: it presses what it can read, and fails when there is nothing of the kind.
//   Hand hand([&] { Engine::Frame(); });
//   hand.Type("账号", "abc_def");
//   hand.Press("登录");
//   hand.Press("删除", "欢迎");  // in the line that also reads so
// A second one is another finger: what the first holds stays held.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/engine/node.h"

class Hand {
 public:
  explicit Hand(std::function<void()> nextFrame, int finger = 0) : nextFrame(std::move(nextFrame)), finger(finger) {}

  std::vector<std::string> Read() const;  // all texts on the screen, front to back
  // The front-most thing that reads so, alone or in the line of a list where something else does.
  Node& Find(std::string_view text, std::string_view inLine = {}) const;
  void Press(std::string_view text, std::string_view inLine = {});  // until its click has come
  void Press(Node& thing);                                          // one without a text
  void Hold(Node& thing, int frames);                               // presses it that long
  void Drag(Node& thing, Vector2 by, Node* over = nullptr);         // pixels; and lets go over something else
  void Type(std::string_view field, std::string_view text);  // sign by sign; found by what stands in it or beside it
  void WalkTo(Vector3 place);                                // with the hero, straight, and as close as it lets him
  void Use(const Node& thing);                               // walks to it, and presses his button
  void PressButton();                                        // again, where he stands

  // The steps of the above.
  void Put(Node& thing, Vector2 position = {});  // the finger, where it stays
  void Move(Vector2 by, Node* over = nullptr);   // within what it was put on, or to something else
  void Lift();

 private:
  void Walk(const std::function<Vector3()>& to);
  std::function<void()> nextFrame;
  const int finger;
  Weak<Node> touched;
  Vector2 position;
};
