#include "platform/net/network.h"

#include <ifaddrs.h>
#include <net/if.h>

bool HasRunningNetwork() {
  ifaddrs* all = nullptr;
  if (getifaddrs(&all) != 0) return false;
  bool isAnyRunning = false;
  for (const ifaddrs* one = all; one; one = one->ifa_next) {
    isAnyRunning |= one->ifa_addr && (one->ifa_flags & IFF_RUNNING) && !(one->ifa_flags & IFF_LOOPBACK);
  }
  freeifaddrs(all);
  return isAnyRunning;
}
