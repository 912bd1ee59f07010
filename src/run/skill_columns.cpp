#include "run/skill_columns.h"

#include <algorithm>

static constexpr double speed = 2850, pitch = 190, around = 530;  // units a second, from cell to cell, to come again

static int Turns(int column) { return 10 + 5 * column; }
static int RowOf(int column, int cell) { return (Turns(column) + cell) % SkillColumns::cells; }  // where it rests

int SkillColumns::Middle(int column) {
  int cell = 0;
  while (RowOf(column, cell) != 1) ++cell;
  return cell;
}

double SkillColumns::StopsAfter(int column) {
  constexpr double turn = 220;
  return Turns(column) * turn / speed;
}

// The one in the middle falls too far, and comes back.
float SkillColumns::Height(int column, int cell, double seconds) {
  const double turns = std::min(seconds, StopsAfter(column)), rests = seconds - turns;
  double height = pitch * (1 - cell) - speed * turns;
  while (height <= -pitch) height += around;
  if (rests <= 0) return float(height);
  if (cell != Middle(column)) return float(pitch * (1 - RowOf(column, cell)));
  constexpr double lowest = -30;
  const double falls = std::max(height - lowest, 0.0) / speed;
  if (rests < falls) return float(height - speed * rests);
  return float(std::min(std::min(height, lowest) + speed * 0.3 * (rests - falls), 0.0));
}
