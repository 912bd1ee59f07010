// The windows that stay on the screen during a run.
#pragma once

class Windows;

void RegisterHudWindows(Windows& windows);
