// The player logs out, or the server does it. He comes back to the login window, where the next player may log in.
#include <gmock/gmock.h>

#include "lobby/bag/coins_module.h"
#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/login/login_test.h"
#include "lobby/services/ads.h"
#include "lobby/services/voice.h"
#include "lobby/team/team_up_module.h"
#include "platform/services/services.h"
#include "support/recorder.h"
#include "view/marl_game_view_mgr.h"

using enum E_MSG_ID;
using enum PanelType;
using testing::Contains;
using testing::Not;

namespace {

struct LogOut : LoginTest {
  LogOut() { StartInTown("player_1"); }
  void LogOutAndConfirm() {
    Login_Module::GetModule().LogOut();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    RunSeconds(1);
    hand.Press(okButton);  // closes the message that he was logged out
  }
  void LetServerLogOut() { server.Push(Login_Module::Uin, E_MSG_ID_PUSH_KICKEDOUT, TMsgPushKickedout()); }
};

}  // namespace

// --- the login window opens

TEST_F(LogOut, TheServerLogsThePlayerOut) {
  LetServerLogOut();
  RunFrames(20);
  EXPECT_FALSE(Login_Control::IsLogined);
  EXPECT_TRUE(IsOpen(WindowID_Login));
  EXPECT_FALSE(IsOpen(WindowID_Lobby));
  EXPECT_THAT(hand.ReadScreen(), Contains("账号被踢下线，请退出游戏！"));  // "your account was logged out"
}

TEST_F(LogOut, TheClientDoesNotEnterAgainWhenTheServerAlsoEndsTheConnection) {
  const auto recorder = Make<Recorder>();
  LobbyClient& client = *server.Account(Login_Module::Uin).client;
  client.Push(E_MSG_ID_PUSH_KICKEDOUT, TMsgPushKickedout());
  client.Push(E_MSG_ID_PUSH_RELOGIN, TMsgPushReLoginNotify());  // "enter again": too late
  client.Close();
  RunSeconds(10);
  EXPECT_THAT(Recorder::Take(), Not(Contains("sends TMsgReqEnterGame")));
  EXPECT_FALSE(Login_Control::IsLogined);
}

TEST_F(LogOut, OpensTheLoginWindowAlsoWhileASceneLoads) {
  for (const auto enterScene : {&CGameBoot::EnterToLobby, &CGameBoot::EnterToBattle, &CGameBoot::EnterToInitRole}) {
    bool hasEntered = false;
    (*CGameBoot::Instance().*enterScene)([&] { hasEntered = true; });
    LogOutAndConfirm();
    EXPECT_FALSE(hasEntered);
    EXPECT_FALSE(CGameBoot::Instance()->Launcher());  // neither a town nor a battle
    EXPECT_TRUE(IsOpen(WindowID_Login));
    EXPECT_FALSE(IsOpen(WindowID_Lobby) || IsOpen(WindowID_Battle) || IsOpen(WindowID_RoleInit));
    hand.Press(loginButton);
    RunSeconds(5);
    ASSERT_TRUE(Login_Control::IsLogined);
  }
}

TEST_F(LogOut, TheNextPlayerComesToTheTownAfterALogOutInABattle) {
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  RunSeconds(3);
  EXPECT_TRUE(IsOpen(WindowID_Battle));
  LogOutAndConfirm();
  StartInTown("player_2");
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  EXPECT_TRUE(IsOpen(WindowID_Lobby));
  EXPECT_FALSE(IsOpen(WindowID_Battle));
}

// --- the next player has nothing of the one before

TEST_F(LogOut, TheNextPlayerHasOnlyWhatBelongsToHisAccount) {
  constexpr int coins = int(CoinType::LumoCoin);
  server.ChangeItems(server.Account(Login_Module::Uin), {{coins, 50}});
  RunSeconds(1);
  EXPECT_EQ(Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin), 50u);
  TeamUp_Module::GetModule().myRoomInfo = Make<TMatchRoomInfo>();
  BattleGuideManager::Instance().StartGuide();  // the tutorial
  LogOutAndConfirm();
  EXPECT_FALSE(TeamUp_Module::GetModule().IsInTeam());
  StartInTown("player_2");
  EXPECT_EQ(Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin), 0u);
  EXPECT_FALSE(TeamUp_Module::GetModule().IsInTeam());
  EXPECT_FALSE(BattleGuideManager::Instance().isStart);
  EXPECT_EQ(Login_Module::Uin, AccountOf(server, "player_2").uin);
  EXPECT_THAT(RememberedAccounts(), testing::ElementsAre("player_2", "player_1"));
}

TEST_F(LogOut, TheNextPlayerDoesNotSeeWhatThePreviousOneHasTyped) {
  const auto openSearchForFriends = [this] {
    App_Panel::Instance().ShowWindow(WindowID_Friend);
    RunSeconds(0.5);
    hand.Press("添加好友");  // the tab "add friends"
  };
  openSearchForFriends();
  hand.Type("请输入账号ID", "4711");  // into the field for an account's id
  LogOutAndConfirm();
  StartInTown("player_2");
  openSearchForFriends();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("4711")));
}

TEST_F(LogOut, TheAdOfThePreviousPlayerRewardsNobody) {
  const auto usualResults = std::exchange(HeadlessServices::adShowResults, {});  // the ad doesn't end by itself
  bool isRewarded = false;
  // RIZeRezeded shows the ads.
  RIZeRezeded::ShowAd([&](AdPlayState) { isRewarded = true; }, QVAdTypeEnum::Reward, AdSituationEnum::Shop);
  LogOutAndConfirm();
  StartInTown("player_2");
  HeadlessServices::SendAdResult(HeadlessServices::adRewarded);
  HeadlessServices::adShowResults = usualResults;
  RunSeconds(2);
  EXPECT_FALSE(isRewarded);
}

TEST_F(LogOut, LeavesTheVoiceChannel) {
  const auto isMuted = SelkoVoiceSdk::MicrophoneState;
  SelkoVoiceSdk::JoinChannelSingleMode("1", "31");  // the player's and the team's number
  RunSeconds(1);
  EXPECT_FALSE(isMuted());
  LetServerLogOut();
  RunFrames(20);
  EXPECT_TRUE(isMuted());
}

// --- the hand, which plays the game in tests, in the moment of a log-out

TEST_F(LogOut, TheHandStopsWalkingWhenTheHeroIsRemoved) {
  LetServerLogOut();
  hand.WalkTo({40, 0, 0});  // has to return, though the hero never gets there
  EXPECT_FALSE(MarlGameViewMgr::Get().OwnHeroView());
}
