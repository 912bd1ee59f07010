// A scene beside the one that there is: nothing goes for it, and the current one stays that. It goes with the next load
// of a scene. Main thread.
#pragma once

#include <string>

void AddScene(const std::string& name);
