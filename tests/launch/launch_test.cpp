// The client from its start to the login window, and the download of new tables before the login. A process keeps its
// tables until it downloads others. So each start of the client has a process of its own, as on a phone, and nothing
// else in this program may load tables.
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <random>

#include "app/hand.h"
#include "app/lobby/lobby_server.h"
#include "app/lobby/update.h"
#include "app/web_server.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/sync/state_hash.h"
#include "battle/world/config_mgr.h"
#include "battle/world/solo_world.h"
#include "battle/world/world_mgr.h"
#include "boot/cores/m_logic_core.h"
#include "boot/launchers.h"
#include "boot/scenes.h"
#include "config/content_writer.h"
#include "config/data_table_mgr.h"
#include "core/config/build.h"
#include "core/config/frame_application.h"
#include "core/config/frame_config.h"
#include "core/config/frame_game_config.h"
#include "core/files/file_util.h"
#include "lobby/bag/neutral_module.h"
#include "lobby/login/login_module.h"
#include "lobby/update/package_update.h"
#include "lobby/update/update_controller.h"
#include "net/proto_controller.h"
#include "platform/clock.h"
#include "platform/engine/assets.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/formats/digest.h"
#include "platform/formats/zip.h"
#include "platform/net/http_stream.h"
#include "platform/text.h"
#include "resources/bundles/qv_enc_util.h"
#include "resources/resource_manager.h"
#include "shell/app/game_boot.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/sample_game.h"
#include "support/table_rows.h"
#include "support/wait_for.h"
#include "ui/framework/app_panel.h"

using testing::AllOf;
using testing::AnyOf;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

constexpr int newMonster = 119901;  // a monster that only the new tables have
std::string NewRows() {
  return TableRow("Character_Char", {{"iID", newMonster}, {"iHP", 100}, {"iReadCollider", 1}}) +
         TableRow("Soldier_soldier", {{"iCharID", newMonster}});
}

// The food of the hens, in the old and in the new tables. With wheat, the player catches a hen in 100 % of the cases,
// and then in 50 %. Both cells have the same length, since the file of the tables also stores lengths.
constexpr std::string_view oldFoodCell = "2;30201;1;100", newFoodCell = "2;30201;1;050";

constexpr const char *ok = "确定", *cancel = "取消", *logIn = "登录";  // buttons
constexpr int64_t uin = 77;                                            // the player's account
constexpr int64_t gigabyte = 1 << 30;

// The new monster's collider, a broad capsule. Colliders come with the client, and only the rest of a new monster with
// the tables. Lengths are in mm.
std::string ColliderFile() {
  constexpr int capsule = 1, centerX = 0, centerY = 500, centerZ = 0, radius = 1500, length = 1000, unused = 1500;
  std::string file;
  for (const int number : {capsule, centerX, centerY, centerZ, radius, length, unused})
    file.append(reinterpret_cast<const char*>(&number), sizeof number);
  return file;
}

std::string Zip(const std::vector<std::pair<std::string, std::string>>& files) {  // names and contents
  std::vector<ZipFile> entries;
  for (const auto& [name, bytes] : files) entries.push_back({name, bytes, DateTime()});
  return MakeZip(entries);
}

// A client that shows its login window, and loads its tables itself. LobbyPlayer has those of the sample game.
struct Client {
  struct Options {
    Records<TResFileData> offeredFiles;        // by the lobby, as the newest ones
    std::string package = SampleGameFolder();  // the files that are installed with the client
    bool isLobbyClosed = false;                // the lobby closes each new connection
  };
  Client() : Client(Options()) {}
  explicit Client(const Options& options) {
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};
    RegisterFeatures(lobby);
    lobby.GetData<CurrentFiles>().all = options.offeredFiles;
    lobby.closesNewConnections = options.isLobbyClosed;
    FrameGameConfig::releaseSvr = {"127.0.0.1", lobby.port};
    SceneLauncher::SelectThreadMode = eDemoThreadMode::LMN;
    Assets::SetRoot(options.package);
    Assets::AddFile(ConfigMgr::ColliderCfgPath + std::to_string(newMonster), ColliderFile());
    RegisterScenes();
    Scenes::Load("Boot");
    RunFrame();
    RecordFailures();  // again: the client's log has replaced the handler of main()
  }
  ~Client() { Engine::Quit(); }  // the process ends right after it
  void RunFrame() {
    SleepBriefly();               // downloads take real time
    clock.AdvanceNs(33'000'000);  // 0.033 s
    MLogicCore::RunUntilIdle();
    lobby.PollUntilIdle();
    Engine::RunFrame();
    MLogicCore::RunUntilIdle();
  }
  void RunSeconds(double seconds) {
    for (double passed = 0; passed < seconds; passed += 0.033) RunFrame();
  }
  bool RunUntil(const std::function<bool()>& condition) {
    return WaitFor(condition, [this] { RunFrame(); });
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  static bool HasNewData() { return bool(DataTableMgr::Instance().Find<TCharacter_Char>(newMonster)); }
  bool ReachesLogin() {
    return RunUntil([] { return IsOpen(PanelType::WindowID_Login); }) && !IsOpen(PanelType::WindowID_DataTableUpdate);
  }
  void EnterTown() {
    Login_Module::Uin = uin;  // as after a login
    CGameBoot::Instance()->EnterToLobby();
    EXPECT_TRUE(RunUntil([] { return !CGameBoot::Instance()->IsSwitching() && !IsOpen(PanelType::WindowID_Loading); }));
  }

  void LogOut() {
    Login_Module::GetModule().LogOut();
    RunFrame();
  }
  void Retry() { hand.Press(ok); }  // after a failure, the client asks the player whether to try again

  ManualClock clock{DateTime::Of(2026, 5, 1).ticks};
  LobbyServer lobby;
  Hand hand{[this] { RunFrame(); }};
};

class Launch : public testing::Test {
 protected:
  Launch() {
    RemoveDownloads();
    Assets::SetRoot(SampleGameFolder());
    newTables = Assets::ReadBytes(FrameApplication::DATATABLE_FILE_PATH_LOCAL).value() + WriteConfigBlob(NewRows());
    newTables.replace(newTables.find(oldFoodCell), oldFoodCell.size(), newFoodCell);
    std::string padding(3 << 20, '\0');  // makes the download large enough to see its progress
    std::mt19937 random(7);
    for (char& byte : padding) byte = char(random());
    archive = Zip({{"data.bytes", newTables}, {"padding", padding}});
  }
  void RemoveDownloads() const {
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
  }
  // Lets the web server send this for the new tables. It starts if it doesn't run yet.
  void SetDownload(const WebServer::PreparedReply& reply) {
    if (!web) web = std::make_unique<WebServer>();
    web->Put("/data.zip", {reply});
    url = web->Url("/data.zip");
  }
  // Runs the steps in a process of their own. Its failures are those of the test. Unless the steps set another
  // download, the web server sends `archive`.
  template <class Steps>
  pid_t StartProcess(const Steps& steps) {
    const pid_t process = fork();
    if (process != 0) return process;
    if (url.empty()) SetDownload({.bytes = archive});
    Folders::persistent = folder;
    try {
      steps();
    } catch (const std::exception& failure) { ADD_FAILURE() << failure.what(); }
    for (const std::string& failure : TakeFailures()) ADD_FAILURE() << failure;
    web = nullptr;  // ends its threads
    std::fflush(nullptr);
    _exit(HasFailure() ? 1 : 0);
  }
  static void WaitForProcess(pid_t process) {
    int status = 0;
    waitpid(process, &status, 0);
    EXPECT_EQ(status, 0);
  }
  template <class Steps>
  void RunInProcess(const Steps& steps) {
    WaitForProcess(StartProcess(steps));
  }

  Ref<TResFileData> NewTablesFile() const {  // as the lobby describes it
    const auto file = Make<TResFileData>();
    file->eResType = E_RES_PKG_TYPE_CONF;
    file->sUrl = url;
    file->iFileSize = int(archive.size());
    file->sZipCRC = LowerCaseCRC(Crc32(archive));
    file->sCRC = LowerCaseCRC(Crc32(newTables));
    return file;
  }
  Ref<TResFileData> MissingTablesFile() const {  // other tables, which can't be downloaded
    const auto file = NewTablesFile();
    file->sCRC = "1";
    file->sUrl = "http://127.0.0.1:1/gone";
    return file;
  }
  static std::string LowerCaseCRC(uint32_t crc) {
    char text[9];
    std::snprintf(text, sizeof text, "%08x", crc);
    return text;
  }
  // The files in the folder of the downloaded tables.
  std::vector<std::string> StoredFiles() const {
    const std::filesystem::path tables = folder + "/tulk/ClientDataTable";
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(tables)) {
      if (!entry.is_directory()) names.push_back(entry.path().lexically_relative(tables).string());
    }
    return names;
  }

  const std::string folder = Folders::persistent + "/launch";
  std::unique_ptr<WebServer> web;  // each process has its own. Null in the test itself: a fork would lose its threads
  std::string url;
  std::string newTables, archive;  // `archive` has these tables
};

constexpr const char* noReplyText = "服务器没有响应,请重试";  // "the server doesn't reply, try again"

}  // namespace

TEST_F(Launch, ShowsNoMoreProgressThanASmallDownloadHas) {
  RunInProcess([&] {
    archive = Zip({{"data.bytes", newTables}});
    SetDownload({.bytes = archive, .holdsBody = true});
    Client client({.offeredFiles = {NewTablesFile()}});
    EXPECT_TRUE(client.RunUntil([&] {
      return std::ranges::any_of(client.hand.ReadScreen(),
                                 [](const std::string& text) { return text.starts_with("正在更新 0.02MB/0.02MB"); });
    }));
  });
}

TEST_F(Launch, DownloadsNewTablesOnceAndShowsTheProgress) {
  RunInProcess([&] {
    SetDownload({.bytes = archive, .holdsBody = true});
    Client client({.offeredFiles = {NewTablesFile()}});
    const auto showsProgress = [&] {  // "updating: 0.1 MB of 3.…"
      return std::ranges::any_of(client.hand.ReadScreen(),
                                 [](const std::string& text) { return text.starts_with("正在更新 0.1MB/3."); });
    };
    EXPECT_TRUE(client.RunUntil(showsProgress));
    EXPECT_FALSE(Client::HasNewData());
    web->ReleaseBodies();
    EXPECT_TRUE(client.ReachesLogin());
    EXPECT_TRUE(Client::HasNewData());
    EXPECT_THAT(StoredFiles(), ElementsAre("china/data.bytes"));  // nothing else stays of the archive
  });
  RunInProcess([&] {
    Client client({.offeredFiles = {NewTablesFile()}});
    EXPECT_TRUE(Client::HasNewData());
    EXPECT_TRUE(client.ReachesLogin());
    EXPECT_THAT(web->TakeRequests(), IsEmpty());
  });
}

TEST_F(Launch, UsesThePackedTablesWithoutADownloadWhenAnUpdateOfTheApplicationHasBroughtThem) {
  RunInProcess([&] {
    Client client({.offeredFiles = {NewTablesFile()}});
    EXPECT_TRUE(client.ReachesLogin());
  });
  RunInProcess([&] {
    const auto packedTables = NewTablesFile();
    packedTables->sCRC = LowerCaseCRC(Crc32(Assets::ReadBytes(FrameApplication::DATATABLE_FILE_PATH_LOCAL).value()));
    Client client({.offeredFiles = {packedTables}});
    EXPECT_TRUE(Client::HasNewData());  // from the download of the last start
    EXPECT_TRUE(client.ReachesLogin());
    EXPECT_FALSE(Client::HasNewData());
    EXPECT_THAT(StoredFiles(), IsEmpty());
    EXPECT_THAT(web->TakeRequests(), IsEmpty());
  });
}

TEST_F(Launch, OffersToRetryOverTheLoginWhenTheTablesCannotBeLoaded) {
  const std::string otherData = Zip({{"data.bytes", newTables + " "}}), noData = Zip({{"a", "b"}});
  std::string damaged = archive;
  damaged[damaged.size() / 2] ^= 1;
  std::string badlyPacked = Zip({{"data.bytes", newTables}, {"padding", std::string(100, 'n')}});
  constexpr int nameLength = 7;
  badlyPacked[badlyPacked.find("padding") + nameLength + 2] ^= 1;  // the third of its packed bytes
  const std::string largeUnpacked = Zip({{"data.bytes", newTables}, {"padding", std::string(8 << 20, 'n')}});
  static int64_t freeBytes;  // on the device. Static, since GetAvailableSize takes a function without captures
  const struct {
    const char* name;
    WebServer::PreparedReply reply;
    std::string archive;  // the lobby names its size and check sum
    // If the download fails, the text says why.
    const char* question = "游戏数据更新失败,是否重试？";  // "the update has failed, try again?"
    int64_t freeBytes = gigabyte;
  } cases[] = {
      {"missing", {.status = 404}, archive, "网络请求异常，请重试！"},                            // "bad request"
      {"damaged", {.bytes = damaged}, archive, "网络响应异常，请重试！"},                         // "bad reply"
      {"cut off", {.bytes = archive, .closesAfterBytes = 0}, archive, "网络多次异常，请重试！"},  // "too many errors"
      {"never coming", {.neverReplies = true}, archive, "网络多次异常，请重试！"},
      {"no archive", {.bytes = newTables}, newTables},
      {"packed badly", {.bytes = badlyPacked}, badlyPacked},
      {"with other data", {.bytes = otherData}, otherData},
      {"without data", {.bytes = noData}, noData},
      // "Not enough space, remove 3 MB", and 8 MB. The text names the size of the file, and not what is missing of it
      {"too large", {.bytes = archive}, archive, "存储空间不足,请清理3M以上，然后重试！", 1 << 20},
      {"too large unpacked", {.bytes = largeUnpacked}, largeUnpacked, "存储空间不足,请清理8M以上，然后重试！", 1 << 20},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    RemoveDownloads();
    RunInProcess([&] {
      SetDownload(one.reply);
      freeBytes = one.freeBytes;
      Native::GetAvailableSize = [](const std::string&) { return freeBytes; };
      const auto usualTimeout = HttpStream::dataTimeout;
      if (one.reply.neverReplies) HttpStream::dataTimeout = std::chrono::milliseconds(20);
      const auto file = NewTablesFile();
      file->iFileSize = int(one.archive.size());
      file->sZipCRC = LowerCaseCRC(Crc32(one.archive));
      Client client({.offeredFiles = {file}});
      EXPECT_TRUE(client.ReachesLogin());
      EXPECT_THAT(client.hand.ReadScreen(), AllOf(Contains(one.question), Contains(logIn)));
      EXPECT_FALSE(Client::HasNewData());
      client.Retry();
      EXPECT_THAT(client.hand.ReadScreen(), Not(Contains(one.question)));
      EXPECT_TRUE(client.RunUntil([&] { return testing::Matches(Contains(one.question))(client.hand.ReadScreen()); }));
      // Only a part of a download may stay, so that the next attempt can go on with it.
      EXPECT_THAT(StoredFiles(), Each(AnyOf(EndsWith(".ccfg"), EndsWith(".ctmp"))));

      // If the lobby has named the right archive, the next attempt can succeed.
      if (one.archive != archive) return;
      HttpStream::dataTimeout = usualTimeout;
      freeBytes = gigabyte;
      SetDownload({.bytes = archive});
      client.Retry();
      EXPECT_TRUE(client.RunUntil([] { return Client::HasNewData(); }));
      EXPECT_THAT(client.hand.ReadScreen(), AllOf(Not(Contains(one.question)), Contains(logIn)));
    });
  }
}

// The lobby may have withdrawn the tables that could not be downloaded.
TEST_F(Launch, RequestsTheListAgainWhenThePlayerRetries) {
  RunInProcess([&] {
    SetDownload({.status = 404});
    Client client({.offeredFiles = {NewTablesFile()}});
    EXPECT_TRUE(client.ReachesLogin());
    const auto failsAgain = [&] {
      client.Retry();
      client.RunSeconds(1);
      return Client::IsOpen(PanelType::WindowID_CommonPopPanel);
    };
    client.lobby.RefuseNext(E_MSG_ID::E_MSG_ID_RES_DOWNLOAD, E_SVR_RET_FAILED);
    web->TakeRequests();
    EXPECT_TRUE(failsAgain());
    client.lobby.dropsReplies = true;
    client.Retry();
    client.RunSeconds(0.5);
    client.lobby.dropsReplies = false;
    client.lobby.DisconnectAll();
    client.RunSeconds(3);
    EXPECT_TRUE(Client::IsOpen(PanelType::WindowID_CommonPopPanel));
    // "Not found" means that there are no new tables any more, so the player has all he needs.
    client.lobby.RefuseNext(E_MSG_ID::E_MSG_ID_RES_DOWNLOAD, E_SVR_RET_RES_FILE_NOT_FOUND);
    EXPECT_FALSE(failsAgain());
    EXPECT_THAT(web->TakeRequests(), IsEmpty());  // without a list, nothing is downloaded
  });
}

// The player tries again, and corrects his password before the list has come. The login begins a new connection, on
// which the client has to request the list again. Otherwise he would play with the old tables.
TEST_F(Launch, LoadsNewTablesThoughThePlayerLogsInDuringTheRetry) {
  RunInProcess([&] {
    Client client({.offeredFiles = {MissingTablesFile()}});
    EXPECT_TRUE(client.ReachesLogin());
    client.lobby.GetData<CurrentFiles>().all = {NewTablesFile()};
    const auto sendLogin = [](const std::string& password) {
      Login_Module::GetModule().SendLoginReq("player_1", password, E_LOGIN_TYPE_USERNAME);
    };
    sendLogin("wrong");
    client.RunSeconds(1);
    client.lobby.quirks.maxReplySeconds = 1;
    client.Retry();
    sendLogin("password");  // while the request for the list of files is pending
    EXPECT_TRUE(client.RunUntil([] { return Client::HasNewData(); }));
  });
}

// The player downloads new tables in the town. The client would load them after the log-out, but then the lobby names
// others, which can't be downloaded. Back in the town, he tries again. The lobby names the tables that are on the
// device already, and the client must not load them here.
TEST_F(Launch, LoadsNoTablesIntoTheTownWhenARetryFindsNothingNew) {
  RunInProcess([&] {
    SetDownload({.status = 404});
    Client client({.offeredFiles = {NewTablesFile()}});
    EXPECT_TRUE(client.ReachesLogin());
    client.EnterTown();
    SetDownload({.bytes = archive});
    client.Retry();
    EXPECT_TRUE(client.RunUntil([] { return FileUtils::Exists(FrameApplication::DATATABLE_FILE_PATH()); }));
    client.RunSeconds(1);
    client.lobby.GetData<CurrentFiles>().all = {MissingTablesFile()};
    client.LogOut();
    EXPECT_TRUE(client.ReachesLogin());
    client.lobby.GetData<CurrentFiles>().all = {NewTablesFile()};
    client.EnterTown();
    EXPECT_TRUE(Client::IsOpen(PanelType::WindowID_CommonPopPanel));
    while (Client::IsOpen(PanelType::WindowID_CommonPopPanel)) client.hand.Press(ok);  // also "you are logged out"
    client.RunSeconds(1);
    EXPECT_FALSE(Client::HasNewData());
  });
}

// The phone's storage may have a damaged place. Without a new download, the player would never get to the login again.
TEST_F(Launch, DownloadsTheTablesAgainWhenTheStoredOnesCannotBeRead) {
  RunInProcess([&] {
    const std::string stored = FrameApplication::DATATABLE_FILE_PATH();
    std::filesystem::create_directories(std::filesystem::path(stored).parent_path());
    // This file of the system ends before its size, as if the rest couldn't be read.
    std::filesystem::create_symlink("/sys/devices/system/cpu/online", stored);
    Client client({.offeredFiles = {NewTablesFile()}});
    EXPECT_TRUE(client.ReachesLogin());
    EXPECT_TRUE(Client::HasNewData());
  });
}

TEST_F(Launch, StartsWheneverTheClientWasKilledBefore) {
  // One web server for all clients: each goes on with a part of an earlier download only if it has the same address.
  // The server's process sends the address through a pipe.
  int pipeEnds[2];
  ASSERT_EQ(pipe(pipeEnds), 0);
  const pid_t server = StartProcess([&] {
    if (write(pipeEnds[1], url.data(), url.size()) > 0) pause();
  });
  char address[100];
  url.assign(address, std::size_t(std::max<ssize_t>(read(pipeEnds[0], address, sizeof address), 0)));
  const std::string tables = folder + "/tulk/ClientDataTable/china/", data = tables + "data.bytes";
  int unfinishedUpdates = 0;
  // The time from the first written part of the archive until the client is killed. A whole update takes 20 ms or more.
  for (const int milliseconds : {0, 1, 3, 6, 10, 15, 25, 50, 100, 200}) {
    const pid_t process = StartProcess([&] {
      Client client({.offeredFiles = {NewTablesFile()}});
      std::thread([=] {
        // On a busy machine, the update may be over before this thread looks for the first time.
        WaitFor([&] { return FileUtils::Exists(tables + "all_table_data.zip.ctmp") || FileUtils::Exists(data); });
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
        kill(getpid(), SIGKILL);
      }).detach();
      client.RunUntil([] { return false; });
    });
    waitpid(process, nullptr, 0);
    if (FileUtils::Exists(data)) {
      EXPECT_TRUE(FileUtils::getDataFromFile(data) == newTables);
      std::filesystem::remove_all(tables);  // the next client has to download them again
    } else {
      unfinishedUpdates += !StoredFiles().empty();
    }
  }
  EXPECT_GT(unfinishedUpdates, 0);
  RunInProcess([&] {
    Client client({.offeredFiles = {NewTablesFile()}});
    EXPECT_TRUE(client.ReachesLogin());
    EXPECT_TRUE(Client::HasNewData());
  });
  kill(server, SIGKILL);
  waitpid(server, nullptr, 0);
  close(pipeEnds[0]), close(pipeEnds[1]);
}

TEST_F(Launch, GivesTheSameBattleAfterADownloadAndAfterARestart) {
  const auto play = [&](const std::string& resultFile, bool hasNewTablesAtStart) {
    Client client({.offeredFiles = {NewTablesFile()}});
    EXPECT_TRUE(client.ReachesLogin());
    // What the client has read from the old tables is read again.
    EXPECT_TRUE(ConfigMgr::Get().GetColliderData(newMonster));
    EXPECT_EQ(Neutral_Module::CatchCondis[monsters::hen].GetCatchPRbyFeedID(items::wheat), 50);
    Login_Module::Uin = uin;
    FrameSyncMgr::battleSeed = 17;
    CGameBoot::Instance()->EnterToBattle();
    EXPECT_TRUE(client.RunUntil([] { return !CGameBoot::Instance()->IsSwitching(); }));
    client.RunSeconds(3);
    DoInSoloWorld([] {
      WorldMgr& world = *WorldMgr::Get();
      world.CreateEntity<MonsterEntity>(newMonster, world.EntHost()->Position(), Rotation::identity);
    });
    constexpr int lastTick = 300;  // 20 s
    EXPECT_TRUE(client.RunUntil([] { return WorldMgr::Get()->CurTick >= lastTick; }));
    EXPECT_GT(std::ranges::count(WorldMgr::Get()->GetMonsters(), newMonster, &BaseEntity::IDType), 0);
    FileUtils::SaveFile(resultFile, std::to_string(StateHash(*WorldMgr::Get())));
    const bool hasDownloaded = !web->TakeRequests().empty();
    EXPECT_EQ(hasDownloaded, !hasNewTablesAtStart);
  };
  const std::string afterDownload = folder + "/updated", afterRestart = folder + "/started";
  RunInProcess([&] { play(afterDownload, /*hasNewTablesAtStart=*/false); });
  RunInProcess([&] { play(afterRestart, /*hasNewTablesAtStart=*/true); });
  EXPECT_EQ(FileUtils::getDataFromFile(afterDownload), FileUtils::getDataFromFile(afterRestart));
}

// The town's world reads the tables all the time, so the client can't replace them while it runs.
TEST_F(Launch, UsesTablesThatWereDownloadedInTheTownOnlyAfterTheLogOut) {
  RunInProcess([&] {
    SetDownload({.status = 404});
    Client client({.offeredFiles = {NewTablesFile()}});
    EXPECT_TRUE(client.ReachesLogin());
    client.EnterTown();
    SetDownload({.bytes = archive});
    client.Retry();
    EXPECT_TRUE(client.RunUntil([] { return FileUtils::Exists(FrameApplication::DATATABLE_FILE_PATH()); }));
    client.RunSeconds(1);
    EXPECT_FALSE(Client::HasNewData());
    EXPECT_FALSE(Client::IsOpen(PanelType::WindowID_CommonPopPanel));
    client.LogOut();
    EXPECT_TRUE(client.ReachesLogin());
    EXPECT_TRUE(Client::HasNewData());
  });
  RunInProcess([&] {
    Client client({.offeredFiles = {NewTablesFile()}});
    EXPECT_TRUE(Client::HasNewData());
  });
}

// The question would disturb the player in the town. Before his next login, the client requests the tables anyway.
TEST_F(Launch, AsksNoSecondTimeInTheTownWhetherToRetry) {
  RunInProcess([&] {
    SetDownload({.status = 404});
    Client client({.offeredFiles = {NewTablesFile()}});
    EXPECT_TRUE(client.ReachesLogin());
    client.EnterTown();
    web->TakeRequests();
    client.Retry();
    EXPECT_TRUE(client.RunUntil([&] { return !web->TakeRequests().empty(); }));
    client.RunSeconds(1);
    EXPECT_FALSE(Client::IsOpen(PanelType::WindowID_CommonPopPanel));
  });
}

// Otherwise, a server to which all players come back after its maintenance would have twice the work.
TEST_F(Launch, RequestsTheTablesOnce) {
  RunInProcess([] {
    static int requests = 0;
    ProtoController::onSend = [](const TarsStruct& record) {
      requests += dynamic_cast<const TMsgReqResDownload*>(&record) ? 1 : 0;
    };
    Client client;
    EXPECT_TRUE(client.ReachesLogin());
    EXPECT_EQ(requests, 1);
  });
}

TEST_F(Launch, OffersToRetryWhenNoLobbyAnswers) {
  RunInProcess([&] {
    Client client({.isLobbyClosed = true});
    client.RunSeconds(20);
    EXPECT_EQ(client.lobby.connectionCount, 4);  // after the fourth error in a row, the player is asked
    EXPECT_THAT(client.hand.ReadScreen(), Contains(noReplyText));
    client.lobby.closesNewConnections = false;
    client.lobby.ignoresRequests = true;
    client.Retry();
    client.RunSeconds(9);
    EXPECT_THAT(client.hand.ReadScreen(), Not(Contains(noReplyText)));
    client.RunSeconds(2);  // at first, the server had 5 s to reply. Now it has 10 s
    EXPECT_THAT(client.hand.ReadScreen(), Contains(noReplyText));
    client.lobby.ignoresRequests = false;
    client.Retry();
    EXPECT_TRUE(client.ReachesLogin());
    client.RunSeconds(10);
    EXPECT_THAT(client.hand.ReadScreen(), Not(Contains(noReplyText)));
  });
}

// After the tables, the client could also update its bundles, and then itself. But nothing in the client starts these
// two updates. So this test and the next one do.
TEST_F(Launch, LeadsToTheLoginAfterTheBundlesOnceTheServerReplies) {
  RunInProcess([&] {
    Client client;
    EXPECT_TRUE(client.ReachesLogin());
    App_Panel::Instance().CloseWindow(PanelType::WindowID_Login);
    client.lobby.ignoresRequests = true;
    UpdateController::GetModule().startResUpdate();
    client.RunSeconds(6);  // the server has 5 s to reply
    EXPECT_THAT(client.hand.ReadScreen(), Contains(noReplyText));
    client.lobby.ignoresRequests = false;
    client.Retry();
    EXPECT_TRUE(client.ReachesLogin());
  });
}

TEST_F(Launch, LeadsToTheLoginWhenThePlayerDeclinesANewClient) {
  RunInProcess([&] {
    Client client;
    EXPECT_TRUE(client.ReachesLogin());
    App_Panel::Instance().CloseWindow(PanelType::WindowID_Login);
    int requests = 0;
    PackageUpdateManager::Send = [&](const GameClient::TPkgVerConfigReq&) { ++requests; };
    UpdateController::GetModule().startPkgUpdate();
    client.RunSeconds(9);  // the server has 8 s to reply
    EXPECT_THAT(client.hand.ReadScreen(), Contains(noReplyText));
    const int requestsBefore = std::exchange(requests, 0);
    EXPECT_GT(requestsBefore, 0);
    client.Retry();
    EXPECT_GT(requests, 0);
    PackageUpdateManager::GetModule().parse_Pkg_Download_Rsp({.iUpdateFlag = E_CLIENT_VERSION_UPDATE_TYPE_OPTION});
    client.RunSeconds(10);
    EXPECT_THAT(client.hand.ReadScreen(), Not(Contains(noReplyText)));
    EXPECT_FALSE(Client::IsOpen(PanelType::WindowID_Login));
    client.hand.Press(cancel);  // the player doesn't want the new client yet
    EXPECT_TRUE(client.ReachesLogin());
  });
}

// After a failed download, the player has started it again in the town, and then logs out.
TEST_F(Launch, AsksNothingOverTheLoginWhenADownloadFromTheTownLeadsThere) {
  for (const double secondsAfterLogOut : {1, 6}) {  // the server has 5 s to reply. Then the player is asked
    RemoveDownloads();
    RunInProcess([&] {
      SetDownload({.status = 404});
      Client client({.offeredFiles = {NewTablesFile()}});
      EXPECT_TRUE(client.ReachesLogin());
      client.EnterTown();
      SetDownload({.bytes = archive, .holdsBody = true});
      client.Retry();
      client.RunSeconds(1);
      client.lobby.ignoresRequests = true;
      client.LogOut();
      client.hand.Press(ok);  // the player has read that he is logged out
      client.RunSeconds(secondsAfterLogOut);
      EXPECT_FALSE(Client::IsOpen(PanelType::WindowID_Login));
      web->ReleaseBodies();
      EXPECT_TRUE(client.ReachesLogin());
      client.RunSeconds(10);
      EXPECT_THAT(client.hand.ReadScreen(), AllOf(Contains(logIn), Not(Contains(noReplyText))));
    });
  }
}

TEST_F(Launch, ShowsNoProgressOfTheLastDownloadAfterALogOut) {
  const auto showsProgress = [](Client& client) {  // "updating: 3.0 MB of …"
    return std::ranges::any_of(client.hand.ReadScreen(),
                               [](const std::string& text) { return text.starts_with("正在更新 "); });
  };
  RunInProcess([&] {
    SetDownload({.bytes = std::string(archive.size(), 'x'), .holdsBody = true});  // has the wrong check sum
    Client client({.offeredFiles = {NewTablesFile()}});
    EXPECT_TRUE(client.RunUntil([&] { return showsProgress(client); }));
    web->ReleaseBodies();
    EXPECT_TRUE(client.ReachesLogin());
    client.lobby.ignoresRequests = true;
    Login_Module::GetModule().LogOut();
    client.RunSeconds(1);
    EXPECT_TRUE(Client::IsOpen(PanelType::WindowID_DataTableUpdate));
    EXPECT_FALSE(showsProgress(client));
  });
}

// A phone may keep the client open for days. Players need the same tables for a battle with friends.
TEST_F(Launch, DownloadsNewTablesBeforeEachLogin) {
  RunInProcess([&] {
    Client client;
    EXPECT_TRUE(client.ReachesLogin());
    client.lobby.GetData<CurrentFiles>().all = {NewTablesFile()};
    client.LogOut();  // leads back to the login, with another check before it
    EXPECT_TRUE(client.ReachesLogin());
    EXPECT_TRUE(Client::HasNewData());
  });
}

// The description of a client's bundles: their version, and the check sum of each. A bundle with another check sum has
// changed.
static std::string Describe(int version, const std::vector<std::pair<std::string, int>>& bundles) {
  constexpr const char* hash = "0123456789abcdef0123456789abcdef";  // the same for all
  std::string text = Format("ver={0}\n\n", version);
  for (const auto& [name, checkSum] : bundles) text += Format("{0}|{1}|{2}\n\n", name, checkSum, hash);
  return text;
}

// The installed client has two bundles of pictures. A pack that it downloads changes one of them, and adds a new
// bundle.
TEST_F(Launch, ShowsThePicturesOfANewPackUntilANewerClientComes) {
  const std::string package = folder + "/package", bundles = package + "/AssetBundles/Android/",
                    description = "AssetDatabase.manifest";
  FileUtils::CreateDirectory(bundles);
  for (const auto& entry : std::filesystem::directory_iterator(SampleGameFolder()))
    std::filesystem::create_symlink(entry.path(), std::filesystem::path(package) / entry.path().filename());
  FileUtils::SaveFile(bundles + "Android", "Bundle images_itemicon\nBundle images_common\n");
  FileUtils::SaveFile(bundles + description, Describe(5, {{"images_itemicon", 1}, {"images_common", 1}}));
  FileUtils::SaveFile(bundles + "images_itemicon", QVEncUtil::PackOffset("Sprite old\n"));
  FileUtils::SaveFile(bundles + "images_common", QVEncUtil::PackOffset("Sprite same\n"));
  const std::string pack =
      Zip({{"Android", "Bundle images_itemicon shader_new\nBundle images_common\n"},
           {description, Describe(7, {{"images_itemicon", 2}, {"shader_new", 1}, {"images_common", 1}})},
           {"images_itemicon", QVEncUtil::PackOffset("Sprite new\n")},
           {"shader_new", QVEncUtil::PackOffset("Material new\n")}});
  const auto loadablePictures = [] {
    std::string names;
    for (const char* const name : {"ItemIcon/old", "ItemIcon/new", "Common/same"})
      names += ResourceManager::Load<Sprite>(std::string("Images/") + name) ? std::string(" ") + name : "";
    return names;
  };
  RunInProcess([&] {
    Client client({.package = package});
    EXPECT_TRUE(client.ReachesLogin());
    EXPECT_EQ(loadablePictures(), " ItemIcon/old Common/same");
    // The section is named after the client's version without its last part: 1002 for 1.2.3.
    const std::string list = "[" + std::to_string(Build::versionNumber() / 100'000) +
                             "]\nResPkgMinVer=1\nResPkgMaxVer=7\nFullResPkgUrl=" + web->Url("/pack") +
                             "\nFullResPkgCRC=" + LowerCaseCRC(Crc32(pack)) +
                             "\nFullResPkgSize=" + std::to_string(pack.size());
    web->Put("/pack", {{.bytes = pack}});
    web->Put("/list", {{.bytes = list, .type = "text/plain"}});
    const auto file = Make<TResFileData>();
    constexpr int listOfPacks = 6;  // no value of E_RES_PKG_TYPE
    file->eResType = listOfPacks;
    file->sUrl = web->Url("/list");
    file->iFileSize = int(list.size());
    file->sCRC = LowerCaseCRC(Crc32(list));
    client.lobby.GetData<CurrentFiles>().all = {file};
    UpdateController::GetModule().startResUpdate();
    EXPECT_TRUE(client.RunUntil([&] { return loadablePictures() == " ItemIcon/new Common/same"; }));
    EXPECT_TRUE(ABManager::Instance()->GetBundleInfo("shader_new"));
  });
  RunInProcess([&] {
    Client client({.package = package});
    EXPECT_TRUE(client.ReachesLogin());
    EXPECT_EQ(loadablePictures(), " ItemIcon/new Common/same");
  });
  // The client itself gets newer bundles than those of the pack.
  FileUtils::SaveFile(bundles + description, Describe(8, {{"images_itemicon", 3}, {"images_common", 1}}));
  RunInProcess([&] {
    Client client({.package = package});
    EXPECT_TRUE(client.ReachesLogin());
    EXPECT_EQ(loadablePictures(), " ItemIcon/old Common/same");
  });
}

// In its first frames, the client waits for the lobby's list of files. Later, the download runs.
TEST_F(Launch, StopsTheUpdateWhenItsWindowIsClosedAtAnyTime) {
  for (const int frames : {0, 3, 20, 60}) {  // since the start
    RunInProcess([&] {
      SetDownload({.bytes = archive, .holdsBody = true});
      Client client({.offeredFiles = {NewTablesFile()}});
      for (int frame = 0; frame < frames; ++frame) client.RunFrame();
      App_Panel::Instance().CloseWindow(PanelType::WindowID_DataTableUpdate);
      if (frames == 3) Node::Find("NetWorkMgr")->Destroy();  // once, the connection ends, too
      web->ReleaseBodies();
      client.RunSeconds(10);
      EXPECT_FALSE(Client::IsOpen(PanelType::WindowID_Login));
      EXPECT_FALSE(Client::IsOpen(PanelType::WindowID_CommonPopPanel));
      EXPECT_FALSE(Client::HasNewData());
    });
  }
}
