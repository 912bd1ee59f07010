// The rewards of the first seven days, the window with rewards, and activities.
#include <gmock/gmock.h>

#include "app/lobby/activities.h"
#include "lobby/activity/active_moudle.h"
#include "lobby/bag/coins_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/reward/common_reward_module.h"
#include "lobby/sign_in/sign_in_seven_day_module.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;

namespace {

struct SignInTest : LobbyTest {
  SignInTest() { WaitForTomorrow(); }  // LobbyTest has marked today's reward as claimed
  void WaitForTomorrow() { player.clock.AdvanceNs(24 * 3600 * 1'000'000'000LL); }
  void RequestDays() {
    signIn.ReqGetSevenDaySignInInfo();
    RunFrames();
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  SignIn_SevenDayModule& signIn = SignIn_SevenDayModule::GetModule();
};

}  // namespace

TEST_F(SignInTest, GivesOneRewardADay) {
  using enum PanelType;
  RequestDays();
  signIn.LoginAutoPop();
  RunFrames();
  hand.Press("第2天");  // "Day 2", which can't be claimed before the first day
  RunFrames();
  EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
  hand.Press("第1天");  // "Day 1"
  RunFrames();
  EXPECT_TRUE(IsOpen(WindowID_CommonReward_Panel));
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"卢莫币", "50", "已领取"}));  // "Lumo coins", their count, "claimed"
  EXPECT_EQ(Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin), 50u);
  hand.Press("返回");   // "back", in the window with the reward
  hand.Press("第2天");  // can't be claimed before tomorrow
  RunFrames();
  EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
  hand.Press("返回");  // closes the sign-in
  signIn.LoginAutoPop();
  EXPECT_FALSE(IsOpen(WindowID_SignIn_SevenDay));

  for (int day = 2; day <= 7; ++day) {
    WaitForTomorrow();
    RequestDays();
    EXPECT_TRUE(signIn.CheckRedNode());
    signIn.ReqSevenDaySignTaskAward(day);
    RunFrames();
  }
  EXPECT_FALSE(signIn.CheckOpen());
  constexpr int heroOfTheSeventhDay = 1005;
  EXPECT_TRUE(RoleEditing_Module::GetModule().Find(heroOfTheSeventhDay));
}

TEST_F(SignInTest, OpensByItselfInTheTownUntilItIsClaimed) {
  using enum PanelType;
  const auto opensInTown = [&] {
    App_Panel::Instance().CloseWindow(WindowID_Lobby);
    player.EnterTown();
    App_Panel::Instance().ShowWindow(WindowID_Lobby);
    RunSeconds(4);
    return IsOpen(WindowID_SignIn_SevenDay);
  };
  EXPECT_TRUE(opensInTown());
  hand.Press("返回");  // "back"
  signIn.Refresh();    // as after a lost connection
  RunSeconds(2);
  EXPECT_FALSE(IsOpen(WindowID_SignIn_SevenDay));
  EXPECT_TRUE(opensInTown());
  hand.Press("第1天");  // "Day 1"
  RunSeconds(1);
  hand.Press("返回");  // closes the window with the reward
  hand.Press("返回");  // closes the sign-in
  EXPECT_FALSE(opensInTown());
  hand.Press("七日签到");  // "Seven days' sign-in"
  EXPECT_TRUE(IsOpen(WindowID_SignIn_SevenDay));
}

TEST_F(SignInTest, LeavesOutAnUnknownItemAndStopsAtAnUnknownHero) {
  constexpr int itemType = E_SERVER_ITEM_TYPE_BASE_ITEM, heroType = E_SERVER_ITEM_TYPE_ROLE;
  constexpr int bread = 30101, apple = 30102, axe = 30301, unknownId = 777;
  ErrorLog errors;
  CommonReward_Module::ShowWindow({{itemType, bread, 3}, {itemType, unknownId, 1}, {itemType, axe, 1}});
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"面包", "3", "斧头", "1"}));  // "bread", 3, "axe", 1
  hand.Press("返回");
  CommonReward_Module::ShowWindow({{itemType, apple, 1}, {heroType, unknownId, 1}, {itemType, axe, 1}});
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains("苹果"));       // "apple"
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("斧头")));  // "axe"
  EXPECT_THAT(errors.Take(),
              ElementsAre("[通用奖励弹窗]没有找到正确的道具配置 777", "[通用奖励弹窗]没有找到正确的角色配置 777"));
}

TEST_F(SignInTest, ARunBringsMoreWhileTheActivityLasts) {
  const auto startRunAndGetFactor = [&] {
    Active_Moudle::GetModule().SendReqActiveList();
    RunFrames();
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    return Active_Moudle::RewardRadio;
  };
  EXPECT_EQ(startRunAndGetFactor(), 1);
  constexpr int duration = 60;  // s
  BeginActivity(server, int(ActiveType::BattleMultiReward), duration);
  EXPECT_EQ(startRunAndGetFactor(), 2);
  RunSeconds(duration + 1);
  EXPECT_LE(Active_Moudle::GetActiveResidueTime(int(ActiveType::BattleMultiReward)), 0);
}
