// Values that stay on this device, and that a look into its files does not tell. Main thread.
#pragma once

#include <cstdint>
#include <string>

class SaveLocalData {
 public:
  // What was stored can only be read with the same two. Without them this installation makes its own.
  static inline std::string keySetting;  // 32 letters and digits
  static inline std::string ivSetting;   // Base64 of at least 16 bytes

  static void SetString(const std::string& key, const std::string& val);
  static void SetInt(const std::string& key, int val) { SetString(key, std::to_string(val)); }
  static void SetLong(const std::string& key, int64_t val) { SetString(key, std::to_string(val)); }

  // The default is for what is missing or damaged; a text that is no number is 0, and one that is no bool false.
  static std::string GetString(const std::string& key, const std::string& defaultValue);
  static int GetInt(const std::string& key, int defaultValue);
  static int64_t GetLong(const std::string& key, int64_t defaultValue);

  static bool HasKey(const std::string& key);
  static void DeleteKey(const std::string& key);
  static void Save();

  static std::string GetHash(const std::string& key);
  static std::string Encrypt(const std::string& rawString);
  static std::string Decrypt(const std::string& encString);  // a Failure for what is damaged

  // --- nothing here calls these
  static void SetBool(const std::string& key, bool val) { SetString(key, val ? "True" : "False"); }
  static bool GetBool(const std::string& key, bool defaultValue);
};
