// The sheets of the config blob, and a description of their columns, by which code reads and writes rows of all types.
// The structs of the rows are in config/tables.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "config/row.h"

#define SHEET(name) struct T##name;
#include "config/sheet_list.inc"

struct ConfigField {  // a column
  std::string_view name;
  uint16_t offset;  // in the row's struct
  bool isText;      // std::string_view; otherwise int32_t
};

struct ConfigSheet {
  std::string_view name;                // "Item" for the rows TItem
  uint16_t size;                        // of a row, in bytes
  uint16_t key;                         // the offset of the field by which rows are found
  std::span<const ConfigField> fields;  // field k has the tag k + 1

  const ConfigField* Find(std::string_view field) const;  // null: no such column
};
extern const std::span<const ConfigSheet> configSheets;  // sheet k has the tag k + 1

inline int32_t& IntAt(void* row, const ConfigField& field) {
  return *reinterpret_cast<int32_t*>(static_cast<char*>(row) + field.offset);
}
inline std::string_view& TextAt(void* row, const ConfigField& field) {
  return *reinterpret_cast<std::string_view*>(static_cast<char*>(row) + field.offset);
}

// The rows of a sheet. It is absent if it has none.
template <class T>
class Sheet {
 public:
  Sheet() = default;
  Sheet(const T* rows, std::size_t count) : rows(rows), count(count) {}
  bool IsMissing() const { return !rows; }
  std::size_t size() const { return count; }
  bool empty() const { return count == 0; }
  const T& operator[](std::size_t index) const { return rows[index]; }
  const T* begin() const { return rows; }
  const T* end() const { return rows + count; }

 private:
  const T* rows = nullptr;
  std::size_t count = 0;
};

// The index of the sheet that has rows of this type.
template <class T>
inline constexpr int sheetOf = -1;
enum class ConfigSheetIndex {
#define SHEET(name) name,
#include "config/sheet_list.inc"
};
#define SHEET(name) \
  template <>       \
  inline constexpr int sheetOf<T##name> = int(ConfigSheetIndex::name);
#include "config/sheet_list.inc"

struct TAllGameCfg {  // reptItem and so on: the rows of each sheet
#define SHEET(name) Sheet<T##name> rept##name;
#include "config/sheet_list.inc"
};
