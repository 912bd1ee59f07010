// What the features of the town do together.
#pragma once

void SendFirstQueries();    // to the lobby server, after each login
void CreateFirstModules();  // those that hear the servers from the first window on
