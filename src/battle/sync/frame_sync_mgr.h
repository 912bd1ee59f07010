// The frame clock. For each 66 ms that pass, it captures one input of the player. Then it steps the world by one logic
// frame, if the inputs of that frame are there. A team battle that lags behind takes two steps.
#pragma once

#include <atomic>
#include <functional>
#include <optional>

#include "battle/sync/frame_inputs.h"
#include "battle/world/event_mgr.h"
#include "battle/world/frame_time.h"
#include "shell/events/player_input.h"

class FrameSyncMgr : public IMgr {
 public:
  static inline std::optional<uint64_t> battleSeed;  // for battles alone; empty: a random one for each
  // Plays in place of a person, for tests and headless runs. Called on the logic thread before each frame, to set the
  // own hero's input.
  static inline std::function<void(PlayerInput& input)> pilot;

  void CallAwake() override;
  void CallStart() override;  // makes the world
  void CallUpdate() override;
  void CallDestroy() override;
  // The main core reports each rendered frame, and when rendering ends with the scene. A battle alone stands still
  // while nothing is rendered, as during a phone call.
  static void OnRenderedFrame();
  static void OnRenderingEnded();
  // The battle has begun, and its next frame is due in 66 ms. Further calls do nothing. timeStart: when the battle
  // began, in units of 100 ns since 1601, UTC; 0: now
  void StartGame(int64_t timeStart = 0);
  FrameDataMgr& DataMgr() { return dataMgr; }
  int ClientFrameID() const { return mClientFrameID; }
  int64_t MsUntilNextFrame() const { return lastFrameTimeMs + LogicFrameDelta - NowMs(); }  // below 0: overdue
  static inline std::atomic<float> LogicFPSReal = 0;  // measured logic frames in a second, for the FPS display

  // --- nothing here calls or reads these
  uint8_t SelfLocalID = 0;           // the own player's number on a development server; 0 in a battle alone
  std::vector<uint8_t> AllPlayerID;  // the numbers of all players there
  void UpdatePreSendInput();         // advances a clock for inputs that are captured once per rendered frame

 private:
  static int64_t NowMs();  // without the time of pauses
  void InitWorld();
  void SkipRenderGap();
  void UpdateInput();
  void FrameTick();
  void ReportOffline();  // reports once that the player has lost his team's battle for good
  void CheckForFreeze(int64_t now);
  void MeasureFrameRate(int tick);
  void OnServerHello(const std::string& eventStr, int nType, const EventArgs& args);
  void OnGameCreate(const std::string& eventStr, int nType, const EventArgs& args);
  void OnServerFrame(const std::string& eventStr, int nType, const EventArgs& args);
  void OnServerRepairFrame(const std::string& eventStr, int nType, const EventArgs& args);

  static constexpr int framesKept = 2000;
  FrameDataMgr dataMgr{framesKept};
  int64_t lastFrameTimeMs = 0;  // when the last logic frame was due
  int64_t lastStepMs = 0;       // when the world was last stepped; CheckForFreeze() starts it anew
  FP lastIputFrameTimeMs;       // of UpdatePreSendInput()
  int mClientFrameID = 0;       // the next frame whose input is captured
  int64_t mLastRecordMS = 0;    // of MeasureFrameRate(); 0: not measured yet
  int mLastRecordFrame = 0;
  bool mStarted = false;
  bool isOfflineReported = false;  // ReportOffline() has reported it
  bool isFrozen = false;           // CheckForFreeze() has reported that no frames come
  int handledGapCount = 0;         // the value of renderGapCount that this clock has taken into account
};
