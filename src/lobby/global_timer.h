// Calls back once at a time of the server, outside the battle's logic. The clock is taken from the server's at the
// start and then counts seconds; one event is handled in each. Main thread.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "core/framework/pools.h"
#include "platform/engine/node.h"

// Who asks again under the same id, and not for a repetition, replaces what he asked for before.
struct TumeimeiReturnTimerEventArgs {
  static constexpr int EventID = 1;
};
struct CageDisappearTimerEventArgs {
  static constexpr int EventID = 2;
};
struct CloseLoadingTimerEventArgs {
  static constexpr int EventID = 3;
};

class GlobalTimer : public Component {
 public:
  using Handler = std::function<void()>;
  int64_t GlobalTimeStamp() const { return m_globalTimeStamp; }  // Unix seconds
  static int64_t GetGlobalTimeStamp();                           // the server's time now
  bool AddGlobalTimerEvent(int eventID, int64_t timeStamp, Handler handler, bool repeatable = false);

 private:
  struct GlobalTimerEvent {
    int eventID;
    int64_t timeStamp;
    Handler eventHandler;
  };
  void Awake() override { m_globalTimeStamp = GetGlobalTimeStamp(); }
  void Start() override { Run(StartGlobalTimer()); }
  Routine StartGlobalTimer();

  std::vector<GlobalTimerEvent> GlobalTimerEvents;  // by time, equal times as they came
  int64_t m_globalTimeStamp = 0;
};

class GlobalTimerSystem : public Singleton<GlobalTimerSystem> {  // ends with its client
 public:
  static GlobalTimerSystem& Instance() { return *GetInstance(); }
  bool AddTimerEvent(int eventID, int64_t timeStamp, GlobalTimer::Handler handler, bool repeatable = false);
  bool AddTimerEventInTime(int eventID, int64_t seconds, GlobalTimer::Handler handler, bool repeatable = false);
  GlobalTimer* Timer() const { return globalTimer.Get(); }
  void CreateTimer();

  // --- nothing here calls these
  void DestroyTimer();

 private:
  friend class Singleton<GlobalTimerSystem>;
  void Init() override { CreateTimer(); }
  Weak<GlobalTimer> globalTimer;
};
