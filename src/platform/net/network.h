// Tells whether the device has a network connection.
#pragma once

bool HasRunningNetwork();                                 // ignores the connection of the device to itself (127.0.0.1)
inline bool (*IsNetworkReachable)() = HasRunningNetwork;  // the game calls this; tests and hosts may replace it
