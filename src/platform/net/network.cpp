#include "platform/net/network.h"

#include <ifaddrs.h>
#include <net/if.h>

bool HasRunningNetwork() {
  ifaddrs* interfaces = nullptr;  // a linked list
  if (getifaddrs(&interfaces) != 0) return false;
  bool isAnyRunning = false;
  for (const ifaddrs* next = interfaces; next; next = next->ifa_next) {
    isAnyRunning |= next->ifa_addr && (next->ifa_flags & IFF_RUNNING) && !(next->ifa_flags & IFF_LOOPBACK);
  }
  freeifaddrs(interfaces);
  return isAnyRunning;
}
