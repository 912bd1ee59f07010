// Does the device have a network connection?
#pragma once

bool HasRunningNetwork();                                 // any but the one to itself (127.0.0.1)
inline bool (*IsNetworkReachable)() = HasRunningNetwork;  // what the game calls; tests and hosts replace it
