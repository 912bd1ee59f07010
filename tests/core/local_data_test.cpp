#include "core/config/save_local_data.h"

#include <gtest/gtest.h>

#include <set>

#include "platform/engine/settings.h"
#include "support/config.h"

namespace {

// Values that are stored on the device. They are encrypted, so that nobody reads them in the settings file.
struct LocalData : testing::Test {
  LocalData() {
    StoredSettings::Open("");  // no settings yet, and no file for them
    SaveLocalData::keySetting = "0123456789abcdef0123456789abcdef";
    SaveLocalData::ivSetting = "MDEyMzQ1Njc4OWFiY2RlZjAx";  // Base64 of 0123456789abcdef01; the first 16 bytes count
  }
  ~LocalData() override {
    SaveLocalData::keySetting = SaveLocalData::ivSetting = "";
    StoredSettings::Open("");
  }
  ErrorLog log;
};

}  // namespace

TEST_F(LocalData, IsStoredEncrypted) {
  SaveLocalData::SetInt("count", 5);
  SaveLocalData::SetBool("flag", true);
  SaveLocalData::SetString("empty", "");
  EXPECT_EQ(SaveLocalData::GetInt("count", 0), 5);
  EXPECT_EQ(SaveLocalData::GetInt("Count", 7), 7) << "another value, which isn't there";
  EXPECT_TRUE(SaveLocalData::GetBool("flag", false));
  EXPECT_EQ(SaveLocalData::GetString("empty", "default"), "");
  // The text 5 and 15 zeros, as the command openssl enc -aes-256-cbc -nopad -a encrypts them.
  EXPECT_EQ(StoredSettings::Text(SaveLocalData::GetHash("count")), "By0CRyMrOUKH1sFdWsBjog==");
  SaveLocalData::DeleteKey("count");
  EXPECT_FALSE(SaveLocalData::HasKey("count"));
}

TEST_F(LocalData, HasItsDefaultIfItIsDamaged) {
  for (const char* damaged : {"no Base64!", "c2hvcnQ="}) {  // the second one is Base64 of 5 bytes, and not of a block
    StoredSettings::Set(SaveLocalData::GetHash("count"), damaged);
    EXPECT_EQ(SaveLocalData::GetInt("count", 7), 7);
    EXPECT_EQ(log.Take().size(), 1);
  }
  SaveLocalData::SetString("count", "many");
  EXPECT_EQ(SaveLocalData::GetInt("count", 7), 0) << "this value isn't damaged, but has another type";
}

TEST_F(LocalData, CantBeReadWithAnotherKey) {
  SaveLocalData::SetString("name", "Anna");
  SaveLocalData::keySetting = "too short";
  EXPECT_EQ(SaveLocalData::GetString("name", "default"), "default");
  EXPECT_EQ(log.Take().size(), 1);
  SaveLocalData::keySetting = std::string(32, 'x');  // a valid key, which gives other letters
  EXPECT_NE(SaveLocalData::GetString("name", "default"), "Anna");
}

// The host may leave the key and the initialisation vector to the client.
TEST_F(LocalData, HasSecretsThatEachInstallationCreatesForItself) {
  SaveLocalData::keySetting = SaveLocalData::ivSetting = "";
  std::set<std::string> secrets;
  for (int installation = 0; installation < 2; ++installation) {
    StoredSettings::Open("");
    SaveLocalData::SetString("name", "Anna");
    for (const char* const secret : {"SaveLocalData.key", "SaveLocalData.iv"}) {
      secrets.insert(StoredSettings::Text(secret));
      StoredSettings::Set(secret, "damaged");
      SaveLocalData::SetString("name", "Anna");  // creates a new one
      EXPECT_EQ(SaveLocalData::GetString("name", ""), "Anna");
      secrets.insert(StoredSettings::Text(secret));
    }
  }
  EXPECT_EQ(secrets.size(), 8u) << "a key and a vector, both created twice, by two installations";
  EXPECT_FALSE(secrets.contains("damaged"));

  StoredSettings::Set("SaveLocalData.iv", "MDEyMzQ1Njc4OWFiY2RlZ?Ax");  // has the right length, but is no Base64
  SaveLocalData::SetString("name", "Anna");
  EXPECT_EQ(SaveLocalData::GetString("name", ""), "Anna");
}
