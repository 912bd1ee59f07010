// The track in the window at the end of a run. A flag moves from stage to stage, up to the last one that the player has
// reached, and each stage gets its colors when the flag arrives.
#pragma once

#include "platform/engine/space.h"

struct StageTrack {
  static constexpr int count = 15;  // stages, from 1
  static int HeightOf(int stage);   // the track goes up and down: -1, 0 or 1
  static constexpr int Chapter(int stage) { return (stage - 1) / 5 + 1; }
  static constexpr int Layer(int stage) { return (stage - 1) % 5 + 1; }

  int passedStages = 0;                                    // stages that the flag has reached
  float flagProgress = 0;                                  // the share of the flag's way to the next stage
  static StageTrack At(double seconds, int reachedStage);  // seconds: since the window has opened
  Vector2 FlagPosition(Vector2 step) const;                // from the first stage's place. step: from stage to stage
};
