// The town with a lobby server: people and their tasks, the traveller, the merchant, and the daily award.
#include <gmock/gmock.h>

#include "app/lobby/bounty.h"
#include "app/lobby/friend.h"
#include "app/lobby/npc_task.h"
#include "app/lobby/tasks.h"
#include "battle/entity/hero_walk.h"
#include "battle/entity/player.h"
#include "battle/objects/pickups.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/town/award_box.h"
#include "battle/town/houses.h"
#include "battle/town/merchant.h"
#include "battle/town/people.h"
#include "battle/town/town_context.h"
#include "battle/world/battle_context.h"
#include "battle/world/world_mgr.h"
#include "config/content_writer.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "core/config/frame_application.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bounty/npc_reward_task_module.h"
#include "lobby/friend/friend_module.h"
#include "lobby/global_timer.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/npc_task/people_arrows.h"
#include "lobby/shop/shop_module.h"
#include "lobby/town/people_labels.h"
#include "platform/engine/assets.h"
#include "platform/failure.h"
#include "shell/events/battle.h"
#include "shell/events/reports.h"
#include "shell/post.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "view/base_entity_view.h"
#include "view/controls/skill_btns.h"
#include "view/marl_game_view_mgr.h"
#include "view/to_scene.h"

namespace {

// The hero walks along the street south of the houses until he is below the thing.
const Node& WalkUpTo(Hand& hand, int id) {
  const Node& thing = MarlGameViewMgr::Get().FindViewByConfigID(id)->GetNode();
  const Vector3 hero = MarlGameViewMgr::Get().OwnHeroView()->GetNode().WorldTransform().position;
  constexpr float street = -8.5f;
  hand.WalkTo({hero.x, 0, street});
  hand.WalkTo({thing.WorldTransform().position.x, 0, street});
  return thing;
}
void UseInTown(Hand& hand, int id) { hand.Use(WalkUpTo(hand, id)); }

struct LivingTown : LobbyTest {
  LivingTown() { GoToTown(); }
  void GoToTown() {
    player.EnterTown();
    RunSeconds(4);
  }
  void OpenWindow() {
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
    RunSeconds(2);  // the loading window covers all until then
  }
  void VisitBattle() {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    RunSeconds(1);
    GoToTown();
  }
  static bool IsInTown(int npc) { return GetNpc(npc) && GetNpc(npc)->IsActive; }
  void Use(int id) {
    UseInTown(hand, id);
    RunSeconds(0.5);
  }
  static int GetHintState(int npc) {  // the NPCHintState that the mark over this person shows; 0: no mark
    const Vector3 place = MarlGameViewMgr::Get().FindViewByConfigID(npc)->GetNode().WorldTransform().position;
    for (const NpcHintView* const mark : MarlGameViewMgr::Get().EffectPoolRoot()->GetAllBelow<NpcHintView>()) {
      const Vector3 way = mark->GetNode().WorldTransform().position - place;
      if (Vector3{way.x, 0, way.z}.Length() > 0.5f) continue;
      const auto& pictures = mark->GetNode().Children();
      return 1 + int(std::ranges::find_if(pictures, &Node::IsActive) - pictures.begin());
    }
    return 0;
  }
  void UseUpAdsForGoods() {  // from now on, no ad pays for the merchant's new goods
    while (TownContext::Get().CanPlayAd(ShowTypeEnum::DIQIFreeRefresh)) {
      AdPopMoudle::GetModule().SendReqCostCnt(ShowTypeEnum::DIQIFreeRefresh);
      RunSeconds(0.2);
    }
  }
  int OwnedCount(int item) { return server.Account(77).OwnedCount(item); }
  int StoredCount(int item) { return server.Account(77).OwnedCount(item, NotifyType_Store); }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  static constexpr int bread = 30101, gunsmith = 2006;
};

}  // namespace

TEST_F(LivingTown, HasItsPeopleAwardBoxAndStoreAfterEachRun) {
  for (int run = 0; run < 2; ++run) {
    for (const int npc : {2001, 2002, 2003, 2004, 2005, 2006}) EXPECT_TRUE(IsInTown(npc)) << npc;
    EXPECT_EQ(WorldMgr::Get()->GetEntities<CLobbyObjEntity50250>().size(), 1u);  // the award box
    EXPECT_TRUE(TownContext::Get().store);
    VisitBattle();
  }
}

// With the nodes below these ones.
static std::size_t CountNodes(const std::vector<Ref<Node>>& nodes) {
  std::size_t count = nodes.size();
  for (const auto& node : nodes) count += CountNodes(node->Children());
  return count;
}

TEST_F(LivingTown, HasNoMoreNodesAfterManyRuns) {
  FrameSyncMgr::battleSeed = 17;  // the same monsters in each run: pools keep the nodes that a monster needs
  VisitBattle();
  VisitBattle();
  const std::size_t before = CountNodes(Node::Roots());
  for (int i = 0; i < 18; ++i) VisitBattle();
  EXPECT_EQ(CountNodes(Node::Roots()), before);
  FrameSyncMgr::battleSeed = {};
}

TEST_F(LivingTown, SendsTheTravellerAwayForAGiftUntilTheServersTime) {
  constexpr int traveller = 2001;
  NPCTask_Module::SendDispatchTour(bread, 1);  // the player has no bread: the server refuses
  RunSeconds(1);
  EXPECT_FALSE(*TownContext::Get().isTravellerOnTour);
  server.ChangeItems(server.Account(77), {{bread, 1}});
  NPCTask_Module::SendDispatchTour(bread, 1);
  RunSeconds(40);
  EXPECT_FALSE(IsInTown(traveller));
  GoToTown();
  EXPECT_FALSE(IsInTown(traveller));
  RunSeconds(60);
  EXPECT_TRUE(IsInTown(traveller));
}

TEST_F(LivingTown, SendsTheTravellerAwayAfterAQueryAndIgnoresHerTimerAfterALogOut) {
  constexpr int traveller = 2001;
  const auto tour = Make<TMsgResGetTumeimeiNpcInfo>();  // Tumeimei: the traveller
  tour->stTumeimeiInfo = Make<TTumeimeiInfo>();
  tour->stTumeimeiInfo->Status = 1;
  tour->stTumeimeiInfo->uComeBackTM = GlobalTimer::GetGlobalTimeStamp() + 60;
  int asked = 0;
  server.On(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, [&](LobbyClient& client, const TMsgReqGetTumeimeiNpcInfo&) {
    ++asked;
    client.SendReply(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, tour);
  });
  NPCTask_Module::GetModule().SendGetTumeimeiNpcInfo();
  RunSeconds(0.5);
  EXPECT_TRUE(IsInTown(traveller));  // on her way
  RunSeconds(30);
  EXPECT_FALSE(IsInTown(traveller));
  ModuleBase::ClearPlayerData();
  Login_Module::Uin = 77;
  tour->stTumeimeiInfo->Status = 0;
  NPCTask_Module::GetModule().SendGetTumeimeiNpcInfo();
  asked = 0;
  RunSeconds(60);
  EXPECT_EQ(asked, 1);
}

// The timer's own clock is a minute ahead of the server's here.
TEST_F(LivingTown, CountsTheTimeUntilTheTravellersReturnByTheServersClock) {
  const auto tour = Make<TMsgResGetTumeimeiNpcInfo>();
  tour->stTumeimeiInfo = Make<TTumeimeiInfo>();
  tour->stTumeimeiInfo->Status = 1;
  server.On(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, [&](LobbyClient& client, const TMsgReqGetTumeimeiNpcInfo&) {
    client.SendReply(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, tour);
  });
  player.clock.SetWallClock(DateTime::UtcNow().ticks - 60 * DateTime::ticksPerSecond);
  tour->stTumeimeiInfo->uComeBackTM = GlobalTimer::GetGlobalTimeStamp() + 5;
  NPCTask_Module::GetModule().SendGetTumeimeiNpcInfo();
  RunSeconds(1);
  tour->stTumeimeiInfo->Status = 0;
  server.RefuseNext(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, E_SVR_RET_FAILED);  // once
  RunSeconds(10);
  EXPECT_TRUE(*TownContext::Get().isTravellerOnTour);
  RunSeconds(10);
  EXPECT_FALSE(*TownContext::Get().isTravellerOnTour);
}

TEST_F(LivingTown, ShowsOneTipWhileTheServerKeepsRefusingToTellOfTheTraveller) {
  const auto tour = Make<TMsgResGetTumeimeiNpcInfo>();
  tour->stTumeimeiInfo = Make<TTumeimeiInfo>();
  tour->stTumeimeiInfo->Status = 1;
  int tips = 0;
  server.On(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, [&](LobbyClient& client, const TMsgReqGetTumeimeiNpcInfo&) {
    if (TownContext::Get().isTravellerOnTour == true)
      return client.Refuse(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, E_SVR_RET_FAILED);
    client.SendReply(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, tour);
  });
  NPCTask_Module::GetModule().SendGetTumeimeiNpcInfo();
  bool wasShown = false;
  for (int i = 0; i < 200; ++i) {
    RunSeconds(0.2);
    const bool isShown = testing::Matches(testing::Contains("操作失败,请重试"))(hand.ReadScreen());
    tips += !std::exchange(wasShown, isShown) && isShown;
  }
  EXPECT_EQ(tips, 1);
  EXPECT_GT(std::exchange(server.clientErrors, {}).size(), 2u);
}

TEST_F(LivingTown, LetsANewHeroWalkInThroughTheGate) {
  Player& hero = *WorldMgr::Get()->EntHost();
  const TSVector gate = ToBattle(Node::Find("LobbyObj/BirthStartPos")->WorldTransform().position);
  OpenWindow();
  CUIFrame::SendNotification(N::Mode_Role::ShowBirth, MLEvent_EntityBirth{.isHost = true, .isShow = true});
  RunSeconds(0.3);
  EXPECT_LT(hero.Position().DistanceTo(gate), 2);
  RunSeconds(4);
  EXPECT_GT(hero.Position().DistanceTo(gate), 2);
}

TEST_F(LivingTown, ShowsTheTalkButtonAgainWhenTheWindowReopens) {
  OpenWindow();
  const auto shown = [] { return (*MarlGameViewMgr::Get().SkillButtons)[SkillBtns::Interaction].State; };
  const NPCEntity& trader = *GetNpc(2002);
  WorldMgr::Get()->EntHost()->SetPosition(trader.Position() + TSVector{1, 0, 0});
  WorldMgr::Get()->EntHost()->MoveComp->InvokePlayerMove();
  RunSeconds(0.3);
  EXPECT_EQ(shown(), SkillBtnState::eTalk);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Lobby);
  RunSeconds(0.3);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
  RunSeconds(0.3);
  EXPECT_EQ(shown(), SkillBtnState::eTalk);
}

TEST_F(LivingTown, OpensTheMailsOnceAfterTwoPresses) {
  OpenWindow();
  hand.Press("邮件");
  hand.Press("邮件");
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Mail));
  RunSeconds(0.5);
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Mail));
}

TEST_F(LivingTown, PaysARefusedAwardAtTheNextTalk) {
  constexpr int task = 3, trader = 2002, timber = 30202;
  const auto state = [] { return NPCTask_Module::GetModule().GetTaskByID(task)->bTaskState; };
  const auto talk = [&](const char* line) {
    NPCTask_Module::SetCurNpcID(trader, NPCTask_Module::GetModule().GetTaskByID(task));
    App_Panel::Instance().ShowWindow(PanelType::WindowID_NpcTaskPanel);
    RunSeconds(0.3);
    EXPECT_THAT(hand.ReadScreen(), testing::Contains(line));
    hand.Press("继续");
    RunSeconds(1);
  };
  constexpr const char *wish = "我的货架要修，能带五份木材来吗？", *thanks = "正好够用！这些面包你拿着。";
  OpenWindow();
  EXPECT_EQ(GetHintState(trader), 1);
  talk(wish);
  EXPECT_EQ(state(), 1);
  EXPECT_EQ(GetHintState(trader), 0);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains("五份木材"));  // in the task list at the side
  server.ChangeItems(server.Account(77), {{timber, 5}});
  RunSeconds(0.5);
  EXPECT_EQ(state(), 2);
  EXPECT_EQ(GetHintState(trader), 3);
  server.RefuseNext(E_MSG_ID::E_MSG_ID_DRAW_TASK_AWARD, E_SVR_RET_BAG_ITEM_FULL);
  talk(thanks);
  EXPECT_EQ(state(), 2);
  EXPECT_TRUE(IsInTown(trader));
  talk(thanks);
  EXPECT_EQ(state(), 3);
  EXPECT_EQ(server.Account(77).OwnedCount(bread), 3);
  EXPECT_EQ(server.Account(77).OwnedCount(timber), 0);
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_NpcAwardPanel));
}

// The replies take 3 s, and the player talks again meanwhile. The last talk ends after the reply to the first one.
TEST_F(LivingTown, AcceptsAndPaysATaskOnceWhenThePlayerTalksSeveralTimes) {
  constexpr int task = 3, trader = 2002, timber = 30202;
  NPCTask_Module& people = NPCTask_Module::GetModule();
  OpenWindow();
  server.ChangeItems(server.Account(77), {{timber, 10}});
  server.quirks.maxReplySeconds = 3;
  for (const int state : {E_TASK_STATE_FINISHED, E_TASK_STATE_ALREADY}) {
    for (const double lasts : {0, 1, 4}) {
      NPCTask_Module::SetCurNpcID(trader, people.GetTaskByID(task));
      RunSeconds(lasts);
      people.FinishTalk(0);
    }
    RunSeconds(10);
    EXPECT_EQ(people.GetTaskByID(task)->bTaskState, state);
  }
  EXPECT_EQ(server.Account(77).OwnedCount(bread), 3);
  EXPECT_EQ(server.Account(77).OwnedCount(timber), 5);
}

// In a run, the award of a task lies before the hero, who picks it up.
TEST_F(LivingTown, DropsTheAwardOfATaskOnceInARun) {
  constexpr int task = 5;
  const char* const data = FrameApplication::DATATABLE_FILE_PATH_LOCAL;
  // A new row for the task: without iNpcSubmitID, it is handed in where the player is.
  const std::string rows = "[TaskInfo]\niID iTaskId iNpcID\n5 5 2006\n";
  Assets::AddFile(data, WriteConfigBlob(rows) + *Assets::ReadBytes(data));
  DataTableMgr::Instance().Init(false);
  CDTMgr::Instance().Reset();
  NPCTask_Module& people = NPCTask_Module::GetModule();
  BackPack_Module::GetModule().SendPropAllDataReq();
  const auto talk = [&] {
    NPCTask_Module::SetCurNpcID(gunsmith, people.GetTaskByID(task));
    people.FinishTalk(0);
    RunSeconds(1);
  };
  talk();
  NPCTask_Module::SendReqReportTaskProgress(E_TASK_TARGET_DIALOG, 0, 0);
  RunSeconds(0.5);
  ASSERT_EQ(people.GetTaskByID(task)->bTaskState, E_TASK_STATE_FINISHED);
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  RunSeconds(1);
  server.DisconnectAll();
  RunSeconds(3);
  ErrorLog errors;
  talk();
  EXPECT_THAT(errors.Take(), testing::IsEmpty());
  EXPECT_EQ(people.GetTaskByID(task)->bTaskState, E_TASK_STATE_ALREADY);
  EXPECT_EQ(OwnedCount(bread), 0);
  Player& hero = *WorldMgr::Get()->EntHost();
  hero.MoveComp->InvokePlayerMove();
  hero.contextButton.Press();
  RunSeconds(1);
  EXPECT_EQ(OwnedCount(bread), 1);
}

// In a team's battle, the person would stop on this device only, and the battles would differ.
TEST_F(LivingTown, StopsAPersonDuringATalkExceptInATeamsBattle) {
  constexpr int trader = 2002;
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  RunSeconds(1);
  WorldMgr& world = *WorldMgr::Get();
  world.CreateEntityByTypeID(trader, ETypeEntity::NPC, world.EntHost()->Position(), Rotation::identity);
  for (const bool team : {false, true}) {
    BattleContext::Publish([team](BattleContext& run) { run.isTeamBattle = team; });
    BattleContext::Begin();
    NPCTask_Module::SetCurNpcID(trader, nullptr);
    App_Panel::Instance().ShowWindow(PanelType::WindowID_NpcTaskPanel);
    RunSeconds(0.3);
    EXPECT_EQ(GetNpc(trader)->IsEnableMove, team);
    App_Panel::Instance().CloseWindow(PanelType::WindowID_NpcTaskPanel);
    RunSeconds(0.3);
    EXPECT_TRUE(GetNpc(trader)->IsEnableMove);
  }
}

// The window opens with the first award. Those that come while it is open are shown together in the next one.
TEST_F(LivingTown, ShowsEachOfSeveralAwards) {
  constexpr int apple = 30102, stew = 30103;
  server.On(E_MSG_ID::E_MSG_ID_DRAW_TASK_AWARD, [](LobbyClient& client, const TMsgReqGetTaskInfo& request) {
    const auto reply = Make<TMsgResDrawTaskAward>();
    reply->vecRewards = {Make<TItemInfo>()};
    reply->vecRewards[0]->iItemId = std::array{bread, apple, stew}[std::size_t(request.iTaskId - 4)];
    client.SendReply(E_MSG_ID::E_MSG_ID_DRAW_TASK_AWARD, reply);
  });
  OpenWindow();
  for (const int id : {4, 5, 6}) {
    const auto task = Make<TUserTaskInfo>();
    task->iTaskId = id;
    task->bTaskState = E_TASK_STATE_FINISHED;
    NPCTask_Module::SetCurNpcID(gunsmith, task);
    NPCTask_Module::GetModule().FinishTalk(0);
  }
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains("面包"));
  hand.Press("返回");
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), testing::IsSupersetOf({"苹果", "南瓜汤"}));
  hand.Press("返回");
  RunSeconds(0.5);
  EXPECT_FALSE(IsOpen(PanelType::WindowID_NpcAwardPanel));
}

// The server has put the award into the bag already, so it must not lie in the run, too.
TEST_F(LivingTown, ShowsAnAwardAfterTheRunIfItCameDuringTheRun) {
  Weak<LobbyClient> asked;
  server.On(E_MSG_ID::E_MSG_ID_DRAW_TASK_AWARD,
            [&](LobbyClient& client, const TMsgReqGetTaskInfo&) { asked = &client; });
  const auto task = CreateTask(4);
  task->bTaskState = E_TASK_STATE_FINISHED;
  NPCTask_Module::SetCurNpcID(gunsmith, task);
  NPCTask_Module::GetModule().FinishTalk(0);
  RunSeconds(0.5);
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  const auto reply = Make<TMsgResDrawTaskAward>();
  reply->vecRewards = {Make<TItemInfo>()};
  reply->vecRewards[0]->iItemId = bread;
  asked->SendReply(E_MSG_ID::E_MSG_ID_DRAW_TASK_AWARD, reply);
  RunSeconds(1);
  EXPECT_FALSE(IsOpen(PanelType::WindowID_NpcAwardPanel));
  GoToTown();
  EXPECT_THAT(hand.ReadScreen(), testing::Contains("面包"));
}

// One of them is unknown to the tables, as if the server were newer.
TEST_F(LivingTown, ListsTasksInTheServersOrderWithAllGoals) {
  const auto tasks = Make<TMsgResGetTaskInfo>();
  for (const auto& [id, name] : {std::pair(4, "First"), {9999, "Second"}, {3, "Third"}}) {
    tasks->vecTaskData.push_back(Make<TUserTaskInfo>());
    tasks->vecTaskData.back()->iTaskId = id;
    tasks->vecTaskData.back()->sTaskName = name;
    tasks->vecTaskData.back()->bTaskState = E_TASK_STATE_PROGRESS;
  }
  for (const char* const goal : {"One", "Two", "Three", "Four", "Five"}) {
    tasks->vecTaskData[0]->vecDesire.push_back(Make<TSimpleDesire>());
    tasks->vecTaskData[0]->vecDesire.back()->sDesireName = goal;
  }
  server.On(E_MSG_ID::E_MSG_ID_GET_TASK_INFO, [=](LobbyClient& client, const TMsgReqGetTaskInfo&) {
    client.SendReply(E_MSG_ID::E_MSG_ID_GET_TASK_INFO, tasks);
  });
  OpenWindow();
  NPCTask_Module::GetModule().SendReqGetTaskInfo();
  RunSeconds(0.5);
  std::string all;
  for (const std::string& text : hand.ReadScreen()) all = text + all;  // ReadScreen() begins with the last text
  for (const char* const goal : {"One", "Five"}) EXPECT_THAT(all, testing::HasSubstr(goal));
  EXPECT_LT(all.find("First"), all.find("Second"));
  EXPECT_LT(all.find("Second"), all.find("Third"));
}

TEST_F(LivingTown, PaysTheDailyAwardOnceAndDoublesItForAnAd) {
  constexpr int box = CLobbyObjEntity50250::Type;
  const auto boxes = [] { return WorldMgr::Get()->GetEntities<CLobbyObjEntity50250>().size(); };
  OpenWindow();
  Use(box);
  hand.Press("返回");  // the player takes nothing yet
  RunSeconds(1);
  ASSERT_EQ(boxes(), 1u);
  Use(box);
  hand.Press("领取");
  RunSeconds(0.5);
  EXPECT_EQ(OwnedCount(bread), 2);
  hand.Press("返回");
  RunSeconds(3);
  EXPECT_EQ(boxes(), 0u);
  GoToTown();
  EXPECT_EQ(boxes(), 0u);

  player.clock.AdvanceNs(86400LL * 1'000'000'000);
  ClaimTodaysSignIn(server.Account(77));
  GoToTown();
  OpenWindow();
  Use(box);
  hand.Press("观看广告");
  RunSeconds(0.5);
  EXPECT_EQ(OwnedCount(bread), 2 + 4);
}

TEST_F(LivingTown, BringsNewBountiesAndAnotherAwardBoxAtMidnight) {
  const auto boxes = [] { return WorldMgr::Get()->GetEntities<CLobbyObjEntity50250>().size(); };
  NpcRewardTask_Module& board = NpcRewardTask_Module::GetModule();
  BountiesOf(server.Account(77))[0]->bTaskState = E_TASK_STATE_ALREADY;
  board.Refresh();
  NPCTask_Module::SendNpcDaliyAward(false);
  RunSeconds(4);
  EXPECT_EQ(board.GetTaskInfoBySlot(1)->ProgressType, TaskStateType::AlreadyGetReward);
  EXPECT_EQ(boxes(), 0u);
  player.clock.AdvanceNs(86400LL * 1'000'000'000);
  RunSeconds(4);
  EXPECT_EQ(board.GetTaskInfoBySlot(1)->ProgressType, TaskStateType::IsDoingTask);
  EXPECT_EQ(boxes(), 1u);
}

TEST_F(LivingTown, SellsTheMerchantsGoodsAndRefreshesThem) {
  constexpr int first = CLobbyObjEntity50015::FirstID, merchant = 2005, beans = 10, coins = 2;
  const auto sales = [] { return TownContext::Get().store->saleIDs; };
  server.ChangeItems(server.Account(77), {{beans, 1000}, {coins, 1000}});
  OpenWindow();
  const auto offers = sales();
  const int items[] = {CDTMgr::Instance().DT_SaleItem.GetDataById(offers[0])->iItemId,
                       CDTMgr::Instance().DT_SaleItem.GetDataById(offers[1])->iItemId};
  const int owned[] = {StoredCount(items[0]), StoredCount(items[1])};
  const std::string description(CDTMgr::Instance().DT_Item.GetItemByID(items[1])->sDec);
  hand.WalkTo(WalkUpTo(hand, first + 1).WorldTransform().position);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains(description));
  hand.PressContextButton();
  RunSeconds(0.5);
  EXPECT_EQ(sales(), offers);  // the first press only asks
  hand.PressContextButton();
  RunSeconds(0.5);
  EXPECT_GT(StoredCount(items[1]) + OwnedCount(items[1]), owned[1]);
  EXPECT_EQ(sales()[1], 0);
  hand.Press("返回");
  const int64_t money = OwnedCount(coins);
  Use(first);
  hand.Press("观看广告");
  RunSeconds(1.5);
  EXPECT_GT(StoredCount(items[0]), owned[0]);
  EXPECT_EQ(OwnedCount(coins), money);
  EXPECT_EQ(sales()[0], 0);
  hand.Press("返回");

  Use(merchant);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains("免费1"));  // no ad is offered while a refresh is free
  hand.PressContextButton();
  RunSeconds(0.5);
  EXPECT_NE(sales()[0], 0);
  const auto second = sales();
  Use(merchant);
  hand.Press("观看广告");
  RunSeconds(1.5);
  EXPECT_NE(sales(), second);
  hand.Press("返回");

  UseUpAdsForGoods();
  const auto before = sales();
  Use(merchant);
  EXPECT_EQ(sales(), before);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains("确定刷新？"));
  hand.PressContextButton();
  RunSeconds(0.5);
  EXPECT_NE(sales(), before);
}

TEST_F(LivingTown, ShowsNoPriceForNewGoodsUntilALostRefreshIsKnown) {
  constexpr int merchant = 2005, coins = 2;
  server.ChangeItems(server.Account(77), {{coins, 1000}});
  OpenWindow();
  UseUpAdsForGoods();
  Use(merchant);
  const auto goods = [] { return WorldMgr::Get()->GetEntities<CGameObjFoodEntity4001>().size(); };
  EXPECT_EQ(goods(), 3u);
  LoseReplyTo([&] { hand.PressContextButton(); });
  EXPECT_EQ(goods(), 0u);
  Use(merchant);
  EXPECT_THAT(hand.ReadScreen(), testing::Not(testing::Contains("确定刷新？")));
  NPCTask_Module::SendReqQueryTaskInfo();  // as after each login
  RunSeconds(1);
  Use(merchant);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains("确定刷新？"));
}

TEST_F(LivingTown, AsksAgainWhenThePriceOfNewGoodsHasChanged) {
  constexpr int merchant = 2005, coins = 2;
  server.ChangeItems(server.Account(77), {{coins, 1000}});
  OpenWindow();
  UseUpAdsForGoods();
  Use(merchant);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains("免费1"));
  NPCTask_Module::SendReqHHZStoreRefresh(false);  // the free one
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), testing::Not(testing::Contains("免费1")));
  hand.PressContextButton();
  RunSeconds(0.5);
  EXPECT_EQ(OwnedCount(coins), 1000);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains("20"));
  hand.PressContextButton();
  RunSeconds(0.5);
  EXPECT_EQ(OwnedCount(coins), 980);
}

// The replies take 6 s. A player who sees no effect walks up to the thing and presses again.
TEST_F(LivingTown, OffersNothingAgainWhileItsRequestIsPending) {
  constexpr int shelf = CLobbyObjEntity50015::FirstID, box = CLobbyObjEntity50250::Type, coins = 2;
  server.ChangeItems(server.Account(77), {{coins, 1000}});
  OpenWindow();
  const int price = CDTMgr::Instance().DT_SaleItem.GetDataById(TownContext::Get().store->saleIDs[0])->iSaleMoney;
  server.quirks = {.notifiesAfterReply = true, .sendsEmptyLists = false, .maxReplySeconds = 6};
  Use(shelf);
  hand.Press(std::to_string(price));
  RunSeconds(0.5);
  Use(shelf);
  EXPECT_THAT(hand.ReadScreen(), testing::Not(testing::Contains("观看广告")));
  RunSeconds(10);
  EXPECT_EQ(OwnedCount(coins), 1000 - price);
  hand.Press("返回");
  for (const char* const way : {"领取", "观看广告"}) {
    Use(box);
    hand.Press(way);
  }
  RunSeconds(10);
  EXPECT_EQ(OwnedCount(bread), 2);
}

TEST_F(LivingTown, UsesNobodyAndNothingDuringAVisitToAFriend) {
  constexpr int friends = 50004, merchant = 2005, ming = 88;
  const int all[] = {friends, merchant, CLobbyObjEntity50015::FirstID, CLobbyObjEntity50250::Type};
  server.Account(ming).nick = "小明";
  MakeFriends(server, 77, ming);
  Friend_Module::GetModule().SendGetFriendListReq();
  OpenWindow();
  for (int visit = 0; visit < 2; ++visit) {
    Use(friends);
    hand.Press("拜访", "小明");
    hand.Press("确定");
    RunSeconds(1);
    for (const int id : all) EXPECT_THROW(Use(id), Failure) << id;
    hand.Press("返回");
    RunSeconds(1);
  }
  for (const int id : all) {
    Use(id);
    App_Panel::Instance().CloseWindow(id == friends ? PanelType::WindowID_Friend : PanelType::WindowID_AdPop);
    RunSeconds(0.5);
  }
}

// The player buys the offer that he was asked about, or nothing.
TEST_F(LivingTown, SellsNothingIfTheOfferHasChangedMeanwhile) {
  constexpr int first = CLobbyObjEntity50015::FirstID, beans = 10, coins = 2, tickets = 12;
  server.ChangeItems(server.Account(77), {{beans, 1000}, {coins, 1000}});
  OpenWindow();
  const auto offers = [] { return TownContext::Get().store->saleIDs; };
  const int money = OwnedCount(coins), owned = OwnedCount(tickets);
  Use(first);
  const int offered = offers()[0];
  const int price = CDTMgr::Instance().DT_SaleItem.GetDataById(offered)->iSaleMoney;
  EXPECT_THAT(hand.ReadScreen(), testing::Contains(std::to_string(price)));
  while (std::ranges::count(offers(), offered) > 0) NPCTask_Module::SendReqHHZStoreRefresh(true), RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains(std::to_string(price)));
  hand.Press(std::to_string(price));
  RunSeconds(0.5);
  EXPECT_EQ(OwnedCount(coins), money);

  Use(first);
  HeadlessServices::adShowResults = {"1"};  // the ad runs until SendAdResult("4")
  hand.Press("观看广告");
  CommonShop_Module::GetModule().SendReqBuySaleItem(offers()[0], false);
  RunSeconds(0.5);
  HeadlessServices::adShowResults = {"1", "4", "3"};
  HeadlessServices::SendAdResult("4");
  RunSeconds(0.5);
  EXPECT_GT(OwnedCount(tickets), owned);
}

TEST_F(LivingTown, BringsAnAnimalWithTheTravellerUntilItsEventIsDone) {
  constexpr int hen = 3001, fox = 3005;
  const auto tour = [&] {
    server.ChangeItems(server.Account(77), {{bread, 1}});
    NPCTask_Module::SendDispatchTour(bread, 1);
    RunSeconds(90);
  };
  OpenWindow();
  tour();
  ASSERT_TRUE(IsInTown(hen));
  Use(hen);
  hand.Press("它盯着你的背包。");
  hand.Press("它啄完麦粒，留下了一点东西。");
  RunSeconds(0.5);
  EXPECT_EQ(OwnedCount(bread), 1);
  hand.Press("返回");
  RunSeconds(60);
  EXPECT_FALSE(GetNpc(hen));
  tour();
  EXPECT_TRUE(IsInTown(fox));
  tour();
  EXPECT_TRUE(IsInTown(hen));  // the same animal can come again
}

TEST_F(LivingTown, PointsAnArrowToAPersonWithATaskOffTheScreen) {
  OpenWindow();
  EXPECT_THAT(hand.ReadScreen(), testing::Not(testing::Contains("胖哒")));
  hand.WalkTo({30, 0, -8.5f});
  EXPECT_THAT(hand.ReadScreen(), testing::Contains("胖哒"));
  Use(2002);
  hand.Press("离开");
  EXPECT_THAT(hand.ReadScreen(), testing::Not(testing::Contains("胖哒")));
  const auto points = [](float x, float z) { return NPCTips::GetArrowState({x, 0, z}); };
  EXPECT_EQ(points(-10, -3), NPCTips::Right);
  EXPECT_EQ(points(-2, -8), NPCTips::Up);
  EXPECT_EQ(points(3, 3), NPCTips::Left);
  EXPECT_EQ(points(0, 1), NPCTips::Down);
  EXPECT_EQ(points(0, 0), NPCTips::None);
}

TEST_F(LivingTown, HidesTheArrowWhenTheTaskIsNoLongerFinished) {
  constexpr int delivery = 3, timber = 30202, needed = 5;
  OpenWindow();
  for (const bool isAnotherOneThere : {false, true}) {  // another task, of another person
    auto& tasks = PeopleOf(server.Account(77)).tasks = {CreateTask(delivery)};
    tasks[0]->bTaskState = E_TASK_STATE_PROGRESS;
    if (isAnotherOneThere) tasks.push_back(CreateTask(4));
    server.ChangeItems(server.Account(77), {{timber, needed}});
    NPCTask_Module::SendReqQueryTaskInfo();
    RunSeconds(0.5);
    hand.WalkTo({30, 0, -8.5f});
    EXPECT_THAT(hand.ReadScreen(), testing::Contains("胖哒"));
    server.ChangeItems(server.Account(77), {{timber, -needed}});  // the player has used the timber for something else
    RunSeconds(0.5);
    hand.WalkTo({28, 0, -8.5f});
    EXPECT_THAT(hand.ReadScreen(), testing::Not(testing::Contains("胖哒")));
  }
}

// With the logic core and the network on the main thread, or on threads of their own.
TEST(TownThreads, MakeNoDifferenceToWhatAPlayerSees) {
  std::set<std::string> ends;
  for (const auto threads : {eDemoThreadMode::LMN, eDemoThreadMode::LM_N, eDemoThreadMode::L_M_N}) {
    LobbyServer server;
    RegisterFeatures(server);
    LobbyPlayer player(
        server.port, 77, [&] { server.PollUntilIdle(); }, threads);
    ClaimTodaysSignIn(server.Account(77));
    Hand hand([&] { player.RunFrame(); });
    player.EnterTown();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
    player.RunSeconds(6);
    UseInTown(hand, CLobbyObjEntity50250::Type);
    player.RunSeconds(0.5);
    hand.Press("领取");
    player.RunSeconds(0.5);
    hand.Press("返回");
    UseInTown(hand, 50004);
    player.RunSeconds(0.5);
    std::string end;
    for (const std::string& text : hand.ReadScreen()) end += text + '\n';
    const Vector3 place = MarlGameViewMgr::Get().OwnHeroView()->GetNode().WorldTransform().position;
    ends.insert(end + Format("{0} {1}", place.x, place.z));
  }
  EXPECT_EQ(ends.size(), 1u) << *ends.begin() << "\n---\n" << *ends.rbegin();
}
