// How the client's cores work together, and what they report when something fails.
#include <csignal>

#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/world/frame_time.h"
#include "battle/world/world_mgr.h"
#include "boot/client.h"
#include "platform/engine/input.h"
#include "proto/battle_items.h"
#include "shell/do.h"
#include "shell/events/battle.h"
#include "shell/events/effects.h"
#include "shell/events/hud.h"
#include "shell/events/network.h"
#include "shell/events/rooms.h"
#include "shell/events/views.h"
#include "shell/events/windows.h"
#include "shell/nodes/bridges.h"
#include "support/sample_game.h"
#include "support/wait_for.h"
#include "view/controls/input_mono.h"
#include "view/controls/skill_btns.h"
#include "view/marl_game_view_mgr.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct CoreTest : ClientOfAnyMode {};
struct LogicThread : Client {
  LogicThread() : Client(eDemoThreadMode::L_M_N) {}
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Threads, CoreTest, allModes);

// The logic core must sleep while no frame is due, and not keep a processor busy.
TEST_F(LogicThread, LoopsOnlyAboutOnceForEachLogicFrame) {
  Clock::Set(nullptr);  // real time
  EnterTown();
  const int64_t loopsBefore = LMDataOcean::mLogicThreadFrameCounter, timeBefore = battleStatus.aliveTime;
  const auto frames = [&] { return (battleStatus.aliveTime - timeBefore) / LogicFrameDeltaFP.raw; };
  const auto render = [] {  // a whole rendered frame would also post events, and each wakes the logic core
    FrameSyncMgr::OnRenderedFrame();
    SleepBriefly();
  };
  EXPECT_TRUE(WaitFor([&] { return frames() >= 10; }, render));
  constexpr int otherLoops = 8;  // for events, and after each moment in which a busy machine stands still
  EXPECT_LE(LMDataOcean::mLogicThreadFrameCounter - loopsBefore, frames() + otherLoops);
  Clock::Set(&clock);
}

TEST_P(CoreTest, KeepsNoViewOfAMonsterThatEndedBeforeItsViewCame) {
  EnterBattle();
  Ref<MonsterEntity> alive, ended;
  DoOnLogicCore([&] {
    for (Ref<MonsterEntity>* const monster : {&alive, &ended}) {
      *monster = WorldMgr::Get()->CreateEntity<MonsterEntity>(monsters::dummy, {6, 0, -5}, {});
    }
    ended->DisposeAll();
  });
  RunFrames(3);
  ASSERT_TRUE(ended);
  EXPECT_TRUE(MarlGameViewMgr::Get().FindView(alive->ID));
  EXPECT_FALSE(MarlGameViewMgr::Get().FindView(ended->ID));
}

// The server starts the battle when all devices are ready. Each device reports only its own hero.
TEST_P(CoreTest, TellsTheServerWhenTheOwnHeroIsReady) {
  EnterRoleChoice();
  RunFrames(10);  // the hero of this scene is complete by then
  CallTeamToBattle();
  const PostedEvents<NMEvent_SendData> sent;
  const auto own = Make<Player>(), other = Make<Player>();
  own->IsSelf = true;
  const auto reportedProgress = [&](const Ref<Player>& hero) {
    sent.all.clear();
    X2MBridge::Post(LMEvent_SetAniObj{.EntSelf = hero});  // the hero's figure is complete
    RunFrame();
    std::vector<int> progress;
    for (const auto& event : sent.all) {
      const auto* const report = dynamic_cast<const TMsgReqPopLoadingProgress*>(event.msgBody.Get());
      if (report) progress.push_back(report->Progress);
    }
    return progress;
  };
  EXPECT_THAT(reportedProgress(other), IsEmpty());
  EXPECT_THAT(reportedProgress(own), ElementsAre(100));  // %
  Battle_Module::GetModule().Reset();
}

// MBattleLogic gets these events first. It consumes the first three, and passes the last two on.
TEST_P(CoreTest, PassesOnlySomeEventsToOtherListeners) {
  struct LaterListener : Object, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      keys.push_back(event.EventKey());
      return eventPassedOn;
    }
    std::vector<eFakeEventIdDefs> keys;
  };
  EnterRoleChoice();
  const auto listener = Make<LaterListener>();
  const auto post = [&]<class Event>(Event event) {
    X2MBridge::Instance()->AttachListener(Event::Key, listener.Get());
    X2MBridge::Post(std::move(event));
  };
  post(LMEvent_L2M_SetPanelShow{});
  post(LMEvent_SyncPos{});
  post(LMEvent_CreateFloorTile{});
  post(LMEvent_GotoNextMap{});
  post(LMEvent_Battle_GetGold{});
  RunFrame();
  EXPECT_THAT(listener->keys, ElementsAre(LMEvent_GotoNextMap::Key, LMEvent_Battle_GetGold::Key));
}

TEST_P(CoreTest, RunsACallbackOnceWhenItsEventComesTwice) {
  EnterBattle();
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

// Windows may still send events to the logic core when its world has ended.
TEST_P(CoreTest, AnswersEveryRequestToQuitTheBattle) {
  EnterTown();  // after the first quit, its cores go on without a world
  Recorder::Take();
  for (int quit = 1; quit <= 2; ++quit) {
    X2LBridge::Post(MLEvent_Game_Quit{});
    X2LBridge::Post(MLEvent_InputUpdate{});  // is ignored without a world
    RunFrame();
    EXPECT_THAT(Recorder::Take(), ElementsAre("news BATTLE_GAME_QUIT_BATTLE"));
  }
  EXPECT_THAT(TakeFailures(), IsEmpty());
  X2LBridge::Post(MLEvent_AddBuff{});  // needs a world, so it fails
  RunFrame();
  EXPECT_THAT(TakeFailures(), ElementsAre(testing::EndsWith("excepton -> no world")));
  EXPECT_TRUE(IsRunning<LobbyLauncher>());
}

TEST_P(CoreTest, TellsTheLogicWhatThePlayerPresses) {
  EnterBattle();
  WaitUntilLoadingCloses();
  const SkillBtns& buttons = *MarlGameViewMgr::Get().SkillButtons;
  const PostedEvents<MLEvent_InputUpdate> inputs;
  const auto lastPress = [&] {
    PlayerInput press;
    for (const auto& [input] : inputs.all) {
      if (input.skillId || input.isInputFire) press = input;
    }
    return press;
  };
  Input::axes["Horizontal"] = -1;  // the key for "left"
  hand.Press(buttons[SkillBtns::ActiveSkill].GetNode());
  EXPECT_EQ(lastPress(), (PlayerInput{.inputDir = {-1, 0}, .skillId = SkillBtns::ActiveSkill}));

  InputMono& controls = *Node::Find("GameManager")->Get<InputMono>();
  controls.Enable = false;  // from now on, the stick sets the direction, and not the keys
  controls.SetJoyDir({0, 0.5_fp});
  hand.PutFinger(buttons[SkillBtns::Attack].GetNode());
  EXPECT_EQ(lastPress(), (PlayerInput{.inputDir = {0, 0.5_fp},
                                      .isInputFire = true,
                                      .isLongPress = true,  // from the first frame on
                                      .touchState = int(InputUIEventType::PressDown)}));
  hand.LiftFinger();
  Input::axes.clear();
}

// --- tasks and exceptions

TEST_P(CoreTest, RunsTasksOfOtherThreadsOnTheMainThread) {
  std::vector<std::string> ran;
  CGameBoot::AddTaskInMainThread([&] {
    ran.push_back("first");
    CGameBoot::AddTaskInMainThread([&] { ran.push_back("added by first"); });
  });
  CGameBoot::AddTaskInMainThread([] { throw Failure("no file"); });
  const auto removedTask = CGameBoot::AddTaskInMainThread([&] { ran.push_back("removed"); });
  CGameBoot::RemoveTaskInMainThread(removedTask);
  std::thread([&] {
    EXPECT_FALSE(CGameBoot::IsInMainThead());
    CGameBoot::AddTaskInMainThread([&] {
      EXPECT_TRUE(CGameBoot::IsInMainThead());
      ran.push_back("of another thread");
    });
  }).join();
  RunFrame();
  EXPECT_THAT(ran, ElementsAre("first", "of another thread"));
  EXPECT_THAT(TakeFailures(), ElementsAre("TaskInMainThread ERROR: no file"));
  RunFrame();
  EXPECT_THAT(ran, ElementsAre("first", "of another thread", "added by first"));
}

// The values that a removed task has captured end with it. Here this adds another task, which must not be a deadlock.
TEST_P(CoreTest, RemovesATaskThatAddsAnotherOneWhenItsValuesEnd) {
  std::shared_ptr<void> value(nullptr, [](void*) { CGameBoot::AddTaskInMainThread([] {}); });
  CGameBoot::RemoveTaskInMainThread(CGameBoot::AddTaskInMainThread([value = std::move(value)] {}));
}

TEST_P(CoreTest, ReportsAnExceptionThatEndsTheProcess) {
  const auto crash = [] {
    std::signal(SIGABRT, [](int) {
      for (const auto& request : Recorder::Take()) std::fprintf(stderr, "%s\n", request.c_str());
    });
    std::thread([] { throw std::out_of_range("no such room"); }).join();
  };
  EXPECT_DEATH(crash(), "track app_crash .*reason=out_of_range : no such room");
}

TEST_P(CoreTest, ReportsExceptionsOfComponentsAndRunsTheOthers) {
  struct Faller : Component {
    void Start() override { throw Failure("no ground"); }
    Routine Fall() {
      co_await NextFrame();
      throw std::out_of_range("too deep");
    }
  };
  struct Walker : Component {
    void Update() override { ++steps; }
    int steps = 0;
  };
  Faller& faller = Node::Create("faller").Add<Faller>();
  faller.Run(faller.Fall());
  const Walker& walker = Node::Create("walker").Add<Walker>();
  Recorder::Take();
  RunFrame();
  const std::string crash = "track app_crash" + commonFields + " reason=";
  EXPECT_THAT(Recorder::Take(), ElementsAre(crash + "Failure : no ground", crash + "out_of_range : too deep"));
  EXPECT_EQ(TakeFailures().size(), 2u);
  EXPECT_EQ(walker.steps, 1);
}
