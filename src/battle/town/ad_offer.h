#pragma once

#include "battle/forward.h"
#include "shell/events/windows.h"

// Opens the window that offers the player an ad, in place of a price or for a larger award. The seller is the person or
// object of the town that the hero has just used. The hero stands still until the player has answered. Then he loses
// the button for the seller until his next step. The main core does what the player has chosen.
void OfferAd(Player& hero, BaseEntity& seller, LMEvent_ShowAdPopPanel offer);
