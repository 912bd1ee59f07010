// Achievements of an account: their progress, the cups, and those that the player puts on show.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/museum.h"

Ref<TMsgRspQueryMuseum> MuseumOf(LobbyAccount& account);
