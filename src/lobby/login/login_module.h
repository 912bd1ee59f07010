// Who is logged in.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>

struct Login_Module {
  static inline std::atomic<int64_t> Uin = 0;  // of the account, 0 before the login
  static inline std::string OpenId;
  static inline int ZoneId = 0;
  static inline int serverDelay = 0;  // seconds by which the server's clock is ahead
};

struct Login_Control {
  static inline bool IsLogined = false, IsReconnLogining = false;
};
