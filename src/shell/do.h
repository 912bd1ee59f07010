// Has something done on another core: once, in its next loop, in a pause, too. Let it capture values only, or
// references that it asks first: by then a window, the world or the hero may have gone.
//   DoOnLogicCore([item] { … });  // asks or waits; what changes a battle goes by ChangeWorld (battle/world)
//   DoOnMainCore([item] { … });   // the way back
#pragma once

#include <functional>

void DoOnLogicCore(std::function<void()> action);
void DoOnMainCore(std::function<void()> action);
