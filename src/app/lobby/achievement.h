// What each account has achieved, and what it shows of that.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/museum.h"

Ref<TMsgRspQueryMuseum> MuseumOf(LobbyAccount& account);
