// The list of resource packs that the client can download, for each version of the game. Such lists exist already. So
// the client has to go on reading what it has always read, odd forms as well.
#include "lobby/update/resource_update_config.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "core/files/file_util.h"
#include "platform/device.h"
#include "platform/formats/digest.h"

namespace {

// The three kinds of sections: a full pack for version 1000 of the game, an increment, and a part of a pack.
const std::string full =
    "[1000 ]\nResPkgMinVer = 1\nResPkgMaxVer=7 \nFullResPkgUrl = http://a/full|2.zip\nFullResPkgCRC=0123abcd\n"
    "FullResPkgSize = 90\n";
const std::string increment =
    "[ 3 -7 ]\nBaseGameVer = 1000\nIncResPkgUrl = https://a/inc.zip\nIncResPkgCRC=zzzzzzzz\nIncResPkgSize=12\n";
const std::string part =
    "[5]\nBaseGameVer=1000\nIndex = 2\nSubResPkgUrl=http://a/sub.zip\nSubResPkgCRC=00000001\nSubResPkgSize=4\n";

std::string Replace(std::string text, const std::string& old, const std::string& replacement) {
  for (std::size_t at = 0; (at = text.find(old, at)) != text.npos; at += replacement.size())
    text.replace(at, old.size(), replacement);
  return text;
}

}  // namespace

TEST(ResourceUpdateConfig, ReadsTheSectionsThatAreComplete) {
  struct Counts {  // how many sections of each kind are read
    std::size_t fulls = 0, incs = 0, subs = 0;
  };
  const struct {
    const char* name;
    std::string text;
    Counts counts;
  } cases[] = {
      {"in any order", "; packs\n" + part + "\n\n" + increment + "[x]\n" + full, {.fulls = 1, .incs = 1, .subs = 1}},
      {"no full pack", increment + part, {}},  // each version of the game has one
      {"blank after the bracket", full + Replace(full + part, "[", "[ "), {.fulls = 1}},
      {"blank after the minus sign", full + Replace(increment, "-7", "- 7"), {.fulls = 1}},
      // A check sum has eight letters or digits. Whether they are hexadecimal is checked when it is used.
      {"a short check sum", full + Replace(increment, "zzzzzzzz", "zzzzzzz"), {.fulls = 1}},
      {"a long check sum", full + Replace(increment, "zzzzzzzz", "zzzzzzzzz"), {.fulls = 1}},
      {"another scheme", full + Replace(increment, "https", "file"), {.fulls = 1}},
      {"a line missing", full + Replace(part, "Index = 2\n", ""), {.fulls = 1}},
      {"cut off", full + increment.substr(0, increment.size() - 3), {.fulls = 1}},
      {"one after the other", full + full + increment + increment, {.fulls = 2, .incs = 2}},
      {"a bracket before a section", full + "[[" + part, {.fulls = 1, .subs = 1}},
      {"separated by other signs", Replace(full, "7 \n", "7 |") + part, {.fulls = 1, .subs = 1}},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    ResourceUpdateConfigNew config;
    config.Parse(one.text);
    EXPECT_EQ(config.fullConfigList.size(), one.counts.fulls);
    EXPECT_EQ(config.IncConfigList.size(), one.counts.incs);
    EXPECT_EQ(config.SubConfigList.size(), one.counts.subs);
  }
}

TEST(ResourceUpdateConfig, ReadsEachValueOfASection) {
  ResourceUpdateConfigNew config;
  config.Parse(Replace(full + increment + part, "\n", "\r\n"));
  constexpr int installed = 3;  // the version of the bundles
  ASSERT_TRUE(config.FindFullConfig(1000) && config.FindIncConfig(1000, installed) && config.FindSubConfig(1000, 2));
  const FullConfig& pack = *config.FindFullConfig(1000);
  EXPECT_EQ(pack.MinVersion, 1);
  EXPECT_EQ(pack.MaxVersion, 7);
  EXPECT_EQ(pack.FullResourceUrl, "http://a/full|2.zip");
  EXPECT_EQ(pack.FullResourceCrc, "0123abcd");
  EXPECT_EQ(config.FindIncConfig(1000, installed)->VersionFrom, 3);
  EXPECT_EQ(config.FindIncConfig(1000, installed)->VersionTo, 7);
  EXPECT_EQ(config.FindSubConfig(1000, 2)->SubVersion, 5);
  EXPECT_FALSE(config.FindSubConfig(1000, 5));  // 5 is the part's version, and its index is 2
}

TEST(ResourceUpdateConfig, FindsTheFirstPackOfAVersion) {
  ResourceUpdateConfigNew config;
  config.Parse(full + Replace(full, "=7", "=8"));
  EXPECT_EQ(config.fullConfigList.size(), 2u);
  EXPECT_EQ(config.FindFullConfig(1000)->MaxVersion, 7);
}

// An increment has the changes from one version of the bundles to another. If it began behind the installed version, or
// ended before the newest one, some changes would be missing for good.
TEST(ResourceUpdateConfig, TheDownloadIsTheFirstIncrementThatFits) {
  const std::string early = Replace(Replace(increment, "-7", "-6"), "=12", "=11"),  // from version 3 to 6
      late = Replace(Replace(increment, "3", "5"), "=12", "=13");                   // from version 5 to 7
  ResourceUpdateConfigNew config;
  config.Parse(full + early + late + increment + Replace(full, "1000", "2000"));
  constexpr int sizeOfFullPack = 90;
  const struct {
    int game, installed, size;
  } cases[] = {{1000, 2, sizeOfFullPack}, {1000, 3, 12}, {1000, 4, 12}, {1000, 5, 13}, {1000, 6, 13},
               {2000, 5, sizeOfFullPack}, {3000, 5, 0}};
  for (const auto& [game, installed, size] : cases)
    EXPECT_EQ(config.GetDownloadSize(game, installed), size) << game << " " << installed;
}

TEST(ResourceUpdateConfig, KeepsThePacksBeforeANumberThatIsTooLarge) {
  ResourceUpdateConfigNew config;
  config.Parse(full + Replace(full, "90", "99999999999") + full + increment);
  EXPECT_EQ(config.fullConfigList.size(), 1u);
  EXPECT_TRUE(config.IncConfigList.empty());
}

// The client sends the check sum of its list to the lobby server. If the server's list has another one, the server
// tells where to download it.
TEST(ResourceUpdateConfig, ComputesTheCheckSumOfTheTextAsItWasRead) {
  const std::string path = Folders::persistent + "/ResUpdate.cfg";
  ResourceUpdateConfigNew config;
  EXPECT_EQ(config.GetConfigCrc(), 0u);
  const std::string text = Replace(full, "\n", "\r\n");
  FileUtils::SaveFile(path, "\xEF\xBB\xBF" + text);  // with a byte order mark, which isn't part of the text
  config.Load(path);
  EXPECT_EQ(config.GetConfigCrc(), Crc32(text));
  config.Save(path);
  EXPECT_EQ(FileUtils::getDataFromFile(path), text);
  FileUtils::Delete(path);
  config.Load(path);  // without the file, the old text stays
  EXPECT_EQ(config.GetConfigCrc(), Crc32(text));
  config.Parse("é");  // characters outside ASCII count as "?"
  EXPECT_EQ(config.GetConfigCrc(), Crc32("?"));
}
