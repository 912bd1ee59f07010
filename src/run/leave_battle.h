// The way out of a run, whoever decides it: back into the town.
#pragma once

void LeaveBattle();
