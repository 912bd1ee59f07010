#include "config/cells.h"

#include <mutex>
#include <set>

#include "config/tables.h"
#include "core/log/diagnostic.h"

void ReportOnce(std::string_view cell, const char* what) {
  static std::mutex lock;
  static std::set<std::string, std::less<>> reported;
  const std::lock_guard hold(lock);
  if (reported.emplace(cell).second) Diagnostic::Error(what);
}

template <class T>
static std::vector<T> Read(std::vector<T> (&split)(std::string_view, char), std::string_view cell, char separator) {
  try {
    return split(cell, separator);
  } catch (const Failure& failure) {
    ReportOnce(cell, failure.what());
    return {};
  }
}

std::vector<int> CellNumbers(std::string_view cell, char separator) {
  return Read(CDTMgr::SpliteStrToInt, cell, separator);
}
std::vector<FP> CellDecimals(std::string_view cell, char separator) {
  return Read(CDTMgr::SpliteStrToFloat, cell, separator);
}
