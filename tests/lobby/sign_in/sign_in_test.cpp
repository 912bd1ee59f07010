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
  SignInTest() { player.clock.AdvanceNs(86400LL * 1'000'000'000); }  // LobbyTest has marked today's reward as claimed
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
  hand.Press("第2天");  // can't be claimed before the first day
  RunFrames();
  EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
  hand.Press("第1天");
  RunFrames();
  EXPECT_TRUE(IsOpen(WindowID_CommonReward_Panel));
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"卢莫币", "50", "已领取"}));
  EXPECT_EQ(Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin), 50u);
  hand.Press("返回");
  hand.Press("第2天");  // can't be claimed before tomorrow
  RunFrames();
  EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
  hand.Press("返回");
  signIn.LoginAutoPop();
  EXPECT_FALSE(IsOpen(WindowID_SignIn_SevenDay));

  for (int day = 2; day <= 7; ++day) {
    player.clock.AdvanceNs(86400LL * 1'000'000'000);
    RequestDays();
    EXPECT_TRUE(signIn.CheckRedNode());
    signIn.ReqSevenDaySignTaskAward(day);
    RunFrames();
  }
  EXPECT_FALSE(signIn.CheckOpen());
  EXPECT_TRUE(RoleEditing_Module::GetModule().Find(1005));  // the reward of the seventh day
}

TEST_F(SignInTest, OpensByItselfInTheTownUntilItIsClaimed) {
  using enum PanelType;
  const auto comes = [&] {
    App_Panel::Instance().CloseWindow(WindowID_Lobby);
    player.EnterTown();
    App_Panel::Instance().ShowWindow(WindowID_Lobby);
    RunSeconds(4);
    return IsOpen(WindowID_SignIn_SevenDay);
  };
  EXPECT_TRUE(comes());
  hand.Press("返回");
  signIn.Refresh();  // like after a lost connection
  RunSeconds(2);
  EXPECT_FALSE(IsOpen(WindowID_SignIn_SevenDay));
  EXPECT_TRUE(comes());
  hand.Press("第1天");
  RunSeconds(1);
  hand.Press("返回");
  hand.Press("返回");
  EXPECT_FALSE(comes());
  hand.Press("七日签到");
  EXPECT_TRUE(IsOpen(WindowID_SignIn_SevenDay));
}

// Each reward is a type, an id and a count. Type 2 is an item, and 7 a hero.
TEST_F(SignInTest, LeavesOutAnUnknownItemAndStopsAtAnUnknownHero) {
  ErrorLog errors;
  CommonReward_Module::ShowWindow({{2, 30101, 3}, {2, 777, 1}, {2, 30301, 1}});
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"面包", "3", "斧头", "1"}));
  hand.Press("返回");
  CommonReward_Module::ShowWindow({{2, 30102, 1}, {7, 777, 1}, {2, 30301, 1}});
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains("苹果"));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("斧头")));
  EXPECT_THAT(errors.Take(),
              ElementsAre("[通用奖励弹窗]没有找到正确的道具配置 777", "[通用奖励弹窗]没有找到正确的角色配置 777"));
}

TEST_F(SignInTest, ARunBringsMoreWhileTheActivityLasts) {
  const auto ratio = [&] {
    Active_Moudle::GetModule().SendReqActiveList();
    RunFrames();
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    return Active_Moudle::RewardRadio;
  };
  EXPECT_EQ(ratio(), 1);
  BeginActivity(server, int(ActiveType::BattleMultiReward), 60);
  EXPECT_EQ(ratio(), 2);
  RunSeconds(61);
  EXPECT_LE(Active_Moudle::GetActiveResidueTime(int(ActiveType::BattleMultiReward)), 0);
}
