// Has something done on another core: once, in its next loop, in a pause, too. Let it capture values only, or
// references that it asks first: by then a window, the world or the hero may have gone.
//   ChangeWorld([item] { … });    // whatever the rules go by. Nothing in a team's battle: the others would not know
//   DoOnLogicCore([item] { … });  // asks or waits, and changes nothing of a battle
//   DoOnMainCore([item] { … });   // the way back
#pragma once

#include <functional>

void ChangeWorld(std::function<void()> action);
void DoOnLogicCore(std::function<void()> action);
void DoOnMainCore(std::function<void()> action);
