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

constexpr int traveller = 2001, trader = 2002, musi = 2004, merchant = 2005;  // people
constexpr TSVector farFromAll{0, 0, -25};                                     // where the hero stands at nothing
constexpr FP talkDistance = 1.2_fp;  // from a person, or from the box with the daily award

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
    Node::Find("NetWorkMgr")->Destroy();  // the tests reply in the server's place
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
      clock.AdvanceNs(33'333'333);  // 30 rendered frames a second
      MLogicCore::RunUntilIdle();
      Engine::RunFrame();
      MLogicCore::RunUntilIdle();
    }
  }
  void RunSeconds(int count) { RunFrames(count * 30); }
  void AwaitBothCores() { RunFrames(6); }  // three logic frames: until each core has handled the other's events
  void EnterScene(void (CGameBoot::*scene)(CGameBoot::Action)) {
    (CGameBoot::Instance().Get()->*scene)({});
    while (CGameBoot::Instance()->IsSwitching()) RunFrames();
    RunSeconds(2);
  }
  void EnterTown() {
    EnterScene(&CGameBoot::EnterToLobby);
    // The windows that the tests open would cover the context button of the town's window. See PressContextButton().
    App_Panel::Instance().CloseWindow(PanelType::WindowID_Lobby);
    CControlBase::RemoveCache("Lobby_Control");
  }

  static WorldMgr& World() { return *WorldMgr::Get(); }
  static Player& Hero() { return *World().EntHost(); }
  void MoveHeroTo(TSVector place) {
    Hero().SetPosition(place + TSVector{0.2_fp, 0, 0});
    // He walks the last step, since things in reach only react to a hero who moves.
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
    const Weak<SkillBtns>& townButtons = MarlGameViewMgr::Get().SkillButtons;  // null: the town's window is closed
    SkillBtns& buttons = townButtons ? *townButtons : Node::Create("buttons").Add<SkillBtns>();
    Input::PointerDown(buttons[SkillBtns::Interaction].GetNode());
    Input::PointerUp();
    AwaitBothCores();
  }
  static std::string VisibleLabel() {  // the name label that the player sees; empty: none
    for (const ObjectNameLabel* const label : MarlGameViewMgr::Get().UIRoot_Common()->GetAllBelow<ObjectNameLabel>()) {
      if (label->GetNode().IsActive()) return label->GetNode().Child("Text_Name").Require<Text>().text;
    }
    return "";
  }
  NPCEntity* AddNpc(int id) {
    CreateTownEntity(ETypeEntity::NPC, id, *Node::Find("NPCPos/pos" + std::to_string(id)), GetPosPathList(id),
                     GetOutDoorPathList(id));
    AwaitBothCores();
    return GetNpc(id);
  }
  void ReceiveTasks(const Records<TUserTaskInfo>& tasks) {
    const auto reply = Make<TMsgResGetTaskInfo>();
    reply->vecTaskData = tasks;
    NPCTask_Module::GetModule().SendReqGetTaskInfo();
    EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_GET_TASK_INFO, reply));
    AwaitBothCores();
  }
  void ReceiveFirstTask() {  // of a new player, from the traveller
    constexpr int firstTask = 1;
    ReceiveTasks({CreateTask(firstTask)});
  }
};

TEST_F(TownTest, ShowsEachHousesNameAndOpensItsWindowAtAPress) {
  struct House {
    int id;
    const char *name, *result;  // the label; what the recorder notes
    FP distance = 1.6_fp;       // from the house's centre to the hero, who stands before its wall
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
                          // The board with the bounties. The tip says that it opens when its keeper likes the player.
                          {50018, "悬赏公告", "tip 与旅行者的好感度达到一级后开放"}};
  for (const House& house : houses) {
    SCOPED_TRACE(house.name);
    const BaseEntity* const object = GetLobbyEntity(house.id);
    ASSERT_TRUE(object);
    MoveHeroBefore(*object, house.distance);
    EXPECT_EQ(VisibleLabel(), house.name);
    Recorder::Take();
    PressContextButton();
    EXPECT_THAT(Recorder::Take(), Contains(house.result));
    EXPECT_EQ(VisibleLabel(), "");  // until the hero moves
  }
  MoveHeroTo(farFromAll);
  EXPECT_EQ(VisibleLabel(), "");
}

TEST_F(TownTest, UsesNothingDuringAVisitToAFriend) {
  constexpr int friendsBoard = 50004;
  const BaseEntity& board = *GetLobbyEntity(friendsBoard);
  MoveHeroBefore(board);
  TownContext::Publish([](TownContext& town) { town.isVisitingFriend = true; });
  RunFrames(3);
  Recorder::Take();
  PressContextButton();  // the button still shows the board's action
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
  NPCEntity& person = *AddNpc(trader);
  EXPECT_EQ(AddNpc(trader), &person);  // a second creation does nothing
  const TSVector start = person.Position();
  FP farthest;
  for (int second = 0; second < 10; ++second) {
    RunSeconds(1);
    farthest = Max(farthest, person.Position().DistanceTo(start));
  }
  EXPECT_GT(farthest, 3);
  MoveHeroBefore(person, talkDistance);
  EXPECT_EQ(VisibleLabel(), "胖哒");  // the trader's name
  const TSVector stopPosition = person.Position();
  RunSeconds(3);
  EXPECT_LT(person.Position().DistanceTo(stopPosition), 0.5_fp);
  PressContextButton();  // the trader has no task: nothing opens
  EXPECT_EQ(VisibleLabel(), "");
  RunSeconds(3);
  EXPECT_LT(person.Position().DistanceTo(stopPosition), 0.5_fp);
  MoveHeroTo(farFromAll);
  for (int second = 0; second < 15 && person.Position().DistanceTo(stopPosition) <= 1; ++second) RunSeconds(1);
  EXPECT_GT(person.Position().DistanceTo(stopPosition), 1);
  person.EnableMove(false);  // as while the window with his task is open
  const TSVector talkPosition = person.Position();
  RunSeconds(3);
  EXPECT_LT(person.Position().DistanceTo(talkPosition), 0.5_fp);
}

TEST_F(TownTest, CreatesAnAnimalWithAnyId) {
  constexpr int animal = 3020;  // ids from 3001 to 3999 are animals
  CreateTownEntity(ETypeEntity::NPCAnimal, animal, Node::Create("place"));
  RunFrames(3);
  EXPECT_TRUE(dynamic_cast<NPCAnimalEntity*>(GetNpc(animal)));
}

TEST_F(TownTest, DetachesPeopleFromAllTheirEventsWhenTheyAreDisposed) {
  constexpr int hen = 3001;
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
  NPCEntity& person = *AddNpc(trader);
  RunSeconds(3);
  for (int delay = 0; delay < 6; ++delay) {  // between the touch and the change, in frames
    SCOPED_TRACE(delay);
    for (int tenths = 30; tenths > 0 && person.IsEnableMove; --tenths) {  // the hero comes nearer, until they touch
      Hero().SetPosition(person.Position() - TSVector{0, 0, FP(tenths) / 10});
      RunFrames(3);
    }
    ASSERT_FALSE(person.IsEnableMove);
    clock.AdvanceNs(delay * 11'000'000);  // so the change also comes at different times of a logic frame
    RunFrames(delay);
    BattleContext::Publish([](BattleContext& run) { run.iRoleID = Hero().IDType == ranger ? warden : ranger; });
    DoOnLogicCore([] { World().OnChangeHero(); });
    AwaitBothCores();
    MoveHeroTo(farFromAll);
    EXPECT_TRUE(person.IsEnableMove);
    person.EnableMove(true);
  }
}

// On his way out, a person passes the nearer end of his patrol, even if he was walking to the other end.
TEST_F(TownTest, LeavesTheTownFromTheNearerEndOfThePatrol) {
  NPCEntity& person = *AddNpc(trader);
  const TSVector start = person.Position();
  person.PatrolPosList = {start + TSVector{-9, 0, 0}, start + TSVector{-6, 0, 0}, start + TSVector{-3, 0, 0}, start};
  person.OutDoorPosList = {start + TSVector{3, 0, 0}};
  person.SetMoveState(NpcMoveState::Patrol);
  AwaitBothCores();
  person.SetMoveState(NpcMoveState::OutDoor);
  RunSeconds(1);
  EXPECT_GT(person.Position().x, start.x);
}

TEST_F(TownTest, LetsOnePersonSpeakAtATime) {
  AddNpc(trader);
  NPCEntity& hiddenSpeaker = *AddNpc(traveller);
  std::set<int> speakers;
  for (int second = 0; second < 40; ++second) {
    RunSeconds(1);
    if (const NPCEntity* const speaker = TalkingNpc()) speakers.insert(speaker->IDType);
  }
  EXPECT_THAT(speakers, Contains(trader));

  BeginTalk(hiddenSpeaker);
  EXPECT_EQ(TalkingNpc(), &hiddenSpeaker);
  hiddenSpeaker.SetActive(false);
  EXPECT_FALSE(TalkingNpc());  // otherwise nobody could speak any more: the end of a hidden person's line never comes
  EXPECT_EQ(hiddenSpeaker.Body()->Layer(), CLayerMgr::Hide);  // nobody walks into a hidden person
}

TEST_F(TownTest, CreatesThePeopleAndTasksThatTheServerLists) {
  const auto people = Make<TMsgResQueryAllNpcBaseInfo>();
  for (const int id : {musi, traveller}) {
    const auto person = Make<TBaseNpcInfo>();
    person->iNpcID = id;
    person->bVanish = id == musi;
    people->vecBaseNpcInfo.push_back(person);
  }
  EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, people));
  constexpr int travellersTask = 2;
  const auto tasks = Make<TMsgResGetTaskInfo>();
  tasks->vecTaskData = {CreateTask(travellersTask)};
  EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_GET_TASK_INFO, tasks));
  AwaitBothCores();
  EXPECT_FALSE(GetNpc(musi));  // bVanish: not in the town
  ASSERT_TRUE(GetNpc(traveller));
  MoveHeroBefore(*GetNpc(traveller), talkDistance);
  Recorder::Take();
  PressContextButton();
  EXPECT_THAT(Recorder::Take(), Contains("opens NpcTaskPanel"));
}

// A person can take the finished task of somebody else, and then still offers his own.
TEST_F(TownTest, ShowsTheNextTaskWhenOneIsOver) {
  const NPCEntity& person = *AddNpc(trader);
  constexpr int gunsmithsTask = 4, tradersTask = 3;
  const auto finished = CreateTask(gunsmithsTask), offered = CreateTask(tradersTask);
  finished->bTaskState = E_TASK_STATE_ALREADY;
  offered->bTaskState = E_TASK_STATE_INITIALIZE;
  ReceiveTasks({finished, offered});
  X2LBridge::Post(MLEvent_TaskStateToCurNPC{.NPCID = trader, .TaskInfo = finished});
  AwaitBothCores();
  EXPECT_EQ(person.TaskInfo->iTaskId, tradersTask);
}

TEST_F(TownTest, SkipsATaskThatTheTablesDoNotKnow) {
  const NPCEntity& person = *AddNpc(trader);
  constexpr int unknownTask = 999, tradersTask = 3;
  const auto unknown = CreateTask(tradersTask), known = CreateTask(tradersTask);
  unknown->iTaskId = unknownTask;
  ReceiveTasks({unknown, known});
  ASSERT_TRUE(person.TaskInfo);
  EXPECT_EQ(person.TaskInfo->iTaskId, tradersTask);
}

// The camera leads a new player to the person with his first task. From then on, the person stays visible.
TEST_F(TownTest, HidesThePersonWithTheFirstTaskUntilTheCameraShowsHim) {
  const NPCEntity& person = *AddNpc(traveller);
  ReceiveFirstTask();
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = false; });
  AwaitBothCores();
  EXPECT_FALSE(person.IsActive);
  X2LBridge::Post(MLEvent_M2L_FirstTaskGuide{});  // the camera goes to the person
  RunSeconds(5);
  EXPECT_TRUE(person.IsActive);
  ReceiveFirstTask();
  EXPECT_TRUE(person.IsActive);
}

// After a run, the client still has the task list, and shows the town before the server has listed its people.
TEST_F(TownTest, ShowsThePersonWithTheFirstTaskAgainAfterARun) {
  AddNpc(traveller);
  ReceiveFirstTask();
  EnterScene(&CGameBoot::EnterToBattle);
  CGameBoot::Instance()->EnterToLobby([] { App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby); });
  while (CGameBoot::Instance()->IsSwitching()) RunFrames();
  RunSeconds(2);
  ReceiveFirstTask();  // this reply comes before the person
  const NPCEntity& person = *AddNpc(traveller);
  ReceiveFirstTask();
  RunSeconds(5);
  EXPECT_TRUE(person.IsActive);
}

TEST_F(TownTest, ShowsTheTravellerInARunEvenIfSheIsOnTour) {
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = true; });
  EnterScene(&CGameBoot::EnterToBattle);
  CreateTownEntity(ETypeEntity::NPC, traveller, Node::Create("place"));
  RunSeconds(1);
  EXPECT_TRUE(GetNpc(traveller)->IsActive);
}

TEST_F(TownTest, ShowsAPictureOfTheWishInAHealthBar) {
  NPCHPSlider& bar = Node::Create("bar", MarlGameViewMgr::Get().UIRoot_Common()).Add<NPCHPSlider>();
  bar.SetTarget(Node::Create("person"), false);
  const Image& hint = bar.GetNode().Child("HintImg").Require<Image>();
  const auto defaultMaterial = hint.material;
  constexpr const char* bread = "Images/Npc/bread";
  constexpr bool isGray = true;
  bar.SetHintImage(bread, isGray);
  EXPECT_EQ(hint.sprite->path, bread);
  EXPECT_NE(hint.material, defaultMaterial);
  bar.SetHintImage(bread, !isGray);
  EXPECT_EQ(hint.material, defaultMaterial);
  RunFrames();
  EXPECT_NE(bar.GetNode().local.position.x, 0);  // it follows the person
}

TEST_F(TownTest, HidesTheTravellerFromHerGiftUntilTheServerBringsHerBack) {
  NPCEntity* person = AddNpc(traveller);
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = false; });
  MoveHeroBefore(*person, talkDistance);
  EXPECT_EQ(VisibleLabel(), "兔美美");  // the traveller's name
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = true; });
  X2LBridge::Post(LMEvent_TumeimeiStartToTour{.EntityID = traveller});  // even before she has started her patrol
  RunFrames(3);
  EXPECT_EQ(VisibleLabel(), "");  // the player can't talk to her
  RunSeconds(30);
  EXPECT_FALSE(person->IsActive);
  EnterTown();  // in a newly built town, she is still away
  person = AddNpc(traveller);
  RunSeconds(4);
  EXPECT_FALSE(person->IsActive);
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = false; });
  X2LBridge::Post(MLEvent_NpcComeBackFromTour{.EntityID = traveller});
  RunSeconds(1);
  EXPECT_TRUE(person->IsActive);
  RunSeconds(20);
  EXPECT_EQ(person->GetMoveState(), NpcMoveState::Patrol);
}

TEST_F(TownTest, SellsFromAShelfAtTheSecondPress) {
  constexpr int secondShelf = 50016, thirdShelf = 50017;
  constexpr int offer1 = 9001, offer2 = 9002, offer3 = 9003, nothing = 0;  // rows of DT_SaleItem
  const auto person = Make<TBaseNpcInfo>();
  person->iNpcID = merchant;
  person->iLvl = 1;  // two shelves are open
  const auto people = Make<TMsgResQueryAllNpcBaseInfo>();
  people->vecBaseNpcInfo = {person};
  ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, people);
  const auto store = Make<TMsgResHHZStore>();  // HHZ: the merchant
  store->vecSaleID = {offer1, offer2, offer3};
  EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_HHZ_STORE, store));
  AwaitBothCores();
  const auto countPurchasesOfTwoPresses = [&](int shelf) {
    MoveHeroTo(farFromAll);
    MoveHeroBefore(*GetLobbyEntity(shelf));
    Recorder::Take();
    PressContextButton();
    PressContextButton();
    const auto events = Recorder::Take();
    ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_BUY_SALE_ITEM, Make<TMsgResBuySaleItem>());
    ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_HHZ_STORE, store);  // the same offers again
    return std::ranges::count(events, "sends TMsgReqBuySaleItem");
  };
  EXPECT_EQ(countPurchasesOfTwoPresses(secondShelf), 1);
  EXPECT_EQ(countPurchasesOfTwoPresses(thirdShelf), 0);  // still locked
  MoveHeroTo(farFromAll);
  MoveHeroBefore(*GetLobbyEntity(secondShelf));
  PressContextButton();
  MoveHeroTo(farFromAll);  // when the hero comes back, the first press asks again
  EXPECT_EQ(countPurchasesOfTwoPresses(secondShelf), 1);

  // The offer changes while the player is asked about the old one.
  const auto restockSecondShelf = [&](int sale) {
    store->vecSaleID = {offer1, sale, offer2};
    NPCTask_Module::GetModule().SendReqHHZStore();
    EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_HHZ_STORE, store));
    AwaitBothCores();
  };
  MoveHeroTo(farFromAll);
  MoveHeroBefore(*GetLobbyEntity(secondShelf));
  PressContextButton();
  restockSecondShelf(offer3);
  Recorder::Take();
  PressContextButton();  // asks about the new offer, since the player has only seen the question about the old one
  EXPECT_THAT(Recorder::Take(), Not(Contains("sends TMsgReqBuySaleItem")));
  PressContextButton();
  EXPECT_THAT(Recorder::Take(), Contains("sends TMsgReqBuySaleItem"));

  // The offer is gone, and there is no new one.
  MoveHeroTo(farFromAll);
  MoveHeroBefore(*GetLobbyEntity(secondShelf));
  PressContextButton();
  restockSecondShelf(nothing);
  PressContextButton();
  const auto& shelf = dynamic_cast<const MerchantShelf&>(*GetLobbyEntity(secondShelf));
  EXPECT_FALSE(shelf.HeroInReach());  // the hero gets no button here
}

TEST_F(TownTest, RemovesTheDailyAwardBoxOnceItIsOpened) {
  const auto countBoxes = [&] { return World().GetEntities<DailyAwardChest>().size(); };
  enum AwardStatus : uint8_t { notTaken, taken };
  const auto receiveStatus = [](AwardStatus status) {
    const auto reply = Make<TMsgResGetTumeimeiNpcInfo>();
    reply->stTumeimeiInfo = Make<TTumeimeiInfo>();
    reply->stTumeimeiInfo->AwardStatus = status;
    reply->stTumeimeiInfo->vecDayAward = {Make<TItemInfo>()};
    NPCTask_Module::GetModule().SendGetTumeimeiNpcInfo();
    EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_GET_TUMEIMEI_NPC_INFO, reply));
  };
  receiveStatus(notTaken);
  AwaitBothCores();
  ASSERT_EQ(countBoxes(), 1u);
  MoveHeroBefore(*World().GetEntities<DailyAwardChest>()[0], talkDistance);
  EXPECT_EQ(VisibleLabel(), "每日奖励");  // "daily award"
  PressContextButton();
  AdPopMoudle::GetModule().AnswerOffer(OptStatusEnum::NormalOpt);
  RunFrames(3);
  const auto award = Make<TMsgResGetNpcDayAward>();
  award->vecRewards = {Make<TItemInfo>()};
  EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_GET_NPC_DAY_AWARD, award));
  RunSeconds(1);  // the box still opens
  EXPECT_EQ(countBoxes(), 1u);
  RunSeconds(2);
  EXPECT_EQ(countBoxes(), 0u);
  receiveStatus(notTaken);  // the next day
  AwaitBothCores();
  EXPECT_EQ(countBoxes(), 1u);
  receiveStatus(taken);  // the reply with the award was lost
  RunSeconds(3);
  EXPECT_EQ(countBoxes(), 0u);
}

TEST_F(TownTest, StartsARunWithTheWeaponsFromTheTown) {
  constexpr int rifle = 80001, blade = 90001;
  Hero().WeaponComp->DestroyAllWeapon();
  for (const int id : {rifle, blade}) Hero().WeaponComp->OnPickWeapon(id);
  RunFrames(3);
  TeamUp_Module::GetModule().StartSoloRun();
  while (CGameBoot::Instance()->IsSwitching()) RunFrames();
  RunSeconds(2);
  std::set<int> weapons;
  for (const auto& weapon : Hero().WeaponComp->WeaponList()) weapons.insert(weapon->ID);
  EXPECT_THAT(weapons, testing::ElementsAre(rifle, blade));
  EXPECT_EQ(Hero().WeaponComp->GetMainWeaponID(), blade);
}

TEST_F(TownTest, HasNoMoreEntitiesAfterManyRuns) {
  const auto countAll = [&] { return std::pair(World().EntitiesByID().size(), Node::Roots().size()); };
  const auto countBefore = countAll();
  for (int run = 0; run < 20; ++run) {
    EnterScene(&CGameBoot::EnterToBattle);
    EnterTown();
  }
  EXPECT_EQ(countAll(), countBefore);
  EXPECT_THAT(TakeFailures(), testing::IsEmpty());
}

}  // namespace
