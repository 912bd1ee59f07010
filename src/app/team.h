// Friends who play on this machine, each with a client in a process of its own. They share a lobby server and its
// battle servers, which stand here. One time holds for all: it passes when everybody has drawn his picture, so that a
// run comes out alike however busy the machine is.
#pragma once

#include <sys/types.h>

#include <chrono>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "app/companion.h"
#include "app/lobby/lobby_server.h"
#include "app/run.h"
#include "platform/clock.h"

struct TeamResult {
  std::string result = "stopped";  // or "won", when somebody came so far
  int players = 0;                 // who did
  int maps = 0, frames = 0;
  uint64_t hash = 0;                // of the battle, as the last frame left it that all of them have played
  std::vector<std::string> faults;  // who was lost, and what the lobby server complains of
  std::string ToString() const;
};

class Team {
 public:
  static constexpr int most = 4;  // that a room holds
  Team(const RunOptions& options, int players, std::function<void(const std::string& line)> tell);
  ~Team();  // ends whoever still plays
  TeamResult Play();

  LobbyServer server;
  std::function<void(int player)> prepare;  // in his process, before he begins
  // There, too: who lives another way.
  std::function<std::unique_ptr<Companion>(const Seat& seat, const RunOptions& options)> makePlayer =
      std::make_unique<Companion, const Seat&, const RunOptions&>;
  std::chrono::seconds patience{60};  // of the machine's, with one picture: who takes longer hangs, and is ended
  pid_t ProcessOf(int player) const { return members[std::size_t(player - 1)].process; }
  int64_t UinOf(int player) const { return members[std::size_t(player - 1)].last.uin; }  // of his account

 private:
  struct Member {
    int player = 0;
    std::string name;
    pid_t process = 0;
    int socket = -1;     // -1: he has ended
    bool waits = false;  // for the next picture
    PlayerReport last;
  };
  void Start(int player);
  [[noreturn]] void PlayAs(const Seat& seat) const;
  std::vector<Member*> HearAll();  // who still play
  void Hear(Member& member);       // until he waits, or is gone
  void Compare(const Member& member);
  void End(Member& member, const char* fault);
  bool HasArrived(const Member& member) const;
  void CloseTown(const std::vector<Member*>& here, int64_t now);  // when all of them are done
  void GoOn(const std::vector<Member*>& here, int64_t now);       // lets them draw their next pictures

  const RunOptions options;
  const int players;
  const std::function<void(const std::string&)> tell;
  ManualClock clock;
  int64_t nextClosing = 0;  // ns of that clock
  std::chrono::steady_clock::time_point wentOn = std::chrono::steady_clock::now();
  std::deque<Member> members;
  struct Frame {
    uint64_t state;  // in which they found the battle
    std::set<std::string> players;
  };
  std::map<std::pair<int, int>, Frame> frames;  // by the battle, and their number there
  std::set<std::string> cameThrough;
  TeamResult team;
};
