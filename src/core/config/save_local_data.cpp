#include "core/config/save_local_data.h"

#include <random>

#include "core/log/diagnostic.h"
#include "platform/engine/settings.h"
#include "platform/failure.h"
#include "platform/formats/digest.h"
#include "platform/text.h"

static std::string RandomBytes(std::size_t count) {
  std::random_device random;
  std::string bytes;
  while (bytes.size() < count) bytes += char(random());
  return bytes;
}

// The host's setting, or else the secret that this installation created at its first use, with this length. If the
// stored one is damaged, creates a new one. A key of hex digits passes as Base64, too.
static std::string GetOrCreateSecret(const std::string& setting, const char* name, std::size_t length,
                                     std::string (*create)()) {
  if (!setting.empty()) return setting;
  const std::string stored = StoredSettings::Text(name);
  const bool isSound = stored.size() == length && FromBase64(stored);
  if (!isSound) StoredSettings::Set(name, create());
  return StoredSettings::Text(name);
}

static std::string Key() {
  constexpr std::size_t length = 32;  // hex digits of 16 bytes
  return GetOrCreateSecret(SaveLocalData::keySetting, "SaveLocalData.key", length,
                           [] { return ToHex(RandomBytes(16)); });
}

static std::string Iv() {
  constexpr std::size_t length = 24;  // Base64 of 18 bytes, of which 16 are used
  const std::string text =
      GetOrCreateSecret(SaveLocalData::ivSetting, "SaveLocalData.iv", length, [] { return ToBase64(RandomBytes(18)); });
  return FromBase64(text).value_or("").substr(0, 16);
}

std::string SaveLocalData::GetHash(const std::string& key) { return ToHex(Md5(key)); }
std::string SaveLocalData::Encrypt(const std::string& rawString) {
  return ToBase64(EncryptAes(rawString, Key(), Iv()));
}

std::string SaveLocalData::Decrypt(const std::string& encString) {
  const auto bytes = FromBase64(encString);
  const auto text = bytes ? DecryptAes(*bytes, Key(), Iv()) : std::nullopt;
  if (!text) throw Failure("a stored value is damaged");
  // The encryption fills up the last block with zeros. The conversion replaces bytes that are no UTF-8.
  return ToUtf8(ToUtf16(text->substr(0, text->find_last_not_of('\0') + 1)));
}

void SaveLocalData::SetString(const std::string& key, const std::string& val) {
  StoredSettings::Set(GetHash(key), Encrypt(val));
}

std::string SaveLocalData::GetString(const std::string& key, const std::string& defaultValue) {
  const std::string stored = StoredSettings::Text(GetHash(key), defaultValue);
  if (stored == defaultValue) return defaultValue;  // nothing is stored, and so there is nothing to decrypt
  try {
    return Decrypt(stored);
  } catch (const Failure& failure) {
    Diagnostic::Error("SaveLocalData: {0}", failure.what());
    return defaultValue;
  }
}

int SaveLocalData::GetInt(const std::string& key, int defaultValue) {
  return ParseInt(GetString(key, std::to_string(defaultValue))).value_or(0);
}
int64_t SaveLocalData::GetLong(const std::string& key, int64_t defaultValue) {
  return ParseLong(GetString(key, std::to_string(defaultValue))).value_or(0);
}
bool SaveLocalData::GetBool(const std::string& key, bool defaultValue) {
  return ParseBool(GetString(key, defaultValue ? "True" : "False")).value_or(false);
}

bool SaveLocalData::HasKey(const std::string& key) { return StoredSettings::Has(GetHash(key)); }
void SaveLocalData::DeleteKey(const std::string& key) { StoredSettings::Delete(GetHash(key)); }
bool SaveLocalData::Save() { return StoredSettings::Save(); }
