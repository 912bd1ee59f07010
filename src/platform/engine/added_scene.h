#pragma once

#include <string>

// Adds the nodes of a scene to the current scene, at once. Scenes::Current() doesn't change. The next Scenes::Load()
// destroys the nodes of both scenes. Main thread.
void LoadSceneAdditively(const std::string& name);
