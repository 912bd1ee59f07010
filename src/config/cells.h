// Cells of the game's data that are read in the middle of a fight: one that holds anything but numbers is reported and
// counts as empty, and the fight goes on.
#pragma once

#include <string_view>
#include <vector>

#include "platform/fixed.h"

void ReportOnce(std::string_view cell, const char* what);  // a bullet reads its row at every shot

std::vector<int> CellNumbers(std::string_view cell, char separator);
std::vector<FP> CellDecimals(std::string_view cell, char separator);

// Of a cell that holds one; 0 for an empty one.
inline int CellNumber(std::string_view cell) {
  const auto numbers = CellNumbers(cell, '|');
  return numbers.empty() ? 0 : numbers[0];
}
inline FP CellDecimal(std::string_view cell) {
  const auto numbers = CellDecimals(cell, '|');
  return numbers.empty() ? FP(0) : numbers[0];
}
