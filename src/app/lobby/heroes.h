// The heroes of an account.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/role.h"

int HeroOf(LobbyAccount& account);  // the chosen hero; 0: the account has none yet
bool HasHero(LobbyAccount& account, int hero);
// Returns the hero, also if the account has him already. Its first hero becomes the chosen one.
Ref<TCliRoleInfo> GiveHero(LobbyAccount& account, int hero);
