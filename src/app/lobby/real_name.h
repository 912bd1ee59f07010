// How long the young may play, and the check of who an account belongs to.
#pragma once

#include "app/lobby/lobby_server.h"

void EndPlayTime(LobbyServer& server);  // for today: whoever plays is sent out
