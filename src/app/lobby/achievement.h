// The museum of an account: its achievements, its cups, and the achievements in its showcase.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/museum.h"

Ref<TMsgRspQueryMuseum> MuseumOf(LobbyAccount& account);  // the account's own record: changes stay
