// The battles of teams. Each battle has a server of its own, and each member a simulated network link to that server.
#pragma once

#include "app/battle_room.h"
#include "app/udp_relay.h"

class LobbyServer;

void RegisterBattles(LobbyServer& server);

// Opens a battle server and sends the room's members there. The lobby server polls it until all members have left.
BattleRoom& StartBattle(LobbyServer& lobby, const TMatchRoomInfo& room);

// New battles get the seeds that follow this one.
void SetBattleSeed(LobbyServer& lobby, uint64_t seed);
void SetNetworkConditions(LobbyServer& lobby, const UdpRelay::Conditions& conditions);  // for the links of new battles

// The account's link to its last battle. Throws a Failure if it never had one.
UdpRelay& RelayOf(LobbyServer& lobby, int64_t uin);
BattleRoom* LastBattle(LobbyServer& lobby);  // the newest one that isn't over; null: none
