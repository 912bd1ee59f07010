// Which windows close when a scene ends, and which stay.
#include <gmock/gmock.h>

#include <set>

#include "app/town_login.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/reward/common_reward_module.h"
#include "run/leave_battle.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using enum PanelType;

namespace {

constexpr CommonRewardItemInfo sevenBreads{.ItemType = 1, .ItemId = items::bread, .ItemCount = 7},
    eightAxes{.ItemType = 1, .ItemId = items::axe, .ItemCount = 8};

struct ScenesTest : LobbyTest {
  void WaitForScene() {
    while (CGameBoot::Instance()->IsSwitching() || IsOpen(WindowID_Loading)) RunFrame();
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  // Opens all windows and each kind of question, and offers an ad. Further questions wait for the first one. The
  // callbacks note the player's answers.
  void OpenAll() {
    for (const auto& row : GamePanelList::windowClass()) {
      const bool isQuestion = row.id == WindowID_CommonPopPanel || row.id == WindowID_PopPanelCost;
      const bool exists = row.ClassName;
      if (exists && !isQuestion && row.id != WindowID_AdPop) windows.ShowWindow(row.id);
    }
    const auto note = [this](const char* answer) { return [this, answer] { answers.push_back(answer); }; };
    windows.ShowSceneQuestion("", "clear it?", note("clear"), note("no"));  // about something in this scene
    windows.ShowCommonPopPanel("", "again?", note("again"));                // about the client
    windows.ShowSceneQuestion("", "leave?", note("leave"), note("no"));
    windows.ShowPopPanelConst("build", {}, note("build"), note("no"));  // about a price
    windows.ShowPopPanelConst("unlock", {}, note("unlock"), note("no"));
    const auto noteChoice = [this](OptStatusEnum choice) {
      answers.push_back(choice == OptStatusEnum::ClickBack ? "ad declined" : "ad accepted");
    };
    AdPopMoudle::GetModule().ShowOffer({.ShowType = ShowTypeEnum::Item, .CallBackInMain = noteChoice});
  }
  void ExpectOpenWindows(const std::set<PanelType>& expected) {
    for (const auto& row : GamePanelList::windowClass()) {
      if (row.ClassName) EXPECT_EQ(IsOpen(row.id), expected.contains(row.id)) << row.ClassName;
    }
  }
  std::vector<std::string> answers;
  App_Panel& windows = App_Panel::Instance();
};

// Windows that belong to the client, and to no scene: questions, the loading window, tools for testers, and those about
// the player.
const std::set<PanelType> clientsWindows = {
    WindowID_CommonPopPanel,      WindowID_Loading, WindowID_GM, WindowID_Log_Panel, WindowID_RealNameVerifyTips,
    WindowID_RealNameVerifyPanel, WindowID_Logging};
const std::set<PanelType> clientsWindowsAfterLogOut = {WindowID_CommonPopPanel, WindowID_Loading, WindowID_GM,
                                                       WindowID_Log_Panel};

}  // namespace

TEST_F(ScenesTest, ClosesTheScenesWindowsAndKeepsTheOthers) {
  CGameBoot& boot = *CGameBoot::Instance();
  const struct {
    const char* name;
    std::function<void()> leaveScene;
    bool logsOut = false;
  } ways[] = {{"to the town", LeaveBattle},
              {"into a battle", [&] { boot.EnterToBattle(); }},
              {"to the first screen", [&] { boot.EnterMainStartScene(); }},
              {"log-out", [] { Login_Module::GetModule().LogOut(); }, true}};
  for (const auto enterScene : {&CGameBoot::EnterToLobby, &CGameBoot::EnterToBattle}) {
    for (const auto& [name, leaveScene, logsOut] : ways) {
      SCOPED_TRACE(name);
      (boot.*enterScene)({});
      WaitForScene();
      OpenAll();
      leaveScene();
      ExpectOpenWindows(logsOut ? clientsWindowsAfterLogOut : clientsWindows);
      constexpr const char* loggedOut = "账号被踢下线，请退出游戏！";  // "you have been logged out"
      EXPECT_THAT(hand.ReadScreen(), Contains(logsOut ? loggedOut : "again?"));
      // The offer is declined, since a battle would wait for its end. The questions get no answer: it could change the
      // next scene.
      EXPECT_THAT(std::exchange(answers, {}), ElementsAre("ad declined"));
      windows.CloseAllWindows();
      WaitForScene();
      server.clientErrors.clear();  // the test goes on after a log-out
    }
  }
}

// Questions and the windows of the client stay, such as the notice that the player's time is up.
TEST_F(ScenesTest, ClosesOnlyTheTownsWindowsWhenThePlayerJoinsARoom) {
  CGameBoot::Instance()->EnterToLobby();
  WaitForScene();
  OpenAll();
  windows.TempCloseAllWindow();  // TeamTest shows that an accepted invitation calls this
  auto expected = clientsWindows;
  expected.insert(WindowID_PopPanelCost);  // the question about a price
  ExpectOpenWindows(expected);
}

TEST_F(ScenesTest, OpensTheTownsWindowAfterEachSceneChange) {
  CGameBoot& boot = *CGameBoot::Instance();
  boot.EnterToLobby();
  WaitForScene();
  EXPECT_TRUE(IsOpen(WindowID_Lobby));
  boot.EnterToBattle();
  boot.EnterToLobby();  // while the scene changes
  WaitForScene();
  EXPECT_TRUE(IsOpen(WindowID_Lobby));
  EXPECT_FALSE(IsOpen(WindowID_Battle));
  boot.EnterToLobby();  // from the town to the town
  WaitForScene();
  EXPECT_TRUE(IsOpen(WindowID_Lobby));
}

// The reply to a request from the town, such as a purchase, may only come when the player has begun a run.
TEST_F(ScenesTest, ShowsATownsRewardAfterTheRun) {
  CGameBoot::Instance()->EnterToBattle();
  WaitForScene();
  CommonReward_Module::ShowWindow({sevenBreads});
  CommonReward_Module::ShowWindow({eightAxes});
  RunSeconds(1);
  EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
  LeaveBattle();
  WaitForScene();
  EXPECT_THAT(hand.ReadScreen(), AllOf(Contains("7"), Contains("8")));
}

TEST_F(ScenesTest, DoesNotShowARewardToTheNextPlayer) {
  CGameBoot::Instance()->EnterToBattle();
  WaitForScene();
  CommonReward_Module::ShowWindow({sevenBreads});
  Login_Module::GetModule().LogOut();
  WaitForScene();
  hand.Press("确定");  // OK
  TownLogin{.account = "player_2"}.Run(server, hand, [this] { RunFrame(); });
  WaitForScene();
  EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
}
