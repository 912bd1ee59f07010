// The daily bounties, the tasks of the town's people, and their favour.
#include <gmock/gmock.h>

#include "app/lobby/bounty.h"
#include "app/lobby/npc_task.h"
#include "battle/entity/player.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/world/world_mgr.h"
#include "lobby/bag/backpack_item.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bounty/npc_reward_task_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/services/ads.h"
#include "lobby/services/analytics.h"
#include "lobby/warehouse/ware_house_module.h"
#include "net/proto_controller.h"
#include "platform/engine/camera.h"
#include "platform/services/services.h"
#include "proto/task.h"
#include "shell/events/reports.h"
#include "shell/post.h"
#include "support/achievement_reports.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"
#include "view/role_model_ctrl.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;
using testing::UnorderedElementsAre;
using enum PanelType;

namespace {

constexpr int64_t ownAccount = 77;
constexpr int chaser = 101106, otherMonster = 101107;
constexpr int scarf = 30207;  // a gift that brings 10 favour
using people::pangda, people::traveller, people::musi, people::xiaofei;
constexpr int trader = pangda, wanderer = traveller, gardener = musi, gunsmith = xiaofei;
constexpr const char *traderName = "胖哒", *gardenerName = "慕斯", *gunsmithName = "墨家小飞";

// The bounties of the sample game. The first one is selected when the window opens. It needs 2 dead chasers, and brings
// 2 breads. The second one needs 3 pieces of timber, and brings soup.
constexpr const char *killChasers = "追击者出没", *deliverTimber = "过冬的木材", *winRun = "平安归来";
constexpr int firstSlot = 1, secondSlot = 2;  // of these bounties, on the board

// Buttons of several windows. An ad doubles the reward.
constexpr const char *claimReward = "领取奖励", *claimDoubleReward = "双倍领取", *back = "返回";

constexpr const char *breadName = "面包", *adTicketName = "礼券";  // each ad for a reward also brings tickets

struct BountyTest : LobbyTest {
  BountyTest() { RefreshLikeALogin(); }
  ~BountyTest() override {
    FrameSyncMgr::pilot = nullptr;  // by which the last test moves the hero
    HeadlessServices::adShowResults = usualAdResults;
  }
  void Open(PanelType window) {
    App_Panel::Instance().ShowWindow(window);
    RunFrames();
  }
  void OpenBoard() {  // with the current progress, which the client requests only when the window opens
    App_Panel::Instance().CloseWindow(WindowID_NpcRewardTaskPanel);
    Open(WindowID_NpcRewardTaskPanel);
  }
  void Press(std::string_view text, std::string_view inLine = {}) {
    hand.Press(text, inLine);
    RunFrames();
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  LobbyAccount& OwnAccount() { return server.Account(ownAccount); }
  // The hero has killed a monster in a run. reportedGoals: the ids of the goals for which the client has already
  // reported this kill.
  void ReportKill(int monster, const std::vector<int>& reportedGoals = {}) {
    board.CheckReportKillTask(reportedGoals, monster);
    RunFrames();
  }
  void FinishFirstBounty() {
    for (int i = 0; i < 2; ++i) ReportKill(chaser);
  }
  // The player has heard a person's offer to the end, and so accepts the task. lastLine: of the offer; 0: it has none.
  void AcceptTask(int task, int person, int lastLine = 0) {
    NPCTask_Module::SetCurNpcID(person, NPCTask_Module::GetModule().GetTaskByID(task));
    NPCTask_Module::GetModule().FinishTalk(lastLine);
    RunFrames();
  }
  TaskStateType StateOf(int slot) { return board.GetTaskInfoBySlot(slot)->ProgressType; }

  NpcRewardTask_Module& board = NpcRewardTask_Module::GetModule();
  const std::vector<std::string> usualAdResults = HeadlessServices::adShowResults;
};

}  // namespace

TEST_F(BountyTest, ShowsEachOfThreeModelsInItsOwnSize) {
  OpenBoard();
  auto& goals = board.GetModuleData().TaskInfos.at(firstSlot).TaskTargets;
  goals.resize(3, goals.at(0));  // the same monster three times
  for (const float firstSize : {2.f, 3.f}) {
    std::vector<float> sizes{firstSize, firstSize + 1, firstSize + 2}, shownSizes;
    for (std::size_t i = 0; i < sizes.size(); ++i) goals[i].UIScale = {sizes[i], sizes[i], sizes[i]};
    CUIFrame::SendNotification(N::Mode_NpcRewardTask::RefreshTaskPanel);
    RunFrames();
    for (const RoleModelCtrl* const figure : Node::Find("UIRoot")->GetAllBelow<RoleModelCtrl>())
      shownSizes.push_back(figure->roleModel()->local.scale.x);
    EXPECT_EQ(shownSizes, sizes);
  }
}

TEST_F(BountyTest, ShowsTheFirstOneWhenTheSelectedOneIsGone) {
  OpenBoard();
  Press(deliverTimber);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("追击者(0/2)")));
  server.On(E_MSG_ID::E_MSG_ID_GET_DAY_TASK_INFO, [&](LobbyClient& client, const TMsgReqGetDayTaskInfo&) {
    const auto reply = Make<TMsgResGetDayTaskInfo>();
    reply->vecTaskData = {BountiesOf(OwnAccount())[0]};
    client.SendReply(E_MSG_ID::E_MSG_ID_GET_DAY_TASK_INFO, reply);
  });
  board.Refresh();
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), AllOf(Contains("追击者(0/2)"), Not(Contains(deliverTimber))));
}

TEST_F(BountyTest, ShowsNoDetailsWhileThereAreNoBounties) {
  OpenBoard();
  EXPECT_THAT(hand.ReadScreen(), Contains(killChasers));
  server.On(E_MSG_ID::E_MSG_ID_GET_DAY_TASK_INFO, [](LobbyClient& client, const TMsgReqGetDayTaskInfo&) {
    client.SendReply(E_MSG_ID::E_MSG_ID_GET_DAY_TASK_INFO, Make<TMsgResGetDayTaskInfo>());
  });
  board.Refresh();
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), ElementsAre(back));
}

TEST_F(BountyTest, TheBoardIsOpenUnlessItsKeeperIsAway) {
  EXPECT_TRUE(board.CheckOpen());
  const auto& npcs = PeopleOf(OwnAccount()).npcs;
  (*std::ranges::find(npcs, wanderer, &TBaseNpcInfo::iNpcID))->bVanish = true;
  RefreshLikeALogin();
  EXPECT_FALSE(board.CheckOpen());
}

TEST_F(BountyTest, CountsEachChaserOnce) {
  OpenBoard();
  constexpr const char* notFinished = "未完成";
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({killChasers, deliverTimber, winRun, "追击者(0/2)", notFinished}));
  ReportKill(otherMonster);
  OpenBoard();
  EXPECT_THAT(hand.ReadScreen(), Contains("追击者(0/2)"));
  constexpr int goalOfTheBounty = 11;
  ReportKill(chaser, {goalOfTheBounty});  // reported for a task of the town's people, which has the same goal
  OpenBoard();
  EXPECT_THAT(hand.ReadScreen(), Contains("追击者(0/2)"));
  ReportKill(chaser);
  OpenBoard();
  EXPECT_THAT(hand.ReadScreen(), Contains("追击者(1/2)"));
  ReportKill(chaser);
  OpenBoard();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"追击者(2/2)", claimReward}));
}

TEST_F(BountyTest, CountsAChaserThatDiesInARun) {
  CGameBoot::Instance()->EnterToBattle();
  EXPECT_TRUE(RunUntil([] { return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching(); }));
  X2MBridge::Post(LMEvent_ReportKill{.victim = chaser});  // from the logic core, when a monster was killed
  RunFrames();
  OpenBoard();
  EXPECT_THAT(hand.ReadScreen(), Contains("追击者(1/2)"));
}

TEST_F(BountyTest, CountsAChaserThoughTheServerRefusedTheBountiesAtTheLogin) {
  board.GetModuleData().TaskInfos.clear();  // the fixture has got them already
  server.On(E_MSG_ID::E_MSG_ID_GET_DAY_TASK_INFO, [](LobbyClient& client, const TMsgReqGetDayTaskInfo&) {
    client.Refuse(E_MSG_ID::E_MSG_ID_GET_DAY_TASK_INFO, E_SVR_RET_DCACHE_SYS_ERROR);
  });
  RefreshLikeALogin();
  RegisterFeatures(server);  // ends the refusals
  CGameBoot::Instance()->EnterToBattle();
  EXPECT_TRUE(RunUntil([] { return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching(); }));
  RunSeconds(1);  // the start of the run requests the bounties again
  X2MBridge::Post(LMEvent_ReportKill{.victim = chaser});
  RunFrames();
  OpenBoard();
  EXPECT_THAT(hand.ReadScreen(), Contains("追击者(1/2)"));
}

TEST_F(BountyTest, PaysTwiceAsMuchAfterAnAd) {
  FinishFirstBounty();
  OpenBoard();
  Press(claimDoubleReward);
  EXPECT_THAT(hand.ReadScreen(), Contains(adTicketName));
  EXPECT_NO_THROW(hand.Find("4", breadName));  // the number stands beside the bread
  EXPECT_EQ(OwnAccount().OwnedCount(items::bread), 2 * 2);
}

TEST_F(BountyTest, CountsForAchievementsLikeTheAd) {
  FinishFirstBounty();
  OpenBoard();
  const AchievementReports reports(server);
  Press(claimDoubleReward);
  RunFrames();  // the reports wait for the reply about the tickets
  EXPECT_THAT(reports.kinds, UnorderedElementsAre(EN_ACHI_TYPE_FINISH_XS_TASK, EN_ACHI_TYPE_SEE_AD_COUNT));
}

// After an ad, the claim waits until the server has replied to all other requests.
TEST_F(BountyTest, CanNotBeClaimedAgainWhileTheClaimForAnAdWaits) {
  FinishFirstBounty();
  OpenBoard();
  server.quirks.maxReplySeconds = 2;
  for (const char* const button : {claimDoubleReward, claimReward}) Press(button);
  RunSeconds(10);
  EXPECT_EQ(OwnAccount().OwnedCount(items::bread), 2 * 2);
}

TEST_F(BountyTest, CanBeClaimedWithoutAnAdAfterARefusal) {
  FinishFirstBounty();
  OpenBoard();
  server.RefuseNext(E_MSG_ID::E_MSG_ID_DRAW_DAY_TASK_AWARD, E_SVR_RET_FAILED);
  Press(claimDoubleReward);
  EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
  Press(claimReward);
  EXPECT_THAT(hand.ReadScreen(), Contains(breadName));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(adTicketName)));
  EXPECT_EQ(OwnAccount().OwnedCount(items::bread), 2);
}

TEST_F(BountyTest, StaysClaimedThoughTheTimberIsDelivered) {
  server.ChangeItems(OwnAccount(), {{items::timber, 4}});
  OpenBoard();
  Press(deliverTimber);
  EXPECT_THAT(hand.ReadScreen(), Contains("(3/3)"));
  Press(claimReward);
  EXPECT_THAT(hand.ReadScreen(), Contains("南瓜汤"));  // "pumpkin soup"
  Press(back);
  EXPECT_EQ(OwnAccount().OwnedCount(items::timber), 4 - 3);
  RefreshLikeALogin();
  EXPECT_EQ(StateOf(secondSlot), TaskStateType::AlreadyGetReward);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"已领取", "(3/3)"}));  // "claimed"
}

TEST_F(BountyTest, DoublesTheRewardThoughTheConnectionIsLostDuringTheAd) {
  using Ads = HeadlessServices;
  FinishFirstBounty();
  server.ChangeItems(OwnAccount(), {{items::timber, 3}});
  OpenBoard();
  Ads::adShowResults = {Ads::adBegins};  // the ad doesn't end by itself
  Press(claimDoubleReward);
  server.Close();
  RunFrames();
  Ads::SendAdResult(Ads::adRewarded);
  RunFrames();
  board.GetModuleData().CurSelectTaskSlot = secondSlot;  // meanwhile, the player has selected another bounty
  server.Open();
  NetWorkMgr::Instance()->ConnectedToServer();
  EXPECT_TRUE(RunUntil([] { return NetWorkMgr::IsConnected(); }));
  EXPECT_EQ(OwnAccount().OwnedCount(items::bread), 0);  // the server accepts no claim before the login
  RIZeRezeded::TryResend();                             // the login claims the rewards of such ads
  RunFrames();
  EXPECT_EQ(OwnAccount().OwnedCount(items::bread), 2 * 2);
  EXPECT_EQ(StateOf(firstSlot), TaskStateType::AlreadyGetReward);
  EXPECT_EQ(StateOf(secondSlot), TaskStateType::CanGetReward);
}

TEST_F(BountyTest, ClaimsARewardOnceWhenThePlayerPressesSeveralTimes) {
  int claims = 0;
  Weak<LobbyClient> client;
  server.On(E_MSG_ID::E_MSG_ID_DRAW_DAY_TASK_AWARD, [&](LobbyClient& sender, const TMsgReqDrawDayTaskAward&) {
    client = &sender;  // gets no reply yet
    ++claims;
  });
  FinishFirstBounty();
  OpenBoard();
  for (const char* const firstButton : {claimDoubleReward, claimReward}) {
    SCOPED_TRACE(firstButton);
    ServiceLog::Take();  // forgets earlier ads
    for (const char* const button : {firstButton, claimDoubleReward, claimReward}) Press(button);
    EXPECT_EQ(std::exchange(claims, 0), 1);
    const std::string rewardedAd = "ads ShowAd " + std::to_string(HeadlessServices::rewardedAd);
    EXPECT_EQ(std::ranges::count(ServiceLog::Take(), rewardedAd), firstButton == claimDoubleReward ? 1 : 0);
    client->Refuse(E_MSG_ID::E_MSG_ID_DRAW_DAY_TASK_AWARD, E_SVR_RET_ZONE_MATTAIN);
    RunSeconds(2);  // after such an error, the reward may still come for 1 s. The next claim waits so long
  }
}

// --- the favour of the town's people. A new level opens a window: NpcKnowPanel for the first one, when the person gets
// to know the player, and NpcFavorUpPanel for the others

TEST_F(BountyTest, RaisesAPersonsFavourWithGifts) {
  server.ChangeItems(OwnAccount(), {{scarf, 5}});
  RunFrames();
  // A scarf brings 10 favour. The gardener needs 10 for level 1, 30 more for level 2, and 60 more for level 3.
  const auto giveScarf = [&] {
    board.SendReqAddUseItemToNPC(scarf, 1, gardener);
    RunFrames();
  };
  giveScarf();
  EXPECT_TRUE(IsOpen(WindowID_NpcKnowPanel));
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({gardenerName, "1", "0/30"}));
  for (int i = 0; i < 3; ++i) giveScarf();
  EXPECT_FALSE(IsOpen(WindowID_NpcFavorUpPanel));  // it waits until the first window is closed
  Press(back);
  EXPECT_TRUE(IsOpen(WindowID_NpcFavorUpPanel));
  EXPECT_THAT(hand.ReadScreen(), Contains("1"));  // the old level, until the bar has filled
  RunSeconds(3);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({gardenerName, "2", "0/60"}));
  Press(back);
  EXPECT_EQ(OwnAccount().OwnedCount(scarf), 5 - 4);
}

// All windows share the camera that shows their models. A window that closes must not switch it off for the others.
TEST_F(BountyTest, KeepsTheOtherWindowsModelWhenAFavourWindowCloses) {
  server.ChangeItems(OwnAccount(), {{scarf, 4}});
  const struct {
    PanelType window;
    int gifts;  // enough for the next level of favour, which opens a window
  } cases[] = {{WindowID_NpcRewardTaskPanel, 1}, {WindowID_RoleEditing, 3}};
  for (const auto& [window, gifts] : cases) {
    Open(window);
    board.SendReqAddUseItemToNPC(scarf, gifts, gardener);
    RunFrames();
    Press(back);  // closes the window of the favour
    EXPECT_TRUE(Node::Find("UIModelMgr")->Child("camera").Require<Camera>().IsEnabled());
    Press(back);
  }
}

TEST_F(BountyTest, ShowsEachNewAcquaintanceAlsoAfterARun) {
  const auto newLevels = Make<TChangeTypeInfo>();
  newLevels->usType = NotifyTYPE_Npc_Lvl;
  for (const int id : {trader, gardener, gunsmith}) {
    const auto person = Make<TChangeItem>();
    person->iID = id;
    person->iChangeCnt = person->iCurCnt = 1;  // from level 0 to level 1
    newLevels->astChangeItemlist.push_back(person);
  }
  TMsgChangeNotify notification;
  notification.astChangeTypeList = {newLevels};
  server.Push(ownAccount, E_MSG_ID::E_MSG_ID_CHANGE_NOTIFY, notification);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains(traderName));
  Press(back);
  EXPECT_THAT(hand.ReadScreen(), Contains(gardenerName));
  CGameBoot::Instance()->EnterToBattle();
  EXPECT_TRUE(RunUntil([] { return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching(); }));
  GoToTown();
  EXPECT_THAT(hand.ReadScreen(), Contains(gunsmithName));
  Press(back);
  EXPECT_FALSE(IsOpen(WindowID_NpcKnowPanel));
}

TEST_F(BountyTest, ShowsAnAcquaintanceFromARunInTheTown) {
  server.ChangeItems(OwnAccount(), {{scarf, 1}});
  CGameBoot::Instance()->EnterToBattle();
  EXPECT_TRUE(RunUntil([] { return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching(); }));
  board.SendReqAddUseItemToNPC(scarf, 1, gardener);  // enough for the first level of favour
  RunFrames(50);  // the start of a run requests much, and the client handles one reply in each frame
  EXPECT_FALSE(IsOpen(WindowID_NpcKnowPanel));
  GoToTown();
  EXPECT_TRUE(IsOpen(WindowID_NpcKnowPanel));
}

TEST_F(BountyTest, RefusesGiftsAtTheHighestFavour) {
  server.ChangeItems(OwnAccount(), {{scarf, 4}});
  constexpr const char* isHighest = "好感度已满";  // the server's refusal: "the favour is at its highest level"
  const auto giveScarves = [&](int count) {
    board.SendReqAddUseItemToNPC(scarf, count, trader);
    RunFrames();
  };
  giveScarves(3);  // enough for the trader's highest level
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(isHighest)));
  giveScarves(1);
  EXPECT_THAT(hand.ReadScreen(), Contains(isHighest));
  EXPECT_EQ(OwnAccount().OwnedCount(scarf), 4 - 3);
}

TEST_F(BountyTest, GivesAGiftToThePersonAtTheHero) {
  constexpr int bagSlot = 0;  // the first one of the bag, and so of the shortcut bar
  const auto stack = OwnAccount().bag[bagSlot] = Make<TBagSlot>();
  stack->iItemID = scarf;
  stack->iItemCount = 1;
  BackPack_Module::GetModule().SendPropAllDataReq();
  GoToTown();
  const auto gardenersPlace = [] {
    return MarlGameViewMgr::Get().FindViewByConfigID(gardener)->GetNode().WorldTransform().position;
  };
  constexpr float street = -8.5f;  // z, south of the houses
  hand.WalkTo({gardenersPlace().x, 0, street});
  for (int i = 0; i < 5; ++i) hand.WalkTo(gardenersPlace());  // the gardener walks on until they meet
  for (BackPack_Item* const box : Node::Find("UIRoot")->GetAllBelow<BackPack_Item>()) {
    if (box->backboxId != bagSlot || box->IsInBagWindow()) continue;
    hand.Press(box->GetNode());  // selects the scarf
    hand.Press(box->GetNode());  // shows its button
    break;
  }
  Press("赠送");  // give
  EXPECT_TRUE(IsOpen(WindowID_NpcKnowPanel));
  EXPECT_THAT(hand.ReadScreen(), Contains(gardenerName));
  EXPECT_EQ(OwnAccount().OwnedCount(scarf), 0);
}

// --- the tasks of the town's people

TEST_F(BountyTest, ListsATaskInProgressInTheSideBar) {
  constexpr int killForGunsmith = 4, lastLineOfOffer = 12;  // content/config/tasks.txt
  constexpr const char *title = "安静的夜晚", *inProgress = "进行中", *close = "关闭";
  AcceptTask(killForGunsmith, gunsmith, lastLineOfOffer);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({title, "追击者(0/2)"}));
  Press(title);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({inProgress, "2"}));  // the award is 2 breads
  Press(close);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(inProgress)));
}

// This happens when the lobby server is back after some minutes. Many players come back at the same time.
TEST_F(BountyTest, RequestsTheTasksTwiceForManyKillsAtOnce) {
  constexpr int killForGunsmith = 4, lastLineOfOffer = 12;  // content/config/tasks.txt
  AcceptTask(killForGunsmith, gunsmith, lastLineOfOffer);
  const int goal = NPCTask_Module::GetModule().GetTaskByID(killForGunsmith)->vecDesire.at(0)->iDesireId;
  static int listRequests;
  listRequests = 0;
  ProtoController::onSend = [](const TarsStruct& record) {
    if (dynamic_cast<const TMsgReqGetTaskInfo*>(&record)) ++listRequests;
  };
  const auto reportKill = [=](int monster) {  // as a run does for each kill, whatever monster the task wants
    NPCTask_Module::SendReqReportTaskProgress(E_TASK_TARGET_KILL, goal, monster);
  };
  for (int i = 0; i < 28; ++i) reportKill(otherMonster);
  for (int i = 0; i < 2; ++i) reportKill(chaser);
  RunFrames(100);
  ProtoController::onSend = nullptr;
  EXPECT_EQ(listRequests, 2);  // for the first kill, and for the last one
  EXPECT_THAT(hand.ReadScreen(), Contains("追击者(2/2)"));
}

// The trader wants 5 pieces of timber, from the bag or the warehouse.
struct DeliveryTest : BountyTest {
  DeliveryTest() { AcceptTask(deliverToTrader, trader); }
  int StateAfterReply() {
    RunSeconds(0.5);
    return NPCTask_Module::GetModule().GetTaskByID(deliverToTrader)->bTaskState;
  }
  void Give(int count, EN_NotifyType place = NotifyType_Item) {
    server.ChangeItems(OwnAccount(), {{items::timber, count}}, place);
  }
  static constexpr int deliverToTrader = 3, wanted = 5;
};

TEST_F(DeliveryTest, IsFinishedOnlyWhileThePlayerOwnsEnough) {
  Give(wanted - 2);
  EXPECT_EQ(StateAfterReply(), E_TASK_STATE_PROGRESS);
  Give(2, NotifyType_Store);
  EXPECT_EQ(StateAfterReply(), E_TASK_STATE_FINISHED);
  Give(-1);
  EXPECT_EQ(StateAfterReply(), E_TASK_STATE_PROGRESS);
}

TEST_F(DeliveryTest, TheSideBarStillShowsTheCountAfterANewListOfTasks) {
  Give(3);
  NPCTask_Module::SendReqQueryTaskInfo();
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains("木材(3/5)"));  // "timber"
}

TEST_F(DeliveryTest, TheSideBarCountsWhatThePlayerGetsAndUses) {
  const auto shown = [this] {
    RunSeconds(0.5);
    for (const auto& text : hand.ReadScreen())
      if (text.starts_with("木材(")) return text;
    return std::string();
  };
  Give(3);
  EXPECT_EQ(shown(), "木材(3/5)");
  Give(2, NotifyType_Store);
  EXPECT_EQ(shown(), "木材(5/5)");
  Give(-1);
  EXPECT_EQ(shown(), "木材(4/5)");
  Give(1);
  AcceptTask(deliverToTrader, trader);  // the task is finished, so this hands it in
  EXPECT_EQ(shown(), "木材(5/5)");      // the delivered items still count
}

// The player may have got or used items on another device, which this client only learns from the next list.
TEST_F(DeliveryTest, CountsTheItemsOfEachNewList) {
  Give(2);
  OwnAccount().store[items::timber] = wanted - 2;
  WareHouse_Module::GetModule().SendStoreQueryReq();
  EXPECT_EQ(StateAfterReply(), E_TASK_STATE_FINISHED);
  const auto stack = OwnAccount().bag.begin()->second;
  ASSERT_EQ(stack->iItemID, items::timber);
  stack->iItemCount = 1;  // in place of 2
  BackPack_Module::GetModule().SendPropAllDataReq();
  EXPECT_EQ(StateAfterReply(), E_TASK_STATE_PROGRESS);
}

TEST_F(DeliveryTest, CountsWhatThePlayerUses) {
  Give(wanted + 1);
  RunFrames();
  for (const auto stateAfterUse : {E_TASK_STATE_FINISHED, E_TASK_STATE_PROGRESS}) {  // with 5 pieces, and with 4
    const PropData timber = BackPack_Module::GetModule().GetModuleData()._Item.at(0);
    BackPack_Module::GetModule().Consume({.Numebr = 1, .Locaposint = timber.Locaposint, .IiD = timber.IiD});
    EXPECT_EQ(StateAfterReply(), stateAfterUse);
  }
}

TEST_F(BountyTest, PutsThePeopleOfTasksIntoTheRun) {
  constexpr int talkToWanderer = 5, freeTrader = 6;
  for (const int task : {talkToWanderer, freeTrader}) AcceptTask(task, gunsmith);
  CGameBoot::Instance()->EnterToBattle();
  constexpr int tradersCage = 10900;
  ASSERT_TRUE(RunUntil([] { return MarlGameViewMgr::Get().FindViewByConfigID(wanderer) != nullptr; }));
  EXPECT_TRUE(RunUntil([] { return MarlGameViewMgr::Get().FindViewByConfigID(tradersCage) != nullptr; }));
  EXPECT_TRUE(RunUntil([] { return !IsOpen(WindowID_Loading); }));
  RunSeconds(3);  // until the hero appears

  const BaseEntityView& wandererView = *MarlGameViewMgr::Get().FindViewByConfigID(wanderer);
  WorldMgr::Get()->EntHost()->SetPosition(wandererView.BaseEntSelf->Position() - TSVector{1, 0, 0});
  TSVector2 nextStep;  // the pilot moves the hero in place of the joystick
  FrameSyncMgr::pilot = [&](PlayerInput& input) { input.inputDir = std::exchange(nextStep, {}); };
  const auto talk = [&] {
    nextStep = {1, 0};  // after a step of the hero, the person offers to talk
    RunFrames(30);
    hand.PressContextButton();
    RunFrames();
  };
  constexpr const char* goOn = "继续";
  talk();
  EXPECT_THAT(hand.ReadScreen(), Contains("这么快？那我这就往回走。"));  // "So soon? Then I'll go back now."
  server.RefuseNext(E_MSG_ID::E_MSG_ID_REPORT_TASK_PROGRESS, E_SVR_RET_FAILED);
  Press(goOn);
  EXPECT_TRUE(wandererView.GetNode().IsActive());  // he stays, because the server has refused
  talk();
  Press(goOn);
  EXPECT_FALSE(wandererView.GetNode().IsActive());
  // The award is paid in the town.
  EXPECT_EQ(NPCTask_Module::GetModule().GetTaskByID(talkToWanderer)->bTaskState, E_TASK_STATE_FINISHED);
}
