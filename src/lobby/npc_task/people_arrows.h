// Shows the player who has a task for him, or takes one: arrows at the edges of the town's picture point to whoever
// stands outside, and a new player is led to his first task by the camera.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class NPCView;
struct Notification;

class NPCTips : public Component {
 public:
  enum State { None, Up, Left, Right, Down };
  static State GuideState(Vector3 way);  // as the picture shows it; the way from whom it points to, back to the hero

 private:
  struct Arrow : Component {
    Child<Text> TextName{this, "TextName"};
  };
  void OnEnable() override;
  void OnDisable() override;
  void OnNews(const Notification& news);
  void UpdateState();
  static void GuideToFirstTask();
  void Point(State state, NPCView* npc);
  Child<Arrow> up{this, "Up"}, left{this, "Left"}, right{this, "Right"}, down{this, "Down"};
  Weak<NPCView> m_CurNPCView;
  State m_CurState = None;
};
