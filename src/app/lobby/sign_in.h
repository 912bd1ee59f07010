// The seven days on which an account gets something for coming.
#pragma once

#include "app/lobby/lobby_server.h"

void ClaimTodaysSignIn(LobbyAccount& account);  // or its window opens by itself in the town
