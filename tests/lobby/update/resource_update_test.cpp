// The update of the downloaded bundles, which are files with resources. They come in packs: a full pack replaces all
// bundles, and an increment is added to them. Nothing in the game starts this update.
#include "lobby/update/resource_update.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "app/lobby/update.h"
#include "app/web_server.h"
#include "core/config/frame_application.h"
#include "core/files/file_util.h"
#include "net/qv_network.h"
#include "platform/formats/digest.h"
#include "platform/formats/zip.h"
#include "platform/services/services.h"
#include "proto/zone.h"
#include "resources/bundles/ab_manager.h"
#include "resources/bundles/qv_asset_pool.h"
#include "resources/bundles/qv_enc_util.h"
#include "support/lobby_test.h"
#include "support/patches.h"
#include "support/wait_for.h"

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

namespace {

// The questions after a failed step, and after a download that the web server refuses or answers wrongly: "The update
// has failed. Try again?", "The request has failed, please try again!", "The reply is wrong, please try again!".
constexpr const char *retryText = "游戏数据更新失败,是否重试？", *noReplyText = "网络请求异常，请重试！",
                     *wrongReplyText = "网络响应异常，请重试！";

constexpr const char *ok = "确定", *cancel = "取消";  // buttons

// Version 5 of the bundles is installed, and the server has version 7.
class ResourceUpdate : public LobbyTest {
 protected:
  ResourceUpdate() {
    Clear();
    Save("old_bundle", "old");
    QVAssetPool::Instance().ResourceVersion = 5;
    Offer(7, "full", {{"new_bundle", "new"}});
  }
  ~ResourceUpdate() override {
    ResourceUpdateManager::GetModule().Cancel();
    QVAssetPool::Instance().ResourceVersion = 0;
    Clear();
  }
  void Clear() {
    std::filesystem::remove_all(Folders::persistent + "/AssetBundles");
    std::filesystem::remove_all(FrameApplication::StoragePath() + "ResUpdateCache");
    ResourceUpdateManager::clearConfigFile();  // the list of packs, so that the client requests it
  }
  static std::string Path(const std::string& name) { return ABManager::EXTERNAL_FOLDER() + name; }
  static void Save(const std::string& name, const std::string& bytes) {
    FileUtils::CreateDirectory(ABManager::EXTERNAL_FOLDER());
    FileUtils::SaveFile(Path(name), bytes);
  }
  static std::string Read(const std::string& name) { return FileUtils::getDataFromFile(Path(name)).value_or("none"); }

  // The server has this pack for version 1.0 of the game, which is 1000 in the list of packs. newest: the version of
  // its bundles. kind: "full" or "inc" (an increment). lobby/update/resource_update_config.h explains the list.
  void Offer(int newest, const std::string& kind, const std::vector<ZipFile>& files) {
    OfferArchive(newest, kind, MakeZip(files));
  }
  void OfferArchive(int newest, const std::string& kind, const std::string& bytes) {
    archive = bytes;
    const std::string size = std::to_string(archive.size()), crc = FormatCRC(Crc32(archive));
    list = "[1000]\nResPkgMinVer=1\nResPkgMaxVer=" + std::to_string(newest) + "\nFullResPkgUrl=" + web.Url("/full") +
           "\nFullResPkgCRC=" + crc + "\nFullResPkgSize=" + size + "\n";
    if (kind == "inc")  // from version 5 to version 7
      list += "[5-7]\nBaseGameVer=1000\nIncResPkgUrl=" + web.Url("/inc") + "\nIncResPkgCRC=" + crc +
              "\nIncResPkgSize=" + size + "\n";
    web.Put("/" + kind, {{.bytes = archive}});
    web.Put("/list", {{.bytes = list, .type = "text/plain"}});
    const auto file = Make<TResFileData>();
    constexpr int listOfPacks = 6;
    file->eResType = listOfPacks;
    file->sUrl = web.Url("/list");
    file->iFileSize = int(list.size());
    file->sCRC = FormatCRC(Crc32(list));
    server.GetData<CurrentFiles>().all = {file};
  }
  // An archive whose first file can be unpacked, and the second can't.
  static std::string MakeBrokenArchive() {
    std::string bytes = MakeZip({{"old_bundle", "new"}, {"new_bundle", std::string(100, 'n')}});
    const std::size_t content = bytes.find("new_bundle") + std::string_view("new_bundle").size();  // behind the name
    bytes[content + 2] ^= 1;
    return bytes;
  }
  void StartUpdate() {
    results.clear();
    constexpr int applicationVersion = 1000 * 100'000;  // the last five digits don't matter for the packs
    const auto onServerReply = [](bool) {};
    ResourceUpdateManager::GetModule().CheckResourceUpdate([this](bool changed) { results.push_back(changed); },
                                                           onServerReply, applicationVersion);
  }
  bool RunUntil(const std::function<bool()>& condition) {
    return WaitFor(condition, [this] { SleepBriefly(), RunFrame(); });
  }
  bool WaitForText(const std::string& text) {
    return RunUntil([&] { return testing::Matches(Contains(text))(hand.ReadScreen()); });
  }
  bool WaitForResult(bool changed) {
    return RunUntil([this] { return !results.empty(); }) && results == std::vector{changed};
  }

  WebServer web;
  std::string archive, list;  // as the web server has them
  std::vector<bool> results;  // one for each ended update; true: there are new bundles now
};

}  // namespace

TEST_F(ResourceUpdate, ReplacesTheOldBundlesByAFullPackOnce) {
  StartUpdate();
  EXPECT_TRUE(WaitForResult(true));
  EXPECT_EQ(Read("new_bundle"), "new");
  EXPECT_EQ(Read("old_bundle"), "none");
  EXPECT_THAT(web.TakeRequests(), Contains(testing::StartsWith("/full")));
  StartUpdate();
  EXPECT_TRUE(WaitForResult(false));
  EXPECT_THAT(web.TakeRequests(), Not(Contains(testing::StartsWith("/full"))));
}

TEST_F(ResourceUpdate, AddsAnIncrementAndRemovesTheBundlesThatItLists) {
  Save("kept_bundle", "kept");
  const std::filesystem::path outside = Folders::persistent + "/outside";  // a file that is no bundle
  FileUtils::SaveFile(outside.string(), "mine");
  const std::string wayOut = outside.lexically_relative(ABManager::EXTERNAL_FOLDER()).string();
  ASSERT_EQ(Read(wayOut), "mine");
  Offer(7, "inc", {{"new_bundle", "new"}, {"remove.txt", "old_bundle\n" + wayOut + "\nnobody\n"}});
  StartUpdate();
  EXPECT_TRUE(WaitForResult(true));
  EXPECT_EQ(Read("new_bundle"), "new");
  EXPECT_EQ(Read("kept_bundle"), "kept");
  EXPECT_EQ(Read("old_bundle"), "none");
  EXPECT_EQ(Read("remove.txt"), "none");
  EXPECT_EQ(Read(wayOut), "mine");
  FileUtils::Delete(outside.string());
}

TEST_F(ResourceUpdate, ReplacesBundlesThatAreOlderThanTheBeginningOfTheIncrement) {
  QVAssetPool::Instance().ResourceVersion = 4;
  Offer(7, "inc", {{"new_bundle", "new"}});  // the changes from version 5 to 7
  web.Put("/full", {{.bytes = archive}});
  StartUpdate();
  EXPECT_TRUE(WaitForResult(true));
  EXPECT_THAT(web.TakeRequests(), Contains(testing::StartsWith("/full")));
  EXPECT_EQ(Read("old_bundle"), "none");
}

TEST_F(ResourceUpdate, AsksForARestartAfterNewCode) {
  static std::vector<std::string> calls;
  HeadlessServices::onCall = [](std::string call) { calls.push_back(std::move(call)); };
  Offer(7, "inc", {{"AssemblyFile", "code"}});  // the phone runs this code after the restart
  StartUpdate();
  EXPECT_TRUE(WaitForText("更新完成,请重启游戏"));  // "the update is complete, please restart"
  EXPECT_EQ(FileUtils::getDataFromFile(GameEnvironment::AssemblyPath()), "code");
  EXPECT_EQ(Read("AssemblyFile"), "none");
  hand.Press(ok);
  EXPECT_THAT(calls, Contains("phone Restart 0"));  // without a delay
  HeadlessServices::onCall = nullptr;
  FileUtils::Delete(GameEnvironment::AssemblyPath());
}

TEST_F(ResourceUpdate, KeepsTheBundlesWhenThereIsNoNewerVersion) {
  const struct {
    const char* name;
    int installed, newest;
  } cases[] = {
      {"the same", 7, 7},
      {"older", 7, 6},
      {"the installed version is unknown", 0, 7},  // 0: the game came without bundles, so it needs none
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    QVAssetPool::Instance().ResourceVersion = one.installed;
    Offer(one.newest, "full", {{"new_bundle", "new"}});
    StartUpdate();
    EXPECT_TRUE(WaitForResult(false));
    EXPECT_EQ(Read("old_bundle"), "old");
  }
}

TEST_F(ResourceUpdate, KeepsTheOldBundlesAndOffersToTryAgainWhenAPackIsDamaged) {
  const struct {
    const char* name;
    std::function<void()> damage;
    const char* question = retryText;
  } cases[] = {
      {"missing", [&] { web.Put("/full", {{.status = 404}}); }, noReplyText},
      {"other bytes", [&] { web.Put("/full", {{.bytes = std::string(archive.size(), 'x')}}); }, wrongReplyText},
      {"no archive", [&] { OfferArchive(7, "full", "no archive"); }},
      {"half an archive", [&] { OfferArchive(7, "inc", MakeBrokenArchive()); }},
      {"no list", [&] { web.Put("/list", {{.status = 404}}); }, noReplyText},
      {"no check sum of the list", [&] { server.GetData<CurrentFiles>().all.front()->sCRC = "none"; }},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    ResourceUpdateManager::clearConfigFile();
    Offer(7, "full", {{"new_bundle", "new"}});
    one.damage();
    StartUpdate();
    EXPECT_TRUE(WaitForText(one.question));
    EXPECT_EQ(Read("old_bundle"), "old");
    hand.Press(ok);  // closes the question, and tries again
    EXPECT_TRUE(WaitForText(one.question));
    RunFrame(0.5);  // an earlier press would count as a double tap
    hand.Press(cancel);
    EXPECT_THAT(results, ElementsAre(false));
    EXPECT_FALSE(FileUtils::IsExistsDirectory(FrameApplication::StoragePath() + "ResUpdateCache"));
    const std::filesystem::directory_iterator bundles(Folders::persistent + "/AssetBundles");
    EXPECT_EQ(std::distance(begin(bundles), end(bundles)), 1);  // the folder of the bundles, and no temporary one
  }
}

TEST_F(ResourceUpdate, InstallsThePackAtTheSecondAttempt) {
  web.Put("/full", {{.status = 404}, {.bytes = archive}});
  StartUpdate();
  EXPECT_TRUE(WaitForText(noReplyText));
  hand.Press(ok);
  EXPECT_TRUE(WaitForResult(true));
}

TEST_F(ResourceUpdate, ShowsTheSizeBeforeItDownloads) {
  QVAssetPool::Instance().ResourceVersion = 7;  // so the client only reads the list of packs
  constexpr std::size_t KiB = 1024;
  const std::pair<std::size_t, const char*> sizes[] = {
      {3 * KiB * KiB, "3MB"}, {300 * KiB, "0.3MB"}, {50 * KiB, "0.05MB"}};
  for (const auto& [size, text] : sizes) {
    Offer(7, "full", {{"new_bundle", RandomData(size, 1)}});
    StartUpdate();
    EXPECT_TRUE(WaitForResult(false));
    ResourceUpdateManager::GetModule().ShowTips();
    EXPECT_TRUE(WaitForText(std::string("需要下载") + text + "的游戏资源,是否继续？"));  // "download …?"
    hand.Press(cancel);
  }
  EXPECT_EQ(Read("new_bundle"), "none");
  ResourceUpdateManager::GetModule().ShowTips();
  RunFrame();
  hand.Press(ok);
  EXPECT_TRUE(RunUntil([] { return Read("new_bundle") == RandomData(50 * KiB, 1); }));
}

TEST_F(ResourceUpdate, FindsOutWhetherAVersionIsRequired) {
  StartUpdate();
  EXPECT_TRUE(WaitForResult(true));  // version 7 is installed now
  ResourceUpdateManager& manager = ResourceUpdateManager::GetModule();
  // "1000:8" means that version 1000 of the game needs version 8 of the bundles.
  const auto needsNewerBundles = [&](const char* versions) { return manager.CheckResourceCRC(versions); };
  for (const char* const text : {"", "1000:7", "1001:9", "x,1000:8:1", "1000:none"})
    EXPECT_FALSE(needsNewerBundles(text)) << text;
  EXPECT_TRUE(needsNewerBundles("999:1,,1000:8"));
}
