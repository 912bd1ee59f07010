// Whether this device has any network at all. Tests and hosts may answer for it.
#pragma once

bool HasRunningNetwork();
inline bool (*IsNetworkReachable)() = HasRunningNetwork;
