// Named texts and numbers that stay between two runs of the client. Main thread.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct StoredSettings {
  // Reads it. A damaged one is put aside and the table starts empty. One that cannot be opened stays as it is, and
  // nothing is stored in this run.
  static void Open(std::string file);

  static std::string Text(std::string_view name, std::string otherwise = "");
  static int64_t Number(std::string_view name, int64_t otherwise = 0);
  static void Set(std::string_view name, std::string value);
  static void Set(std::string_view name, int64_t value);
  static bool Has(std::string_view name);
  static void Delete(std::string_view name);
  static void Save();  // what cannot be written is reported, and the former file stays whole
};
