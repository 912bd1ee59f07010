// The main thread's half of the battle and of the lobby: what the logic wants shown, played or sent. Each subject has a
// source, which ends with the list of what it handles.
#pragma once

#include "shell/nodes/bridge_listener.h"

class MBattleLogic : public BridgeListener<X2MBridge> {
 public:
  MBattleLogic();

 private:
  static EventRows ViewRows();    // m_battle_views.cpp: views, animations and effects
  static EventRows ScreenRows();  // m_battle_screen.cpp: the HUD, the camera, sounds and windows
  static EventRows LifeRows();    // m_battle_life.cpp: how a battle begins and ends, and its server
  static EventRows TownRows();    // m_battle_town.cpp: the town, and what a world reports to its features

  bool OnReciveUDPOffLine(const struct NMEvent_UDPOffLine& evt);
  int question = 0;    // whether he leaves
  bool isOut = false;  // for good: else the question goes when his battle is heard again
};

// Tells the battle's screen of gold, after the battle node has had the event.
class MUISys : public BridgeListener<X2MBridge> {
 public:
  MUISys();
};
