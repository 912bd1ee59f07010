// Whether this device has any network but the one within itself. Tests and hosts may answer for it.
#pragma once

bool HasRunningNetwork();
inline bool (*IsNetworkReachable)() = HasRunningNetwork;
