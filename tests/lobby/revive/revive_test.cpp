// The window that offers to revive a hero who died alone.
#include <gmock/gmock.h>

#include "app/town_login.h"
#include "battle/entity/player.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "lobby/revive/alone_revive_moudle.h"
#include "proto/counts.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;

namespace {

constexpr int coins = 2, price = 50;
constexpr int enoughForTwo = 120;  // coins. So a test notices if the player pays twice
// Texts on the buttons. That of the first one is the price.
constexpr const char *payButton = "50", *adButton = "看广告复活", *giveUpButton = "放弃";

struct ReviveTest : LobbyTest {
  explicit ReviveTest(int64_t uin = 77) : LobbyTest(uin) {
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
  LobbyAccount& Enter() {  // the player's account. Without a number, he has to log in
    if (Login_Module::Uin == 0) TownLogin{}.Run(server, hand, [this] { RunFrame(); });
    return server.Account(Login_Module::Uin);
  }
  LobbyAccount& account = Enter();
};

// When the connection is lost, the client logs in again, and so gets the new balance.
struct ReviveAfterLogin : ReviveTest {
  ReviveAfterLogin() : ReviveTest(0) { server.ChangeItems(account, {{coins, enoughForTwo}}); }
};

}  // namespace

TEST_F(ReviveTest, ChargesOnceForSeveralPresses) {
  account.balances[coins] = enoughForTwo;
  OpenReviveWindow();
  EXPECT_TRUE(GameMgr::PauseGame());  // the battle is paused while the window is open
  server.ignoresRequests = true;
  for (int press = 0; press < 3; ++press) hand.Press(payButton);
  hand.Press(giveUpButton);  // ignored while the request is pending
  EXPECT_TRUE(IsOpen());
  server.ignoresRequests = false;
  RunSeconds(16);  // after 15 s, the request ends without a reply
  server.RefuseNext(E_MSG_ID_REBIRTH, E_SVR_RET_DIAMOND_NOT_ENOUGH);
  hand.Press(payButton);
  RunFrames();
  EXPECT_TRUE(IsOpen());
  const int balance = account.balances[coins];
  hand.Press(payButton);
  RunFrames();
  EXPECT_FALSE(IsOpen());
  EXPECT_FALSE(GameMgr::PauseGame());
  EXPECT_EQ(account.balances[coins], balance - price);
}

TEST_F(ReviveTest, SendsOneRequestToASlowServer) {
  OpenReviveWindow();
  std::vector<Weak<LobbyClient>> requests;  // by the client that sent them
  server.On(E_MSG_ID_REBIRTH, [&](LobbyClient& client, const TMsgReqRebirth&) { requests.push_back(&client); });
  hand.Press(payButton);
  RunSeconds(11);  // after 10 s, the player may give up, but not pay again
  for (const char* const button : {payButton, adButton}) hand.Press(button);
  EXPECT_EQ(requests.size(), 1u);
  requests[0]->SendReply(E_MSG_ID_REBIRTH, Make<TMsgResRebirth>());
  RunFrames();
  EXPECT_FALSE(IsOpen());
}

TEST_F(ReviveTest, KeepsTheButtonsLockedWhenAnOlderRequestEnds) {
  account.balances[coins] = enoughForTwo;
  OpenReviveWindow();
  server.ignoresRequests = true;
  hand.Press(payButton);
  RunSeconds(11);  // after 10 s, the player may give up
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
  OpenReviveWindow();
  hand.Press(payButton);
  RunSeconds(5);  // after 15 s, the first request ends without a reply
  server.ignoresRequests = false;
  hand.Press(payButton);  // ignored: the second request is still pending
  RunFrames();
  EXPECT_EQ(account.balances[coins], enoughForTwo);
  EXPECT_TRUE(IsOpen());
}

TEST_F(ReviveTest, TakesNoCoinsForAnAd) {
  account.balances[coins] = 60;
  OpenReviveWindow();
  hand.Press(adButton);
  RunFrames();
  EXPECT_FALSE(IsOpen());
  EXPECT_EQ(account.balances[coins], 60);
}

TEST_F(ReviveTest, NeedsNoSecondAdAfterALostReply) {
  constexpr const char* adWasShown = "ads ShowAd 1";
  OpenReviveWindow();
  server.dropsReplies = true;
  hand.Press(adButton);
  RunFrames();
  server.dropsReplies = false;
  server.DisconnectAll();
  RunSeconds(3);  // the client connects again
  EXPECT_TRUE(IsOpen());
  EXPECT_THAT(ServiceLog::Take(), testing::Contains(adWasShown));
  hand.Press(adButton);
  RunFrames();
  EXPECT_FALSE(IsOpen());
  EXPECT_THAT(ServiceLog::Take(), testing::Not(testing::Contains(adWasShown)));
}

TEST_F(ReviveTest, TakesNoCoinsWhenTheReplyForAnAdWasLost) {
  account.balances[coins] = enoughForTwo;
  OpenReviveWindow();
  LoseReplyTo([this] { hand.Press(adButton); });
  hand.Press(payButton);
  RunFrames();
  EXPECT_FALSE(IsOpen());
  EXPECT_EQ(account.balances[coins], enoughForTwo);
}

TEST_F(ReviveTest, TakesCoinsWhenTheServerRefusesTheRevivalForAnAd) {
  account.balances[coins] = enoughForTwo;
  OpenReviveWindow();
  LoseReplyTo([this] { hand.Press(adButton); });
  server.RefuseNext(E_MSG_ID_REBIRTH, E_SVR_RET_DCACHE_SYS_ERROR);
  hand.Press(payButton);
  RunFrames();
  EXPECT_FALSE(IsOpen());
  EXPECT_EQ(account.balances[coins], enoughForTwo - price);
}

TEST_F(ReviveAfterLogin, RevivesAHeroWhoseReplyWasLostAfterThePayment) {
  constexpr int moreThanAnyLife = 999999;
  Hero()->BeHit({.num = moreThanAnyLife});
  while (!IsOpen()) RunFrame();
  server.dropsReplies = true;
  hand.Press(payButton);
  RunFrames();
  server.dropsReplies = false;
  server.DisconnectAll();
  for (int frame = 0; frame < 100 && IsOpen(); ++frame) {
    AloneRevive_Moudle::GetModule().GiveUp();  // ignored: the player would lose his coins
    RunFrame();
  }
  RunFrames();
  EXPECT_FALSE(Hero()->IsDead());
  EXPECT_EQ(account.balances[coins], enoughForTwo - price);
}

TEST_F(ReviveAfterLogin, DoesNotTakeAPurchaseForAPayment) {
  OpenReviveWindow();
  server.IgnoreNext(E_MSG_ID_REBIRTH);
  hand.Press(payButton);
  RunSeconds(16);  // after 15 s, the request ends without a reply
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
  server.ChangeItems(account, {{coins, -price}});  // for something else
  OpenReviveWindow();                              // at the next death
  server.DisconnectAll();
  RunSeconds(3);
  EXPECT_TRUE(IsOpen());
}
