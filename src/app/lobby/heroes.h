// The heroes of an account: for features whose rewards are heroes, and for tests.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/role.h"

int HeroOf(LobbyAccount& account);  // whom he plays; 0: he has none yet
bool HasHero(LobbyAccount& account, int hero);
Ref<TCliRoleInfo> GiveHero(LobbyAccount& account, int hero);  // who has none yet plays him from now on
