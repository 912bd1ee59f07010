// Reads cells of the game's data that have several values, such as "2;30|3;40": entries are separated by |, and the
// numbers of an entry by ;. Damaged cells and entries are left out, and logged once. The functions of CDTMgr, such as
// SpliteStrToInt(), throw instead.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/fixed.h"

// Logs an error about a cell, unless an error about a cell with the same text was logged before. Otherwise the log
// would fill up: a bullet reads its cells at each shot.
void LogErrorOnce(std::string_view cell, const char* error);
void ResetLoggedErrors();  // for tests: the errors can be logged again

// The values of a cell that has a single separator, such as "5001|5002". None, if one of them isn't a number.
std::vector<int> CellNumbers(std::string_view cell, char separator);
std::vector<FP> CellDecimals(std::string_view cell, char separator);

// The numbers of each entry: {2, 30} and {3, 40} for "2;30|3;40" and for "2;30;|3;40". Leaves out entries that have
// fewer than `minNumbers` or more than `maxNumbers`.
std::vector<std::vector<int>> CellEntries(std::string_view cell, std::size_t minNumbers,
                                          std::size_t maxNumbers = SIZE_MAX);
// The same for entries that must have exactly so many numbers.
inline std::vector<std::vector<int>> CellEntriesOfSize(std::string_view cell, std::size_t numbers) {
  return CellEntries(cell, numbers, numbers);
}

struct CellItem {  // a part of a price or of a reward
  int kind;        // E_SERVER_ITEM_TYPE, such as 1 for money and 2 for items
  int id, count;
};
std::vector<CellItem> CellItems(std::string_view cell);  // "2;30101;5|2;30102;1": kind, id and count

// The first number of a cell like "5001|5002"; 0 if the cell is empty or damaged.
inline int CellNumber(std::string_view cell) {
  const auto numbers = CellNumbers(cell, '|');
  return numbers.empty() ? 0 : numbers[0];
}
inline FP CellDecimal(std::string_view cell) {
  const auto numbers = CellDecimals(cell, '|');
  return numbers.empty() ? FP(0) : numbers[0];
}
