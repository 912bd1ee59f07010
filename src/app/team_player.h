// A scripted player of a team (team.h), with a client in a process of its own. He is a new player who learns to fight,
// makes friends with the others in the town, and plays a run with them. All of this goes through the client's buttons.
#pragma once

#include "app/headless_client.h"
#include "app/tour.h"

// A message from a player's process to the team's. A text may follow it.
struct PlayerReport {
  enum Kind {
    Waiting,   // before each rendered frame. The process goes on when the TeamReply comes
    LogLine,   // the text is a line for people
    Finished,  // the player is done. The text is the result of the team's run
    Failed     // the text is the failure
  } kind = Waiting;
  int64_t timeNs = 0;                    // ns of the player's clock, plus his number
  int64_t uin = 0;                       // the account's number; 0: none yet
  int battleSeed = 0;                    // the seed of the team's battle, which is higher for each new one
  int frame = 0;                         // the last frame of that battle with a known state; 0: no team battle
  uint64_t stateHash = 0;                // the hash of that state
  int port = 0;                          // the local port of the connection to the lobby; 0: no connection
  int bytesSent = 0, bytesReceived = 0;  // bytes on that connection
  bool isIdle = true;                    // all received and queued bytes of that connection are handled
  bool isDone = false;                   // he only waits until the servers close for the day
  int maps = 0;                          // of the team's run, with Finished
};
// The reply to a report of the kind Waiting.
struct TeamReply {
  bool canContinue = false;  // false: bytes are on their way between him and the lobby. Handle them, and report again
  int players = 0;           // those who still play, and aren't done
  int leader = 0;            // the first of them: he invites the others into his room
  int64_t leaderUin = 0;     // his account's number
};

// A player's place in the team.
struct TeamSlot {
  int player = 0;   // from 1 on
  int socket = -1;  // to the team's process
  int lobbyPort = 0;
  std::string Name() const { return "player_" + std::to_string(player); }
  void Report(const PlayerReport& report, const std::string& text = "") const;
};

class TeamPlayer {
 public:
  TeamPlayer(const TeamSlot& slot, const RunOptions& options);
  virtual ~TeamPlayer();
  virtual void Play();
  RunResult teamResult{.result = "stopped"};  // the result of the run with the others

  // --- steps, in addition to those of the tour
  void ChooseHero();  // odd and even players choose different heroes, and each types his own name
  void Befriend();
  void StartTeamRun();  // with the others
  void WinTeamRun();    // until the team has won

 protected:
  void WaitUntil(const char* goal, const std::function<bool()>& isReached);
  void WaitForBattle();  // until the team's battle has loaded
  void ReportLine(const std::string& line) const;
  static bool HasMatch();
  const TeamSlot& slot;
  TeamReply teamReply;
  bool isDone = false;  // see PlayerReport::isDone
  HeadlessClient client;
  Tour tour;
  Hand hand;

 private:
  void SyncWithTeam();                             // before each rendered frame: waits for the other players
  int CountOnScreen(std::string_view text) const;  // how often the text is on the screen
  void OpenAddFriends();
  void Lead();    // the others into the battle
  void Follow();  // the leader
  void LeaveRoom();
  int befriendedLeader = 0;  // the player whose friend he has become, or his own number; 0: none yet
};
