// Handles the other cores' events on the main core, in battles and in the town: they show, play or send something. Each
// subject has its own source, which ends with the list of its handlers.
#pragma once

#include "shell/nodes/bridge_listener.h"

class MBattleLogic : public BridgeListener<X2MBridge> {
 public:
  MBattleLogic();

 private:
  static EventHandlers ViewHandlers();       // m_battle_views.cpp: views, animations and effects
  static EventHandlers ScreenHandlers();     // m_battle_screen.cpp: the HUD, the camera, sounds and windows
  static EventHandlers LifecycleHandlers();  // m_battle_life.cpp: how a battle begins and ends, and its server
  static EventHandlers TownHandlers();       // m_battle_town.cpp: the town, and what a world reports to its features

  void OnReciveUDPOffLine(const struct NMEvent_UDPOffLine& evt);
  int offlineQuestionId = 0;  // the window that tells the player of a lost connection; 0: none yet
  bool isBattleLost = false;  // for good. false: that window closes when the connection is back
};

// Tells the HUD how much gold the own hero has. It gets the event after MBattleLogic.
class MUISys : public BridgeListener<X2MBridge> {
 public:
  MUISys();
};
