// Boxes, floor traps and fighting traps.
//
// Waits and time limits are rounded up to whole logic frames of 66 ms: 3.9 s are 60 frames, and 600 ms are 10.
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
#include "support/sample_game.h"
#include "support/weapon_rows.h"

using testing::IsEmpty;
using testing::SizeIs;

namespace {

constexpr int shot = 9900001, ray = 9900004, piercingRay = 9900005;  // bullets
constexpr int crate = 13021, cage = 13022, emptyCage = 13023;        // boxes with gold, with a monster, and with none
constexpr int spikes = 10401, mud = 10407;                           // traps in the floor
constexpr int misspeltTrap = 10402, trapWithUnknownBuff = 10499;
constexpr int slowed = 5004;   // the buff of spikes and mud
constexpr int turret = 10901;  // a trap that fights. The code calls these traps neutral

// In a list of goods, each entry has a kind, an id, a count and a weight out of 10,000. Lists of monsters have no
// kinds.
const char* const tenGold = "1;0;10;10000";

std::string BoxRow(int id, int hits, const TableCells& content) {  // hits: how many break the box
  return TableRow("Goods_Goods", {{"iGoodID", id}, {"iBlood", hits}}, content);
}
// A trap that stays in for 2 s and out for 3 s. It hurts once a second, and gives its buff twice a second.
std::string TrapRow(int id, const TableCells& cells = {}) {
  return TableRow("Goods_Goods",
                  {{"iGoodID", id},
                   {"iAttack", 5},
                   {"sAttackSpace", 1},
                   {"iBuffID", slowed},
                   {"sBuffSpace", "0.5"},
                   {"sTimeTrap", 2},     // s in the floor
                   {"sTimeNoTrap", 3}},  // s out of it
                  cells);
}

std::string Rows() {
  const TableCells isRay{{"sSpeed", 60}, {"iBallistic", 1}};
  const TableCells isPiercingRay{{"sSpeed", 60}, {"iBallistic", 1}, {"iSpecialAttribute", throughTargets}};
  // Of these three monsters, only the last one can come out: the first entry is too long, and the second one too short.
  const char* const monsterOfCage = "990002;1;10000;1|990002;1|990001;1;10000";
  constexpr const char* turretRows = R"(
[Character_Char]
iID     sName   iTypeID  iBoiType  iWeaponID  iSpeed  iAttack  iHP  iQuality  sBodyScale  sActionSpeed         iReadCollider
10901   Turret  2        2         10010101   0       5        3    1         1           1|1|1|1|1|1|1|1|1|1  0

[Soldier_soldier]
iCharID  sDropList     iDropRadius
10901    1;0;10;10000  1
)";
  return SmallBulletRow(shot) + BulletRow(ray, isRay) + BulletRow(piercingRay, isPiercingRay) +
         BoxRow(crate, 3, {{"sDropItemMid", tenGold}}) + BoxRow(cage, 1, {{"sDropMonster", monsterOfCage}}) +
         BoxRow(emptyCage, 1, {{"sDropMonster", "990001;1;-1"}}) +  // no monster: its weight is below 0
         TrapRow(spikes) + TrapRow(mud) + TrapRow(misspeltTrap, {{"sAttackSpace", "often"}}) +
         TrapRow(trapWithUnknownBuff, {{"iAttack", 0}, {"iBuffID", 999999}, {"sTimeNoTrap", 9999}}) + turretRows;
}

struct RoomObjects : ArenaTest {
  RoomObjects() : ArenaTest(Rows()) {}
  template <class T>
  Ref<T> Put(int id, TSVector offset) {  // from the middle of the room
    CRoomInstance& room = *run.Map().GetCurRoomInstance();
    return Ref(dynamic_cast<T*>(room.AddMonsterToRoom(id, run.Map().GetMapCoordinate(middle + offset)).Get()));
  }
  void Blast(Entity& caller, FP reach, ShapeType shape = ShapeType::CIRCLE) {  // in the middle of the room
    constexpr int wholeCircle = 360;
    const TSVector size = shape == ShapeType::SECTOR ? TSVector{reach, wholeCircle, 0} : TSVector{0, 0, reach};
    run.World().CreateEffect({.pos = middle,
                              .size = size,
                              .caller = &caller,
                              .AutoDeletLogic = 100,  // ms
                              .shapeType = shape,
                              .targetMask = EffectEntity::Enemies});
  }
  int Gold() { return Hero().BattleData().GetGold().Floor(); }
};

// The hero stands in the start room, where a fight is on. The next rooms are the hall and the lair of a boss.
struct Boxes : RoomObjects {
  Ref<BreakableBox> Put(int id) { return RoomObjects::Put<BreakableBox>(id, {0, 0, 3}); }
  Ref<CRoomInstance> ClearRoom(int index) {
    const Ref<CRoomInstance> room = run.Map().GetRoomInsts()[std::size_t(index)];
    for (const auto& monster : room->GetCurRoomMonsters()) run.Kill(*monster);
    room->CurLayer = room->TotalLayer;  // no further wave follows
    room->SetRoomState(ERoomState::ePassed);
    run.Step(3.9s);  // until the monsters are gone
    return room;
  }
  // Shoots at a new box on this map cell. False: it doesn't break.
  bool BreakBox(CRoomInstance& room, int id, Vector2Int cell) {
    const auto box = room.AddMonsterToRoom(id, cell);
    Fire(shot)->SetPosition(box->Position());
    run.Step();
    return box->IsRemoved();
  }
  void MoveHeroInto(const CRoomInstance& room) {
    Hero().SetPosition(room.GetRoomCenterWorldPos());
    Hero().MoveComp->InvokePlayerMove();
  }
  static constexpr int startIndex = 0, hallIndex = 1, lairIndex = 2;
  static constexpr Vector2Int inStart{5, 3}, inHall{5, 15}, inLair{5, 26};  // cells of the map
};

// A piercing ray stays in the box, and hits it in each frame. So a single one is enough.
TEST_F(Boxes, ABoxBreaksOnTheThirdHitAndDropsItsGoodsOnce) {
  for (const int bullet : {shot, ray, piercingRay}) {
    SCOPED_TRACE(bullet);
    const int before = Gold();
    const auto box = Put(crate);
    const bool needsThreeShots = bullet != piercingRay;
    if (needsThreeShots) {
      for (const int hitsLeft : {2, 1}) {
        Fire(bullet);
        run.Step(600ms);  // until the bullet has hit the box
        ASSERT_EQ(box->hitsLeft, hitsLeft);
      }
    }
    Fire(bullet);
    EXPECT_TRUE(run.StepUntil([&] { return box->IsDisposed(); }, 600ms));
    run.Step(3.9s);  // until the gold is with the hero
    EXPECT_EQ(Gold(), before + 10);
  }
}

TEST_F(Boxes, BlastsOfHeroesHitBoxesButThoseOfMonstersDont) {
  const auto box = Put(crate);  // 3 m from the middle
  const auto enemy = AddTarget({0, 0, -3});
  const auto hitsLeftAfterBlast = [&](Entity& caller, ShapeType shape, FP reach) {
    Blast(caller, reach, shape);
    return box->hitsLeft;
  };
  for (const auto shape : {ShapeType::CIRCLE, ShapeType::SECTOR}) {
    SCOPED_TRACE(int(shape));
    box->hitsLeft = 5;
    EXPECT_EQ(hitsLeftAfterBlast(*enemy, shape, 4), 5);
    EXPECT_EQ(hitsLeftAfterBlast(Hero(), shape, 3), 5);
    EXPECT_EQ(hitsLeftAfterBlast(Hero(), shape, 3.1_fp), 2);  // a blast counts for three hits
  }
  const auto boxesInReach = [&] { return run.World().GetRoundDestructibleBoxByPos(middle, 4, nullptr); };
  EXPECT_THAT(boxesInReach(), SizeIs(1));
  hitsLeftAfterBlast(Hero(), ShapeType::CIRCLE, 4);
  run.Step(5);  // until the broken box has disappeared
  EXPECT_TRUE(box->IsDisposed());
  EXPECT_THAT(boxesInReach(), IsEmpty());
}

TEST_F(Boxes, TheMonsterComesOutWhateverBreaksTheBox) {
  const std::pair<const char*, std::function<void()>> attacks[] = {
      {"shot", [&] { Fire(shot); }}, {"ray", [&] { Fire(ray); }}, {"blast", [&] { Blast(Hero(), 4); }}};
  for (const auto& [name, attack] : attacks) {
    SCOPED_TRACE(name);
    const auto box = Put(cage);
    attack();
    run.Step(900ms);  // until the attack has hit the box, and the box has disappeared
    EXPECT_TRUE(box->IsDisposed());
    const auto monsters = run.Map().GetCurRoomInstance()->GetCurRoomMonsters();
    EXPECT_THAT(monsters, SizeIs(1));
    for (const auto& monster : monsters) monster->DisposeAll();
  }
}

// A box disappears a moment after a blast, and then its monster comes out.
TEST_F(Boxes, NoMonsterOfABoxComesIntoTheNextMap) {
  const auto box = Put(cage);
  Blast(Hero(), 4);
  run.Step();
  ASSERT_EQ(box->hitsLeft, 0);
  constexpr bool isFirstMap = true;  // without the 0.7 s in which the heroes vanish
  run.Map().GotoNextMap(isFirstMap);
  run.Step(5);
  for (const MonsterEntity* const monster : run.World().GetMonsters()) EXPECT_NE(monster->IDType, target);
}

TEST_F(Boxes, ABoxWithoutAMonsterLeavesTheRoomCleared) {
  const auto hall = ClearRoom(hallIndex);
  EXPECT_TRUE(BreakBox(*hall, emptyCage, inHall));
  EXPECT_EQ(hall->RoomState(), ERoomState::ePassed);
}

// When the doors close, all heroes and helpers are put into the room, wherever they are.
TEST_F(Boxes, AMonsterOutOfABoxClosesTheDoorsOfAClearedRoom) {
  constexpr TSVector placeInLair{5, 0, -25}, placeInCorridor{5, 0, -10.5_fp};
  CMapMgr& map = run.Map();
  const auto hall = ClearRoom(hallIndex);
  const auto mate = run.World().CreateEntity<Player>(heroes::ranger, placeInLair, Rotation::identity);
  mate->InitWeapon();
  const auto helper =
      run.World().CreateEntity<AssistCalledEntity>(monsters::dummy, middle, Rotation::identity, &Hero());
  Hero().SetPosition(placeInCorridor);
  Hero().CurRoomIndex = hallIndex;  // he has just left the hall
  ASSERT_EQ(map.CurRoomIndex, startIndex);
  EXPECT_TRUE(BreakBox(*hall, cage, inHall));
  EXPECT_EQ(hall->RoomState(), ERoomState::eFight);
  EXPECT_EQ(map.CurRoomIndex, hallIndex);
  for (const BaseEntity* const each : std::initializer_list<BaseEntity*>{&Hero(), mate.Get(), helper.Get()})
    EXPECT_TRUE(hall->IsFree(each->Position())) << each->ToString();
  const auto monsters = hall->GetCurRoomMonsters();
  ASSERT_THAT(monsters, SizeIs(1));
  EXPECT_EQ(monsters[0]->IDType, target);
  EXPECT_TRUE(hall->IsFree(monsters[0]->Position()));
  run.Kill(*monsters[0]);
  EXPECT_TRUE(run.StepUntil([&] { return hall->RoomState() == ERoomState::ePassed; }, 3.9s));
}

// A shot may break a box when the heroes already fight in the next room.
TEST_F(Boxes, AMonsterOutOfABoxInAnotherRoomWaitsForTheNextVisit) {
  CMapMgr& map = run.Map();
  const auto hall = ClearRoom(hallIndex);
  const auto enemy = AddTarget({0, 0, -3});
  ASSERT_TRUE(map.GetRoomFight().Begin(*map.GetCurRoomInstance(), middle));
  EXPECT_TRUE(BreakBox(*hall, cage, inHall));
  EXPECT_EQ(map.CurRoomIndex, startIndex);
  EXPECT_NE(hall->RoomState(), ERoomState::ePassed);
  ASSERT_THAT(hall->GetCurRoomMonsters(), SizeIs(1));
  EXPECT_TRUE(hall->GetCurRoomMonsters()[0]->IsHidden());
  run.Kill(*enemy);
  ASSERT_TRUE(run.StepUntil([&] { return !map.GetRoomFight().ActiveRoom(); }));
  EXPECT_FALSE(hall->GetCurRoomMonsters()[0]->IsHidden());  // all doors are open, so the player may see it from afar
  MoveHeroInto(*hall);
  EXPECT_EQ(map.GetRoomFight().ActiveRoom(), hall.Get());
}

// The start room has no monsters of its own.
TEST_F(Boxes, AMonsterOutOfABoxClosesTheDoorsOfARoomWithoutMonsters) {
  const Ref<CRoomInstance> start(run.Map().GetCurRoomInstance());
  start->SetRoomState(ERoomState::eInited);  // there is no fight
  EXPECT_TRUE(BreakBox(*start, cage, inStart));
  EXPECT_EQ(run.Map().GetRoomFight().ActiveRoom(), start.Get());
  ASSERT_THAT(start->GetCurRoomMonsters(), SizeIs(1));
  run.Kill(*start->GetCurRoomMonsters()[0]);
  EXPECT_TRUE(run.StepUntil([&] { return start->RoomState() == ERoomState::ePassed; }, 3.9s));
}

TEST_F(Boxes, AMonsterOutOfABoxInARoomWithoutMonstersWaitsUntilTheFightElsewhereIsWon) {
  CMapMgr& map = run.Map();
  const Ref<CRoomInstance> start(map.GetCurRoomInstance()), hall = map.GetRoomInsts()[hallIndex];
  start->SetRoomState(ERoomState::eInited);
  hall->CurLayer = hall->TotalLayer;  // no further wave follows
  ASSERT_TRUE(map.GetRoomFight().Begin(*hall, hall->GetRoomCenterWorldPos()));
  EXPECT_TRUE(BreakBox(*start, cage, inStart));
  EXPECT_EQ(map.GetRoomFight().ActiveRoom(), hall.Get());
  for (const auto& monster : hall->GetCurRoomMonsters()) run.Kill(*monster);
  ASSERT_TRUE(run.StepUntil([&] { return !map.GetRoomFight().ActiveRoom(); }));
  MoveHeroInto(*start);
  EXPECT_EQ(map.GetRoomFight().ActiveRoom(), start.Get());
}

// It comes into the room that a hero has entered last.
TEST_F(Boxes, AMonsterOutOfABoxInACorridorIsFoughtInTheCurrentRoom) {
  constexpr Vector2Int inCorridor{5, 10};
  CRoomInstance& start = *run.Map().GetCurRoomInstance();
  start.SetRoomState(ERoomState::ePassed);
  EXPECT_TRUE(BreakBox(start, cage, inCorridor));
  EXPECT_THAT(start.GetCurRoomMonsters(), SizeIs(1));
  EXPECT_EQ(run.Map().GetRoomFight().ActiveRoom(), &start);
}

TEST_F(Boxes, AMonsterOutOfABoxInTheRoomOfADeadBossIsFoughtWithoutAnEntrance) {
  CMapMgr& map = run.Map();
  const auto lair = ClearRoom(lairIndex);
  const auto enemy = AddTarget({0, 0, -3});
  ASSERT_TRUE(map.GetRoomFight().Begin(*map.GetCurRoomInstance(), middle));
  EXPECT_TRUE(BreakBox(*lair, cage, inLair));
  ASSERT_NE(lair->RoomState(), ERoomState::ePassed);
  run.Kill(*enemy);
  ASSERT_TRUE(run.StepUntil([&] { return !map.GetRoomFight().ActiveRoom() && !run.World().PauseAction(); }));
  MoveHeroInto(*lair);
  run.Step();
  EXPECT_EQ(map.GetRoomFight().ActiveRoom(), lair.Get());
  EXPECT_FALSE(run.World().PauseAction());  // the battle pauses for the entrance of a boss
}

struct Traps : RoomObjects {
  void StepOn(Player& player, const BaseEntity& trap) {
    player.SetPosition(trap.Position());
    player.MoveComp->InvokePlayerMove();
  }
  int CountHits(Player& player, Duration time) {
    const auto life = [&] { return player.HPValue() + player.DataEntity->GetCurrentShield(); };
    int hits = 0;
    for (int frame = 0; frame < FramesOf(time); ++frame) {
      const int64_t before = life();
      run.Step();
      hits += life() < before;
    }
    return hits;
  }
  // True if the trap's view has got this change since the last call, and no other one.
  bool HasComeOut() { return TakeTrapStates() == std::vector{true}; }
  bool HasGoneIn() { return TakeTrapStates() == std::vector{false}; }
  std::vector<bool> TakeTrapStates() {
    std::vector<bool> states;
    for (const auto& change : run.Take<LMEvent_Map_ChangeTrapState>()) states.push_back(change.bTrap);
    return states;
  }
  static constexpr Duration inAndOut = 6.6s;  // spikes stay in for 2 s and out for 3 s, so they strike in this time
};

// The spikes stay in for 2 s, and out for 3 s. They hurt each hero on them once a second.
TEST_F(Traps, SpikesComeOutByTurnsAndHurtEachHeroOnThem) {
  const auto trap = Put<FloorSpikes>(spikes, {0, 0, 2});
  const auto mate = run.World().CreateEntity<Player>(heroes::ranger, middle, Rotation::identity);
  mate->InitWeapon();
  run.Step(2);               // until the trap has a view
  EXPECT_TRUE(HasGoneIn());  // its first turn counts from the start of the battle, and is over
  StepOn(Hero(), *trap);
  EXPECT_EQ(CountHits(Hero(), 1.9s), 0);
  run.Step();
  EXPECT_TRUE(HasComeOut());
  EXPECT_EQ(CountHits(Hero(), 500ms), 1);  // at once
  StepOn(*mate, *trap);
  EXPECT_EQ(CountHits(*mate, 300ms), 1);   // at once, too
  EXPECT_EQ(CountHits(Hero(), 300ms), 1);  // a second after his first hit
  EXPECT_EQ(CountHits(*mate, 500ms), 1);
  for (Player* const hero : {&Hero(), mate.Get()}) EXPECT_TRUE(hero->GetBuffByID(slowed));
  Hero().SetPosition(middle);  // as by a charge: the trap isn't told that he has moved
  EXPECT_EQ(CountHits(Hero(), 1.4s), 0);
  EXPECT_TRUE(HasGoneIn());
}

TEST_F(Traps, SpikesHurtAHeroAfterAFriendHasLeftTheBattleOnThem) {
  const auto trap = Put<FloorSpikes>(spikes, {0, 0, 2});
  const auto mate = run.World().CreateEntity<Player>(heroes::ranger, middle, Rotation::identity);
  mate->InitWeapon();
  run.Step(2);
  StepOn(*mate, *trap);
  StepOn(Hero(), *trap);
  run.World().RemoveEntity(*mate);
  mate->DisposeAll();
  EXPECT_GT(CountHits(Hero(), inAndOut), 0);
}

// Mud also slows an invisible hero, whom spikes would leave alone.
TEST_F(Traps, MudSlowsHeroesWithoutHurtingThemAlsoInvisibleOnes) {
  Hero().IsInvisible = true;
  const auto trap = Put<FloorTrap>(mud, {0, 0, 2});
  run.Step();
  StepOn(Hero(), *trap);
  EXPECT_EQ(CountHits(Hero(), inAndOut), 0);
  EXPECT_TRUE(Hero().GetBuffByID(slowed));
  EXPECT_THAT(TakeTrapStates(), IsEmpty());  // mud neither comes out nor goes in
}

TEST_F(Traps, ATrapWithoutReadableTimesLogsOneErrorAndDoesNothing) {
  ErrorLog errors;
  const auto trap = Put<FloorSpikes>(misspeltTrap, {0, 0, 2});
  run.Step();
  StepOn(Hero(), *trap);
  EXPECT_EQ(CountHits(Hero(), inAndOut), 0);
  EXPECT_THAT(errors.Take(), SizeIs(1));
}

TEST_F(Traps, ATrapWithAnUnknownBuffLogsOneError) {
  struct Curse : FloorSpikes {
    Curse() { ClassID = spikes; }  // the game ticks spikes by this id, and the sample game has no others
  };
  ErrorLog errors;
  const auto trap = run.World().CreateEntity<Curse>(trapWithUnknownBuff, middle, Rotation::identity);
  EXPECT_THAT(errors.Take(), SizeIs(1));
  run.Step();
  StepOn(Hero(), *trap);  // its spikes are out from the beginning, for 9999 s
  run.Step(600ms);        // spikes give their buff each 0.5 s
  EXPECT_THAT(errors.Take(), IsEmpty());
}

struct NeutralTraps : RoomObjects {
  Ref<NeutralTrapEntity> PutTurret() {  // 3 m ahead of the hero. It sleeps
    return Put<NeutralTrapEntity>(turret, {0, 0, 3});
  }
};

// The boss answers each hit with a shard: see bosses_test.cpp in tests/battle/ai.
TEST_F(NeutralTraps, ABossIsToldWhenAHeroHitsHisOrb) {
  constexpr int orb = 15001105;  // has a radius of 5 m
  const auto boss = AddTarget({0, 0, -3});
  const auto calls = Make<EventCount>(*boss, EntityEvent::Create150011Bullet);
  run.World().CreateEntityByTypeID(orb, ETypeEntity::EntityComp, middle + TSVector{0, 0, 8}, Rotation::identity,
                                   {.owner = boss.Get()});
  Fire(shot);
  run.Step(600ms);  // until the shot has hit the orb
  EXPECT_EQ(calls->count, 1);
}

TEST_F(NeutralTraps, HeroesOnlyAimAtATrapThatIsAwake) {
  constexpr FP range = 10;
  const auto trap = PutTurret();
  EXPECT_FALSE(run.World().FindTargetThroughWalls(Hero(), range));
  trap->OnNeutralTrapAwake();
  EXPECT_EQ(run.World().FindTargetThroughWalls(Hero(), range), trap.Get());
}

TEST_F(NeutralTraps, DoorsStayClosedWhileATrapIsAwake) {
  CRoomInstance& room = *run.Map().GetCurRoomInstance();
  const auto trap = PutTurret();
  trap->SetHPValue(2);
  trap->OnNeutralTrapAwake();        // its behaviour tree calls this when a hero is near
  run.Kill(*AddTarget({0, 0, -3}));  // the fight would end now, but a trap is awake
  run.Step(2.6s);                    // without the trap, the doors would be open by then
  EXPECT_EQ(room.RoomState(), ERoomState::eFight);
  Fire(shot);
  run.Step(600ms);                // until the shot has hit the trap
  EXPECT_EQ(trap->HPValue(), 1);  // each hit takes 1 HP, however hard it is
  Blast(Hero(), 4);
  run.Step(3);  // the blast takes its last HP, and it disappears
  EXPECT_TRUE(trap->IsDisposed());
  EXPECT_EQ(room.RoomState(), ERoomState::eFight);
  run.Step(2.1s);  // 2 s after its end, the doors open
  EXPECT_EQ(room.RoomState(), ERoomState::ePassed);
  run.Step(2.6s);         // until the gold is with the hero
  EXPECT_EQ(Gold(), 10);  // what the trap drops
}

TEST_F(NeutralTraps, ATrapOfAnotherRoomKeepsNoDoorsClosed) {
  CMapMgr& map = run.Map();
  map.GetCurRoomInstance()->SetRoomState(ERoomState::ePassed);
  const auto trap = PutTurret();
  trap->StopTheDoor = true;  // awake
  const Ref<CRoomInstance> hall = map.GetRoomInsts()[1];
  trap->SetPosition(hall->GetRoomCenterWorldPos());  // turrets stand still, but other traps follow the heroes
  ASSERT_TRUE(map.GetRoomFight().Begin(*hall, hall->GetRoomCenterWorldPos()));
  EXPECT_TRUE(run.StepUntil([&] {
    for (const auto& monster : hall->GetCurRoomMonsters()) run.Kill(*monster);
    return !map.GetRoomFight().ActiveRoom();
  }));
}

}  // namespace
