// What all features of the town do at the start of the client and after each login.
#pragma once

void RefreshAllFeatures();  // after each login: requests everything that the features show
void CreateFirstModules();  // modules that listen to the servers from the start
