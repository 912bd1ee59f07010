// The merchant of the town. He offers three goods at a time, which the player can exchange for others.
#pragma once

#include "app/lobby/lobby_server.h"

// sale: the id of a row of TSaleItem.
bool MerchantOffers(LobbyClient& client, int sale);
void TakeFromMerchant(LobbyClient& client, int sale);  // after a purchase: he has only one of each
