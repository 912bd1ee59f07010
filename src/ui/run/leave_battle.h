// The way out of a run, whoever decides it: back into the town, with nothing of the run left on the screen.
#pragma once

void LeaveBattle();
