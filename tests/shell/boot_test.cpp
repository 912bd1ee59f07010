/*
 * Drives the whole client through scene switches, frame by frame on a hand-moved clock, and checks
 * which launcher and bridges exist after each one. The same fixture also checks the tasks that
 * other threads hand to the main thread. Its tests run once per thread mode, so what they expect
 * has to hold however the cores are spread over threads. The timer test at the end does without
 * the fixture and sets up and takes down its own clock.
 */
#include "shell/app/game_boot.h"

#include <gmock/gmock.h>

#include "lobby/requests.h"
#include "platform/clock.h"
#include "platform/date_time.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "shell/app/global_timer.h"
#include "shell/app/launchers.h"
#include "shell/battle/m_battle_logic.h"
#include "shell/battle/n_battle_logic.h"
#include "shell/nodes/m_logic_core.h"
#include "support/config.h"
#include "support/failures.h"
#include "ui/framework/app_panel.h"

using testing::ElementsAre;

namespace {

struct Client : testing::TestWithParam<eDemoThreadMode> {
  ManualClock clock{0};

  // The clock, the thread mode and the makers of the battle nodes are set before the Boot scene
  // loads, so that its first frame already finds them.
  Client() {
    Clock::Set(&clock);
    Console::write = [](ConsoleLevel, const std::string&) {};
    LMDataOcean::restWhenIdle = true;
    SceneLauncher::SelectThreadMode = GetParam();
    NLogicCore::MakeBattleNode = []() -> Ref<ObjLogicNode> { return Make<NBattleLogic>(); };
    MLogicCore::MakeBattleNodes = {[]() -> Ref<ObjLogicNode> { return Make<MBattleLogic>(); }};
    LoadSampleGame();
    ListScenes();
    Scenes::Load("Boot");
    Frame();
    RecordFailures();  // which the client's log has taken over
  }
  // The engine quits while the clock and the hooks are still in place. These are global, so they
  // are reset for the next test, and the clock's pointer must go before the member it points to is
  // destroyed.
  ~Client() override {
    Engine::Quit();
    Requests::Take();
    NLogicCore::MakeBattleNode = nullptr;
    MLogicCore::MakeBattleNodes.clear();
    LMDataOcean::restWhenIdle = false;
    Console::write = nullptr;
    Clock::Set(nullptr);
  }
  // One frame of 1/60 s, in nanoseconds. The cores must settle before and after it, so that a test
  // sees the same state in each thread mode.
  void Frame() {
    clock.Advance(16'666'667);
    EXPECT_TRUE(MLogicCore::Settle());
    Engine::Frame();
    EXPECT_TRUE(MLogicCore::Settle());
  }
  // The limit of 20 frames turns a switch that hangs into a failed test instead of an endless
  // loop.
  void FinishSwitch() {
    for (int frames = 0; CGameBoot::Instance()->IsSwitching() && frames < 20; ++frames) Frame();
    EXPECT_FALSE(CGameBoot::Instance()->IsSwitching());
  }
  template <class Launcher>
  bool Runs() {
    // Without a launcher the cast gives null, and so false.
    return dynamic_cast<Launcher*>(CGameBoot::Instance()->Launcher());
  }
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(ThreadModes, Client,
                         testing::Values(eDemoThreadMode::LMN, eDemoThreadMode::LM_N, eDemoThreadMode::L_M_N));

TEST_P(Client, GoesFromSceneToSceneAndBack) {
  CGameBoot& boot = *CGameBoot::Instance();
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_DataTableUpdate));
  std::vector<std::string> entered;
  for (int round = 0; round < 10; ++round) {
    boot.EnterToLobby([&] { entered.push_back(Scenes::Current()); });
    FinishSwitch();
    EXPECT_TRUE(Runs<LobbyLauncher>() && CGameBoot::IsLobbyState());
    EXPECT_TRUE(X2LBridge::IsValid() && X2NBridge::IsValid() && X2MBridge::IsValid());
    boot.EnterToBattle([&] { entered.push_back(Scenes::Current()); });
    FinishSwitch();
    EXPECT_TRUE(Runs<BattleLauncher>() && CGameBoot::IsBattleState());
  }
  // 10 rounds with two switches each: every callback ran exactly once.
  EXPECT_EQ(entered.size(), 20u);
  boot.EnterMainStartScene();
  FinishSwitch();
  EXPECT_FALSE(boot.Launcher() || X2LBridge::IsValid() || X2NBridge::IsValid() || X2MBridge::IsValid());
}

TEST_P(Client, TakesOneSwitchAfterTheOther) {
  CGameBoot& boot = *CGameBoot::Instance();
  std::vector<std::string> entered;
  const auto note = [&] { entered.push_back(Scenes::Current()); };
  boot.EnterToLobby(note);
  boot.EnterToBattle(note);
  boot.EnterToInitRole(note);
  // No frame has run yet: the first switch sets the state at once, while the other two wait for
  // their turn.
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  FinishSwitch();
  EXPECT_THAT(entered, ElementsAre("LobbyScene", "BattleStart", "SelectRoleScene"));
  EXPECT_TRUE(Runs<SelectRoleLauncher>());
  EXPECT_FALSE(X2NBridge::IsValid());  // no network while a role is selected
  // A weak reference doesn't keep the launcher alive, so it turns empty only if the switch really
  // destroys the old one.
  const Weak<SceneLauncher> old(boot.Launcher());
  boot.EnterToInitRole();  // the same scene again comes with new cores
  FinishSwitch();
  EXPECT_TRUE(Runs<SelectRoleLauncher>() && !old);
}

TEST_P(Client, RunsTasksOfOtherThreadsOnTheMainThread) {
  std::vector<int> ran;
  CGameBoot::AddTaskInMainThread([&] {
    ran.push_back(1);
    // Added while the tasks are running, so it waits for the next frame: 4 is missing after the
    // first Frame() and there after the second.
    CGameBoot::AddTaskInMainThread([&] { ran.push_back(4); });
  });
  // A task that throws is logged and doesn't keep the later ones from running.
  CGameBoot::AddTaskInMainThread([] { throw Failure("no file"); });
  const auto dropped = CGameBoot::AddTaskInMainThread([&] { ran.push_back(2); });
  // join() makes sure that the task is queued before the frame. It notes 3 on the main thread and
  // 0 on any other.
  std::thread([&] {
    EXPECT_FALSE(CGameBoot::IsInMainThead());
    CGameBoot::AddTaskInMainThread([&] { ran.push_back(CGameBoot::IsInMainThead() ? 3 : 0); });
  }).join();
  CGameBoot::RemoveTaskInMainThread(dropped);
  Frame();
  EXPECT_THAT(ran, ElementsAre(1, 3));
  EXPECT_THAT(TakeFailures(), ElementsAre("TaskInMainThread ERROR: no file"));
  Frame();
  EXPECT_THAT(ran, ElementsAre(1, 3, 4));
}

TEST(GlobalTimerTest, CallsBackOneEventASecondInTheOrderOfTheirTimes) {
  ManualClock clock{DateTime::Of(2026, 5, 1).ticks};
  Clock::Set(&clock);
  std::vector<int> called;
  const auto note = [&](int number) { return [&called, number] { called.push_back(number); }; };
  GlobalTimerSystem& timer = GlobalTimerSystem::Instance();
  timer.CreateTimer();
  const int64_t now = timer.Timer()->GlobalTimeStamp();
  const ErrorLog log;
  // A time that has passed is refused, but the current second is still accepted below.
  EXPECT_FALSE(timer.AddTimerEvent(1, now - 1, note(0), false));
  EXPECT_TRUE(timer.AddTimerEvent(1, now + 2, note(0), false));
  EXPECT_TRUE(timer.AddTimerEventInTime(1, 4, note(4), false));  // replaces the one before
  EXPECT_TRUE(timer.AddTimerEvent(
      2, now,
      [&] {
        called.push_back(1);
        // The event books its own number again from inside its callback. The new booking must
        // outlast the end of the old one, even though the callback then throws.
        EXPECT_TRUE(timer.AddTimerEventInTime(2, 2, note(3), false));
        throw Failure("nobody home");
      },
      false));
  EXPECT_TRUE(timer.AddTimerEvent(3, now, note(2), true));
  std::vector<std::size_t> counts;
  for (int second = 0; second < 9; ++second) {
    Engine::Frame();
    counts.push_back(called.size());
    clock.Advance(1'000'000'000);
  }
  EXPECT_THAT(called, ElementsAre(1, 2, 3, 4));
  // Events 2 and 3 are both due at now, but are called in seconds 1 and 2, one in each. The event
  // booked in second 1 for 2 s later is due at 3 and called in second 4, and the one due at 4
  // follows in second 5.
  EXPECT_THAT(counts, ElementsAre(0, 1, 2, 2, 3, 4, 4, 4, 4));
  EXPECT_THAT(TakeFailures(), ElementsAre("GlobalTimer: nobody home"));
  timer.DestroyTimer();
  // Without a timer even a future time is refused.
  EXPECT_FALSE(timer.AddTimerEvent(1, now + 99, note(0), false));
  Engine::Quit();
  Clock::Set(nullptr);
}
