// The records of the config blob: a struct for each sheet, and what is needed to read and write them by their fields'
// names.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "config/row.h"

// clang-format off
#define RECORD(name) struct T##name {
#define INT(name) int32_t name = 0;
#define TEXT(name) std::string_view name;
#define END };
#include "config/record_list.inc"
// clang-format on

struct ConfigField {
  std::string_view name;
  uint16_t offset;
  bool isText;
};

struct ConfigSheet {
  std::string_view name;  // of the record, without its T
  uint16_t size;
  uint16_t key;                         // the offset of the number by which rows are looked up
  std::span<const ConfigField> fields;  // field k has the tag k + 1

  const ConfigField* Find(std::string_view field) const;
};
extern const std::span<const ConfigSheet> configSheets;  // sheet k has the tag k + 1

inline int32_t& IntAt(void* row, const ConfigField& field) {
  return *reinterpret_cast<int32_t*>(static_cast<char*>(row) + field.offset);
}
inline std::string_view& TextAt(void* row, const ConfigField& field) {
  return *reinterpret_cast<std::string_view*>(static_cast<char*>(row) + field.offset);
}

// The rows of a sheet. A sheet without rows is absent.
template <class T>
class Sheet {
 public:
  Sheet() = default;
  Sheet(const T* rows, std::size_t count) : rows(rows), count(count) {}
  bool Absent() const { return !rows; }
  std::size_t size() const { return count; }
  bool empty() const { return count == 0; }
  const T& operator[](std::size_t index) const { return rows[index]; }
  const T* begin() const { return rows; }
  const T* end() const { return rows + count; }

 private:
  const T* rows = nullptr;
  std::size_t count = 0;
};

template <class T>
inline constexpr int sheetOf = -1;
enum class ConfigSheetIndex {
#define RECORD(name) name,
#define INT(name)
#define TEXT(name)
#define END
#include "config/record_list.inc"
};
#define RECORD(name) \
  template <>        \
  inline constexpr int sheetOf<T##name> = int(ConfigSheetIndex::name);
#define INT(name)
#define TEXT(name)
#define END
#include "config/record_list.inc"

struct TAllGameCfg {
#define RECORD(name) Sheet<T##name> rept##name;
#define INT(name)
#define TEXT(name)
#define END
#include "config/record_list.inc"
};
