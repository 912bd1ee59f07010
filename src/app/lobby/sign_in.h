// The sign-in: a reward on each of the first seven days on which the player comes.
#pragma once

#include "app/lobby/lobby_server.h"

void ClaimTodaysSignIn(LobbyAccount& account);  // without a reward. Keeps the window from opening in the town
