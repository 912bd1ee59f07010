// Who has registered, and may log in.
#pragma once

#include "app/lobby/lobby_server.h"

struct Names {  // of all accounts
  std::map<std::string, int64_t> uins;
  int64_t last = 100'000;
};
LobbyAccount& AccountOf(LobbyServer& server, const std::string& name);  // throws a Failure when there is none
