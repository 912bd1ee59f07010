// Lets the logic core change a battle, or the town, in its next loop. The action doesn't run in a team's battle: the
// other devices wouldn't make the same change.
//   DoInSoloWorld([item] { … });
// Capture only values, or references that the action tests first: the world or the hero may have ended by then.
#pragma once

#include <functional>

void DoInSoloWorld(std::function<void()> action);
