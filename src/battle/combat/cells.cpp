/*
 * Splits a cell into numbers, and turns a Failure of the splitter into a logged error and an empty
 * list.
 */
#include "battle/combat/cells.h"

#include "config/tables.h"
#include "core/log/diagnostic.h"

// T follows from the splitter, so both functions below share this one catch.
template <class T>
static std::vector<T> Read(std::vector<T> (&split)(std::string_view, char), std::string_view cell, char separator) {
  try {
    return split(cell, separator);
  } catch (const Failure& failure) {
    Diagnostic::Error(failure.what());
    return {};
  }
}

std::vector<int> CellNumbers(std::string_view cell, char separator) {
  return Read(CDTMgr::SpliteStrToInt, cell, separator);
}
std::vector<FP> CellDecimals(std::string_view cell, char separator) {
  return Read(CDTMgr::SpliteStrToFloat, cell, separator);
}
