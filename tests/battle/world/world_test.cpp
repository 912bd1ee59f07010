// The entities of a world, searches for them, their sides, and the heroes of players and teams.
#include "battle/world/world_mgr.h"

#include <gmock/gmock.h>

#include "battle/combat/entity_data.h"
#include "battle/entity/assist_entity.h"
#include "battle/objects/room_objects.h"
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

constexpr int dummy = 119999;

struct WorldTest : testing::Test {
  WorldTest() { run.Step(60); }
  Ref<MonsterEntity> Add(TSVector position) {
    return world.CreateEntity<MonsterEntity>(dummy, position, Rotation::identity);
  }
  std::vector<int> Ids(const std::vector<Ref<Entity>>& entities) {
    std::vector<int> ids;
    for (const auto& entity : entities) ids.push_back(entity->ID);
    return ids;
  }
  LevelRun run;
  WorldMgr& world = run.World();
};

// --- entities come and go

// No system ticks it. It creates further guests when it starts.
struct Guest : BaseEntity {
  void CallStart() override {
    starts.push_back(ID);
    if (brings > 0) WorldMgr::Get()->CreateEntity<Guest>(0, {}, {})->brings = brings - 1;
  }
  int brings = 0;  // how many guests come one after the other
  static inline std::vector<int> starts;
};

TEST_F(WorldTest, StartsNewEntitiesInTheNextFrame) {
  Guest::starts.clear();
  const auto first = world.CreateEntity<Guest>(0, {}, {});
  first->brings = 2;  // an entity that a start creates is started in the same frame
  const auto gone = world.CreateEntity<Guest>(0, {}, {});
  gone->DisposeAll();
  EXPECT_THAT(Guest::starts, IsEmpty());
  run.Step();
  EXPECT_THAT(Guest::starts, ElementsAre(first->ID, gone->ID + 1, gone->ID + 2));
  EXPECT_EQ(world.GetEntityByID(gone->ID), nullptr);
  EXPECT_EQ(world.GetEntityByID(first->ID), first.Get());
}

TEST_F(WorldTest, ReportsEntitiesThatNoSystemTicks) {
  ErrorLog log;
  world.CreateEntity<Guest>(0, {}, {});
  const auto complaint = Contains(testing::HasSubstr("no system ticks"));
  EXPECT_THAT(log.Take(), complaint);
  struct Hunter : MonsterEntity {};
  world.CreateEntity<Hunter>(dummy, {5, 0, -5}, {});
  world.CreateEntityByTypeID(10000, ETypeEntity::Goods, {}, Rotation::identity);  // a wall needs no ticks
  EXPECT_THAT(log.Take(), testing::Not(complaint));
}

TEST_F(WorldTest, ReturnsListsOfExactlyOneClassThatNeverChange) {
  const auto nobodyYet = world.GetEntities<Guest>();
  const auto first = world.CreateEntity<Guest>(0, {}, {});
  const auto one = world.GetEntities<Guest>();
  world.CreateEntity<Guest>(0, {}, {});
  EXPECT_EQ(nobodyYet.size(), 0u);
  EXPECT_EQ(one.size(), 1u);
  first->DisposeAll();
  EXPECT_EQ(one[0], first.Get());
  EXPECT_EQ(world.GetEntities<Guest>().size(), 1u);
  world.CreateEntity<AssistCalledEntity>(dummy, {5, 0, -5}, {}, &run.Hero());
  EXPECT_EQ(world.GetEntities<AssistEntity>().size(), 0u);
  EXPECT_EQ(world.GetEntities<AssistCalledEntity>().size(), 1u);
}

TEST_F(WorldTest, FindsTheClassThatAConfigIdShares) {
  const std::pair<int, int> folded[] = {{10201, 10200}, {10299, 10200}, {10300, 10300}, {10322, 10300}, {10305, 10304},
                                        {10850, 10800}, {10003, 10001}, {10098, 10002}, {10100, 10100}};
  for (const auto& [id, shared] : folded) EXPECT_EQ(WorldMgr::GetTypeID(id), shared) << id;
  const auto wall = world.CreateEntityByTypeID(10003, ETypeEntity::Goods, {}, Rotation::identity);
  EXPECT_EQ(std::pair(wall->IDType, wall->ClassID), std::pair(10003, 10001));

  ErrorLog errors;
  EXPECT_FALSE(world.CreateEntityByTypeID(100101, ETypeEntity::Monster, {}, Rotation::identity));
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
  Add({5, 0, -5})->DisposeAll();
  Add({5, 0, -5});
  run.Step(2);
  world.TakeSnapShot(frame + 2);
  EXPECT_EQ(world.FrameStates().at(frame + 2).EntityCnt, before.EntityCnt + 1);
  world.RollbackTo(frame);
  EXPECT_EQ(world.CurTick, frame);
}

TEST_F(WorldTest, ReportsATaskThatNamesNoPlaceForItsPerson) {
  AddToSampleGame("[TaskInfo]\niID  iTaskId  iNpcCompleteID\n9  9  2001");
  const auto desire = Make<TSimpleDesire>();
  desire->iCommonId = E_TASK_TARGET_DIALOG, desire->sJumpTo = "1;hall";
  const auto task = Make<TUserTaskInfo>();
  task->iTaskId = 9, task->bTaskState = E_TASK_STATE_PROGRESS, task->vecDesire = {desire};
  const auto captain = Make<TOnePVPRoomMemInfo>();
  captain->lMemGid = 7;
  const auto details = Make<TMemberInfo>();
  details->uUin = 7, details->vecTaskData = {task};
  const auto room = Make<TMsgResPVPEnterRoom>();
  room->PVPRoomMemInfo = {captain};
  const auto team = Make<TMsgResGetMemberInfoBatch>();
  team->vecMemberInfo = {details};
  run.ChangeContext([&](BattleContext& run) { run.room = room, run.profiles = team; });
  ErrorLog log;
  world.CreateDynamicNpc(true);
  EXPECT_THAT(log.Take(), SizeIs(1));
}

// --- who is near

TEST_F(WorldTest, FindsTheNearestAndOfTwoAtTheSameDistanceTheWeakerOne) {
  Player& hero = run.Hero();
  const TSVector here = hero.Position();
  const auto far = Add(here + TSVector{0, 0, 3}), left = Add(here + TSVector{-2, 0, 0});
  const auto right = Add(here + TSVector{2, 0, 0}), dead = Add(here + TSVector{1, 0, 0});
  run.Step();
  for (const auto& [monster, x, z] : {std::tuple(far, 0, 3), {left, -2, 0}, {right, 2, 0}, {dead, 1, 0}})
    monster->SetPosition(here + TSVector{x, 0, z});
  dead->SetIsDead(true);
  right->SetHPValue(left->HPValue() - 1);

  EXPECT_THAT(Ids(world.GetRoundEntities(hero, 3)), ElementsAre(left->ID, right->ID));  // 3 is not below 3
  EXPECT_THAT(Ids(world.GetRoundEntities(*left, 3)), ElementsAre(hero.ID));
  EXPECT_THAT(Ids(world.GetRoundMonstersByPos(here, 4, left.Get())), ElementsAre(right->ID, far->ID));
  EXPECT_THAT(Ids(world.GetRoundMonstersByPos(here, 4, nullptr)), ElementsAre(left->ID, right->ID, far->ID));
  EXPECT_EQ(world.FindTargetInRange(hero, 5), right.Get());
  EXPECT_EQ(world.FindTargetInRange(hero, 2), nullptr);
  right->GoLogic->SetLayer(CLayerMgr::Hide);
  EXPECT_EQ(world.FindTargetInRange(hero, 5), left.Get());
  EXPECT_EQ(world.FindTargetInRangeBySameType(*left, 0, 9), far.Get());
  EXPECT_EQ(world.FindTargetInRange(*far, 3), nullptr);
  EXPECT_EQ(world.FindTargetThroughWalls(*far, 3), &hero);  // 3 is enough to find a hero

  const auto mate = world.CreateEntity<Player>(1001, here + TSVector{0, 0, -1}, {});
  EXPECT_EQ(world.FindTargetThroughWalls(*far, 9), mate.Get());  // the last hero, not the nearest
  EXPECT_EQ(world.FindTarget(*far, 9), &hero);
  EXPECT_FALSE(world.CheckHasObstacle(hero, *far));
  far->SetPosition(here + TSVector{0, 0, 40});  // behind the walls of the room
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
  const auto monster = Add({5, 0, -5});
  const auto immune = [&] {
    std::vector<int> ids;
    for (const int id : {0, 9801, 9802, 9803, 9899}) {
      if (world.CheckImmuneElem(monster.Get(), id)) ids.push_back(id);
    }
    return ids;
  };
  CAttributeBase& attribute = *monster->DataEntity->attribute;
  EXPECT_THAT(immune(), IsEmpty());
  attribute.ImmuneElemIce.AddValueCount(1);
  EXPECT_THAT(immune(), ElementsAre(9802, 9803));
  attribute.ImmuneElemFire.AddValueCount(1);
  EXPECT_THAT(immune(), ElementsAre(9801, 9802, 9803));
}

TEST_F(WorldTest, PutsBulletsAndAreasOnTheSideOfTheirOwner) {
  const auto monster = Add({5, 0, -5});
  const auto area = world.CreateEffect({.caller = monster.Get()});
  const auto bullet =
      world.CreateEntityByTypeID(1, ETypeEntity::Bullet, {}, Rotation::identity, {.owner = &run.Hero()});
  // 1: heroes, 2: monsters, 3: others, 0: nobody
  EXPECT_EQ(WorldMgr::GetTeam(nullptr), 0);
  EXPECT_EQ(WorldMgr::GetTeam(bullet.Get()), 1);
  EXPECT_EQ(WorldMgr::GetTeam(area.Get()), 2);
  EXPECT_EQ(WorldMgr::GetTeam(world.CreateEffect({}).Get()), 0);
  EXPECT_EQ(WorldMgr::GetTeam(Make<Guest>().Get()), 3);
}

// --- heroes

Ref<TOnePVPRoomMemInfo> MakeMember(int64_t uin, int place) {
  const auto member = Make<TOnePVPRoomMemInfo>();
  member->lMemGid = uin;
  member->cMemPos = uint8_t(place);
  member->stPlayingInfo = Make<TPVPPlayingInfo>();
  member->stPlayingInfo->iPlayerID = 1001;
  member->stPlayingInfo->nLvl = 1;
  return member;
}

TEST_F(WorldTest, PlacesATeamAroundItsStartAndRemovesAMemberWhoLeaves) {
  run.Hero().DisposeAll();
  const auto room = Make<TMsgResPVPEnterRoom>();
  run.SetTeamBattle();
  ErrorLog errors;
  world.CreateTeamAllPlayer();
  run.ChangeContext([&](BattleContext& run) { run.room = room; });
  for (int i = 1; i <= 5; ++i) room->PVPRoomMemInfo.push_back(MakeMember(i + 5, i));
  world.CreateTeamAllPlayer();
  EXPECT_THAT(errors.Take(),
              ElementsAre("CreateTeamAllPlayer error ", "[WorldMgr] CreateTeamAllPlayer 角色数量超过最大值"));
  EXPECT_TRUE(world.GetPlayers().empty());

  room->PVPRoomMemInfo.resize(3);
  const auto profile = Make<TMemberInfo>();
  const auto bread = Make<TBagSlot>();
  bread->iItemID = 30101, bread->iItemCount = 2, bread->shWear = 100;
  profile->uUin = 8;
  profile->stBagInfo = Make<TPlayerBagInfo>();
  profile->stBagInfo->vBagList = {bread};
  const auto profiles = Make<TMsgResGetMemberInfoBatch>();
  profiles->vecMemberInfo = {profile};
  run.ChangeContext([&](BattleContext& run) { run.profiles = profiles; });
  world.CreateTeamAllPlayer();
  const auto players = world.GetPlayers();
  ASSERT_EQ(players.size(), 3u);
  EXPECT_EQ(players[0]->Position(), (TSVector{4, 0, 0}));
  EXPECT_EQ(players[1]->Position(), (TSVector{2, 0, 2}));
  EXPECT_EQ(players[2]->Position(), (TSVector{2, 0, -2}));
  EXPECT_EQ(world.EntHost(), players[1]);  // the account of this device
  EXPECT_THAT(players[2]->BattleData().GetItemList(), ElementsAre(PropData{.Numebr = 2, .IiD = 30101}));
  EXPECT_EQ(world.GetPlayerPos(2), (TSVector{2, 0, -2}));
  EXPECT_EQ(world.GetPlayerPosByLobby(1), (TSVector{5, 0, 2}));

  players[0]->SetIsDead(true);
  EXPECT_FALSE(world.IsLastLifePlayer(*players[1]) || world.IsLastLifePlayer(*players[0]));
  players[2]->SetIsDead(true);
  EXPECT_TRUE(world.IsLastLifePlayer(*players[1]));
  EXPECT_FALSE(world.AllPlayerIsDead());

  run.SetTeamBattle(false);  // from here on the device makes its own frames
  run.Take<NMEvent_UDPOffLine>();
  const auto kick = Make<TNotifyPVPKickOff>();
  kick->MemPos = 9;
  world.OnKickOffPlayer(*kick);
  run.Step();
  EXPECT_EQ(world.GetPlayers().size(), 3u);
  kick->MemPos = 2;
  world.OnKickOffPlayer(*kick);
  run.Step();
  EXPECT_THAT(run.Take<NMEvent_UDPOffLine>(), SizeIs(1));
  EXPECT_EQ(world.GetPlayerByUin(7), nullptr);
  EXPECT_EQ(world.GetPlayers().size(), 2u);
}

TEST_F(WorldTest, LetsFriendsWalkIntoTheTownAndLeaveIt) {
  run.ChangeContext([](BattleContext& run) { run.scene = ESceneState::Lobby; });
  Player& hero = run.Hero();
  const TSVector gate{5, 0, -5};
  world.EntityBirth(true, 0, gate, 7, true);
  EXPECT_FALSE(hero.AllowMove() || hero.AllowAttack);
  world.EntityBirth(false, 1001, gate, 8, true);
  world.EntityBirth(false, 1001, gate, 9, true);
  world.EntityBirth(false, 1001, gate, 9, true);  // has no effect: he is here already
  const Ref<Player> friends[] = {Ref(world.GetPlayerByUin(8)), Ref(world.GetPlayerByUin(9))};
  run.Step(15);
  EXPECT_EQ(friends[0]->Position(), gate);  // they start after a second
  run.Step(60);
  EXPECT_TRUE(hero.AllowMove() && friends[0]->AllowMove() && friends[1]->AllowAttack);
  const auto stands = [](const Player& player, FP x) {
    return player.Position().DistanceTo({x, 0, -1.65_fp}) < 0.05_fp;  // he stops before his last step
  };
  EXPECT_TRUE(stands(hero, 5) && stands(*friends[0], 6.3_fp) && stands(*friends[1], 7.6_fp));

  for (const bool comes : {false, true, false}) world.EntityBirth(false, 1001, gate, 8, comes);
  run.Step(20);
  EXPECT_FALSE(world.GetPlayerByUin(8));
  world.EntityBirth(false, 1001, gate, 10, true);  // takes the free place
  run.Step(75);
  EXPECT_TRUE(stands(*world.GetPlayerByUin(10), 6.3_fp));
}

TEST_F(WorldTest, KeepsThePlacesOfFriendsWhenThePlayerChangesHisHero) {
  run.ChangeContext([](BattleContext& run) { run.scene = ESceneState::Lobby, run.isInTeamRoom = true; });
  const TSVector gate{5, 0, -5};
  for (int change = 0; change < 4; ++change) world.EntityBirth(true, 0, gate, 0, true);
  for (const int64_t uin : {8, 9, 10}) world.EntityBirth(false, 1001, gate, uin, true);
  run.Step(90);
  std::vector<FP> places{run.Hero().Position().x};
  for (const int64_t uin : {8, 9, 10}) places.push_back(world.GetPlayerByUin(uin)->Position().x);
  std::ranges::sort(places);
  for (std::size_t i = 1; i < places.size(); ++i) EXPECT_GT(places[i] - places[i - 1], 1);
}

// The player sees the loading screen until LMEvent_OnBattleInited comes. Without it he could not even leave the battle.
TEST(World, ReportsItsStartEvenWithoutAMapOrAHero) {
  const auto comesUp = [](const std::function<void()>& prepare) {
    ErrorLog errors;
    LevelRun run(prepare);
    run.Step(3);
    EXPECT_THAT(run.Take<LMEvent_OnBattleInited>(), SizeIs(1));
    return errors.Take();
  };
  EXPECT_THAT(comesUp([] { Assets::AddFile(LevelRun::mapA, "no map"); }),
              Contains(std::string(LevelRun::mapA) + ": damaged XML at byte 6: No document element found"));
  EXPECT_THAT(comesUp([] { LoadConfig(""); }), Contains("CDT_Character_Char GetItemByID Error 1101"));
}

TEST_F(WorldTest, LetsATeamPlayWithoutAMemberWhoHasNoHero) {
  const auto room = Make<TMsgResPVPEnterRoom>();
  room->PVPRoomMemInfo = {MakeMember(8, 1), Make<TOnePVPRoomMemInfo>()};
  run.ChangeContext([&](BattleContext& run) { run.room = room; });
  ErrorLog errors;
  world.CreateTeamAllPlayer();
  EXPECT_THAT(errors.Take(), Contains("CreateTeamAllPlayer error "));
  EXPECT_TRUE(world.GetPlayerByUin(8));
}

// A friend may have a newer client, with heroes that this one doesn't have.
TEST_F(WorldTest, ReplacesAnUnknownHeroByTheDefaultOne) {
  const auto room = Make<TMsgResPVPEnterRoom>();
  room->PVPRoomMemInfo = {MakeMember(8, 1), MakeMember(9, 2)};
  room->PVPRoomMemInfo[0]->stPlayingInfo->iPlayerID = 1999;
  run.ChangeContext([&](BattleContext& run) { run.room = room; });
  world.CreateTeamAllPlayer();
  run.ChangeContext([](BattleContext& run) { run.scene = ESceneState::Lobby; });
  world.EntityBirth(false, 0, {5, 0, -5}, 10, true);
  for (const auto& [uin, hero] : {std::pair(8, 1101), {9, 1001}, {10, 1101}}) {
    const Player* const player = world.GetPlayerByUin(uin);
    ASSERT_TRUE(player) << uin;
    EXPECT_EQ(player->IDType, hero);
  }
  run.Step(75);
  EXPECT_TRUE(world.GetPlayerByUin(10)->AllowMove());
}

}  // namespace
