#include "core/config/build.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "core/config/frame_config.h"
#include "platform/device.h"
#include "platform/engine/settings.h"

// Version 1.2.3 has the number 1 * 100'000'000 + 2 * 100'000 + 3.
TEST(Build, TurnsVersionsIntoNumbersAndBack) {
  struct {
    const char* name;
    int number;
  } cases[] = {
      {"1.2.3", 100200003},   {"1.2", 100200000},     {"", 0}, {"1.x.3", 100000003},
      {"1.2.3.4", 100200003}, {"22.0.0", -2094967296}  // 2'200'000'000 is too large for an int, and wraps. No version
                                                       // is as high as that
  };
  for (const auto& [name, number] : cases) EXPECT_EQ(Build::ResloveVersionNumber(name), number) << name;
  EXPECT_EQ(Build::ParseVersionName_IOS(100200003), "1.2.3");
  const int minorVersion = Build::ParseVersionPart(100200003, /*modulus=*/100'000'000, /*divisor=*/100'000);
  EXPECT_EQ(minorVersion, 2);
}

// The names of the client's folders can't change, since players have them on their devices.
TEST(FrameConfig, KeepsItsFoldersInThePersistentFolder) {
  EXPECT_EQ(FrameConfig::LogFilePath(), Folders::persistent + "/VIZuved_Logs/");
  EXPECT_EQ(FrameConfig::AppStoragePath(), Folders::persistent + "/tulk/");
  EXPECT_TRUE(std::filesystem::is_directory(FrameConfig::AppStoragePath()));
}

TEST(FrameConfig, StoresThePathThatTheFirstCallProposes) {
  StoredSettings::Open("");  // no settings yet, and no file for them
  EXPECT_EQ(FrameConfig::GetPath("first", /*pathKey=*/"downloads"), "first");
  EXPECT_EQ(FrameConfig::GetPath("second", /*pathKey=*/"downloads"), "first");
}
