// Reads cells of the game's data that have several values, such as "2;30|3;40". Damaged cells and entries are left
// out, and logged once. CDTMgr has functions that throw instead.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/fixed.h"

// Logs an error, unless there was one for this cell before: a bullet reads its cells at each shot.
void LogErrorOnce(std::string_view cell, const char* what);
void ResetLoggedErrors();  // forgets these cells; for tests

// All values of the cell, or none if one of them is damaged.
std::vector<int> CellNumbers(std::string_view cell, char separator);
std::vector<FP> CellDecimals(std::string_view cell, char separator);

// The entries of a cell like "2;30|3;40" that have from `least` to `most` numbers.
std::vector<std::vector<int>> CellEntries(std::string_view cell, std::size_t least, std::size_t most = SIZE_MAX);

struct CellItem {
  int kind, id, count;
};
std::vector<CellItem> CellItems(std::string_view cell);  // of prices and rewards: "kind;id;count|kind;id;count"

// The first number of a cell; 0 if the cell is empty or damaged.
inline int CellNumber(std::string_view cell) {
  const auto numbers = CellNumbers(cell, '|');
  return numbers.empty() ? 0 : numbers[0];
}
inline FP CellDecimal(std::string_view cell) {
  const auto numbers = CellDecimals(cell, '|');
  return numbers.empty() ? FP(0) : numbers[0];
}
