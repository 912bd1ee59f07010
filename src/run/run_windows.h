// The windows that open now and then during a run, and at its end.
#pragma once

class Windows;

void ListRunWindows(Windows& windows);
