// The client without a screen: its clock moves one logic frame at a time, so that nothing depends on the machine's
// haste, and a scripted player fights its battles. The stick and the buttons are his pilot's; what else a battle asks
// he answers in its windows.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <string>

#include "app/pilot.h"
#include "app/run.h"
#include "platform/clock.h"
#include "platform/object.h"

class BattleWindows;

class Client {
 public:
  using Tell = std::function<void(const std::string& line)>;
  // Before each picture it waits until all that was sent has arrived: settle does so for what is beside it.
  Client(const RunOptions& options, Tell tell, std::function<void()> settle = {});
  ~Client();
  Client(const Client&) = delete;

  void Frame();
  void Picture();  // another one, while the time stands still
  void Restart();  // as who closes the game and comes back

  // Until the run is over, or that is so. True when it is over: Result tells how.
  bool Fight(const std::function<bool()>& until = [] { return false; });
  void Collect();  // what the run has brought, and back into the town
  const Pilot& Played() const { return pilot; }
  RunResult Result() const;  // of all runs so far, with the record of the last one

 private:
  void Start();
  void TryToReconnect();
  int untilRetry = 0;  // frames
  const RunOptions options;
  const Tell tell;
  const std::function<void()> settle;
  // Today's date, for the log, and a whole second: hellos go out by the seconds of the day, and whatever the server
  // says beside them comes a picture later.
  ManualClock clock{Clock::Get().UtcTicks() / 10'000'000 * 10'000'000};
  std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
  Pilot pilot;
  Ref<BattleWindows> windows;        // while he fights
  std::atomic<bool> isOver = false;  // his run, and it still goes on behind the last window
  RunResult before;                  // of the runs that he has come back from
  RunRecord record;                  // of this one
};
