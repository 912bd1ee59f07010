// The town between two runs: houses, people, shelves, and the start of the next run. There is no server: the tests send
// its replies themselves. What needs the rules of a server is tested in living_town_test.cpp.
#include <gmock/gmock.h>

#include "app/lobby/tasks.h"
#include "battle/entity/facing.h"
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
#include "lobby/workshop/workshop_module.h"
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
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"
#include "view/controls/input_mono.h"
#include "view/controls/skill_btns.h"
#include "view/hud/event_name.h"
#include "view/marl_game_view_mgr.h"

using testing::Contains;
using testing::Not;

namespace {

constexpr int traveller = people::tumeimei;  // goes on tours, and gives the player a daily award
constexpr int trader = people::pangda;       // has a task
constexpr int merchant = people::diqi;       // sells what is on the shelves. Some messages call him HHZ
constexpr TSVector farFromAll{0, 0, -25};    // where the hero stands at nothing
constexpr FP talkDistance = 1.2_fp;          // near enough to a person, or to the box with the daily award

struct TownTest : testing::Test {
  ManualClock clock{0};
  Ref<Recorder> recorder;  // records windows, tips and messages

  TownTest() {
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};
    SceneLauncher::SelectThreadMode = eDemoThreadMode::LMN;  // all cores of the game run in this thread
    LoadSampleGame();
    RegisterScenes();
    BootWithoutLogin([this] { RunFrames(); });
    // A network without a connection: it only keeps the client's requests, and the tests reply in the server's place.
    Node::Find("NetWorkMgr")->Destroy();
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
    SceneLauncher::SelectThreadMode = eDemoThreadMode::L_M_N;  // the default: each core has its own thread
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
    controls.Enable = false;  // takes the direction from SetJoyDir(), and not from the keyboard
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
  void ReceiveTasks(const Records<TUserTaskInfo>& tasks) {  // the client requests them, and gets this reply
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
    if (house.result == std::string("opens WorkShopPanel")) {  // this window has the goods of one workshop
      EXPECT_STREQ(WorkShop_Module::NameOf(WorkShop_Module::GetModule().GetModuleData().CurrentType), house.name);
    }
    EXPECT_EQ(VisibleLabel(), "");  // until the hero moves
  }
}

TEST_F(TownTest, HidesAHousesNameWhenTheHeroWalksAway) {
  constexpr int ranch = 50003;
  MoveHeroBefore(*GetLobbyEntity(ranch));
  EXPECT_EQ(VisibleLabel(), "牧场");
  MoveHeroTo(farFromAll);
  EXPECT_EQ(VisibleLabel(), "");
}

TEST_F(TownTest, UsesNothingDuringAVisitToAFriend) {
  constexpr int friendsBoard = 50004;
  const BaseEntity& board = *GetLobbyEntity(friendsBoard);
  MoveHeroBefore(board);
  TownContext::Publish([](TownContext& town) { town.isVisitingFriend = true; });
  AwaitBothCores();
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

TEST_F(TownTest, CreatesAPersonOnce) {
  const NPCEntity* const person = AddNpc(trader);
  EXPECT_EQ(AddNpc(trader), person);  // each list of the server names him again
}

TEST_F(TownTest, PeopleWalkAboutAndStopForTheHero) {
  NPCEntity& person = *AddNpc(trader);
  // Returns how far he gets from his present position within this time.
  const auto measureWalk = [&](int seconds) {
    const TSVector start = person.Position();
    FP farthest;
    for (; seconds > 0; --seconds) {
      RunSeconds(1);
      farthest = Max(farthest, person.Position().DistanceTo(start));
    }
    return farthest;
  };
  EXPECT_GT(measureWalk(10), 3);
  MoveHeroBefore(person, talkDistance);
  EXPECT_EQ(VisibleLabel(), "胖哒");  // the trader's name
  EXPECT_LT(measureWalk(3), 0.5_fp);
  Recorder::Take();
  PressContextButton();
  EXPECT_THAT(Recorder::Take(), Not(Contains(testing::StartsWith("opens"))));  // he has no task for the player
  EXPECT_EQ(VisibleLabel(), "");
  EXPECT_LT(measureWalk(3), 0.5_fp);  // the hero still stands there
  MoveHeroTo(farFromAll);
  EXPECT_GT(measureWalk(15), 1);
  person.EnableMove(false);  // as while the window with his task is open
  EXPECT_LT(measureWalk(3), 0.5_fp);
}

TEST_F(TownTest, PeopleFaceTheirVisitor) {
  NPCEntity& person = *AddNpc(trader);
  const struct {
    NpcMoveState state;
    TSVector toHero;
    double heading;  // degrees
  } cases[] = {{NpcMoveState::Patrol, {0, 0, -talkDistance}, 180}, {NpcMoveState::Yell, {talkDistance, 0, 0}, 90}};
  for (const auto& [state, toHero, heading] : cases) {
    person.SetMoveState(state);
    MoveHeroTo(person.Position() + toHero);
    RunSeconds(1);
    EXPECT_NEAR(person.AttackCtrl->GetCurrentAngle().ToFloat(), heading, 20);
  }
}

TEST_F(TownTest, CreatesAnAnimalWithAnyId) {
  constexpr int animal = 3020;  // ids from 3001 to 3999 are animals, also those that the tables don't have
  CreateTownEntity(ETypeEntity::NPCAnimal, animal, Node::Create("place"));
  AwaitBothCores();
  EXPECT_TRUE(dynamic_cast<NPCAnimalEntity*>(GetNpc(animal)));
}

TEST_F(TownTest, DetachesPeopleFromAllEventsWhenTheyAreDisposed) {
  constexpr int hen = 3001;
  CreateTownEntity(ETypeEntity::NPCAnimal, hen, Node::Create("place"));
  AddNpc(traveller);
  // Detaches the person from all events of the main core, and returns how many there were.
  const auto detachAll = [](NPCEntity& npc) {
    constexpr int eventKeys = 1000;  // more than there are
    int count = 0;
    for (int key = 0; key < eventKeys; ++key) {
      count += X2LBridge::Instance()->DetachListener(eFakeEventIdDefs(key), &npc);
    }
    TakeFailures();  // there is one for each event that has no listener
    return count;
  };
  for (const int id : {traveller, hen}) {
    const Ref<NPCEntity> npc(GetNpc(id));
    npc->DisposeAll();
    EXPECT_EQ(detachAll(*npc), 0) << id;
  }
  EXPECT_GT(detachAll(*AddNpc(trader)), 0);
}

// A person whom the hero touches stands still until the hero steps back. If the player changes his hero, the old one is
// gone, and never steps back.
TEST_F(TownTest, LetsAPersonWalkOnWhenThePlayerChangesTheHeroWhoTouchedHim) {
  NPCEntity& person = *AddNpc(trader);
  for (int delay = 0; delay < 6; ++delay) {  // between the touch and the change, in frames
    SCOPED_TRACE(delay);
    for (int tenths = 30; tenths > 0 && person.IsEnableMove; --tenths) {  // the hero comes nearer, until they touch
      Hero().SetPosition(person.Position() - TSVector{0, 0, FP(tenths) / 10});
      RunFrames(3);
    }
    ASSERT_FALSE(person.IsEnableMove);
    // Adds 11 ms for each frame of the delay, so that the change also comes at different times of a logic frame.
    clock.AdvanceNs(delay * 11'000'000);
    RunFrames(delay);
    BattleContext::Publish(
        [](BattleContext& run) { run.iRoleID = Hero().IDType == heroes::ranger ? heroes::warden : heroes::ranger; });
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

  std::ranges::reverse(person.PatrolPosList);  // now he is near the first place of his patrol
  person.SetMoveState(NpcMoveState::Patrol);
  AwaitBothCores();
  person.SetMoveState(NpcMoveState::OutDoor);
  RunSeconds(2);
  EXPECT_GT(person.Position().x, start.x);
}

TEST_F(TownTest, LetsOnePersonSpeakAtATime) {
  for (const int id : {trader, traveller, merchant}) AddNpc(id);
  const auto countSpeakers = [] {
    return std::ranges::count_if(MarlGameViewMgr::Get().UIRoot_Common()->GetAllBelow<SpeechBubble>(),
                                 [](const SpeechBubble* bubble) { return bubble->GetNode().IsActive(); });
  };
  std::ptrdiff_t most = 0;
  for (int frame = 0; frame < 60 * 30; ++frame) {  // 60 s
    RunFrames();
    most = std::max(most, countSpeakers());
  }
  EXPECT_EQ(most, 1);
}

// Only one person speaks at a time, and a hidden person's line never ends by itself. Without this rule, all others
// would be silent from then on.
TEST_F(TownTest, EndsTheTalkOfAPersonWhoIsHidden) {
  NPCEntity& person = *AddNpc(traveller);
  BeginTalk(person);
  EXPECT_EQ(TalkingNpc(), &person);
  person.SetActive(false);
  EXPECT_FALSE(TalkingNpc());
  EXPECT_EQ(person.Body()->Layer(), CLayerMgr::Hide);  // nor does anybody walk into a hidden person
}

TEST_F(TownTest, CreatesThePeopleAndTasksThatTheServerLists) {
  const auto people = Make<TMsgResQueryAllNpcBaseInfo>();
  for (const int id : {people::musi, traveller}) {
    const auto person = Make<TBaseNpcInfo>();
    person->iNpcID = id;
    person->bVanish = id == people::musi;
    people->vecBaseNpcInfo.push_back(person);
  }
  EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, people));
  constexpr int travellersTask = 2;
  const auto tasks = Make<TMsgResGetTaskInfo>();
  tasks->vecTaskData = {CreateTask(travellersTask)};
  EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_GET_TASK_INFO, tasks));
  AwaitBothCores();
  EXPECT_FALSE(GetNpc(people::musi));  // bVanish: not in the town
  ASSERT_TRUE(GetNpc(traveller));
  MoveHeroBefore(*GetNpc(traveller), talkDistance);
  Recorder::Take();
  PressContextButton();
  EXPECT_THAT(Recorder::Take(), Contains("opens NpcTaskPanel"));
}

// The player may hand in a task to another person than the one who has given it. This person still offers his own task.
TEST_F(TownTest, ShowsTheNextTaskWhenOneIsOver) {
  const NPCEntity& person = *AddNpc(trader);
  constexpr int gunsmithsTask = 4, tradersTask = 3;
  const auto finished = CreateTask(gunsmithsTask), offered = CreateTask(tradersTask);
  finished->bTaskState = E_TASK_STATE_ALREADY;
  offered->bTaskState = E_TASK_STATE_INITIALIZE;
  ReceiveTasks({finished, offered});
  // The player has handed in the gunsmith's task here.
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

// The camera shows a new player the person with his first task: the traveller. From then on, she stays visible.
TEST_F(TownTest, HidesThePersonWithTheFirstTaskUntilTheCameraShowsHer) {
  const NPCEntity& person = *AddNpc(traveller);
  ReceiveFirstTask();
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = false; });  // so only the task can hide her
  AwaitBothCores();
  EXPECT_FALSE(person.IsActive);
  X2LBridge::Post(MLEvent_M2L_FirstTaskGuide{});  // the camera goes to the person
  RunSeconds(5);
  EXPECT_TRUE(person.IsActive);
  ReceiveFirstTask();
  EXPECT_TRUE(person.IsActive);
}

// The town's window starts the camera when the player sees the town. After a run, the client still has the list of
// tasks then, but no people yet. So the window has to start the camera once more, with the next list.
TEST_F(TownTest, ShowsThePersonWithTheFirstTaskAlsoIfSheComesLate) {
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

// In a run, the traveller may have a task for the player.
TEST_F(TownTest, ShowsTheTravellerInARunEvenIfSheIsOnTour) {
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = true; });
  EnterScene(&CGameBoot::EnterToBattle);
  CreateTownEntity(ETypeEntity::NPC, traveller, Node::Create("place"));
  RunSeconds(1);
  EXPECT_TRUE(GetNpc(traveller)->IsActive);
}

// This bar isn't used in the game. It shows what a person wants, in gray if the player can't give it.
TEST_F(TownTest, ShowsAPictureOfTheWishInAHealthBar) {
  NPCHPSlider& bar = Node::Create("bar", MarlGameViewMgr::Get().UIRoot_Common()).Add<NPCHPSlider>();
  const Image& hint = bar.GetNode().Child("HintImg").Require<Image>();
  const auto defaultMaterial = hint.material;
  constexpr const char* bread = "Images/Npc/bread";
  constexpr bool isGray = true;
  bar.SetHintImage(bread, isGray);
  EXPECT_EQ(hint.sprite->path, bread);
  EXPECT_NE(hint.material, defaultMaterial);
  bar.SetHintImage(bread, !isGray);
  EXPECT_EQ(hint.material, defaultMaterial);
}

TEST_F(TownTest, AHealthBarFollowsItsPerson) {
  NPCHPSlider& bar = Node::Create("bar", MarlGameViewMgr::Get().UIRoot_Common()).Add<NPCHPSlider>();
  Node& person = Node::Create("person");
  constexpr bool isOwnHero = true;
  bar.SetTarget(person, !isOwnHero);
  RunFrames();
  const float before = bar.GetNode().local.position.x;
  person.local.position.x += 1;
  RunFrames();
  EXPECT_GT(bar.GetNode().local.position.x, before);
}

TEST_F(TownTest, HidesTheTravellerDuringHerTour) {
  NPCEntity* person = AddNpc(traveller);
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = false; });
  MoveHeroBefore(*person, talkDistance);
  EXPECT_EQ(VisibleLabel(), "兔美美");  // the traveller's name
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = true; });
  X2LBridge::Post(LMEvent_TumeimeiStartToTour{.EntityID = traveller});  // even before she has started her patrol
  RunFrames(3);
  EXPECT_EQ(VisibleLabel(), "");  // the player can't talk to her
  RunSeconds(30);                 // until she has left the town
  EXPECT_FALSE(person->IsActive);
  EnterTown();  // in a newly built town, she is still away
  person = AddNpc(traveller);
  RunSeconds(4);
  EXPECT_FALSE(person->IsActive);
  TownContext::Publish([](TownContext& town) { town.isTravellerOnTour = false; });
  X2LBridge::Post(MLEvent_NpcComeBackFromTour{.EntityID = traveller});
  RunSeconds(1);
  EXPECT_TRUE(person->IsActive);
  RunSeconds(20);  // until she has come in through the gate
  EXPECT_EQ(person->GetMoveState(), NpcMoveState::Patrol);
}

// The merchant has three shelves. For a player with the first level of his friendship, two of them are open.
struct TownShelvesTest : TownTest {
  static constexpr int secondShelf = 50016, thirdShelf = 50017;
  static constexpr int offer1 = 9001, offer2 = 9002, offer3 = 9003, noOffer = 0;  // rows of DT_SaleItem
  TownShelvesTest() {
    const auto person = Make<TBaseNpcInfo>();
    person->iNpcID = merchant;
    person->iLvl = 1;
    const auto people = Make<TMsgResQueryAllNpcBaseInfo>();
    people->vecBaseNpcInfo = {person};
    ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, people);
    ReceiveOffers(offer1, offer2, offer3);
  }
  void ReceiveOffers(int first, int second, int third) {
    const auto store = Make<TMsgResHHZStore>();
    store->vecSaleID = {first, second, third};
    NPCTask_Module::GetModule().SendReqHHZStore();
    EXPECT_TRUE(ProtoController::HandleReply(E_MSG_ID::E_MSG_ID_HHZ_STORE, store));
    AwaitBothCores();
  }
  void GoToShelf(int shelf) {
    MoveHeroTo(farFromAll);
    MoveHeroBefore(*GetLobbyEntity(shelf));
  }
  bool BuysAtPress() {
    RunSeconds(1);  // a press that follows sooner may be ignored as a double tap
    Recorder::Take();
    PressContextButton();
    return std::ranges::count(Recorder::Take(), "sends TMsgReqBuySaleItem") == 1;
  }
};

TEST_F(TownShelvesTest, SellAtTheSecondPress) {
  GoToShelf(secondShelf);
  EXPECT_FALSE(BuysAtPress());  // only asks
  EXPECT_TRUE(BuysAtPress());
}

TEST_F(TownShelvesTest, SellNothingWhileTheyAreLocked) {
  GoToShelf(thirdShelf);
  EXPECT_FALSE(BuysAtPress());
  EXPECT_FALSE(BuysAtPress());
}

TEST_F(TownShelvesTest, AskAgainWhenTheHeroComesBack) {
  GoToShelf(secondShelf);
  EXPECT_FALSE(BuysAtPress());
  GoToShelf(secondShelf);
  EXPECT_FALSE(BuysAtPress());
  EXPECT_TRUE(BuysAtPress());
}

TEST_F(TownShelvesTest, AskAgainWhenTheOfferHasChanged) {
  GoToShelf(secondShelf);
  EXPECT_FALSE(BuysAtPress());
  ReceiveOffers(offer1, offer3, offer2);
  EXPECT_FALSE(BuysAtPress());
  EXPECT_TRUE(BuysAtPress());
}

TEST_F(TownShelvesTest, TakeTheButtonAwayWhenTheirOfferIsGone) {
  GoToShelf(secondShelf);
  PressContextButton();
  const auto& shelf = dynamic_cast<const MerchantShelf&>(*GetLobbyEntity(secondShelf));
  EXPECT_TRUE(shelf.HeroInReach());  // the hero whose button belongs to this shelf
  ReceiveOffers(offer1, noOffer, offer2);
  RunSeconds(1);
  PressContextButton();
  EXPECT_FALSE(shelf.HeroInReach());
}

// The server's message about the traveller's tour also tells whether the player has taken today's award.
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
  AdPopMoudle::GetModule().AnswerOffer(OptStatusEnum::NormalOpt);  // takes it without an ad
  AwaitBothCores();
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
  using weapons::pistol, weapons::blade;
  Hero().WeaponComp->DestroyAllWeapon();
  for (const int id : {pistol, blade}) Hero().WeaponComp->OnPickWeapon(id);
  AwaitBothCores();
  TeamUp_Module::GetModule().StartSoloRun();
  while (CGameBoot::Instance()->IsSwitching()) RunFrames();
  RunSeconds(2);
  std::set<int> weapons;
  for (const auto& weapon : Hero().WeaponComp->WeaponList()) weapons.insert(weapon->ID);
  EXPECT_THAT(weapons, testing::ElementsAre(pistol, blade));
  EXPECT_EQ(Hero().WeaponComp->GetMainWeaponID(), blade);  // still in his hand, since he took it last
}

TEST_F(TownTest, HasNoMoreEntitiesAfterManyRuns) {
  const auto countAll = [&] { return std::pair(World().EntitiesByID().size(), Node::Roots().size()); };
  const auto countBefore = countAll();
  for (int run = 0; run < 20; ++run) {
    EnterScene(&CGameBoot::EnterToBattle);
    EnterTown();
  }
  EXPECT_EQ(countAll(), countBefore);
}

}  // namespace
