#include "app/run.h"

#include "app/headless_client.h"
#include "app/lobby/lobby_server.h"
#include "app/lobby/real_name.h"
#include "app/lobby/update.h"
#include "app/tour.h"
#include "app/web_server.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/battle_context.h"
#include "battle/world/config_mgr.h"
#include "config/blob.h"
#include "core/config/frame_application.h"
#include "core/config/frame_game_config.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/login/login_module.h"
#include "platform/clock.h"
#include "platform/date_time.h"
#include "platform/engine/assets.h"
#include "platform/engine/node.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "proto/npc.h"
#include "proto/task.h"
#include "proto/weapon.h"
#include "shell/app/game_boot.h"
#include "ui/framework/app_panel.h"

std::string HashText(uint64_t hash) {
  char text[17];
  std::snprintf(text, sizeof text, "%016llx", static_cast<unsigned long long>(hash));
  return text;
}

std::string RunResult::ToString() const {
  return Format("result={0} maps={1} frames={2} kills={3} gold={4} hash={5}", result, maps, frames, kills, gold,
                HashText(hash));
}

namespace {

// The player of a battle without a server: his weapons, tools and task, and the people who know him.
class SamplePlayer {
 public:
  // rescueMap: the map on which he finds the captive of his task.
  explicit SamplePlayer(int rescueMap) {
    Login_Module::Uin = 1;
    std::vector<Ref<TWeapon>> luggage;
    for (const int id : {90001, 80001}) {  // the hero holds the last one
      const auto weapon = Make<TWeapon>();
      weapon->iWeaponID = id;
      luggage.push_back(weapon);
    }
    std::vector<Ref<TBaseNpcInfo>> friends;
    for (const int id : {2001, 2002, 2004, 2005, 2006}) {  // people of the town
      const auto known = Make<TBaseNpcInfo>();
      known->iNpcID = id;
      known->iLvl = 1;
      friends.push_back(known);
    }
    const auto task = Make<TUserTaskInfo>();  // to free a captive from a cage, in a room with monsters
    task->iTaskId = 2;
    task->bTaskState = E_TASK_STATE_PROGRESS;
    task->vecDesire = {Make<TSimpleDesire>()};
    task->vecDesire[0]->iCommonId = E_TASK_TARGET_RESCUE;
    task->vecDesire[0]->sJumpTo = Format("{0};{1}", rescueMap, int(ERoomType::eMonster));
    constexpr int axe = 30301, pickaxe = 30302;
    const std::vector<PropData> bag = {{.Numebr = 1, .Locaposint = 0, .IiD = axe},
                                       {.Numebr = 1, .Locaposint = 1, .IiD = pickaxe}};
    BackPack_Module::GetModule().GetModuleData()._Item = bag;  // for the bag on the screen
    BattleContext::Publish([&](BattleContext& run) {
      run = {};
      run.nLvl = 5;  // the hero's stars
      run.weapons = luggage;
      run.npcs = friends;
      run.tasks = {task};
      run.bag = bag;
    });
  }
  ~SamplePlayer() { Login_Module::Uin = 0; }
};

// A battle alone, without a server.
RunResult PlayAlone(const RunOptions& options, const HeadlessClient::Reporter& tell) {
  HeadlessClient client(options, tell);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_DataTableUpdate);  // the login would come next
  Node::Find("NetWorkMgr")->Destroy();                                     // there is no lobby server
  const SamplePlayer player(options.map ? 1 : 3);
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) client.RunFrame();
  client.PlayBattle();
  if (client.Result().result == "stopped") return client.Result();
  tell("collects");
  client.Collect();
  return client.Result();
}

// The tour's new tables: an achievement gets another name. Later the tour looks for that name, and so finds
// out whether the client uses the new tables. Battles must not depend on the changed row, or they would end
// differently.
constexpr std::string_view newAchievementName = "小试身手";
std::string RenameAchievement(std::string data, std::string_view was) {
  const std::size_t at = data.find(was);
  return at == data.npos ? data : data.replace(at, was.size(), newAchievementName);
}

// From the first screen to the log-out, with a lobby server. Lines about battles are indented below the tour's steps.
RunResult PlayTour(const RunOptions& options, const HeadlessClient::Reporter& tell) {
  ManualClock noon(TodayAtNoon());
  Clock::Set(&noon);
  LobbyServer server;
  RegisterFeatures(server);
  if (!options.fast) server.quirks.maxReplySeconds = 0.4;  // s, as on the internet
  WebServer web;
  const std::string data = Assets::ReadBytes(FrameApplication::DATATABLE_FILE_PATH_LOCAL).value();
  PublishTables(server, web, data);  // replaces newer tables that an earlier tour has stored on this machine
  FrameGameConfig::releaseSvr = {"127.0.0.1", server.port};
  HeadlessClient client(
      options, [&](const std::string& line) { tell("  " + line); }, [&] { server.PollUntilIdle(); });
  Tour tour(client, tell, [&] { EndPlayTime(server); });
  tour.publishNewTables = [&] {
    PublishTables(server, web, RenameAchievement(data, tour.achievement));
    tour.achievement = newAchievementName;
  };
  tour.Play();
  if (!server.clientErrors.empty()) throw Failure("the lobby server complains: " + server.clientErrors.front());
  return client.Result();
}

}  // namespace

int64_t TodayAtNoon() {
  constexpr int64_t day = 24 * 60 * 60 * DateTime::ticksPerSecond;
  return Clock::Get().UtcTicks() / day * day + day / 2;
}

// Without these files the game would start, but never get to a battle's end.
static void CheckFile(const RunOptions& options, const std::string& path, void (*read)(const std::string& bytes)) {
  const std::string file = options.content + "/" + path;
  const auto bytes = Assets::ReadBytes(path);
  if (!bytes || bytes->empty()) throw Failure("the game lacks " + file);
  try {
    read(*bytes);
  } catch (const std::exception& damage) { throw Failure(file + ": " + damage.what()); }
}

void OpenGame(const RunOptions& options) {
  Assets::SetRoot(options.content);
  CheckFile(options, FrameApplication::DATATABLE_FILE_PATH_LOCAL, [](const std::string& bytes) { ConfigBlob{bytes}; });
  CheckFile(options, ConfigMgr::CollisionCfgPath, [](const std::string& bytes) { CustomPhysicsConfig::Read(bytes); });
  if (options.map && !Assets::ReadBytes(CMapMgr::GetMapPath(*options.map))) throw Failure("no map " + *options.map);
  if (options.map == "Level1_M_3_0000") throw Failure(*options.map + " is the town: a player without --map goes there");
}

RunResult PlayRun(const RunOptions& options, std::function<void(const std::string&)> tell) {
  OpenGame(options);
  return options.fromTheFirstScreen ? PlayTour(options, tell) : PlayAlone(options, tell);
}
