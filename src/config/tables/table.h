// What the tables over the config sheets have in common: lookups by key. Every lookup reads the blob that is loaded at
// that moment; what a table derives from it is made anew by its Reset.
#pragma once

#include <vector>

#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "platform/text.h"

struct CDataTableBase {
  virtual ~CDataTableBase() = default;
  virtual void Reset() {}
};

void LogMissingSheet(const char* error, const TextArg& key);

// A sheet whose rows are found by its key. The error is what is logged when the blob lacks the sheet.
template <class T>
struct ConfigTable : CDataTableBase {
  explicit ConfigTable(const char* error) : error(error) {}

  Row<T> GetItemByID(int id) const {
    const Row<T> row = DataTableMgr::Instance().Find<T>(id);
    if (!row && GetAllItems().Absent()) LogMissingSheet(error, id);
    return row;
  }
  Sheet<T> GetAllItems() const {
    const TAllGameCfg* config = DataTableMgr::Instance().AllGameCfg();
    Sheet<T> rows;
    // All sheets are alike but for the type of their rows.
    if (config) rows = reinterpret_cast<const Sheet<T>*>(config)[sheetOf<T>];
    return rows;
  }

 protected:
  template <class Test>
  Row<T> First(Test test) const {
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

// A table that only looks up.
#define LOOKUP(table, record, error)   \
  struct table : ConfigTable<record> { \
    table() : ConfigTable(error) {}    \
  };
