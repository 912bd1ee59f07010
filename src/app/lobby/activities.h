// Activities: events for all players, each for a limited time.
#pragma once

#include "app/lobby/lobby_server.h"

struct Activities {             // of the server
  std::map<int, int64_t> ends;  // by the activity's id: Unix seconds
};
void BeginActivity(LobbyServer& server, int id, int seconds);
