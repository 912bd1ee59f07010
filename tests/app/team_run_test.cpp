// Two clients play the same battle, each in a process of its own, over bad links. In each logic frame, both must have
// the same state.
#include <gmock/gmock.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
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
#include "battle/level/map_mgr.h"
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
#include "support/sample_game.h"
#include "support/wait_for.h"
#include "ui/framework/app_panel.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

using enum E_MSG_ID;
using testing::_;
using testing::Each;
using testing::Gt;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

const std::vector<int64_t> members = {500, 501};  // account numbers
constexpr int frames = 900;                       // logic frames of the battle: a minute
constexpr int framesToFight = 700;                // then they rest, and the last drops reach the heroes
// The logic frames in which the members do what could make their battles differ.
constexpr int skillFrame = 100, debugFrame = 100, bargainFrame = 150;

// Monsters drop gold, experience and energy, but no items for the bag: these would fill it differently.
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
  explicit SharedClock(int64_t uin = 0) : own(TimeOf(uin)) { Clock::Set(&clock); }  // 0: the lobby's
  ~SharedClock() { Clock::Set(nullptr); }
  static void Reset() {  // before the members start
    std::fill(times, times + processCount, 0);
  }
  // From then on, the other processes don't wait for this member.
  static void Leave(int64_t uin) { TimeOf(uin) = std::numeric_limits<int64_t>::max(); }
  bool IsAhead() const {
    constexpr int maxFramesAhead = 6;
    return own - *std::min_element(times, times + processCount) > maxFramesAhead * frameNs;
  }
  void AdvanceFrame() {  // the time of a rendered frame
    do SleepBriefly();
    while (IsAhead());
    clock.AdvanceNs(frameNs);
    own = clock.MonotonicNs();
  }

 private:
  using SharedNs = std::atomic<int64_t>;
  static constexpr int processCount = 3;
  static constexpr int64_t frameNs = 16'000'000;
  // Both members come first, and then the lobby.
  static SharedNs& TimeOf(int64_t uin) { return times[std::ranges::find(members, uin) - members.begin()]; }
  static inline SharedNs* const times = static_cast<SharedNs*>(
      mmap(nullptr, processCount * sizeof(SharedNs), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  ManualClock clock{0};
  SharedNs& own;
};

// Runs commands that change a battle. They only work alone: in a team, they must do nothing, or the devices would
// disagree.
void RunDebugCommands() {
  static const std::map<std::string_view, GmArguments> commands = {
      {"HackAttack", {""}},       {"HeroDamageReduct", {""}},
      {"AtkNotNeedMP", {""}},     {"OnAddExp", {"300"}},
      {"OnBattleAddGold", {"3"}}, {"OnPickWeapon", {std::to_string(weapons::shotgun)}},
      {"KillSelf", {""}},         {"CreateTeam", {"3"}},
      {"GotoLveleX", {"2"}},      {"AdjustFireOffset", {"3", "3", "3"}}};
  std::size_t runCount = 0;
  for (const GmCommand& command : GmCommands()) {
    const auto found = commands.find(command.key);
    if (found == commands.end()) continue;
    command.run(found->second);
    ++runCount;
  }
  if (runCount != commands.size()) throw Failure("a debug command is missing");
}

// --- the way into the battle, through the windows of the town. The constants are the texts of buttons

// The first member makes a room, invites the second one, and starts the battle at the portal.
void MeetInTown(int64_t uin, const std::function<void()>& nextFrame) {
  constexpr const char *accept = "同意", *createTeam = "创建队伍", *refresh = "刷新", *invite = "邀请";
  constexpr int portal = 50000;
  Hand hand(nextFrame);
  const auto waitUntil = [&](const char* goal, const std::function<bool()>& isReached) {
    if (!WaitFor(isReached, nextFrame)) throw Failure(Format("player {0} never sees {1}", uin, goal));
  };
  const auto isOnScreen = [&](const char* text) { return std::ranges::count(hand.ReadScreen(), text) > 0; };
  App_Panel& windows = App_Panel::Instance();
  const TeamUp_Module& team = TeamUp_Module::GetModule();
  waitUntil("the server", [] { return NetWorkMgr::IsConnected(); });
  RefreshAllFeatures();  // requests the friends, weapons and so on, as after a login
  waitUntil("the town", [&] {
    return !CGameBoot::Instance()->IsSwitching() && !windows.IsWindowOpened(PanelType::WindowID_Loading) &&
           team.weapons && !Friend_Module::GetModule().GetModuleData().friendList.empty();
  });
  windows.ShowWindow(PanelType::WindowID_Lobby);  // has the invitations. Without a login, it doesn't open by itself
  if (uin != members[0]) {
    waitUntil("an invitation", [&] { return isOnScreen(accept); });
    return hand.Press(accept);
  }
  windows.ShowWindow(PanelType::WindowID_TeamUp);
  nextFrame();
  hand.Press(createTeam);
  waitUntil("his room", [&] { return team.IsInTeam() && windows.IsWindowOpened(PanelType::WindowID_Friend_Invite); });
  nextFrame(), nextFrame();  // places the buttons of the new window
  hand.Press(*GameUtility::FindDeepChild(*Node::Find("UIRoot"), "Btn_openFrientList"));
  waitUntil("his friend", [&] {
    hand.Press(refresh);
    return isOnScreen(invite);
  });
  hand.Press(invite);
  waitUntil("his friend's coming", [&] { return team.myRoomInfo->vecMemInfo.size() == 2; });
  hand.Use(MarlGameViewMgr::Get().FindViewByConfigID(portal)->GetNode());
  waitUntil("the way into the battle", [] { return bool(Battle_Module::GetModule().match); });
}

// --- a member's client

struct MemberOptions {
  int exitFrame = 0;         // his process ends after so many frames; 0: never
  bool meetsInTown = false;  // he meets the other one in the town; false: the lobby sends them into the battle
  bool loadsLater = false;   // his client stands still for 6 s before it loads the battle
};

// Counts the frames in which the hero doesn't do what the player has asked for in the last 0.8 s.
class LateInputCounter {
 public:
  void Update(int64_t uin) {
    FrameSyncMgr& sync = *GameMgr::Get()->GetMgr<FrameSyncMgr>();
    if (nextFrame == 0)
      nextFrame = std::max(sync.DataMgr().MaxServerTick, 1);  // skips the frames before the first call
    for (; nextFrame <= sync.DataMgr().MaxServerTick; ++nextFrame) {
      const auto frame = sync.DataMgr().GetServerFrameByTick(nextFrame);
      const auto own = std::ranges::find(frame->FrameData, uin, [](const auto& input) { return input->PlayerId; });
      lateFrames += (*own)->IsMiss || sync.ClientFrameID() - (*own)->FrameID > maxDelayFrames;
    }
  }
  int lateFrames = 0;

 private:
  static constexpr int maxDelayFrames = 12;  // one or two for the link, and those that arrive together after a loss
  int nextFrame = 0;
};

// In an event of a run, a demon offers bargains. Each changes the battle, and so it must on the other device.
void AcceptAllOffersOfADemon() {
  const auto demon = CDTMgr::Instance().DT_Event_Custom_Demon.GetItemByID(1);
  for (const auto effect : {demon->sOpEffects1, demon->sOpEffects2, demon->sOpEffects3, demon->sOpEffects4})
    EventEffectData(effect).Apply({});
}

void SendWeapon(int64_t uin) {  // the lobby passes it on to the battle
  const auto request = Make<TMsgReqSetWeapon>();
  request->vecWeapon = MakeLobbyRoom({uin})->vecMemInfo[0]->weapon;
  request->vecWeapon[0]->iWeaponID = weapons::rifle;
  ProtoController::sendMsg(E_MSG_ID_SET_WEAPON, request);
}

// What a member's client has noted of the battle. It comes from his process as text, with a line for each note.
struct BattleNotes {
  struct State {
    int players;       // who are still in the battle
    std::string hash;  // of the battle's state
    bool operator==(const State&) const = default;
  };
  std::map<int, State> states;  // by logic frame. A client that catches up plays several at once, and skips some notes
  std::map<std::string, int> damage;  // by account
  int lateFrames = 0;                 // see LateInputCounter
  std::vector<std::string> faults;

  explicit BattleNotes(const std::string& text) {
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
      const auto words = Split(line, ' ');
      if (words[0] == "frame")
        states[ParseInt(words[1]).value()] = {ParseInt(words[2]).value(), std::string(words[3])};
      else if (words[0] == "damage")
        damage[std::string(words[1])] = ParseInt(words[2]).value();
      else if (words[0] == "late")
        lateFrames = ParseInt(words[1]).value();
      else
        faults.push_back(line);
    }
  }
};

// Starts the client, enters the town, and begins to connect to the lobby.
void StartClient(int64_t uin, int lobbyPort) {
  Console::sink = [](ConsoleLevel, const std::string&) {};
  // Of two rows with the same id, the first one counts. So the rows of this test come before those of the game.
  LoadSampleGame();
  const auto packed = Assets::ReadBytes(FrameApplication::DATATABLE_FILE_PATH_LOCAL).value();
  Assets::AddFile(FrameApplication::DATATABLE_FILE_PATH_LOCAL, WriteConfigBlob(monstersWithoutItems) + packed);
  constexpr bool isDownloaded = false;
  DataTableMgr::Instance().Init(isDownloaded);
  // The battle must depend neither on the threads nor on the random numbers of the client.
  SceneLauncher::SelectThreadMode = uin == members[0] ? eDemoThreadMode::LMN : eDemoThreadMode::L_M_N;
  FrameGameConfig::releaseSvr = {"127.0.0.1", lobbyPort};
  Login_Module::Uin = uin;
  CGameBoot::Randoms().Seed(uint64_t(uin));
  RegisterScenes();
  BootWithoutLogin(Engine::RunFrame);
  Engine::RunFrame();
  RecordFailures();
  CGameBoot::Instance()->EnterToLobby();
  NetWorkMgr::Instance()->ConnectedToServer();
}

// Plays the battle. Returns the text of its BattleNotes.
std::string Play(int64_t uin, int lobbyPort, const MemberOptions& options) {
  const bool isFirst = uin == members[0];
  SharedClock time(uin);

  // What he does and notes in each logic frame.
  Pilot pilot([](const std::string&) {});
  std::string result;
  std::map<int, std::string> states;      // by frame. The battle may stand still in one of them for long
  std::optional<TSVector> startPosition;  // of the first member's hero; empty until skillFrame
  std::atomic<bool> hasMoved = false;     // this hero has, since then
  std::atomic<int> townWeapon = 0;
  std::atomic<int> playedFrames = 0;
  LateInputCounter lateInputs;
  FrameSyncMgr::pilot = [&](PlayerInput& input) {
    // While the scene changes, the logic core may still play some frames of the town, which has no rooms.
    if (!CGameBoot::IsBattleState() || CMapMgr::Get()->GetRoomInsts().empty()) return;
    WorldMgr& world = *WorldMgr::Get();
    const int tick = world.CurTick;
    pilot.UpdateStats();
    lateInputs.Update(uin);
    if (tick < framesToFight) pilot.Play(input);
    const Player* const firstHero = world.GetPlayerByUin(members[0]);  // null in the first frames
    if (startPosition && firstHero->Position() != *startPosition) hasMoved = true;
    if (tick >= skillFrame && !startPosition) {
      startPosition = firstHero->Position();
      constexpr int firstSkill = 2002, secondSkill = 2005;  // each hero learns another one
      X2LBridge::Post(MLEvent_AddSkill{.skillID = isFirst ? firstSkill : secondSkill});
      const int broughtWeapon = options.meetsInTown ? townWeapon.load() : weapons::rifle;
      if (world.EntHost()->WeaponComp->GetMainWeaponID() != broughtWeapon) result += "his weapon is another one\n";
    }
    if (tick <= frames) states[tick] = Format("{0} {1}", world.GetPlayers().size(), StateHash(world));
    playedFrames = tick;
  };

  // The way into the battle.
  StartClient(uin, lobbyPort);
  const auto timeout = std::chrono::steady_clock::now() + std::chrono::minutes(4);
  if (options.meetsInTown) {
    MeetInTown(uin, [&] {
      time.AdvanceFrame();
      Engine::RunFrame();
      MLogicCore::RunUntilIdle();
    });
    townWeapon = TeamUp_Module::GetModule().weapons->back()->iWeaponID;
  }

  // The rendered frames until the end. Each of these things happens once.
  bool hasSentWeapon = options.meetsInTown, hasBargained = false, hasDebugged = false;
  bool hasLoadedLater = !options.loadsLater;
  while (playedFrames < frames && std::chrono::steady_clock::now() < timeout) {
    if (NetWorkMgr::IsConnected() && !std::exchange(hasSentWeapon, true)) SendWeapon(uin);
    if (playedFrames >= bargainFrame && !std::exchange(hasBargained, true)) AcceptAllOffersOfADemon();
    if (options.exitFrame > 0 && playedFrames > options.exitFrame) _exit(0);  // without leaving the battle
    if (isFirst && playedFrames > debugFrame && !std::exchange(hasDebugged, true)) RunDebugCommands();
    time.AdvanceFrame();
    Engine::RunFrame();
    MLogicCore::RunUntilIdle();
    // On a bad link, six attempts to reach the battle server may fail. Then the client asks whether to try again.
    const auto& match = Battle_Module::GetModule().match;
    constexpr int attemptsUntilQuestion = 6;
    if (match && match->udpConnectTimes == attemptsUntilQuestion) Hand([] { Engine::RunFrame(); }).Press("确定");  // OK
    if (match && !std::exchange(hasLoadedLater, true)) {
      constexpr int framesOf6Seconds = 375;
      for (int frame = 0; frame < framesOf6Seconds; ++frame) time.AdvanceFrame();
    }
  }

  for (const auto& [frame, state] : states) result += Format("frame {0} {1}\n", frame, state);
  for (const auto& member : DPS_Moudle::GetModule().GetModuleData().members)
    result += Format("damage {0} {1}\n", member.UID, member.TotalHurt);
  result += Format("late {0}\n", lateInputs.lateFrames);
  if (!hasMoved) result += "the first hero has never moved\n";
  // Testers compare these files if two devices disagree.
  using enum GMTool_Module::SyncData;
  if (!GMTool_Module::SaveSyncDataToFile(SentInputs) || !GMTool_Module::SaveSyncDataToFile(ReceivedFrames))
    result += "its frames are in no file\n";
  Engine::Quit();
  for (const std::string& failure : TakeFailures()) result += failure + "\n";
  return result;
}

struct MemberProcess {
  explicit MemberProcess(int64_t uin, int lobbyPort, const MemberOptions& options = {}) : uin(uin) {
    if (!output || (process = fork()) < 0) throw Failure("no process");
    if (process == 0) {
      std::string result;
      try {
        result = Play(uin, lobbyPort, options);
      } catch (const std::exception& failure) { result = failure.what(); }
      std::fwrite(result.data(), 1, result.size(), output);
      std::fflush(output);
      _exit(0);
    }
  }
  bool HasEnded() {
    if (!hasEnded && waitpid(process, nullptr, WNOHANG) != 0) {
      hasEnded = true;
      SharedClock::Leave(uin);
    }
    return hasEnded;
  }
  BattleNotes Notes() {  // after the end of the process
    std::rewind(output);
    std::string text;
    for (int byte; (byte = std::getc(output)) != EOF;) text += char(byte);
    std::fclose(output);
    return BattleNotes(text.empty() ? "the process has crashed" : text);
  }

 private:
  const int64_t uin;
  pid_t process;
  std::FILE* const output = std::tmpfile();  // both processes have it
  bool hasEnded = false;
};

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
    bool hasBegun = false;
    const auto haveEnded = [&] {  // HasEnded() of both has to be called: it lets the others stop waiting
      const bool hasFirstEnded = first.HasEnded(), hasSecondEnded = second.HasEnded();
      return hasFirstEnded && hasSecondEnded;
    };
    while (!haveEnded()) {
      if (time.IsAhead())
        SleepBriefly();
      else
        time.AdvanceFrame();
      Poll();
      const bool areAllHere = std::ranges::all_of(members, [this](int64_t uin) { return bool(Account(uin).client); });
      if (areAllHere && startsBattle && !std::exchange(hasBegun, true)) StartBattle(*this, *MakeLobbyRoom(members));
    }
  }
};

void ExpectSameBattle(const BattleNotes& first, const BattleNotes& second) {
  EXPECT_THAT(first.faults, IsEmpty());
  EXPECT_THAT(second.faults, IsEmpty());
  int comparedFrames = 0;
  for (const auto& [frame, state] : first.states) {
    const auto other = second.states.find(frame);
    if (other == second.states.end()) continue;
    ASSERT_EQ(state.hash, other->second.hash) << "frame " << frame;
    EXPECT_EQ(state.players, 2);
    ++comparedFrames;
  }
  EXPECT_GT(comparedFrames, frames / 3);  // on a bad link, a client catches up often
  EXPECT_EQ(first.damage, second.damage);
  EXPECT_THAT(first.damage, SizeIs(2));
  EXPECT_THAT(first.damage, Each(testing::Pair(_, Gt(0))));
}

TEST(TeamRun, TheBattleIsTheSameForBothMembersThoughDatagramsAreLost) {
  Lobby lobby;
  SetNetworkConditions(lobby, {.lossRate = 0.2});
  MemberProcess first(members[0], lobby.port), second(members[1], lobby.port);
  lobby.ServeUntilEnd(first, second);
  ExpectSameBattle(first.Notes(), second.Notes());
}

TEST(TeamRun, HeroesObeyThoughAMemberLoadsLateAndTheOtherLosesHisLinkForASecond) {
  Lobby lobby;
  MemberProcess first(members[0], lobby.port), second(members[1], lobby.port, {.loadsLater = true});
  bool wasSilent = false;
  lobby.OnPoll([&] {
    const BattleRoom* const battle = LastBattle(lobby);
    if (battle && battle->FrameCount() > 300 && !std::exchange(wasSilent, true))
      RelayOf(lobby, members[0]).silentUntilNs = Clock::Get().MonotonicNs() + 1'000'000'000;
  });
  lobby.ServeUntilEnd(first, second);
  EXPECT_TRUE(wasSilent);
  const BattleNotes firstNotes = first.Notes(), secondNotes = second.Notes();
  ExpectSameBattle(firstNotes, secondNotes);
  constexpr int maxLateFrames = 45;  // a second without a link, and two seconds to recover
  EXPECT_LE(firstNotes.lateFrames, maxLateFrames);
  EXPECT_LE(secondNotes.lateFrames, maxLateFrames);
}

TEST(TeamRun, TwoFriendsMeetInTheTownAndBringTheirWeapons) {
  Lobby lobby;
  RegisterFeatures(lobby);
  lobby.startsBattle = false;
  MakeFriends(lobby, members[0], members[1]);
  const SharedClock today;  // so that ClaimTodaysSignIn() gets the same day as the members
  for (const int64_t uin : members) {
    GiveHero(lobby.Account(uin), uin == members[0] ? heroes::warden : heroes::ranger);
    ClaimTodaysSignIn(lobby.Account(uin));  // otherwise its window would cover the town
  }
  MemberProcess first(members[0], lobby.port, {.meetsInTown = true}),
      second(members[1], lobby.port, {.meetsInTown = true});
  lobby.ServeUntilEnd(first, second);
  ExpectSameBattle(first.Notes(), second.Notes());  // a wrong weapon is one of their faults
}

TEST(TeamRun, GoesOnWithoutAMemberWhoseClientHasEnded) {
  Lobby lobby;
  MemberProcess first(members[0], lobby.port), second(members[1], lobby.port, {.exitFrame = 20});
  lobby.ServeUntilEnd(first, second);
  const BattleNotes notes = first.Notes();
  EXPECT_THAT(notes.faults, IsEmpty());
  ASSERT_FALSE(notes.states.empty());
  EXPECT_EQ(notes.states.begin()->second.players, 2);
  EXPECT_EQ(notes.states.rbegin()->second.players, 1);
}

}  // namespace
