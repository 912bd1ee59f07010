// The merchant of the town. He has a few goods, which change, for each account.
#pragma once

#include "app/lobby/lobby_server.h"

bool MerchantOffers(LobbyClient& client, int sale);
void TakeFromMerchant(LobbyClient& client, int sale);  // sold: he has only one of each
