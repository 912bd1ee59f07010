// The daily bounties, the tasks of the town's people, and their favour.
#include <gmock/gmock.h>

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
#include "platform/engine/camera.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"
#include "view/role_model_ctrl.h"

using testing::Contains;
using testing::IsSupersetOf;
using testing::Not;
using enum PanelType;

namespace {

constexpr int64_t ownAccount = 77;
constexpr int timber = 30202, scarf = 30207;                                     // items
constexpr int chaser = 101106;                                                   // a monster
constexpr int trader = 2002, wanderer = 2003, gardener = 2004, gunsmith = 2006;  // people of the town
constexpr const char *traderName = "胖哒", *gardenerName = "慕斯", *gunsmithName = "墨家小飞";

// The bounties of the sample game, with their slots on the board: content/config/tasks.txt.
constexpr const char* killChasers = "追击者出没";    // slot 1: kill 2 chasers. Brings 2 breads and 30 coins
constexpr const char* deliverTimber = "过冬的木材";  // slot 2: deliver 3 pieces of timber. Brings 2 soups and 20 coins
constexpr const char* winRun = "平安归来";           // slot 3

// Texts of several windows.
constexpr const char *claimReward = "领取奖励", *claimRewardTwice = "双倍领取";  // twice: for an ad
constexpr const char *back = "返回", *adTicketName = "礼券";

struct BountyTest : LobbyTest {
  BountyTest() {
    NPCTask_Module::SendReqQueryTaskInfo();
    board.ReqGetDayTaskInfo();
    RunFrames();
  }
  ~BountyTest() override { FrameSyncMgr::pilot = nullptr; }
  void Open(PanelType window) {
    App_Panel::Instance().ShowWindow(window);
    RunFrames();
  }
  void Press(std::string_view text, std::string_view inLine = {}) {
    hand.Press(text, inLine);
    RunFrames();
  }
  void Reopen() {
    App_Panel::Instance().CloseWindow(WindowID_NpcRewardTaskPanel);
    Open(WindowID_NpcRewardTaskPanel);
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  LobbyAccount& OwnAccount() { return server.Account(ownAccount); }
  void KillTwoChasers() {
    for (int i = 0; i < 2; ++i) board.CheckReportKillTask({}, chaser);
  }
  NpcRewardTask_Module& board = NpcRewardTask_Module::GetModule();
};

}  // namespace

TEST_F(BountyTest, ShowsEachOfThreeModelsInItsOwnSize) {
  Open(WindowID_NpcRewardTaskPanel);
  auto& targets = board.GetModuleData().TaskInfos.at(1).TaskTargets;
  targets.resize(3, targets.at(0));  // the same monster three times
  for (const float size : {2.f, 3.f}) {
    for (auto& target : targets) target.UIScale = {size, size, size};
    CUIFrame::SendNotification(N::Mode_NpcRewardTask::RefreshTaskPanel);
    RunFrames();
    const auto figures = Node::Find("UIRoot")->GetAllBelow<RoleModelCtrl>();
    ASSERT_EQ(figures.size(), 3u);
    for (const RoleModelCtrl* const figure : figures) EXPECT_EQ(figure->roleModel()->local.scale.x, size);
  }
}

TEST_F(BountyTest, CountsAndPaysTheDailyBounties) {
  EXPECT_TRUE(board.CheckOpen());
  Open(WindowID_NpcRewardTaskPanel);
  // "no chaser of 2", "not finished"
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({killChasers, deliverTimber, winRun, "追击者(0/2)", "未完成"}));
  server.ChangeItems(OwnAccount(), {{timber, 4}});
  constexpr int otherMonster = 101107, chaserGoal = 11;
  board.CheckReportKillTask({}, otherMonster);
  board.CheckReportKillTask({chaserGoal}, chaser);  // this goal has been reported already
  KillTwoChasers();
  RunFrames();
  Reopen();
  Press(claimRewardTwice);
  EXPECT_THAT(hand.ReadScreen(),
              IsSupersetOf({"面包", "4", adTicketName}));  // 2 * 2 breads. The ad brings tickets, too
  Press(back);

  Press(deliverTimber);
  EXPECT_THAT(hand.ReadScreen(), Contains("(3/3)"));
  server.RefuseNext(E_MSG_ID::E_MSG_ID_DRAW_DAY_TASK_AWARD, E_SVR_RET_FAILED);
  Press(claimRewardTwice);
  EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
  Press(claimReward);
  EXPECT_THAT(hand.ReadScreen(), Contains("南瓜汤"));  // "pumpkin soup"
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(adTicketName)));
  Press(back);
  EXPECT_EQ(OwnAccount().OwnedCount(timber), 4 - 3);
  board.ReqGetDayTaskInfo();  // as after each login
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"已领取", "(3/3)"}));  // "claimed", though the timber is delivered
}

TEST_F(BountyTest, DoublesTheBountyThatTheAdWasWatchedForAfterALostConnection) {
  KillTwoChasers();
  server.ChangeItems(OwnAccount(), {{timber, 3}});
  using Ads = HeadlessServices;
  const auto usualResults = std::exchange(Ads::adShowResults, {Ads::adBegins});  // the test ends the ad
  Open(WindowID_NpcRewardTaskPanel);
  Press(claimRewardTwice);  // for the first bounty
  server.Close();
  RunFrames();
  Ads::SendAdResult(Ads::adRewarded);
  RunFrames();
  board.GetModuleData().CurSelectTaskSlot = 2;  // meanwhile, the player has selected another bounty
  server.Open();
  NetWorkMgr::Instance()->ConnectedToServer();
  while (!NetWorkMgr::IsConnected()) RunFrame();
  EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
  RIZeRezeded::TryResend();  // as after a login
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"面包", "4"}));  // 2 * 2 breads
  EXPECT_EQ(board.GetTaskInfoBySlot(1)->ProgressType, TaskStateType::AlreadyGetReward);
  EXPECT_EQ(board.GetTaskInfoBySlot(2)->ProgressType, TaskStateType::CanGetReward);
  Ads::adShowResults = usualResults;
}

TEST_F(BountyTest, ClaimsARewardOnceWhenThePlayerPressesSeveralTimes) {
  int claims = 0;
  Weak<LobbyClient> client;
  server.On(E_MSG_ID::E_MSG_ID_DRAW_DAY_TASK_AWARD, [&](LobbyClient& sender, const TMsgReqDrawDayTaskAward&) {
    client = &sender;  // gets no reply yet
    ++claims;
  });
  KillTwoChasers();
  Open(WindowID_NpcRewardTaskPanel);
  for (const char* const firstButton : {claimRewardTwice, claimReward}) {
    SCOPED_TRACE(firstButton);
    ServiceLog::Take();
    for (const char* const button : {firstButton, claimRewardTwice, claimReward}) Press(button);
    EXPECT_EQ(std::exchange(claims, 0), 1);
    EXPECT_EQ(std::ranges::count(ServiceLog::Take(), "ads ShowAd 1"), firstButton == claimRewardTwice ? 1 : 0);
    TMsgResDrawDayTaskAward refusal;
    refusal.iRet = E_SVR_RET_FAILED;
    client->SendReply(E_MSG_ID::E_MSG_ID_DRAW_DAY_TASK_AWARD, refusal);
    RunFrames();
  }
}

TEST_F(BountyTest, RaisesAPersonsFavourWithGifts) {
  server.ChangeItems(OwnAccount(), {{scarf, 5}});
  RunFrames();
  const auto giveScarf = [&] {  // 10 favour. The gardener needs 10 for level 1, 30 for level 2, and 60 for level 3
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
  EXPECT_THAT(hand.ReadScreen(), Contains("1"));
  RunSeconds(3);  // until the bar is full
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({gardenerName, "2", "0/60"}));
  Press(back);
  EXPECT_EQ(OwnAccount().OwnedCount(scarf), 5 - 4);
}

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
    EXPECT_TRUE(Node::Find("UIModelMgr")->Child("camera").Require<Camera>().IsEnabled());  // it shows the model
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
  App_Panel::Instance().CloseSceneWindows();  // the run begins
  App_Panel::Instance().ShowTownWindows();    // the player is back
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains(gunsmithName));
  Press(back);
  EXPECT_FALSE(IsOpen(WindowID_NpcKnowPanel));
}

TEST_F(BountyTest, RefusesGiftsAtTheHighestFavour) {
  server.ChangeItems(OwnAccount(), {{scarf, 4}});
  for (int i = 0; i < 4; ++i) {  // three are enough for the trader's highest level
    board.SendReqAddUseItemToNPC(scarf, 1, trader);
    RunFrames();
  }
  EXPECT_EQ(OwnAccount().OwnedCount(scarf), 4 - 3);
  EXPECT_THAT(hand.ReadScreen(), Contains("好感度已满"));  // "the favour is at its highest level"
}

TEST_F(BountyTest, GivesAGiftToThePersonAtTheHero) {
  constexpr int firstSlot = 0;  // of the bag, and so of the shortcut bar
  const auto stack = OwnAccount().bag[firstSlot] = Make<TBagSlot>();
  stack->iItemID = scarf;
  stack->iItemCount = 1;
  stack->shWear = 100;
  BackPack_Module::GetModule().SendPropAllDataReq();
  player.EnterTown();
  App_Panel::Instance().ShowWindow(WindowID_Lobby);
  RunSeconds(6);  // until the loading window has gone
  const auto gardenersPlace = [] {
    return MarlGameViewMgr::Get().FindViewByConfigID(gardener)->GetNode().WorldTransform().position;
  };
  constexpr float street = -8.5f;  // z, south of the houses
  hand.WalkTo({gardenersPlace().x, 0, street});
  for (int i = 0; i < 5; ++i) hand.WalkTo(gardenersPlace());  // the gardener walks on until they meet
  for (BackPack_Item* const box : Node::Find("UIRoot")->GetAllBelow<BackPack_Item>()) {
    if (box->backboxId != firstSlot || box->IsInBagWindow()) continue;
    hand.Press(box->GetNode());  // selects the scarf
    hand.Press(box->GetNode());  // shows its button
    break;
  }
  Press("赠送");  // give
  EXPECT_TRUE(IsOpen(WindowID_NpcKnowPanel));
  EXPECT_EQ(OwnAccount().OwnedCount(scarf), 0);
}

TEST_F(BountyTest, ListsATaskInProgressInTheSideBar) {
  constexpr int killForGunsmith = 4, lastLineOfOffer = 12;  // content/config/tasks.txt
  constexpr const char *title = "安静的夜晚", *inProgress = "进行中", *close = "关闭";
  NPCTask_Module& people = NPCTask_Module::GetModule();
  NPCTask_Module::SetCurNpcID(gunsmith, people.GetTaskByID(killForGunsmith));
  people.FinishTalk(lastLineOfOffer);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({title, "追击者(0/2)"}));  // no chaser of 2
  Press(title);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({inProgress, "2"}));  // the award has 2 items
  Press(close);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(inProgress)));
}

// The task needs 5 pieces of timber, from the bag or the warehouse.
TEST_F(BountyTest, FinishesADeliveryOnlyWhileThePlayerOwnsEnough) {
  constexpr int deliverToTrader = 3, noLines = 0;
  WareHouse_Module::GetModule().SendStoreQueryReq();
  NPCTask_Module& people = NPCTask_Module::GetModule();
  NPCTask_Module::SetCurNpcID(trader, people.GetTaskByID(deliverToTrader));
  people.FinishTalk(noLines);
  RunFrames();
  const auto state = [&] {
    RunFrames();
    return int(people.GetTaskByID(deliverToTrader)->bTaskState);
  };
  server.ChangeItems(OwnAccount(), {{timber, 3}});
  EXPECT_EQ(state(), E_TASK_STATE_PROGRESS);
  NPCTask_Module::SendReqQueryTaskInfo();
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains("木材(3/5)"));  // "timber"
  server.ChangeItems(OwnAccount(), {{timber, 2}}, NotifyType_Store);
  EXPECT_EQ(state(), E_TASK_STATE_FINISHED);
  server.ChangeItems(OwnAccount(), {{timber, -1}});
  EXPECT_EQ(state(), E_TASK_STATE_PROGRESS);

  // Changes during a lost connection count as soon as the next lists come.
  BackPack_Module& bag = BackPack_Module::GetModule();
  OwnAccount().store[timber] = 3;  // and 2 in the bag
  WareHouse_Module::GetModule().SendStoreQueryReq();
  EXPECT_EQ(state(), E_TASK_STATE_FINISHED);
  const int slot = OwnAccount().bag.begin()->first;
  OwnAccount().bag.at(slot)->iItemCount = 1;
  bag.SendPropAllDataReq();
  EXPECT_EQ(state(), E_TASK_STATE_PROGRESS);

  server.ChangeItems(OwnAccount(), {{timber, 2}});  // 3 and 3
  EXPECT_EQ(state(), E_TASK_STATE_FINISHED);
  bag.Consume({.Numebr = 1, .Locaposint = slot, .IiD = timber});
  EXPECT_EQ(state(), E_TASK_STATE_FINISHED);  // 5 are left
}

TEST_F(BountyTest, PutsThePeopleOfTasksIntoTheRun) {
  constexpr int talkToWanderer = 5, freeTrader = 6, noLines = 0;
  NPCTask_Module& people = NPCTask_Module::GetModule();
  for (const int task : {talkToWanderer, freeTrader}) {
    NPCTask_Module::SetCurNpcID(gunsmith, people.GetTaskByID(task));
    people.FinishTalk(noLines);
    RunFrames();
  }
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching() || IsOpen(WindowID_Loading)) RunFrame();
  RunFrames(200);  // 3.2 s, until the hero appears
  constexpr int cage = 10900;
  EXPECT_TRUE(MarlGameViewMgr::Get().FindViewByConfigID(cage));  // with the trader

  const BaseEntityView& wandererView = *MarlGameViewMgr::Get().FindViewByConfigID(wanderer);
  WorldMgr::Get()->EntHost()->SetPosition(wandererView.BaseEntSelf->Position() - TSVector{1, 0, 0});
  TSVector2 nextStep;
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
  EXPECT_EQ(people.GetTaskByID(talkToWanderer)->bTaskState, E_TASK_STATE_FINISHED);  // the award is paid in the town
}
