// The update of the application: the client downloads a package, and the phone installs it. A package is a zip archive,
// and its comment is the mark of the store that it comes from. The new package gets the mark of the installed one.
#include "lobby/update/package_update.h"

#include <gmock/gmock.h>

#include "app/web_server.h"
#include "core/config/build.h"
#include "core/config/frame_application.h"
#include "core/files/file_util.h"
#include "net/qv_network.h"
#include "platform/formats/digest.h"
#include "platform/formats/zip.h"
#include "platform/services/services.h"
#include "support/lobby_test.h"
#include "support/patches.h"
#include "support/wait_for.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

namespace {

class PackageUpdate : public LobbyTest {
 protected:
  PackageUpdate() {
    PackageDownloader::Clear();
    calls.clear();
    HeadlessServices::onCall = [](std::string call) {
      if (call.starts_with("phone")) calls.push_back(std::move(call));
    };
    HeadlessServices::packagePath = FrameApplication::StoragePath() + "installed.apk";
    FileUtils::SaveFile(HeadlessServices::packagePath, installedPackage);
    version.iUpdateFlag = E_CLIENT_VERSION_UPDATE_TYPE_OPTION;
    version.iClientPkgSize = int(newPackage.size());
    version.sUpdateURL = web.Url("/new.apk");
    version.sClientPkgCRC = crc;
    version.sPkgUpdateInfo = "Now with frogs";
    web.Put("/new.apk", {{.bytes = newPackage}});
    // No server of the game knows this request. Here, the reply comes at once.
    PackageUpdateManager::Send = [this](const GameClient::TPkgVerConfigReq& request) {
      EXPECT_EQ(request.sCltVersion, Build::versionName);
      PackageUpdateManager::GetModule().parse_Pkg_Download_Rsp(version);
    };
  }
  ~PackageUpdate() override {
    PackageUpdateManager::GetModule().Cancel();
    PackageUpdateManager::Send = nullptr;
    HeadlessServices::onCall = nullptr;
    PackageDownloader::Clear();
    FileUtils::Delete(HeadlessServices::packagePath);
  }
  void CheckForUpdate() {
    results.clear();
    PackageUpdateManager::GetModule().CheckPackageUpdate([this](bool isUpdated) { results.push_back(isUpdated); },
                                                         [this](bool) { ++replyCount; });
    RunFrame();
  }
  bool RunUntil(const std::function<bool()>& condition) {
    return WaitFor(condition, [this] { SleepBriefly(), RunFrame(); });
  }
  void ExpectInstallation() {  // waits until the new package, with the right mark, has been passed to the installer
    ASSERT_TRUE(RunUntil([this] { return !results.empty(); }));
    EXPECT_THAT(results, ElementsAre(true));
    EXPECT_THAT(std::exchange(calls, {}), ElementsAre("phone InstallPackage " + package));
    EXPECT_TRUE(FileUtils::getDataFromFile(package) == AddChannel(newPackage, mark));
  }

  static constexpr const char *ok = "确定", *cancel = "取消";  // buttons
  static constexpr const char* mark = "channel 7";             // of the installed package
  static inline std::vector<std::string> calls;                // of the phone's functions
  WebServer web;
  const std::string unmarkedOldPackage = MakeZip({{"code", RandomData(50'000, 1)}}),
                    installedPackage = AddChannel(unmarkedOldPackage, mark),
                    newPackage = MakeZip({{"code", RandomData(60'000, 1)}}), crc = ToHex(BigEndian(Crc32(newPackage)));
  // The client stores the new package here. The file's name is the check sum in capitals.
  static constexpr bool inCapitals = true;
  const std::string folder = FrameApplication::StoragePath() + "PkgUpgradeCache/",
                    pathWithoutEnding = folder + ToHex(BigEndian(Crc32(newPackage)), inCapitals),
                    package = pathWithoutEnding + ".apk";
  GameClient::TPkgVerConfigRsp version;  // the server's reply
  std::vector<bool> results;             // of each check. true: the installer or the store's page was opened
  int replyCount = 0;                    // how often the client has reported a reply of the server

 private:
  static std::string BigEndian(uint32_t number) {
    return {char(number >> 24), char(number >> 16), char(number >> 8), char(number)};
  }
};

}  // namespace

TEST_F(PackageUpdate, InstallsTheNewPackageWithTheOldOnesMark) {
  CheckForUpdate();
  EXPECT_EQ(replyCount, 1);
  EXPECT_THAT(hand.ReadScreen(), Contains("Now with frogs\r\n更新包大小：0.1MB"));  // the news, and the package's size
  hand.Press(ok);
  ExpectInstallation();
  web.TakeRequests();
  CheckForUpdate();
  hand.Press(ok);
  ExpectInstallation();
  EXPECT_THAT(web.TakeRequests(), IsEmpty());  // it was in the folder already
}

TEST_F(PackageUpdate, LetsThePlayerSkipOnlyOptionalUpdates) {
  CheckForUpdate();
  hand.Press(cancel);
  EXPECT_THAT(results, ElementsAre(false));
  version.iUpdateFlag = E_CLIENT_VERSION_UPDATE_TYPE_FORCE;
  CheckForUpdate();
  hand.Press(cancel);  // the question opens again
  EXPECT_THAT(results, IsEmpty());
  RunFrame(0.5);  // an earlier press would count as a double tap
  hand.Press(ok);
  ExpectInstallation();
}

TEST_F(PackageUpdate, DeletesThePackagesOfEarlierRunsWhenThereIsNoUpdate) {
  FileUtils::CreateDirectory(folder);
  FileUtils::SaveFile(package, newPackage);
  version.iUpdateFlag = E_CLIENT_VERSION_UPDATE_TYPE_NO;
  CheckForUpdate();
  EXPECT_THAT(results, ElementsAre(false));
  EXPECT_FALSE(FileUtils::Exists(package));
}

TEST_F(PackageUpdate, AsksNothingAfterAnUnknownOrUnexpectedReply) {
  constexpr int unknownFlag = 9;
  version.iUpdateFlag = unknownFlag;
  CheckForUpdate();
  EXPECT_THAT(results, ElementsAre(false));
  version.iUpdateFlag = E_CLIENT_VERSION_UPDATE_TYPE_FORCE;
  PackageUpdateManager::GetModule().parse_Pkg_Download_Rsp(version);  // there was no request
  RunFrame();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(ok)));
}

TEST_F(PackageUpdate, InstallsNothingWhenThePackageIsMissingOrDamaged) {
  const struct {
    const char* name;
    std::function<void()> damage;
  } cases[] = {
      {"missing", [&] { web.Put("/new.apk", {{.status = 404}}); }},  // "not found"
      {"other bytes", [&] { web.Put("/new.apk", {{.bytes = std::string(newPackage.size(), 'x')}}); }},
      {"no check sum", [&] { version.sClientPkgCRC = ""; }},
      {"a path for a check sum", [&] { version.sClientPkgCRC = "../../" + crc; }},
      {"a local file in place of the store's page",
       [&] { version.iClientPkgSize = 0, version.sUpdateURL = "file:///etc/hostname"; }},
  };
  const auto validVersion = version;
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    version = validVersion;
    web.Put("/new.apk", {{.bytes = newPackage}});
    one.damage();
    CheckForUpdate();
    hand.Press(ok);
    // The next question is whether to try again.
    const auto isQuestionAboutUpdate = testing::Contains(testing::HasSubstr("frogs"));
    ASSERT_TRUE(RunUntil(
        [&] { return testing::Matches(testing::AllOf(Contains(ok), Not(isQuestionAboutUpdate)))(hand.ReadScreen()); }));
    RunFrame(0.5);  // an earlier press would count as a double tap
    hand.Press(cancel);
    EXPECT_THAT(hand.ReadScreen(), isQuestionAboutUpdate);
    RunFrame(0.5);
    hand.Press(cancel);
    EXPECT_THAT(results, ElementsAre(false));
    EXPECT_THAT(calls, IsEmpty());
  }
}

TEST_F(PackageUpdate, UsesThePackageOfAnEarlierRunUnlessItIsDamaged) {
  const std::string unmarked = package + ".uncomment";  // the download, until it gets its mark
  const struct {
    const char* name;
    std::string path, bytes;
    bool isDownloaded;
  } cases[] = {
      {"without its mark", unmarked, newPackage, false},
      {"with half a mark", unmarked, AddChannel(newPackage, mark).substr(0, newPackage.size() + 3), true},
      {"damaged", package, AddChannel(newPackage, mark).replace(100, 1, "?"), true},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    PackageDownloader::Clear();
    FileUtils::CreateDirectory(folder);
    FileUtils::SaveFile(one.path, one.bytes);
    CheckForUpdate();
    hand.Press(ok);
    ExpectInstallation();
    EXPECT_EQ(!web.TakeRequests().empty(), one.isDownloaded);
  }
}

// While the client waits for the reply about updates, it reconnects by itself. Otherwise a lost connection would leave
// the player without a reply.
TEST_F(PackageUpdate, AllowsReconnectsUntilTheServerReplies) {
  NetworkStateHandler& connection = *NetWorkMgr::GetNetStateHandler();
  connection.EnableReconnect = false;  // after a lost connection, the client asks the player first
  // The server doesn't reply until this is called.
  const auto reply = std::exchange(PackageUpdateManager::Send, nullptr);
  for (const bool hasReply : {true, false}) {  // false: the update is cancelled
    CheckForUpdate();
    CheckForUpdate();  // once more, as after a lost connection
    EXPECT_TRUE(connection.EnableReconnect);
    if (hasReply)
      reply({.sCltVersion = Build::versionName});
    else
      PackageUpdateManager::GetModule().Cancel();
    EXPECT_FALSE(connection.EnableReconnect);
  }
}

TEST_F(PackageUpdate, PatchesTheInstalledPackageIfThePatchFits) {
  // Patches and check sums leave out the mark of the installed package.
  const std::string& old = unmarkedOldPackage;
  constexpr uint32_t otherCrc = 5;
  const struct {
    const char* name;
    std::string patch;
    uint32_t expectedCrc;  // of the installed package, as the server knows it
    bool isDownloaded;
  } cases[] = {
      // A patch of one step: 40,000 bytes of the old package from its start on, and then all new bytes that are left
      // (-1).
      {"patched", MakePatch(old, newPackage, {{0, 40'000, -1}}), Crc32(old), false},
      {"patch of another package", MakePatch(newPackage, newPackage, {{0, 40'000, -1}}), Crc32(old), true},
      {"no patch", "", Crc32(old), true},
      {"another package is installed", MakePatch(old, newPackage, {{0, 40'000, -1}}), otherCrc, true},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    PackageDownloader::Clear();
    FileUtils::CreateDirectory(folder);
    FileUtils::SaveFile(pathWithoutEnding + ".patchFile", one.patch);
    results.clear();
    const auto downloader = Make<PackageDownloader>(
        version, [this] { results.push_back(true); }, [](const std::string& why) { ADD_FAILURE() << why; });
    char digits[9];
    std::snprintf(digits, sizeof digits, "%x", one.expectedCrc);
    downloader->CheckLocalPackageCRC(digits);  // starts the patch or the download
    ExpectInstallation();
    EXPECT_EQ(!web.TakeRequests().empty(), one.isDownloaded);
  }
}

TEST_F(PackageUpdate, OpensTheStoresPageWhenTheServerHasNoPackage) {
  version.iClientPkgSize = 0;
  CheckForUpdate();
  EXPECT_THAT(hand.ReadScreen(), Contains("Now with frogs"));
  hand.Press(ok);
  EXPECT_THAT(calls, ElementsAre("phone OpenURL " + version.sUpdateURL));
  EXPECT_THAT(results, ElementsAre(true));
}
