// Whoever of the town offers an ad in place of the price.
#pragma once

#include "battle/forward.h"
#include "shell/events/windows.h"

// The hero stands still until he has decided; then the button goes back. What he has chosen is paid on the main core,
// which may outlive the town.
void OfferAd(Player& hero, BaseEntity& seller, LMEvent_ShowAdPopPanel offer);
