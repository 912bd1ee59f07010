// Boxes, floor traps and fighting traps.
#include "battle/objects/boxes.h"

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/arena.h"
#include "battle/entity/assist_entity.h"
#include "battle/entity/hero_walk.h"
#include "battle/level/room_fight.h"
#include "battle/objects/fighting_trap.h"
#include "battle/objects/floor_traps.h"
#include "battle/world/battle_data.h"
#include "shell/events/views.h"

using testing::IsEmpty;
using testing::SizeIs;

namespace {

constexpr int shot = 9900001, ray = 9900004, piercingRay = 9900005;
constexpr int crate = 13021, cage = 13022, cursed = 13023, spikes = 10401, mud = 10407, misspelt = 10402, slowed = 5004,
              turret = 10901;
constexpr const char* rows = R"(
[Weapon_weapon]
iWeaponID  iAttack  sDistance  sSpeed  iBallistic  iTrigHurt  iHurtShapeType  sHurtShapeParam  iSpecialAttribute
9900001    10       20         10      0           1          1               200|400|0        0
9900004    10       20         60      1           1          0               ""               0
9900005    10       20         60      1           1          0               ""               4

[Character_Char]
iID     sName   iTypeID  iBoiType  iWeaponID  iSpeed  iAttack  iHP  iQuality  sBodyScale  sActionSpeed         iReadCollider
10901   Turret  2        2         10010101   0       5        3    1         1           1|1|1|1|1|1|1|1|1|1  0

[Soldier_soldier]
iCharID  sDropList     iDropRadius
10901    1;0;10;10000  1

[Goods_Goods]
iGoodID  sNotes    iBlood  sDropItemMid   sDropMonster
13021    Crate     3       1;0;10;10000   ""
13022    Cage      1       ""             "990002;1;10000;1|990002;1|990001;1;10000"
13023    Cursed    1       ""             "990001;1;-1"

[Goods_Goods]
iGoodID  sNotes    iAttack  sAttackSpace  iBuffID  sBuffSpace  sTimeTrap  sTimeNoTrap
10401    Spikes    5        1             5004     0.5         2          3
10407    Mud       5        1             5004     0.5         2          3
10402    Nonsense  5        often         5004     0.5         2          3
10499    Curse     0        1             999999   0.1         2          9999
)";

struct RoomObjects : ArenaTest {
  RoomObjects() : ArenaTest(rows) {}
  template <class T>
  Ref<T> Put(int id, TSVector from) {
    CRoomInstance& room = *run.Map().GetCurRoomInstance();
    return Ref(dynamic_cast<T*>(room.AddMonsterToRoom(id, run.Map().GetMapCoordinate(middle + from)).Get()));
  }
  int Gold() { return Hero().BattleData().GetGold().Floor(); }
};

struct Boxes : RoomObjects {
  Ref<CRoomObjGoodEntity10300> Put(int id) { return RoomObjects::Put<CRoomObjGoodEntity10300>(id, {0, 0, 3}); }
  Ref<CRoomInstance> ClearHall() {
    const Ref<CRoomInstance> hall = run.Map().GetRoomInsts()[1];
    for (const auto& monster : hall->GetCurRoomMonsters()) run.Kill(*monster);
    hall->CurLayer = hall->TotalLayer;
    hall->SetRoomState(ERoomState::ePassed);
    run.Step(40);
    return hall;
  }
  bool Open(CRoomInstance& room, int id) {
    const auto box = room.AddMonsterToRoom(id, {5, 15});
    Fire(shot)->SetPosition(box->Position());
    run.Step();
    return box->IsDeleate() || box->IsDisposed();
  }
};

TEST_F(Boxes, BreakOnTheThirdHitAndDropOnce) {
  for (const int bullet : {shot, ray, piercingRay}) {
    SCOPED_TRACE(bullet);
    const int before = Gold();
    const auto box = Put(crate);
    for (const int left : {2, 1}) {
      if (bullet == piercingRay) break;  // one is enough: it stays in the box, and hits it in each frame
      Fire(bullet);
      run.Step(10);
      ASSERT_EQ(box->blood, left);
    }
    Fire(bullet);
    EXPECT_TRUE(run.StepUntil([&] { return box->IsDisposed(); }, 10));
    run.Step(60);
    EXPECT_EQ(Gold(), before + 10);
  }
}

TEST_F(Boxes, BreakUnderAreasOfHeroesButNotOfMonsters) {
  const auto box = Put(crate);
  const auto enemy = AddTarget({0, 0, -3});
  const auto blast = [&](Entity& caller, ShapeType shape, FP reach) {
    const TSVector size = shape == ShapeType::SECTOR ? TSVector{reach, 360, 0} : TSVector{0, 0, reach};
    run.World().CreateEffect({.pos = middle,
                              .size = size,
                              .caller = &caller,
                              .AutoDeletLogic = 100,
                              .shapeType = shape,
                              .targetMask = EffectEntity::Enemies});
    return box->blood;
  };
  for (const auto shape : {ShapeType::CIRCLE, ShapeType::SECTOR}) {
    SCOPED_TRACE(int(shape));
    box->blood = 5;
    EXPECT_EQ(blast(*enemy, shape, 4), 5);
    EXPECT_EQ(blast(Hero(), shape, 3), 5);
    EXPECT_EQ(blast(Hero(), shape, 3.1_fp), 2);
  }
  EXPECT_THAT(run.World().GetRoundDestructibleBoxByPos(middle, 4, nullptr), SizeIs(1));
  blast(Hero(), ShapeType::CIRCLE, 4);
  run.Step(5);
  EXPECT_TRUE(box->IsDisposed());
  EXPECT_THAT(run.World().GetRoundDestructibleBoxByPos(middle, 4, nullptr), IsEmpty());
}

// A room that was cleared becomes a fight again, and all heroes and helpers are fetched into it.
TEST_F(Boxes, ThatFreeAMonsterCloseTheDoors) {
  CMapMgr& map = run.Map();
  const auto hall = ClearHall();
  const auto open = [&](int id) { return Open(*hall, id); };
  EXPECT_TRUE(open(cursed));  // no monster came out
  EXPECT_EQ(hall->RoomState(), ERoomState::ePassed);

  const auto mate = run.World().CreateEntity<Player>(1001, {5, 0, -25}, Rotation::identity);  // in a room beyond
  mate->InitWeapon();
  const auto helper = run.World().CreateEntity<AssistCalledEntity>(119999, middle, Rotation::identity, &Hero());
  Hero().SetPosition({5, 0, -10.5_fp});  // in the corridor, but counted to the hall already
  Hero().CurRoomIndex = 1;
  ASSERT_EQ(map.CurRoomIndex, 0);
  EXPECT_TRUE(open(cage));
  EXPECT_EQ(hall->RoomState(), ERoomState::eFight);
  EXPECT_EQ(map.CurRoomIndex, 1);
  for (const BaseEntity* const each : std::initializer_list<BaseEntity*>{&Hero(), mate.Get(), helper.Get()})
    EXPECT_TRUE(hall->IsFree(each->Position())) << each->ToString();
  const auto monsters = hall->GetCurRoomMonsters();
  ASSERT_THAT(monsters, SizeIs(1));
  EXPECT_EQ(monsters[0]->IDType, target);
  EXPECT_TRUE(hall->IsFree(monsters[0]->Position()));
  run.Step(5);
  run.Kill(*monsters[0]);
  EXPECT_TRUE(run.StepUntil([&] { return hall->RoomState() == ERoomState::ePassed; }, 60));
}

// A shot breaks the box when the heroes fight in the next room already.
TEST_F(Boxes, InAnotherRoomKeepTheirMonsterForTheNextVisit) {
  CMapMgr& map = run.Map();
  const auto hall = ClearHall();
  const auto enemy = AddTarget({0, 0, -3});
  ASSERT_TRUE(map.GetRoomFight().Begin(*map.GetCurRoomInstance(), middle));
  EXPECT_TRUE(Open(*hall, cage));
  EXPECT_EQ(map.CurRoomIndex, 0);
  EXPECT_NE(hall->RoomState(), ERoomState::ePassed);
  ASSERT_THAT(hall->GetCurRoomMonsters(), SizeIs(1));
  EXPECT_TRUE(hall->GetCurRoomMonsters()[0]->IsHidden());
  run.Kill(*enemy);
  ASSERT_TRUE(run.StepUntil([&] { return !map.GetRoomFight().ActiveRoom(); }));
  EXPECT_FALSE(hall->GetCurRoomMonsters()[0]->IsHidden());
  Hero().SetPosition(hall->GetRoomCenterWorldPos());
  Hero().MoveComp->InvokePlayerMove();
  EXPECT_EQ(map.GetRoomFight().ActiveRoom(), hall.Get());
}

// The monster out of the box is fought at once.
TEST_F(Boxes, InTheRoomOfADeadBossDontRepeatHisEntrance) {
  CMapMgr& map = run.Map();
  const Ref<CRoomInstance> lair = map.GetRoomInsts()[2];
  run.Kill(*lair->GetBossEntity());
  lair->CurLayer = lair->TotalLayer;
  lair->SetRoomState(ERoomState::ePassed);
  run.Step(60);
  const auto enemy = AddTarget({0, 0, -3});
  ASSERT_TRUE(map.GetRoomFight().Begin(*map.GetCurRoomInstance(), middle));
  const auto box = lair->AddMonsterToRoom(cage, {5, 26});
  Fire(shot)->SetPosition(box->Position());
  run.Step();
  ASSERT_NE(lair->RoomState(), ERoomState::ePassed);
  run.Kill(*enemy);
  ASSERT_TRUE(run.StepUntil([&] { return !map.GetRoomFight().ActiveRoom() && !run.World().PauseAction(); }));
  Hero().SetPosition(lair->GetRoomCenterWorldPos());
  Hero().MoveComp->InvokePlayerMove();
  EXPECT_EQ(map.GetRoomFight().ActiveRoom(), lair.Get());
  EXPECT_FALSE(run.World().PauseAction());
}

struct Traps : RoomObjects {
  void StepOn(Player& player, const BaseEntity& trap) {
    player.SetPosition(trap.Position());
    player.MoveComp->InvokePlayerMove();
  }
  int CountHits(Player& player, int frames) {
    const auto left = [&] { return player.HPValue() + player.DataEntity->GetCurrentShield(); };
    int hits = 0;
    for (; frames > 0; --frames) {
      const int64_t before = left();
      run.Step();
      hits += left() < before;
    }
    return hits;
  }
  bool HasChangedTo(bool active) {
    const auto changes = run.Take<LMEvent_Map_ChangeTrapState>();
    return changes.size() == 1 && changes[0].bTrap == active;
  }
};

TEST_F(Traps, HurtOnlyTheFirstHeroOnThemAndRestByTurns) {
  const auto trap = Put<CRoomObjGoodEntityTrapBase>(spikes, {0, 0, 2});
  const auto mate = run.World().CreateEntity<Player>(1001, middle, Rotation::identity);
  mate->InitWeapon();
  run.Step(2);                       // until it has a view
  EXPECT_TRUE(HasChangedTo(false));  // its first turn counts from the start of the battle, and is over
  StepOn(Hero(), *trap);
  StepOn(*mate, *trap);
  EXPECT_EQ(CountHits(Hero(), 29), 0);
  run.Step();
  EXPECT_TRUE(HasChangedTo(true));
  EXPECT_EQ(CountHits(Hero(), 20), 2);  // each second
  EXPECT_TRUE(Hero().GetBuffByID(slowed));
  EXPECT_EQ(LostHP(*mate), 0);
  Hero().SetPosition(middle);  // as if a fight had fetched him: the trap notices no step
  EXPECT_EQ(CountHits(*mate, 28), 1);
  EXPECT_TRUE(HasChangedTo(false));
}

TEST_F(Traps, OfMudOnlySlowHeroesAlsoInvisibleOnes) {
  Hero().IsInvisible = true;
  const auto trap = Put<CRoomObjGoodEntityTrapBase>(mud, {0, 0, 2});
  run.Step();
  StepOn(Hero(), *trap);
  EXPECT_EQ(CountHits(Hero(), 100), 0);
  EXPECT_TRUE(Hero().GetBuffByID(slowed));
  EXPECT_THAT(run.Take<LMEvent_Map_ChangeTrapState>(), IsEmpty());
}

TEST_F(Traps, WithoutReadableTimesLogOneErrorAndDoNothing) {
  ErrorLog errors;
  const auto trap = Put<CRoomObjGoodEntityTrapBase>(misspelt, {0, 0, 2});
  run.Step();
  StepOn(Hero(), *trap);
  EXPECT_EQ(CountHits(Hero(), 100), 0);
  EXPECT_THAT(errors.Take(), SizeIs(1));
}

TEST_F(Traps, ReportAMissingBuffOnce) {
  struct Curse : CRoomObjGoodEntityTrapBase {
    Curse() { ClassID = spikes; }
  };
  ErrorLog errors;
  const auto trap = run.World().CreateEntity<Curse>(10499, middle, Rotation::identity);
  EXPECT_THAT(errors.Take(), SizeIs(1));
  run.Step();
  StepOn(Hero(), *trap);
  run.Step(10);
  EXPECT_THAT(errors.Take(), IsEmpty());
}

struct NeutralTraps : RoomObjects {};

TEST_F(NeutralTraps, OfABossMakeHimFireWhenAHeroHitsThem) {
  const auto boss = AddTarget({0, 0, -3});
  const auto asked = Make<EventCount>(*boss, EntityEvent::Create150011Bullet);
  run.World().CreateEntityByTypeID(15001105, ETypeEntity::EntityComp, middle + TSVector{0, 0, 8}, Rotation::identity,
                                   {.owner = boss.Get()});
  Fire(shot);
  run.Step(10);
  EXPECT_EQ(asked->count, 1);
}

TEST_F(NeutralTraps, KeepTheDoorsClosedWhileTheyAreAwake) {
  CRoomInstance& room = *run.Map().GetCurRoomInstance();
  const auto trap = Put<NeutralTrapEntity>(turret, {0, 0, 3});
  AttachView(*trap, Make<NeutralTrapView>());
  trap->SetHPValue(2);
  EXPECT_FALSE(run.World().FindTargetThroughWalls(Hero(), 10));  // it sleeps
  trap->StopTheDoor = true;
  EXPECT_EQ(run.World().FindTargetThroughWalls(Hero(), 10), trap.Get());

  run.Kill(*AddTarget({0, 0, -3}));
  run.Step(40);
  EXPECT_EQ(room.RoomState(), ERoomState::eFight);
  Fire(shot);
  run.Step(10);
  EXPECT_EQ(trap->HPValue(), 1);  // each hit takes one, however hard it is
  run.World().CreateEffect({.pos = middle,
                            .size = {0, 0, 4},
                            .caller = &Hero(),
                            .AutoDeletLogic = 100,
                            .shapeType = ShapeType::CIRCLE,
                            .targetMask = EffectEntity::Enemies});
  run.Step(3);
  EXPECT_TRUE(trap->IsDisposed());
  EXPECT_EQ(room.RoomState(), ERoomState::eFight);
  run.Step(32);  // 2 s
  EXPECT_EQ(room.RoomState(), ERoomState::ePassed);
  run.Step(40);
  EXPECT_EQ(Gold(), 10);
}

TEST_F(NeutralTraps, LeftBehindByTheHeroesKeepNoOtherDoorsClosed) {
  CMapMgr& map = run.Map();
  map.GetCurRoomInstance()->SetRoomState(ERoomState::ePassed);
  const auto trap = Put<NeutralTrapEntity>(turret, {0, 0, 3});
  trap->StopTheDoor = true;
  const Ref<CRoomInstance> hall = map.GetRoomInsts()[1];
  trap->SetPosition(hall->GetRoomCenterWorldPos());  // it has followed the heroes
  ASSERT_TRUE(map.GetRoomFight().Begin(*hall, hall->GetRoomCenterWorldPos()));
  EXPECT_TRUE(run.StepUntil([&] {
    for (const auto& monster : hall->GetCurRoomMonsters()) run.Kill(*monster);
    return !map.GetRoomFight().ActiveRoom();
  }));
}

}  // namespace
