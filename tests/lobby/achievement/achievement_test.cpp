// Achievements, and what they bring: honour, and for the honour awards and trophies. Three achievements can stand in
// the showcase in the town. All this together is the player's museum, and the game also calls trophies cups.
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
#include "run/leave_battle.h"
#include "support/lobby_test.h"
#include "support/recorder.h"
#include "support/table_rows.h"
#include "ui/framework/app_panel.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;
using testing::StartsWith;
using enum PanelType;

namespace {

constexpr int64_t ownAccount = 77, friendsAccount = 88;

// Achievements of the sample game, by their ids and titles: content/config/museum.txt.
constexpr int winRun = 1;         // once. Brings 10 honour and 100 coins
constexpr int winFastRun = 2;     // within 480 s. Brings 20 honour and 200 coins
constexpr int killMonsters = 3;   // 20 of them, in all runs together
constexpr int claimBounties = 5;  // once
constexpr int blowsToFellTrees = 9;
constexpr const char *winRunTitle = "初出茅庐", *winFastRunTitle = "分秒必争", *killMonstersTitle = "怪物克星",
                     *fellTreesTitle = "伐木工";

constexpr double hintSeconds = 3.1;  // a hint is shown for 3 s

constexpr int firstTrophy = 1;                  // needs 10 honour
constexpr int firstAward = 1, secondAward = 2;  // 100 coins at 10 honour, and 200 at 30

// Texts of several windows.
constexpr const char *activate = "激活", *addToShowcase = "添加展示", *ok = "确定", *back = "返回";
constexpr const char *claimAward = "领取奖励", *claimAwardTwice = "双倍领取";  // twice: for an ad

struct AchievementTest : LobbyTest {
  AchievementTest() { Refresh(); }
  // Tells the server what the player has done. It adds up counts, and keeps the shortest time of a run.
  void ReportProgress(EN_ACHI_TYPE type, int value) {
    Achievement_Module::SendAchiValuereq(type, value);
    RunFrames();
  }
  void ReportWonRun() { ReportProgress(EN_ACHI_TYPE_PASS_COUNT, 1); }
  void ReportRunTime(int seconds) { ReportProgress(EN_ACHI_TYPE_TIME_PASS, seconds); }
  void ReportKills(int monsters) { ReportProgress(EN_ACHI_TYPE_KILL_NUM, monsters); }
  void Open(PanelType window) {
    App_Panel::Instance().ShowWindow(window);
    RunFrames();
  }
  void Press(std::string_view text, std::string_view inLine = {}) {
    hand.Press(text, inLine);
    RunFrames();
  }
  void VisitFriend() {
    MakeFriends(server, ownAccount, friendsAccount);
    const auto host = Make<TFriendAccountID>();
    host->uUin = friendsAccount;
    FriendVisit_Module::GetModule().SendReqVisitFriend(host);
    RunFrames();
  }
  // --- the player's museum on the server. The client gets it with its next request
  void SetOwnHonour(int honour) { MuseumOf(server.Account(ownAccount))->iCurrHonor = honour; }
  void SetAllClaimed(bool areClaimed) {
    for (const auto& info : MuseumOf(server.Account(ownAccount))->vAchiInfoList)
      info->iGetTime = areClaimed;  // s; 0: not claimed
  }
  void Refresh() {
    museum.Refresh();
    RunFrames();
  }

  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  uint64_t Coins() { return Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin); }
  Achievement_Module& museum = Achievement_Module::GetModule();
};

}  // namespace

TEST_F(AchievementTest, ShowsTheHintOfAnAchievementFromNewerTables) {
  constexpr int newAchievement = 99;  // kill one monster
  AddToSampleGame(TableRow("Museum", {{"iID", newAchievement},
                                      {"iType", EN_ACHI_TYPE_KILL_NUM},
                                      {"sJudgment", ">="},
                                      {"iConditionValue", 1},
                                      {"sTitle", "Novice"}}));
  Refresh();
  ReportKills(1);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("Novice"));
}

TEST_F(AchievementTest, ShowsHintsOneByOne) {
  ReportWonRun();
  ReportRunTime(490);  // too slow
  ReportRunTime(50);
  ReportKills(19);  // one is missing
  EXPECT_THAT(hand.ReadScreen(), ElementsAre(winRunTitle));
  RunSeconds(hintSeconds);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre(winFastRunTitle));
  ReportKills(1);  // the 20th. Its hint waits for the end of this one
  EXPECT_THAT(hand.ReadScreen(), ElementsAre(winFastRunTitle));
  RunSeconds(hintSeconds);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre(killMonstersTitle));
  RunSeconds(hintSeconds);
  EXPECT_FALSE(IsOpen(WindowID_AchievementHint));
}

// The windows of a scene close with it, and so does the hint that is open then.
TEST_F(AchievementTest, ShowsTheRemainingHintsInTheNextScene) {
  for (const bool isInRun : {false, true}) {
    SCOPED_TRACE(isInRun ? "after a run" : "after the town");
    const auto changeScene = [&](bool toRun) {
      toRun ? CGameBoot::Instance()->EnterToBattle() : LeaveBattle();
      RunUntil([] { return !CGameBoot::Instance()->IsSwitching() && !IsOpen(WindowID_Loading); });
    };
    for (const auto& info : MuseumOf(server.Account(ownAccount))->vAchiInfoList) info->iProgress = 0;
    changeScene(isInRun);
    Refresh();
    ReportWonRun();
    ReportProgress(EN_ACHI_TYPE_CHOP_TREE_COUNT, blowsToFellTrees);
    ReportKills(20);
    EXPECT_THAT(hand.ReadScreen(), Contains(winRunTitle));
    changeScene(!isInRun);
    RunFrames();
    EXPECT_THAT(hand.ReadScreen(), Contains(fellTreesTitle));
    RunSeconds(hintSeconds);
    EXPECT_THAT(hand.ReadScreen(), Contains(killMonstersTitle));
    RunSeconds(hintSeconds);
    EXPECT_FALSE(IsOpen(WindowID_AchievementHint));
  }
}

TEST_F(AchievementTest, UpdatesOpenWindowsWhenAnAchievementIsClaimed) {
  ReportWonRun();
  RunSeconds(hintSeconds);
  const struct {
    PanelType window;
    const char* newText;                         // appears when the player has claimed the achievement
  } cases[] = {{WindowID_TrophyPanel, "10/10"},  // the first trophy needs 10 honour
               {WindowID_AwardAchie, "领取"},    // "claim": 10 honour are enough for the first award
               {WindowID_ShowAchie, winRunTitle}};
  for (const auto& [window, newText] : cases) {
    SetOwnHonour(0);  // the case before has claimed the achievement
    SetAllClaimed(false);
    museum.Refresh();
    Open(window);
    if (window == WindowID_ShowAchie) Press(addToShowcase);
    EXPECT_THAT(hand.ReadScreen(), Not(Contains(newText)));
    museum.SendActivateAchiReq(winRun);
    RunFrames();
    App_Panel::Instance().CloseWindow(WindowID_ActivateAchieve);  // the reward, which covers the other window
    EXPECT_THAT(hand.ReadScreen(), Contains(newText));
  }
}

// After an unreadable reply, the client requests the museum again.
TEST_F(AchievementTest, KnowsProgressAndClaimsWhoseRepliesWereUnreadable) {
  server.DamageNextReply(E_MSG_ID::E_MSG_ID_REPORT_ACHI);
  ReportKills(19);
  EXPECT_EQ(museum.GetModuleData().Find(killMonsters)->mAchiInfo->iProgress, 19);
  ReportKills(1);
  server.DamageNextReply(E_MSG_ID::E_MSG_ID_ACTIVATE_ACHI);
  museum.SendActivateAchiReq(killMonsters);
  RunFrames();
  EXPECT_TRUE(museum.GetModuleData().Find(killMonsters)->IsActivated());
}

// The client reports kills in a fight by itself.
TEST_F(AchievementTest, ShowsNoErrorIfABusyServerRefusesAReport) {
  const auto recorder = ::Make<Recorder>();
  for (const int code : {E_SVR_RET_TOO_OFTEN, E_SVR_RET_LOGIN_OVERLOAD}) {
    server.RefuseNext(E_MSG_ID::E_MSG_ID_REPORT_ACHI, code);
    ReportKills(1);
  }
  EXPECT_THAT(Recorder::Take(), Not(Contains(StartsWith("tip "))));
}

TEST_F(AchievementTest, OffersTheNextAwardWhenTheReplyToAClaimWasLost) {
  SetOwnHonour(30);
  Refresh();
  Open(WindowID_AchievementPanel);
  EXPECT_THAT(hand.ReadScreen(), Contains("达到10点奖励"));  // "award for 10 honour"
  server.DamageNextReply(E_MSG_ID::E_MSG_ID_GET_HONOR_AWARD);
  Press(claimAward);
  EXPECT_THAT(hand.ReadScreen(), Contains("达到30点奖励"));  // "award for 30 honour"
}

TEST_F(AchievementTest, LetsThePlayerClaimAnAchievementWhenItsConditionIsMet) {
  ErrorLog errors;
  const auto canClaim = [](int id, int progress, int claimTime = 0) {
    const auto info = Make<TAchiInfo>();
    info->iAchiID = id;
    info->iProgress = progress;
    info->iGetTime = claimTime;
    return AchievementStruct(info).CanGet;
  };
  EXPECT_TRUE(canClaim(winRun, 1));
  constexpr int claimTime = 1;
  EXPECT_FALSE(canClaim(winRun, 1, claimTime));  // has been claimed

  EXPECT_FALSE(canClaim(winFastRun, 0));  // s: no run was won so far
  EXPECT_TRUE(canClaim(winFastRun, 480));
  EXPECT_FALSE(canClaim(winFastRun, 481));

  EXPECT_FALSE(canClaim(killMonsters, 19));
  EXPECT_TRUE(canClaim(killMonsters, 21));

  EXPECT_TRUE(canClaim(claimBounties, 1));
  EXPECT_TRUE(canClaim(claimBounties, 2));

  EXPECT_FALSE(canClaim(777, 9));
  EXPECT_THAT(errors.Take(), ElementsAre("找不到id = 777的成就配置"));  // "no such achievement"
}

TEST_F(AchievementTest, PaysCoinsAndHonourForAchievements) {
  ReportWonRun();
  ReportRunTime(50);
  RunSeconds(2 * hintSeconds);
  Open(WindowID_AchievementPanel);
  Press("生活");  // the category "life"
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(winRunTitle)));
  Press("战斗");  // the category "battle"
  for (const char* const title : {winRunTitle, winFastRunTitle}) {
    Press(title);
    server.RefuseNext(E_MSG_ID::E_MSG_ID_ACTIVATE_ACHI, E_SVR_RET_FAILED);
    Press(activate);
    EXPECT_FALSE(IsOpen(WindowID_ActivateAchieve));
    Press(title);
    Press(activate);
    EXPECT_TRUE(IsOpen(WindowID_ActivateAchieve));  // the reward
    Press(back);
  }
  EXPECT_EQ(Coins(), 100u + 200u);
  // 10 + 20 honour, and "achieved on 2026.05.01"
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"30", "2026.05.01获取"}));
}

TEST_F(AchievementTest, ShowsTheRewardAfterTheRunIfTheReplyComesDuringTheRun) {
  ReportWonRun();
  server.quirks.maxReplySeconds = 10;
  museum.SendActivateAchiReq(winRun);
  CGameBoot::Instance()->EnterToBattle();
  RunSeconds(11);
  EXPECT_TRUE(CGameBoot::IsBattleState());
  EXPECT_TRUE(museum.GetModuleData().Find(winRun)->IsActivated());  // the reply has come
  EXPECT_FALSE(IsOpen(WindowID_ActivateAchieve));
  LeaveBattle();
  EXPECT_TRUE(RunUntil([] { return IsOpen(WindowID_ActivateAchieve); }));
}

TEST_F(AchievementTest, PaysAnAwardTwiceAndTicketsForAnAd) {
  constexpr const char* adTickets = "礼券";
  SetOwnHonour(30);  // enough for both awards
  Refresh();
  Open(WindowID_AchievementPanel);
  server.RefuseNext(E_MSG_ID::E_MSG_ID_GET_HONOR_AWARD, E_SVR_RET_FAILED);
  Press(claimAwardTwice);
  Press(claimAward);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(adTickets)));
  Press(back);
  EXPECT_EQ(Coins(), 100u);
  Press(claimAwardTwice);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"400", adTickets, "2"}));  // the ad also brings two tickets
  Press(back);
  EXPECT_EQ(Coins(), 100u + 2 * 200u);
  EXPECT_THAT(hand.ReadScreen(), Contains("已领取"));  // "claimed": there are no more awards
}

TEST_F(AchievementTest, ShowsAnAchievementInTheTownsShowcase) {
  GoToTown();
  const auto showcaseIcons = [] {
    std::vector<std::string> icons;
    for (const auto* const place : Node::Find("Museum/gonggaopai")->GetAllBelow<SpriteRenderer>())
      icons.push_back(place->sprite ? place->sprite->path : "");
    return icons;
  };
  EXPECT_THAT(showcaseIcons(), ElementsAre("", "", ""));
  SetAllClaimed(true);
  Refresh();
  Open(WindowID_ShowAchie);
  Press(addToShowcase);  // all three places have this text; the hand presses the last one
  Press(winFastRunTitle);
  Press(ok);
  EXPECT_THAT(showcaseIcons(), ElementsAre("", "", "Images/Achievement/Icon/clock"));
}

TEST_F(AchievementTest, GivesTrophiesInTheirOrder) {
  GoToTown();
  const auto honourAndTrophyInTown = []() -> std::string {
    const Node& stand = *Node::Find("Museum/jiangbei");
    return stand.Child("textHonorValue").Require<TextMesh>().text + " " +
           stand.Child("jiangbeiParent").Children()[0]->name;
  };
  SetOwnHonour(30);  // enough for both trophies
  Refresh();
  EXPECT_EQ(honourAndTrophyInTown(), "30 jiangbei_01(Clone)");  // also the model for a player without trophies
  constexpr const char *firstTitle = "青铜图腾", *secondTitle = "白银图腾";
  Open(WindowID_TrophyPanel);
  Press(secondTitle);
  // "for 30 honour (30/30)", "crops grow 10 % faster"
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"荣耀值达成30获得(30/30)", "农作物生长速度加快+10%"}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(activate)));
  Press(ok);
  Press(firstTitle);
  Press(activate);
  EXPECT_THAT(hand.ReadScreen(), Contains("农作物生长速度加快+5%"));
  constexpr const char* accept = "收下";
  Press(accept);
  Press(secondTitle);
  Press(activate);
  EXPECT_THAT(hand.ReadScreen(), Contains("农作物生长速度加快+15%"));  // 5 % + 10 %
  Press(accept);
  EXPECT_EQ(honourAndTrophyInTown(), "30 jiangbei_02(Clone)");
}

TEST_F(AchievementTest, ATrophyTellsWhatItBrings) {
  AddToSampleGame(TableRow("Cup", {{"iID", 3}, {"sTitle", "Fruits"}, {"sValue", "FruitNum + 2"}}));
  Open(WindowID_TrophyPanel);
  Press("Fruits");
  EXPECT_THAT(hand.ReadScreen(), Contains("农作物果实增加+2"));  // "more fruits"
}

TEST_F(AchievementTest, TellsWhyAnAwardCannotBeClaimedYet) {
  Open(WindowID_AwardAchie);
  Press("未达成", "荣耀值达成10点");                       // "not reached" in the line "for 10 honour"
  EXPECT_THAT(hand.ReadScreen(), Contains("条件未达成"));  // "the condition is not met"
}

TEST_F(AchievementTest, ShowsTheLocalDateOfAClaim) {
  // By the device's clock, it is 20:00. If this were taken for UTC, it would be the next day in the game's time zone.
  player.clock.SetWallClock(DateTime::Of(2026, 5, 1, 20).ticks);
  ReportWonRun();
  museum.SendActivateAchiReq(winRun);
  RunFrames();
  museum.SendActivateCupReq(firstTrophy);
  RunFrames();
  for (const auto& [window, date] :
       {std::pair(WindowID_AchievementPanel, "2026.05.01获取"), {WindowID_TrophyPanel, "2026.05.01获得"}}) {
    Open(window);
    EXPECT_THAT(hand.ReadScreen(), Contains(date));
  }
}

TEST_F(AchievementTest, KeepsTheNextChoiceOpenWhenALateReplyArrives) {
  SetAllClaimed(true);
  Refresh();
  Weak<LobbyClient> requester;  // the server doesn't reply to it yet
  server.On(E_MSG_ID::E_MSG_ID_CHANGE_SHOW_ACHI,
            [&](LobbyClient& client, const TMsgReqChangeShowAchi&) { requester = &client; });
  Open(WindowID_ShowAchie);
  Press(addToShowcase);
  Press(winFastRunTitle);
  Press(ok);
  Press(addToShowcase);  // the next choice
  requester->SendReply(E_MSG_ID::E_MSG_ID_CHANGE_SHOW_ACHI, TMsgRspChangeShowAchi());
  RunFrames();
  constexpr const char* cancel = "取消";
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({winFastRunTitle, cancel}));
}

TEST_F(AchievementTest, ShowsTheFriendsMuseumDuringAVisit) {
  SetOwnHonour(20);
  Refresh();
  MuseumOf(server.Account(friendsAccount))->iCurrHonor = 500;
  VisitFriend();
  Refresh();  // as after each loss of the connection
  EXPECT_EQ(museum.GetModuleData().HonorValue, 500);
  ReportWonRun();  // counts for the player, not for the friend
  EXPECT_FALSE(IsOpen(WindowID_AchievementHint));
  FriendVisit_Module::GetModule().EndVisit();
  EXPECT_EQ(museum.GetModuleData().HonorValue, 20);  // the player's own, without waiting for the server
  RunFrames();
  EXPECT_TRUE(museum.GetModuleData().Find(winRun)->CanGet);
}

TEST_F(AchievementTest, KeepsThePlayersClaimsWhoseRepliesArriveDuringAVisit) {
  constexpr int showcasePlace = 2;
  SetOwnHonour(50);
  museum.SendQueryMuseumReq();
  ReportWonRun();
  server.quirks.maxReplySeconds = 4;  // each reply takes 2 to 4 s
  museum.SendActivateAchiReq(winRun);
  museum.SendChangeShowreq(winRun, showcasePlace);
  museum.SendActivateCupReq(firstTrophy);
  RunFrame();
  server.quirks.maxReplySeconds = 0;
  VisitFriend();
  RunSeconds(5);  // the replies arrive

  const Achievement_Module::ModuleData& shown = museum.GetModuleData();  // the friend's museum, which is empty
  EXPECT_FALSE(shown.Find(winRun)->IsActivated());
  EXPECT_EQ(shown.HonorValue, 0);
  EXPECT_TRUE(shown.showList.empty());
  EXPECT_TRUE(shown.CupInfoList.empty());
  EXPECT_EQ(BattleContext::Get().maxCupID, firstTrophy);  // the player's own hero has it

  FriendVisit_Module::GetModule().EndVisit();  // the server has sent no new list yet
  EXPECT_TRUE(shown.Find(winRun)->IsActivated());
  EXPECT_EQ(shown.HonorValue, 50 + 10);
  EXPECT_TRUE(shown.IsInShowcase(winRun));
  EXPECT_EQ(museum.GetMaxActivedAchiId(), firstTrophy);  // returns a trophy, despite its name
}

TEST_F(AchievementTest, PaysThePlayerForAnAdThatEndsDuringAVisit) {
  SetOwnHonour(10);
  MuseumOf(server.Account(friendsAccount))->vHonorGetList = {secondAward};
  museum.SendQueryMuseumReq();
  Open(WindowID_AchievementPanel);
  const auto usualResults = std::exchange(HeadlessServices::adShowResults, {HeadlessServices::adBegins});
  Press(claimAwardTwice);
  VisitFriend();
  HeadlessServices::adShowResults = usualResults;
  HeadlessServices::SendAdResult(HeadlessServices::adRewarded);
  RunFrames();
  EXPECT_EQ(Coins(), 2 * 100u);
  EXPECT_THAT(museum.GetModuleData().HonorGetIDList, ElementsAre(secondAward));  // the friend's
  FriendVisit_Module::GetModule().EndVisit();
  EXPECT_THAT(museum.GetModuleData().HonorGetIDList, ElementsAre(firstAward));
}
