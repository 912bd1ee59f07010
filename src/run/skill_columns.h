// The motion of three columns with three cells each, which turn like those of a slot machine. They stop one after the
// other, from left to right, and each stops with one cell in the middle: the skill that it offers.
#pragma once

struct SkillColumns {
  static constexpr int count = 3, cells = 3;
  static int MiddleCell(int column);                          // the cell that stops in the middle
  static double StopSeconds(int column);                      // s
  static float Height(int column, int cell, double seconds);  // of the cell above the middle. seconds: since the start
};
