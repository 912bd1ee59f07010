// Registration, login, and the entry into the game.
#pragma once

#include "app/lobby/lobby_server.h"

struct AccountNames {                   // of all accounts
  std::map<std::string, int64_t> uins;  // the account's number, by the name for the login
  int64_t lastUin = 100'000;            // the last number that was given to an account
};
LobbyAccount& AccountOf(LobbyServer& server, const std::string& name);  // throws a Failure if there is none
