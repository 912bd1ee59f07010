// The player's account, and the state of the login. The code in lobby/login writes both.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>

// Each message to the lobby server names the account and the zone.
struct Session {
  static inline std::atomic<int64_t> Uin = 0;  // the player's id; 0: not logged in. The network thread reads it, too
  static inline std::string OpenId;            // a second id, from the reply to the login
  static inline int ZoneId = 0;                // the part of the server in which he plays; 0: not known yet
};

struct Login_Control {
  static inline bool IsLogined = false;  // from the first entry into the game until the log-out
  // True: the server has asked for a new login, and the client waits for the connection. No hellos are sent meanwhile.
  static inline bool IsReconnLogining = false;
  static inline bool IsReEnterGame = false;  // the pending E_MSG_ID_ENTER_GAME is a return after a lost connection
  // While IsReconnLogining is true, the client checks up to 10 times whether the connection is there.
  static constexpr int Idle = 10;           // the value of reConnectCount while no such check is planned
  static inline int reConnectCount = Idle;  // the number of checks that are left
};
