#include "run/skill_columns.h"

#include <algorithm>

static constexpr double speed = 2850;      // units a second, downwards
static constexpr double pitch = 190;       // units from cell to cell
static constexpr double jumpHeight = 530;  // units by which a cell jumps up when it has left the column below

static int TurnCount(int column) { return 10 + 5 * column; }  // how far a column turns: 220 units for each
// The row in which a cell stops. 0: the top one, 1: the middle.
static int RowOf(int column, int cell) { return (TurnCount(column) + cell) % SkillColumns::cells; }

int SkillColumns::MiddleCell(int column) {
  int cell = 0;
  while (RowOf(column, cell) != 1) ++cell;
  return cell;
}

double SkillColumns::StopSeconds(int column) {
  constexpr double unitsPerTurn = 220;
  return TurnCount(column) * unitsPerTurn / speed;
}

// When the column has stopped, its middle cell still falls 30 units below the middle, and comes back more slowly.
float SkillColumns::Height(int column, int cell, double seconds) {
  const double turningSeconds = std::min(seconds, StopSeconds(column)), secondsSinceStop = seconds - turningSeconds;
  double height = pitch * (1 - cell) - speed * turningSeconds;
  // The jump is shorter than three cells (570 units). So while the column turns, its cells aren't evenly spaced.
  while (height <= -pitch) height += jumpHeight;
  if (secondsSinceStop <= 0) return float(height);
  const bool jumpsToItsRow = cell != MiddleCell(column);  // only the middle cell moves on
  if (jumpsToItsRow) return float(pitch * (1 - RowOf(column, cell)));
  constexpr double lowest = -30, returnSpeed = speed * 0.3;
  const double fallingSeconds = std::max(height - lowest, 0.0) / speed;
  if (secondsSinceStop < fallingSeconds) return float(height - speed * secondsSinceStop);
  return float(std::min(std::min(height, lowest) + returnSpeed * (secondsSinceStop - fallingSeconds), 0.0));
}
