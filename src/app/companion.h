// One of several friends on this machine (team.h), in a process of his own: a new player who learns to fight, finds the
// others in the town and goes into a run with them, by the client's own buttons.
#pragma once

#include "app/client.h"
#include "app/tour.h"

// What his process tells that of the team before each picture, and when something happens: then with a text behind it.
struct PlayerReport {
  enum Kind { Waits, Tells, HasPlayed, Fails } kind = Waits;
  int64_t time = 0;  // ns of his clock
  int64_t uin = 0;   // his account's number, once he has one
  int battle = 0;    // of the team: its chance, which grows from one to the next
  int frame = 0;     // of the team's battle, when he has looked last, and its state; 0 outside
  uint64_t state = 0;
  int port = 0;                // his end of the connection to the lobby; 0 without one
  int sent = 0, received = 0;  // bytes, there
  bool isQuiet = true;         // nothing waits there to be sent
  bool isDone = false;         // he only waits for closing time
  int maps = 0;                // of the run that he has played
};
// The answer. Friends tell each other the rest.
struct TeamWord {
  bool goesOn = false;  // else he looks again at what has arrived
  int players = 0;      // who are here, and not done
  int first = 0;        // of them: he asks the others into his room
  int64_t uin = 0;      // his account's number
};

struct Seat {
  int player = 0;  // 1 is the first
  int socket = -1;
  int lobbyPort = 0;
  std::string Name() const { return "player_" + std::to_string(player); }
  void Report(const PlayerReport& report, const std::string& text = "") const;
};

class Companion {
 public:
  Companion(const Seat& seat, const RunOptions& options);
  virtual ~Companion();
  virtual void Play();
  RunResult ofTeam{.result = "stopped"};  // what became of the run with the others

  // --- beside those of the tour
  void ChooseHero();  // each his own, and his own name
  void Befriend();
  void SetOut();  // together
  void Fight();   // until they have won

 protected:
  void WaitUntil(const char* what, const std::function<bool()>& isSo);
  void WaitForBattle();  // to which he is called
  void Tell(const std::string& line) const;
  static bool HasMatch();
  const Seat& seat;
  TeamWord word;
  bool isDone = false;
  Client client;
  Tour tour;
  Hand hand;

 private:
  void Settle();                           // before each picture: the others are as far as he is
  int Reads(std::string_view text) const;  // how often
  void LookForFriends();
  void Lead();
  void Follow();
  void LeaveRoom();
  int leader = 0;  // whom he has made friends with, or himself
};
