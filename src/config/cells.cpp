/*
 * Splits the text of cells into numbers, and turns a Failure thrown while splitting into a log
 * entry and an empty result. CellItems() builds on CellEntries(), which reads each entry with
 * CellNumbers(). They share one set of the texts whose errors were logged, guarded by a mutex.
 */
#include "config/cells.h"

#include <mutex>
#include <set>

#include "config/tables.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

static std::mutex lock;
static std::set<std::string, std::less<>> loggedCells;

void LogErrorOnce(std::string_view cell, const char* error) {
  const std::lock_guard hold(lock);
  // The set is keyed by the text alone, so a different error about the same text isn't logged
  // either.
  if (loggedCells.emplace(cell).second) Diagnostic::Error(error);
}
void ResetLoggedErrors() {
  const std::lock_guard hold(lock);
  loggedCells.clear();
}

// Calls `split`, which throws if a value isn't a number.
template <class T>
static std::vector<T> SplitOrLog(std::vector<T> (&split)(std::string_view, char), std::string_view cell,
                                 char separator) {
  try {
    return split(cell, separator);
  } catch (const Failure& failure) {
    LogErrorOnce(cell, failure.what());
    return {};
  }
}

std::vector<int> CellNumbers(std::string_view cell, char separator) {
  return SplitOrLog(CDTMgr::SpliteStrToInt, cell, separator);
}
std::vector<FP> CellDecimals(std::string_view cell, char separator) {
  return SplitOrLog(CDTMgr::SpliteStrToFloat, cell, separator);
}

std::vector<std::vector<int>> CellEntries(std::string_view cell, std::size_t minNumbers, std::size_t maxNumbers) {
  std::vector<std::vector<int>> entries;
  for (std::string_view text : Split(cell, '|')) {
    if (text.ends_with(';')) text.remove_suffix(1);
    auto entry = CellNumbers(text, ';');
    const bool isTooShort = entry.size() < minNumbers;
    const bool isTooLong = entry.size() > maxNumbers;
    if (!isTooShort && !isTooLong) {
      entries.push_back(std::move(entry));
    } else if (!entry.empty()) {  // empty: the entry is "", or CellNumbers() has logged its error
      // The key is the entry, not the whole cell: the same wrong entry in two cells is logged
      // once.
      LogErrorOnce(text, Format("{0} has {1} than {2} numbers in the cell {3}", text, isTooShort ? "fewer" : "more",
                                isTooShort ? minNumbers : maxNumbers, cell)
                             .c_str());
    }
  }
  return entries;
}
std::vector<CellItem> CellItems(std::string_view cell) {
  std::vector<CellItem> items;
  // The minimum of 3 keeps these indexes in range. Further numbers are ignored: "2;30101;5;9"
  // gives {2, 30101, 5}.
  for (const auto& entry : CellEntries(cell, 3)) items.push_back({entry[0], entry[1], entry[2]});
  return items;
}
