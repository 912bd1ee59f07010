// Two clients play the same battle, each in a process of its own, over bad links. In each frame, both must have the
// same state.
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <map>
#include <sstream>
#include <thread>

#include "app/hand.h"
#include "app/lobby/battles.h"
#include "app/lobby/friend.h"
#include "app/lobby/heroes.h"
#include "app/lobby/lobby_server.h"
#include "app/lobby/sign_in.h"
#include "app/pilot.h"
#include "app/test_room.h"
#include "battle/entity/player.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/sync/state_hash.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "boot/cores/m_logic_core.h"
#include "boot/launchers.h"
#include "boot/scenes.h"
#include "config/content_writer.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "config/tables/events.h"
#include "core/config/frame_application.h"
#include "core/config/frame_game_config.h"
#include "core/framework/game_common_funs.h"
#include "lobby/features.h"
#include "lobby/friend/friend_module.h"
#include "lobby/login/login_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/team/team_up_module.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "platform/clock.h"
#include "platform/engine/assets.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "proto/team_room.h"
#include "run/event_npc_panel.h"
#include "run/gm/gm_commands.h"
#include "run/gm/gm_tool_module.h"
#include "run/hud/dps.h"
#include "shell/app/game_boot.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "support/boot.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/wait_for.h"
#include "ui/framework/app_panel.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

using enum E_MSG_ID;

namespace {

const std::vector<int64_t> members = {500, 501};  // account numbers
constexpr int ownWeapon = 80002;                  // that both bring along
constexpr int frames = 900;                       // a minute
constexpr int framesToCompare = 50;               // the last ones
constexpr int maxLateFrames = 45;                 // frames: a second without a link, and two seconds to recover
constexpr int framesToFight = 700;                // then they rest, and the last drops reach the heroes

// Monsters drop gold, experience and energy, but no items for the bag.
constexpr const char* monstersWithoutItems = R"(
[Soldier_soldier]
iCharID  iDropRadius  iHpDropPer  iRandomType  sDropList                  sDropList1
100101   2            0           2            1;0;5;10000|2;5;4;10000    2;3;12;6000
101104   2            0           2            1;0;5;10000|2;5;4;10000    2;3;12;6000
101106   2            0           2            1;0;5;10000|2;5;4;10000    2;3;12;6000
)";

// A clock for the three processes: the lobby and both members. It is faster than real time. A process that is ahead of
// the others waits for them, so a busy machine makes no difference.
class SharedClock {
 public:
  explicit SharedClock(int64_t whose = 0) : own(TimeOf(whose)) { Clock::Set(&clock); }
  ~SharedClock() { Clock::Set(nullptr); }
  static void Reset() {  // before the members start
    std::fill(all, all + processCount, 0);
  }
  // The others don't wait for him any longer.
  static void Leave(int64_t whose) { TimeOf(whose) = std::numeric_limits<int64_t>::max(); }
  bool IsAhead() const { return own - *std::min_element(all, all + processCount) > 6 * frame; }
  void AdvanceFrame() {  // the time of a rendered frame
    do SleepBriefly();
    while (IsAhead());
    clock.AdvanceNs(frame);
    own = clock.MonotonicNs();
  }

 private:
  using Shared = std::atomic<int64_t>;  // ns
  static constexpr int processCount = 3;
  static constexpr int64_t frame = 16'000'000;  // ns
  static Shared& TimeOf(int64_t whose) { return all[std::ranges::find(members, whose) - members.begin()]; }
  static inline Shared* const all = static_cast<Shared*>(
      mmap(nullptr, processCount * sizeof(Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  ManualClock clock{0};
  Shared& own;
};

// Commands that change a battle. They only work alone: in a team, they would make the devices disagree.
void RunDebugCommands() {
  constexpr std::string_view keys[] = {"HackAttack",      "HeroDamageReduct", "AtkNotNeedMP", "OnPickWeapon",
                                       "OnBattleAddGold", "OnAddExp",         "KillSelf",     "CreateTeam",
                                       "GotoLveleX",      "AdjustFireOffset"};
  for (const GmCommand& command : GmCommands()) {
    if (std::ranges::find(keys, command.key) != std::end(keys)) command.run({"3", "3", "3"});
  }
}

// --- the way into the battle, by the buttons of the town

// The first member makes a room, invites the second one, and starts the battle at the portal.
void MeetInTown(int64_t uin, const std::function<void()>& nextFrame) {
  Hand hand(nextFrame);
  const auto until = [&](const char* what, const std::function<bool()>& condition) {
    if (!WaitFor(condition, nextFrame)) throw Failure(Format("{0} never sees {1}", uin, what));
  };
  const auto reads = [&](const char* text) {
    return [&hand, text] {
      const auto texts = hand.ReadScreen();
      return std::ranges::find(texts, text) != texts.end();
    };
  };
  App_Panel& windows = App_Panel::Instance();
  const TeamUp_Module& team = TeamUp_Module::GetModule();
  until("the server", [] { return NetWorkMgr::IsConnected(); });
  RefreshAllFeatures();
  until("the town", [&] {
    return !CGameBoot::Instance()->IsSwitching() && !windows.IsWindowOpened(PanelType::WindowID_Loading) &&
           team.weapons && !Friend_Module::GetModule().GetModuleData().friendList.empty();
  });
  windows.ShowWindow(PanelType::WindowID_Lobby);
  if (uin != members[0]) {
    until("an invitation", reads("同意"));
    return hand.Press("同意");
  }
  windows.ShowWindow(PanelType::WindowID_TeamUp);
  nextFrame();
  hand.Press("创建队伍");
  until("his room", [&] { return team.IsInTeam() && windows.IsWindowOpened(PanelType::WindowID_Friend_Invite); });
  nextFrame(), nextFrame();
  hand.Press(*GameUtility::FindDeepChild(*Node::Find("UIRoot"), "Btn_openFrientList"));
  until("his friend", [&] {
    hand.Press("刷新");
    return reads("邀请")();
  });
  hand.Press("邀请");
  until("his friend's coming", [&] { return team.myRoomInfo->vecMemInfo.size() == 2; });
  hand.Use(MarlGameViewMgr::Get().FindViewByConfigID(50000)->GetNode());
  until("the way into the battle", [] { return bool(Battle_Module::GetModule().match); });
}

// --- a member's client

struct MemberOptions {
  int exitFrame = 0;         // his process ends after so many frames; 0: never
  bool meetsInTown = false;  // he meets the other one in the town; false: the lobby sends them into the battle
  bool loadsLater = false;   // by 6 s
};

// Counts the frames in which the hero doesn't do what the player has just asked for.
class LateInputCounter {
 public:
  void Update(int64_t uin) {
    FrameSyncMgr& sync = *GameMgr::Get()->GetMgr<FrameSyncMgr>();
    if (next == 0) next = std::max(sync.DataMgr().MaxServerTick, 1);  // skips the frames before the first call
    for (; next <= sync.DataMgr().MaxServerTick; ++next) {
      const auto frame = sync.DataMgr().GetServerFrameByTick(next);
      const auto own = std::ranges::find(frame->FrameData, uin, [](const auto& input) { return input->PlayerId; });
      lateFrames += (*own)->IsMiss || sync.ClientFrameID() - (*own)->FrameID > maxDelay;
    }
  }
  int lateFrames = 0;  // frames

 private:
  static constexpr int maxDelay = 12;  // frames of delay that are allowed. The link takes one or two
  int next = 0;
};

std::string Play(int64_t uin, int lobbyPort, const MemberOptions& habits) {
  Console::sink = [](ConsoleLevel, const std::string&) {};
  SharedClock time(uin);
  LoadSampleGame();
  const auto packed = Assets::ReadBytes(FrameApplication::DATATABLE_FILE_PATH_LOCAL).value();
  Assets::AddFile(FrameApplication::DATATABLE_FILE_PATH_LOCAL, WriteConfigBlob(monstersWithoutItems) + packed);
  DataTableMgr::Instance().Init(false);
  SceneLauncher::SelectThreadMode = uin == members[0] ? eDemoThreadMode::LMN : eDemoThreadMode::L_M_N;
  FrameGameConfig::releaseSvr = {"127.0.0.1", lobbyPort};
  Login_Module::Uin = uin;
  CGameBoot::Randoms().Seed(uint64_t(uin));
  Pilot pilot([](const std::string&) {});
  std::string result;
  TSVector start;
  std::atomic<int> townWeapon = 0;
  std::atomic<int> played = 0;  // frames
  LateInputCounter obedience;
  FrameSyncMgr::pilot = [&](PlayerInput& input) {
    if (!CGameBoot::IsBattleState()) return;
    WorldMgr& world = *WorldMgr::Get();
    const int tick = world.CurTick;
    pilot.UpdateStats();
    obedience.Update(uin);
    if (tick < framesToFight) pilot.Play(input);
    if (tick >= 100 && played < 100) {  // once. A new skill is a part of the input, too
      X2LBridge::Post(MLEvent_AddSkill{.skillID = uin == members[0] ? 2002 : 2005});
      const Player& first = *world.GetPlayerByUin(members[0]);
      start = first.Position();
      const int brought = habits.meetsInTown ? townWeapon.load() : ownWeapon;
      const Player& armed = habits.meetsInTown ? *world.EntHost() : first;
      if (armed.WeaponComp->GetMainWeaponID() != brought) result += "he has not what he brought\n";
    }
    if (tick > frames - framesToCompare && tick <= frames) {
      const bool moved = world.GetPlayerByUin(members[0])->Position() != start;
      result += Format("{0} {1} {2} {3}\n", tick, moved ? "moved" : "stood still", world.GetPlayers().size(),
                       StateHash(world));
    }
    played = tick;
  };
  RegisterScenes();
  BootWithoutLogin(Engine::RunFrame);
  Engine::RunFrame();
  RecordFailures();
  CGameBoot::Instance()->EnterToLobby();
  NetWorkMgr::Instance()->ConnectedToServer();

  const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(4);
  if (habits.meetsInTown) {
    MeetInTown(uin, [&] {
      time.AdvanceFrame();
      Engine::RunFrame();
      MLogicCore::RunUntilIdle();
    });
    townWeapon = TeamUp_Module::GetModule().weapons->back()->iWeaponID;
  }
  bool armed = habits.meetsInTown, debugged = false, bargained = false, hurries = !habits.loadsLater;
  while (played < frames && std::chrono::steady_clock::now() < end) {
    if (NetWorkMgr::IsConnected() && !std::exchange(armed, true)) {
      const auto weapons = Make<TMsgReqSetWeapon>();
      weapons->vecWeapon = MakeLobbyRoom({uin})->vecMemInfo[0]->weapon;
      weapons->vecWeapon[0]->iWeaponID = ownWeapon;
      ProtoController::sendMsg(E_MSG_ID_SET_WEAPON, weapons);
    }
    if (played >= 150 && !std::exchange(bargained, true)) {  // accepts all offers of a demon
      const auto demon = CDTMgr::Instance().DT_Event_Custom_Demon.GetItemByID(1);
      for (const auto effect : {demon->sOpEffects1, demon->sOpEffects2, demon->sOpEffects3, demon->sOpEffects4}) {
        EventEffectData(effect).Apply({});
      }
    }
    if (habits.exitFrame > 0 && played > habits.exitFrame) _exit(0);  // without leaving the battle
    if (uin == members[0] && played > 100 && !std::exchange(debugged, true)) RunDebugCommands();
    time.AdvanceFrame();
    Engine::RunFrame();
    MLogicCore::RunUntilIdle();
    const auto& match = Battle_Module::GetModule().match;
    if (match && match->udpConnectTimes == 6) Hand([] { Engine::RunFrame(); }).Press("确定");  // tries again
    if (match && !std::exchange(hurries, true)) {
      for (int picture = 0; picture < 375; ++picture) time.AdvanceFrame();
    }
  }
  result += Format("{0} moved ranking", frames + 1);
  for (const auto& member : DPS_Moudle::GetModule().GetModuleData().members) {
    result += Format(" {0}:{1}", member.UID, member.TotalHurt);
  }
  result += '\n';
  if (obedience.lateFrames > maxLateFrames)
    result += Format("his hero didn't obey in {0} frames\n", obedience.lateFrames);
  using enum GMTool_Module::SyncData;
  if (!GMTool_Module::SaveSyncDataToFile(SentInputs) || !GMTool_Module::SaveSyncDataToFile(ReceivedFrames))
    result += "its frames are in no file\n";
  Engine::Quit();
  for (const std::string& failure : TakeFailures()) result = failure + "\n" + result;
  return result;
}

struct MemberProcess {
  explicit MemberProcess(int64_t uin, int lobbyPort, const MemberOptions& habits = {}) : uin(uin) {
    int ends[2];
    if (pipe(ends) != 0 || (process = fork()) < 0) throw Failure("no process");
    if (process == 0) {
      std::string result;
      try {
        result = Play(uin, lobbyPort, habits);
      } catch (const std::exception& failure) { result = failure.what(); }
      const bool told = write(ends[1], result.data(), result.size()) == ssize_t(result.size());
      _exit(told ? 0 : 1);
    }
    close(ends[1]);
    output = ends[0];
  }
  bool HasEnded() {
    if (!ended && waitpid(process, nullptr, WNOHANG) != 0) ended = true, SharedClock::Leave(uin);
    return ended;
  }
  std::string Result() {
    char text[4000];
    const ssize_t size = read(output, text, sizeof text);
    close(output);
    return {text, std::size_t(std::max<ssize_t>(size, 0))};
  }

 private:
  const int64_t uin;
  pid_t process;
  int output;
  bool ended = false;
};

std::map<int, std::string> StatesByFrame(const std::string& result) {
  std::map<int, std::string> states;
  std::istringstream lines(result);
  for (std::string line; std::getline(lines, line);) {
    int frame = 0;
    const auto [end, error] = std::from_chars(line.data(), line.data() + line.size(), frame);
    if (error == std::errc()) {
      states[frame] = end + 1;
    } else {
      ADD_FAILURE() << line;
    }
  }
  return states;
}

// The lobby of both members. It starts their battle.
struct Lobby : LobbyServer {
  Lobby() {
    LoadSampleGame();  // the lobby needs the tables
    RegisterBattles(*this);
    SharedClock::Reset();
  }
  bool startsBattle = true;  // starts the battle as soon as both are connected; false: they start it themselves
  void ServeUntilEnd(MemberProcess& first, MemberProcess& second) {
    SharedClock time;
    bool began = false;
    const auto haveEnded = [&] {  // HasEnded() of both has to be called: it lets the others stop waiting
      const bool one = first.HasEnded(), other = second.HasEnded();
      return one && other;
    };
    while (!haveEnded()) {
      time.IsAhead() ? SleepBriefly() : time.AdvanceFrame();
      Poll();
      const bool all = std::ranges::all_of(members, [this](int64_t uin) { return bool(Account(uin).client); });
      if (all && startsBattle && !std::exchange(began, true)) { StartBattle(*this, *MakeLobbyRoom(members)); }
    }
  }
};

// Compares the frames that both have noted. A client that catches up plays several frames at once, and skips some
// notes.
void ExpectSameBattle(MemberProcess& first, MemberProcess& second) {
  const auto ofFirst = StatesByFrame(first.Result()), ofSecond = StatesByFrame(second.Result());
  int compared = 0;
  for (const auto& [frame, state] : ofFirst) {
    const auto other = ofSecond.find(frame);
    if (other == ofSecond.end()) continue;
    EXPECT_TRUE(state.starts_with("moved"));
    EXPECT_EQ(state, other->second) << "frame " << frame;
    ++compared;
  }
  EXPECT_GT(compared, 1);
  EXPECT_TRUE(ofFirst.contains(frames + 1) && ofSecond.contains(frames + 1));
}

TEST(TeamRun, TheBattleIsTheSameForBothMembersThoughDatagramsAreLost) {
  Lobby lobby;
  SetNetworkConditions(lobby, {.lossRate = 0.2});
  MemberProcess first(members[0], lobby.port), second(members[1], lobby.port);
  lobby.ServeUntilEnd(first, second);
  ExpectSameBattle(first, second);
}

TEST(TeamRun, HeroesObeyThoughAMemberLoadsLateAndTheOtherLosesHisLinkForASecond) {
  Lobby lobby;
  MemberProcess first(members[0], lobby.port), second(members[1], lobby.port, {.loadsLater = true});
  bool isLost = false;
  lobby.OnPoll([&] {
    const BattleRoom* const battle = LastBattle(lobby);
    if (battle && battle->FrameCount() > 300 && !std::exchange(isLost, true))
      RelayOf(lobby, members[0]).silentUntilNs = Clock::Get().MonotonicNs() + 1'000'000'000;
  });
  lobby.ServeUntilEnd(first, second);
  ExpectSameBattle(first, second);
}

TEST(TeamRun, TwoFriendsMeetInTheTownAndBringTheirWeapons) {
  Lobby lobby;
  RegisterFeatures(lobby);
  lobby.startsBattle = false;
  MakeFriends(lobby, members[0], members[1]);
  const SharedClock today;  // the day of the members' clocks, for the sign-in
  for (const int64_t uin : members) {
    GiveHero(lobby.Account(uin), uin == members[0] ? 1101 : 1001);
    ClaimTodaysSignIn(lobby.Account(uin));
  }
  MemberProcess first(members[0], lobby.port, {.meetsInTown = true}),
      second(members[1], lobby.port, {.meetsInTown = true});
  lobby.ServeUntilEnd(first, second);
  ExpectSameBattle(first, second);
}

TEST(TeamRun, GoesOnWithoutAMemberWhoseClientHasEnded) {
  Lobby lobby;
  MemberProcess first(members[0], lobby.port), second(members[1], lobby.port, {.exitFrame = 20});
  lobby.ServeUntilEnd(first, second);
  const auto states = StatesByFrame(first.Result());
  ASSERT_GT(states.size(), 1u);
  const std::string& last = std::next(states.rbegin())->second;  // the line before the ranking
  EXPECT_TRUE(last.starts_with("moved 1 ")) << last;
}

}  // namespace
