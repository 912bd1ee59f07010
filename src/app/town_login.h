// Leads from the first screen into the town, by the client's own buttons. For tests that begin in the town.
#pragma once

#include <functional>
#include <string>

class Hand;
class LobbyServer;

struct TownLogin {
  std::string account = "player_1", password = "password";
  bool stopsAtIntro = false;  // true: stops at the intro. Then the caller has to choose a hero and play the tutorial

  // Registers and logs in. Returns when the player is in the town, or in the intro. Throws a Failure if he doesn't get
  // there.
  void Run(LobbyServer& server, Hand& hand, const std::function<void()>& nextFrame) const;
};
