// A scripted player of a team (team.h), with a client in a process of its own. He is a new player who learns to fight,
// makes friends with the others in the town, and plays a run with them. All of this goes through the client's buttons.
#pragma once

#include "app/client.h"
#include "app/tour.h"

// A message from a player's process to the team's. A text may follow it.
struct PlayerReport {
  enum Kind {
    Waits,      // before each rendered frame. The process goes on when the TeamWord comes
    Tells,      // the text is a line for people
    HasPlayed,  // the player is done. The text is the result of the team's run
    Fails       // the text is the failure
  } kind = Waits;
  int64_t time = 0;            // ns of the player's clock
  int64_t uin = 0;             // the account's number; 0: none yet
  int battle = 0;              // the seed of the team's battle, which is higher for each new one
  int frame = 0;               // the last frame of that battle with a known state; 0: no team battle
  uint64_t state = 0;          // the hash of that state
  int port = 0;                // the local port of the connection to the lobby; 0: no connection
  int sent = 0, received = 0;  // bytes on that connection
  bool isQuiet = true;         // all received and queued bytes of that connection are handled
  bool isDone = false;         // he only waits until the servers close for the day
  int maps = 0;                // of the team's run, with HasPlayed
};
// The reply to Waits.
struct TeamWord {
  bool goesOn = false;  // false: bytes are on their way between him and the lobby. Handle them, and report again
  int players = 0;      // those who still play, and aren't done
  int first = 0;        // the first of them: he invites the others into his room
  int64_t uin = 0;      // his account's number
};

// A player's place in the team.
struct Seat {
  int player = 0;   // from 1 on
  int socket = -1;  // to the team's process
  int lobbyPort = 0;
  std::string Name() const { return "player_" + std::to_string(player); }
  void Report(const PlayerReport& report, const std::string& text = "") const;
};

class Companion {
 public:
  Companion(const Seat& seat, const RunOptions& options);
  virtual ~Companion();
  virtual void Play();
  RunResult ofTeam{.result = "stopped"};  // the result of the run with the others

  // --- steps, in addition to those of the tour
  void ChooseHero();  // odd and even players choose different heroes, and each types his own name
  void Befriend();
  void SetOut();  // with the others
  void Fight();   // until the team has won

 protected:
  void WaitUntil(const char* what, const std::function<bool()>& isSo);
  void WaitForBattle();  // until the team's battle has loaded
  void Tell(const std::string& line) const;
  static bool HasMatch();
  const Seat& seat;
  TeamWord word;
  bool isDone = false;
  Client client;
  Tour tour;
  Hand hand;

 private:
  void Settle();                           // before each rendered frame: waits for the other players
  int Reads(std::string_view text) const;  // how often the text is on the screen
  void LookForFriends();
  void Lead();
  void Follow();
  void LeaveRoom();
  int leader = 0;  // the player whose friend he has become, or he himself; 0: none yet
};
