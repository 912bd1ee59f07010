// Which windows close when a scene ends, and which stay.
#include <gmock/gmock.h>

#include "app/town_login.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/reward/common_reward_module.h"
#include "run/leave_battle.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using enum PanelType;

namespace {

struct ScenesTest : LobbyTest {
  void WaitForScene() {
    while (CGameBoot::Instance()->IsSwitching() || IsOpen(WindowID_Loading)) RunFrame();
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  // Opens all windows, and each kind of question.
  void OpenAll() {
    for (const auto& row : GamePanelList::windowClass()) {
      const bool isQuestion = row.id == WindowID_CommonPopPanel || row.id == WindowID_PopPanelCost;
      if (row.ClassName && !isQuestion && row.id != WindowID_AdPop) windows.ShowWindow(row.id);
    }
    const auto told = [this](const char* what) { return [this, what] { answers.push_back(what); }; };
    windows.ShowSceneQuestion("", "clear it?", told("clear"), told("no"));
    windows.ShowCommonPopPanel("", "again?", told("again"));
    windows.ShowSceneQuestion("", "leave?", told("leave"), told("no"));
    for (const char* const what : {"build", "unlock"}) windows.ShowPopPanelConst(what, {}, told(what), told("no"));
    AdPopMoudle::GetModule().ShowOffer({.ShowType = ShowTypeEnum::Item, .CallBackInMain = [this](OptStatusEnum answer) {
                                          answers.push_back(Format("ad {0}", int(answer)));
                                        }});
  }
  std::vector<std::string> answers;
  App_Panel& windows = App_Panel::Instance();
};

}  // namespace

TEST_F(ScenesTest, ClosesTheScenesWindowsAndKeepsTheOthers) {
  CGameBoot& boot = *CGameBoot::Instance();
  const struct {
    const char* name;
    std::function<void()> leave;
  } ways[] = {{"home", LeaveBattle},
              {"out", [&] { boot.EnterToBattle(); }},
              {"to the first screen", [&] { boot.EnterMainStartScene(); }},
              {"log-out", [] { Login_Module::GetModule().LogOut(); }}};
  for (const auto enter : {&CGameBoot::EnterToLobby, &CGameBoot::EnterToBattle}) {
    for (const auto& [name, leave] : ways) {
      SCOPED_TRACE(name);
      (boot.*enter)({});
      WaitForScene();
      OpenAll();
      leave();
      const bool logsOut = std::string_view(name) == "log-out";
      for (const auto& row : GamePanelList::windowClass()) {
        if (!row.ClassName) continue;
        const bool isAboutHim = row.id == WindowID_RealNameVerifyTips || row.id == WindowID_RealNameVerifyPanel ||
                                row.id == WindowID_Logging;
        EXPECT_EQ(IsOpen(row.id), row.OutlivesScene() && !(logsOut && isAboutHim)) << row.ClassName;
      }
      EXPECT_THAT(hand.ReadScreen(), Contains(logsOut ? "账号被踢下线，请退出游戏！" : "again?"));
      EXPECT_THAT(std::exchange(answers, {}), ElementsAre("ad 0"));
      windows.CloseAllWindows();
      WaitForScene();
      TakeFailures();               // some windows had nothing to show
      server.clientErrors.clear();  // the test goes on after a log-out
    }
  }
}

// Questions and the windows of the client stay, such as the notice that the player's time is up.
TEST_F(ScenesTest, ClosesOnlyTheTownsWindowsWhenThePlayerJoinsARoom) {
  CGameBoot::Instance()->EnterToLobby();
  WaitForScene();
  OpenAll();
  windows.TempCloseAllWindow();
  for (const auto& row : GamePanelList::windowClass()) {
    if (row.ClassName)
      EXPECT_EQ(IsOpen(row.id), row.OutlivesScene() || row.id == WindowID_PopPanelCost) << row.ClassName;
  }
  TakeFailures();
}

TEST_F(ScenesTest, OpensTheTownsWindowAfterEachSceneChange) {
  CGameBoot& boot = *CGameBoot::Instance();
  for (int round = 0; round < 2; ++round) {
    boot.EnterToLobby();
    WaitForScene();
    EXPECT_TRUE(IsOpen(WindowID_Lobby));
    boot.EnterToBattle();
    boot.EnterToLobby();  // while the scene changes
    WaitForScene();
    EXPECT_TRUE(IsOpen(WindowID_Lobby) && !IsOpen(WindowID_Battle));
  }
}

TEST_F(ScenesTest, ShowsATownsRewardAfterTheRun) {
  CGameBoot::Instance()->EnterToBattle();
  WaitForScene();
  constexpr int bread = 30101, axe = 30301;
  CommonReward_Module::ShowWindow({{1, bread, 7}});
  CommonReward_Module::ShowWindow({{1, axe, 8}});
  RunSeconds(1);
  EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
  LeaveBattle();
  WaitForScene();
  EXPECT_THAT(hand.ReadScreen(), AllOf(Contains("7"), Contains("8")));
  hand.Press("返回");

  CGameBoot::Instance()->EnterToBattle();
  WaitForScene();
  CommonReward_Module::ShowWindow({{1, bread, 7}});
  Login_Module::GetModule().LogOut();
  WaitForScene();
  hand.Press("确定");
  TownLogin{.account = "player_2"}.Run(server, hand, [this] { RunFrame(); });
  WaitForScene();
  EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
}
