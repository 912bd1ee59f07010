/*
 * Creates the table objects, resets them after a load, and splits cells with several values. The
 * tables are made once, together with the single CDTMgr, and are never freed, so references to
 * them stay valid until the process ends. Reset() only refreshes what tables have derived from the
 * rows.
 */
#include "config/tables.h"

#include "config/tables/activities.h"
#include "config/tables/bullets.h"
#include "config/tables/characters.h"
#include "config/tables/constants.h"
#include "config/tables/curves.h"
#include "config/tables/effects.h"
#include "config/tables/equipment.h"
#include "config/tables/events.h"
#include "config/tables/goods.h"
#include "config/tables/items.h"
#include "config/tables/levels.h"
#include "config/tables/skills.h"
#include "config/tables/texts.h"
#include "config/tables/town.h"
#include "config/tables/weapons.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"

void LogLookupError(const char* error, const TextArg& key) { Diagnostic::Error(error + key.Format("")); }

template <class T>
T& CDTMgr::Table() {
  return *new T;
}
// Defined here because the member initializers instantiate Table() for each table type, and `new`
// needs the complete types from the headers above.
CDTMgr::CDTMgr() = default;

CDTMgr& CDTMgr::Instance() {
  static CDTMgr& instance = *new CDTMgr;
  return instance;
}

void CDTMgr::Reset() {
  // Each table has its own try block, so one that throws doesn't keep the later ones from being
  // reset. It is left with whatever its Reset() had done up to then.
  const auto reset = [](CDataTableBase& table, const char* name) {
    try {
      table.Reset();
    } catch (const std::exception& error) { Diagnostic::Error("{0} Reset: {1}", name, error.what()); }
  };
#define TABLE(field, type) reset(field, #type);
#include "config/table_list.inc"
  CDT_Formula::ResetIfCreated();  // it isn't in the list above
}

std::vector<std::string> CDTMgr::SpliteStrToString(std::string_view str, char splitChar) {
  std::vector<std::string> pieces;
  if (str.empty()) return pieces;
  for (const std::string_view piece : Split(str, splitChar)) pieces.emplace_back(piece);
  return pieces;
}
std::vector<int> CDTMgr::SpliteStrToInt(std::string_view str, char splitChar) {
  std::vector<int> numbers;
  if (str.empty()) return numbers;
  for (const std::string_view piece : Split(str, splitChar)) {
    const auto number = ParseInt(piece);
    // A bad piece discards the whole result; the message has the full cell too, so that it can be
    // found in the sheet.
    if (!number) throw Failure(Format("{0} is no whole number in the cell {1}", piece, str));
    numbers.push_back(*number);
  }
  return numbers;
}
std::vector<FP> CDTMgr::SpliteStrToFloat(std::string_view str, char splitChar) {
  std::vector<FP> numbers;
  if (str.empty()) return numbers;
  for (const std::string_view piece : Split(str, splitChar)) {
    // An empty piece is never parsed: "1.5;;2" gives 1.5, 0 and 2.
    const auto number = piece.empty() ? 0.0f : ParseFloat(piece);
    if (!number) throw Failure(Format("{0} is no number in the cell {1}", piece, str));
    numbers.push_back(FP::FromFloat(*number));
  }
  return numbers;
}
