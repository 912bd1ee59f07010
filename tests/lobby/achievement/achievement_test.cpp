// Achievements, from their progress to the awards, the trophies and the showcase in the town.
#include <gmock/gmock.h>

#include "app/lobby/achievement.h"
#include "app/lobby/friend.h"
#include "battle/world/battle_context.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/friend/friend_visit_module.h"
#include "platform/engine/renderer.h"
#include "platform/engine/widgets.h"
#include "platform/services/services.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;
using enum PanelType;

namespace {

struct AchievementTest : LobbyTest {
  AchievementTest() {
    museum.SendQueryMuseumReq();
    RunFrames();
  }
  void ReportProgress(EN_ACHI_TYPE type, int value) {
    Achievement_Module::SendAchiValuereq(type, value);
    RunFrames();
  }
  void Open(PanelType window) {
    App_Panel::Instance().ShowWindow(window);
    RunFrames();
  }
  void Press(std::string_view text, std::string_view inLine = {}) {
    hand.Press(text, inLine);
    RunFrames();
  }
  void Visit(int64_t host) {
    MakeFriends(server, 77, host);
    const auto account = Make<TFriendAccountID>();
    account->uUin = host;
    FriendVisit_Module::GetModule().SendReqVisitFriend(account);
    RunFrames();
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  uint64_t Coins() { return Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin); }
  Achievement_Module& museum = Achievement_Module::GetModule();
};

}  // namespace

TEST_F(AchievementTest, ListsAnAchievementOfNewerTables) {
  AddToSampleGame("[Museum]\niID iType iConditionValue sTitle sJudgment\n99 2 1 Novice >=\n");
  museum.SendQueryMuseumReq();
  RunFrames();
  ReportProgress(EN_ACHI_TYPE_KILL_NUM, 1);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("Novice"));
}

TEST_F(AchievementTest, ShowsHintsOneByOneAlsoWhenARunBegins) {
  ReportProgress(EN_ACHI_TYPE_PASS_COUNT, 1);
  ReportProgress(EN_ACHI_TYPE_TIME_PASS, 490);  // s: 480 are allowed
  ReportProgress(EN_ACHI_TYPE_TIME_PASS, 50);
  ReportProgress(EN_ACHI_TYPE_KILL_NUM, 19);  // 20 are needed
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("初出茅庐"));
  RunSeconds(3.1);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("分秒必争"));
  ReportProgress(EN_ACHI_TYPE_CHOP_TREE_COUNT, 9);
  App_Panel::Instance().GameBegin();
  EXPECT_FALSE(IsOpen(WindowID_AchievementHint));
  ReportProgress(EN_ACHI_TYPE_KILL_NUM, 1);
  EXPECT_THAT(hand.ReadScreen(), Contains("伐木工"));
  RunSeconds(3.1);
  EXPECT_THAT(hand.ReadScreen(), Contains("怪物克星"));
  RunSeconds(3.1);
  EXPECT_FALSE(IsOpen(WindowID_AchievementHint));
}

TEST_F(AchievementTest, ShowsTheRemainingHintsInTheTownAfterARun) {
  ReportProgress(EN_ACHI_TYPE_PASS_COUNT, 1);
  ReportProgress(EN_ACHI_TYPE_TIME_PASS, 50);
  ReportProgress(EN_ACHI_TYPE_KILL_NUM, 20);
  EXPECT_THAT(hand.ReadScreen(), Contains("初出茅庐"));
  player.EnterTown();
  while (IsOpen(WindowID_Loading)) RunFrame();
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains("分秒必争"));
  RunSeconds(3.1);
  EXPECT_THAT(hand.ReadScreen(), Contains("怪物克星"));
  RunSeconds(3.1);
  EXPECT_FALSE(IsOpen(WindowID_AchievementHint));
}

TEST_F(AchievementTest, UpdatesOpenWindowsWhenAnAchievementIsClaimed) {
  ReportProgress(EN_ACHI_TYPE_PASS_COUNT, 1);
  RunSeconds(4);  // until the hint has gone
  for (const auto& [window, news] :
       {std::pair(WindowID_TrophyPanel, "10/10"), {WindowID_AwardAchie, "领取"}, {WindowID_ShowAchie, "初出茅庐"}}) {
    MuseumOf(server.Account(77))->iCurrHonor = 0;
    for (const auto& info : MuseumOf(server.Account(77))->vAchiInfoList) info->iGetTime = 0;
    museum.Refresh();
    Open(window);
    if (window == WindowID_ShowAchie) Press("添加展示");
    EXPECT_THAT(hand.ReadScreen(), Not(Contains(news)));
    museum.SendActivateAchiReq(1);
    RunFrames();
    App_Panel::Instance().CloseWindow(WindowID_ActivateAchieve);
    EXPECT_THAT(hand.ReadScreen(), Contains(news));
  }
}

TEST_F(AchievementTest, ShowsProgressWhoseReplyWasUnreadable) {
  server.DamageNextReply(E_MSG_ID::E_MSG_ID_REPORT_ACHI);
  ReportProgress(EN_ACHI_TYPE_KILL_NUM, 19);
  EXPECT_EQ(museum.GetModuleData().Find(3)->mAchiInfo->iProgress, 19);
  ReportProgress(EN_ACHI_TYPE_KILL_NUM, 1);
  server.DamageNextReply(E_MSG_ID::E_MSG_ID_ACTIVATE_ACHI);
  museum.SendActivateAchiReq(3);
  RunFrames();
  EXPECT_TRUE(museum.GetModuleData().Find(3)->IsActivated());
}

TEST_F(AchievementTest, OffersTheNextAwardWhenTheReplyToAClaimWasLost) {
  MuseumOf(server.Account(77))->iCurrHonor = 30;
  museum.Refresh();
  Open(WindowID_AchievementPanel);
  EXPECT_THAT(hand.ReadScreen(), Contains("达到10点奖励"));
  server.DamageNextReply(E_MSG_ID::E_MSG_ID_GET_HONOR_AWARD);
  Press("领取奖励");
  museum.Refresh();  // as after each login
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains("达到30点奖励"));
}

TEST_F(AchievementTest, LetsThePlayerClaimAnAchievementWhenItsConditionIsMet) {
  ErrorLog errors;
  const struct {
    int id, progress, claimed;
    bool canGet;
  } cases[] = {{1, 1, 0, true},   {1, 1, 1, false}, {2, 0, 0, false}, {2, 480, 0, true}, {2, 481, 0, false},
               {3, 19, 0, false}, {3, 21, 0, true}, {5, 1, 0, true},  {5, 2, 0, true},   {777, 9, 0, false}};
  for (const auto& [id, progress, claimed, canGet] : cases) {
    const auto info = Make<TAchiInfo>();
    info->iAchiID = id;
    info->iProgress = progress;
    info->iGetTime = claimed;
    EXPECT_EQ(AchievementStruct(info).CanGet, canGet) << id << " at " << progress;
  }
  EXPECT_THAT(errors.Take(), ElementsAre("找不到id = 777的成就配置"));
}

TEST_F(AchievementTest, ClaimsAchievementsAwardsAndTrophiesAndShowsThemInTheTown) {
  player.EnterTown();
  const auto board = [] {
    std::vector<std::string> pictures;
    for (const auto* const place : Node::Find("Museum/gonggaopai")->GetAllBelow<SpriteRenderer>())
      pictures.push_back(place->sprite ? place->sprite->path : "");
    return pictures;
  };
  const auto stand = []() -> std::string {
    const Node& node = *Node::Find("Museum/jiangbei");
    return node.Child("textHonorValue").Require<TextMesh>().text + " " +
           node.Child("jiangbeiParent").Children()[0]->name;
  };
  EXPECT_THAT(board(), ElementsAre("", "", ""));
  EXPECT_EQ(stand(), "0 jiangbei_01(Clone)");
  ReportProgress(EN_ACHI_TYPE_PASS_COUNT, 1);
  ReportProgress(EN_ACHI_TYPE_TIME_PASS, 50);
  RunSeconds(7);

  Open(WindowID_AchievementPanel);
  Press("生活");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("初出茅庐")));
  Press("战斗");
  for (const char* const one : {"初出茅庐", "分秒必争"}) {
    Press(one);
    server.RefuseNext(E_MSG_ID::E_MSG_ID_ACTIVATE_ACHI, E_SVR_RET_FAILED);
    Press("激活");
    EXPECT_FALSE(IsOpen(WindowID_ActivateAchieve));
    Press(one);
    Press("激活");
    EXPECT_TRUE(IsOpen(WindowID_ActivateAchieve));
    Press("返回");
  }
  EXPECT_EQ(Coins(), 300u);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"30", "达到10点奖励", "2026.05.01获取"}));
  server.RefuseNext(E_MSG_ID::E_MSG_ID_GET_HONOR_AWARD, E_SVR_RET_FAILED);
  Press("双倍领取");
  Press("领取奖励");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("礼券")));
  Press("返回");
  Press("双倍领取");  // the ad also gives tickets
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"400", "礼券", "2"}));
  Press("返回");
  EXPECT_EQ(Coins(), 800u);
  EXPECT_THAT(hand.ReadScreen(), Contains("已领取"));

  Press("成就展示");
  Press("添加展示");  // all three places have this text; the hand presses the last one
  Press("分秒必争");
  Press("确定");
  EXPECT_THAT(board(), ElementsAre("", "", "Images/Achievement/Icon/clock"));
  EXPECT_EQ(stand(), "30 jiangbei_01(Clone)");

  Open(WindowID_TrophyPanel);
  Press("白银图腾");  // the second trophy, but the player doesn't have the first one
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"荣耀值达成30获得(30/30)", "农作物生长速度加快+10%"}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("激活")));
  Press("确定");
  for (const auto& [cup, all] :
       {std::pair("青铜图腾", "农作物生长速度加快+5%"), {"白银图腾", "农作物生长速度加快+15%"}}) {
    Press(cup);
    Press("激活");
    EXPECT_THAT(hand.ReadScreen(), Contains(all));
    Press("收下");
  }
  EXPECT_EQ(stand(), "30 jiangbei_02(Clone)");
}

TEST_F(AchievementTest, TellsWhyAnAwardCannotBeClaimedYet) {
  Open(WindowID_AwardAchie);
  Press("未达成", "荣耀值达成10点");
  EXPECT_THAT(hand.ReadScreen(), Contains("条件未达成"));
}

// At 20:00 UTC, the next day has begun in China.
TEST_F(AchievementTest, ShowsTheLocalDateOfAClaim) {
  player.clock.SetWallClock(DateTime::Of(2026, 5, 1, 20).ticks);
  ReportProgress(EN_ACHI_TYPE_PASS_COUNT, 1);
  museum.SendActivateAchiReq(1);
  RunFrames();
  museum.SendActivateCupReq(1);
  RunFrames();
  for (const auto& [window, date] :
       {std::pair(WindowID_AchievementPanel, "2026.05.01获取"), {WindowID_TrophyPanel, "2026.05.01获得"}}) {
    Open(window);
    EXPECT_THAT(hand.ReadScreen(), Contains(date));
  }
}

TEST_F(AchievementTest, KeepsTheNextChoiceOpenWhenALateReplyArrives) {
  for (const auto& info : MuseumOf(server.Account(77))->vAchiInfoList) info->iGetTime = 1;
  museum.SendQueryMuseumReq();
  RunFrames();
  Weak<LobbyClient> asked;
  server.On(E_MSG_ID::E_MSG_ID_CHANGE_SHOW_ACHI,
            [&](LobbyClient& client, const TMsgReqChangeShowAchi&) { asked = &client; });
  Open(WindowID_ShowAchie);
  Press("添加展示");
  Press("分秒必争");
  Press("确定");
  Press("添加展示");  // another place
  asked->SendReply(E_MSG_ID::E_MSG_ID_CHANGE_SHOW_ACHI, TMsgRspChangeShowAchi());
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"分秒必争", "取消"}));
}

TEST_F(AchievementTest, ShowsTheFriendsMuseumDuringAVisit) {
  constexpr int64_t host = 88;
  MuseumOf(server.Account(host))->iCurrHonor = 500;
  Visit(host);
  museum.SendQueryMuseumReq();  // as after each loss of the connection
  RunFrames();
  EXPECT_EQ(museum.GetModuleData().HonorValue, 500);
  ReportProgress(EN_ACHI_TYPE_PASS_COUNT, 1);  // counts for the player, not for the friend
  EXPECT_FALSE(IsOpen(WindowID_AchievementHint));
  FriendVisit_Module::GetModule().EndVisit();
  EXPECT_EQ(museum.GetModuleData().HonorValue, 0);  // the player's own, without waiting for the server
  RunFrames();
  EXPECT_TRUE(museum.GetModuleData().Find(1)->CanGet);
}

TEST_F(AchievementTest, KeepsThePlayersClaimsWhoseRepliesArriveDuringAVisit) {
  constexpr int won = 1, place = 2, cup = 1;
  MuseumOf(server.Account(77))->iCurrHonor = 50;
  museum.SendQueryMuseumReq();
  ReportProgress(EN_ACHI_TYPE_PASS_COUNT, 1);
  server.quirks.maxReplySeconds = 4;
  museum.SendActivateAchiReq(won);
  museum.SendChangeShowreq(won, place);
  museum.SendActivateCupReq(cup);
  RunFrame();
  server.quirks.maxReplySeconds = 0;
  Visit(88);
  RunSeconds(5);
  const Achievement_Module::ModuleData& known = museum.GetModuleData();
  EXPECT_FALSE(known.Find(won)->IsActivated());
  EXPECT_EQ(known.HonorValue, 0);
  EXPECT_TRUE(known.showList.empty());
  EXPECT_TRUE(known.CupInfoList.empty());
  EXPECT_EQ(BattleContext::Get().maxCupID, cup);
  FriendVisit_Module::GetModule().EndVisit();  // the server has sent no new list yet
  EXPECT_TRUE(known.Find(won)->IsActivated());
  EXPECT_GT(known.HonorValue, 50);
  EXPECT_TRUE(known.IsInShowcase(won));
  EXPECT_EQ(museum.GetMaxActivedAchiId(), cup);
}

TEST_F(AchievementTest, PaysThePlayerForAnAdThatEndsDuringAVisit) {
  constexpr int64_t host = 88;
  MuseumOf(server.Account(77))->iCurrHonor = 10;
  MuseumOf(server.Account(host))->vHonorGetList = {1};
  museum.SendQueryMuseumReq();
  Open(WindowID_AchievementPanel);
  HeadlessServices::adShowResults = {"1"};  // the ad runs until SendAdResult("4")
  Press("双倍领取");
  Visit(host);
  HeadlessServices::adShowResults = {"1", "4", "3"};
  HeadlessServices::SendAdResult("4");
  RunFrames();
  EXPECT_EQ(Coins(), 200u);
  EXPECT_THAT(museum.GetModuleData().HonorGetIDList, ElementsAre(1));  // the friend's
}
