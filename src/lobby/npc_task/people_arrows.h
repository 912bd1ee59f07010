// Leads the player to tasks in the town. An arrow at the edge of the screen points to a person who is off the screen,
// and who has a new task for him or waits for a finished one. And for a new player, this starts the scene that shows
// his first task.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class NPCView;
struct Notification;

class PeopleArrows : public Component {
 public:
  enum State { None, Up, Left, Right, Down };
  static State GetArrowState(Vector3 fromPersonToHero);

 private:
  struct Arrow : Component {
    Child<Text> TextName{this, "TextName"};  // the person's name
  };
  void OnEnable() override;
  void OnDisable() override;
  void OnNotification(const Notification& notification);
  void UpdateState();
  static void StartFirstTaskScene();
  void ShowArrow(State state, NPCView* npc);  // None, null: hides the arrow
  Child<Arrow> up{this, "Up"}, left{this, "Left"}, right{this, "Right"}, down{this, "Down"};
  Weak<NPCView> m_CurNPCView;  // the person to whom the arrow points
  State m_CurState = None;
};
using NPCTips = PeopleArrows;  // old name
