// How the tables' own sources take cells with several values apart.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "config/cells.h"
#include "config/tables.h"

// The entries of a cell like "2;30|3;40".
inline std::vector<std::vector<int>> Entries(std::string_view cell) {
  std::vector<std::vector<int>> entries;
  for (const std::string& entry : CDTMgr::SpliteStrToString(cell, '|')) entries.push_back(CellNumbers(entry, ';'));
  return entries;
}

inline std::string At(const std::vector<std::string>& pieces, int index) {
  return index >= 0 && std::size_t(index) < pieces.size() ? pieces[std::size_t(index)] : "";
}
