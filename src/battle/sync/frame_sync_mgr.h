// The frame clock: each 66 ms that pass become one captured input and, when its frame is there, one step of the world.
// In a team battle that lags behind, two.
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
  static inline std::optional<uint64_t> battleSeed;  // for battles that are to run alike; else each has its own
  // Plays in a person's place: asked for the own hero's input before each frame, on the thread of the battle.
  static inline std::function<void(PlayerInput& input)> pilot;

  void CallAwake() override;
  void CallStart() override;  // makes the world
  void CallUpdate() override;
  void CallDestroy() override;
  // The main core tells of each picture, and when there will be none any more. A battle alone stands still while none
  // are drawn, as during a phone call: nobody holds the stick.
  static void OnPicture();
  static void EndPictures();
  void StartGame(int64_t timeStart = 0);  // once. 0: now; else a moment in 100 ns since 1601, UTC
  FrameDataMgr& DataMgr() { return dataMgr; }
  int ClientFrameID() const { return mClientFrameID; }
  int64_t UntilNextFrame() const { return lastFrameTimeMs + LogicFrameDelta - Now(); }  // ms; less than 0: overdue
  static inline std::atomic<float> LogicFPSReal = 0;  // steps of the world in a second, for who wants to look

  // As the server counts the players.
  uint8_t SelfLocalID = 0;
  std::vector<uint8_t> AllPlayerID;

  // --- nothing here calls these
  void UpdatePreSendInput();  // one step of the clock for inputs at the pace of the views

 private:
  static int64_t Now();  // ms; pauses do not count
  void InitWorld();
  void UpdateInput();
  void FrameTick();
  void EndOffLine();  // the team's battle is over for him
  void WatchFrames(int64_t now);
  void MeasureRate(int tick);
  void OnServerHello(const std::string& eventStr, int nType, const EventArgs& args);
  void OnGameCreate(const std::string& eventStr, int nType, const EventArgs& args);
  void OnServerFrame(const std::string& eventStr, int nType, const EventArgs& args);
  void OnServerRepairFrame(const std::string& eventStr, int nType, const EventArgs& args);

  static constexpr int framesKept = 2000;
  FrameDataMgr dataMgr{framesKept};
  int64_t lastFrameTimeMs = 0;
  int64_t lastStepMs = 0;  // of the world
  FP lastIputFrameTimeMs;
  int mClientFrameID = 0;
  int64_t mLastRecordMS = 0;
  int mLastRecordFrame = 0;
  bool mStarted = false, offline = false, isFrozen = false;
  int seenGaps = 0;  // between pictures
};
