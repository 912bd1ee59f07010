// The stages of a run as they are seen at its end: a flag goes from one to the next, and colours each that it has
// reached.
#pragma once

#include "platform/engine/space.h"

struct StageTrack {
  static constexpr int count = 15;  // stages, from 1
  static int HeightOf(int stage);   // of its grid, in units of the track
  static constexpr int Chapter(int stage) { return (stage - 1) / 5 + 1; }
  static constexpr int Layer(int stage) { return (stage - 1) % 5 + 1; }

  int passed = 0;  // stages that the flag has reached
  float way = 0;   // the share of its way from the last of them to the next
  static StageTrack At(double seconds, int reached);
  Vector2 Flag(Vector2 step) const;  // from the first stage's place
};
