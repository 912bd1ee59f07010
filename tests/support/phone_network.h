// A phone's network that changes during a test, such as from Wi-Fi to mobile data.
#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstring>
#include <thread>

// On Linux, a single thread can have a network of its own, which the threads that it starts share. There, the phone and
// all servers of the test are on the loopback interface, and the servers are at 127.0.0.1. The interface has only one
// address at a time, which is the phone's.
class PhoneNetwork {
 public:
  struct Address {
    const char *address, *mask;
  };
  // The mask decides which addresses exist. So a phone that changes to one further down can't send from its old
  // address.
  static constexpr Address wifi{"127.0.0.6", "255.255.255.248"};        // 127.0.0.0 to 7
  static constexpr Address mobileData{"127.0.0.2", "255.255.255.252"};  // 127.0.0.0 to 3
  static constexpr Address otherWifi{"127.0.0.1", "255.255.255.255"};

  // Runs a test in a thread with such a network. It begins with the Wi-Fi. False: this machine doesn't allow it.
  template <class Test>
  [[nodiscard]] static bool Run(const Test& test) {
    bool isAllowed = false;
    std::thread([&] {
      isAllowed = unshare(CLONE_NEWNET) == 0;
      if (isAllowed) test(PhoneNetwork());
    }).join();
    return isAllowed;
  }

  void ChangeTo(const Address& network) const {
    Set(SIOCSIFADDR, network.address);
    Set(SIOCSIFNETMASK, network.mask);
  }
  void Disconnect() const { Set(SIOCSIFADDR, "0.0.0.0"); }  // removes the address

  ~PhoneNetwork() { close(anySocket); }
  PhoneNetwork(const PhoneNetwork&) = delete;

 private:
  PhoneNetwork() {
    ifreq loopback{.ifr_ifrn = {"lo"}, .ifr_ifru = {.ifru_flags = IFF_UP | IFF_RUNNING}};
    EXPECT_EQ(ioctl(anySocket, SIOCSIFFLAGS, &loopback), 0);
    ChangeTo(wifi);
  }
  void Set(unsigned long what, const char* value) const {
    ifreq loopback{.ifr_ifrn = {"lo"}, .ifr_ifru = {}};
    const sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {inet_addr(value)}, .sin_zero = {}};
    std::memcpy(&loopback.ifr_addr, &address, sizeof address);
    EXPECT_EQ(ioctl(anySocket, what, &loopback), 0) << value;
  }
  const int anySocket = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);  // ioctl() needs one
};
