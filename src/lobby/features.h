// What the features of the town bring along. Each has a line here.
#pragma once

void ListWindows();         // their classes, before the first one opens
void CreateFirstModules();  // those that hear the servers from the first window on
