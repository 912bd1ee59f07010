// The windows that open during a run for a moment, and at its end.
#pragma once

class Windows;

void RegisterRunWindows(Windows& windows);
