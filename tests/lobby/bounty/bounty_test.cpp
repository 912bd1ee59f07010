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

constexpr int chaser = 101106, timber = 30202, scarf = 30207;
constexpr int trader = 2002, gardener = 2004, gunsmith = 2006;  // people of the town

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
  LobbyAccount& OwnAccount() { return server.Account(77); }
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
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"追击者出没", "过冬的木材", "平安归来", "追击者(0/2)", "未完成"}));
  server.ChangeItems(OwnAccount(), {{timber, 4}});
  board.CheckReportKillTask({}, 101107);    // no bounty wants this monster
  board.CheckReportKillTask({11}, chaser);  // the goal 11 has been reported already
  for (int i = 0; i < 2; ++i) board.CheckReportKillTask({}, chaser);
  RunFrames();
  Reopen();
  Press("双倍领取");  // the ad also gives tickets
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"面包", "4", "礼券"}));
  Press("返回");
  Press("过冬的木材");
  EXPECT_THAT(hand.ReadScreen(), Contains("(3/3)"));
  server.RefuseNext(E_MSG_ID::E_MSG_ID_DRAW_DAY_TASK_AWARD, E_SVR_RET_FAILED);
  Press("双倍领取");
  EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
  Press("领取奖励");
  EXPECT_THAT(hand.ReadScreen(), Contains("南瓜汤"));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("礼券")));
  Press("返回");
  EXPECT_EQ(OwnAccount().OwnedCount(timber), 1);
  board.ReqGetDayTaskInfo();  // as after each login
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"已领取", "(3/3)"}));  // though the timber has been handed in
}

TEST_F(BountyTest, DoublesTheBountyThatTheAdWasWatchedForAfterALostConnection) {
  for (int i = 0; i < 2; ++i) board.CheckReportKillTask({}, chaser);
  server.ChangeItems(OwnAccount(), {{timber, 3}});
  HeadlessServices::adShowResults = {"1"};  // the ad only begins, and the test ends it
  Open(WindowID_NpcRewardTaskPanel);
  Press("双倍领取");  // for the first bounty
  server.Close();
  RunFrames();
  Node::Find("ObjRoot/QVSDKCallback")->SendMessage("OnAdResult", R"({"ResultType":"4"})");  // 4: the ad was watched
  board.GetModuleData().CurSelectTaskSlot = 2;  // meanwhile, the player has selected another bounty
  server.Open();
  NetWorkMgr::Instance()->ConnectedToServer();
  while (!NetWorkMgr::IsConnected()) RunFrame();
  EXPECT_FALSE(IsOpen(WindowID_CommonReward_Panel));
  RIZeRezeded::TryResend();  // as after a login
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"面包", "4"}));
  EXPECT_EQ(board.GetTaskInfoBySlot(1)->ProgressType, TaskStateType::AlreadyGetReward);
  EXPECT_EQ(board.GetTaskInfoBySlot(2)->ProgressType, TaskStateType::CanGetReward);
  HeadlessServices::adShowResults = {"1", "4", "3"};
}

TEST_F(BountyTest, ClaimsARewardOnceWhenThePlayerPressesSeveralTimes) {
  int asked = 0;
  Weak<LobbyClient> client;
  server.On(E_MSG_ID::E_MSG_ID_DRAW_DAY_TASK_AWARD, [&](LobbyClient& from, const TMsgReqDrawDayTaskAward&) {
    client = &from;
    ++asked;
  });
  for (int i = 0; i < 2; ++i) board.CheckReportKillTask({}, chaser);
  Open(WindowID_NpcRewardTaskPanel);
  for (const char* const first : {"双倍领取", "领取奖励"}) {
    SCOPED_TRACE(first);
    ServiceLog::Take();
    for (const char* const button : {first, "双倍领取", "领取奖励"}) Press(button);
    EXPECT_EQ(std::exchange(asked, 0), 1);
    EXPECT_EQ(std::ranges::count(ServiceLog::Take(), "ads ShowAd 1"), first == std::string_view("双倍领取"));
    TMsgResDrawDayTaskAward refusal;
    refusal.iRet = E_SVR_RET_FAILED;
    client->SendReply(E_MSG_ID::E_MSG_ID_DRAW_DAY_TASK_AWARD, refusal);
    RunFrames();
  }
}

TEST_F(BountyTest, RaisesAPersonsFavourWithGifts) {
  server.ChangeItems(OwnAccount(), {{scarf, 5}});
  RunFrames();
  const auto give = [&] {
    board.SendReqAddUseItemToNPC(scarf, 1, gardener, -1);
    RunFrames();
  };
  give();
  EXPECT_TRUE(IsOpen(WindowID_NpcKnowPanel));
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"慕斯", "1", "0/30"}));
  for (int i = 0; i < 3; ++i) give();
  EXPECT_FALSE(IsOpen(WindowID_NpcFavorUpPanel));  // it waits until the first window is closed
  Press("返回");
  EXPECT_TRUE(IsOpen(WindowID_NpcFavorUpPanel));
  EXPECT_THAT(hand.ReadScreen(), Contains("1"));
  RunSeconds(3);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"慕斯", "2", "0/60"}));
  Press("返回");
  EXPECT_EQ(OwnAccount().OwnedCount(scarf), 1);
}

TEST_F(BountyTest, KeepsTheOtherWindowsModelWhenAFavourWindowCloses) {
  server.ChangeItems(OwnAccount(), {{scarf, 4}});
  for (const auto& [window, gifts] : {std::pair(WindowID_NpcRewardTaskPanel, 1), {WindowID_RoleEditing, 3}}) {
    Open(window);
    board.SendReqAddUseItemToNPC(scarf, gifts, gardener, -1);
    RunFrames();
    Press("返回");
    EXPECT_TRUE(Node::Find("UIModelMgr")->Child("camera").Require<Camera>().IsEnabled());
    Press("返回");
  }
}

TEST_F(BountyTest, ShowsEachNewAcquaintanceAlsoAfterARun) {
  const auto change = Make<TChangeTypeInfo>();
  change->usType = NotifyTYPE_Npc_Lvl;
  for (const int id : {trader, gardener, gunsmith}) {
    const auto person = Make<TChangeItem>();
    person->iID = id;
    person->iChangeCnt = person->iCurCnt = 1;
    change->astChangeItemlist.push_back(person);
  }
  TMsgChangeNotify news;
  news.astChangeTypeList = {change};
  server.Push(77, E_MSG_ID::E_MSG_ID_CHANGE_NOTIFY, news);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains("胖哒"));
  Press("返回");
  EXPECT_THAT(hand.ReadScreen(), Contains("慕斯"));
  App_Panel::Instance().CloseSceneWindows();
  App_Panel::Instance().ShowTownWindows();
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains("墨家小飞"));
  Press("返回");
  EXPECT_FALSE(IsOpen(WindowID_NpcKnowPanel));
}

TEST_F(BountyTest, RefusesGiftsAtTheHighestFavour) {
  server.ChangeItems(OwnAccount(), {{scarf, 4}});
  for (int i = 0; i < 4; ++i) {
    board.SendReqAddUseItemToNPC(scarf, 1, trader, -1);
    RunFrames();
  }
  EXPECT_EQ(OwnAccount().OwnedCount(scarf), 1);
  EXPECT_THAT(hand.ReadScreen(), Contains("好感度已满"));
}

TEST_F(BountyTest, GivesAGiftToThePersonAtTheHero) {
  const auto slot = OwnAccount().bag[0] = Make<TBagSlot>();
  slot->iItemID = scarf;
  slot->iItemCount = 1;
  slot->shWear = 100;
  BackPack_Module::GetModule().SendPropAllDataReq();
  player.EnterTown();
  App_Panel::Instance().ShowWindow(WindowID_Lobby);
  RunSeconds(6);  // until the loading window has gone
  const auto place = [] {
    return MarlGameViewMgr::Get().FindViewByConfigID(gardener)->GetNode().WorldTransform().position;
  };
  hand.WalkTo({place().x, 0, -8.5f});                // along the street south of the houses
  for (int i = 0; i < 5; ++i) hand.WalkTo(place());  // the person walks on until they meet
  for (BackPack_Item* const box : Node::Find("UIRoot")->GetAllBelow<BackPack_Item>()) {
    if (box->backboxId != 0 || box->isShortcutOrBox) continue;
    for (int tap = 0; tap < 2; ++tap) hand.Press(box->GetNode());
    break;
  }
  Press("赠送");
  EXPECT_TRUE(IsOpen(WindowID_NpcKnowPanel));
  EXPECT_EQ(OwnAccount().OwnedCount(scarf), 0);
}

TEST_F(BountyTest, ListsATaskInProgressInTheSideBar) {
  NPCTask_Module& people = NPCTask_Module::GetModule();
  NPCTask_Module::SetCurNpcID(gunsmith, people.GetTaskByID(4));
  people.FinishTalk(11);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"安静的夜晚", "追击者(0/2)"}));
  Press("安静的夜晚");
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"进行中", "2"}));  // the state, and the number of the award's items
  Press("关闭");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("进行中")));
}

// The task wants 5 pieces of timber, from the bag or the warehouse.
TEST_F(BountyTest, FinishesADeliveryOnlyWhileThePlayerOwnsEnough) {
  WareHouse_Module::GetModule().SendStoreQueryReq();
  NPCTask_Module& people = NPCTask_Module::GetModule();
  NPCTask_Module::SetCurNpcID(trader, people.GetTaskByID(3));
  people.FinishTalk(0);
  RunFrames();
  const auto state = [&] {
    RunFrames();
    return int(people.GetTaskByID(3)->bTaskState);
  };
  server.ChangeItems(OwnAccount(), {{timber, 3}});
  EXPECT_EQ(state(), E_TASK_STATE_PROGRESS);
  NPCTask_Module::SendReqQueryTaskInfo();
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains("木材(3/5)"));
  server.ChangeItems(OwnAccount(), {{timber, 2}}, NotifyType_Store);
  EXPECT_EQ(state(), E_TASK_STATE_FINISHED);
  server.ChangeItems(OwnAccount(), {{timber, -1}});
  EXPECT_EQ(state(), E_TASK_STATE_PROGRESS);

  // Changes during a lost connection count as soon as the next lists come.
  BackPack_Module& bag = BackPack_Module::GetModule();
  OwnAccount().store[timber] = 3;
  WareHouse_Module::GetModule().SendStoreQueryReq();
  EXPECT_EQ(state(), E_TASK_STATE_FINISHED);
  const int slot = OwnAccount().bag.begin()->first;
  OwnAccount().bag.at(slot)->iItemCount = 1;
  bag.SendPropAllDataReq();
  EXPECT_EQ(state(), E_TASK_STATE_PROGRESS);

  server.ChangeItems(OwnAccount(), {{timber, 2}});
  EXPECT_EQ(state(), E_TASK_STATE_FINISHED);
  bag.Consume({.Numebr = 1, .Locaposint = slot, .IiD = timber});  // one more than needed
  EXPECT_EQ(state(), E_TASK_STATE_FINISHED);
}

TEST_F(BountyTest, PutsThePeopleOfTasksIntoTheRun) {
  NPCTask_Module& people = NPCTask_Module::GetModule();
  for (const int task : {5, 6}) {
    NPCTask_Module::SetCurNpcID(gunsmith, people.GetTaskByID(task));
    people.FinishTalk(0);
    RunFrames();
  }
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching() || IsOpen(WindowID_Loading)) RunFrame();
  RunFrames(200);
  EXPECT_TRUE(MarlGameViewMgr::Get().FindViewByConfigID(10900));  // the cage with the trader
  const BaseEntityView& wanderer = *MarlGameViewMgr::Get().FindViewByConfigID(2003);
  WorldMgr::Get()->EntHost()->SetPosition(wanderer.BaseEntSelf->Position() - TSVector{1, 0, 0});
  TSVector2 step;
  FrameSyncMgr::pilot = [&](PlayerInput& input) { input.inputDir = std::exchange(step, {}); };
  const auto talk = [&] {
    step = {1, 0};  // after a step of the hero, the person offers to talk
    RunFrames(30);
    hand.PressContextButton();
    RunFrames();
  };
  talk();
  EXPECT_THAT(hand.ReadScreen(), Contains("这么快？那我这就往回走。"));
  server.RefuseNext(E_MSG_ID::E_MSG_ID_REPORT_TASK_PROGRESS, E_SVR_RET_FAILED);
  Press("继续");
  EXPECT_TRUE(wanderer.GetNode().IsActive());  // he stays, because the server has refused
  talk();
  Press("继续");
  EXPECT_FALSE(wanderer.GetNode().IsActive());
  EXPECT_EQ(people.GetTaskByID(5)->bTaskState, E_TASK_STATE_FINISHED);  // the award is paid in the town
}
