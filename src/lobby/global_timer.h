// Calls a function at a given server time, for features outside the battle. The timer takes the server's time once,
// when it is created, and then counts the seconds itself. It calls at most one function in each second. Main thread.
//   GlobalTimerSystem::Instance().AddTimerEventInTime(TumeimeiReturnTimerEventArgs::EventID, 60, [] { … });
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "core/framework/pools.h"
#include "platform/engine/node.h"

// The ids of the callers. A new event replaces those with the same id, unless it is repeatable: then both stay. Either
// is called once.
struct TumeimeiReturnTimerEventArgs {
  static constexpr int EventID = 1;
};
// --- nothing here uses these
struct CageDisappearTimerEventArgs {
  static constexpr int EventID = 2;
};
struct CloseLoadingTimerEventArgs {
  static constexpr int EventID = 3;
};

class GlobalTimer : public Component {
 public:
  using Handler = std::function<void()>;
  int64_t GlobalTimeStamp() const { return m_globalTimeStamp; }  // the timer's own clock, in Unix seconds
  static int64_t GetGlobalTimeStamp();                           // the server's time now, in Unix seconds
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

  std::vector<GlobalTimerEvent> GlobalTimerEvents;  // by time. Equal times: in the order in which they were added
  int64_t m_globalTimeStamp = 0;
};

class GlobalTimerSystem : public Singleton<GlobalTimerSystem> {  // is destroyed with the client
 public:
  static GlobalTimerSystem& Instance() { return *GetInstance(); }
  // False, and an error in the log: the time has passed, or the timer was destroyed.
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
