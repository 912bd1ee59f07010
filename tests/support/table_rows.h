// Rows of the game's data for a test, which only names the cells that matter to it:
//
//   TableRow("Goods_Goods", {{"iGoodID", mud}, {"iBuffID", slowed}, {"sBuffSpace", "0.5"}})
//
// The columns are those of the game's data, which src/config/records lists. A row is text in the format of
// config/content_writer.h. Rows can be joined with +, and loaded with LoadConfig() or AddToSampleGame().
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

template <class T>
concept NumberOrEnum = std::is_integral_v<T> || std::is_enum_v<T>;

struct TableCell {
  std::string_view column;
  std::string text;

  TableCell(std::string_view column, std::string_view text) : column(column), text(text) {}
  TableCell(std::string_view column, NumberOrEnum auto number)
      : column(column), text(std::to_string(int64_t(number))) {}
};
using TableCells = std::vector<TableCell>;

std::string TableRow(std::string_view sheet, const TableCells& cells);

// The same with the cells of `usual`, unless `cells` have another one for this column. For functions that make rows of
// one kind, such as GunRow() in weapon_rows.h.
std::string TableRow(std::string_view sheet, TableCells usual, const TableCells& cells);
