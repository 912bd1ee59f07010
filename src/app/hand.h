// The hand of a scripted player. It finds buttons and fields by the texts on the screen, and uses them. If there is no
// match, or something covers the match, it throws a Failure.
//   Hand hand([&] { Engine::Frame(); });
//   hand.Type("账号", "abc_def");
//   hand.Press("登录");
//   hand.Press("删除", "欢迎");  // of several "删除", the one in the same line of a list as "欢迎"
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/engine/node.h"

class Hand {
 public:
  // nextFrame: lets the game render its next frame. finger: two hands with different numbers are two fingers.
  explicit Hand(std::function<void()> nextFrame, int finger = 0) : nextFrame(std::move(nextFrame)), finger(finger) {}

  std::vector<std::string> ReadScreen() const;  // all texts on the screen, front to back
  // The front-most node with exactly this text. inLine: another text in the same line of a list; empty: anywhere.
  Node& Find(std::string_view text, std::string_view inLine = {}) const;
  void Press(std::string_view text, std::string_view inLine = {});  // also waits for the click
  void Press(Node& thing);
  void Hold(Node& thing, int frames);
  // by: pixels. over: the node under the finger at the end; null: still the dragged one.
  void Drag(Node& thing, Vector2 by, Node* over = nullptr);
  void Type(std::string_view field, std::string_view text);  // field: a text in the input field, or beside it

  // --- the hero in the town and in battles
  void WalkTo(Vector3 place);   // straight on, until he is there or stuck
  void Use(const Node& thing);  // walks there, and presses the context button
  void PressContextButton();    // the context button; throws a Failure if it does nothing here

  // --- the steps of Press(), Hold() and Drag()
  void PutFinger(Node& thing, Vector2 position = {});  // the finger stays down
  void MoveFinger(Vector2 by, Node* over = nullptr);
  void LiftFinger();

 private:
  void Walk(const std::function<Vector3()>& to);
  std::function<void()> nextFrame;
  const int finger;
  Weak<Node> pressedNode;  // the node under the finger since PutFinger()
  Vector2 position;        // of the finger
};
