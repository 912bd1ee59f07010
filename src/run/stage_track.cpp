/*
 * Turns the seconds since the window opened into a place on the track: At() splits them into
 * stages passed and a share of the next step, and FlagPosition() interpolates between those
 * stages.
 */
#include "run/stage_track.h"

#include <algorithm>
#include <cmath>

int StageTrack::HeightOf(int stage) {
  static constexpr int heights[count] = {1, 0, -1, -1, 0, 1, 0, -1, 0, 1, 1, 1, 0, 0, -1};
  return heights[std::clamp(stage, 1, count) - 1];
}

StageTrack StageTrack::At(double seconds, int reachedStage) {
  constexpr double pauseSeconds = 0.04, glideSeconds = 0.4, stepSeconds = pauseSeconds + glideSeconds;
  reachedStage = std::clamp(reachedStage, 0, count);
  const double steps = std::max(seconds, 0.0) / stepSeconds;
  if (steps >= reachedStage) return {.passedStages = reachedStage, .flagProgress = 0};
  const int passedStages = int(steps);
  // At 1.0 s, steps is 2.27: two stages are passed, and 0.12 s of the third step less the pause
  // leaves 0.08 s, a share of 0.2.
  const double share = std::max((steps - passedStages) * stepSeconds - pauseSeconds, 0.0) / glideSeconds;
  return {.passedStages = passedStages, .flagProgress = float(std::pow(share, 5))};  // starts slowly, and arrives fast
}

Vector2 StageTrack::FlagPosition(Vector2 step) const {
  const auto positionOf = [](int stage) { return Vector2{float(stage - 1), float(HeightOf(stage))}; };
  // Before the first arrival both are stage 1, so the flag waits there.
  const int lastStage = std::max(passedStages, 1), nextStage = flagProgress > 0 ? passedStages + 1 : lastStage;
  const Vector2 start = positionOf(lastStage), way = positionOf(nextStage) - start;
  return (start + way * flagProgress) * step;
}
