// Values that are stored on this device. Their keys are hashed and the values encrypted, so that nobody reads them in
// the settings file. Main thread.
#pragma once

#include <cstdint>
#include <string>

class SaveLocalData {
 public:
  // The key and the initialisation vector of the encryption; other ones can't read the stored values. Empty: this
  // installation creates its own and keeps them.
  static inline std::string keySetting;  // 32 letters and digits
  static inline std::string ivSetting;   // Base64 of at least 16 bytes

  static void SetString(const std::string& key, const std::string& val);
  static void SetInt(const std::string& key, int val) { SetString(key, std::to_string(val)); }
  static void SetLong(const std::string& key, int64_t val) { SetString(key, std::to_string(val)); }

  // Return the default if the value is missing or damaged, and 0 or false if the text has another type.
  static std::string GetString(const std::string& key, const std::string& defaultValue);
  static int GetInt(const std::string& key, int defaultValue);
  static int64_t GetLong(const std::string& key, int64_t defaultValue);

  static bool HasKey(const std::string& key);
  static void DeleteKey(const std::string& key);
  static bool Save();  // writes the changes to the settings file. False: that has failed

  static std::string GetHash(const std::string& key);  // the name under which the settings keep it
  static std::string Encrypt(const std::string& rawString);
  static std::string Decrypt(const std::string& encString);  // throws a Failure if it is damaged

  // --- nothing here calls these
  static void SetBool(const std::string& key, bool val) { SetString(key, val ? "True" : "False"); }
  static bool GetBool(const std::string& key, bool defaultValue);
};
