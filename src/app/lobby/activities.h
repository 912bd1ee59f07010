// What the server celebrates with all players.
#pragma once

#include "app/lobby/lobby_server.h"

struct Activities {             // of the server
  std::map<int, int64_t> ends;  // s, by the server's clock
};
void BeginActivity(LobbyServer& server, int id, int seconds);
