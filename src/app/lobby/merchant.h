// What the merchant of the town has for each account.
#pragma once

#include "app/lobby/lobby_server.h"

bool MerchantOffers(LobbyClient& client, int sale);
void TakeFromMerchant(LobbyClient& client, int sale);  // he has one of each
