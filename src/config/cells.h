// Cells of the game's data with several values. What is damaged is reported once and left out, and the game goes on.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/fixed.h"

void ReportOnce(std::string_view cell, const char* what);  // a bullet reads its row at every shot
void ReportAnew();                                         // each test sees what it has damaged

std::vector<int> CellNumbers(std::string_view cell, char separator);
std::vector<FP> CellDecimals(std::string_view cell, char separator);

// The entries of a cell like "2;30|3;40": those with so many numbers.
std::vector<std::vector<int>> CellEntries(std::string_view cell, std::size_t least, std::size_t most = SIZE_MAX);

struct CellItem {
  int kind, id, count;
};
std::vector<CellItem> CellItems(std::string_view cell);  // "kind;id;count|…", as prices and rewards are written

// Of a cell that holds one; 0 for an empty one.
inline int CellNumber(std::string_view cell) {
  const auto numbers = CellNumbers(cell, '|');
  return numbers.empty() ? 0 : numbers[0];
}
inline FP CellDecimal(std::string_view cell) {
  const auto numbers = CellDecimals(cell, '|');
  return numbers.empty() ? FP(0) : numbers[0];
}
