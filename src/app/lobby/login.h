// Registration, login, and the entry into the game.
#pragma once

#include "app/lobby/lobby_server.h"

struct AccountNames {                   // of the server
  std::map<std::string, int64_t> uins;  // the numbers of the registered accounts, by the name for the login
  int64_t lastUin = 100'000;            // the last number that an account got
};
LobbyAccount& AccountOf(LobbyServer& server, const std::string& name);  // throws a Failure if there is none
