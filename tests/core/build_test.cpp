#include "core/config/build.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "core/config/frame_config.h"
#include "platform/device.h"
#include "platform/engine/settings.h"

// 1.2.3 becomes 1 * 100'000'000 + 2 * 100'000 + 3. 22.0.0 is too large for an int.
TEST(Build, ReadsAndWritesVersions) {
  struct {
    const char* name;
    int number;
  } cases[] = {{"1.2.3", 100200003}, {"1.2", 100200000},     {"", 0},
               {"1.x.3", 100000003}, {"1.2.3.4", 100200003}, {"22.0.0", -2094967296}};
  for (const auto& [name, number] : cases) EXPECT_EQ(Build::ResloveVersionNumber(name), number) << name;
  EXPECT_EQ(Build::ParseVersionName_IOS(100200003), "1.2.3");
  EXPECT_EQ(Build::ParseVersionPart(100200003, 100000000, 100000), 2) << "the minor version";
}

TEST(FrameConfig, KeepsItsFoldersInThePersistentFolder) {
  EXPECT_EQ(FrameConfig::LogFilePath(), Folders::persistent + "/VIZuved_Logs/");
  EXPECT_EQ(FrameConfig::AppStoragePath(), Folders::persistent + "/tulk/");
  EXPECT_TRUE(std::filesystem::is_directory(FrameConfig::AppStoragePath()));
  StoredSettings::Open("");
  EXPECT_EQ(FrameConfig::GetPath("first", "some path"), "first");
  EXPECT_EQ(FrameConfig::GetPath("second", "some path"), "first") << "the first call has stored its default";
}
