// Has whatever the rules go by changed by the logic core, in its next loop. Nothing in a team's battle: the others
// would not know. Let it capture values only, or references that it asks first: by then the world or the hero may have
// gone.
//   ChangeWorld([item] { … });
#pragma once

#include <functional>

void ChangeWorld(std::function<void()> action);
