// The battles of teams. Each has a battle server of its own, and each member a link to it.
#pragma once

#include "app/battle_room.h"
#include "app/udp_relay.h"

class LobbyServer;

void RegisterBattles(LobbyServer& server);

// Opens a battle server and sends the room's members there. The lobby server polls it until all members have left.
BattleRoom& StartBattle(LobbyServer& lobby, const TMatchRoomInfo& room);
void SetBattleSeed(LobbyServer& lobby, uint64_t seed);  // each later battle gets the next seed
void SetNetworkConditions(LobbyServer& lobby,
                          const UdpRelay::Conditions& way);  // how bad the links of later battles are
UdpRelay& RelayOf(LobbyServer& lobby, int64_t uin);  // to the account's last battle. Throws a Failure without any
BattleRoom* LastBattle(LobbyServer& lobby);          // the newest one that isn't over; null: none
