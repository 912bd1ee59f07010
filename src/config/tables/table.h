// Base of the tables. Each lookup reads the current data. A table that keeps something of them overrides Reset(), which
// CDTMgr calls after each load.
#pragma once

#include <vector>

#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "platform/text.h"

struct CDataTableBase {
  virtual ~CDataTableBase() = default;
  virtual void Reset() {}
};

void LogLookupError(const char* error, const TextArg& key);  // logs the error, followed by the key

// Finds rows by their key. `error` is logged if the sheet is missing; a missing row is no error.
template <class T>
struct ConfigTable : CDataTableBase {
  explicit ConfigTable(const char* error) : error(error) {}

  Row<T> GetItemByID(int id) const {
    const Row<T> row = DataTableMgr::Instance().Find<T>(id);
    if (!row && GetAllItems().IsMissing()) LogLookupError(error, id);
    return row;
  }
  Sheet<T> GetAllItems() const {
    const TAllGameCfg* config = DataTableMgr::Instance().AllGameCfg();
    Sheet<T> rows;
    // TAllGameCfg has one Sheet after the other, which only differ in the type of their rows.
    if (config) rows = reinterpret_cast<const Sheet<T>*>(config)[sheetOf<T>];
    return rows;
  }

 protected:
  template <class Test>
  Row<T> First(Test test) const {  // null: no row passes the test
    for (const T& row : GetAllItems()) {
      if (test(row)) return &row;
    }
    return nullptr;
  }
  template <class Test>
  std::vector<Row<T>> All(Test test) const {
    std::vector<Row<T>> found;
    for (const T& row : GetAllItems()) {
      if (test(row)) found.push_back(&row);
    }
    return found;
  }
  const char* const error;
};

// Defines a table that only finds rows by their key.
#define LOOKUP(table, record, error)   \
  struct table : ConfigTable<record> { \
    table() : ConfigTable(error) {}    \
  };
