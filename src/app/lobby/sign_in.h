// The sign-in: a reward on each of the first seven days on which the player comes.
#pragma once

#include "app/lobby/lobby_server.h"

// Marks today's reward as claimed, without giving it. So the window doesn't open by itself in the town.
void ClaimTodaysSignIn(LobbyAccount& account);
