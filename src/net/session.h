// Who is logged in, and how far the login is. Its module in the lobby writes it.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>

// Of whoever is logged in; 0 and empty before. They stand in each message to the servers, and the network thread reads
// the number.
struct Session {
  static inline std::atomic<int64_t> Uin = 0;
  static inline std::string OpenId;
  static inline int ZoneId = 0;
};

// How far the login is. The hellos go by it, too.
struct Login_Control {
  static inline bool IsLogined = false;         // from the first entry into the game until the log-out
  static inline bool IsReconnLogining = false;  // the server wants a new login, and the connection is not there yet
  static inline bool IsReEnterGame = false;     // the entry that is under way is not the first one
  static constexpr int Idle = 10;
  static inline int reConnectCount = Idle;  // looks for the connection that are left
};
