// The whole client without a screen, and a scripted player for its battles. Its clock only moves with the rendered
// frames, so the result doesn't depend on the speed of the machine. The Pilot uses the stick and the buttons.
// WindowAnswerer answers the windows that a battle opens.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <string>

#include "app/pilot.h"
#include "app/run.h"
#include "platform/clock.h"
#include "platform/date_time.h"
#include "platform/object.h"

class WindowAnswerer;

class HeadlessClient {
 public:
  using Reporter = std::function<void(const std::string& line)>;
  // waitUntilIdle: called before each rendered frame. It returns when all messages between the client and its servers
  // have arrived, so that each run receives them in the same frame. Empty: no servers.
  HeadlessClient(const RunOptions& options, Reporter reportLine, std::function<void()> waitUntilIdle = {});
  ~HeadlessClient();
  HeadlessClient(const HeadlessClient&) = delete;

  void RunFrame();     // one logic frame, with its rendered frames
  void RenderFrame();  // one more rendered frame, without time passing
  void Restart();      // the player closes the game and starts it again

  // Plays until the run is over, or `until` returns true. Returns whether the run is over: Result() tells how.
  bool PlayBattle(const std::function<bool()>& until = [] { return false; });
  void Collect();  // after a run: the player takes his rewards, and returns to the town
  const Pilot& GetPilot() const { return pilot; }
  RunResult Result() const;  // the sums of all runs so far, and the record of the last one

 private:
  void Start();
  void TryToReconnect();
  const RunOptions options;
  const Reporter reportLine;
  const std::function<void()> waitUntilIdle;
  // Starts at the present date, which the log shows, and at a whole second. The client sends its hellos by the seconds
  // of the day, and replies that arrive together with a hello's are handled a rendered frame later. So each run has to
  // start at the same part of a second.
  ManualClock clock{Clock::Get().UtcTicks() / DateTime::ticksPerSecond * DateTime::ticksPerSecond};
  std::chrono::steady_clock::time_point nextRenderTime = std::chrono::steady_clock::now();  // in real time
  int framesUntilRetry = 0;  // logic frames for which TryToReconnect() does nothing
  Pilot pilot;
  Ref<WindowAnswerer> windowAnswerer;  // null: no run
  std::atomic<bool> isOver = false;  // the run has its result. Its frames go on behind the last window, and don't count
  RunResult earlierRuns;             // the sums of the earlier runs
  RunRecord record;                  // of this run
};
