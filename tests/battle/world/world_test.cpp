// The entities of a world, searches for them, their sides, and the heroes of players and teams.
#include "battle/world/world_mgr.h"

#include <gmock/gmock.h>

#include "battle/combat/entity_data.h"
#include "battle/entity/assist_entity.h"
#include "battle/skill/area_effects.h"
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
#include "support/level_run.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

constexpr int dummy = 119999;                        // a monster that does nothing
constexpr int firstHero = 1001, defaultHero = 1101;  // config ids
constexpr int64_t ownAccount = 7;                    // that of LevelRun

struct WorldTest : testing::Test {
  WorldTest() { run.Step(3.9s); }  // the hero has appeared by then, and can move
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
  const TSVector freePlace{5, 0, -5};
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

TEST_F(WorldTest, ReportsEntitiesThatNoSystemTicksUnlessTheyNeedNoTicks) {
  const auto complaint = Contains(testing::HasSubstr("no system ticks"));
  ErrorLog log;
  Guest::Create();
  EXPECT_THAT(log.Take(), complaint);
  struct Hunter : MonsterEntity {};  // is ticked as its base class is
  world.CreateEntity<Hunter>(dummy, freePlace, {});
  constexpr int wall = 10000;
  world.CreateEntityByTypeID(wall, ETypeEntity::Goods, {}, Rotation::identity);
  EXPECT_THAT(log.Take(), testing::Not(complaint));
}

TEST_F(WorldTest, ReturnsListsOfExactlyOneClassThatNeverChange) {
  const auto noGuests = world.GetEntities<Guest>();
  const auto first = Guest::Create();
  const auto oneGuest = world.GetEntities<Guest>();
  Guest::Create();
  EXPECT_EQ(noGuests.size(), 0u);
  EXPECT_EQ(oneGuest.size(), 1u);
  first->DisposeAll();
  EXPECT_EQ(oneGuest[0], first.Get());
  EXPECT_EQ(world.GetEntities<Guest>().size(), 1u);  // a new list has only the second guest

  world.CreateEntity<AssistCalledEntity>(dummy, freePlace, {}, &run.Hero());
  EXPECT_EQ(world.GetEntities<AssistEntity>().size(), 0u);  // the base class
  EXPECT_EQ(world.GetEntities<AssistCalledEntity>().size(), 1u);
}

TEST_F(WorldTest, FindsTheClassThatAConfigIdShares) {
  const std::pair<int, int> shared[] = {
      {10201, 10200}, {10299, 10200},  // obstacles
      {10300, 10300}, {10322, 10300},  // boxes
      {10305, 10304},                  // an ore
      {10850, 10800},                  // a box with a reward
      {10003, 10001}, {10098, 10002},  // a wall along z, and one along x
      {10100, 10100}                   // a tile of the floor shares none
  };
  for (const auto& [id, classID] : shared) EXPECT_EQ(WorldMgr::GetTypeID(id), classID) << id;
  const auto wall = world.CreateEntityByTypeID(10003, ETypeEntity::Goods, {}, Rotation::identity);
  EXPECT_EQ(wall->IDType, 10003);
  EXPECT_EQ(wall->ClassID, 10001);
}

TEST_F(WorldTest, ReportsConfigIdsWithoutAClass) {
  ErrorLog errors;
  EXPECT_FALSE(world.CreateEntityByTypeID(100101, ETypeEntity::Monster, {}, Rotation::identity));  // no monster has one
  EXPECT_FALSE(world.CreateEntityByTypeID(10999, ETypeEntity::Goods, {}, Rotation::identity));
  EXPECT_THAT(errors.Take(),
              ElementsAre("CreateEntityByTypeID error entID:100101,type:100101",
                          "CreateEntityByTypeID error entID:10999,type:VIRuziVidod.CRoomObjGoodEntity10999"));
}

TEST_F(WorldTest, SavesTheNumberOfEntitiesInAFrame) {
  const int frame = world.CurTick;
  world.TakeSnapShot(frame);
  const WorldState before = world.FrameStates().at(frame);
  EXPECT_EQ(before.CurFrame, frame);
  Add(freePlace)->DisposeAll();
  Add(freePlace);
  run.Step(2);
  world.TakeSnapShot(frame + 2);
  EXPECT_EQ(world.FrameStates().at(frame + 2).EntityCnt, before.EntityCnt + 1);
  world.RollbackTo(frame);
  EXPECT_EQ(world.CurTick, frame);
}

// --- who is near

// Four monsters around the hero.
struct NearbyTest : WorldTest {
  Player& hero = run.Hero();
  const TSVector here = hero.Position();
  const Ref<MonsterEntity> far = Add(here + TSVector{0, 0, 3}), left = Add(here + TSVector{-2, 0, 0}),
                           right = Add(here + TSVector{2, 0, 0}), dead = Add(here + TSVector{1, 0, 0});
  NearbyTest() {
    run.Step();
    // The step may have moved them.
    far->SetPosition(here + TSVector{0, 0, 3});
    left->SetPosition(here + TSVector{-2, 0, 0});
    right->SetPosition(here + TSVector{2, 0, 0});
    dead->SetPosition(here + TSVector{1, 0, 0});
    dead->SetIsDead(true);
  }
};

TEST_F(NearbyTest, FindsLivingEnemiesCloserThanTheRange) {
  EXPECT_THAT(IDsOf(world.GetRoundEntities(hero, 3)), ElementsAre(left->ID, right->ID));  // `far` is at 3, not below 3
  EXPECT_THAT(IDsOf(world.GetRoundEntities(*left, 3)), ElementsAre(hero.ID));
}

TEST_F(NearbyTest, SortsMonstersAroundAPlaceByTheirDistance) {
  constexpr BaseEntity* leavesOutNone = nullptr;
  EXPECT_THAT(IDsOf(world.GetRoundMonstersByPos(here, 4, leavesOutNone)), ElementsAre(left->ID, right->ID, far->ID));
  EXPECT_THAT(IDsOf(world.GetRoundMonstersByPos(here, 4, left.Get())), ElementsAre(right->ID, far->ID));
}

TEST_F(NearbyTest, AimsAtTheNearestMonsterAndOfTwoAtTheWeakerOne) {
  right->SetHPValue(left->HPValue() - 1);
  EXPECT_EQ(world.FindTargetInRange(hero, 5), right.Get());
  EXPECT_EQ(world.FindTargetInRange(hero, 2), nullptr);
  right->Body()->SetLayer(CLayerMgr::Hide);
  EXPECT_EQ(world.FindTargetInRange(hero, 5), left.Get());
  constexpr FP minDistance = 0, maxDistance = 9;
  // A monster looks for monsters.
  EXPECT_EQ(world.FindTargetInRangeBySameType(*left, minDistance, maxDistance), far.Get());
}

TEST_F(NearbyTest, FindsHeroesForMonsters) {
  EXPECT_EQ(world.FindTargetInRange(*far, 3), nullptr);     // only for heroes and their helpers
  EXPECT_EQ(world.FindTargetThroughWalls(*far, 3), &hero);  // 3 is enough to find a hero
  const auto friendOfHero = world.CreateEntity<Player>(firstHero, here + TSVector{0, 0, -1}, {});
  EXPECT_EQ(world.FindTargetThroughWalls(*far, 9), friendOfHero.Get());  // the last hero, not the nearest
  EXPECT_EQ(world.FindTarget(*far, 9), &hero);                           // the nearest
}

TEST_F(NearbyTest, SeesWallsBetweenTwoEntities) {
  EXPECT_FALSE(world.CheckHasObstacle(hero, *far));
  far->SetPosition(here + TSVector{0, 0, 40});  // outside of the room
  EXPECT_TRUE(world.CheckHasObstacle(hero, *far));
}

// --- sides and elements

TEST_F(WorldTest, RefusesBuffsOfElementsToWhichTheTargetIsImmune) {
  AddToSampleGame(R"(
[Buff_alone]
iID   iBuffID  iDizzyChance  sAttribute
9801  9801     0             "Att_Fire;5"
9802  9802     100           ""
9803  9803     99            "Att_Poison;1|Att_Ice;1"
)");
  constexpr int none = 0, fire = 9801, stun = 9802, poisonAndIce = 9803, unknown = 9899;
  const auto monster = Add(freePlace);
  const auto refusedBuffs = [&] {
    std::vector<int> buffs;
    for (const int buff : {none, fire, stun, poisonAndIce, unknown}) {
      if (world.CheckImmuneElem(monster.Get(), buff)) buffs.push_back(buff);
    }
    return buffs;
  };
  CAttributeBase& attribute = *monster->DataEntity->attribute;
  EXPECT_THAT(refusedBuffs(), IsEmpty());
  attribute.ImmuneElemIce.AddValueCount(1);
  EXPECT_THAT(refusedBuffs(), ElementsAre(stun, poisonAndIce));  // a buff that always stuns counts as ice
  attribute.ImmuneElemFire.AddValueCount(1);
  EXPECT_THAT(refusedBuffs(), ElementsAre(fire, stun, poisonAndIce));
}

TEST_F(WorldTest, PutsBulletsAndAreasOnTheSideOfTheirOwner) {
  constexpr int nobody = 0, heroes = 1, monsters = 2, others = 3;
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

struct TeamTest : WorldTest {
  static Ref<TOnePVPRoomMemInfo> MakeMember(int64_t account, int number, int hero = firstHero) {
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
  // Three heroes. The second one is the own hero, in place of that of the run.
  void CreateTeamOfThree() {
    run.Hero().DisposeAll();
    run.SetTeamBattle();
    CreateTeam({MakeMember(6, 1), MakeMember(ownAccount, 2), MakeMember(8, 3)});
  }
};

TEST_F(TeamTest, CreatesNoHeroesWithoutARoomOrForMoreThanFourMembers) {
  run.Hero().DisposeAll();
  run.SetTeamBattle();
  ErrorLog errors;
  world.CreateTeamAllPlayer();
  CreateTeam({MakeMember(6, 1), MakeMember(7, 2), MakeMember(8, 3), MakeMember(9, 4), MakeMember(10, 5)});
  EXPECT_THAT(errors.Take(),
              ElementsAre("CreateTeamAllPlayer error ", "[WorldMgr] CreateTeamAllPlayer 角色数量超过最大值"));
  EXPECT_TRUE(world.GetPlayers().empty());
}

TEST_F(TeamTest, PlacesATeamAroundItsStartWithTheItemsOfItsMembers) {
  constexpr int bread = 30101;
  const auto slot = Make<TBagSlot>();
  slot->iItemID = bread, slot->iItemCount = 2, slot->shWear = 100;
  const auto profile = Make<TMemberInfo>();
  profile->uUin = 8;
  profile->stBagInfo = Make<TPlayerBagInfo>();
  profile->stBagInfo->vBagList = {slot};
  const auto profiles = Make<TMsgResGetMemberInfoBatch>();
  profiles->vecMemberInfo = {profile};
  run.ChangeContext([&](BattleContext& context) { context.profiles = profiles; });
  CreateTeamOfThree();

  const auto players = world.GetPlayers();
  ASSERT_EQ(players.size(), 3u);
  EXPECT_EQ(players[0]->Position(), (TSVector{4, 0, 0}));
  EXPECT_EQ(players[1]->Position(), (TSVector{2, 0, 2}));
  EXPECT_EQ(players[2]->Position(), (TSVector{2, 0, -2}));
  EXPECT_EQ(world.EntHost(), players[1]);
  EXPECT_THAT(players[2]->BattleData().GetItemList(), ElementsAre(PropData{.Numebr = 2, .IiD = bread}));
  EXPECT_EQ(world.GetPlayerPos(2), (TSVector{2, 0, -2}));
  EXPECT_EQ(world.GetPlayerPosByLobby(1), (TSVector{5, 0, 2}));
}

TEST_F(TeamTest, KnowsWhoIsTheLastToLive) {
  CreateTeamOfThree();
  const auto players = world.GetPlayers();
  players[0]->SetIsDead(true);
  EXPECT_FALSE(world.IsLastLifePlayer(*players[1]));  // the third one lives, too
  EXPECT_FALSE(world.IsLastLifePlayer(*players[0]));  // he is dead
  players[2]->SetIsDead(true);
  EXPECT_TRUE(world.IsLastLifePlayer(*players[1]));
  EXPECT_FALSE(world.AllPlayerIsDead());
}

TEST_F(TeamTest, RemovesAMemberWhoLeaves) {
  CreateTeamOfThree();
  for (const std::size_t other : {0, 2}) world.GetPlayers()[other]->SetIsDead(true);  // so that they do nothing

  run.SetTeamBattle(false);  // no server sends frames here
  run.Take<NMEvent_UDPOffLine>();
  const auto leave = [&](int number) {
    const auto notice = Make<TNotifyPVPKickOff>();
    notice->MemPos = uint8_t(number);
    world.OnKickOffPlayer(*notice);
    run.Step();
  };
  leave(9);  // there is no such member
  EXPECT_EQ(world.GetPlayers().size(), 3u);
  leave(2);
  EXPECT_EQ(world.GetPlayers().size(), 2u);
  EXPECT_EQ(world.GetPlayerByUin(ownAccount), nullptr);
  EXPECT_THAT(run.Take<NMEvent_UDPOffLine>(), SizeIs(1));  // the battle is lost for the player at this device
}

TEST_F(TeamTest, PlaysWithoutAMemberWhoHasNoHero) {
  const auto memberWithoutHero = Make<TOnePVPRoomMemInfo>();
  ErrorLog errors;
  CreateTeam({MakeMember(8, 1), memberWithoutHero});
  EXPECT_THAT(errors.Take(), Contains("CreateTeamAllPlayer error "));
  EXPECT_TRUE(world.GetPlayerByUin(8));
}

// A friend may have a newer client, with heroes that this one doesn't have.
TEST_F(TeamTest, ReplacesAnUnknownHeroByTheDefaultOne) {
  constexpr int unknownHero = 1999;
  CreateTeam({MakeMember(8, 1, unknownHero), MakeMember(9, 2)});
  EXPECT_EQ(world.GetPlayerByUin(8)->IDType, defaultHero);
  EXPECT_EQ(world.GetPlayerByUin(9)->IDType, firstHero);
}

TEST_F(WorldTest, ReportsATaskThatNamesNoPlaceForItsPerson) {
  AddToSampleGame("[TaskInfo]\niID  iTaskId  iNpcCompleteID\n9  9  2001");
  const auto desire = Make<TSimpleDesire>();
  desire->iCommonId = E_TASK_TARGET_DIALOG;
  desire->sJumpTo = "1;hall";  // should be the number of a map, and that of a kind of rooms
  const auto task = Make<TUserTaskInfo>();
  task->iTaskId = 9, task->bTaskState = E_TASK_STATE_PROGRESS, task->vecDesire = {desire};
  const auto captain = Make<TOnePVPRoomMemInfo>();
  captain->lMemGid = ownAccount;
  const auto room = Make<TMsgResPVPEnterRoom>();
  room->PVPRoomMemInfo = {captain};
  const auto profile = Make<TMemberInfo>();
  profile->uUin = ownAccount, profile->vecTaskData = {task};
  const auto profiles = Make<TMsgResGetMemberInfoBatch>();
  profiles->vecMemberInfo = {profile};
  run.ChangeContext([&](BattleContext& context) { context.room = room, context.profiles = profiles; });
  ErrorLog log;
  constexpr bool isTeamMode = true;
  world.CreateDynamicNpc(isTeamMode);
  EXPECT_THAT(log.Take(), SizeIs(1));
}

// --- heroes walk into the town

// A hero waits at the gate for a second, and then walks to a free place in 3 s. The places are in a row.
struct TownEntryTest : WorldTest {
  TownEntryTest() {
    run.ChangeContext([](BattleContext& context) { context.scene = ESceneState::Lobby, context.isInTeamRoom = true; });
  }
  static constexpr bool ownHero = true, aFriend = false, comes = true, leaves = false;
  static constexpr int notNeeded = 0;
  void OwnHeroWalksIn() { world.EntityBirth(ownHero, notNeeded, gate, notNeeded, comes); }
  void FriendWalksIn(int64_t account, int hero = firstHero) { world.EntityBirth(aFriend, hero, gate, account, comes); }
  void FriendLeaves(int64_t account) { world.EntityBirth(aFriend, notNeeded, gate, account, leaves); }
  static bool StandsAt(const Player& player, FP x) {
    return player.Position().DistanceTo({x, 0, -1.65_fp}) < 0.05_fp;  // he stops before his last step
  }
  static constexpr int waitFrames = 15;                                           // 1 s
  static constexpr int walkFrames = 75;                                           // 5 s: by then all have arrived
  static constexpr FP firstPlace = 5, secondPlace = 6.3_fp, thirdPlace = 7.6_fp;  // x
  const TSVector gate{5, 0, -5};
};

TEST_F(TownEntryTest, GivesEachFriendAPlaceOfHisOwn) {
  Player& hero = run.Hero();
  OwnHeroWalksIn();
  EXPECT_FALSE(hero.AllowMove() || hero.AllowAttack);  // until he has arrived
  FriendWalksIn(8);
  FriendWalksIn(9);
  FriendWalksIn(9);  // has no effect: he is here already
  const Ref<Player> friends[] = {Ref(world.GetPlayerByUin(8)), Ref(world.GetPlayerByUin(9))};
  run.Step(waitFrames);
  EXPECT_EQ(friends[0]->Position(), gate);
  run.Step(walkFrames - waitFrames);
  EXPECT_TRUE(hero.AllowMove() && friends[0]->AllowMove() && friends[1]->AllowAttack);
  EXPECT_TRUE(StandsAt(hero, firstPlace));
  EXPECT_TRUE(StandsAt(*friends[0], secondPlace));
  EXPECT_TRUE(StandsAt(*friends[1], thirdPlace));
}

TEST_F(TownEntryTest, GivesThePlaceOfAFriendWhoHasLeftToTheNextOne) {
  OwnHeroWalksIn();
  FriendWalksIn(8);
  FriendWalksIn(9);
  run.Step(walkFrames);
  FriendLeaves(8);
  FriendWalksIn(8);  // comes back while his old hero still fades
  FriendLeaves(8);
  run.Step(1.3s);
  EXPECT_FALSE(world.GetPlayerByUin(8));
  FriendWalksIn(10);
  run.Step(walkFrames);
  EXPECT_TRUE(StandsAt(*world.GetPlayerByUin(10), secondPlace));
}

TEST_F(TownEntryTest, KeepsThePlacesOfFriendsWhenThePlayerChangesHisHero) {
  for (int change = 0; change < 4; ++change) OwnHeroWalksIn();  // as many times as there are places
  for (const int64_t account : {8, 9, 10}) FriendWalksIn(account);
  run.Step(5.9s);
  std::vector<FP> places{run.Hero().Position().x};
  for (const int64_t account : {8, 9, 10}) places.push_back(world.GetPlayerByUin(account)->Position().x);
  std::ranges::sort(places);
  for (std::size_t i = 1; i < places.size(); ++i) EXPECT_GT(places[i] - places[i - 1], 1);  // nobody stands in another
}

TEST_F(TownEntryTest, ReplacesAnUnknownHeroByTheDefaultOne) {
  constexpr int unknownHero = 0;
  FriendWalksIn(10, unknownHero);
  EXPECT_EQ(world.GetPlayerByUin(10)->IDType, defaultHero);
  run.Step(walkFrames);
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
