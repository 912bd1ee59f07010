#pragma once

#include <string>

// Adds the nodes of a scene to the current one, at once. The next Scenes::Load() destroys both. Scenes::Current()
// doesn't change. Main thread.
void LoadSceneAdditively(const std::string& name);
