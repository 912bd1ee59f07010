// The files of the application (Assets), and what the client stores on the device (StoredSettings).
#include <gmock/gmock.h>

#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "platform/engine/assets.h"
#include "platform/engine/settings.h"
#include "platform/failure.h"
#include "support/failures.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::UnorderedElementsAre;

namespace {

std::string ReadFile(const std::filesystem::path& path) {
  std::ostringstream bytes;
  bytes << std::ifstream(path).rdbuf();
  return bytes.str();
}

struct FolderTest : testing::Test {  // has an empty folder for each test
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("storage_test" + std::to_string(getpid()));
  FolderTest() {
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
  }
  ~FolderTest() override { std::filesystem::remove_all(folder); }
};

struct AssetsTest : FolderTest {
  const std::string oldRoot = Assets::Root();
  ~AssetsTest() override { Assets::SetRoot(oldRoot); }
};

struct SettingsTest : FolderTest {
  const std::filesystem::path file = folder / "settings";
  ~SettingsTest() override { StoredSettings::Open(""); }
};

}  // namespace

// --- assets

// The game has no art, but needs an object for each picture.
TEST_F(AssetsTest, AreTheSamePlaceholderForAPathOfArtEachTime) {
  const auto icon = Assets::Load<Sprite>("Images/ItemIcon/7");
  ASSERT_TRUE(icon);
  EXPECT_EQ(icon->path, "Images/ItemIcon/7");
  EXPECT_EQ(icon, Assets::Load<Sprite>("Images/ItemIcon/7"));
  EXPECT_TRUE(Assets::Load<Texture>("Images/ItemIcon/7"));     // another class: another asset
  EXPECT_FALSE(Assets::Load<Sprite>("DataTable/china/data"));  // not a folder for art
}

TEST_F(AssetsTest, AreReadFromTheFilesBelowTheRootOnly) {
  std::filesystem::create_directories(folder / "root");
  std::ofstream(folder / "outside.txt") << "secret";
  std::ofstream(folder / "root/inside.txt") << "text";
  Assets::SetRoot(folder / "root");
  EXPECT_EQ(Assets::ReadBytes("inside"), "text");  // without the extension
  EXPECT_EQ(Assets::ReadBytes("missing"), std::nullopt);
  EXPECT_EQ(Assets::ReadBytes("../outside"), std::nullopt);
}

// --- stored settings

TEST_F(SettingsTest, ComeBackInTheNextRun) {
  StoredSettings::Open(folder / "new folder/settings");
  StoredSettings::Set("name", "Ä \"quoted\"\n");
  StoredSettings::Set("count", int64_t(1) << 40);
  StoredSettings::Set("deleted", 1);
  StoredSettings::Delete("deleted");
  StoredSettings::Save();
  StoredSettings::Set("name", "not saved");

  StoredSettings::Open(folder / "new folder/settings");
  EXPECT_EQ(StoredSettings::Text("name"), "Ä \"quoted\"\n");
  EXPECT_EQ(StoredSettings::Number("count"), int64_t(1) << 40);
  EXPECT_FALSE(StoredSettings::Has("deleted"));
  EXPECT_EQ(StoredSettings::Text("count", "default"), "default");  // a number isn't a text
}

TEST_F(SettingsTest, CanOnlyBeReadByThisUserSinceTheyHaveSecretKeys) {
  StoredSettings::Open(file);
  StoredSettings::Set("key", "secret");
  StoredSettings::Save();
  EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0600));
}

TEST_F(SettingsTest, StartEmptyIfTheFileIsDamagedAndKeepItUnderAnotherName) {
  for (const std::string damagedText : {"{\"name\": \"cut", "", "[1, 2]"}) {
    std::ofstream(file) << damagedText;
    StoredSettings::Open(file);
    EXPECT_THAT(TakeFailures(), ElementsAre(HasSubstr("stored settings " + file.string()))) << damagedText;
    EXPECT_FALSE(StoredSettings::Has("name"));
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_EQ(ReadFile(file.string() + ".damaged"), damagedText);
  }
}

// The device may refuse to read the file for once, and the settings in it are still fine.
TEST_F(SettingsTest, DontReplaceAFileThatCouldNotBeRead) {
  std::filesystem::create_directories(file);  // a folder can't be read as a file
  StoredSettings::Open(file);
  EXPECT_THAT(TakeFailures(), ElementsAre("stored settings " + file.string() + ": cannot be opened"));
  std::filesystem::remove(file);
  std::ofstream(file) << "old settings";  // can be read again
  StoredSettings::Set("name", "new");
  StoredSettings::Save();
  EXPECT_EQ(ReadFile(file), "old settings");
}

// All that is written to /dev/full fails as on a full disk. Save() follows the link in its temporary file's place, and
// removes it after the failure. So the disk has room the second time.
TEST_F(SettingsTest, TellWhetherTheyAreOnTheDisk) {
  StoredSettings::Open(file);
  StoredSettings::Set("name", "old");
  EXPECT_TRUE(StoredSettings::Save());
  StoredSettings::Set("name", "new");
  std::filesystem::create_symlink("/dev/full", file.string() + "." + std::to_string(getpid()));
  EXPECT_FALSE(StoredSettings::Save());
  EXPECT_THAT(TakeFailures(), ElementsAre(HasSubstr("stored settings: cannot write")));
  EXPECT_THAT(ReadFile(file), HasSubstr("old"));
  EXPECT_TRUE(StoredSettings::Save());
  EXPECT_THAT(ReadFile(file), HasSubstr("new"));
  EXPECT_TRUE(StoredSettings::Save()) << "nothing has changed";
}

// Save() writes a temporary file first. Its name ends with the number of the process.
TEST_F(SettingsTest, RemoveTheTemporaryFileOfAClientThatWasKilled) {
  const pid_t killedProcess = fork();
  if (killedProcess == 0) _exit(0);
  waitpid(killedProcess, nullptr, 0);
  constexpr int runningProcess = 1;  // there always is a process 1
  const std::string abandoned = "settings." + std::to_string(killedProcess);
  const std::string beingWritten = "settings." + std::to_string(runningProcess);
  const std::string unrelated = "another." + std::to_string(killedProcess);
  for (const std::string& name : {abandoned, beingWritten, unrelated, std::string("settings.damaged")}) {
    std::ofstream(folder / name) << "{}";
  }
  StoredSettings::Open(file);
  std::vector<std::string> names;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) names.push_back(entry.path().filename());
  EXPECT_THAT(names, UnorderedElementsAre(beingWritten, unrelated, "settings.damaged"));
}
