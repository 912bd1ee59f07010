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
#include "lobby/bag/coins_module.h"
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
#include "support/achievement_reports.h"
#include "support/lobby_test.h"
#include "support/recorder.h"
#include "support/sample_game.h"
#include "support/table_rows.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "view/base_entity_view.h"
#include "view/controls/skill_btns.h"
#include "view/marl_game_view_mgr.h"
#include "view/to_scene.h"

namespace {

constexpr int ownAccount = 77;  // as in LobbyTest
// --- what the player owns
constexpr int coins = int(CoinType::LumoCoin), tickets = int(CoinType::AdTicket);
using items::bread, items::timber;

// --- people
constexpr int traveller = people::tumeimei;  // goes on tours, and gives the player an award each day
constexpr int trader = people::pangda;       // has a task: he needs timber
constexpr int merchant = people::diqi;       // sells what is on his shelves. Some messages call him HHZ
constexpr int gunsmith = people::xiaofei;    // has three tasks
constexpr int timberTask = 3, sleepTask = 4, messageTask = 5, cageTask = 6;  // the first one is the trader's
constexpr int neededTimber = 5;                                              // for the trader's task
enum TravellerStatus : uint8_t { inTown, onTour };                           // in TTumeimeiInfo
constexpr int noLine = 0;  // for FinishTalk(): the last line of the talk, which doesn't matter here

// --- things and places
constexpr int friendsBoard = 50004, awardBox = DailyAwardChest::Type;  // the box has the traveller's daily award
constexpr int firstShelf = MerchantShelf::FirstID;                     // of the merchant
const Vector3 farFromTrader{30, 0, -8.5f};                             // there, the trader isn't on the screen

constexpr bool afterAd = true;  // the player has watched an ad in place of paying

// --- texts on the screen
constexpr const char *backButton = "返回", *claimButton = "领取", *watchAdButton = "观看广告";
constexpr const char *traderName = "胖哒", *gunsmithName = "墨家小飞";            // "Pangda", "Xiaofei"
constexpr const char *refreshQuestion = "确定刷新？", *oneFreeRefresh = "免费1";  // of the merchant

// The hero walks along the street south of the houses until he is below the thing or person with this id. From there,
// no house stands in his way.
const Node& WalkUpTo(Hand& hand, int id) {
  const Node& target = MarlGameViewMgr::Get().FindViewByConfigID(id)->GetNode();
  const Vector3 hero = MarlGameViewMgr::Get().OwnHeroView()->GetNode().WorldTransform().position;
  constexpr float streetZ = -8.5f;
  hand.WalkTo({hero.x, 0, streetZ});
  hand.WalkTo({target.WorldTransform().position.x, 0, streetZ});
  return target;
}
void UseInTown(Hand& hand, int id) { hand.Use(WalkUpTo(hand, id)); }

struct LivingTown : LobbyTest {
  LivingTown() {
    // The sample game may have more tasks than those that the tests know.
    std::erase_if(PeopleOf(account).tasks, [](const auto& task) { return task->iTaskId > cageTask; });
    GoToTown();
  }
  void GoToTown() {
    player.EnterTown();
    RunSeconds(4);  // until the people have come
  }
  void OpenTownWindow() {  // with the hero's button, and the buttons of the town's features
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
    RunSeconds(2);  // the loading window covers all until then
  }
  void GoToBattle() {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    RunSeconds(1);
  }
  void VisitBattle() {
    GoToBattle();
    GoToTown();
  }
  static bool IsInTown(int npc) { return GetNpc(npc) && GetNpc(npc)->IsActive; }
  void Use(int id) {  // walks there, and presses the hero's button once
    UseInTown(hand, id);
    RunSeconds(0.5);
  }
  static void ShowNewHero() {  // as when the player has chosen another hero
    CUIFrame::SendNotification(N::Mode_Role::ShowBirth, MLEvent_EntityBirth{.isHost = true, .isShow = true});
  }
  static SkillBtnState ContextButton() {  // what the hero can do where he stands
    return (*MarlGameViewMgr::Get().SkillButtons)[SkillBtns::Interaction].State;
  }
  static NPCHintState GetHintState(int npc) {  // what the mark over this person shows
    const Vector3 person = MarlGameViewMgr::Get().FindViewByConfigID(npc)->GetNode().WorldTransform().position;
    for (const NpcHintView* const mark : MarlGameViewMgr::Get().EffectPoolRoot()->GetAllBelow<NpcHintView>()) {
      const Vector3 toMark = mark->GetNode().WorldTransform().position - person;
      const bool isOverPerson = Vector3{toMark.x, 0, toMark.z}.Length() <= 0.5f;
      if (!isOverPerson) continue;
      const auto& pictures = mark->GetNode().Children();  // one for each state but None
      return NPCHintState(1 + std::ranges::find_if(pictures, &Node::IsActive) - pictures.begin());
    }
    return NPCHintState::None;
  }
  void UseUpAdsForGoods() {  // reports ads until the day's limit. Then no ad pays for the merchant's new goods
    while (TownContext::Get().CanPlayAd(ShowTypeEnum::DIQIFreeRefresh)) {
      AdPopMoudle::GetModule().SendReqCostCnt(ShowTypeEnum::DIQIFreeRefresh);
      RunSeconds(0.2);
    }
  }
  void BeginNextDay() { player.clock.AdvanceNs(24 * 3600 * 1'000'000'000LL); }
  int OwnedCount(int item) { return account.OwnedCount(item); }
  int StoredCount(int item) { return account.OwnedCount(item, NotifyType_Store); }  // in the warehouse
  static std::size_t CountAwardBoxes() { return WorldMgr::Get()->GetEntities<DailyAwardChest>().size(); }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  LobbyAccount& account = server.Account(ownAccount);
};

}  // namespace

TEST_F(LivingTown, HasItsPeopleAwardBoxAndStoreAfterEachRun) {
  for (int run = 0; run < 2; ++run) {
    VisitBattle();
    // The ids of all people follow one another.
    for (int person = people::tumeimei; person <= people::xiaofei; ++person) EXPECT_TRUE(IsInTown(person)) << person;
    EXPECT_EQ(CountAwardBoxes(), 1u);
    EXPECT_TRUE(TownContext::Get().store);
  }
}

static std::size_t CountNodes(const std::vector<Ref<Node>>& nodes) {
  std::size_t count = nodes.size();
  for (const auto& node : nodes) count += CountNodes(node->Children());  // also those below
  return count;
}

TEST_F(LivingTown, HasNoMoreNodesAfterManyRuns) {
  FrameSyncMgr::battleSeed = 17;  // the same monsters in each run: pools keep the nodes that a monster needs
  for (int run = 0; run < 2; ++run) VisitBattle();  // fills the pools
  const std::size_t countBefore = CountNodes(Node::Roots());
  for (int run = 0; run < 18; ++run) VisitBattle();
  EXPECT_EQ(CountNodes(Node::Roots()), countBefore);
  FrameSyncMgr::battleSeed = {};
}

TEST_F(LivingTown, SendsTheTravellerAwayForAGift) {
  const auto giveBread = [] { NPCTask_Module::SendDispatchTour(bread, 1); };
  giveBread();  // the player has none: the server refuses
  RunSeconds(1);
  EXPECT_FALSE(*TownContext::Get().isTravellerOnTour);
  server.ChangeItems(account, {{bread, 1}});
  giveBread();
  RunSeconds(40);  // she needs some time to walk to the gate
  EXPECT_EQ(OwnedCount(bread), 0);
  EXPECT_FALSE(IsInTown(traveller));
  GoToTown();  // in a newly built town, she is still away
  EXPECT_FALSE(IsInTown(traveller));
  RunSeconds(60);  // the server lets her come back a minute after her departure
  EXPECT_TRUE(IsInTown(traveller));
}

TEST_F(LivingTown, ShowsTheTravellersTaskAgainAfterHerTour) {
  constexpr int travellersTask = 2;
  PeopleOf(account).tasks.push_back(CreateTask(travellersTask));
  NPCTask_Module::GetModule().SendReqGetTaskInfo();
  RunSeconds(1);
  EXPECT_EQ(GetHintState(traveller), NPCHintState::NotReceive);
  server.ChangeItems(account, {{bread, 1}});
  NPCTask_Module::SendDispatchTour(bread, 1);
  RunSeconds(1);
  EXPECT_EQ(GetHintState(traveller), NPCHintState::None);  // on her way out, she can't talk
  RunSeconds(100);                                         // until she is back
  ASSERT_TRUE(IsInTown(traveller));
  EXPECT_EQ(GetHintState(traveller), NPCHintState::NotReceive);
}

// The server tells when the traveller will be back from her tour. At that time, the client asks whether she is there.
// If the server refuses to tell, the client asks again after 10 s.
struct TravellersTour : LivingTown {
  TravellersTour() {
    tour->stTumeimeiInfo = Make<TTumeimeiInfo>();
    tour->stTumeimeiInfo->Status = onTour;
    server.On(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, [&](LobbyClient& client, const TMsgReqGetTumeimeiNpcInfo&) {
      ++queries;
      client.SendReply(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, tour);
    });
  }
  void BeginTour(int seconds) {
    tour->stTumeimeiInfo->uComeBackTM = GlobalTimer::GetGlobalTimeStamp() + seconds;
    NPCTask_Module::GetModule().SendGetTumeimeiNpcInfo();
  }
  const Ref<TMsgResGetTumeimeiNpcInfo> tour = Make<TMsgResGetTumeimeiNpcInfo>();  // the server's reply
  int queries = 0;                                                                // of the client
};

TEST_F(TravellersTour, LetsHerWalkToTheGate) {
  BeginTour(60);
  RunSeconds(0.5);
  EXPECT_TRUE(IsInTown(traveller));
  RunSeconds(30);  // until she has left
  EXPECT_FALSE(IsInTown(traveller));
}

TEST_F(TravellersTour, EndsWithALogOut) {
  BeginTour(60);
  RunSeconds(30);                 // half of the tour
  ModuleBase::ClearPlayerData();  // as a log-out does
  Login_Module::Uin = ownAccount;
  tour->stTumeimeiInfo->Status = inTown;
  queries = 0;
  NPCTask_Module::GetModule().SendGetTumeimeiNpcInfo();  // as after the next login
  RunSeconds(60);
  EXPECT_EQ(queries, 1);  // the client doesn't ask again when the tour before the log-out would end
}

TEST_F(TravellersTour, EndsByTheServersClock) {
  // The server's clock is set back by a minute. The client's timers go on.
  player.clock.SetWallClock(DateTime::UtcNow().ticks - 60 * DateTime::ticksPerSecond);
  BeginTour(5);
  RunSeconds(1);
  EXPECT_TRUE(*TownContext::Get().isTravellerOnTour);
  tour->stTumeimeiInfo->Status = inTown;
  RunSeconds(10);  // the tour ends after 5 s
  EXPECT_FALSE(*TownContext::Get().isTravellerOnTour);
}

TEST_F(TravellersTour, EndsLaterIfTheServerRefusesToTell) {
  BeginTour(5);
  RunSeconds(1);
  tour->stTumeimeiInfo->Status = inTown;
  server.RefuseNext(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, E_SVR_RET_FAILED);
  RunSeconds(10);  // the client has asked after 5 s
  EXPECT_TRUE(*TownContext::Get().isTravellerOnTour);
  RunSeconds(10);  // and again after 15 s
  EXPECT_FALSE(*TownContext::Get().isTravellerOnTour);
}

TEST_F(TravellersTour, IsKnownSoonIfTheServerRefusesTheFirstQuery) {
  ModuleBase::ClearPlayerData();  // as a log-out does
  Login_Module::Uin = ownAccount;
  server.RefuseNext(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, E_SVR_RET_LOGIN_OVERLOAD);
  NPCTask_Module::GetModule().SendGetTumeimeiNpcInfo();  // as after the next login
  RunSeconds(1);
  EXPECT_FALSE(NPCTask_Module::GetModule().GetModuleData().TumeimeiInfo);
  RunSeconds(12);
  EXPECT_TRUE(NPCTask_Module::GetModule().GetModuleData().TumeimeiInfo);
}

TEST_F(TravellersTour, IsNoErrorForAPlayerWhoHasNotMetHer) {
  server.RefuseNext(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, E_SVR_RET_UNKNOW_NPC);
  NPCTask_Module::GetModule().SendGetTumeimeiNpcInfo();
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), testing::Not(testing::Contains(ProtoErrorTip::GetErrorText(E_SVR_RET_UNKNOW_NPC))));
}

TEST_F(TravellersTour, ShowsOneTipWhileTheServerKeepsRefusing) {
  BeginTour(0);  // she should be back, but isn't: the client asks every 10 s
  RunSeconds(0.1);
  server.On(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, [&](LobbyClient& client, const TMsgReqGetTumeimeiNpcInfo&) {
    client.Refuse(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, E_SVR_RET_FAILED);
  });
  int tips = 0;
  bool wasShown = false;
  for (int look = 0; look < 200; ++look) {  // 40 s
    RunSeconds(0.2);
    const bool isShown = std::ranges::count(hand.ReadScreen(), "操作失败,请重试") > 0;  // "Failed, try again"
    const bool isNewTip = !std::exchange(wasShown, isShown) && isShown;
    tips += isNewTip;
  }
  EXPECT_EQ(tips, 1);
  EXPECT_GT(std::exchange(server.clientErrors, {}).size(), 2u);  // each refusal counts as an error of the client
}

TEST_F(LivingTown, LetsANewHeroWalkInThroughTheGate) {
  Player& hero = *WorldMgr::Get()->EntHost();
  const TSVector gate = ToBattle(Node::Find("LobbyObj/BirthStartPos")->WorldTransform().position);
  OpenTownWindow();
  ShowNewHero();
  RunSeconds(0.3);
  EXPECT_LT(hero.Position().DistanceTo(gate), 2);
  RunSeconds(4);  // until he has walked in
  EXPECT_GT(hero.Position().DistanceTo(gate), 2);
}

TEST_F(LivingTown, ANewHeroDoesNotHaveTheButtonOfTheHouseWhereHeWasChosen) {
  constexpr int houseOfHeroes = 50005;
  OpenTownWindow();
  const SkillBtnState noButton = ContextButton();
  Player& hero = *WorldMgr::Get()->EntHost();
  hero.SetPosition(GetLobbyEntity(houseOfHeroes)->Position() + TSVector{0, 0, -3});  // before its door
  hero.MoveComp->InvokePlayerMove();  // houses only react to a hero who moves
  RunSeconds(0.3);
  EXPECT_NE(ContextButton(), noButton);
  ShowNewHero();
  RunSeconds(0.3);
  EXPECT_EQ(ContextButton(), noButton);
}

TEST_F(LivingTown, ShowsTheTalkButtonAgainWhenTheWindowReopens) {
  OpenTownWindow();
  WorldMgr::Get()->EntHost()->SetPosition(GetNpc(trader)->Position() + TSVector{1, 0, 0});
  WorldMgr::Get()->EntHost()->MoveComp->InvokePlayerMove();  // people only react to a hero who moves
  RunSeconds(0.3);
  EXPECT_EQ(ContextButton(), SkillBtnState::eTalk);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Lobby);
  RunSeconds(0.3);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
  RunSeconds(0.3);
  EXPECT_EQ(ContextButton(), SkillBtnState::eTalk);
}

// A press on the button requests the newest mails, and the window opens a moment later. The player may press again
// until then.
TEST_F(LivingTown, OpensTheMailsOnceAfterTwoPresses) {
  OpenTownWindow();
  const auto recorder = Make<Recorder>();
  for (int press = 0; press < 2; ++press) hand.Press("邮件");  // "mails"
  EXPECT_FALSE(IsOpen(PanelType::WindowID_Mail));
  RunSeconds(0.5);
  EXPECT_TRUE(IsOpen(PanelType::WindowID_Mail));
  EXPECT_EQ(std::ranges::count(Recorder::Take(), "opens Mail"), 1);
}

// The trader needs five pieces of timber.
struct TimberTask : LivingTown {
  TimberTask() { OpenTownWindow(); }
  static int State() { return NPCTask_Module::GetModule().GetTaskByID(timberTask)->bTaskState; }
  void Talk(const char* line) {
    NPCTask_Module::SetCurNpcID(trader, NPCTask_Module::GetModule().GetTaskByID(timberTask));
    App_Panel::Instance().ShowWindow(PanelType::WindowID_NpcTaskPanel);
    RunSeconds(0.3);
    EXPECT_THAT(hand.ReadScreen(), testing::Contains(line));
    hand.Press("继续");  // "continue"
    RunSeconds(1);
  }
  // "My shelves need repair, can you bring me five pieces of timber?", "Just enough! Take this bread."
  static constexpr const char *wish = "我的货架要修，能带五份木材来吗？", *thanks = "正好够用！这些面包你拿着。";
};

TEST_F(TimberTask, BringsBreadForTimber) {
  EXPECT_EQ(GetHintState(trader), NPCHintState::NotReceive);
  Talk(wish);
  EXPECT_EQ(State(), E_TASK_STATE_PROGRESS);
  EXPECT_EQ(GetHintState(trader), NPCHintState::None);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains("五份木材"));  // "Five pieces of timber", in the list at the side
  server.ChangeItems(account, {{timber, neededTimber}});
  RunSeconds(0.5);
  EXPECT_EQ(State(), E_TASK_STATE_FINISHED);
  EXPECT_EQ(GetHintState(trader), NPCHintState::FinishNotCommit);
  Talk(thanks);
  EXPECT_EQ(State(), E_TASK_STATE_ALREADY);
  EXPECT_EQ(OwnedCount(bread), 3);
  EXPECT_EQ(OwnedCount(timber), 0);
  EXPECT_TRUE(IsOpen(PanelType::WindowID_NpcAwardPanel));
}

TEST_F(TimberTask, IsFinishedWhenAllItsGoalsAreReached) {
  const auto makeGoal = [](E_TASK_TARGET_TYPE kind, int item, int count) {
    const auto goal = Make<TSimpleDesire>();
    goal->iCommonId = kind;
    goal->iItemId = item;
    goal->iDesireNum = count;
    return goal;
  };
  constexpr int neededBread = 2, noItem = 0;
  const auto task = CreateTask(timberTask);
  task->bTaskState = E_TASK_STATE_PROGRESS;
  const auto kill = makeGoal(E_TASK_TARGET_KILL, noItem, 1);
  task->vecDesire.insert(task->vecDesire.begin(), {kill, makeGoal(E_TASK_TARGET_COST, bread, neededBread)});
  PeopleOf(account).tasks = {task};
  const auto stateAfter = [&](const std::function<void()>& change) {
    change();
    NPCTask_Module::GetModule().SendReqGetTaskInfo();
    RunSeconds(0.5);
    return State();
  };
  EXPECT_EQ(stateAfter([&] { server.ChangeItems(account, {{timber, neededTimber}}); }), E_TASK_STATE_PROGRESS);
  EXPECT_EQ(stateAfter([&] { server.ChangeItems(account, {{bread, neededBread}}); }), E_TASK_STATE_PROGRESS);
  EXPECT_EQ(stateAfter([&] { kill->iCurrentNum = 1; }), E_TASK_STATE_FINISHED);
  EXPECT_EQ(stateAfter([&] { server.ChangeItems(account, {{bread, -1}}); }), E_TASK_STATE_PROGRESS);
}

TEST_F(TimberTask, PaysARefusedAwardAtTheNextTalk) {
  Talk(wish);
  server.ChangeItems(account, {{timber, neededTimber}});
  RunSeconds(0.5);
  server.RefuseNext(E_MSG_ID::E_MSG_ID_DRAW_TASK_AWARD, E_SVR_RET_BAG_ITEM_FULL);
  Talk(thanks);
  EXPECT_EQ(State(), E_TASK_STATE_FINISHED);
  EXPECT_EQ(OwnedCount(timber), neededTimber);
  EXPECT_TRUE(IsInTown(trader));  // other people leave the town after their task
  Talk(thanks);
  EXPECT_EQ(State(), E_TASK_STATE_ALREADY);
  EXPECT_EQ(OwnedCount(bread), 3);
}

// The replies take up to 3 s. The player talks to the trader three times. The last talk begins before the first reply,
// and ends after it.
TEST_F(LivingTown, AcceptsAndPaysATaskOnceWhenThePlayerTalksSeveralTimes) {
  NPCTask_Module& people = NPCTask_Module::GetModule();
  OpenTownWindow();
  server.ChangeItems(account, {{timber, 2 * neededTimber}});
  server.quirks.maxReplySeconds = 3;
  // The first talks accept the task. It is finished at once, since the player has the timber already.
  for (const int state : {E_TASK_STATE_FINISHED, E_TASK_STATE_ALREADY}) {
    for (const double talkSeconds : {0, 1, 4}) {
      NPCTask_Module::SetCurNpcID(trader, people.GetTaskByID(timberTask));
      RunSeconds(talkSeconds);
      people.FinishTalk(noLine);
    }
    RunSeconds(10);  // until all replies have come
    EXPECT_EQ(people.GetTaskByID(timberTask)->bTaskState, state);
  }
  EXPECT_EQ(OwnedCount(bread), 3);
  EXPECT_EQ(OwnedCount(timber), neededTimber);  // the trader has taken his timber once
}

// In a run, the award of a task lies before the hero, who picks it up.
TEST_F(LivingTown, DropsTheAwardOfATaskOnceInARun) {
  const char* const tables = FrameApplication::DATATABLE_FILE_PATH_LOCAL;
  // A new row for the task. It has no iNpcSubmitID: the player can hand in the task where he is. The row stands before
  // the old one, since the first row of a task counts.
  const std::string row = TableRow("TaskInfo", {{"iID", messageTask}, {"iTaskId", messageTask}, {"iNpcID", gunsmith}});
  Assets::AddFile(tables, WriteConfigBlob(row) + *Assets::ReadBytes(tables));
  constexpr bool usesDownload = false;
  DataTableMgr::Instance().Init(usesDownload);
  CDTMgr::Instance().Reset();
  NPCTask_Module& people = NPCTask_Module::GetModule();
  BackPack_Module::GetModule().SendPropAllDataReq();
  const auto talk = [&] {
    NPCTask_Module::SetCurNpcID(gunsmith, people.GetTaskByID(messageTask));
    people.FinishTalk(noLine);
    RunSeconds(1);
  };
  talk();  // accepts the task. Its goal is a talk with another person, which the client reports here
  constexpr int anyDesire = 0, noValue = 0;
  NPCTask_Module::SendReqReportTaskProgress(E_TASK_TARGET_DIALOG, anyDesire, noValue);
  RunSeconds(0.5);
  ASSERT_EQ(people.GetTaskByID(messageTask)->bTaskState, E_TASK_STATE_FINISHED);
  GoToBattle();
  server.DisconnectAll();
  RunSeconds(3);  // the client connects again, which doesn't end the run
  ErrorLog errors;
  talk();
  EXPECT_THAT(errors.Take(), testing::IsEmpty());
  EXPECT_EQ(people.GetTaskByID(messageTask)->bTaskState, E_TASK_STATE_ALREADY);
  EXPECT_EQ(OwnedCount(bread), 0);  // the bread lies before the hero
  Player& hero = *WorldMgr::Get()->EntHost();
  hero.MoveComp->InvokePlayerMove();  // things in reach only react to a hero who moves
  hero.contextButton.Press();         // picks it up
  RunSeconds(1);
  EXPECT_EQ(OwnedCount(bread), 1);
  hero.MoveComp->InvokePlayerMove();
  hero.contextButton.Press();  // there is no second one
  RunSeconds(1);
  EXPECT_EQ(OwnedCount(bread), 1);
}

TEST_F(LivingTown, ReportsATalkInARunForAllGoalsThatWantOne) {
  const auto& tasks = PeopleOf(account).tasks;
  const Ref<TUserTaskInfo> task = *std::ranges::find(tasks, messageTask, &TUserTaskInfo::iTaskId);
  task->bTaskState = E_TASK_STATE_PROGRESS;
  const auto talk = task->vecDesire.at(0), secondTalk = Make<TSimpleDesire>(), kill = Make<TSimpleDesire>();
  secondTalk->ReadFrom(talk->Encoded());
  secondTalk->iDesireId = 98;
  kill->iDesireId = 99;
  kill->iCommonId = E_TASK_TARGET_KILL;
  kill->iDesireNum = 1;
  task->vecDesire = {kill, talk, secondTalk};
  NPCTask_Module::SendReqQueryTaskInfo();
  GoToBattle();
  NPCTask_Module::SetCurNpcID(people::traveller, NPCTask_Module::GetModule().GetTaskByID(messageTask));
  NPCTask_Module::GetModule().FinishTalk(noLine);
  RunSeconds(1);
  for (const auto& goal : task->vecDesire) EXPECT_EQ(goal->iCurrentNum, goal == kill ? 0 : 1) << goal->iDesireId;
}

// A person stands still while the player talks to him. In a team's battle, he would stop on this device only, and the
// battles would differ.
TEST_F(LivingTown, StopsAPersonDuringATalkExceptInATeamsBattle) {
  GoToBattle();
  WorldMgr& world = *WorldMgr::Get();
  world.CreateEntityByTypeID(trader, ETypeEntity::NPC, world.EntHost()->Position(), Rotation::identity);
  for (const bool isTeam : {false, true}) {
    BattleContext::Publish([isTeam](BattleContext& run) { run.isTeamBattle = isTeam; });
    BattleContext::Begin();  // the logic core takes it over
    NPCTask_Module::SetCurNpcID(trader, nullptr);
    App_Panel::Instance().ShowWindow(PanelType::WindowID_NpcTaskPanel);
    RunSeconds(0.3);
    EXPECT_EQ(GetNpc(trader)->IsEnableMove, isTeam);
    App_Panel::Instance().CloseWindow(PanelType::WindowID_NpcTaskPanel);
    RunSeconds(0.3);
    EXPECT_TRUE(GetNpc(trader)->IsEnableMove);
  }
}

// A window opens with the first award. The awards that come while it is open are shown together in the next window. A
// double tap only closes the first one.
TEST_F(LivingTown, ShowsEachOfSeveralAwards) {
  const std::map<int, int> awards = {{sleepTask, bread}, {messageTask, items::apple}, {cageTask, items::pumpkinSoup}};
  server.On(E_MSG_ID::E_MSG_ID_DRAW_TASK_AWARD, [&](LobbyClient& client, const TMsgReqGetTaskInfo& request) {
    const auto reply = Make<TMsgResDrawTaskAward>();
    reply->vecRewards = {Make<TItemInfo>()};
    reply->vecRewards[0]->iItemId = awards.at(request.iTaskId);
    client.SendReply(E_MSG_ID::E_MSG_ID_DRAW_TASK_AWARD, reply);
  });
  OpenTownWindow();
  for (const int id : {sleepTask, messageTask, cageTask}) {
    const auto task = Make<TUserTaskInfo>();
    task->iTaskId = id;
    task->bTaskState = E_TASK_STATE_FINISHED;
    NPCTask_Module::SetCurNpcID(gunsmith, task);
    NPCTask_Module::GetModule().FinishTalk(noLine);
  }
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains("面包"));  // "bread"
  for (int tap = 0; tap < 2; ++tap) hand.Press(backButton);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), testing::IsSupersetOf({"苹果", "南瓜汤"}));  // "apple", "pumpkin soup"
  hand.Press(backButton);
  RunSeconds(0.5);
  EXPECT_FALSE(IsOpen(PanelType::WindowID_NpcAwardPanel));
}

// The server has put the award into the bag already. Only the window that shows it waits until the player is in the
// town.
TEST_F(LivingTown, ShowsAnAwardAfterTheRunIfItCameDuringTheRun) {
  Weak<LobbyClient> requester;
  server.On(E_MSG_ID::E_MSG_ID_DRAW_TASK_AWARD,
            [&](LobbyClient& client, const TMsgReqGetTaskInfo&) { requester = &client; });
  const auto task = CreateTask(sleepTask);
  task->bTaskState = E_TASK_STATE_FINISHED;
  NPCTask_Module::SetCurNpcID(gunsmith, task);
  NPCTask_Module::GetModule().FinishTalk(noLine);
  RunSeconds(0.5);
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  const auto reply = Make<TMsgResDrawTaskAward>();
  reply->vecRewards = {Make<TItemInfo>()};
  reply->vecRewards[0]->iItemId = bread;
  requester->SendReply(E_MSG_ID::E_MSG_ID_DRAW_TASK_AWARD, reply);
  RunSeconds(1);
  EXPECT_FALSE(IsOpen(PanelType::WindowID_NpcAwardPanel));
  GoToTown();
  EXPECT_THAT(hand.ReadScreen(), testing::Contains("面包"));
}

TEST_F(LivingTown, ListsAllTasksAndGoalsInTheServersOrder) {
  constexpr int unknownTask = 9999;  // not in the tables, as if the server were newer
  const auto tasks = Make<TMsgResGetTaskInfo>();
  for (const auto& [id, name] : {std::pair(sleepTask, "First"), {unknownTask, "Second"}, {timberTask, "Third"}}) {
    const auto task = Make<TUserTaskInfo>();
    task->iTaskId = id;
    task->sTaskName = name;
    task->bTaskState = E_TASK_STATE_PROGRESS;
    tasks->vecTaskData.push_back(task);
  }
  for (const char* const name : {"One", "Two", "Three", "Four", "Five"}) {
    const auto goal = Make<TSimpleDesire>();
    goal->sDesireName = name;
    tasks->vecTaskData[0]->vecDesire.push_back(goal);
  }
  server.On(E_MSG_ID::E_MSG_ID_GET_TASK_INFO, [=](LobbyClient& client, const TMsgReqGetTaskInfo&) {
    client.SendReply(E_MSG_ID::E_MSG_ID_GET_TASK_INFO, tasks);
  });
  OpenTownWindow();
  NPCTask_Module::GetModule().SendReqGetTaskInfo();
  RunSeconds(0.5);
  // These words in the order in which they stand on the screen. ReadScreen() begins with the last text.
  const std::vector<std::string> words = {"First", "One", "Two", "Three", "Four", "Five", "Second", "Third"};
  std::vector<std::string> found;
  for (const std::string& text : hand.ReadScreen()) {
    for (const std::string& word : words) {
      if (text.starts_with(word)) found.insert(found.begin(), word);
    }
  }
  EXPECT_EQ(found, words);
}

TEST_F(LivingTown, PaysTheDailyAwardOnceAndDoublesItForAnAd) {
  OpenTownWindow();
  Use(awardBox);
  hand.Press(backButton);  // the player takes nothing yet
  RunSeconds(1);
  ASSERT_EQ(CountAwardBoxes(), 1u);
  Use(awardBox);
  hand.Press(claimButton);
  RunSeconds(0.5);
  EXPECT_EQ(OwnedCount(bread), 2);
  hand.Press(backButton);
  RunSeconds(3);  // until the box has opened
  EXPECT_EQ(CountAwardBoxes(), 0u);
  GoToTown();
  EXPECT_EQ(CountAwardBoxes(), 0u);

  BeginNextDay();
  ClaimTodaysSignIn(account);  // otherwise its window would cover the town
  GoToTown();
  OpenTownWindow();
  Use(awardBox);
  hand.Press(watchAdButton);
  RunSeconds(0.5);
  EXPECT_EQ(OwnedCount(bread), 2 + 2 * 2);  // two of yesterday, and twice as many today
}

TEST_F(LivingTown, BringsNewBountiesAndAnotherAwardBoxAtMidnight) {
  NpcRewardTask_Module& board = NpcRewardTask_Module::GetModule();
  const auto firstBounty = [&] { return board.GetTaskInfoBySlot(1)->ProgressType; };
  BountiesOf(account)[0]->bTaskState = E_TASK_STATE_ALREADY;
  board.Refresh();
  NPCTask_Module::SendNpcDaliyAward(!afterAd);  // the player takes today's award
  RunSeconds(4);
  EXPECT_EQ(firstBounty(), TaskStateType::AlreadyGetReward);
  EXPECT_EQ(CountAwardBoxes(), 0u);
  player.clock.AdvanceNs(LobbyServer::SecondsToTomorrow() * 1'000'000'000LL);
  RunSeconds(4);  // until the client has the new day's lists
  EXPECT_EQ(firstBounty(), TaskStateType::IsDoingTask);
  EXPECT_EQ(CountAwardBoxes(), 1u);
}

TEST_F(LivingTown, LetsTheHeroWalkOutOfAThingThatAppearsWhereHeStands) {
  const TSVector boxPlace = WorldMgr::Get()->GetEntities<DailyAwardChest>()[0]->Position();
  NPCTask_Module::SendNpcDaliyAward(!afterAd);  // the player takes today's award
  RunSeconds(4);                                // until the box is gone
  Player& hero = *WorldMgr::Get()->EntHost();
  hero.SetPosition(boxPlace);
  player.clock.AdvanceNs(LobbyServer::SecondsToTomorrow() * 1'000'000'000LL);
  RunSeconds(4);
  ASSERT_EQ(CountAwardBoxes(), 1u);  // the next day's box, around the hero
  const Vector3 start = ToScene(boxPlace);
  hand.WalkTo(start + Vector3{0, 0, -3});
  EXPECT_GT(hero.Position().DistanceTo(boxPlace), 2.5_fp);
  hand.WalkTo(start);
  EXPECT_GT(hero.Position().DistanceTo(boxPlace), 0.5_fp);  // from outside, the box stops him
}

// The merchant has three shelves with an offer each. The player has enough coins for everything.
struct MerchantTest : LivingTown {
  static constexpr int coinsBefore = 1000, refreshPrice = 20;  // the price of new goods
  MerchantTest() {
    server.ChangeItems(account, {{coins, coinsBefore}});
    OpenTownWindow();
  }
  static std::vector<int> Offers() { return TownContext::Get().store->saleIDs; }  // by shelf; 0: sold
  static Row<TSaleItem> Offer(int shelf) {
    return CDTMgr::Instance().DT_SaleItem.GetDataById(Offers()[std::size_t(shelf)]);
  }
  int CountAll(int item) { return StoredCount(item) + OwnedCount(item); }  // some goods come into the warehouse
};

TEST_F(MerchantTest, SellsFromAShelfAtTheSecondPress) {
  constexpr int shelf = 1;  // the second one
  const auto offer = Offer(shelf);
  const auto offersBefore = Offers();
  const int itemsBefore = CountAll(offer->iItemId);
  const std::string description(CDTMgr::Instance().DT_Item.GetItemByID(offer->iItemId)->sDec);
  hand.WalkTo(WalkUpTo(hand, firstShelf + shelf).WorldTransform().position);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains(description));
  hand.PressContextButton();  // only asks
  RunSeconds(0.5);
  EXPECT_EQ(Offers(), offersBefore);
  hand.PressContextButton();
  RunSeconds(0.5);
  EXPECT_EQ(CountAll(offer->iItemId), itemsBefore + offer->iItemNum);
  EXPECT_EQ(OwnedCount(coins), coinsBefore - offer->iSaleMoney);
  EXPECT_EQ(Offers()[shelf], 0);
}

// The second tap comes before the player has read the question.
TEST_F(MerchantTest, ADoubleTapOnlyAsks) {
  const auto offersBefore = Offers();
  for (const int seller : {merchant, firstShelf + 1}) {
    hand.WalkTo(WalkUpTo(hand, seller).WorldTransform().position);
    for (int tap = 0; tap < 2; ++tap) hand.PressContextButton();
    RunSeconds(0.5);
    EXPECT_EQ(Offers(), offersBefore) << seller;  // no new goods, and nothing was sold
  }
}

TEST_F(MerchantTest, GivesTheGoodsOfTheFirstShelfForAnAd) {
  const auto offer = Offer(0);
  const int itemsBefore = CountAll(offer->iItemId);
  Use(firstShelf);
  hand.Press(watchAdButton);
  RunSeconds(1.5);
  EXPECT_EQ(CountAll(offer->iItemId), itemsBefore + offer->iItemNum);
  EXPECT_EQ(OwnedCount(coins), coinsBefore);
  EXPECT_EQ(Offers()[0], 0);
}

TEST_F(MerchantTest, HasNewGoodsOnceForFreeThenForAdsAndThenForCoins) {
  auto before = Offers();
  Use(merchant);  // asks whether the player wants new goods
  EXPECT_THAT(hand.ReadScreen(), testing::Contains(oneFreeRefresh));
  EXPECT_THAT(hand.ReadScreen(), testing::Not(testing::Contains(watchAdButton)));
  hand.PressContextButton();
  RunSeconds(0.5);
  EXPECT_NE(Offers(), before);  // the server offers the next rows of its table

  before = Offers();
  Use(merchant);
  hand.Press(watchAdButton);
  RunSeconds(1.5);
  EXPECT_NE(Offers(), before);
  EXPECT_EQ(OwnedCount(coins), coinsBefore);
  hand.Press(backButton);

  UseUpAdsForGoods();
  before = Offers();
  Use(merchant);
  EXPECT_EQ(Offers(), before);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains(refreshQuestion));
  hand.PressContextButton();
  RunSeconds(0.5);
  EXPECT_NE(Offers(), before);
  EXPECT_EQ(OwnedCount(coins), coinsBefore - refreshPrice);
}

// The reply to a request for new goods is lost. The client doesn't know what is on the shelves, nor what the next new
// goods cost.
TEST_F(MerchantTest, ShowsNeitherGoodsNorAPriceUntilALostReplyIsReplaced) {
  UseUpAdsForGoods();
  Use(merchant);
  const auto countGoods = [] { return WorldMgr::Get()->GetEntities<ItemPickup>().size(); };
  EXPECT_EQ(countGoods(), 3u);
  LoseReplyTo([&] { hand.PressContextButton(); });
  EXPECT_EQ(countGoods(), 0u);
  Use(merchant);
  EXPECT_THAT(hand.ReadScreen(), testing::Not(testing::Contains(refreshQuestion)));
  NPCTask_Module::SendReqQueryTaskInfo();  // after a login, the client does this by itself
  RunSeconds(1);
  EXPECT_EQ(countGoods(), 3u);
  Use(merchant);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains(refreshQuestion));
}

TEST_F(MerchantTest, AsksAgainWhenThePriceOfNewGoodsHasChanged) {
  UseUpAdsForGoods();  // otherwise the second question would offer an ad
  Use(merchant);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains(oneFreeRefresh));
  NPCTask_Module::SendReqHHZStoreRefresh(!afterAd);  // uses up the free refresh
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), testing::Not(testing::Contains(oneFreeRefresh)));
  hand.PressContextButton();  // shows the new price, and buys nothing yet
  RunSeconds(0.5);
  EXPECT_EQ(OwnedCount(coins), coinsBefore);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains(std::to_string(refreshPrice)));
  hand.PressContextButton();
  RunSeconds(0.5);
  EXPECT_EQ(OwnedCount(coins), coinsBefore - refreshPrice);
}

// The replies take up to 6 s. A player who sees no effect presses again.
TEST_F(MerchantTest, SellsAnOfferOnceWhenThePlayerUsesItsShelfAgain) {
  const int price = Offer(0)->iSaleMoney;
  server.quirks = {.notifiesAfterReply = true, .sendsEmptyLists = false, .maxReplySeconds = 6};
  Use(firstShelf);
  hand.Press(std::to_string(price));  // pays, in place of watching an ad
  RunSeconds(0.5);
  Use(firstShelf);
  EXPECT_THAT(hand.ReadScreen(), testing::Not(testing::Contains(watchAdButton)));
  RunSeconds(10);
  EXPECT_EQ(OwnedCount(coins), coinsBefore - price);
}

TEST_F(LivingTown, PaysTheDailyAwardOnceWhenThePlayerUsesItsBoxAgain) {
  OpenTownWindow();
  // The replies take long enough to walk to the box twice.
  server.quirks = {.notifiesAfterReply = true, .sendsEmptyLists = false, .maxReplySeconds = 12};
  for (const char* const button : {claimButton, watchAdButton}) {
    Use(awardBox);
    hand.Press(button);
  }
  RunSeconds(15);
  EXPECT_EQ(OwnedCount(bread), 2);  // an ad would double it
}

TEST_F(LivingTown, UsesNobodyAndNothingDuringAVisitToAFriend) {
  constexpr int ming = 88;  // an account
  const int targets[] = {friendsBoard, merchant, firstShelf, awardBox};
  server.Account(ming).nick = "小明";
  MakeFriends(server, ownAccount, ming);
  Friend_Module::GetModule().SendGetFriendListReq();
  OpenTownWindow();
  for (int visit = 0; visit < 2; ++visit) {  // after a visit, the board works again
    Use(friendsBoard);
    hand.Press("拜访", "小明");  // "visit", in ming's line
    hand.Press("确定");          // "ok"
    RunSeconds(1);
    for (const int id : targets) {
      hand.WalkTo(WalkUpTo(hand, id).WorldTransform().position);
      EXPECT_THROW(hand.PressContextButton(), Failure) << id;  // the hero can do nothing there
    }
    hand.Press(backButton);
    RunSeconds(1);
  }
  for (const int id : targets) {
    Use(id);
    App_Panel::Instance().CloseWindow(id == friendsBoard ? PanelType::WindowID_Friend : PanelType::WindowID_AdPop);
    RunSeconds(0.5);
  }
}

// During a visit, the hero can use nothing. Afterwards, he can use the house at once, without a step.
TEST_F(LivingTown, OffersTheHouseAtWhichTheHeroStandsWhenAVisitEnds) {
  constexpr int ming = 88, warehouse = 50007;  // an account, and a house
  MakeFriends(server, ownAccount, ming);
  OpenTownWindow();
  UseInTown(hand, friendsBoard);
  RunSeconds(1);
  hand.Press("拜访");  // "visit"
  hand.Press("确定");  // "ok"
  RunSeconds(1);
  hand.WalkTo(WalkUpTo(hand, warehouse).WorldTransform().position);
  EXPECT_THROW(hand.PressContextButton(), Failure);  // the hero can do nothing there
  hand.Press(backButton);
  RunSeconds(1);
  hand.PressContextButton();
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_WareHouse));
}

// When the player presses the button, he buys the offer that he was asked about, or nothing.
TEST_F(MerchantTest, SellsNothingIfTheOfferHasChangedMeanwhile) {
  Use(firstShelf);
  const int shownOffer = Offers()[0];
  const std::string price = std::to_string(Offer(0)->iSaleMoney);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains(price));
  while (std::ranges::count(Offers(), shownOffer) > 0) {  // on any shelf: the server would still sell it
    NPCTask_Module::SendReqHHZStoreRefresh(afterAd);
    RunSeconds(0.5);
  }
  hand.Press(price);
  RunSeconds(0.5);
  EXPECT_EQ(OwnedCount(coins), coinsBefore);
}

// Each ad that the player has watched brings tickets, even if he doesn't get the item.
TEST_F(MerchantTest, GivesTheAdsTicketsIfTheItemIsSoldDuringTheAd) {
  const int ticketsBefore = OwnedCount(tickets);
  Use(firstShelf);
  using Ads = HeadlessServices;
  Ads::adShowResults = {Ads::adBegins};  // the ad doesn't end by itself
  hand.Press(watchAdButton);
  CommonShop_Module::GetModule().SendReqBuySaleItem(Offers()[0]);  // as if an earlier press had been late
  RunSeconds(0.5);
  Ads::adShowResults = {Ads::adBegins, Ads::adRewarded, Ads::adClosed};
  Ads::SendAdResult(Ads::adRewarded);
  RunSeconds(0.5);
  EXPECT_GT(OwnedCount(tickets), ticketsBefore);
}

TEST_F(LivingTown, BringsAnAnimalWithTheTravellerUntilItsEventIsDone) {
  constexpr int hen = 3001, fox = 3005;  // they come in turns
  const auto sendTravellerAway = [&] {   // and waits until she is back
    server.ChangeItems(account, {{bread, 1}});
    NPCTask_Module::SendDispatchTour(bread, 1);
    RunSeconds(90);
  };
  OpenTownWindow();
  sendTravellerAway();
  ASSERT_TRUE(IsInTown(hen));
  const AchievementReports reports(server);
  Use(hen);
  // The lines of its story; a press shows the next one.
  hand.Press("它盯着你的背包。");              // "It stares at your bag."
  hand.Press("它啄完麦粒，留下了一点东西。");  // "It has eaten the wheat, and left something behind."
  RunSeconds(0.5);
  EXPECT_EQ(OwnedCount(bread), 1);
  EXPECT_THAT(reports.kinds, testing::ElementsAre(EN_ACHI_TYPE_RECEIVE_ANIMAL_COUNT));
  hand.Press(backButton);
  RunSeconds(60);  // until the hen has left
  EXPECT_FALSE(GetNpc(hen));
  sendTravellerAway();
  EXPECT_TRUE(IsInTown(fox));
  sendTravellerAway();
  EXPECT_TRUE(IsInTown(hen));  // the same animal can come again
}

// The player recognises the arrow by the person's name.
TEST_F(LivingTown, PointsAnArrowToAPersonWithATaskOffTheScreen) {
  OpenTownWindow();
  EXPECT_THAT(hand.ReadScreen(), testing::Not(testing::Contains(traderName)));
  hand.WalkTo(farFromTrader);
  EXPECT_THAT(hand.ReadScreen(), testing::Contains(traderName));
  Use(trader);
  hand.Press("离开");  // "leave"
  EXPECT_THAT(hand.ReadScreen(), testing::Not(testing::Contains(traderName)));
}

TEST(PeopleArrow, PointsAlongTheLongerAxis) {
  // x and z lead from the person to the hero. The arrow points the other way, to the person.
  const auto arrowFor = [](float x, float z) { return PeopleArrows::GetArrowState({x, 0, z}); };
  EXPECT_EQ(arrowFor(-10, -3), PeopleArrows::Right);
  EXPECT_EQ(arrowFor(-2, -8), PeopleArrows::Up);
  EXPECT_EQ(arrowFor(3, 3), PeopleArrows::Left);  // both are equal
  EXPECT_EQ(arrowFor(0, 1), PeopleArrows::Down);
  EXPECT_EQ(arrowFor(0, 0), PeopleArrows::None);
}

TEST_F(LivingTown, HidesTheArrowWhenTheTaskIsNoLongerFinished) {
  OpenTownWindow();
  for (const bool hasOtherTask : {false, true}) {  // of the gunsmith. Then the arrow points to him
    auto& tasks = PeopleOf(account).tasks = {CreateTask(timberTask)};
    tasks[0]->bTaskState = E_TASK_STATE_PROGRESS;
    if (hasOtherTask) tasks.push_back(CreateTask(sleepTask));
    server.ChangeItems(account, {{timber, neededTimber}});
    NPCTask_Module::SendReqQueryTaskInfo();
    RunSeconds(0.5);
    hand.WalkTo(farFromTrader);
    EXPECT_THAT(hand.ReadScreen(), testing::Contains(traderName));
    server.ChangeItems(account, {{timber, -neededTimber}});  // the player has used the timber for something else
    RunSeconds(0.5);
    hand.WalkTo({28, 0, -8.5f});  // still far from the trader. Arrows change when the hero moves
    EXPECT_THAT(hand.ReadScreen(), testing::Not(testing::Contains(traderName)));
    EXPECT_EQ(std::ranges::count(hand.ReadScreen(), gunsmithName), hasOtherTask ? 1 : 0);
  }
}

// The logic core (L) and the network (N) may run on the main thread (M), or on threads of their own.
TEST(TownThreads, MakeNoDifferenceToWhatAPlayerSees) {
  std::set<std::string> ends;  // the texts on the screen and the hero's position, without duplicates
  for (const auto threads : {eDemoThreadMode::LMN, eDemoThreadMode::LM_N, eDemoThreadMode::L_M_N}) {
    LobbyServer server;
    RegisterFeatures(server);
    LobbyPlayer player(
        server.port, ownAccount, [&] { server.PollUntilIdle(); }, threads);
    ClaimTodaysSignIn(server.Account(ownAccount));  // otherwise its window would cover the town
    Hand hand([&] { player.RunFrame(); });
    player.EnterTown();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
    player.RunSeconds(6);  // until the loading window has closed
    UseInTown(hand, awardBox);
    player.RunSeconds(0.5);
    hand.Press(claimButton);
    player.RunSeconds(0.5);
    hand.Press(backButton);
    UseInTown(hand, friendsBoard);
    player.RunSeconds(0.5);
    std::string screen;
    for (const std::string& text : hand.ReadScreen()) screen += text + '\n';
    const Vector3 hero = MarlGameViewMgr::Get().OwnHeroView()->GetNode().WorldTransform().position;
    ends.insert(screen + Format("{0} {1}", hero.x, hero.z));
  }
  EXPECT_EQ(ends.size(), 1u) << *ends.begin() << "\n---\n" << *ends.rbegin();
}
