// The inputs of all players, frame by frame. A battle alone stores its own; in a team the battle server sends them.
#pragma once

#include <vector>

#include "battle/forward.h"
#include "proto/frame_sync.h"

class FrameDataMgr {
 public:
  explicit FrameDataMgr(int buffSize) : mServerFrames(std::size_t(buffSize)) {}

  int MaxServerTick = 0;     // the highest frame received
  void SendInput(int tick);  // captures the local input
  void PushServerFrame(const TNotifySync* sFrames);
  void PushRepairFrame(const TMsgResFrame* rsp);
  Ref<TOneGroupFrameData> GetServerFrameByTick(int tick) const;
  bool IsLost(int tick) const;  // it was there, and newer ones took its place
  static void SendRepairFrame(int frameBegin, int frameEnd);

 private:
  Ref<TOneGroupFrameData>& Slot(int frame) { return mServerFrames[std::size_t(frame) % mServerFrames.size()]; }
  void Store(const Ref<TOneGroupFrameData>& group) { Slot(group->FrameID) = group; }
  void FillMissedInputs(TOneGroupFrameData& group);

  std::vector<Ref<TOneGroupFrameData>> mServerFrames;
};
