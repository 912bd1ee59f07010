// Reading of the config blob: one protocol-buffers message in which every sheet is a repeated field of rows.
#pragma once

#include <memory_resource>
#include <string>
#include <vector>

#include "config/records.h"

// A blob that was read. Its rows point into its bytes, so it is never copied, and once published never freed.
class ConfigBlob {
 public:
  explicit ConfigBlob(std::string bytes);  // a Failure for anything that is not a whole, well-formed blob
  ConfigBlob(const ConfigBlob&) = delete;
  bool IsFrom(std::string_view source) const { return bytes == source; }

  TAllGameCfg config;
  // The first row of the sheet with this key, or none.
  template <class T>
  Row<T> Find(int key) const {
    return static_cast<const T*>(FindRow(sheetOf<T>, key));
  }
  std::string Extension(const void* row) const;  // the unknown fields of a row as they came; none: the root's

 private:
  struct Key {
    int32_t key;
    uint32_t row;
  };
  const void* FindRow(int sheet, int key) const;
  void MakeIndex(int sheet, const char* first, std::size_t count);
  std::string bytes;
  std::vector<std::vector<Key>> keys;          // of each sheet, in ascending order; the earlier row first
  std::pmr::monotonic_buffer_resource memory;  // the rows, and texts that were not UTF-8
};
