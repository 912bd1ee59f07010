// The battles of teams: what their members bring along, and a server for each match.
#pragma once

#include "app/battle_room.h"
#include "app/relay.h"

class LobbyServer;

void ListBattles(LobbyServer& server);

// Opens its server, sends the room's members there, and looks after it as long as somebody plays.
BattleRoom& StartBattle(LobbyServer& lobby, const TMatchRoomInfo& room);
void SeedBattles(LobbyServer& lobby, uint64_t seed);       // those to come, each with another chance
void SetLinks(LobbyServer& lobby, const Relay::Way& way);  // of who is called to a battle: each has his own
Relay& LinkOf(LobbyServer& lobby, int64_t uin);            // to the last one; a Failure without any
BattleRoom* LastBattle(LobbyServer& lobby);                // that has begun and is not over; or none
