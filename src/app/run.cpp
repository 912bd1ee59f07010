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

// The player of a battle without a server: his weapons, tools and task, and the people of the town who know him.
class SamplePlayer {
 public:
  // rescueMap: the map on which he finds the captive of his task.
  explicit SamplePlayer(int rescueMap) {
    Login_Module::Uin = 1;
    std::vector<Ref<TWeapon>> weapons;
    for (const int id : {90001, 80001}) {  // a blade and a pistol. The hero holds the last one
      const auto weapon = Make<TWeapon>();
      weapon->iWeaponID = id;
      weapons.push_back(weapon);
    }
    std::vector<Ref<TBaseNpcInfo>> people;
    for (const int id : {2001, 2002, 2004, 2005, 2006}) {
      const auto person = Make<TBaseNpcInfo>();
      person->iNpcID = id;
      person->iLvl = 1;  // how much the person likes him
      people.push_back(person);
    }
    constexpr int rescueTask = 2;  // to free a captive from a cage
    const auto task = Make<TUserTaskInfo>();
    task->iTaskId = rescueTask;
    task->bTaskState = E_TASK_STATE_PROGRESS;
    task->vecDesire = {Make<TSimpleDesire>()};
    task->vecDesire[0]->iCommonId = E_TASK_TARGET_RESCUE;
    task->vecDesire[0]->sJumpTo = Format("{0};{1}", rescueMap, int(ERoomType::eMonster));  // where the cage is
    constexpr int axe = 30301, pickaxe = 30302;
    const std::vector<PropData> bag = {{.Numebr = 1, .Locaposint = 0, .IiD = axe},
                                       {.Numebr = 1, .Locaposint = 1, .IiD = pickaxe}};
    BackPack_Module::GetModule().GetModuleData()._Item = bag;  // for the bag on the screen
    BattleContext::Publish([&](BattleContext& context) {
      context = {};
      context.nLvl = 5;  // the hero's stars
      context.weapons = weapons;
      context.npcs = people;
      context.tasks = {task};
      context.bag = bag;
    });
  }
  ~SamplePlayer() { Login_Module::Uin = 0; }
};

// A battle alone, without a server.
RunResult PlayAlone(const RunOptions& options, const HeadlessClient::Reporter& reportLine) {
  HeadlessClient client(options, reportLine);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_DataTableUpdate);  // the login would come next
  Node::Find("NetWorkMgr")->Destroy();                                     // there is no lobby server
  const int rescueMap = options.map ? 1 : 3;                               // with --map, the run has a single map
  const SamplePlayer player(rescueMap);
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) client.RunFrame();
  client.PlayBattle();
  if (client.Result().result == "stopped") return client.Result();
  reportLine("collects");
  client.Collect();
  return client.Result();
}

// The tour's new tables: an achievement gets another name. Later the tour looks for that name, and so finds out whether
// the client uses the new tables. Battles must not depend on the changed row, or they would end differently. The new
// name has as many bytes as the old one, because the file also stores the length of each text.
constexpr std::string_view newAchievementName = "小试身手";
std::string RenameAchievement(std::string data, std::string_view oldName) {
  const std::size_t position = data.find(oldName);
  return position == data.npos ? data : data.replace(position, oldName.size(), newAchievementName);
}

// From the first screen to the log-out, with a lobby server. Lines about battles are indented below the tour's steps.
RunResult PlayTour(const RunOptions& options, const HeadlessClient::Reporter& reportLine) {
  ManualClock noon(TodayAtNoon());
  Clock::Set(&noon);
  LobbyServer server;
  RegisterFeatures(server);
  if (!options.fast) server.quirks.maxReplySeconds = 0.4;  // as on the internet
  WebServer web;
  const std::string data = Assets::ReadBytes(FrameApplication::DATATABLE_FILE_PATH_LOCAL).value();
  PublishTables(server, web, data);  // replaces newer tables that an earlier tour has stored on this machine
  FrameGameConfig::releaseSvr = {"127.0.0.1", server.port};
  HeadlessClient client(
      options, [&](const std::string& line) { reportLine("  " + line); }, [&] { server.PollUntilIdle(); });
  Tour tour(client, reportLine, [&] { EndPlayTime(server); });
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

// For files without which the game would start, but never get to a battle's end. parse: throws if the file is damaged.
static void CheckFile(const RunOptions& options, const std::string& path, void (*parse)(const std::string& bytes)) {
  const std::string file = options.content + "/" + path;
  const auto bytes = Assets::ReadBytes(path);
  if (!bytes || bytes->empty()) throw Failure("the game lacks " + file);
  try {
    parse(*bytes);
  } catch (const std::exception& damage) { throw Failure(file + ": " + damage.what()); }
}

void OpenGame(const RunOptions& options) {
  Assets::SetRoot(options.content);
  CheckFile(options, FrameApplication::DATATABLE_FILE_PATH_LOCAL, [](const std::string& bytes) { ConfigBlob{bytes}; });
  CheckFile(options, ConfigMgr::CollisionCfgPath, [](const std::string& bytes) { CustomPhysicsConfig::Read(bytes); });
  if (options.map) {
    const std::string path = CMapMgr::GetMapPath(*options.map);
    if (!Assets::ReadBytes(path))
      throw Failure(Format("no map {0}: {1}/{2}.tmx is missing", *options.map, options.content, path));
  }
  constexpr const char* townMap = "Level1_M_3_0000";
  if (options.map == townMap) throw Failure(*options.map + " is the town: a player without --map goes there");
}

RunResult PlayRun(const RunOptions& options, std::function<void(const std::string&)> reportLine) {
  OpenGame(options);
  return options.fromTheFirstScreen ? PlayTour(options, reportLine) : PlayAlone(options, reportLine);
}
