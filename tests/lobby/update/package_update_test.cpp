// The update of the application: the client downloads a package, and the phone installs it. A package is a zip archive,
// and its end has the mark of the store that it comes from: a comment, which patches and check sums leave out.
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
    // The server replies at once.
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
    PackageUpdateManager::GetModule().CheckPackageUpdate([this](bool done) { results.push_back(done); },
                                                         [this](bool) { ++messageCount; });
    RunFrame();
  }
  bool RunUntil(const std::function<bool()>& condition) {
    return WaitFor(condition, [this] { SleepBriefly(), RunFrame(); });
  }
  std::string InstallerCall() const { return "phone InstallPackage " + package; }
  bool WaitUntilInstalled() {
    return RunUntil([this] { return !results.empty(); }) && results == std::vector{true} &&
           std::exchange(calls, {}) == std::vector{InstallerCall()} &&
           FileUtils::getDataFromFile(package) == AddChannel(newPackage, "channel 7");
  }

  static constexpr const char *ok = "确定", *cancel = "取消";  // buttons
  static inline std::vector<std::string> calls;                // of the phone's functions
  WebServer web;
  const std::string installedPackage = AddChannel(MakeZip({{"code", RandomData(50'000, 1), {}}}), "channel 7"),
                    newPackage = MakeZip({{"code", RandomData(60'000, 1), {}}}),
                    crc = ToHex(BigEndian(Crc32(newPackage)));
  const std::string folder = FrameApplication::StoragePath() + "PkgUpgradeCache/",
                    package = folder + ToHex(BigEndian(Crc32(newPackage)), true) + ".apk";
  GameClient::TPkgVerConfigRsp version;  // the server's reply
  std::vector<bool> results;             // what onComplete got
  int messageCount = 0;                  // calls of onGetMssage

 private:
  static std::string BigEndian(uint32_t number) {
    return {char(number >> 24), char(number >> 16), char(number >> 8), char(number)};
  }
};

}  // namespace

TEST_F(PackageUpdate, InstallsTheNewPackageWithTheOldOnesMark) {
  CheckForUpdate();
  EXPECT_EQ(messageCount, 1);
  EXPECT_THAT(hand.ReadScreen(), Contains("Now with frogs\r\n更新包大小：0.1MB"));  // the news, and the package's size
  hand.Press(ok);
  EXPECT_TRUE(WaitUntilInstalled());
  web.TakeRequests();
  CheckForUpdate();
  hand.Press(ok);
  EXPECT_TRUE(WaitUntilInstalled());
  EXPECT_THAT(web.TakeRequests(), IsEmpty());  // it was in the folder already
}

TEST_F(PackageUpdate, LetsThePlayerSkipOnlyOptionalUpdates) {
  CheckForUpdate();
  hand.Press(cancel);
  EXPECT_THAT(results, ElementsAre(false));
  version.iUpdateFlag = E_CLIENT_VERSION_UPDATE_TYPE_FORCE;
  CheckForUpdate();
  hand.Press(cancel);
  EXPECT_THAT(results, IsEmpty());
  hand.Press(ok);
  EXPECT_TRUE(WaitUntilInstalled());
  constexpr int unknownFlag = 9;
  for (const int flag : {int(E_CLIENT_VERSION_UPDATE_TYPE_NO), unknownFlag}) {
    version.iUpdateFlag = flag;
    CheckForUpdate();
    EXPECT_THAT(results, ElementsAre(false));
  }
  EXPECT_FALSE(FileUtils::Exists(package));
  PackageUpdateManager::GetModule().parse_Pkg_Download_Rsp(version);  // a reply without a request
  EXPECT_THAT(results, ElementsAre(false));
}

TEST_F(PackageUpdate, InstallsNothingWhenThePackageIsMissingOrDamaged) {
  const struct {
    const char* name;
    std::function<void()> damage;
  } cases[] = {
      {"missing", [&] { web.Put("/new.apk", {{.status = 404}}); }},
      {"other bytes", [&] { web.Put("/new.apk", {{.bytes = std::string(newPackage.size(), 'x')}}); }},
      {"no check sum", [&] { version.sClientPkgCRC = ""; }},
      {"a path for a check sum", [&] { version.sClientPkgCRC = "../../" + crc; }},
      {"a file for a page", [&] { version.iClientPkgSize = 0, version.sUpdateURL = "file:///etc/hostname"; }},
  };
  const auto validVersion = version;
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    version = validVersion;
    one.damage();
    CheckForUpdate();
    hand.Press(ok);
    EXPECT_TRUE(
        RunUntil([&] { return testing::Matches(Not(Contains(testing::HasSubstr("frogs"))))(hand.ReadScreen()); }));
    EXPECT_TRUE(RunUntil([&] { return testing::Matches(Contains(ok))(hand.ReadScreen()); }));
    hand.Press(cancel);  // doesn't try again: the first question follows
    hand.Press(cancel);
    EXPECT_THAT(results, ElementsAre(false));
    EXPECT_THAT(calls, IsEmpty());
  }
}

TEST_F(PackageUpdate, UsesThePackageOfAnEarlierRunUnlessItIsDamaged) {
  const std::string unmarked = package + ".uncomment";
  const struct {
    const char* name;
    std::string path, bytes;
    bool isDownloaded;
  } cases[] = {
      {"without its mark", unmarked, newPackage, false},
      {"with half a mark", unmarked, AddChannel(newPackage, "channel 7").substr(0, newPackage.size() + 3), true},
      {"damaged", package, AddChannel(newPackage, "channel 7").replace(100, 1, "?"), true},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    PackageDownloader::Clear();
    FileUtils::CreateDirectory(folder);
    FileUtils::SaveFile(one.path, one.bytes);
    CheckForUpdate();
    hand.Press(ok);
    EXPECT_TRUE(WaitUntilInstalled());
    EXPECT_EQ(!web.TakeRequests().empty(), one.isDownloaded);
  }
}

TEST_F(PackageUpdate, AllowsReconnectsUntilTheServerReplies) {
  NetworkStateHandler& connection = *NetWorkMgr::GetNetStateHandler();
  connection.EnableReconnect = false;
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
  // The installed package without its mark, which has 9 bytes. The patch's path ends with ".patchFile" in place of
  // ".apk".
  const std::string old = AddChannel(installedPackage.substr(0, installedPackage.size() - 9), ""),
                    patch = package.substr(0, package.size() - 4) + ".patchFile";
  constexpr uint32_t otherCrc = 5;
  const struct {
    const char* name;
    std::string patch;
    uint32_t expectedCrc;  // of the installed package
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
    FileUtils::SaveFile(patch, one.patch);
    results.clear();
    const auto downloader = Make<PackageDownloader>(
        version, [this] { results.push_back(true); }, [](const std::string& why) { ADD_FAILURE() << why; });
    char digits[9];
    std::snprintf(digits, sizeof digits, "%x", one.expectedCrc);
    downloader->CheckLocalPackageCRC(digits);
    EXPECT_TRUE(WaitUntilInstalled());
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
