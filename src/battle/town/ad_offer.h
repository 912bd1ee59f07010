#pragma once

#include "battle/forward.h"
#include "shell/events/windows.h"

// Opens the window that offers the player an ad, in place of a price or for a larger award. The seller is the person or
// object of the town that the hero has just used. He stands still until the player has answered, and then loses the
// button for the seller until his next step. What the answer leads to is up to the main core.
void OfferAd(Player& hero, BaseEntity& seller, LMEvent_ShowAdPopPanel offer);
