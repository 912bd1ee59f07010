// The window that offers to revive a hero who died alone.
#include <gmock/gmock.h>

#include "battle/entity/player.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "proto/counts.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;

namespace {

constexpr int coins = 2;

// A revival costs 50 coins, which is also the text of its button.
struct ReviveTest : LobbyTest {
  ReviveTest() {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching() || !WorldMgr::Get() || !Hero()) RunFrame();
    while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
  }
  static Player* Hero() { return WorldMgr::Get()->EntHost(); }
  static bool IsOpen() { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_AloneRevive); }
  void OpenReviveWindow() {
    App_Panel::Instance().ShowWindow(PanelType::WindowID_AloneRevive);
    RunFrames();
  }
  LobbyAccount& account = server.Account(77);
};

}  // namespace

TEST_F(ReviveTest, ChargesOnceForSeveralPresses) {
  account.balances[coins] = 120;
  OpenReviveWindow();
  EXPECT_TRUE(GameMgr::PauseGame());
  server.ignoresRequests = true;
  for (int i = 0; i < 3; ++i) hand.Press("50");
  hand.Press("放弃");  // ignored while the request is pending
  EXPECT_TRUE(IsOpen());
  server.ignoresRequests = false;
  RunSeconds(16);  // no reply comes
  server.RefuseNext(E_MSG_ID_REBIRTH, E_SVR_RET_DIAMOND_NOT_ENOUGH);
  hand.Press("50");
  RunFrames();
  EXPECT_TRUE(IsOpen());
  const int before = account.balances[coins];
  hand.Press("50");
  RunFrames();
  EXPECT_FALSE(IsOpen());
  EXPECT_FALSE(GameMgr::PauseGame());
  EXPECT_EQ(account.balances[coins], before - 50);
}

TEST_F(ReviveTest, SendsOneRequestToASlowServer) {
  OpenReviveWindow();
  std::vector<Weak<LobbyClient>> asked;
  server.On(E_MSG_ID_REBIRTH, [&](LobbyClient& client, const TMsgReqRebirth&) { asked.push_back(&client); });
  hand.Press("50");
  RunSeconds(11);
  for (const char* const way : {"50", "看广告复活"}) hand.Press(way);
  EXPECT_EQ(asked.size(), 1u);
  asked[0]->SendReply(E_MSG_ID_REBIRTH, Make<TMsgResRebirth>());
  RunFrames();
  EXPECT_FALSE(IsOpen());
}

TEST_F(ReviveTest, KeepsTheButtonsLockedWhenAnOlderRequestEnds) {
  account.balances[coins] = 120;
  OpenReviveWindow();
  server.ignoresRequests = true;
  hand.Press("50");
  RunSeconds(11);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
  OpenReviveWindow();
  hand.Press("50");
  RunSeconds(5);  // the first request ends as lost
  server.ignoresRequests = false;
  hand.Press("50");
  RunFrames();
  EXPECT_EQ(account.balances[coins], 120);
  EXPECT_TRUE(IsOpen());
}

TEST_F(ReviveTest, TakesNoCoinsForAnAd) {
  account.balances[coins] = 60;
  OpenReviveWindow();
  hand.Press("看广告复活");
  RunFrames();
  EXPECT_FALSE(IsOpen());
  EXPECT_EQ(account.balances[coins], 60);
}

TEST_F(ReviveTest, NeedsNoSecondAdAfterALostReply) {
  OpenReviveWindow();
  server.dropsReplies = true;
  hand.Press("看广告复活");
  RunFrames();
  server.dropsReplies = false;
  server.DisconnectAll();
  RunSeconds(3);
  EXPECT_TRUE(IsOpen());
  EXPECT_THAT(ServiceLog::Take(), testing::Contains("ads ShowAd 1"));
  hand.Press("看广告复活");
  RunFrames();
  EXPECT_FALSE(IsOpen());
  EXPECT_THAT(ServiceLog::Take(), testing::Not(testing::Contains("ads ShowAd 1")));
}
