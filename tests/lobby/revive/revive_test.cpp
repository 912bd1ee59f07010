// The window that offers to revive a hero who died alone.
#include <gmock/gmock.h>

#include "app/town_login.h"
#include "battle/entity/player.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "lobby/bag/coins_module.h"
#include "lobby/revive/alone_revive_moudle.h"
#include "proto/counts.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;

namespace {

constexpr int coins = int(CoinType::LumoCoin), price = 50;
constexpr int enoughForTwo = 120;  // coins. So a test notices if the player pays twice
// Texts on the buttons. The button to pay shows the price.
constexpr const char *payButton = "50", *adButton = "看广告复活", *giveUpButton = "放弃";
constexpr const char* adWasShown = "ads ShowAd 1";  // in the ServiceLog. 1 is the kind of ads that bring a reward

// --- limits of the client, in seconds
constexpr double mayGiveUpAfter = 10;  // without a reply. But he can't pay again yet
constexpr double requestEndsAfter = 75;

struct ReviveTest : LobbyTest {
  explicit ReviveTest(int64_t uin = 77) : LobbyTest(uin) {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching() || !WorldMgr::Get() || !Hero()) RunFrame();
    while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
  }
  static Player* Hero() { return WorldMgr::Get()->EntHost(); }
  static bool IsOpen() { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_AloneRevive); }
  void LetHeroDie() {  // returns when the window is open
    constexpr int moreThanAnyLife = 999999;
    Hero()->BeHit({.num = moreThanAnyLife});
    ASSERT_TRUE(RunUntil(IsOpen));
  }
  void OpenReviveWindow() {  // for the next offer, without another death
    App_Panel::Instance().ShowWindow(PanelType::WindowID_AloneRevive);
    RunFrames();
  }
  void ExpectRevival() {
    RunFrames();
    EXPECT_FALSE(IsOpen());
    EXPECT_FALSE(Hero()->IsDead());
  }
  LobbyAccount& Enter() {  // logs the player in, unless he already is, and returns his account
    if (Login_Module::Uin == 0) TownLogin{}.Run(server, hand, [this] { RunFrame(); });
    return server.Account(Login_Module::Uin);
  }
  LobbyAccount& account = Enter();
};

// When the connection is lost, the client logs in again, and so gets the new balance.
struct ReviveAfterLogin : ReviveTest {
  ReviveAfterLogin() : ReviveTest(notLoggedIn) { server.ChangeItems(account, {{coins, enoughForTwo}}); }
  static constexpr int64_t notLoggedIn = 0;
};

}  // namespace

TEST_F(ReviveTest, TheBattleIsPausedWhileThePlayerDecides) {
  account.balances[coins] = price;
  const auto isPaused = GameMgr::PauseGame;
  EXPECT_FALSE(isPaused());
  LetHeroDie();
  EXPECT_TRUE(isPaused());
  hand.Press(payButton);
  ExpectRevival();
  EXPECT_FALSE(isPaused());
}

TEST_F(ReviveTest, ChargesOnceForSeveralPresses) {
  account.balances[coins] = enoughForTwo;
  LetHeroDie();
  server.quirks.maxReplySeconds = 4;
  for (int press = 0; press < 3; ++press) hand.Press(payButton);
  hand.Press(giveUpButton);  // ignored while the request is pending
  EXPECT_TRUE(IsOpen());
  RunSeconds(10);
  ExpectRevival();
  EXPECT_EQ(account.balances[coins], enoughForTwo - price);
}

TEST_F(ReviveTest, ThePlayerCanPayAgainAfterALostRequestAndAfterARefusal) {
  account.balances[coins] = enoughForTwo;
  LetHeroDie();
  server.IgnoreNext(E_MSG_ID_REBIRTH);
  hand.Press(payButton);
  RunSeconds(requestEndsAfter + 1);
  server.RefuseNext(E_MSG_ID_REBIRTH, E_SVR_RET_DIAMOND_NOT_ENOUGH);
  hand.Press(payButton);
  RunFrames();
  EXPECT_TRUE(IsOpen());
  hand.Press(payButton);
  ExpectRevival();
  EXPECT_EQ(account.balances[coins], enoughForTwo - price);
}

TEST_F(ReviveTest, SendsOneRequestToASlowServer) {
  LetHeroDie();
  std::vector<Weak<LobbyClient>> requests;  // by the client that sent them
  server.On(E_MSG_ID_REBIRTH, [&](LobbyClient& client, const TMsgReqRebirth&) { requests.push_back(&client); });
  hand.Press(payButton);
  RunSeconds(mayGiveUpAfter + 1);
  for (const char* const button : {payButton, adButton}) hand.Press(button);
  EXPECT_EQ(requests.size(), 1u);
  requests[0]->SendReply(E_MSG_ID_REBIRTH, Make<TMsgResRebirth>());
  ExpectRevival();
}

TEST_F(ReviveTest, KeepsTheButtonsLockedWhenAnOlderRequestEnds) {
  account.balances[coins] = enoughForTwo;
  OpenReviveWindow();
  server.ignoresRequests = true;
  hand.Press(payButton);
  RunSeconds(mayGiveUpAfter + 1);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
  OpenReviveWindow();
  hand.Press(payButton);
  RunSeconds(requestEndsAfter - mayGiveUpAfter);  // until the first request has ended
  server.ignoresRequests = false;
  hand.Press(payButton);  // ignored: the second request is still pending
  RunFrames();
  EXPECT_EQ(account.balances[coins], enoughForTwo);
  EXPECT_TRUE(IsOpen());
}

TEST_F(ReviveTest, TakesNoCoinsForAnAd) {
  account.balances[coins] = enoughForTwo;
  LetHeroDie();
  hand.Press(adButton);
  ExpectRevival();
  EXPECT_EQ(account.balances[coins], enoughForTwo);
}

TEST_F(ReviveTest, NeedsNoSecondAdAfterALostReply) {
  LetHeroDie();
  LoseReplyTo([this] { hand.Press(adButton); });
  EXPECT_TRUE(IsOpen());
  EXPECT_THAT(ServiceLog::Take(), testing::Contains(adWasShown));
  hand.Press(adButton);
  ExpectRevival();
  EXPECT_THAT(ServiceLog::Take(), testing::Not(testing::Contains(adWasShown)));
}

TEST_F(ReviveTest, TakesNoCoinsWhenTheReplyForAnAdWasLost) {
  account.balances[coins] = enoughForTwo;
  LetHeroDie();
  LoseReplyTo([this] { hand.Press(adButton); });
  hand.Press(payButton);
  ExpectRevival();
  EXPECT_EQ(account.balances[coins], enoughForTwo);
}

TEST_F(ReviveTest, TakesCoinsWhenTheServerRefusesTheRevivalForAnAd) {
  account.balances[coins] = enoughForTwo;
  LetHeroDie();
  LoseReplyTo([this] { hand.Press(adButton); });
  server.RefuseNext(E_MSG_ID_REBIRTH, E_SVR_RET_DCACHE_SYS_ERROR);
  hand.Press(payButton);
  ExpectRevival();
  EXPECT_EQ(account.balances[coins], enoughForTwo - price);
}

TEST_F(ReviveAfterLogin, RevivesAHeroWhoseReplyWasLostAfterThePayment) {
  LetHeroDie();
  server.dropsReplies = true;
  hand.Press(payButton);
  RunFrames();
  server.dropsReplies = false;
  server.DisconnectAll();
  for (int frame = 0; frame < 100 && IsOpen(); ++frame) {
    AloneRevive_Moudle::GetModule().GiveUp();  // ignored: the player would lose his coins
    RunFrame();
  }
  ExpectRevival();
  EXPECT_EQ(account.balances[coins], enoughForTwo - price);
}

TEST_F(ReviveAfterLogin, DoesNotTakeAPurchaseForAPayment) {
  OpenReviveWindow();
  server.IgnoreNext(E_MSG_ID_REBIRTH);
  hand.Press(payButton);
  RunSeconds(requestEndsAfter + 1);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
  server.ChangeItems(account, {{coins, -price}});  // for something else
  OpenReviveWindow();                              // at the next death
  server.DisconnectAll();
  RunSeconds(3);
  EXPECT_TRUE(IsOpen());
}
