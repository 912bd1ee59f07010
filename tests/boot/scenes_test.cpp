// How the client's scenes follow one another, and what ends with each of them. The scenes are the town (the "lobby"),
// battles, the choice of a role, and the start with the login.
#include <malloc.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "battle/sync/frame_sync_mgr.h"
#include "boot/client.h"
#include "core/config/frame_application.h"
#include "core/framework/game_updater.h"
#include "net/game_udp_client.h"
#include "platform/engine/audio.h"
#include "platform/engine/settings.h"
#include "shell/events/battle.h"
#include "shell/events/network.h"
#include "shell/nodes/bridges.h"
#include "support/wait_for.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

namespace {

struct SceneTest : ClientOfAnyMode {
  CGameBoot& boot = *CGameBoot::Instance();
};

int CountCores() { return X2LBridge::IsValid() + X2NBridge::IsValid() + X2MBridge::IsValid(); }

std::ptrdiff_t ThreadCount() {
  return std::distance(std::filesystem::directory_iterator("/proc/self/task"), std::filesystem::directory_iterator());
}

}  // namespace

INSTANTIATE_TEST_SUITE_P(Threads, SceneTest, allModes);

TEST_P(SceneTest, ClosesTheLoadingWindowEvenIfTheSceneFails) {
  for (const char* const scene : {"LobbyScene", "BattleStart"}) Scenes::Add(scene, [] { throw Failure("no ground"); });
  const std::function<void()> switches[] = {[&] { boot.EnterMainStartScene(); }, [&] { boot.EnterToLobby(); },
                                            [&] { boot.EnterToBattle(); }};
  for (const auto& beginSwitch : switches) {
    beginSwitch();
    EXPECT_TRUE(IsOpen(PanelType::WindowID_Loading));
    FinishSwitch();
    WaitUntilLoadingCloses();
  }
  EXPECT_THAT(TakeFailures(), ElementsAre("result: no ground", "routine: the scene LobbyScene could not be built",
                                          "result: no ground", "routine: the scene BattleStart could not be built"));
}

TEST_P(SceneTest, GivesEachSceneItsStateCoresAndMusic) {
  const auto music = [&] {
    RunFrame();
    return Node::Find("SoundMgr/Music")->Require<AudioSource>().Clip()->path;
  };
  EnterTown();
  EXPECT_TRUE(IsRunning<LobbyLauncher>() && CGameBoot::IsLobbyState() && CountCores() == 3);
  EXPECT_EQ(music(), "Music/Town");
  EnterBattle();
  EXPECT_TRUE(IsRunning<BattleLauncher>() && CGameBoot::IsBattleState() && CountCores() == 3);
  EXPECT_EQ(music(), "Music/Battle");
  EnterStart();  // has no hero, so it needs no cores
  EXPECT_FALSE(boot.Launcher() || CGameBoot::IsBattleState());
  EXPECT_EQ(CountCores(), 0);
  EXPECT_EQ(music(), "Music/Town");
  EnterRoleChoice();
  EXPECT_TRUE(IsRunning<SelectRoleLauncher>() && CountCores() == 2);
  EXPECT_FALSE(X2NBridge::IsValid());  // no battle server while a role is chosen
}

TEST_P(SceneTest, SwitchesScenesWithoutLeakingMemoryOrThreads) {
  const auto threadsBefore = ThreadCount();
  FrameSyncMgr::battleSeed = 17;  // the same monsters each time, which need the same memory
  std::vector<std::size_t> usedBytes;
  for (int round = 0; round < 10; ++round) {
    EnterTown();
    EnterBattle();
    Recorder::Take();
    usedBytes.push_back(mallinfo2().uordblks);
  }
  FrameSyncMgr::battleSeed = {};
  const std::size_t bytesWithFullCaches = usedBytes[2];       // the first two rounds fill the caches
  EXPECT_LT(usedBytes.back(), bytesWithFullCaches + 20'000);  // 3 kB for each of the last rounds
  EnterStart();
  EXPECT_TRUE(WaitFor([&] { return ThreadCount() <= threadsBefore; }));  // the system lists ended threads for a moment
}

// A battle is left in each possible way, during a pause, and with a window open that only belongs there.
TEST_P(SceneTest, EndsPausesAndWindowsWithTheirScene) {
  CGameMgr& game = CGameMgr::Instance();
  for (const auto leave : {&Client::EnterTown, &Client::EnterRoleChoice, &Client::EnterBattle, &Client::EnterStart}) {
    EnterBattle();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_DPS);
    EXPECT_TRUE(IsOpen(PanelType::WindowID_DPS));
    GameMgr::SetPauseGame(true);  // only the battle
    game.SetPause(true);          // the whole client
    (this->*leave)();
    EXPECT_FALSE(IsOpen(PanelType::WindowID_DPS));
    EXPECT_FALSE(IsBattlePaused() || CGameMgr::Paused());
    EXPECT_EQ(Time::scale, 1);
    // The client counts its pauses. The end of the old one comes too late, and must not make up for the next one.
    game.SetPause(false);
    game.SetPause(true);
    EXPECT_TRUE(CGameMgr::Paused());
    game.SetPause(false);
  }
}

// A run alone stands still until the player has answered, but his friends can't wait for him. The first question is
// still open when he is called from such a run to his team's battle.
TEST_P(SceneTest, QuestionsPauseARunAloneAndNoBattleOfATeam) {
  const auto ask = [] { App_Panel::Instance().ShowCommonPopPanel("", "connect again?", {}); };
  EnterBattle();
  ask();
  EXPECT_TRUE(IsBattlePaused());
  CallTeamToBattle();
  EnterBattle();
  EXPECT_TRUE(IsOpen(PanelType::WindowID_CommonPopPanel));
  EXPECT_FALSE(IsBattlePaused());
  ask();
  EXPECT_FALSE(IsBattlePaused());
}

TEST_P(SceneTest, RanksThePlayersByTheirDamageOnlyInATeam) {
  constexpr const char* rankingButton = "伤害排行";
  EnterBattle();
  WaitUntilLoadingCloses();
  EXPECT_FALSE(IsOpen(PanelType::WindowID_DPS));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(rankingButton)));
  CallTeamToBattle();
  EnterBattle();
  WaitUntilLoadingCloses();
  EXPECT_TRUE(IsOpen(PanelType::WindowID_DPS));
  EXPECT_THAT(hand.ReadScreen(), Contains(rankingButton));
}

TEST_P(SceneTest, DropsEventsOfTheSceneThatEnds) {
  bool isHandled = false;
  EnterBattle();
  X2MBridge::Send_LMEvent_Callback([&] { isHandled = true; });
  EnterTown();
  RunFrame();
  EXPECT_FALSE(isHandled);
  X2MBridge::Send_LMEvent_Callback([&] { isHandled = true; });
  RunFrame();
  EXPECT_TRUE(isHandled);
}

TEST_P(SceneTest, SavesTheSettingsAgainWithTheNextSceneWhenTheDiskWasFull) {
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit normalSize{};
  getrlimit(RLIMIT_FSIZE, &normalSize);
  const rlimit noSize{.rlim_cur = 0, .rlim_max = normalSize.rlim_max};
  setrlimit(RLIMIT_FSIZE, &noSize);  // nothing can be written, as on a full disk
  // A name for each thread mode, since the file still has the name that the test has saved in the last one.
  const std::string name = "guest" + std::to_string(int(GetParam()));
  StoredSettings::Set("name", name);
  StoredSettings::Save();
  setrlimit(RLIMIT_FSIZE, &normalSize);
  EXPECT_THAT(TakeFailures(), Contains(testing::StartsWith("stored settings")));
  EnterTown();
  StoredSettings::Open(FrameApplication::DataPath() + "/settings");  // reads the file, as the next start does
  EXPECT_EQ(StoredSettings::Text("name"), name);
}

// The cores run in real time here. So scenes end while their worlds are being built, and in the middle of frames.
TEST_P(SceneTest, EndsScenesWithoutFailuresWhileTheCoresAreBusy) {
  Clock::Set(nullptr);
  for (int round = 0; round < 12; ++round) {
    const bool isTown = round % 2 == 1;
    if (isTown)
      boot.EnterToLobby();
    else
      boot.EnterToBattle();
    // Each round ends at another moment: a battle after 12 to 76 ms, and the town after 9 to 57 ms.
    const int frames = (3 + round * 5 % 17) * (isTown ? 10 : 1);
    const auto frameTime = std::chrono::microseconds(isTown ? 300 : 4000);
    for (int frame = 0; frame < frames || boot.IsSwitching(); ++frame) {
      const bool quitsMeanwhile = round % 3 == 2 && frame == frames / 2;
      if (quitsMeanwhile) X2LBridge::Post(MLEvent_Game_Quit{});
      if (frame == 2) X2NBridge::Send_MNEvent_StartUDPConnect("127.0.0.1", 9);  // nobody answers there
      // The network core may be using the connection. If it still did so afterwards, the sanitizers would report it.
      if (frame == frames - 1) GameUdpClient::RudpDestroy();
      Engine::RunFrame();
      std::this_thread::sleep_for(frameTime);
    }
  }
  EXPECT_THAT(TakeFailures(), IsEmpty());
  Clock::Set(&clock);
}

// The logic core posts LMEvent_Game_Quit_Suc when its world has ended. The main core ends while it handles this event.
TEST_P(SceneTest, EndsTheBattleWithinAnEvent) {
  EnterBattle();
  X2MBridge::Post(LMEvent_Game_QuitLobby_Suc{});  // only ends the town
  RunFrame();
  EXPECT_TRUE(IsRunning<BattleLauncher>());
  X2MBridge::Post(LMEvent_Game_Quit_Suc{});
  X2MBridge::Post(LMEvent_OnGameOver{});  // too late: the event before has ended the scene
  RunFrame();
  EXPECT_FALSE(boot.Launcher());
  EXPECT_EQ(CountCores(), 0);
  EXPECT_THAT(Recorder::Take(), Not(Contains("opens GameOver")));
  X2MBridge::Post(LMEvent_Callback{});  // without a scene, nothing happens
}

TEST_P(SceneTest, SwitchesScenesWithinAnEvent) {
  EnterTown();
  X2MBridge::Send_LMEvent_Callback([&] { boot.EnterToBattle(); });
  RunFrame();
  FinishSwitch();
  EXPECT_TRUE(IsRunning<BattleLauncher>());
}

// A second request for a scene replaces the first one, and goes to the end of the queue.
TEST_P(SceneTest, LoadsRequestedScenesInOrderAndEachOnlyOnce) {
  std::vector<std::string> enteredScenes;
  const auto noteScene = [&] { enteredScenes.push_back(Scenes::Current()); };
  boot.EnterToLobby(noteScene);
  boot.EnterToInitRole([&] { enteredScenes.push_back("replaced"); });
  boot.EnterToBattle([&] {
    noteScene();
    throw Failure("no room");  // the next scene loads all the same
  });
  boot.EnterToInitRole(noteScene);
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  FinishSwitch();
  EXPECT_THAT(enteredScenes, ElementsAre("LobbyScene", "BattleStart", "SelectRoleScene"));
  EXPECT_THAT(TakeFailures(), ElementsAre("scene callback: no room"));
  EXPECT_TRUE(IsRunning<SelectRoleLauncher>());
}

TEST_P(SceneTest, StartsNewCoresWhenTheSameSceneIsRequestedAgain) {
  EnterRoleChoice();
  const Weak<Component> oldLauncher(boot.Launcher());
  EnterRoleChoice();
  EXPECT_TRUE(IsRunning<SelectRoleLauncher>() && !oldLauncher);
}

TEST_P(SceneTest, ClosesTheConnectionAndTheVoiceChannelWhenATeamsBattleIsLeft) {
  EnterTown();
  CallTeamToBattle();
  GameUdpClient::RUdp();  // creates the connection
  EXPECT_TRUE(GameUdpClient::Get() && Battle_Module::IsTeamMode());
  Recorder::Take();
  boot.EnterToLobby();
  EXPECT_FALSE(GameUdpClient::Get() || Battle_Module::IsTeamMode());
  EXPECT_THAT(Recorder::Take(), Contains("voice LeaveChannelAll"));
  FinishSwitch();
}

// The player gets a phone call in the first rendered frame of the battle, and nothing is rendered any more.
TEST_P(SceneTest, StopsARunWhenNothingIsRenderedAfterItsFirstFrame) {
  std::atomic<int> logicFrames = 0;
  FrameSyncMgr::pilot = [&](PlayerInput&) { logicFrames += CGameBoot::IsBattleState(); };  // is called in each
  boot.EnterToBattle();
  while (!IsRunning<BattleLauncher>()) {
    clock.AdvanceNs(renderedFrameNs);
    Engine::RunFrame();
  }
  EXPECT_TRUE(MLogicCore::RunUntilIdle());
  for (int seconds = 0; seconds < 10; ++seconds) {
    clock.AdvanceNs(1'000'000'000);
    EXPECT_TRUE(MLogicCore::RunUntilIdle());
  }
  EXPECT_EQ(logicFrames, 15);  // those of the first second
  FinishSwitch();
  FrameSyncMgr::pilot = {};
}

TEST_P(SceneTest, ReturnsToTheLobbyWhenTheBattleServerIsLost) {
  for (const char* const button : {"取消", "确定"}) {  // "cancel" and "OK" both leave the battle
    EnterBattle();
    WaitUntilLoadingCloses();
    EXPECT_TRUE(IsOpen(PanelType::WindowID_Battle));
    X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Lost});
    RunFrame();
    EXPECT_TRUE(IsOpen(PanelType::WindowID_CommonPopPanel));
    GameMgr::SetPauseGame(true);
    Recorder::Take();
    hand.Press(button);
    EXPECT_FALSE(IsBattlePaused());  // the pause has ended with the battle
    FinishSwitch();
    EXPECT_TRUE(IsRunning<LobbyLauncher>());
    const auto lines = Recorder::Take();
    EXPECT_THAT(lines, Contains("opens Lobby"));
    EXPECT_THAT(lines, Contains("closes Battle"));
  }
}
