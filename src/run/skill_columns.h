// Three columns of three cells, which turn like those of a slot machine. Each comes to rest with one cell in the
// middle, the left one first.
#pragma once

struct SkillColumns {
  static constexpr int count = 3, cells = 3;
  static int Middle(int column);                              // the cell that comes to rest there
  static double StopsAfter(int column);                       // s
  static float Height(int column, int cell, double seconds);  // above the middle, since it began to turn
};
