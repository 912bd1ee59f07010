// Texts and numbers that the client keeps on the device until its next start, each with a name. Main thread.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct StoredSettings {
  // Reads the settings from the file.
  //  - If the file is damaged, it is renamed to "….damaged", and there are no settings at first.
  //  - If it can't be opened, there are no settings either, and Save() does nothing before the client's next start: the
  //    file may be fine.
  static void Open(std::string file);

  static std::string Text(std::string_view name, std::string otherwise = "");  // also returns `otherwise` for a number
  static int64_t Number(std::string_view name, int64_t otherwise = 0);
  static void Set(std::string_view name, std::string value);
  static void Set(std::string_view name, int64_t value);
  static bool Has(std::string_view name);
  static void Delete(std::string_view name);
  static void Save();  // if that fails, it is reported, and the old file stays
};
