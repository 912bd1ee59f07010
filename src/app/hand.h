// The hand of a scripted player. It finds buttons and fields by the texts on the screen, and uses them. If there is no
// match, or something covers the match, it throws a Failure.
//   Hand hand([&] { Engine::RunFrame(); });
//   hand.Type("账号", "abc_def");  // account
//   hand.Press("登录");            // log in
//   hand.Press("删除", "欢迎");    // a list has several "delete": presses the one in the same line as "welcome"
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/engine/node.h"

class Hand {
 public:
  // nextFrame: lets the game render its next frame. finger: two hands with different numbers press at the same time.
  explicit Hand(std::function<void()> nextFrame, int finger = 0) : nextFrame(std::move(nextFrame)), finger(finger) {}

  std::vector<std::string> ReadScreen() const;  // all texts on the screen, front to back
  // The front-most node with exactly this text. inLine: another text in the same line of a list; empty: anywhere.
  Node& Find(std::string_view text, std::string_view inLine = {}) const;
  void Press(std::string_view text, std::string_view inLine = {});  // also waits for the click
  void Press(Node& thing);
  void Hold(Node& thing, int frames);
  // distance: pixels. nodeAtEnd: the node under the finger at the end; null: still the dragged one.
  void Drag(Node& thing, Vector2 distance, Node* nodeAtEnd = nullptr);
  void Type(std::string_view label, std::string_view text);  // label: a text in the input field, or beside it

  // --- the hero in the town and in battles
  void WalkTo(Vector3 place);   // straight on, until he is there or stuck
  void Use(const Node& thing);  // walks there, and presses the context button
  void PressContextButton();    // throws a Failure if the button does nothing here

  // --- the steps of Press(), Hold() and Drag()
  void PutFinger(Node& thing, Vector2 screenPosition = {});  // the finger stays down
  void MoveFinger(Vector2 distance, Node* nodeAtEnd = nullptr);
  void LiftFinger();

 private:
  void Walk(const std::function<Vector3()>& getGoal);
  std::function<void()> nextFrame;
  const int finger;
  Weak<Node> pressedNode;  // the node under the finger since PutFinger()
  Vector2 position;        // of the finger: pixels on the screen
};
