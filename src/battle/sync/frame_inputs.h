// The inputs of all players, frame by frame. A battle alone stores its own; in a team the battle server sends them.
#pragma once

#include <deque>
#include <vector>

#include "battle/forward.h"
#include "proto/forward.h"
#include "proto/frame_sync.h"

class FrameDataMgr {
 public:
  explicit FrameDataMgr(int buffSize) : mServerFrames(std::size_t(buffSize)) {}

  int MaxServerTick = 0;     // the highest frame received
  void SendInput(int tick);  // captures the local input
  // Frames that were played already, and numbers that no server can have reached, are refused.
  void PushServerFrame(const TNotifySync* sFrames, int nextToPlay = 0);
  void PushRepairFrame(const TMsgResFrame* rsp, int nextToPlay = 0);
  // Who leaves takes part in all frames that came before the notice, on every device.
  void PushLeaving(Ref<TNotifyPVPKickOff> notice) { leaving.emplace_back(MaxServerTick + 1, std::move(notice)); }
  std::vector<Ref<TNotifyPVPKickOff>> TakeLeaving(int nextToPlay);
  // The own hero plays this input. True while a step of his that was sent is still on its way: he is drawn ahead of it.
  bool AwaitsStep(const TFrameOnePlayerInput& played);
  Ref<TOneGroupFrameData> GetServerFrameByTick(int tick) const;
  bool IsLost(int tick) const;  // it was there, and newer ones took its place

  // --- nothing here calls these
  static void SendRepairFrame(int frameBegin, int frameEnd);

 private:
  Ref<TOneGroupFrameData>& Slot(int frame) { return mServerFrames[std::size_t(frame) % mServerFrames.size()]; }
  void Store(const Ref<TOneGroupFrameData>& group) { Slot(group->FrameID) = group; }
  void FillMissedInputs(TOneGroupFrameData& group);
  bool IsMissingForLong(const TFrameOnePlayerInput& input, int frame) const;
  void SendLostAgain(const TOneGroupFrameData& group);

  std::vector<Ref<TOneGroupFrameData>> mServerFrames;
  static constexpr int none = -1, longestWay = 45;  // frames, 3 s: then a step is lost
  int lastStep = none;  // the frame of the newest input that moves the own hero, until one not older has come back
  std::deque<Ref<TFrameOnePlayerInput>> unconfirmed;  // what the own hero has done that no frame has brought back yet
  std::vector<std::pair<int, Ref<TNotifyPVPKickOff>>> leaving;  // and the first frame without him
};
