// The town between two runs: houses, people, shelves, and the start of the next run. There is no server: the tests send
// its replies themselves. living_town_test.cpp has a server.
#include <gmock/gmock.h>

#include "app/lobby/tasks.h"
#include "battle/entity/player.h"
#include "battle/town/award_box.h"
#include "battle/town/houses.h"
#include "battle/town/merchant.h"
#include "battle/town/people.h"
#include "battle/town/town_context.h"
#include "battle/town/travellers.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "boot/cores/m_logic_core.h"
#include "boot/launchers.h"
#include "boot/scenes.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/team/team_up_module.h"
#include "lobby/town/people_labels.h"
#include "lobby/town/town_scene.h"
#include "net/qv_network.h"
#include "platform/clock.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/engine/input.h"
#include "proto/bag.h"
#include "proto/npc.h"
#include "proto/shop.h"
#include "proto/task.h"
#include "shell/app/game_boot.h"
#include "shell/app/layers.h"
#include "shell/do.h"
#include "shell/events/town.h"
#include "shell/events/windows.h"
#include "support/boot.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/recorder.h"
#include "ui/framework/app_panel.h"
#include "view/controls/input_mono.h"
#include "view/controls/skill_btns.h"
#include "view/hud/event_name.h"
#include "view/marl_game_view_mgr.h"

using testing::Contains;
using testing::Not;

namespace {

struct TownTest : testing::Test {
  ManualClock clock{0};
  Ref<Recorder> recorder;  // records windows, tips and messages

  TownTest() {
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};
    SceneLauncher::SelectThreadMode = eDemoThreadMode::LMN;
    LoadSampleGame();
    RegisterScenes();
    BootWithoutLogin([this] { RunFrames(); });
    Node::Find("NetWorkMgr")->Destroy();  // the tests answer in the server's place
    Node& network = Node::Create("network");
    network.KeepAcrossScenes();
    network.Add<QVNetwork>();
    RecordFailures();
    recorder = Make<Recorder>();
    EnterTown();
  }
  ~TownTest() override {
    Engine::Quit();
    Recorder::Take();
    BattleContext::Publish([](BattleContext& run) { run = {}; });
    Console::sink = nullptr;
    Clock::Set(nullptr);
  }
  void RunFrames(int count = 1) {
    for (; count > 0; --count) {
      clock.AdvanceNs(33'333'333);
      MLogicCore::RunUntilIdle();
      Engine::RunFrame();
      MLogicCore::RunUntilIdle();
    }
  }
  void RunSeconds(int count) { RunFrames(count * 30); }
  void EnterScene(void (CGameBoot::*scene)(CGameBoot::Action)) {
    (CGameBoot::Instance().Get()->*scene)({});
    while (CGameBoot::Instance()->IsSwitching()) RunFrames();
    RunSeconds(2);
  }
  void EnterTown() {
    EnterScene(&CGameBoot::EnterToLobby);
    App_Panel::Instance().CloseWindow(PanelType::WindowID_Lobby);  // what a press opens would cover its buttons
    CControlBase::RemoveCache("Lobby_Control");
  }

  static WorldMgr& World() { return *WorldMgr::Get(); }
  static Player& Hero() { return *World().EntHost(); }
  void MoveHeroTo(TSVector place) {  // with a last step, which makes things in reach react
    Hero().SetPosition(place + TSVector{0.2_fp, 0, 0});
    InputMono& controls = *Node::Find("GameManager")->Get<InputMono>();
    controls.Enable = false;
    controls.SetJoyDir({-1, 0});
    RunFrames(2);
    controls.SetJoyDir({});
    RunFrames(4);
  }
  void MoveHeroBefore(const BaseEntity& thing, FP distance = 1.6_fp) {
    MoveHeroTo(thing.Position() - TSVector{0, 0, distance});
  }
  void PressContextButton() {
    const Weak<SkillBtns>& shown = MarlGameViewMgr::Get().SkillButtons;  // where the town's window is open
    SkillBtns& row = shown ? *shown : Node::Create("buttons").Add<SkillBtns>();
    Input::PointerDown(row[SkillBtns::Interaction].GetNode());
    Input::PointerUp();
    RunFrames(6);
  }
  static std::string VisibleLabel() {  // the name label that the player sees; empty: none
    for (const CRoomObjEventName* const label :
         MarlGameViewMgr::Get().UIRoot_Common()->GetAllBelow<CRoomObjEventName>()) {
      if (label->GetNode().IsActive()) return label->GetNode().Child("Text_Name").Require<Text>().text;
    }
    return "";
  }
  NPCEntity* AddNpc(int id) {
    CreateTownEntity(ETypeEntity::NPC, id, *Node::Find("NPCPos/pos" + std::to_string(id)), GetPosPathList(id),
                     GetOutDoorPathList(id));
    RunFrames(6);
    return GetNpc(id);
  }
  void ReceiveFirstTask() {
    const auto tasks = Make<TMsgResGetTaskInfo>();
    tasks->vecTaskData = {CreateTask(1)};
    NPCTask_Module::GetModule().SendReqGetTaskInfo();
    EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_GET_TASK_INFO, tasks));
    RunFrames(6);
  }
};

TEST_F(TownTest, ShowsEachHousesNameAndOpensItsWindowAtAPress) {
  struct House {
    int id;
    const char *name, *opens;
    FP distance = 1.6_fp;
  };
  const House houses[] = {{50000, "传送门", "opens FuBenEntrance"},
                          {50003, "牧场", "opens RangelandPanel"},
                          {50004, "好友", "opens Friend"},
                          {50005, "角色选择", "opens RoleEditing", 3.3_fp},
                          {50007, "仓库", "opens WareHouse", 2.8_fp},
                          {50009, "图腾", "opens TrophyPanel", 2},
                          {50010, "成就", "opens AchievementPanel", 1.7_fp},
                          {50011, "道具作坊", "opens WorkShopPanel", 1.8_fp},
                          {50012, "铁匠铺", "opens WorkShopPanel", 1.8_fp},
                          {50013, "厨房", "opens WorkShopPanel", 1.8_fp},
                          {50018, "悬赏公告", "tip 与旅行者的好感度达到一级后开放"}};
  for (const House& house : houses) {
    SCOPED_TRACE(house.name);
    const BaseEntity* const object = GetLobbyEntity(house.id);
    ASSERT_TRUE(object);
    MoveHeroBefore(*object, house.distance);
    EXPECT_EQ(VisibleLabel(), house.name);
    Recorder::Take();
    PressContextButton();
    EXPECT_THAT(Recorder::Take(), Contains(house.opens));
    EXPECT_EQ(VisibleLabel(), "");  // until he moves
  }
  MoveHeroTo({0, 0, -25});
  EXPECT_EQ(VisibleLabel(), "");
}

TEST_F(TownTest, UsesNothingDuringAVisitToAFriend) {
  const BaseEntity& board = *GetLobbyEntity(50004);
  MoveHeroBefore(board);
  TownContext::Publish([](TownContext& town) { town.isVisitingFriend = true; });
  RunFrames(3);
  Recorder::Take();
  PressContextButton();  // he already had the button
  MoveHeroBefore(board);
  PressContextButton();
  EXPECT_THAT(Recorder::Take(), Not(Contains("opens Friend")));
  EXPECT_EQ(VisibleLabel(), "");
  TownContext::Publish([](TownContext& town) { town.isVisitingFriend = false; });
  MoveHeroBefore(board);
  PressContextButton();
  EXPECT_THAT(Recorder::Take(), Contains("opens Friend"));
}

TEST_F(TownTest, PeopleWalkAboutAndStopForTheHero) {
  NPCEntity& trader = *AddNpc(2002);
  EXPECT_EQ(AddNpc(2002), &trader);  // a second creation does nothing
  const TSVector start = trader.Position();
  FP farthest;
  for (int second = 0; second < 10; ++second) {
    RunSeconds(1);
    farthest = Max(farthest, trader.Position().DistanceTo(start));
  }
  EXPECT_GT(farthest, 3);
  MoveHeroBefore(trader, 1.2_fp);
  EXPECT_EQ(VisibleLabel(), "胖哒");
  const TSVector stop = trader.Position();
  RunSeconds(3);
  EXPECT_LT(trader.Position().DistanceTo(stop), 0.5_fp);
  PressContextButton();  // he has no task: nothing opens
  EXPECT_EQ(VisibleLabel(), "");
  RunSeconds(3);
  EXPECT_LT(trader.Position().DistanceTo(stop), 0.5_fp);
  MoveHeroTo({0, 0, -25});
  for (int second = 0; second < 15 && trader.Position().DistanceTo(stop) <= 1; ++second) RunSeconds(1);
  EXPECT_GT(trader.Position().DistanceTo(stop), 1);
  trader.EnableMove(false);  // as while the window of his talk is open
  const TSVector talk = trader.Position();
  RunSeconds(3);
  EXPECT_LT(trader.Position().DistanceTo(talk), 0.5_fp);
}

TEST_F(TownTest, CreatesAnAnimalWithAnyId) {
  CreateTownEntity(ETypeEntity::NPCAnimal, 3020, Node::Create("place"));
  RunFrames(3);
  EXPECT_TRUE(dynamic_cast<NPCAnimalEntity*>(GetNpc(3020)));
}

TEST_F(TownTest, DetachesPeopleFromAllTheirEventsWhenTheyAreDisposed) {
  constexpr int traveller = 2001, hen = 3001;
  CreateTownEntity(ETypeEntity::NPCAnimal, hen, Node::Create("place"));
  AddNpc(traveller);
  for (const int id : {traveller, hen}) {
    const Ref<NPCEntity> npc(GetNpc(id));
    npc->DisposeAll();
    for (const auto key : {EventId::M2L_TumeimeiStartToTour, EventId::M2L_HideNPC}) {  // Tumeimei: the traveller
      EXPECT_FALSE(X2LBridge::Instance()->DetachListener(key, npc.Get())) << id << " " << int(key);
    }
  }
}

TEST_F(TownTest, FreesAPersonWhoTouchedTheHeroWhenThePlayerChangesHisHero) {
  static constexpr int ranger = 1001, warden = 1101;
  NPCEntity& trader = *AddNpc(2002);
  RunSeconds(3);
  for (int moment = 0; moment < 6; ++moment) {
    SCOPED_TRACE(moment);
    for (int step = 30; step > 0 && trader.IsEnableMove; --step) {  // until he just touches him
      Hero().SetPosition(trader.Position() - TSVector{0, 0, FP(step) / 10});
      RunFrames(3);
    }
    ASSERT_FALSE(trader.IsEnableMove);
    clock.AdvanceNs(moment * 11'000'000);
    RunFrames(moment);
    BattleContext::Publish([](BattleContext& run) { run.iRoleID = Hero().IDType == ranger ? warden : ranger; });
    DoOnLogicCore([] { World().OnChangeHero(); });
    RunFrames(6);
    MoveHeroTo({0, 0, -25});
    EXPECT_TRUE(trader.IsEnableMove);
    trader.EnableMove(true);
  }
}

// The way out leads over the nearer end of the patrol, even if the person was walking to the other end.
TEST_F(TownTest, LeavesTheTownFromTheNearerEndOfThePatrol) {
  NPCEntity& trader = *AddNpc(2002);
  const TSVector start = trader.Position();
  trader.PatrolPosList = {start + TSVector{-9, 0, 0}, start + TSVector{-6, 0, 0}, start + TSVector{-3, 0, 0}, start};
  trader.OutDoorPosList = {start + TSVector{3, 0, 0}};
  trader.SetMoveState(NpcMoveState::Patrol);
  RunFrames(6);
  trader.SetMoveState(NpcMoveState::OutDoor);
  RunSeconds(1);
  EXPECT_GT(trader.Position().x, start.x);
}

// A speaker who is hidden no longer counts: he could never end his line.
TEST_F(TownTest, LetsOnePersonSpeakAtATime) {
  NPCEntity &trader = *AddNpc(2002), &traveller = *AddNpc(2001);
  std::set<int> speakers;
  for (int second = 0; second < 40; ++second) {
    RunSeconds(1);
    if (const NPCEntity* const speaker = TalkingNpc()) speakers.insert(speaker->IDType);
  }
  EXPECT_THAT(speakers, Contains(trader.IDType));
  BeginTalk(traveller);
  EXPECT_EQ(TalkingNpc(), &traveller);
  traveller.SetActive(false);
  EXPECT_FALSE(TalkingNpc());
  EXPECT_EQ(traveller.GoLogic->Layer(), CLayerMgr::Hide);  // nobody walks into a hidden person
}

TEST_F(TownTest, CreatesThePeopleAndTasksThatTheServerLists) {
  const auto people = Make<TMsgResQueryAllNpcBaseInfo>();
  for (const int id : {2004, 2001}) {
    people->vecBaseNpcInfo.push_back(Make<TBaseNpcInfo>());
    people->vecBaseNpcInfo.back()->iNpcID = id;
    people->vecBaseNpcInfo.back()->bVanish = id == 2004;
  }
  EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, people));
  const auto tasks = Make<TMsgResGetTaskInfo>();
  tasks->vecTaskData = {CreateTask(2)};
  EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_GET_TASK_INFO, tasks));
  RunFrames(6);
  EXPECT_FALSE(GetNpc(2004));
  ASSERT_TRUE(GetNpc(2001));
  const NPCEntity& traveller = *GetNpc(2001);
  MoveHeroBefore(traveller, 1.2_fp);
  Recorder::Take();
  PressContextButton();
  EXPECT_THAT(Recorder::Take(), Contains("opens NpcTaskPanel"));
}

// A person can take the finished task of somebody else, and then still offers his own.
TEST_F(TownTest, ShowsTheNextTaskWhenOneIsOver) {
  constexpr int gunsmiths = 4, traders = 3, trader = 2002;
  const NPCEntity& npc = *AddNpc(trader);
  const auto tasks = Make<TMsgResGetTaskInfo>();
  for (const int id : {gunsmiths, traders}) {
    tasks->vecTaskData.push_back(CreateTask(id));
    tasks->vecTaskData.back()->bTaskState = uint8_t(id == gunsmiths ? E_TASK_STATE_ALREADY : E_TASK_STATE_INITIALIZE);
  }
  NPCTask_Module::GetModule().SendReqGetTaskInfo();
  EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_GET_TASK_INFO, tasks));
  RunFrames(6);
  X2LBridge::Post(MLEvent_TaskStateToCurNPC{.NPCID = trader, .TaskInfo = tasks->vecTaskData[0]});
  RunFrames(6);
  EXPECT_EQ(npc.TaskInfo->iTaskId, traders);
}

TEST_F(TownTest, SkipsATaskThatTheTablesDoNotKnow) {
  constexpr int gone = 999, traders = 3, trader = 2002;
  const NPCEntity& npc = *AddNpc(trader);
  const auto tasks = Make<TMsgResGetTaskInfo>();
  tasks->vecTaskData = {CreateTask(traders), CreateTask(traders)};
  tasks->vecTaskData[0]->iTaskId = gone;
  NPCTask_Module::GetModule().SendReqGetTaskInfo();
  EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_GET_TASK_INFO, tasks));
  RunFrames(6);
  ASSERT_TRUE(npc.TaskInfo);
  EXPECT_EQ(npc.TaskInfo->iTaskId, traders);
}

// The camera leads a new player to the person with his first task. From then on, the person stays visible.
TEST_F(TownTest, HidesThePersonWithTheFirstTaskUntilTheCameraShowsHim) {
  const NPCEntity& traveller = *AddNpc(2001);
  ReceiveFirstTask();
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = false; });
  RunFrames(6);
  EXPECT_FALSE(traveller.IsActive);
  X2LBridge::Post(MLEvent_M2L_FirstTaskGuide{});
  RunSeconds(5);
  EXPECT_TRUE(traveller.IsActive);
  ReceiveFirstTask();
  EXPECT_TRUE(traveller.IsActive);
}

// After a run, the client still has the task list, and shows the town before the server has listed its people.
TEST_F(TownTest, ShowsThePersonWithTheFirstTaskAgainAfterARun) {
  AddNpc(2001);
  ReceiveFirstTask();
  EnterScene(&CGameBoot::EnterToBattle);
  CGameBoot::Instance()->EnterToLobby([] { App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby); });
  while (CGameBoot::Instance()->IsSwitching()) RunFrames();
  RunSeconds(2);
  ReceiveFirstTask();  // this reply comes before the person
  const NPCEntity& traveller = *AddNpc(2001);
  ReceiveFirstTask();
  RunSeconds(5);
  EXPECT_TRUE(traveller.IsActive);
}

TEST_F(TownTest, ShowsTheTravellerInARunEvenIfSheIsOnTour) {
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = true; });
  EnterScene(&CGameBoot::EnterToBattle);
  CreateTownEntity(ETypeEntity::NPC, 2001, Node::Create("place"));
  RunSeconds(1);
  EXPECT_TRUE(GetNpc(2001)->IsActive);
}

TEST_F(TownTest, ShowsAPictureOfTheWishInAHealthBar) {
  NPCHPSlider& bar = Node::Create("bar", MarlGameViewMgr::Get().UIRoot_Common()).Add<NPCHPSlider>();
  bar.SetTarget(Node::Create("person"), false);
  const Image& hint = bar.GetNode().Child("HintImg").Require<Image>();
  const auto usual = hint.material;
  bar.SetHintImage("Images/Npc/bread", true);
  EXPECT_EQ(hint.sprite->path, "Images/Npc/bread");
  EXPECT_NE(hint.material, usual);
  bar.SetHintImage("Images/Npc/bread", false);
  EXPECT_EQ(hint.material, usual);
  RunFrames();
  EXPECT_NE(bar.GetNode().local.position.x, 0);  // it follows the person
}

TEST_F(TownTest, HidesTheTravellerFromHerGiftUntilTheServerBringsHerBack) {
  NPCEntity* traveller = AddNpc(2001);
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = false; });
  MoveHeroBefore(*traveller, 1.2_fp);
  EXPECT_EQ(VisibleLabel(), "兔美美");
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = true; });
  X2LBridge::Post(LMEvent_TumeimeiStartToTour{.EntityID = 2001});  // even before she has started her patrol
  RunFrames(3);
  EXPECT_EQ(VisibleLabel(), "");  // the player can't talk to her
  RunSeconds(30);
  EXPECT_FALSE(traveller->IsActive);
  EnterTown();  // in a newly built town, she is still away
  traveller = AddNpc(2001);
  RunSeconds(4);
  EXPECT_FALSE(traveller->IsActive);
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = false; });
  X2LBridge::Post(MLEvent_NpcComeBackFromTour{.EntityID = 2001});
  RunSeconds(1);
  EXPECT_TRUE(traveller->IsActive);
  RunSeconds(20);
  EXPECT_EQ(traveller->GetMoveState(), NpcMoveState::Patrol);
}

TEST_F(TownTest, SellsFromAShelfAtTheSecondPress) {
  const auto merchant = Make<TBaseNpcInfo>();
  merchant->iNpcID = 2005;
  merchant->iLvl = 1;
  const auto people = Make<TMsgResQueryAllNpcBaseInfo>();
  people->vecBaseNpcInfo = {merchant};
  ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, people);
  const auto store = Make<TMsgResHHZStore>();  // HHZ: the merchant
  store->vecSaleID = {9001, 9002, 9003};
  EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_HHZ_STORE, store));
  RunFrames(6);
  const auto presses = [&](int shelf) {
    MoveHeroTo({0, 0, -25});
    MoveHeroBefore(*GetLobbyEntity(shelf));
    Recorder::Take();
    PressContextButton();
    PressContextButton();
    const auto done = Recorder::Take();
    ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_BUY_SALE_ITEM, Make<TMsgResBuySaleItem>());
    ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_HHZ_STORE, store);  // the same offers again
    return std::ranges::count(done, "sends TMsgReqBuySaleItem");
  };
  EXPECT_EQ(presses(50016), 1);
  EXPECT_EQ(presses(50017), 0);  // still locked at the merchant's level 1
  MoveHeroTo({0, 0, -25});
  MoveHeroBefore(*GetLobbyEntity(50016));
  PressContextButton();
  MoveHeroTo({0, 0, -25});  // when he comes back, the first press asks again
  EXPECT_EQ(presses(50016), 1);

  const auto restock = [&](int sale) {
    store->vecSaleID = {9001, sale, 9002};
    NPCTask_Module::GetModule().SendReqHHZStore();
    EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_HHZ_STORE, store));
    RunFrames(6);
  };
  MoveHeroTo({0, 0, -25});
  MoveHeroBefore(*GetLobbyEntity(50016));
  PressContextButton();
  restock(9003);
  Recorder::Take();
  PressContextButton();  // he was asked about the old offer: now he is asked about the new one
  EXPECT_THAT(Recorder::Take(), Not(Contains("sends TMsgReqBuySaleItem")));
  PressContextButton();
  EXPECT_THAT(Recorder::Take(), Contains("sends TMsgReqBuySaleItem"));

  MoveHeroTo({0, 0, -25});
  MoveHeroBefore(*GetLobbyEntity(50016));
  PressContextButton();
  restock(0);
  PressContextButton();
  EXPECT_FALSE(
      dynamic_cast<CLobbyObjEntity50015&>(*GetLobbyEntity(50016)).HeroInReach());  // the hero gets no button here
}

TEST_F(TownTest, RemovesTheDailyAwardBoxOnceItIsOpened) {
  const auto count = [&] { return World().GetEntities<CLobbyObjEntity50250>().size(); };
  const auto tell = [](int status) {  // of the award. 0: not taken yet
    const auto tour = Make<TMsgResGetTumeimeiNpcInfo>();
    tour->stTumeimeiInfo = Make<TTumeimeiInfo>();
    tour->stTumeimeiInfo->AwardStatus = uint8_t(status);
    tour->stTumeimeiInfo->vecDayAward = {Make<TItemInfo>()};
    NPCTask_Module::GetModule().SendGetTumeimeiNpcInfo();
    EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, tour));
  };
  tell(0);
  RunFrames(6);
  ASSERT_EQ(count(), 1u);
  MoveHeroBefore(*World().GetEntities<CLobbyObjEntity50250>()[0], 1.2_fp);
  EXPECT_EQ(VisibleLabel(), "每日奖励");
  PressContextButton();
  AdPopMoudle::GetModule().AnswerOffer(OptStatusEnum::NormalOpt);
  RunFrames(3);
  const auto award = Make<TMsgResGetNpcDayAward>();
  award->vecRewards = {Make<TItemInfo>()};
  EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_GET_NPC_DAY_AWARD, award));
  RunSeconds(1);
  EXPECT_EQ(count(), 1u);
  RunSeconds(2);
  EXPECT_EQ(count(), 0u);
  tell(0);  // the next day
  RunFrames(6);
  EXPECT_EQ(count(), 1u);
  tell(1);  // the answer that brought the award was lost
  RunSeconds(3);
  EXPECT_EQ(count(), 0u);
}

TEST_F(TownTest, StartsARunWithTheWeaponsFromTheTown) {
  constexpr int rifle = 80001, blade = 90001;
  Hero().WeaponComp->DestroyAllWeapon();
  for (const int id : {rifle, blade}) Hero().WeaponComp->OnPickWeapon(id);
  RunFrames(3);
  TeamUp_Module::GetModule().StartSoloRun();
  while (CGameBoot::Instance()->IsSwitching()) RunFrames();
  RunSeconds(2);
  std::set<int> carried;
  for (const auto& weapon : Hero().WeaponComp->WeaponList()) carried.insert(weapon->ID);
  EXPECT_THAT(carried, testing::ElementsAre(rifle, blade));
  EXPECT_EQ(Hero().WeaponComp->GetMainWeaponID(), blade);
}

TEST_F(TownTest, HasNoMoreEntitiesAfterManyRuns) {
  const auto count = [&] { return std::pair(World().EntitiesByID().size(), Node::Roots().size()); };
  const auto first = count();
  for (int run = 0; run < 20; ++run) {
    EnterScene(&CGameBoot::EnterToBattle);
    EnterTown();
  }
  EXPECT_EQ(count(), first);
  EXPECT_THAT(TakeFailures(), testing::IsEmpty());
}

}  // namespace
