// Texts and numbers with names, which the client keeps on the device when it ends. Main thread.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct StoredSettings {
  // Reads the settings from the file.
  //  - If the file is damaged, it is renamed to "….damaged", and there are no settings at first.
  //  - If the file can't be opened, there are no settings either. The file may still be fine, so Save() doesn't replace
  //    it: it does nothing until the client is started again.
  static void Open(std::string file);

  // Each returns the default if there is no setting of that name, or if it is of the other kind.
  static std::string Text(std::string_view name, std::string defaultValue = "");
  static int64_t Number(std::string_view name, int64_t defaultValue = 0);
  static void Set(std::string_view name, std::string value);
  static void Set(std::string_view name, int64_t value);
  static bool Has(std::string_view name);
  static void Delete(std::string_view name);
  // Returns whether the file has all settings now. If that fails, it is reported, and the old file stays.
  static bool Save();
};
