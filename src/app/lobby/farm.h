// An account's farm. Crops grow by the clock, also while the player is away.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/farm.h"

Ref<TMsgRspQueryFarmInfo> FarmOf(LobbyAccount& account);  // also lets the crops grow until now
