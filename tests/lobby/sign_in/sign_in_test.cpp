// The sign-in: a reward for each of a player's first seven days. Also the window that shows rewards, which the sign-in
// opens, and the activity that brings more rewards.
#include <gmock/gmock.h>

#include "app/lobby/activities.h"
#include "config/tables.h"
#include "config/tables/effects.h"
#include "lobby/activity/active_moudle.h"
#include "lobby/bag/coins_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/reward/common_reward_module.h"
#include "lobby/sign_in/sign_in_seven_day_module.h"
#include "run/run_earnings.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;
using enum PanelType;

namespace {

constexpr const char *firstDay = "第1天", *secondDay = "第2天";  // each day of the sign-in is a button
constexpr const char* backButton = "返回";

struct SignInTest : LobbyTest {
  // Today, LobbyTest has left nothing to claim. Tomorrow is the player's first day.
  SignInTest() { BeginNextDay(); }
  void BeginNextDay() { player.clock.AdvanceNs(24 * 3600 * 1'000'000'000LL); }
  void RequestDays() {
    signIn.ReqGetSevenDaySignInInfo();
    RunFrames();
  }
  void Press(const char* button) {
    hand.Press(button);
    RunFrames();
  }
  bool OpensByItself() {  // as in the town
    signIn.LoginAutoPop();
    RunFrames();
    return IsOpen(WindowID_SignIn_SevenDay);
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  SignIn_SevenDayModule& signIn = SignIn_SevenDayModule::GetModule();
};

}  // namespace

TEST_F(SignInTest, GivesTheRewardOfTheNextDayOnce) {
  RequestDays();
  ASSERT_TRUE(OpensByItself());
  Press(secondDay);  // can't be claimed before the first day
  EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
  const auto countOnScreen = [&](const char* text) { return std::ranges::count(hand.ReadScreen(), text); };
  constexpr const char *coins = "卢莫币", *coinCount = "50";
  const auto coinsInSignIn = countOnScreen(coins), countsInSignIn = countOnScreen(coinCount);
  Press(firstDay);
  EXPECT_TRUE(IsOpen(WindowID_CommonReward_Panel));
  EXPECT_EQ(countOnScreen(coins), coinsInSignIn + 1);  // this window names the reward once more
  EXPECT_EQ(countOnScreen(coinCount), countsInSignIn + 1);
  EXPECT_EQ(countOnScreen("已领取"), 1);  // "claimed"
  EXPECT_EQ(Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin), 50u);
  Press(backButton);
  for (const char* const day : {firstDay, secondDay}) {  // the next reward comes tomorrow
    Press(day);
    EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
  }
  Press(backButton);
  EXPECT_FALSE(OpensByItself());
}

TEST_F(SignInTest, EndsAfterSevenDays) {
  for (int day = 1; day <= 7; ++day) {
    RequestDays();
    EXPECT_TRUE(signIn.CheckOpen());
    EXPECT_TRUE(signIn.CheckRedNode());  // the red point at its button: there is something to claim
    signIn.ReqSevenDaySignTaskAward(day);
    RunFrames();
    EXPECT_FALSE(signIn.CheckRedNode());
    BeginNextDay();
  }
  RequestDays();
  EXPECT_FALSE(signIn.CheckOpen());
  EXPECT_TRUE(RoleEditing_Module::GetModule().Find(heroes::monk));  // the last reward
}

TEST_F(SignInTest, OpensOnceInEachTownWhileThereIsAReward) {
  const auto opensInTown = [&] {
    App_Panel::Instance().CloseWindow(WindowID_Lobby);
    player.EnterTown();
    App_Panel::Instance().ShowWindow(WindowID_Lobby);
    RunSeconds(4);  // until the loading window has closed
    return IsOpen(WindowID_SignIn_SevenDay);
  };
  EXPECT_TRUE(opensInTown());
  hand.Press(backButton);
  signIn.Refresh();  // requests the days again, as after a lost connection
  RunSeconds(2);
  EXPECT_FALSE(IsOpen(WindowID_SignIn_SevenDay));
  EXPECT_TRUE(opensInTown());
  hand.Press(firstDay);
  RunSeconds(1);
  hand.Press(backButton);  // closes the window with the reward
  hand.Press(backButton);  // closes the sign-in
  EXPECT_FALSE(opensInTown());
  hand.Press("七日签到");  // "Seven days' sign-in": the player can still look at it
  EXPECT_TRUE(IsOpen(WindowID_SignIn_SevenDay));
}

TEST_F(SignInTest, GivesTheNextRewardAsSoonAsADayBeginsInTheTown) {
  player.EnterTown();
  RequestDays();
  signIn.LoginAutoPop();
  RunSeconds(5);  // until the loading window has closed
  hand.Press(firstDay);
  RunSeconds(1);
  hand.Press(backButton);  // closes the window with the reward
  BeginNextDay();
  RunSeconds(1);
  Press(secondDay);
  EXPECT_TRUE(IsOpen(WindowID_CommonReward_Panel));
}

// The glow lasts until the player claims the day. It comes from a pool that ends with the town. But a closed window
// exists for another 100 s. So after a short run, the same window needs a new glow, and has to end this one.
TEST_F(SignInTest, EndsTheGlowOfAClaimedDayAlsoAfterAShortRun) {
  constexpr int glowEffect = 8100010;
  const std::string glow(CDTMgr::Instance().DT_Fx_Fx.GetItemByID(glowEffect)->sPath);
  const auto isGlowing = [&](const char* day) {
    return std::ranges::any_of(hand.Find(day).Parent()->Children(),
                               [&](const auto& child) { return child->name == glow && child->IsActive(); });
  };
  player.EnterTown();
  RequestDays();
  signIn.LoginAutoPop();
  RunSeconds(5);  // until the loading window has closed
  EXPECT_TRUE(isGlowing(firstDay));
  hand.Press(backButton);
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  player.EnterTown();
  RunSeconds(5);
  signIn.LoginAutoPop();
  RunSeconds(1);
  EXPECT_TRUE(isGlowing(firstDay));
  hand.Press(firstDay);
  RunSeconds(0.5);
  EXPECT_FALSE(isGlowing(firstDay));
}

TEST_F(SignInTest, LeavesOutItemsAndHeroesThatOnlyANewerServerKnows) {
  constexpr int itemType = E_SERVER_ITEM_TYPE_BASE_ITEM, heroType = E_SERVER_ITEM_TYPE_ROLE;
  ErrorLog errors;
  CommonReward_Module::ShowWindow(  // each reward has a type, an id and a count
      {{itemType, items::bread, 3}, {itemType, items::unknown, 4}, {itemType, items::axe, 5}});
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"面包", "3", "斧头", "5"}));  // "bread", 3, "axe", 5
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("4")));
  hand.Press(backButton);
  constexpr int unknownHero = 777;
  CommonReward_Module::ShowWindow({{itemType, items::apple, 1}, {heroType, unknownHero, 1}, {itemType, items::axe, 1}});
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"苹果", "斧头"}));  // "apple", "axe"
  // "the tables lack this item", "the tables lack this hero"
  EXPECT_THAT(errors.Take(),
              ElementsAre("[通用奖励弹窗]没有找到正确的道具配置 999999", "[通用奖励弹窗]没有找到正确的角色配置 777"));
}

TEST_F(SignInTest, ARunThatBeginsDuringTheActivityBringsTwiceAsMuch) {
  const auto startRun = [&] {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    RunFrames();  // a device takes longer to load, so there the reply about the activities comes before
  };
  const auto countBread = [] {  // that the player keeps, if he has collected one
    constexpr int beans = 0, beanTimes = 1;
    return CollectedItems({{.Numebr = 1, .IiD = items::bread}}, beans, beanTimes)[0].Numebr;
  };
  startRun();
  EXPECT_EQ(countBread(), 1);
  constexpr int duration = 60;  // s
  const auto beginActivity = [&] { BeginActivity(server, int(ActiveType::BattleMultiReward), duration); };
  beginActivity();  // the server doesn't tell the client
  startRun();
  EXPECT_EQ(countBread(), 2);
  RunSeconds(duration + 1);
  EXPECT_EQ(countBread(), 2);
  startRun();
  EXPECT_EQ(countBread(), 1);
  beginActivity();
  Active_Moudle::GetModule().Refresh();  // as after a lost connection
  RunFrames();
  EXPECT_EQ(countBread(), 1);  // this run has begun before
}

TEST_F(SignInTest, ARunBringsTwiceAsMuchAlsoIfTheListOfActivitiesComesAfterItsStart) {
  Active_Moudle::GetModule().Refresh();  // as after the login
  RunFrames();
  BeginActivity(server, int(ActiveType::BattleMultiReward), 60);
  server.quirks.maxReplySeconds = 4;
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  EXPECT_EQ(Active_Moudle::RewardRadio, 1);
  RunSeconds(5);
  EXPECT_EQ(Active_Moudle::RewardRadio, 2);
}
