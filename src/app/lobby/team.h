// Rooms in which up to four players meet, and start a battle together.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/team_room.h"

Ref<TMatchRoomInfo> TeamRoomOf(LobbyServer& server, int64_t uin);  // null: the account is in no room
Ref<TMatchRoomInfo> CreateTeamRoom(LobbyServer& server, int64_t captain);
void UpdateHeroInRoom(LobbyServer& server, int64_t uin);           // when the player has chosen another hero
void InviteToRoom(LobbyServer& server, int64_t from, int64_t to);  // into the room of `from`
