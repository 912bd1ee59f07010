// Several scripted players on this machine, who play a run together. Each has a client in a process of its own. The
// lobby server and the battle servers are in this process. The processes share one clock, which only moves on when all
// clients have rendered their frame. So a run has the same result, however busy the machine is.
#pragma once

#include <sys/types.h>

#include <chrono>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "app/lobby/lobby_server.h"
#include "app/run.h"
#include "app/team_player.h"
#include "platform/clock.h"

struct TeamResult {
  std::string result = "stopped";  // or "won"
  int players = 0;                 // those who played to the end
  int maps = 0;
  int frames = 0;                   // the last frame of the battle that all of these players have played
  uint64_t hash = 0;                // of the battle's state in that frame
  std::vector<std::string> errors;  // players who were lost, and complaints of the lobby server
  std::string ToString() const;
};

class Team {
 public:
  static constexpr int maxPlayers = 4;  // players in a room
  Team(const RunOptions& options, int players, std::function<void(const std::string& line)> reportLine);
  ~Team();  // ends all processes that still run
  TeamResult Play();

  // --- for tests
  LobbyServer server;
  std::function<void(int player)> prepare;  // called in each player's process, before he begins
  // Makes each player, in his own process. A test may return a class with other steps.
  std::function<std::unique_ptr<TeamPlayer>(const TeamSlot& slot, const RunOptions& options)> makePlayer =
      std::make_unique<TeamPlayer, const TeamSlot&, const RunOptions&>;
  std::chrono::seconds frameTimeout{60};  // real time for a rendered frame. A process that takes longer is ended
  pid_t ProcessOf(int player) const { return members[std::size_t(player - 1)].process; }       // player: from 1 on
  int64_t UinOf(int player) const { return members[std::size_t(player - 1)].lastReport.uin; }  // the account's number

 private:
  struct Member {
    int player = 0;
    std::string name;
    pid_t process = 0;
    int socket = -1;          // -1: the process has ended
    bool isWaiting = false;   // for the TeamReply that lets him render the next frame
    PlayerReport lastReport;  // of the kind Waiting
  };
  void Start(int player);
  [[noreturn]] void RunPlayer(const TeamSlot& slot) const;
  std::vector<Member*> HandleAllReports();      // returns the members who still play
  void HandleReports(Member& member);           // handles his reports until he waits, or has ended
  void Compare(const Member& member);           // throws a Failure if his battle differs from the others'
  void End(Member& member, const char* fault);  // fault: null if he has ended as planned
  bool IsIdle(const Member& member) const;      // nothing is on its way between him and the lobby server
  // active: the members who still play. nowNs: the time of the one who is furthest behind.
  void EndDayIfDone(const std::vector<Member*>& active, int64_t nowNs);    // ends the day when all are done
  void ReplyToWaiting(const std::vector<Member*>& active, int64_t nowNs);  // lets them render their next frames

  const RunOptions options;
  const int players;
  const std::function<void(const std::string&)> reportLine;
  ManualClock clock;
  int64_t nextClosingNs = 0;  // when EndDayIfDone() may act again: ns of `clock`
  std::chrono::steady_clock::time_point lastAdvance = std::chrono::steady_clock::now();  // when `clock` last moved
  std::deque<Member> members;
  struct Frame {
    uint64_t stateHash;             // the hash of the battle's state
    std::set<std::string> players;  // those who have reported it
  };
  std::map<std::pair<int, int>, Frame> frames;  // by the battle's seed and the frame's number
  std::set<std::string> finishedPlayers;        // names of the players who played to the end
  TeamResult team;
};
