// The windows that stay on the screen during a run.
#pragma once

class Windows;

void ListHudWindows(Windows& windows);
