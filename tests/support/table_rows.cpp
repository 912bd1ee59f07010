/*
 * Writes cells as text in three lines: sheet, columns, quoted values; the overload with defaults
 * merges first.
 */
#include "support/table_rows.h"

#include <algorithm>

std::string TableRow(std::string_view sheet, const TableCells& cells) {
  std::string columns, row;
  for (const TableCell& cell : cells) {
    columns += std::string(cell.column) + ' ';
    row += '"' + cell.text + "\" ";
  }
  return '[' + std::string(sheet) + "]\n" + columns + '\n' + row + '\n';
}

// An override keeps the place of the usual cell, a new column goes last, and if `cells` repeats a
// column, its last cell wins.
std::string TableRow(std::string_view sheet, TableCells usual, const TableCells& cells) {
  for (const TableCell& cell : cells) {
    const auto replaced = std::ranges::find(usual, cell.column, &TableCell::column);
    if (replaced == usual.end()) {
      usual.push_back(cell);
    } else {
      *replaced = cell;
    }
  }
  return TableRow(sheet, usual);
}
