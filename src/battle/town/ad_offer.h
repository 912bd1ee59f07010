#pragma once

#include "battle/forward.h"
#include "shell/events/windows.h"

// Somebody or something in the town offers the player an ad, in place of a price or for a larger award. His hero stands
// still until he has decided, and then loses the button for the seller until his next step. The main core carries out
// what he has chosen.
void OfferAd(Player& hero, BaseEntity& seller, LMEvent_ShowAdPopPanel offer);
