// Registers the classes of all windows, models and views, so that they can be created by their paths. Called once,
// before the first window opens.
#pragma once

void RegisterWindows();
