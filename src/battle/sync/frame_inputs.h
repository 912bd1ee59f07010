// The frame store: the inputs of all players for each logic frame. In a battle alone, the player's input goes straight
// into the store. In a team it goes to the battle server, which sends back the inputs of all players.
//
// An input has the state of the controls and up to five operations. An operation is something that the player's device
// has decided for all devices, such as an item that his hero has picked up. If an input doesn't reach the server in
// time, the frame has an empty one in its place, with IsMiss.
#pragma once

#include <deque>
#include <string>
#include <vector>

#include "battle/forward.h"
#include "proto/forward.h"
#include "proto/frame_sync.h"

class FrameDataMgr {
 public:
  explicit FrameDataMgr(int buffSize) : mServerFrames(std::size_t(buffSize)) {}

  int MaxServerTick = 0;     // the highest frame number so far
  void SendInput(int tick);  // captures the own player's input, and stores or sends it
  // Store the newest frame, and frames that were missing. Frames before nextToPlay were played already and are refused,
  // and so are numbers too high to be true: they would stop the battle.
  void PushServerFrame(const TNotifySync* message, int nextToPlay = 0);
  void PushRepairFrame(const TMsgResFrame* reply, int nextToPlay = 0);
  // Keeps the notice that a player has left until the frames that came before it are played. So he leaves in the same
  // frame on every device.
  void QueueKickOff(Ref<TNotifyPVPKickOff> notice) {
    queuedKickOffs.push_back({.firstFrameWithoutPlayer = MaxServerTick + 1, .notice = std::move(notice)});
  }
  std::vector<Ref<TNotifyPVPKickOff>> TakeDueKickOffs(int nextToPlay);  // the notices that are due before this frame
  // Called with each input that the own hero plays in a team. True while a later input that moves him is on its way to
  // the server and back: until then his view walks ahead of the battle.
  bool HasPendingMove(const TFrameOnePlayerInput& played);
  Ref<TOneGroupFrameData> GetServerFrameByTick(int tick) const;  // null: not received, or lost
  bool IsLost(int tick) const;                                   // a newer frame has taken its slot

  // --- nothing here calls these
  static void SendRepairFrame(int frameBegin, int frameEnd);

 private:
  // The store is a ring: a frame takes the slot of the one that is a whole ring older.
  std::size_t SlotOf(int tick) const { return std::size_t(tick) % mServerFrames.size(); }
  void Store(const Ref<TOneGroupFrameData>& frame) { mServerFrames[SlotOf(frame->FrameID)] = frame; }
  void SendToServer(const Ref<TFrameOnePlayerInput>& input);
  void FillMissedInputs(TOneGroupFrameData& frame);
  bool IsMissingForLong(int64_t player, int tick) const;
  void RestoreNumber(TFrameOnePlayerInput& returned, int frame);
  void RequeueLostInputs(int confirmed);

  std::vector<Ref<TOneGroupFrameData>> mServerFrames;  // by SlotOf()
  static constexpr int none = -1;
  static constexpr int maxRoundTripFrames = 45;  // 3 s: an input that isn't back by then is lost
  // The frame of the newest input sent that moves the own hero. none: this input is back, or lost.
  int lastMoveFrame = none;
  // The inputs sent with operations (skills, items, buffs …) that the server's frames haven't brought back yet.
  std::deque<Ref<TFrameOnePlayerInput>> unconfirmedInputs;

  // --- for servers that write the number of their frame into the inputs: see RestoreNumber()
  bool serverKeepsNumbers = false;  // true once an input has come back with another number than its frame's
  struct SentInput {
    int number;
    std::string content;
  };
  std::deque<SentInput> sentInputs;  // that haven't come back yet. Empty if the server keeps their numbers
  int lastReturnedNumber = none;     // of the last input that was found in sentInputs

  struct QueuedKickOff {
    int firstFrameWithoutPlayer;
    Ref<TNotifyPVPKickOff> notice;
  };
  std::vector<QueuedKickOff> queuedKickOffs;
};
