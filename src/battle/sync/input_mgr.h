// The local player's input: samples of the main thread become one input of a logic frame, and a frame's records become
// the inputs of its players.
#pragma once

#include "battle/world/life_cycle.h"
#include "proto/frame_sync.h"
#include "shell/events/player_input.h"

struct InputCmd;

class InputMgr : public IMgr {
 public:
  PlayerInput FrameInput;                      // of the frame that is being gathered
  void UpdateInput(const PlayerInput& input);  // a tap between two frames is not lost
  void HoldOn();                               // the frame ends: without a sample he goes on as in the last one
  Ref<TPlayerInputAction> GetInput() const;
  static void SetInput(const TPlayerInputAction* action, PlayerInput& input);
  static void Execute(const InputCmd& cmd, PlayerInput& entity);  // a Failure when it is damaged

  // --- nothing here calls these
  static bool IsEmptyImput(const TPlayerInputData* playerInput);  // no button, no stick, no operation

 private:
  PlayerInput held;  // by his fingers, in the last sample
  bool isSampled = false;
};
