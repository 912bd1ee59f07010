// Ends the run on this device, and returns to the town.
#pragma once

void LeaveBattle();
