// Reads the config blob, the file with the game's data. It is one protocol-buffers message, TAllGameCfg. Each sheet is
// a repeated field of it, and each row a message.
#pragma once

#include <memory_resource>
#include <string>
#include <vector>

#include "config/records.h"

// A config blob in memory. The texts of its rows point into its bytes, so it can't be copied. DataTableMgr never frees
// it.
class ConfigBlob {
 public:
  explicit ConfigBlob(std::string bytes);  // throws a Failure if the blob is damaged or incomplete
  ConfigBlob(const ConfigBlob&) = delete;
  bool HasSameBytes(std::string_view source) const { return bytes == source; }

  TAllGameCfg config;
  // The first row with this key; null: there is none.
  template <class T>
  Row<T> Find(int key) const {
    return static_cast<const T*>(FindRow(sheetOf<T>, key));
  }
  // The encoded fields of a row that this client doesn't know; null: those of the blob itself.
  std::string UnknownFields(const void* row) const;

 private:
  struct IndexEntry {
    int32_t key;
    uint32_t row;  // its index in the sheet
  };
  const void* FindRow(int sheet, int key) const;
  void MakeIndex(int sheet, const char* first, std::size_t count);
  std::string bytes;
  std::vector<std::vector<IndexEntry>> indexes;  // of each sheet, sorted; equal keys in the order of their rows
  std::pmr::monotonic_buffer_resource memory;    // the rows, and repaired texts
};
