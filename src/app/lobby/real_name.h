// The check of a player's age, and the limit of the playing time for minors.
#pragma once

#include "app/lobby/lobby_server.h"

void EndPlayTime(LobbyServer& server);  // for today: all clients have to log out
