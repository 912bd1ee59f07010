#include "boot/scenes.h"
#include "shell/app/game_boot.h"

#include <gmock/gmock.h>
#include <malloc.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "app/hand.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/objects/pickups.h"
#include "battle/skill/skill_agent.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/world/battle_data.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "boot/cores/m_battle_logic.h"
#include "boot/cores/m_logic_core.h"
#include "boot/cores/n_battle_logic.h"
#include "boot/launchers.h"
#include "core/config/frame_application.h"
#include "core/framework/game_updater.h"
#include "lobby/global_timer.h"
#include "lobby/reward/game_over_module.h"
#include "lobby/team/battle_module.h"
#include "net/game_udp_client.h"
#include "platform/clock.h"
#include "platform/date_time.h"
#include "platform/engine/audio.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/engine/input.h"
#include "platform/engine/renderer.h"
#include "platform/engine/settings.h"
#include "platform/failure.h"
#include "proto/battle_items.h"
#include "proto/enums.h"
#include "proto/museum.h"
#include "proto/single_play.h"
#include "run/skill_select.h"
#include "shell/events/battle.h"
#include "shell/events/effects.h"
#include "shell/events/hud.h"
#include "shell/events/network.h"
#include "shell/events/rooms.h"
#include "shell/events/views.h"
#include "shell/events/windows.h"
#include "shell/nodes/bridges.h"
#include "support/boot.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/level_run.h"
#include "support/recorder.h"
#include "support/wait_for.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/control.h"
#include "view/controls/input_mono.h"
#include "view/controls/skill_btns.h"
#include "view/hero/player_view.h"
#include "view/hud/hero_hp_slider.h"
#include "view/marl_game_view_mgr.h"

using testing::Contains;
using testing::ElementsAre;

namespace {

constexpr int64_t second = 1'000'000'000, renderedFrameNs = 16'666'667;

bool IsGamePaused() { return GameMgr::PauseGame(); }

std::ptrdiff_t ThreadCount() {
  return std::distance(std::filesystem::directory_iterator("/proc/self/task"), std::filesystem::directory_iterator());
}

struct Client : testing::TestWithParam<eDemoThreadMode> {
  ManualClock clock{0};
  Recorder recorder;
  Hand hand{[this] { RunFrame(); }};

  Client() {
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};
    SceneLauncher::SelectThreadMode = GetParam();
    LoadSampleGame();
    RegisterScenes();
    BootWithoutLogin([this] { RunFrame(); });
    Node::Find("NetWorkMgr")->Destroy();  // there is no server in these tests
    RecordFailures();                     // again: the client's log has replaced the tests' handler
  }
  ~Client() override {
    Engine::Quit();
    Recorder::Take();
    Console::sink = nullptr;
    Clock::Set(nullptr);
  }
  void RunFrame() {
    clock.AdvanceNs(renderedFrameNs);
    EXPECT_TRUE(MLogicCore::RunUntilIdle());
    Engine::RunFrame();
    EXPECT_TRUE(MLogicCore::RunUntilIdle());
  }
  void RunFrames(int count) {
    for (int frame = 0; frame < count; ++frame) RunFrame();
  }
  void FinishSwitch() {
    for (int frames = 0; CGameBoot::Instance()->IsSwitching() && frames < 20; ++frames) RunFrame();
    EXPECT_FALSE(CGameBoot::Instance()->IsSwitching());
  }
  template <class Launcher>
  bool IsRunning() {
    return dynamic_cast<Launcher*>(CGameBoot::Instance()->Launcher());
  }
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(ThreadModes, Client,
                         testing::Values(eDemoThreadMode::LMN, eDemoThreadMode::LM_N, eDemoThreadMode::L_M_N));

TEST_P(Client, ClosesTheLoadingWindowEvenIfTheSceneFails) {
  CGameBoot& boot = *CGameBoot::Instance();
  App_Panel& panels = App_Panel::Instance();
  const auto isLoadingShown = [&] { return panels.IsWindowOpened(PanelType::WindowID_Loading); };
  const auto expectLoadingToEnd = [&] {
    RunFrame();
    EXPECT_TRUE(isLoadingShown());
    FinishSwitch();
    for (int i = 0; i < 600 && isLoadingShown(); ++i) RunFrame();
    EXPECT_FALSE(isLoadingShown());
  };
  boot.EnterMainStartScene();
  expectLoadingToEnd();
  for (const char* const scene : {"LobbyScene", "BattleStart"}) Scenes::Add(scene, [] { throw Failure("no ground"); });
  boot.EnterToLobby();
  expectLoadingToEnd();
  boot.EnterToBattle();
  expectLoadingToEnd();
  TakeFailures();
}

TEST_P(Client, SwitchesScenesWithoutLeakingMemoryOrThreads) {
  CGameBoot& boot = *CGameBoot::Instance();
  EXPECT_THAT(Recorder::Take(), Contains("opens DataTableUpdate"));
  const auto threadsBefore = ThreadCount();
  std::vector<std::string> enteredScenes;
  bool wasLateEventHandled = false;
  std::vector<std::size_t> usedBytes;  // after each round
  FrameSyncMgr::battleSeed = 17;       // the same monsters each time need the same memory
  for (int round = 0; round < 10; ++round) {
    X2MBridge::Send_LMEvent_Callback([&] { wasLateEventHandled = true; });  // is dropped with the scene that ends now
    boot.EnterToLobby([&] { enteredScenes.push_back(Scenes::Current()); });
    FinishSwitch();
    EXPECT_TRUE(IsRunning<LobbyLauncher>() && CGameBoot::IsLobbyState());
    EXPECT_TRUE(X2LBridge::IsValid() && X2NBridge::IsValid() && X2MBridge::IsValid());
    boot.EnterToBattle([&] { enteredScenes.push_back(Scenes::Current()); });
    FinishSwitch();
    EXPECT_TRUE(IsRunning<BattleLauncher>() && CGameBoot::IsBattleState());
    Recorder::Take();
    usedBytes.push_back(mallinfo2().uordblks);
  }
  FrameSyncMgr::battleSeed = {};
  EXPECT_EQ(enteredScenes.size(), 20u);
  EXPECT_FALSE(wasLateEventHandled);
  const auto music = [&] {  // there is only one voice for music
    RunFrame();
    return Node::Find("SoundMgr/Music")->Require<AudioSource>().Clip()->path;
  };
  EXPECT_EQ(music(), "Music/Battle");
  boot.EnterToLobby();
  FinishSwitch();
  EXPECT_EQ(music(), "Music/Town");
  const std::size_t bytesWithFullCaches = usedBytes[2];       // the first two rounds fill the caches
  EXPECT_LT(usedBytes.back(), bytesWithFullCaches + 50'000);  // a world takes a million
  boot.EnterToBattle();
  FinishSwitch();
  GameMgr::SetPauseGame(true);  // a pause that never ends by itself
  boot.EnterMainStartScene();
  FinishSwitch();
  EXPECT_EQ(music(), "Music/Town");
  EXPECT_FALSE(CGameBoot::IsBattleState() || IsGamePaused());
  EXPECT_FALSE(boot.Launcher() || X2LBridge::IsValid() || X2NBridge::IsValid() || X2MBridge::IsValid());
  EXPECT_TRUE(WaitFor([&] { return ThreadCount() <= threadsBefore; }));  // the system lists ended threads for a moment
}

// A battle is left in each possible way, during a pause, and with a window open that only belongs there.
TEST_P(Client, EndsPausesAndWindowsWithTheirScene) {
  CGameBoot& boot = *CGameBoot::Instance();
  CGameMgr& game = CGameMgr::Instance();
  const std::function<void()> waysToLeave[] = {[&] { boot.EnterToLobby(); }, [&] { boot.EnterToInitRole(); },
                                               [&] { boot.EnterToBattle(); }, [&] { boot.EnterMainStartScene(); }};
  for (const auto& leave : waysToLeave) {
    boot.EnterToBattle();
    FinishSwitch();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_DPS);
    game.SetPause(true);
    leave();
    FinishSwitch();
    EXPECT_FALSE(CGameMgr::Paused());
    EXPECT_EQ(Time::scale, 1);
    EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_DPS));
    game.SetPause(false);  // the end of the old pause comes too late, and must not count
    game.SetPause(true);
    EXPECT_TRUE(CGameMgr::Paused());
    game.SetPause(false);
  }
}

TEST_P(Client, SavesTheSettingsAgainWithTheNextSceneWhenTheDiskWasFull) {
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit normalSize{};
  getrlimit(RLIMIT_FSIZE, &normalSize);
  const rlimit noSize{.rlim_cur = 0, .rlim_max = normalSize.rlim_max};
  setrlimit(RLIMIT_FSIZE, &noSize);  // nothing can be written, as on a full disk
  const std::string name = "guest" + std::to_string(int(GetParam()));
  StoredSettings::Set("name", name);
  StoredSettings::Save();
  setrlimit(RLIMIT_FSIZE, &normalSize);
  EXPECT_THAT(TakeFailures(), Contains(testing::StartsWith("stored settings")));
  CGameBoot::Instance()->EnterToLobby();
  FinishSwitch();
  StoredSettings::Open(FrameApplication::DataPath() + "/settings");  // as the next run does
  EXPECT_EQ(StoredSettings::Text("name"), name);
}

// The cores run freely here. So scenes end while their worlds are being built, and in the middle of frames.
TEST_P(Client, EndsScenesWithoutFailuresWhileTheCoresAreBusy) {
  Clock::Set(nullptr);
  CGameBoot& boot = *CGameBoot::Instance();
  for (int round = 0; round < 12; ++round) {
    const bool isTown = round % 2 == 1;
    if (isTown)
      boot.EnterToLobby();
    else
      boot.EnterToBattle();
    const int frames = (3 + round * 5 % 17) * (isTown ? 10 : 1);  // ends at another moment in each round
    const auto frameTime = std::chrono::microseconds(isTown ? 300 : 4000);
    for (int frame = 0; frame < frames || boot.IsSwitching(); ++frame) {
      if (round % 3 == 2 && frame == frames / 2) X2LBridge::Post(MLEvent_Game_Quit{});
      if (frame == 2) X2NBridge::Send_MNEvent_StartUDPConnect("127.0.0.1", 9);  // nobody answers there
      if (frame == frames - 1) GameUdpClient::RudpDestroy();                    // while the network core uses it
      Engine::RunFrame();
      std::this_thread::sleep_for(frameTime);
    }
  }
  EXPECT_THAT(TakeFailures(), testing::IsEmpty());
  Clock::Set(&clock);
}

// The logic core must not burn a processor: if no frame is due, it sleeps.
TEST_P(Client, RunsTheLogicCoreOnlyAboutOnceForEachLogicFrame) {
  Clock::Set(nullptr);
  CGameBoot::Instance()->EnterToLobby();
  FinishSwitch();
  const int64_t passesBefore = LMDataOcean::mLogicThreadFrameCounter, timeBefore = battleStatus.aliveTime;
  std::this_thread::sleep_for(std::chrono::milliseconds(400));  // 6 logic frames
  const auto frames = (battleStatus.aliveTime - timeBefore) / LogicFrameDeltaFP.raw;
  EXPECT_GE(frames,
            GetParam() == eDemoThreadMode::L_M_N ? 5 : 0);  // without its own thread, the core stands still here
  EXPECT_LE(LMDataOcean::mLogicThreadFrameCounter - passesBefore, frames + 4);
  Clock::Set(&clock);
}

// The main core is destroyed while it dispatches an event.
TEST_P(Client, EndsASceneWithinAnEventOfThatScene) {
  CGameBoot& boot = *CGameBoot::Instance();
  boot.EnterToBattle();
  FinishSwitch();
  X2MBridge::Post(LMEvent_Game_QuitLobby_Suc{});  // only ends the town
  RunFrame();
  EXPECT_TRUE(IsRunning<BattleLauncher>());
  X2MBridge::Post(LMEvent_Game_Quit_Suc{});
  X2MBridge::Post(LMEvent_OnGameOver{});  // too late: the event before has ended the scene
  RunFrame();
  EXPECT_FALSE(boot.Launcher() || X2LBridge::IsValid() || X2NBridge::IsValid() || X2MBridge::IsValid());
  EXPECT_THAT(Recorder::Take(), testing::Not(Contains("opens GameOver")));
  X2MBridge::Post(LMEvent_Callback{});  // without a scene, nothing happens
  boot.EnterToLobby();
  FinishSwitch();
  X2MBridge::Send_LMEvent_Callback([&] { boot.EnterToBattle(); });
  RunFrame();
  FinishSwitch();
  EXPECT_TRUE(IsRunning<BattleLauncher>());
}

TEST_P(Client, LoadsRequestedScenesInOrderAndEachOnlyOnce) {
  CGameBoot& boot = *CGameBoot::Instance();
  std::vector<std::string> enteredScenes;
  const auto noteScene = [&] { enteredScenes.push_back(Scenes::Current()); };
  boot.EnterToLobby(noteScene);
  boot.EnterToBattle([&] { enteredScenes.push_back("outdated"); });  // is replaced by the second request below
  boot.EnterToInitRole(noteScene);
  boot.EnterToBattle([&] {
    noteScene();
    throw Failure("no room");
  });
  boot.EnterToInitRole(noteScene);
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  FinishSwitch();
  EXPECT_THAT(enteredScenes, ElementsAre("LobbyScene", "BattleStart", "SelectRoleScene"));
  EXPECT_THAT(TakeFailures(), ElementsAre("scene callback: no room"));
  EXPECT_TRUE(IsRunning<SelectRoleLauncher>());
  EXPECT_FALSE(X2NBridge::IsValid());  // no network while a role is selected
  const Weak<Component> oldLauncher(boot.Launcher());
  boot.EnterToInitRole();  // the same scene again comes with new cores
  FinishSwitch();
  EXPECT_TRUE(IsRunning<SelectRoleLauncher>() && !oldLauncher);
}

void PutInTeamBattle() {
  const auto match = Make<TeamMatch>(Make<TNotifyPvpMatchStart>());
  match->stage = TeamMatch::Stage::WaitingForPlayers;
  Battle_Module::GetModule().match = match;
}

// Here the team's battle is still loading.
TEST_P(Client, ClosesTheConnectionAndTheVoiceChannelWhenATeamsBattleIsLeft) {
  CGameBoot::Instance()->EnterToLobby();
  FinishSwitch();
  GameUdpClient::RUdp();
  PutInTeamBattle();
  Recorder::Take();
  CGameBoot::Instance()->EnterToLobby();
  EXPECT_FALSE(GameUdpClient::Get());
  EXPECT_FALSE(Battle_Module::IsTeamMode());
  EXPECT_THAT(Recorder::Take(), Contains("voice LeaveChannelAll"));
  FinishSwitch();
}

TEST_P(Client, KeepsNoViewOfAMonsterThatEndedBeforeItsViewCame) {
  static constexpr int dummy = 119999;             // a monster that does nothing
  struct MonsterMaker : Object, IGEventListener {  // runs on the logic core
    bool HandleEvent(BaseEvent&) override {
      for (Ref<MonsterEntity>* const monster : {&alive, &ended}) {
        *monster = WorldMgr::Get()->CreateEntity<MonsterEntity>(dummy, {6, 0, -5}, {});
      }
      ended->DisposeAll();
      return eventConsumed;
    }
    Ref<MonsterEntity> alive, ended;
  };
  CGameBoot::Instance()->EnterToBattle();
  FinishSwitch();
  const auto monsters = Make<MonsterMaker>();
  X2LBridge::Instance()->AttachListener(EventId::M2L_GamePause, monsters.Get());  // nothing else uses this event
  X2LBridge::Post(LMEvent_Game_Pause{});
  RunFrames(3);
  ASSERT_TRUE(monsters->ended);
  EXPECT_TRUE(MarlGameViewMgr::Get().FindView(monsters->alive->ID));
  EXPECT_FALSE(MarlGameViewMgr::Get().FindView(monsters->ended->ID));
}

// The server starts the battle when all devices are ready. Each device reports only its own hero.
TEST_P(Client, TellsTheServerWhenTheOwnHeroIsReady) {
  struct NetworkStandIn : ObjLogicNode, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      const auto& record = *event.As<NMEvent_SendData>().msgBody;
      if (auto* report = dynamic_cast<const TMsgReqPopLoadingProgress*>(&record)) progress.push_back(report->Progress);
      return eventConsumed;
    }
    int GetPriority(eFakeEventIdDefs) override { return 1; }
    std::vector<int> progress;
  };
  CGameBoot::Instance()->EnterToInitRole();
  FinishSwitch();
  X2NBridge::InitStaticInstance();
  const auto network = Make<NetworkStandIn>();
  Ref<IGLogicNode> bridge = X2NBridge::Instance();
  network->AttachNode(bridge);
  bridge->AttachListener(EventId::M2N_SendData, network.Get());
  PutInTeamBattle();
  const auto own = Make<Player>(), other = Make<Player>();
  own->IsSelf = true;
  for (const Ref<Player>& hero : {other, own}) {  // the battle posts this event when the hero's view exists
    X2MBridge::Instance()->SendEventSyncOnlyWhenYouKnownWhatYouAreDoing(
        FakeObjPoolMgr::FetchAutoRecycleObj(LMEvent_SetAniObj{.EntSelf = hero}));
  }
  bridge->SwapEventQueues();
  bridge->UpdateEvents();
  EXPECT_THAT(network->progress, ElementsAre(100));  // %
  Battle_Module::GetModule().Reset();
  network->DetachAllSubNodes();
  X2NBridge::ShutdownStaticInstance();
}

// Some events end at the battle node. The listeners behind it only get the others.
TEST_P(Client, PassesOnlySomeEventsToOtherListeners) {
  CGameBoot::Instance()->EnterToInitRole();
  FinishSwitch();
  const auto isConsumed = [](auto event) {
    return X2MBridge::Instance()->DispatchAnEvent(*FakeObjPoolMgr::FetchAutoRecycleObj(std::move(event)));
  };
  EXPECT_TRUE(isConsumed(LMEvent_L2M_SetPanelShow{}) && isConsumed(LMEvent_SyncPos{}) &&
              isConsumed(LMEvent_CreateFloorTile{}));
  EXPECT_FALSE(isConsumed(LMEvent_GotoNextMap{}) || isConsumed(LMEvent_Battle_GetGold{}));
}

// Each event for the analytics has these fields.
const std::string commonFields = " channel=eDefault device_id=headless platform=Android";

TEST_P(Client, ReportsAnExceptionThatEndsTheProcess) {
  const auto crash = [] {
    std::signal(SIGABRT, [](int) {
      for (const auto& request : Recorder::Take()) std::fprintf(stderr, "%s\n", request.c_str());
    });
    std::thread([] { throw std::out_of_range("no such room"); }).join();
  };
  EXPECT_DEATH(crash(), "track app_crash .*reason=out_of_range : no such room");
}

TEST_P(Client, RunsTasksOfOtherThreadsOnTheMainThread) {
  std::vector<std::string> ran;
  CGameBoot::AddTaskInMainThread([&] {
    ran.push_back("first");
    CGameBoot::AddTaskInMainThread([&] { ran.push_back("added by first"); });
  });
  CGameBoot::AddTaskInMainThread([] { throw Failure("no file"); });
  const auto removedTask = CGameBoot::AddTaskInMainThread([&] { ran.push_back("removed"); });
  std::thread([&] {
    EXPECT_FALSE(CGameBoot::IsInMainThead());
    CGameBoot::AddTaskInMainThread([&] {
      EXPECT_TRUE(CGameBoot::IsInMainThead());
      ran.push_back("of another thread");
    });
  }).join();
  CGameBoot::RemoveTaskInMainThread(removedTask);
  // The value of this task adds another task when it ends. That must not deadlock.
  std::shared_ptr<void> value(nullptr, [](void*) { CGameBoot::AddTaskInMainThread([] {}); });
  CGameBoot::RemoveTaskInMainThread(CGameBoot::AddTaskInMainThread([value = std::move(value)] {}));
  RunFrame();
  EXPECT_THAT(ran, ElementsAre("first", "of another thread"));
  EXPECT_THAT(TakeFailures(), ElementsAre("TaskInMainThread ERROR: no file"));
  RunFrame();
  EXPECT_THAT(ran, ElementsAre("first", "of another thread", "added by first"));
}

TEST_P(Client, ReportsExceptionsOfComponentsAndGoesOn) {
  struct Faller : Component {
    void Start() override { throw Failure("no ground"); }
    Routine Fall() {
      co_await NextFrame();
      throw std::out_of_range("too deep");
    }
  };
  Faller& faller = Node::Create("faller").Add<Faller>();
  faller.Run(faller.Fall());
  Recorder::Take();
  RunFrame();
  const std::string crash = "track app_crash" + commonFields + " reason=";
  EXPECT_THAT(Recorder::Take(), ElementsAre(crash + "Failure : no ground", crash + "out_of_range : too deep"));
  EXPECT_EQ(TakeFailures().size(), 2u);
}

TEST_P(Client, ReportsTheEndOfARunToTheServers) {
  const std::string run = " Dungeon_Team_up=0 Dungeon_id=0 Dungeon_result=";  // 1: won, 2: lost
  CGameBoot& boot = *CGameBoot::Instance();
  boot.EnterToBattle();
  FinishSwitch();
  GameMgr::SetPauseGame(true);  // the battle itself must not send events here
  RunFrame();
  battleStatus.aliveTime = FP(90).raw;  // s
  battleStatus.curMapIndex = 2;
  Recorder::Take();
  static std::map<int, int> achievements;  // the last value of each kind
  static int64_t seconds;
  achievements.clear();
  seconds = 0;
  static const auto record = ProtoController::onSend;
  ProtoController::onSend = [](const TarsStruct& request) {
    record(request);
    if (const auto* const report = dynamic_cast<const TMsgReqReportAchi*>(&request))
      achievements[report->iAchiType] = report->iFinishValue;
    if (const auto* const end = dynamic_cast<const TMsgReqSinglePlayFinish*>(&request)) seconds = end->lBattleTime;
  };
  X2MBridge::Post(LMEvent_OnGameOver{.bWin = true, .Golds = 5});
  RunFrame();
  EXPECT_EQ(seconds, 90);
  EXPECT_EQ(achievements[EN_ACHI_TYPE_TIME_PASS], 90);
  EXPECT_EQ(achievements[EN_ACHI_TYPE_PASS_CUSTOMS], 2);
  EXPECT_EQ(GameOver_Module::gameoverEvt->Golds, 5);
  EXPECT_THAT(Recorder::Take(),
              ElementsAre("ads LoadAd 1", "sends TMsgReqReportAchi", "opens GameOver", "news SendGameOverEvent",
                          "sends TMsgReqReportAchi", "sends TMsgReqReportAchi", "sends TMsgReqSinglePlayFinish",
                          "track Dungeon" + run + "1" + commonFields,
                          "track Dungeon_weapon_use" + run + "1" + commonFields + " weapon_id=90001",
                          "sends TMsgReqReportAchi"));
  X2MBridge::Post(LMEvent_OnGameOver{.ShowOverPanel = false});
  RunFrame();
  EXPECT_EQ(achievements[EN_ACHI_TYPE_PASS_CUSTOMS], 1);  // the second map was not passed
  EXPECT_THAT(Recorder::Take(), ElementsAre("news SendGameOverEvent", "sends TMsgReqSinglePlayFinish",
                                            "track Dungeon" + run + "2" + commonFields,
                                            "track Dungeon_weapon_use" + run + "2" + commonFields + " weapon_id=90001",
                                            "sends TMsgReqReportAchi"));

  X2MBridge::Post(LMEvent_Battle_GetGold{.GoldTotal = 7, .IsSelf = true});
  X2MBridge::Post(LMEvent_Battle_GetGold{.GoldTotal = 9});  // a teammate's gold
  RunFrame();
  EXPECT_THAT(Recorder::Take(), ElementsAre("news BATTLE_GET_GOLD 7"));

  // Items for the warehouse stay with the logic until the run ends, and others go into the bag. An unknown one is
  // reported.
  constexpr int warehouseItem = 5, bagItem = 6, unknownItem = 7;
  LoadConfig("[Item]\niID iWarehouseSort\n5 1\n6 0\n");
  for (const int id : {warehouseItem, bagItem, unknownItem})
    X2MBridge::Post(LMEvent_PropPick{.propData = {.Numebr = 1, .IiD = id}});
  RunFrame();
  EXPECT_THAT(Recorder::Take(), ElementsAre("news Mode_BoxItem_UpdateDataDes", "sends TMsgReqGetItem",
                                            "news Mode_BoxItem_UpdateDataDes", "sends TMsgReqGetItem"));
  EXPECT_THAT(TakeFailures(), ElementsAre("MBattleLogic.PropPickUp: no item 7"));
  GameMgr::SetPauseGame(false);
}

// The player gets a phone call in the first rendered frame of the battle, and nothing is rendered any more.
TEST_P(Client, StopsARunWhenNothingIsRenderedAfterItsFirstFrame) {
  std::atomic<int> inputs = 0;
  FrameSyncMgr::pilot = [&](PlayerInput&) { inputs += CGameBoot::IsBattleState(); };
  CGameBoot::Instance()->EnterToBattle();
  while (!IsRunning<BattleLauncher>()) {
    clock.AdvanceNs(renderedFrameNs);
    Engine::RunFrame();
  }
  EXPECT_TRUE(MLogicCore::RunUntilIdle());
  for (int seconds = 0; seconds < 10; ++seconds) {
    clock.AdvanceNs(second);
    EXPECT_TRUE(MLogicCore::RunUntilIdle());
  }
  EXPECT_LE(inputs, 15);  // a second has 15 logic frames, with an input each
  FinishSwitch();
  FrameSyncMgr::pilot = {};
}

TEST_P(Client, ReturnsToTheLobbyWhenTheBattleServerIsLost) {
  CGameBoot::Instance()->EnterToBattle();
  FinishSwitch();
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Battle);
  X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Lost});
  RunFrame();
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel));
  GameMgr::SetPauseGame(true);
  hand.Press("取消");            // "cancel": both buttons leave the battle
  EXPECT_FALSE(IsGamePaused());  // the pause has ended with the battle
  FinishSwitch();
  EXPECT_TRUE(IsRunning<LobbyLauncher>());
  const auto lines = Recorder::Take();
  EXPECT_THAT(lines, Contains("opens Lobby"));
  EXPECT_THAT(lines, Contains("closes Battle"));
}

// The logic core also answers when it has no world any more, while windows still send events to it.
TEST_P(Client, AnswersEveryRequestToQuitTheBattle) {
  CGameBoot::Instance()->EnterToLobby();  // after the first quit, its cores go on without a world
  FinishSwitch();
  Recorder::Take();
  for (int quit = 1; quit <= 2; ++quit) {
    X2LBridge::Post(MLEvent_Game_Quit{});
    X2LBridge::Post(MLEvent_InputUpdate{});  // is ignored without a world
    RunFrame();
    EXPECT_THAT(Recorder::Take(), ElementsAre("news BATTLE_GAME_QUIT_BATTLE"));
  }
  EXPECT_THAT(TakeFailures(), testing::IsEmpty());
  X2LBridge::Post(MLEvent_AddBuff{});  // needs a world, so it fails
  RunFrame();
  EXPECT_THAT(TakeFailures(), ElementsAre(testing::EndsWith("excepton -> no world")));
  EXPECT_TRUE(IsRunning<LobbyLauncher>());
}

constexpr int bread = 30101, apple = 30102;         // items
constexpr int itemOnTheFloor = 4001, wall = 10000;  // types of entities
constexpr int testBuff = 5003, testSkill = 2101;

// All cores run on the main thread here, so that a test can read and change the battle.
struct Battle : Client {
  Battle() {
    CGameBoot::Instance()->EnterToBattle();
    FinishSwitch();
    RunFrame();
  }
  template <class Event>
  void PostAndRun(Event event) {
    X2LBridge::Post(std::move(event));
    RunFrame();
  }
  std::size_t CountEntities(int id) const {
    std::size_t count = 0;
    WorldMgr::Get()->ForEachEntity([&](const BaseEntity& entity) { count += entity.IDType == id; });
    return count;
  }
};
INSTANTIATE_TEST_SUITE_P(OneThread, Battle, testing::Values(eDemoThreadMode::LMN));

TEST_P(Battle, SendsTheLootOfARunOnceWhenItsButtonIsPressedTwice) {
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Loading);
  battleStatus.curMapIndex = 3;
  X2MBridge::Post(LMEvent_OnGameOver{.bWin = true, .Golds = 130, .OutBPItems = {{.Numebr = 2, .IiD = bread}}});
  RunFrame();
  EXPECT_TRUE(IsGamePaused());
  Recorder::Take();
  Node& button = hand.Find("领取");  // collect
  for (int press = 1; press <= 2; ++press) {
    Input::PointerDown(button);
    Input::PointerUp();
  }
  RunFrames(4);
  FinishSwitch();
  const auto lines = Recorder::Take();
  EXPECT_EQ(std::ranges::count(lines, "sends TMsgReqBatchChangeItemNum"), 1);
  EXPECT_THAT(lines, Contains("opens Lobby"));
  EXPECT_TRUE(IsRunning<LobbyLauncher>());
  EXPECT_FALSE(IsGamePaused());
  for (const auto window : {PanelType::WindowID_GameOver, PanelType::WindowID_Battle}) {
    EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(window));
  }
}

TEST_P(Battle, ReportsTheRunOnceWhenThePlayerGivesUp) {
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Loading);
  RunFrame();
  hand.Press("暂停");  // pause
  EXPECT_TRUE(IsGamePaused());
  hand.Press("继续");  // continue
  EXPECT_FALSE(IsGamePaused());
  hand.Press("暂停");  // pause
  Recorder::Take();
  hand.Press("返回大厅");  // back to the town
  FinishSwitch();
  const auto lines = Recorder::Take();
  EXPECT_EQ(std::ranges::count(lines, "sends TMsgReqSinglePlayFinish"), 1);
  EXPECT_TRUE(IsRunning<LobbyLauncher>());
  EXPECT_FALSE(IsGamePaused());
  for (const auto window : {PanelType::WindowID_GameOver, PanelType::WindowID_Battle, PanelType::WindowID_Pause}) {
    EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(window));
  }
}

// The columns of skills spin at first, and can't be pressed until they stop.
TEST_P(Battle, OffersTwoDifferentSkillsWhenTheHeroGainsTwoLevelsAtOnce) {
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Loading);
  RunFrames(10);  // until the hero has his skills
  std::set<int> learntSkills;
  // The event has the level after the reached one: these are the levels 2 and 3.
  for (const int level : {3, 4}) X2MBridge::Post(LMEvent_ShowChoose{.curLevel = level, .IsSelf = true});
  RunFrame();
  const auto isWindowOpen = [] { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_ChooseSkill); };
  for (const char* const title : {"请选择2级技能", "请选择3级技能"}) {  // "choose a skill for level 2", and 3
    ASSERT_TRUE(isWindowOpen());
    EXPECT_THAT(hand.ReadScreen(), Contains(title));
    const Node& window = *CUIFrame::Instance().GetControl("SkillSelect_Control")->ViewObj;
    const SkillSelectColumnPanel& column = *window.GetAllBelow<SkillSelectColumnPanel>()[1];
    EXPECT_THROW(hand.Press(column.list[0].GetNode()), Failure);
    RunFrames(150);
    hand.Press(column.list[0].GetNode());
    learntSkills.insert(column.OfferedSkill());
    hand.Press("确定");  // OK
  }
  EXPECT_FALSE(isWindowOpen());
  EXPECT_EQ(learntSkills.size(), 2);
  for (const int skill : learntSkills) EXPECT_TRUE(WorldMgr::Get()->EntHost()->SkillAgent->GetSkillByID(skill));
}

TEST_P(Battle, ChangesTheHeroAndTheWorldWhenWindowsAskForIt) {
  const Ref<Player> hero(WorldMgr::Get()->EntHost());
  ASSERT_TRUE(hero);
  PostAndRun(MLEvent_AddBuff{.buffID = testBuff});
  EXPECT_TRUE(hero->GetBuffByID(testBuff));
  hero->SetHPValue(100);
  PostAndRun(MLEvent_ChangeAttribute{.strAttr = "HPRecover + 20"});
  EXPECT_EQ(hero->HPValue(), 120);

  // Items come into his bag, and fall to the ground.
  X2LBridge::Send_MLEvent_PropPick({.Numebr = 2, .Locaposint = 256 + 7, .IiD = bread});  // a slot has 8 bits
  RunFrame();
  const auto& bag = hero->BattleData().GetItemList();
  EXPECT_THAT(bag, ElementsAre(PropData{.Numebr = 2, .Locaposint = 7, .IiD = bread}));
  const std::size_t itemsBefore = CountEntities(itemOnTheFloor);
  X2LBridge::Send_MLEvent_PropDiscard({.Numebr = 2, .IiD = bread});
  PostAndRun(MLEvent_RewardItem{.pos = hero->Position(), .dropStr = {"2;30101;1;10000"}});  // a bread
  PostAndRun(MLEvent_PropCreate{.PropDataList = {{.Numebr = 1, .IiD = apple}}});
  RunFrames(60);
  EXPECT_THAT(bag, testing::IsEmpty());
  EXPECT_EQ(CountEntities(itemOnTheFloor), itemsBefore + 3);  // the discarded stack, the reward and the apple

  const std::size_t wallsBefore = CountEntities(wall);
  PostAndRun(MLEvent_CreateEntity{.pos = hero->Position(), .EntityType = ETypeEntity::Goods, .EntityID = wall});
  EXPECT_EQ(CountEntities(wall), wallsBefore + 1);

  // The player has watched an ad, and then changes his hero.
  OptStatusEnum adStatus{};
  X2LBridge::SendM2LOnAdPlaySuccess(OptStatusEnum::ShowADSuccess, [&](OptStatusEnum status) { adStatus = status; });
  constexpr int otherHero = 1001;
  BattleContext::Publish([](BattleContext& context) { context.iRoleID = otherHero; });
  PostAndRun(MLEvent_ChangeRoleInfo{.ChangeID = true});
  RunFrames(10);  // the old hero ends with a logic frame
  EXPECT_EQ(adStatus, OptStatusEnum::ShowADSuccess);
  EXPECT_TRUE(WorldMgr::Get()->EntHost() && WorldMgr::Get()->EntHost() != hero.Get());
  EXPECT_THAT(TakeFailures(), testing::IsEmpty());
}

// The server sends the input to all members, so all devices change the hero in the same logic frame.
TEST_P(Battle, SendsChangesOfTheHeroWithHisInputInATeam) {
  const auto handle = [](auto event) {  // at once, before the next input is taken
    X2LBridge::Instance()->DispatchAnEvent(*FakeObjPoolMgr::FetchAutoRecycleObj(std::move(event)));
  };
  BattleContext::Publish([](BattleContext& context) { context.isTeamBattle = true; });
  BattleContext::Begin();
  handle(MLEvent_AddBuff{.buffID = testBuff});
  handle(MLEvent_AddSkill{.skillID = testSkill});
  handle(MLEvent_ChangeAttribute{.strAttr = "HPRecover + 20"});
  handle(MLEvent_PropPick{.propData = {.Numebr = 2, .IiD = bread}});
  Player& hero = *WorldMgr::Get()->EntHost();
  CBattleData& data = hero.BattleData();
  EXPECT_EQ(data.PopOprateBuff()->nBuffId, testBuff);
  EXPECT_EQ(data.PopOprateSkill()->nSkillID, testSkill);
  EXPECT_EQ(data.PopOprateProperty()->iPropValue, 20000);  // in thousandths
  EXPECT_EQ(data.PopOprateItem()->nItemID, bread);
  EXPECT_THAT(data.GetItemList(), testing::IsEmpty());
  EXPECT_FALSE(hero.GetBuffByID(testBuff) || hero.SkillAgent->GetSkillByID(testSkill));
  BattleContext::Publish([](BattleContext& context) { context.isTeamBattle = false; });
}

TEST_P(Battle, RunsACallbackOnceWhenItsEventComesTwice) {
  int mainCalls = 0, adCalls = 0, logicCalls = 0;
  const auto toMain = FakeObjPoolMgr::FetchAutoRecycleObj(LMEvent_Callback{.callback = [&] { ++mainCalls; }});
  const auto aboutAd = FakeObjPoolMgr::FetchAutoRecycleObj(
      LMEvent_OnAdPopOptStatusCallBack{.OnAdPopOptStatusCallBack = [&](OptStatusEnum) { ++adCalls; }});
  const auto toLogic = FakeObjPoolMgr::FetchAutoRecycleObj(LMEvent_Callback{.callback = [&] { ++logicCalls; }});
  for (int round = 1; round <= 2; ++round) {
    X2MBridge::Send(toMain);
    X2LBridge::Send(aboutAd);
    X2LBridge::Send(toLogic);
    RunFrame();
  }
  EXPECT_EQ(mainCalls, 1);
  EXPECT_EQ(adCalls, 1);
  EXPECT_EQ(logicCalls, 1);
}

TEST_P(Battle, ShowsTheHerosLifeAndShieldOnHisBar) {
  RunFrames(60);
  Player& hero = *WorldMgr::Get()->EntHost();
  const Node& bar = dynamic_cast<const PlayerView*>(MarlGameViewMgr::Get().OwnHeroView())->GetHpSlider()->GetNode();
  for (int hit = 0; hit < 3; ++hit) {
    hero.SetHPValue(hero.HPValue() - hit);
    hero.BeHit({.num = 10});
    RunFrames(2);
    EXPECT_EQ(bar.Child("TxtHpShieldNum").Require<Text>().text,
              Format("{0}+{1}", hero.HPValue(), hero.DataEntity->GetCurrentShield()));
  }
}

// The hero turns grey when he dies. At his last death, the camera also moves closer, and time runs slowly until the
// result is shown or the player leaves.
TEST_P(Battle, ShowsTheHerosLastDeathInSlowMotion) {
  RunFrames(60);
  Player& hero = *WorldMgr::Get()->EntHost();
  const auto* const view = dynamic_cast<const EntityView*>(MarlGameViewMgr::Get().OwnHeroView());
  ASSERT_TRUE(view);
  const auto isGrey = [&] {
    const auto& body = view->Mask->Body->Require<SkinnedMeshRenderer>();
    return body.sharedMaterial->keywords.contains("SHOW_GRAY");
  };
  const auto cameraHeight = [] { return Node::Find("MainCamera")->WorldTransform().position.y; };
  const float usualHeight = cameraHeight();
  EXPECT_FALSE(isGrey());
  const auto killHero = [&] {
    LevelRun::Kill(hero);
    RunFrames(3);
    App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
    EXPECT_TRUE(isGrey());
  };
  killHero();
  EXPECT_EQ(Time::scale, 1);  // he can be revived once
  PostAndRun(MLEvent_AloneRevive{.OptType = MLEvent_AloneRevive::revive});
  RunFrames(300);
  EXPECT_FALSE(isGrey());
  killHero();
  EXPECT_FLOAT_EQ(Time::scale, 0.3f);
  EXPECT_GT(cameraHeight(), usualHeight - 1);
  RunFrames(180);
  EXPECT_LT(cameraHeight(), usualHeight - 5);
  EXPECT_FLOAT_EQ(Time::scale, 0.3f);
  CGameBoot::Instance()->EnterMainStartScene();  // the player logs out meanwhile
  FinishSwitch();
  EXPECT_EQ(Time::scale, 1);
}

TEST_P(Client, TellsTheLogicWhatThePlayerPresses) {
  static PlayerInput lastPress;
  struct LogicStandIn : BridgeListener<X2LBridge> {
    LogicStandIn() : BridgeListener{Handlers<OnInput>()} {}
    static void OnInput(const MLEvent_InputUpdate& evt) {
      if (evt.Input.skillId || evt.Input.isInputFire) lastPress = evt.Input;
    }
  };
  LLogicCore::MakeBattleNode = []() -> Ref<ObjLogicNode> { return Make<LogicStandIn>(); };
  CGameBoot::Instance()->EnterToBattle();
  FinishSwitch();
  LLogicCore::MakeBattleNode = nullptr;
  InputMono& input = *Node::Find("GameManager")->Get<InputMono>();
  Input::axes["Horizontal"] = -1;  // to the left
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Loading);
  const SkillBtns& buttons = *MarlGameViewMgr::Get().SkillButtons;
  hand.Press(buttons[SkillBtns::ActiveSkill].GetNode());
  EXPECT_EQ(lastPress, (PlayerInput{.inputDir = {-1, 0}, .skillId = SkillBtns::ActiveSkill}));
  input.Enable = false;  // from now on, the stick sets the direction
  input.SetJoyDir({0, 0.5_fp});
  hand.PutFinger(buttons[SkillBtns::Attack].GetNode());
  EXPECT_EQ(lastPress, (PlayerInput{.inputDir = {0, 0.5_fp},
                                    .isInputFire = true,
                                    .isLongPress = true,
                                    .touchState = int(InputUIEventType::PressDown)}));
  hand.LiftFinger();
  Input::axes.clear();
}

TEST(GlobalTimerTest, CallsBackOneEventASecondInTheOrderOfTheirTimes) {
  ManualClock clock{DateTime::Of(2026, 5, 1).ticks};
  Clock::Set(&clock);
  std::vector<std::string> called;
  const auto note = [&](const char* name) { return [&called, name] { called.push_back(name); }; };
  GlobalTimerSystem& timer = GlobalTimerSystem::Instance();
  timer.CreateTimer();
  const int64_t now = timer.Timer()->GlobalTimeStamp();
  const ErrorLog log;
  constexpr int firstId = 1, secondId = 2, repeatableId = 3;
  constexpr bool isRepeatable = true;
  EXPECT_FALSE(timer.AddTimerEvent(firstId, now - 1, note("in the past")));
  EXPECT_TRUE(timer.AddTimerEvent(firstId, now + 2, note("replaced")));
  EXPECT_TRUE(timer.AddTimerEventInTime(firstId, 4, note("after 4 s")));  // replaces the one before
  EXPECT_TRUE(timer.AddTimerEvent(secondId, now, [&] {
    called.push_back("now");
    EXPECT_TRUE(timer.AddTimerEventInTime(secondId, 2, note("2 s later")));
    throw Failure("nobody home");
  }));
  EXPECT_TRUE(timer.AddTimerEvent(repeatableId, now, note("also now"), isRepeatable));
  std::vector<std::size_t> callCounts;  // after each second
  for (int i = 0; i < 9; ++i) {
    Engine::RunFrame();
    callCounts.push_back(called.size());
    clock.AdvanceNs(second);
  }
  EXPECT_THAT(called, ElementsAre("now", "also now", "2 s later", "after 4 s"));
  EXPECT_THAT(callCounts, ElementsAre(0, 1, 2, 2, 3, 4, 4, 4, 4));
  EXPECT_THAT(TakeFailures(), ElementsAre("GlobalTimer: nobody home"));

  EXPECT_TRUE(timer.AddTimerEventInTime(firstId, 3600, note("after an hour")));
  clock.AdvanceNs(4000 * second);  // the device sleeps
  for (int i = 0; i < 2; ++i) {
    Engine::RunFrame();
    clock.AdvanceNs(second);
  }
  EXPECT_EQ(called.back(), "after an hour");
  timer.DestroyTimer();
  EXPECT_FALSE(timer.AddTimerEvent(firstId, now + 99, note("without a timer")));
  Engine::Quit();
  Clock::Set(nullptr);
}
