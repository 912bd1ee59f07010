// What all features of the town do at the start of the client and after each entry into the game.
#pragma once

void RefreshAllFeatures();  // after each entry into the game: requests everything that the features show
void CreateFirstModules();  // modules that listen to the servers from the start
