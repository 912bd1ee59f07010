// The way from the first screen into the town, by the client's own buttons: for scripts, for the fast host and for
// tests that begin there.
#pragma once

#include <functional>
#include <string>

class Hand;
class LobbyServer;

struct IntoTown {
  std::string account = "player_1", password = "password";
  bool isNew = false;  // with the intro, his first hero and the tutorial before him, which are the caller's

  // Registers, logs in and comes back when he stands in the town, or in what comes before it. Throws a Failure when he
  // does not get there.
  void Play(LobbyServer& server, Hand& hand, const std::function<void()>& nextFrame) const;
};
