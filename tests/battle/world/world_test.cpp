// The entities of a world, searches for them, their sides, and the heroes of players and teams.
#include "battle/world/world_mgr.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/assist_entity.h"
#include "battle/objects/cage.h"
#include "battle/skill/area_effects.h"
#include "battle/town/people.h"
#include "battle/world/battle_data.h"
#include "battle/world/physics_objects.h"
#include "proto/bag.h"
#include "proto/battle_items.h"
#include "proto/battle_room.h"
#include "proto/enums.h"
#include "proto/task.h"
#include "shell/app/layers.h"
#include "shell/events/battle.h"
#include "shell/events/network.h"
#include "shell/events/windows.h"
#include "support/level_run.h"
#include "support/sample_game.h"
#include "support/table_rows.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

using heroes::ranger;
using monsters::dummy;
constexpr int wall = 10000;  // its config id

struct WorldTest : testing::Test {
  Ref<MonsterEntity> Add(TSVector position) {
    return world.CreateEntity<MonsterEntity>(dummy, position, Rotation::identity);
  }
  static std::vector<int> IDsOf(const std::vector<Ref<Entity>>& entities) {
    std::vector<int> ids;
    for (const auto& entity : entities) ids.push_back(entity->ID);
    return ids;
  }
  LevelRun run;
  WorldMgr& world = run.World();
  const TSVector freePlace{5, 0, -5};  // in the first room
};

// --- entities come and go

// An entity that no system ticks. When it starts, it may create another guest.
struct Guest : BaseEntity {
  static Ref<Guest> Create() {
    constexpr int noConfigID = 0;
    return WorldMgr::Get()->CreateEntity<Guest>(noConfigID, {}, {});
  }
  void CallStart() override {
    startedIDs.push_back(ID);
    if (brings > 0) Create()->brings = brings - 1;
  }
  int brings = 0;  // how many guests come one after the other
  static inline std::vector<int> startedIDs;
};

TEST_F(WorldTest, StartsNewEntitiesInTheNextFrameUnlessTheyHaveEnded) {
  Guest::startedIDs.clear();
  const auto first = Guest::Create();
  first->brings = 2;  // they are created while others start, and start in the same frame
  const auto ended = Guest::Create();
  ended->DisposeAll();
  EXPECT_THAT(Guest::startedIDs, IsEmpty());
  run.Step();
  EXPECT_THAT(Guest::startedIDs, ElementsAre(first->ID, ended->ID + 1, ended->ID + 2));
  EXPECT_EQ(world.GetEntityByID(ended->ID), nullptr);
  EXPECT_EQ(world.GetEntityByID(first->ID), first.Get());
}

// Each kind of entities has a system that ticks it. A new kind without one would stand still.
TEST_F(WorldTest, ReportsEntitiesThatNoSystemTicksUnlessTheyNeedNoTicks) {
  const auto complaint = Contains(testing::HasSubstr("no system ticks"));
  ErrorLog log;
  Guest::Create();
  EXPECT_THAT(log.Take(), complaint);
  struct Hunter : MonsterEntity {};  // is ticked as its base class is
  EXPECT_TRUE(world.CreateEntity<Hunter>(dummy, freePlace, {}));
  const auto newWall = world.CreateEntityByTypeID(wall, ETypeEntity::Goods, {}, Rotation::identity);
  ASSERT_TRUE(newWall);
  EXPECT_TRUE(newWall->IsStatic);  // so it needs no ticks
  EXPECT_THAT(log.Take(), testing::Not(complaint));
}

TEST_F(WorldTest, KeepsAListOfEntitiesAsItWasWhenTheWorldChanges) {
  const auto noGuests = world.GetEntities<Guest>();
  const auto first = Guest::Create();
  const auto oneGuest = world.GetEntities<Guest>();
  const auto second = Guest::Create();
  first->DisposeAll();
  EXPECT_EQ(noGuests.size(), 0u);
  ASSERT_EQ(oneGuest.size(), 1u);
  EXPECT_EQ(oneGuest[0], first.Get());
  const auto newList = world.GetEntities<Guest>();
  ASSERT_EQ(newList.size(), 1u);
  EXPECT_EQ(newList[0], second.Get());
}

TEST_F(WorldTest, ListsEntitiesOnlyUnderTheirOwnClass) {
  world.CreateEntity<AssistCalledEntity>(dummy, freePlace, {}, &run.Hero());
  EXPECT_EQ(world.GetEntities<AssistCalledEntity>().size(), 1u);
  EXPECT_EQ(world.GetEntities<AssistEntity>().size(), 0u);  // the base class
}

// Many objects of a kind, such as all ores, have the same class. It is listed under one of their config ids.
TEST_F(WorldTest, FindsTheClassThatAConfigIdShares) {
  const std::pair<int, int> classIDs[] = {
      {10201, 10200}, {10299, 10200},  // obstacles
      {10300, 10300}, {10322, 10300},  // boxes
      {10305, 10304},                  // an ore
      {10850, 10800},                  // a box with a reward
      {10003, 10001}, {10098, 10002},  // a wall along z, and one along x
      {10100, 10100}                   // a tile of the floor has its own class
  };
  for (const auto& [id, classID] : classIDs) EXPECT_EQ(WorldMgr::GetTypeID(id), classID) << id;
  const auto wallAlongZ = world.CreateEntityByTypeID(10003, ETypeEntity::Goods, {}, Rotation::identity);
  EXPECT_EQ(wallAlongZ->IDType, 10003);
  EXPECT_EQ(wallAlongZ->ClassID, 10001);
}

TEST_F(WorldTest, ReportsConfigIdsWithoutAClass) {
  ErrorLog errors;
  // Monsters are created by CreateEntity<MonsterEntity>(), so none of their ids has a class here.
  EXPECT_FALSE(world.CreateEntityByTypeID(100101, ETypeEntity::Monster, {}, Rotation::identity));
  EXPECT_FALSE(world.CreateEntityByTypeID(10999, ETypeEntity::Goods, {}, Rotation::identity));
  EXPECT_THAT(errors.Take(),
              ElementsAre("CreateEntityByTypeID error entID:100101,type:100101",
                          "CreateEntityByTypeID error entID:10999,type:VIRuziVidod.CRoomObjGoodEntity10999"));
}

TEST_F(WorldTest, SavesTheNumberOfEntitiesAndGoesBackToASavedFrame) {
  const int frame = world.CurTick;
  world.TakeSnapShot(frame);
  const WorldState before = world.FrameStates().at(frame);
  EXPECT_EQ(before.CurFrame, frame);
  Add(freePlace)->DisposeAll();
  Add(freePlace);
  run.Step(2);
  world.TakeSnapShot(frame + 2);
  EXPECT_EQ(world.FrameStates().at(frame + 2).EntityCnt, before.EntityCnt + 1);
  EXPECT_EQ(world.CurTick, frame + 2);
  world.RollbackTo(frame);  // only changes the number of the frame. The entities stay
  EXPECT_EQ(world.CurTick, frame);
}

// --- who is near

// Four monsters around the hero, who stands in the first room.
struct NearbyTest : WorldTest {
  Player& hero = run.Hero();
  const TSVector here = hero.Position();
  const Ref<MonsterEntity> far = Add(here + TSVector{0, 0, 3}), left = Add(here + TSVector{-2, 0, 0}),
                           right = Add(here + TSVector{2, 0, 0}), dead = Add(here + TSVector{1, 0, 0});
  NearbyTest() { dead->SetIsDead(true); }
  Ref<Player> AddFriend(TSVector position) { return world.CreateEntity<Player>(ranger, position, {}); }
};

TEST_F(NearbyTest, FindsLivingEnemiesCloserThanTheRange) {
  const auto friendOfHero = AddFriend(here + TSVector{0, 0, -1});
  EXPECT_THAT(IDsOf(world.GetRoundEntities(hero, 3)), ElementsAre(left->ID, right->ID));  // `far` is at 3, not below 3
  EXPECT_THAT(IDsOf(world.GetRoundEntities(*left, 9)), ElementsAre(hero.ID, friendOfHero->ID));
}

TEST_F(NearbyTest, LeavesHiddenMonstersOut) {
  right->SetHide(true);
  EXPECT_THAT(IDsOf(world.GetRoundEntities(hero, 3)), ElementsAre(left->ID));
  constexpr BaseEntity* leavesOutNone = nullptr;
  EXPECT_THAT(IDsOf(world.GetRoundMonstersByPos(here, 4, leavesOutNone)), ElementsAre(left->ID, far->ID));
  right->SetHide(false);
  EXPECT_THAT(IDsOf(world.GetRoundEntities(hero, 3)), ElementsAre(left->ID, right->ID));
}

TEST_F(NearbyTest, SortsMonstersAroundAPlaceByTheirDistance) {
  constexpr BaseEntity* leavesOutNone = nullptr;
  const TSVector place = here + TSVector{0.5_fp, 0, 0};  // nearer to `right`
  EXPECT_THAT(IDsOf(world.GetRoundMonstersByPos(place, 4, leavesOutNone)), ElementsAre(right->ID, left->ID, far->ID));
  EXPECT_THAT(IDsOf(world.GetRoundMonstersByPos(place, 4, right.Get())), ElementsAre(left->ID, far->ID));
}

TEST_F(NearbyTest, AimsAtTheNearestMonsterAndOfTwoAtTheWeakerOne) {
  far->SetHPValue(1);
  right->SetHPValue(left->HPValue() - 1);
  EXPECT_EQ(world.FindTargetInRange(hero, 5), right.Get());
  EXPECT_EQ(world.FindTargetInRange(hero, 2), nullptr);  // both are at 2, not below 2
  right->Body()->SetLayer(CLayerMgr::Hide);
  EXPECT_EQ(world.FindTargetInRange(hero, 5), left.Get());
}

TEST_F(NearbyTest, FindsTheNearestFriendOfAMonster) {
  constexpr FP minDistance = 0, maxDistance = 9;
  EXPECT_EQ(world.FindTargetInRangeBySameType(*left, minDistance, maxDistance), far.Get());
}

TEST_F(NearbyTest, FindsHeroesForMonsters) {
  EXPECT_EQ(world.FindTargetInRange(*far, 9), nullptr);     // only heroes and their helpers aim in this way
  EXPECT_EQ(world.FindTargetThroughWalls(*far, 3), &hero);  // the hero is at 3, which is enough here
  const auto friendOfHero = AddFriend(here + TSVector{0, 0, -1});
  EXPECT_EQ(world.FindTargetThroughWalls(*far, 9), &hero);  // the nearest
  EXPECT_EQ(world.FindTarget(*far, 9), &hero);
  hero.IsInvisible = true;
  EXPECT_EQ(world.FindTargetThroughWalls(*far, 9), &hero);
  EXPECT_EQ(world.FindTarget(*far, 9), friendOfHero.Get());
}

TEST_F(NearbyTest, AimsAtMonstersBehindWallsOnlyIfAsked) {
  for (const auto& monster : {left, right}) monster->DisposeAll();
  EXPECT_FALSE(world.CheckHasObstacle(hero, *far));
  EXPECT_EQ(world.FindTargetInRange(hero, 9), far.Get());
  world.CreateEntityByTypeID(wall, ETypeEntity::Goods, here + TSVector{0, 0, 1.5_fp}, Rotation::identity);
  EXPECT_TRUE(world.CheckHasObstacle(hero, *far));
  EXPECT_EQ(world.FindTargetInRange(hero, 9), nullptr);
  EXPECT_EQ(world.FindTargetThroughWalls(hero, 9), far.Get());
}

// Monsters are often driven to a wall. The hero has to aim at them there, too.
TEST_F(NearbyTest, AimsAtAMonsterWithAWallRightBehindIt) {
  for (const auto& monster : {left, right}) monster->DisposeAll();
  const TSVector behind = far->Position() + TSVector{0, 0, 0.6_fp};  // its surface is 0.1 m behind the monster's middle
  world.CreateEntityByTypeID(wall, ETypeEntity::Goods, behind, Rotation::identity);
  EXPECT_EQ(world.FindTargetInRange(hero, 9), far.Get());
}

// --- sides and elements

TEST_F(WorldTest, RefusesBuffsOfElementsToWhichTheTargetIsImmune) {
  AddToSampleGame(R"(
[Buff_alone]
iID   iBuffID  iDizzyChance  sAttribute
9801  9801     0             "Att_Fire;5"
9802  9802     100           ""
9803  9803     99            "Att_Poison;1"
9804  9804     0             "Att_Poison;1|Att_Ice;1"
)");
  constexpr int none = 0, fire = 9801, stun = 9802, poison = 9803, poisonAndIce = 9804, unknown = 9899;
  const auto monster = Add(freePlace);
  const auto refusedBuffs = [&] {
    std::vector<int> buffs;
    for (const int buff : {none, fire, stun, poison, poisonAndIce, unknown}) {
      if (world.CheckImmuneElem(monster.Get(), buff)) buffs.push_back(buff);
    }
    return buffs;
  };
  CAttributeBase& attribute = *monster->DataEntity->attribute;
  EXPECT_THAT(refusedBuffs(), IsEmpty());
  attribute.ImmuneElemIce.AddValueCount(1);
  // A buff that stuns with a chance of 100 % counts as ice.
  EXPECT_THAT(refusedBuffs(), ElementsAre(stun, poisonAndIce));
  attribute.ImmuneElemFire.AddValueCount(1);
  EXPECT_THAT(refusedBuffs(), ElementsAre(fire, stun, poisonAndIce));
}

TEST_F(WorldTest, CountsFrozenMonstersForTheAchievementButNoImmuneOrDeadOnes) {
  constexpr int freezing = 9539;
  AddToSampleGame(TableRow("Buff_alone", {{"iBuffID", freezing}, {"sAttribute", "Att_Ice;1"}, {"iTime", 1000}}));
  const auto frozen = Add(freePlace), immune = Add(freePlace), dead = Add(freePlace);
  immune->DataEntity->attribute->ImmuneElemIce.AddValueCount(1);
  dead->BeHit({.num = 99, .bNeedFight = false});
  for (const auto& monster : {frozen, immune, dead}) world.SendBuff(monster.Get(), &run.Hero(), freezing);
  run.Step();
  const auto achievements = run.Take<LMEvent_AppearAchievement>();
  EXPECT_EQ(std::ranges::count(achievements, EN_ACHI_TYPE_FREEZE_COUNT, &LMEvent_AppearAchievement::Type), 1);
}

TEST_F(WorldTest, PutsBulletsAndAreasOnTheSideOfTheirOwner) {
  constexpr int nobody = 0, heroes = 1, monsters = 2, others = 3;  // the sides, as GetTeam() returns them
  constexpr int anyBullet = 1;
  const auto monster = Add(freePlace);
  const auto area = world.CreateEffect({.caller = monster.Get()});
  const auto bullet =
      world.CreateEntityByTypeID(anyBullet, ETypeEntity::Bullet, {}, Rotation::identity, {.owner = &run.Hero()});
  EXPECT_EQ(WorldMgr::GetTeam(bullet.Get()), heroes);
  EXPECT_EQ(WorldMgr::GetTeam(area.Get()), monsters);
  EXPECT_EQ(WorldMgr::GetTeam(Make<Guest>().Get()), others);
  EXPECT_EQ(WorldMgr::GetTeam(nullptr), nobody);
  EXPECT_EQ(WorldMgr::GetTeam(world.CreateEffect({}).Get()), nobody);  // an area of nobody
}

// --- the heroes of a team

constexpr int64_t ownAccount = LevelRun::uin;

// A team's battle. CreateTeam() creates the heroes, as the start of such a battle does.
struct TeamTest : WorldTest {
  TeamTest() {
    run.Hero().DisposeAll();  // the run has begun with a hero alone
    run.SetTeamBattle();
  }
  static Ref<TOnePVPRoomMemInfo> MakeMember(int64_t account, int number, int hero = ranger) {
    const auto member = Make<TOnePVPRoomMemInfo>();
    member->lMemGid = account;
    member->cMemPos = uint8_t(number);
    member->stPlayingInfo = Make<TPVPPlayingInfo>();
    member->stPlayingInfo->iPlayerID = hero;
    member->stPlayingInfo->nLvl = 1;
    return member;
  }
  void CreateTeam(std::vector<Ref<TOnePVPRoomMemInfo>> members) {
    const auto room = Make<TMsgResPVPEnterRoom>();
    room->PVPRoomMemInfo = std::move(members);
    run.ChangeContext([&](BattleContext& context) { context.room = room; });
    world.CreateTeamAllPlayer();
  }
  void CreateTeamOfThree() { CreateTeam({MakeMember(6, 1), MakeMember(ownAccount, 2), MakeMember(8, 3)}); }
  void Leave(int number) {  // of the member in his team
    const auto notice = Make<TNotifyPVPKickOff>();
    notice->MemPos = uint8_t(number);
    world.OnKickOffPlayer(*notice);
    run.Step();  // delivers the events
  }
};

TEST_F(TeamTest, CreatesNoHeroesWithoutARoom) {
  ErrorLog errors;
  world.CreateTeamAllPlayer();
  EXPECT_THAT(errors.Take(), ElementsAre("CreateTeamAllPlayer error "));
  EXPECT_TRUE(world.GetPlayers().empty());
}

TEST_F(TeamTest, HasAtMostFourMembers) {
  std::vector members{MakeMember(6, 1), MakeMember(7, 2), MakeMember(8, 3), MakeMember(9, 4), MakeMember(10, 5)};
  ErrorLog errors;
  CreateTeam(members);
  EXPECT_THAT(errors.Take(), ElementsAre("[WorldMgr] CreateTeamAllPlayer 角色数量超过最大值"));  // "too many heroes"
  EXPECT_TRUE(world.GetPlayers().empty());
  members.pop_back();
  CreateTeam(members);
  EXPECT_EQ(world.GetPlayers().size(), 4u);
}

TEST_F(TeamTest, PlacesTheHeroesAroundTheStartOfTheMap) {
  CreateTeamOfThree();
  const auto players = world.GetPlayers();
  ASSERT_EQ(players.size(), 3u);
  EXPECT_EQ(world.EntHost(), players[1]);
  // Relative to the start. CMapMgr moves them there.
  const TSVector places[] = {{4, 0, 0}, {2, 0, 2}, {2, 0, -2}};
  for (const int i : {0, 1, 2}) {
    EXPECT_EQ(players[std::size_t(i)]->Position(), places[i]);
    EXPECT_EQ(world.GetPlayerPos(i), places[i]);
  }
  EXPECT_EQ(world.GetPlayerPosByLobby(1), (TSVector{5, 0, 2}));  // the town has other places
}

TEST_F(TeamTest, GivesEachHeroTheItemsOfHisPlayer) {
  const auto slot = Make<TBagSlot>();
  slot->iItemID = items::axe, slot->iItemCount = 1, slot->shWear = 60;
  const auto profile = Make<TMemberInfo>();
  profile->uUin = 8;
  profile->stBagInfo = Make<TPlayerBagInfo>();
  profile->stBagInfo->vBagList = {slot};
  const auto profiles = Make<TMsgResGetMemberInfoBatch>();
  profiles->vecMemberInfo = {profile};
  run.ChangeContext([&](BattleContext& context) { context.profiles = profiles; });
  CreateTeamOfThree();
  EXPECT_THAT(world.GetPlayerByUin(8)->BattleData().GetItemList(),
              ElementsAre(PropData{.Numebr = 1, .IiD = items::axe, .Wear = 60}));
  EXPECT_THAT(world.GetPlayerByUin(6)->BattleData().GetItemList(), IsEmpty());
}

TEST_F(TeamTest, KnowsWhoIsTheLastToLive) {
  CreateTeamOfThree();
  const auto players = world.GetPlayers();
  players[0]->SetIsDead(true);
  EXPECT_FALSE(world.IsLastLifePlayer(*players[1]));  // the third one lives, too
  players[2]->SetIsDead(true);
  EXPECT_TRUE(world.IsLastLifePlayer(*players[1]));
  EXPECT_FALSE(world.IsLastLifePlayer(*players[0]));  // he is dead
  EXPECT_FALSE(world.AllPlayerIsDead());
  players[1]->SetIsDead(true);
  EXPECT_TRUE(world.AllPlayerIsDead());
}

TEST_F(TeamTest, RemovesAMemberWhoLeaves) {
  CreateTeamOfThree();
  constexpr int unknownMember = 9, otherMember = 3, ownNumber = 2;
  Leave(unknownMember);
  EXPECT_EQ(world.GetPlayers().size(), 3u);
  Leave(otherMember);
  EXPECT_EQ(world.GetPlayers().size(), 2u);
  EXPECT_FALSE(world.GetPlayerByUin(8));
  EXPECT_THAT(run.Take<NMEvent_UDPOffLine>(), IsEmpty());
  Leave(ownNumber);
  EXPECT_FALSE(world.GetPlayerByUin(ownAccount));
  EXPECT_THAT(run.Take<NMEvent_UDPOffLine>(), SizeIs(1));  // the battle has ended for the player at this device
}

TEST_F(TeamTest, MeetsWeakerMonstersWhenMembersHaveLeft) {
  const auto lifeOfNewMonster = [&] { return Add(freePlace)->HPMaxValue(); };
  const int64_t lifeAgainstOne = lifeOfNewMonster();
  CreateTeamOfThree();
  const int64_t lifeAgainstThree = lifeOfNewMonster();
  EXPECT_GT(lifeAgainstThree, lifeAgainstOne);
  world.GetPlayerByUin(6)->SetIsDead(true);
  EXPECT_EQ(lifeOfNewMonster(), lifeAgainstThree);  // he may be revived
  Leave(1);
  EXPECT_LT(lifeOfNewMonster(), lifeAgainstThree);
  Leave(3);
  EXPECT_EQ(lifeOfNewMonster(), lifeAgainstOne);
}

TEST_F(TeamTest, PlaysWithoutAMemberWhoHasNoHero) {
  const auto memberWithoutHero = Make<TOnePVPRoomMemInfo>();
  ErrorLog errors;
  CreateTeam({memberWithoutHero, MakeMember(8, 2)});
  EXPECT_THAT(errors.Take(), ElementsAre("CreateTeamAllPlayer error "));
  EXPECT_EQ(world.GetPlayers().size(), 1u);
  EXPECT_TRUE(world.GetPlayerByUin(8));
}

// A friend may have a newer client, with heroes that this one doesn't have.
constexpr int unknownHero = 1999, defaultHero = heroes::warden;

TEST_F(TeamTest, ReplacesAnUnknownHeroByTheDefaultOne) {
  CreateTeam({MakeMember(8, 1, unknownHero), MakeMember(9, 2)});
  EXPECT_EQ(world.GetPlayerByUin(8)->IDType, defaultHero);
  EXPECT_EQ(world.GetPlayerByUin(9)->IDType, ranger);
}

// --- people whom the player meets for a task

struct GuestsForTasks : WorldTest {
  GuestsForTasks() {
    AddToSampleGame(TableRow("TaskInfo", {{"iID", 9}, {"iTaskId", 9}, {"iNpcCompleteID", people::tumeimei}}));
  }
  static Ref<TUserTaskInfo> MakeTask(const char* place) {  // should be the number of a map, and that of a kind of rooms
    const auto desire = Make<TSimpleDesire>();
    desire->iCommonId = E_TASK_TARGET_DIALOG;
    desire->sJumpTo = place;
    const auto task = Make<TUserTaskInfo>();
    task->iTaskId = 9, task->bTaskState = E_TASK_STATE_PROGRESS, task->vecDesire = {desire};
    return task;
  }
};

TEST_F(GuestsForTasks, ATaskThatNamesNoPlaceIsReported) {
  run.ChangeContext([](BattleContext& context) { context.tasks = {MakeTask("1;hall")}; });
  ErrorLog errors;
  constexpr bool isTeam = false;
  world.CreateDynamicNpc(isTeam);
  EXPECT_THAT(errors.Take(), ElementsAre("hall is no whole number in the cell 1;hall"));
}

TEST_F(GuestsForTasks, ComeOnlyWhileTheirTaskIsRunning) {
  const auto task = MakeTask("1;0");
  run.ChangeContext([&](BattleContext& context) { context.tasks = {task}; });
  for (const auto state : {E_TASK_STATE_FINISHED, E_TASK_STATE_PROGRESS}) {
    task->bTaskState = uint8_t(state);
    constexpr bool isTeam = false;
    world.CreateDynamicNpc(isTeam);
    EXPECT_EQ(GetNpc(people::tumeimei) != nullptr, state == E_TASK_STATE_PROGRESS);
  }
}

TEST_F(GuestsForTasks, InATeamOnlyTheTasksOfItsCaptainCount) {
  const auto captain = Make<TOnePVPRoomMemInfo>();
  captain->lMemGid = ownAccount;
  const auto room = Make<TMsgResPVPEnterRoom>();
  room->PVPRoomMemInfo = {captain};
  const auto profile = Make<TMemberInfo>();
  profile->uUin = ownAccount, profile->vecTaskData = {MakeTask("1;tower")};
  const auto profiles = Make<TMsgResGetMemberInfoBatch>();
  profiles->vecMemberInfo = {profile};
  run.ChangeContext([&](BattleContext& context) {
    context.room = room, context.profiles = profiles, context.tasks = {MakeTask("1;cellar")};
  });
  ErrorLog errors;
  constexpr bool isTeam = true;
  world.CreateDynamicNpc(isTeam);
  EXPECT_THAT(errors.Take(), ElementsAre("tower is no whole number in the cell 1;tower"));
}

TEST_F(GuestsForTasks, WaitOnTheirMapAlsoIfOthersWaitOnLaterOnes) {
  const auto makeTask = [](int id, E_TASK_TARGET_TYPE kind, const char* place, int person) {
    AddToSampleGame(TableRow("TaskInfo", {{"iID", id}, {"iTaskId", id}, {"iNpcCompleteID", person}}));
    const auto task = MakeTask(place);
    task->iTaskId = id, task->vecDesire[0]->iCommonId = kind;
    return task;
  };
  const Records<TUserTaskInfo> tasks = {makeTask(21, E_TASK_TARGET_DIALOG, "2;0", people::traveller),
                                        makeTask(22, E_TASK_TARGET_DIALOG, "3;0", people::musi),
                                        makeTask(23, E_TASK_TARGET_RESCUE, "2;1", people::pangda),
                                        makeTask(24, E_TASK_TARGET_RESCUE, "3;1", people::xiaofei)};
  run.ChangeContext([&](BattleContext& context) { context.tasks = tasks; });
  constexpr bool isTeam = false;
  world.CreateDynamicNpc(isTeam);
  constexpr bool isFirstMap = true;  // without the 0.7 s in which the heroes vanish
  run.Map().GotoNextMap(isFirstMap);
  ASSERT_EQ(run.Map().CurMapIndex, 2);

  EXPECT_TRUE(GetNpc(people::traveller));
  EXPECT_FALSE(GetNpc(people::musi));
  const auto cages = world.GetEntities<PrisonerCage>(ObjectIds::cage);
  ASSERT_THAT(cages, SizeIs(1));
  EXPECT_EQ(cages[0]->NpcID, people::pangda);
  EXPECT_EQ(cages[0]->BattleInTask, tasks[2]);
}

// --- heroes walk into the town

// The hero of a friend waits at the gate for a second. Each hero walks to a free place in 3 s. The four places are in a
// row along x. Friends are called by their accounts: 8, 9 and 10.
struct TownEntryTest : WorldTest {
  TownEntryTest() {
    run.Step(3.9s);  // the own hero has faded in, and can move
    run.ChangeContext([](BattleContext& context) { context.scene = ESceneState::Lobby, context.isInTeamRoom = true; });
  }
  static constexpr bool ownHero = true, aFriend = false, comes = true, leaves = false;
  static constexpr int notNeeded = 0;
  void OwnHeroWalksIn() { world.EntityBirth(ownHero, notNeeded, gate, notNeeded, comes); }
  void FriendWalksIn(int64_t account, int hero = ranger) { world.EntityBirth(aFriend, hero, gate, account, comes); }
  void FriendLeaves(int64_t account) { world.EntityBirth(aFriend, notNeeded, gate, account, leaves); }
  static bool StandsAt(const Player& player, FP x, FP lastStep = 0.05_fp) {  // he stops before it
    return player.Position().DistanceTo({x, 0, -1.65_fp}) < lastStep;
  }
  static constexpr Duration waitAtGate = 0.99s, untilAllHaveArrived = 4.95s;
  static constexpr FP firstPlace = 5, secondPlace = 6.3_fp, thirdPlace = 7.6_fp, fourthPlace = 8.9_fp;  // x
  const TSVector gate{5, 0, -5};
};

TEST_F(TownEntryTest, GivesEachFriendAPlaceOfHisOwn) {
  Player& hero = run.Hero();
  OwnHeroWalksIn();
  EXPECT_FALSE(hero.AllowMove() || hero.AllowAttack);  // until he has arrived
  FriendWalksIn(8);
  FriendWalksIn(9);
  FriendWalksIn(9);  // has no effect: he is here already
  EXPECT_EQ(world.GetPlayers().size(), 3u);
  const Ref<Player> friends[] = {Ref(world.GetPlayerByUin(8)), Ref(world.GetPlayerByUin(9))};
  run.Step(waitAtGate);
  EXPECT_EQ(friends[0]->Position(), gate);
  run.Step(untilAllHaveArrived - waitAtGate);
  EXPECT_TRUE(hero.AllowMove() && friends[0]->AllowMove() && friends[1]->AllowAttack);
  EXPECT_TRUE(StandsAt(hero, firstPlace));
  EXPECT_TRUE(StandsAt(*friends[0], secondPlace));
  EXPECT_TRUE(StandsAt(*friends[1], thirdPlace));
}

TEST_F(TownEntryTest, GivesThePlaceOfAFriendWhoHasLeftToTheNextOne) {
  OwnHeroWalksIn();
  FriendWalksIn(8);
  FriendWalksIn(9);
  run.Step(untilAllHaveArrived);
  FriendLeaves(8);
  FriendWalksIn(8);  // he comes back while his old hero still fades, and leaves again
  FriendLeaves(8);
  FriendWalksIn(10);
  run.Step(untilAllHaveArrived);
  EXPECT_FALSE(world.GetPlayerByUin(8));
  EXPECT_TRUE(StandsAt(*world.GetPlayerByUin(10), secondPlace));
}

TEST_F(TownEntryTest, LetsAFriendComeBackWhileHisOldHeroFades) {
  FriendWalksIn(8);
  const Ref<Player> oldHero(world.GetPlayerByUin(8));
  FriendLeaves(8);
  FriendWalksIn(8);
  run.Step(untilAllHaveArrived);
  EXPECT_TRUE(oldHero->IsRemoved());
  EXPECT_TRUE(world.GetPlayerByUin(8));
}

// When the player changes his hero, the new one walks in, too.
TEST_F(TownEntryTest, KeepsAllPlacesWhenThePlayerChangesHisHero) {
  OwnHeroWalksIn();
  for (const int64_t account : {8, 9}) FriendWalksIn(account);
  for (int change = 0; change < 3; ++change) OwnHeroWalksIn();
  FriendWalksIn(10);
  run.Step(untilAllHaveArrived);
  EXPECT_TRUE(StandsAt(run.Hero(), firstPlace));
  EXPECT_TRUE(StandsAt(*world.GetPlayerByUin(8), secondPlace));
  EXPECT_TRUE(StandsAt(*world.GetPlayerByUin(9), thirdPlace));
  EXPECT_TRUE(StandsAt(*world.GetPlayerByUin(10), fourthPlace, 0.06_fp));  // his steps are the longest
}

TEST_F(TownEntryTest, ReplacesAnUnknownHeroByTheDefaultOne) {
  FriendWalksIn(10, unknownHero);
  EXPECT_EQ(world.GetPlayerByUin(10)->IDType, defaultHero);
  run.Step(untilAllHaveArrived);
  EXPECT_TRUE(world.GetPlayerByUin(10)->AllowMove());
}

// --- the start of a world

// The player sees the loading screen until LMEvent_OnBattleInited comes. Without it he could not even leave the battle.
TEST(World, ReportsItsStartEvenWithoutAMapOrAHero) {
  const auto errorsOfStart = [](const std::function<void()>& prepare) {
    ErrorLog errors;
    LevelRun run(prepare);
    run.Step(3);
    EXPECT_THAT(run.Take<LMEvent_OnBattleInited>(), SizeIs(1));
    return errors.Take();
  };
  const auto damageMap = [] { Assets::AddFile(LevelRun::mapA, "no map"); };
  const auto emptyTables = [] { LoadConfig(""); };
  EXPECT_THAT(errorsOfStart(damageMap),
              Contains(std::string(LevelRun::mapA) + ": damaged XML at byte 6: No document element found"));
  EXPECT_THAT(errorsOfStart(emptyTables), Contains("CDT_Character_Char GetItemByID Error 1101"));
}

}  // namespace
