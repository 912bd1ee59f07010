// Runs a function on the thread of another core, once, in one of that core's next two loops. This also works while the
// battle is paused. By then, a window, the world or the hero may have ended. So capture only values, or a Weak that the
// function tests.
//   DoOnLogicCore([item] { … });  // may not change a battle: that needs DoInSoloWorld (battle/world)
//   DoOnMainCore([item] { … });
#pragma once

#include <functional>

void DoOnLogicCore(std::function<void()> action);
void DoOnMainCore(std::function<void()> action);
