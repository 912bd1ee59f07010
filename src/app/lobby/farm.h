#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/farm.h"

Ref<TMsgRspQueryFarmInfo> FarmOf(LobbyAccount& account);  // as it stands now
