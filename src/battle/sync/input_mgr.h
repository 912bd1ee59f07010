// Merges the samples of the local player's controls into one input for each logic frame, and converts inputs to the
// records that travel, and back. The main core sends a sample with each rendered frame.
#pragma once

#include "battle/world/life_cycle.h"
#include "proto/frame_sync.h"
#include "shell/events/player_input.h"

struct InputCmd;

class InputMgr : public IMgr {
 public:
  PlayerInput FrameInput;                       // the merged input of the next logic frame
  void UpdateInput(const PlayerInput& sample);  // adds a sample; a short tap stays in the merged input
  void RepeatHeldInput();  // before the logic frame: if no sample came, the player still holds the same controls
  Ref<TPlayerInputAction> GetInput() const;
  static void SetInput(const TPlayerInputAction* action, PlayerInput& input);

  // --- nothing here calls these
  static void Execute(const InputCmd& cmd, PlayerInput& result);  // reads the command; a Failure if it is damaged
  // True if the input does nothing. Long presses and operations on entities aren't looked at.
  static bool IsEmptyImput(const TPlayerInputData* playerInput);

 private:
  PlayerInput heldInput;      // what goes on without a new sample: stick and long press, but no taps
  bool hasNewSample = false;  // since the last logic frame
};
