// The rooms in which players gather, and their way into a battle.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/team_room.h"

Ref<TMatchRoomInfo> RoomWith(LobbyServer& server, int64_t uin);  // or none
Ref<TMatchRoomInfo> MakeRoom(LobbyServer& server, int64_t captain);
void InviteToRoom(LobbyServer& server, int64_t from, int64_t to);  // into that of the first
