// The reward of a run must reach the player exactly once, however the client ends. The client stores the reward, and
// sends it again after the next start.
#include <gmock/gmock.h>

#include <optional>

#include "app/lobby/login.h"
#include "app/town_login.h"
#include "core/config/save_local_data.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/mail/mail_module.h"
#include "proto/account.h"
#include "proto/museum.h"
#include "proto/single_play.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;

namespace {

class RewardTest : public testing::Test {
 protected:
  RewardTest() {
    RegisterFeatures(server);
    StartClient();
    SaveLocalData::DeleteKey("dorn_vok_account_number");
    TownLogin{.account = "player_5"}.Run(server, hand, [this] { player->RunFrame(); });
    account = &AccountOf(server, "player_5");
  }
  void StartClient() {
    player.reset();
    player.emplace(server.port, 0, [this] { server.PollUntilIdle(); });
    server.ignoresRequests = server.dropsReplies = false;
  }
  void StartClientAndLogIn() {
    StartClient();
    while (!IsOpen(PanelType::WindowID_Login)) player->RunFrame();
    player->RunFrame();
    hand.Press("登录");
    player->RunSeconds(10);
  }
  void WinRun() { Play({.bWin = true, .Golds = 400}); }
  void LoseRun() { Play({}); }  // the hero dies at once, and earns no beans
  void Play(LMEvent_OnGameOver over) {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching() || IsOpen(PanelType::WindowID_Loading)) player->RunFrame();
    beansBefore = account->OwnedCount(beans), breadBefore = account->OwnedCount(bread),
    timberBefore = account->store[timber];
    over.OutBPItems = {{.Numebr = 2, .IiD = bread}, {.Numebr = 3, .IiD = timber}};
    X2MBridge::Post(std::move(over));
    player->RunSeconds(1);
  }
  void PressAndWait(const char* text) {
    hand.Press(text);
    player->RunSeconds(1);
  }
  // The beans of a run on one map: 30 for the map, and one for each 4 gold.
  void ExpectPaid(int times = 1) {
    EXPECT_EQ(account->OwnedCount(beans) - beansBefore, times * (30 + 400 / 4));
    EXPECT_EQ(account->OwnedCount(bread) - breadBefore, 2);
    EXPECT_EQ(account->store[timber] - timberBefore, 3);
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }

  static constexpr int beans = 10, bread = 30101, timber = 30202;
  LobbyServer server;
  std::optional<LobbyPlayer> player;
  Hand hand{[this] { player->RunFrame(); }};
  LobbyAccount* account = nullptr;
  int beansBefore = 0, breadBefore = 0, timberBefore = 0;
};

}  // namespace

TEST_F(RewardTest, TheRewardIsPaidOnceHoweverTheClientEnds) {
  const std::pair<const char*, std::function<void()>> ends[] = {
      {"he only sees it", [] {}},
      {"nobody has heard that he takes it", [&] { server.ignoresRequests = true, PressAndWait("领取"); }},
      {"he has not heard that it is counted", [&] { server.dropsReplies = true, PressAndWait("领取"); }},
      {"he has heard of it", [&] { PressAndWait("领取"); }},
      {"he is thrown out", [&] {
         server.Push(account->uin, E_MSG_ID_PUSH_KICKEDOUT, *Make<TMsgPushKickedout>());
         player->RunSeconds(1);
       }}};
  for (const auto& [how, end] : ends) {
    SCOPED_TRACE(how);
    WinRun();
    end();
    for (int starts = 0; starts < 2; ++starts) {
      StartClientAndLogIn();
      ExpectPaid();
    }
  }
}

TEST_F(RewardTest, TheRewardIsStillDoubledWhenTheClientEndsBeforeTheServerAnswers) {
  WinRun();
  server.ignoresRequests = true;
  PressAndWait("双倍领取");
  StartClientAndLogIn();
  ExpectPaid(2);
}

TEST_F(RewardTest, TheRewardIsPaidWhenTheNextBattleClosesItsWindow) {
  WinRun();
  CGameBoot::Instance()->EnterToBattle();  // his friends go on
  player->RunSeconds(5);
  ExpectPaid();
}

// The request for the first reward is lost, and so is its repetition.
TEST_F(RewardTest, TheRewardIsPaidAlsoWhenTheNextRunEndsBeforeTheServerAnswers) {
  server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);
  WinRun();
  PressAndWait("领取");
  const int before = beansBefore;
  WinRun();
  player->RunSeconds(14);
  server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);
  player->RunSeconds(40);
  CGameBoot::Instance()->EnterToBattle();
  player->RunSeconds(5);
  StartClientAndLogIn();
  EXPECT_EQ(account->OwnedCount(beans) - before, 2 * (30 + 400 / 4));
}

TEST_F(RewardTest, TheRewardIsGivenUpAfterTenRequestsWithoutAReply) {
  int asked = 0;
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [&](LobbyClient&, const TMsgReqBatchChangeItemNum&) { ++asked; });
  WinRun();
  for (int starts = 0; starts < 12; ++starts) StartClientAndLogIn();
  EXPECT_EQ(asked, 10);
}

TEST_F(RewardTest, TheRewardIsPaidAlsoWhenTheStoredListIsDamaged) {
  for (const char* const damaged : {"[{", R"([{"uin":100001,"request":"","had":[1]}])"}) {
    SaveLocalData::SetString("run_rewards", damaged);
    SaveLocalData::Save();
    StartClientAndLogIn();
    WinRun();
    PressAndWait("领取");
    ExpectPaid();
  }
}

TEST_F(RewardTest, TheRewardIsPaidLaterWhenTheServerIsInTrouble) {
  for (const int trouble : {E_SVR_RET_STOP_SERVICE, E_SVR_RET_NO_SESSION}) {
    SCOPED_TRACE(trouble);
    WinRun();
    server.RefuseNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, trouble);
    PressAndWait("领取");
    player->RunSeconds(10);
    ExpectPaid();
  }
}

// The client must not take items that the player had before for those of the run.
TEST_F(RewardTest, TheRewardIsPaidOnceWhenTheBagOrTheWarehouseWasNotLoaded) {
  ASSERT_EQ(server.Give(*account, {{bread, 3}, {timber, 3}}), 0);
  for (const E_MSG_ID list : {E_MSG_ID_GET_BAG_LIST, E_MSG_ID_STORE_QUERY}) {
    for (const bool looks : {false, true}) {
      SCOPED_TRACE(testing::Message() << NameOf(list) << (looks ? ", and he looks into it" : ""));
      server.RefuseNext(list, E_SVR_RET_GETUSERDATA_FAILED);
      StartClientAndLogIn();
      WinRun();
      server.RefuseNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, E_SVR_RET_LOGIN_OVERLOAD);
      if (looks) {  // while the request for the reward is queued
        server.quirks.maxReplySeconds = 2;
        Mail_Module::GetModule().Refresh();
        hand.Press("领取");
        App_Panel::Instance().ShowWindow(list == E_MSG_ID_STORE_QUERY ? PanelType::WindowID_WareHouse
                                                                      : PanelType::WindowID_BackPack);
        player->RunSeconds(5);
        server.quirks.maxReplySeconds = 0;
      } else {
        PressAndWait("领取");
      }
      player->RunSeconds(10);
      ExpectPaid();
    }
  }
}

// Without beans, only the bag shows whether the reward was paid, and here its list was refused before.
TEST_F(RewardTest, TheRewardIsPaidOnceWithoutBeansWhenTheBagWasNotLoaded) {
  server.RefuseNext(E_MSG_ID_GET_BAG_LIST, E_SVR_RET_GETUSERDATA_FAILED);
  StartClientAndLogIn();
  LoseRun();
  server.DamageNextReply(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);  // the server pays, but the client can't read the reply
  PressAndWait("领取");
  StartClientAndLogIn();
  ExpectPaid(0);
}

TEST_F(RewardTest, TheRewardIsPaidAlsoWhenTheBagNeverLoads) {
  for (const bool comes : {false, true}) {
    SCOPED_TRACE(comes ? "nobody can read it" : "it never comes");
    server.On(E_MSG_ID_GET_BAG_LIST, [&](LobbyClient& client, const TMsgReqBagList&) {
      if (!comes) return;
      server.DamageNextReply(E_MSG_ID_GET_BAG_LIST);
      client.SendReply(E_MSG_ID_GET_BAG_LIST, Make<TMsgRspBagList>());
    });
    StartClientAndLogIn();
    player->RunSeconds(80);
    WinRun();
    PressAndWait("领取");
    player->RunSeconds(5);
    ExpectPaid();
  }
}

TEST_F(RewardTest, ReportsWinsAndKillsAfterALostConnectionIsBack) {
  int wins = 0, kills = 0;
  server.On(E_MSG_ID_SINGLE_PLAY_FINISH, [&](LobbyClient& client, const TMsgReqSinglePlayFinish& request) {
    wins += request.bWin;
    client.SendReply(E_MSG_ID_SINGLE_PLAY_FINISH, Make<TMsgResSinglePlayFinish>());
  });
  server.On(E_MSG_ID_REPORT_ACHI, [&](LobbyClient& client, const TMsgReqReportAchi& request) {
    if (request.iAchiType == EN_ACHI_TYPE_KILL_NUM) kills += request.iFinishValue;
    client.SendReply(E_MSG_ID_REPORT_ACHI, Make<TMsgRspReportAchi>());
  });
  server.Close();
  player->RunSeconds(1);
  Achievement_Module::SendAchiValuereq(EN_ACHI_TYPE_KILL_NUM, 7);
  player->RunSeconds(20);  // some attempts to connect fail
  WinRun();
  player->RunSeconds(20);
  EXPECT_EQ(wins + kills, 0);
  server.Open();
  hand.Press("确定");  // try again
  player->RunSeconds(10);
  EXPECT_EQ(wins, 1);
  EXPECT_EQ(kills, 7);
}
