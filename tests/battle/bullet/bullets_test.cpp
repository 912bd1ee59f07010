// Bullets in flight, in a room of the sample level in which a fight is on. A logic frame takes 66 ms.
//
// The names of the tests say what a bullet does. The end of a bullet has two steps: it is removed, and its next tick
// disposes it.
#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bombs.h"
#include "battle/bullet/bullet_data.h"
#include "battle/bullet/curving_bullets.h"
#include "battle/bullet/formations.h"
#include "battle/bullet/homing_bullets.h"
#include "battle/bullet/interval_hurts.h"
#include "battle/bullet/lasers.h"
#include "battle/bullet/lobbed_bullet.h"
#include "battle/bullet/orbit_bullet.h"
#include "battle/bullet/riding_blades.h"
#include "battle/bullet/splitting_bullets.h"
#include "battle/bullet/strikes.h"
#include "battle/bullet/walking_wall.h"
#include "battle/combat/arena.h"
#include "battle/entity/assist_entity.h"
#include "battle/level/way_finding.h"
#include "battle/objects/walls_and_doors.h"
#include "battle/skill/area_effects.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/math_utils.h"
#include "shell/app/layers.h"
#include "shell/events/effects.h"
#include "shell/events/views.h"
#include "support/sample_game.h"
#include "support/weapon_rows.h"

using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// The bullets, in the order of their rows in Rows(). If there is no remark, a bullet flies 10 m a second, which are
// 0.66 m in a frame.
constexpr int plain = plainBullet;
constexpr int slow = 9900002;     // 1 m a second, for 0.3 s
constexpr int fast = 9900021;     // 40 m a second, through targets
constexpr int still = 9900017;    // stays where it is made, doesn't end at targets, and reaches 3 m
constexpr int guarded = 9900023;  // nothing ends it in its first 0.3 s
constexpr int delayed = 9900003;  // stays for 0.5 s where it has hit
constexpr int wallPassing = 9900019;
constexpr int stray = 9900022;    // 200 m a second, through walls, as far as it likes
constexpr int lobbed = 9900007;   // in an arc
constexpr int wave = 9900008;     // swings 1 m to the left and to the right
constexpr int hunting = 9900011;  // 5 m a second, to an enemy, around the obstacles of the room
// In each frame, rays search the way of these bullets for targets and walls. The others find what their body touches.
constexpr int ray = 9900004;         // 60 m a second, which are 4 in a frame
constexpr int slowRay = 9900016;     // 4 m a second
constexpr int rayThrough = 9900005;  // like "ray", but through targets
constexpr int guardedRay = 9900024;  // 10 m a second; touches nothing in its first 0.3 s
constexpr int bouncing = 9900006;    // like "ray", but can bounce off walls
constexpr int homing = 9900009;      // 5 m a second; turns to its target after 0.3 s
// These ids have classes of their own.
constexpr int laser = 1010106;         // 15 m long
constexpr int groundBomb = 101002301;  // leaves an area on the ground
constexpr int rangeBomb = 1010022;     // explodes at its end
constexpr int stickyBomb = 1010014;    // sticks to its target
constexpr int lightningRod = 1010013;  // the sample game has its row: rays find what it sticks to
constexpr int timeBomb = 1010021;
constexpr int pellet = 1010104;       // makes a fan of three plain bullets
constexpr int ringMember = 2001106;   // doesn't move, and passes everything
constexpr int ringed = 9900020;       // a ring with four members
constexpr int fanOfCopies = 2000036;  // makes three bullets of the next row
constexpr int copy = 9900014;         // a plain bullet. Its row is a copy of the one above, so it still names a child
// Damaged rows.
constexpr int badShape = 9900010, badCurve = 9900012, badSpeed = 9900013, badAttributes = 9900018;
constexpr int endless = 2000035;    // makes three bullets of its own row
constexpr int countless = 9900015;  // asks for 2000000000 bullets

constexpr int staff = 88001, slowGun = 88002, quickGun = 88003;  // weapons; the guns shoot once and twice a second
constexpr int deadEffect = 8100002;                              // the end of a bullet
constexpr int groundEffect = 4000244, bombEffect = 4000241;      // areas that a ground bomb and a sticky bomb leave
constexpr bool atOnce = true;                                    // for GotoNextMap(): the heroes don't vanish first
constexpr int64_t alwaysCritical = 200 * percent, neverCritical = -10000 * percent;  // for ChangeAttribute("CritRate%")

std::string Rows() {
  const TableCell showsEnd{"iDeadEffectID", deadEffect};
  const TableCell passesWalls{"iSpecialAttribute", throughWalls}, passesTargets{"iSpecialAttribute", throughTargets},
      passesAll{"iSpecialAttribute", throughWalls | throughTargets};
  const TableCell swingsOneMetre{"sMoveparam", "2000|500"};  // thousandths: 2 m to each side, times 0.5
  const TableCell isExplosion{"iBlast", 1};                  // gets the hero's bonuses for explosions
  const TableCell standsStill{"sSpeed", 0};
  const auto flies = [](BulletMover::Ballistic kind) { return TableCell{"iBallistic", kind}; };
  constexpr int arc = 990001, badArc = 990002;  // curves
  const auto circle = [](int effect) {          // an area with a radius of 2 m
    return TableRow("Fx_fx", {{"iFxID", effect}, {"iHurtShapeType", 1}, {"sHurtShapeParam", "0|0|2000"}});
  };

  return SmallBulletRow(plain, {showsEnd}) + SmallBulletRow(slow, {{"sSpeed", 1}, {"iAliveTime", 300}, showsEnd}) +
         SmallBulletRow(fast, {{"sSpeed", 40}, {"sDistance", 40}, passesTargets}) +
         BulletRow(still, {standsStill, {"SAoeRange", 3}, passesTargets}) +
         SmallBulletRow(guarded, {{"iCreateProtectTime", 300}}) +
         SmallBulletRow(delayed, {{"iDeadDelay", 500}, showsEnd}) +
         BulletRow(wallPassing, {{"sDistance", 40}, passesWalls}) +
         BulletRow(stray, {{"sSpeed", 200}, {"sDistance", -1}, passesWalls}) +
         BulletRow(lobbed, {flies(BulletMover::eParabola), {"iParabolaBallistic", arc}, passesWalls}) +
         BulletRow(wave, {flies(BulletMover::eWave), {"sDistance", 99}, swingsOneMetre, passesWalls}) +
         BulletRow(hunting, {flies(BulletMover::eTracking), {"sSpeed", 5}}) +

         BulletRow(ray, {flies(BulletMover::eRaycast), {"sSpeed", 60}, showsEnd}) +
         BulletRow(slowRay, {flies(BulletMover::eRaycast), {"sSpeed", 4}}) +
         BulletRow(rayThrough, {flies(BulletMover::eRaycast), {"sSpeed", 60}, passesTargets, showsEnd}) +
         BulletRow(guardedRay, {flies(BulletMover::eRaycast), {"iCreateProtectTime", 300}}) +
         BulletRow(bouncing,
                   {flies(BulletMover::eRaycast), {"sSpeed", 60}, {"sDistance", 200}, {"iReboundWall", 1}, showsEnd}) +
         BulletRow(homing, {flies(BulletMover::eRaycast), {"sSpeed", 5}, {"iFaceTargetDelay", 300}}) +

         SmallBulletRow(groundBomb) + SmallBulletRow(rangeBomb, {isExplosion}) +
         BulletRow(stickyBomb, {{"iStayWall", 1}}) +
         BulletRow(pellet, {{"iSubBulletID", plain}, {"iSubBulletNum", 3}}) +
         BulletRow(ringMember, {standsStill, passesAll}) +
         BulletRow(ringed, {standsStill, {"iSubBulletID", ringMember}, {"iSubBulletNum", 4}, passesAll}) +

         BulletRow(fanOfCopies, {{"iSubBulletID", copy}, {"iSubBulletNum", 3}}) +
         BulletRow(copy, {{"iSubBulletID", copy}, {"iSubBulletNum", 3}}) +

         BulletRow(badShape, {{"sSpeed", 1}, {"iHurtShapeType", 1}, {"sHurtShapeParam", "200|wide|0"}}) +
         BulletRow(badCurve, {flies(BulletMover::eParabola), {"iParabolaBallistic", badArc}, passesWalls}) +
         BulletRow(badSpeed, {{"sSpeed", "fast"}}) + BulletRow(badAttributes, {{"sAttributes", "Atack + 5|HP +x"}}) +
         BulletRow(endless, {{"iSubBulletID", endless}, {"iSubBulletNum", 3}}) +
         BulletRow(countless, {{"iSubBulletID", plain}, {"iSubBulletNum", 2000000000}}) +
         GunRow(staff, {{"iWeaponSubType", WeaponSubType::Fazhang}}) + GunRow(slowGun, {{"iAttackSpeed", 1000}}) +
         GunRow(quickGun, {{"iAttackSpeed", 2000}}) + circle(groundEffect) + circle(bombEffect) + R"(
[Curve_curve]
iID     sValues
990001  0;0;0|0.5;1;0|1;0;0
990002  0;0;0|0.5;high;0
)";
}

struct BulletsTest : ArenaTest {
  BulletsTest() : ArenaTest(Rows()) {}
  std::size_t CountDeadEffects() {  // the bullets that have shown their end since the last call
    return std::size_t(std::ranges::count(run.Take<LMEvent_PlayEffByID>(), deadEffect, &LMEvent_PlayEffByID::fxID));
  }
  Ref<BulletBaseEntity> FireRayAndWait(int id) {
    const auto bullet = Fire(id);
    run.Step(5);  // it flies 4 m in a frame, so it has reached all targets
    return bullet;
  }
  int FramesUntilEnd(const BulletBaseEntity& bullet) {
    constexpr int limit = 100;
    int frames = 0;
    for (; !bullet.IsRemoved() && frames < limit; ++frames) run.Step();
    return frames;
  }
  void PreventCrits() { ChangeAttribute(Hero(), "CritRate%", neverCritical); }
  static TSVector Direction(FP heading) { return {Sin(heading), 0, Cos(heading)}; }
  FP DistanceToWall(FP heading) {  // from the middle
    constexpr uint32_t walls = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone);
    constexpr int behindAllWalls = 40;
    return run.World().PhysicsMgr().RaycastAll(middle, Direction(heading), behindAllWalls, walls).at(0).distance;
  }
};

TEST(BulletMoverTest, KeepsTheNumbersOfTheWeaponTable) {
  using enum BulletMover::Ballistic;
  const std::vector<int> kinds{eStraight, eRaycast, eParabola, eLaser, eWave, eTracking, eTrackTargetPos};
  EXPECT_THAT(kinds, ElementsAre(0, 1, 2, 4, 5, 6, 7));  // of iBallistic. No bullet has 3
}

TEST_F(BulletsTest, HurtsATargetOnceAndEndsThere) {
  const auto enemy = AddTarget({0, 0, 3});
  const auto bullet = Fire(plain);
  ASSERT_TRUE(run.StepUntil([&] { return bullet->IsDisposed(); }, 2s));
  const int64_t lost = LostHP(*enemy);
  EXPECT_GT(lost, 0);
  EXPECT_EQ(CountDeadEffects(), 0u);  // a hero's bullet ends at its target without this effect
  run.Step(600ms);                    // no second hit comes
  EXPECT_EQ(LostHP(*enemy), lost);
}

TEST_F(BulletsTest, HitsTargetsThatAFastBulletCouldJumpOver) {
  const auto first = AddTarget({0, 0, 1}), second = AddTarget({0, 0, 3});
  for (int tenths = 10; tenths < 23; ++tenths) {  // the bullet flies 2.6 m in a frame, and could miss any place
    first->SetPosition(middle + TSVector{0, 0, FP(tenths) / 10});
    Fire(fast);
    run.Step(500ms);
    EXPECT_GT(LostHP(*first), 0) << tenths;
    EXPECT_GT(LostHP(*second), 0) << tenths;
    Heal(*first);
    Heal(*second);
  }
}

TEST_F(BulletsTest, StopsANarrowBulletAtTheCornerOfARock) {
  constexpr int narrow = 80001001;  // the pistol's bullet, which flies about 1 m in a frame
  constexpr int rockID = 10200;
  const auto rock = run.World().CreateEntityByTypeID(rockID, ETypeEntity::Goods, middle, Rotation::identity);
  run.Step();
  const TSVector corner = rock->Position() + TSVector{0.4_fp, 0, -0.4_fp};  // just inside of the rock
  // The bullet starts 1 to 2 m before the corner. So a frame ends at any place before, in and behind the rock.
  for (int tenths = 10; tenths < 21; ++tenths) {
    const auto bullet = Fire(narrow, 45);
    bullet->SetPosition(corner - TSVector{1, 0, 1}.Normalized() * (FP(tenths) / 10));
    run.Step(4);
    EXPECT_TRUE(bullet->IsDisposed()) << tenths;
  }
}

TEST_F(BulletsTest, PassesOpenDoorsButNotClosedDoors) {
  const auto& doors = run.Map().GetCurRoomInstance()->doorList;
  ASSERT_FALSE(doors.empty());
  RoomDoor& door = *doors[0];
  for (const int id : {plain, ray}) {
    for (const EDoorState state : {EDoorState::eOpen, EDoorState::eClose}) {
      door.SetDoorState(state);
      run.Step(2);
      const TSVector start = door.Position() + TSVector{0, 0, 3};
      const auto bullet = Fire(id, 180);  // toward -z, where the door is
      bullet->SetPosition({start.x, bullet->Position().y, start.z});
      run.Step(0.7s);  // the slower bullet flies 7 m
      const bool passed = bullet->Position().z < door.Position().z - 1;
      EXPECT_EQ(passed, state == EDoorState::eOpen) << id;
      if (!bullet->IsDisposed()) bullet->DisposeAll();
    }
  }
}

TEST_F(BulletsTest, ShowsItsEndOnceWhenItsTimeIsUp) {
  const auto bullet = Fire(slow);
  EXPECT_EQ(FramesUntilEnd(*bullet), 5);  // 0.3 s
  run.Step(3);
  EXPECT_EQ(CountDeadEffects(), 1u);
}

TEST_F(BulletsTest, EndsFarOutsideOfTheMapWithoutARange) {
  const auto bullet = Fire(stray);
  EXPECT_EQ(FramesUntilEnd(*bullet), 38);  // after 500 m, with 13.2 m in each frame
}

TEST_F(BulletsTest, StaysWhereItHasHitIfItsRowHasADelay) {
  const auto enemy = AddTarget({0, 0, 3});
  const auto bullet = Fire(delayed);
  ASSERT_TRUE(run.StepUntil([&] { return bullet->DelayEntered; }, 2s));
  const TSVector place = bullet->Position();
  run.Step(6);
  EXPECT_FALSE(bullet->IsRemoved());
  run.Step();  // 0.5 s are eight frames, and the first was that of the hit
  EXPECT_TRUE(bullet->IsRemoved());
  EXPECT_EQ(bullet->Position(), place);
}

TEST_F(BulletsTest, DoesNotEndAtATargetInItsProtectTime) {
  AddTarget({0, 0, -1.5_fp});
  const auto far = AddTarget({0, 0, 2.5_fp});
  for (const int id : {guarded, guardedRay}) {
    Heal(*far);
    Fire(id)->SetPosition(middle - TSVector::forward * 3);  // reaches the targets after 0.1 s and after 0.5 s
    run.Step(600ms);
    EXPECT_GT(LostHP(*far), 0) << id;
  }
}

TEST_F(BulletsTest, GivesTheDebuffsOfItsShooterByTouchAndByRays) {
  constexpr int slowed = 5004;
  Hero().AddDebuff(slowed);  // for those whom his bullets hit
  for (const int id : {plain, ray}) {
    const auto enemy = AddTarget({0, 0, 3});
    Fire(id);
    run.Step(600ms);
    EXPECT_TRUE(enemy->HasBuff(slowed)) << id;
    enemy->DisposeAll();
  }
}

TEST_F(BulletsTest, HitsTheNearestTargetFirstWithARay) {
  const auto near = AddTarget({0, 0, 1.5_fp}), far = AddTarget({0, 0, 3});
  FireRayAndWait(ray);
  EXPECT_GT(LostHP(*near), 0);
  EXPECT_EQ(LostHP(*far), 0);
}

TEST_F(BulletsTest, HurtsAllTargetsThroughWhichARayFliesOnceAndTheNearestFirst) {
  struct HitOrder : Object {
    std::vector<const Entity*> targets;
    void On(const std::string&, int, const EventArgs& args) { targets.push_back(args[0].Entity<Entity>()); }
  };
  const auto hits = Make<HitOrder>();
  run.Map().AddEvent(EntityEvent::MonsterBeHit, {hits.Get(), &HitOrder::On});
  const auto near = AddTarget({}), far = AddTarget({});
  const TSVector start = middle - TSVector::forward * 3;
  for (int tenths = 10; tenths < 50; tenths += 5) {  // the bullet flies 4 m in a frame. So it reaches both, or only one
    near->SetPosition(start + TSVector::forward * (FP(tenths) / 10));
    far->SetPosition(near->Position() + TSVector::forward);
    Fire(rayThrough)->SetPosition(start);
    run.Step(5);
    EXPECT_THAT(std::exchange(hits->targets, {}), ElementsAre(near.Get(), far.Get())) << tenths;
  }
}

TEST_F(BulletsTest, FliesThroughTargetsThatItHitsCritically) {
  const auto near = AddTarget({0, 0, 1.5_fp}), far = AddTarget({0, 0, 3});
  ChangeAttribute(Hero(), "CritThrough", 1);
  ChangeAttribute(Hero(), "CritRate%", alwaysCritical);
  FireRayAndWait(ray);
  EXPECT_GT(LostHP(*near), 0);
  EXPECT_GT(LostHP(*far), 0);

  Heal(*near), Heal(*far);
  PreventCrits();
  const auto bullet = FireRayAndWait(ray);
  EXPECT_GT(LostHP(*near), 0);
  EXPECT_EQ(LostHP(*far), 0);
  EXPECT_TRUE(bullet->IsDisposed());
  EXPECT_LT(bullet->Position().z, near->Position().z);
}

TEST_F(BulletsTest, BouncesOffAWallAsOftenAsItMay) {
  ChangeAttribute(Hero(), "ReboundWall", 1);  // once. The bullet's row only lets it bounce
  const auto bullet = Fire(bouncing, 20);
  ASSERT_TRUE(run.StepUntil([&] { return bullet->DataMgr()._ReboundWallCnt == 1; }, 4s));
  const TSVector direction = bullet->moveDir;
  EXPECT_NEAR(std::abs(direction.x.ToFloat()), Sin(20).ToFloat(), 0.001);  // only the sign of x or z has changed
  EXPECT_NEAR(std::abs(direction.z.ToFloat()), Cos(20).ToFloat(), 0.001);
  EXPECT_FALSE(direction.x > 0 && direction.z > 0);
  run.Step();
  EXPECT_TRUE(run.Map().GetCurRoomInstance()->IsPosInRoom(bullet->Position()));
  ASSERT_TRUE(run.StepUntil([&] { return bullet->IsDisposed(); }, 4s));
  EXPECT_EQ(bullet->EndedBy, BulletEnd::Hit);  // at the next wall
  EXPECT_EQ(CountDeadEffects(), 1u);
}

TEST_F(BulletsTest, FliesInAnArc) {
  const auto arc = Fire(lobbed);
  FP highest;
  const auto hasLanded = [&] {
    highest = Max(highest, arc->Position().y);
    return arc->IsDisposed();
  };
  ASSERT_TRUE(run.StepUntil(hasLanded, 2s));
  EXPECT_NEAR(highest.ToFloat(), 4, 0.3);  // the curve's height of 1 stands for 4 m
  // Without a target, an arc is 7 m long, and the bullet lands after 90 % of it. It flies 0.66 m in a frame.
  EXPECT_NEAR((arc->Position().z - middle.z).ToFloat(), 7 * 0.9, 0.67);
}

TEST_F(BulletsTest, SwingsToBothSides) {
  const auto swinging = Fire(wave);
  std::vector<float> sides;
  for (int i = 0; i < 40 && !swinging->IsDisposed(); ++i) {
    run.Step();
    sides.push_back((swinging->Position().x - middle.x).ToFloat());
  }
  EXPECT_LT(sides.front(), 0);        // first to the left
  constexpr double stepAside = 0.34;  // in a frame, at most
  EXPECT_NEAR(std::ranges::min(sides), -1, stepAside);
  EXPECT_NEAR(std::ranges::max(sides), 1, stepAside);
}

TEST_F(BulletsTest, TurnsToItsTargetAfterADelay) {
  const auto enemy = AddTarget({3, 0, 0});
  const auto bullet = Fire(homing);
  bullet->OriginTraceTarget = enemy;          // chosen at the shot
  run.Step(4);                                // less than 0.3 s
  EXPECT_EQ(bullet->Position().x, middle.x);  // straight on
  ASSERT_TRUE(run.StepUntil([&] { return LostHP(*enemy) > 0; }, 2s));
}

TEST_F(BulletsTest, StillTurnsToItsTargetAfterItHasBrokenABoxInItsWay) {
  constexpr int boxID = 10300;
  run.World().CreateEntityByTypeID(boxID, ETypeEntity::Goods, middle + TSVector{0, 0, 2}, Rotation::identity);
  const auto enemy = AddTarget({0, 0, 4});
  const auto bullet = Fire(rayThrough);
  bullet->TraceTarget = enemy;
  bullet->TraceTargetList = {enemy};
  run.Step(3);  // the box stops the bullet
  ASSERT_LT(bullet->Position().z, middle.z + 2);
  enemy->SetPosition(middle + TSVector{3, 0, 4});
  run.Step(600ms);
  EXPECT_GT(LostHP(*enemy), 0);
}

TEST_F(BulletsTest, FliesToTheNearestEnemyAroundTheObstaclesOfTheRoom) {
  CRoomInstance& room = *run.Map().GetCurRoomInstance();
  CWayFinding& ways = run.Map().WayFinding();
  ways.Init(Ref(&room));
  for (const int x : {-1, 0, 1}) {  // a wall between the bullet and the near enemy
    constexpr int oneCell = 0;
    ways.AddWall(room.GetRoomXY(middle + TSVector{x, 0, 2}), oneCell);
  }
  const auto near = AddTarget({0, 0, 3}), far = AddTarget({-3, 0, -4});
  const auto bullet = Fire(hunting);
  FP farthestAside;
  const auto hasHit = [&] {
    farthestAside = Max(farthestAside, Abs(bullet->Position().x - middle.x));
    return LostHP(*near) > 0;
  };
  ASSERT_TRUE(run.StepUntil(hasHit, 2.5s));
  EXPECT_GT(farthestAside, 1);
  EXPECT_THAT(Bullets(), IsEmpty());
  EXPECT_EQ(LostHP(*far), 0);
}

// Without a target to hunt, both rays and the body of the bullet find an enemy in its way. That hurts it once.
TEST_F(BulletsTest, HurtsATargetOnceIfItFoundNobodyToHunt) {
  PreventCrits();
  for (MonsterEntity* const other : run.World().GetMonsters()) other->DisposeAll();
  const auto bullet = Fire(hunting);
  ASSERT_FALSE(bullet->MoveMgr().HasDestTarget());
  const auto enemy = AddTarget({0, 0, 2});  // comes too late to be hunted, but is in the way
  run.Step(1s);
  const int64_t lost = LostHP(*enemy);
  ASSERT_GT(lost, 0);
  Heal(*enemy);
  FireRayAndWait(ray);  // hurts once
  EXPECT_EQ(lost, LostHP(*enemy));
}

// The bullet searches its way in a room, and a map that can't be read has none.
TEST_F(BulletsTest, EndsAHuntingBulletWhenTheNextMapCannotBeRead) {
  AddTarget({3, 0, 3});
  const auto bullet = Fire(hunting, 180);  // hunts this target
  run.Step(3);
  Assets::AddFile(LevelRun::mapA, "");  // damages both maps
  Assets::AddFile(LevelRun::mapB, "");
  ErrorLog log;  // takes the errors that this causes
  run.Map().GotoNextMap(atOnce);
  run.Step(5);
  EXPECT_TRUE(bullet->IsDisposed());
}

TEST_F(BulletsTest, HurtsTwoNeighboursOnceEachOnItsWayThroughThem) {
  const auto near = AddTarget({0, 0, 1.5_fp}), far = AddTarget({0, 0, 2});
  ChangeAttribute(Hero(), "CritThrough", 1);
  ChangeAttribute(Hero(), "CritRate%", alwaysCritical);
  const auto lostBy = [&](int id) {
    Heal(*near), Heal(*far);
    Fire(id);
    run.Step(2s);
    return std::pair(LostHP(*near), LostHP(*far));
  };
  const auto lostByRay = lostBy(ray);
  EXPECT_GT(std::min(lostByRay.first, lostByRay.second), 0);
  EXPECT_EQ(lostBy(slowRay), lostByRay);  // the slow bullet is inside of them for several frames
}

TEST_F(BulletsTest, HurtsTargetsInALaserThatEndsAtAWallOrAtItsRange) {
  const auto enemy = AddTarget({0, 0, 3});
  for (const int heading : {0, 17, 45, 133, 215, 290}) {  // each has its own errors of rounding
    SCOPED_TRACE(heading);
    enemy->SetPosition(middle + Direction(heading) * 2);
    Heal(*enemy);
    Hero().transform->SetRotation(Rotation::Euler(0, heading, 0));  // the beam turns with him
    const auto beam = Fire(laser, heading);
    run.Step(3);
    EXPECT_GT(LostHP(*enemy), 0);
    const auto lengthOfBeam = [&] {
      const auto& segments = dynamic_cast<LaserBeam&>(*beam).GetSubBullets();
      return segments.at(0)->Body()->GetComponent<CustomTSBoxCollider>()->Size().z.ToFloat();
    };
    EXPECT_NEAR(lengthOfBeam(), DistanceToWall(heading).ToFloat(), 0.1);
    beam->DistanceRange = 2;
    run.Step();
    EXPECT_EQ(lengthOfBeam(), 2);
    beam->RemoveFromWorld();
    run.Step(3);
    EXPECT_THAT(Bullets(), IsEmpty());
  }
}

TEST_F(BulletsTest, DrawsAScaledBeamAsWideAsItHurts) {
  const auto widthOfBeam = [&](FP scale) {
    const auto beam = Fire(laser);
    beam->SetScale(scale);
    run.Step(4);
    const auto& segments = dynamic_cast<LaserBeam&>(*beam).GetSubBullets();
    const FP width = segments.at(0)->Body()->GetComponent<CustomTSBoxCollider>()->Size().x;
    const auto updates = run.Take<LMEvent_LaserViewUpdate>();
    EXPECT_GT(updates.size(), 1u);  // the first one when its view is bound, and then one in each frame
    for (const LMEvent_LaserViewUpdate& update : updates) EXPECT_EQ(update.width, width);
    beam->RemoveFromWorld();
    run.Step(3);
    return width;
  };
  EXPECT_EQ(widthOfBeam(2), widthOfBeam(1) * 2);
}

TEST_F(BulletsTest, HidesTheSegmentsThatALaserDoesNotNeed) {
  ChangeAttribute(Hero(), "ReboundWall", 3);
  constexpr int heading = 20;
  Hero().transform->SetRotation(Rotation::Euler(0, heading, 0));
  const auto beam = Fire(laser, heading);
  const FP wholeLength = beam->DistanceRange;
  const auto countVisible = [&] {
    int visible = 0, solid = 0;
    for (const auto& segment : dynamic_cast<LaserBeam&>(*beam).GetSubBullets()) {
      visible += segment->IsActive;
      solid += segment->Body()->Layer() != CLayerMgr::Hide;
    }
    EXPECT_EQ(visible, solid);  // what the player doesn't see touches nobody
    return visible;
  };
  run.Step(4);
  const int all = countVisible();
  ASSERT_GT(all, 1);  // walls reflect the beam
  beam->DistanceRange = 1;
  run.Step(2);
  EXPECT_EQ(countVisible(), 1);
  beam->DistanceRange = wholeLength;
  run.Step(2);
  EXPECT_EQ(countVisible(), all);
}

TEST_F(BulletsTest, ReflectsALaserAtOneMoreWallWithEachOfTwoBonuses) {
  Hero().transform->SetRotation(Rotation::Euler(0, 20, 0));  // the beam turns with him
  const auto countSegments = [&] {
    const auto beam = Fire(laser);
    beam->DistanceRange = 99;
    run.Step(2);
    const std::size_t count = dynamic_cast<LaserBeam&>(*beam).GetSubBullets().size();
    beam->RemoveFromWorld();
    run.Step(3);
    return count;
  };
  EXPECT_EQ(countSegments(), 2u);  // the second wall ends it
  ChangeAttribute(Hero(), "ReboundWall", 1);
  EXPECT_EQ(countSegments(), 3u);
  ChangeAttribute(Hero(), "LaserAttackAddReboundWall", 1);
  EXPECT_EQ(countSegments(), 4u);
}

TEST_F(BulletsTest, KeepsALaserWhenItsHeroRunsFartherThanItsRange) {
  const auto beam = Fire(laser);
  beam->DistanceRange = 1;
  Hero().SetPosition(middle + TSVector{0, 0, 2});
  run.Step(3);
  EXPECT_FALSE(beam->IsDisposed());
}

// A new segment would be invisible at first, and hurt the enemies inside at once.
TEST_F(BulletsTest, KeepsTheSegmentsOfALaserWhenItsHeroRunsFartherThanTheirRange) {
  const auto beam = Fire(laser);
  run.Step(3);
  const Ref<LaserSegment> segment = dynamic_cast<LaserBeam&>(*beam).GetSubBullets().at(0);
  Hero().SetPosition(middle - TSVector{0, 0, 24});
  run.Step(3);
  EXPECT_GT(segment->Position().DistanceTo(segment->posBorn), segment->DistanceRange);
  EXPECT_TRUE(segment->IsInUse);
}

TEST_F(BulletsTest, HurtsWithALaserAtTheWeaponsAttackSpeed) {
  const auto enemy = AddTarget({0, 0, 3});
  CAttributeBase& own = Attributes(Hero());
  own.Excute("AttackSpeed%", -own.AttackSpeedPercent.ValueLong());  // so only the speed of the gun is left
  const auto hitsInFourSeconds = [&](int gun) {
    Hero().WeaponComp->OnPickWeapon(gun, {.createPos = middle});
    const auto beam = Fire(laser);
    int hits = 0;
    for (int frame = 0; frame < 60; ++frame) {
      Heal(*enemy);
      run.Step();
      hits += LostHP(*enemy) > 0;
    }
    beam->RemoveFromWorld();
    run.Step(3);
    return hits;
  };
  EXPECT_EQ(hitsInFourSeconds(slowGun), 4);
  EXPECT_EQ(hitsInFourSeconds(quickGun), 8);
}

TEST_F(BulletsTest, SparesTheHitTargetInAnExplosion) {
  PreventCrits();
  const auto hit = AddTarget({0, 0, 2}), beside = AddTarget({2, 0, 2}), away = AddTarget({-3, 0, -3});
  Fire(plain);
  run.Step(600ms);
  const int64_t oneHit = LostHP(*hit);
  Heal(*hit);
  Fire(rangeBomb);
  run.Step(600ms);
  EXPECT_EQ(LostHP(*hit), oneHit);
  EXPECT_GT(LostHP(*beside), 0);
  EXPECT_EQ(LostHP(*away), 0);
}

TEST_F(BulletsTest, HurtsMoreByExplosionsWithTheBonusBlastAttackAdd) {
  PreventCrits();
  const auto enemy = AddTarget({2, 0, 0});
  const auto damage = [&] {
    Heal(*enemy);
    Fire(rangeBomb)->DisposeAll();  // explodes
    return LostHP(*enemy);
  };
  const int64_t usual = damage();
  EXPECT_GT(usual, 0);
  ChangeAttribute(Hero(), "BlastAttackAdd", 30);
  EXPECT_EQ(damage(), usual + 30);
}

TEST_F(BulletsTest, ScalesExplosionsByTheBonusesOfAStaff) {
  Hero().WeaponComp->OnPickWeapon(staff, {.createPos = middle});
  const auto scale = [&] { return Fire(rangeBomb)->ShowMgr().HitEffectScale.ToFloat(); };
  EXPECT_EQ(scale(), 0);  // 0: the effect keeps its size
  ChangeAttribute(Hero(), "FazhangBlastRangeAdd%", 20 * percent);
  EXPECT_NEAR(scale(), 1 + 0.2, 0.0003);
  ChangeAttribute(Hero(), "BlastRangeAdd%", 50 * percent);
  EXPECT_NEAR(scale(), 1 + 0.5 + 0.2, 0.0003);
}

TEST_F(BulletsTest, HurtsFartherAwayWithAStaffForLargerExplosions) {
  const auto enemy = AddTarget({3.3_fp, 0, 0});  // an explosion reaches 3 m
  Hero().WeaponComp->OnPickWeapon(staff, {.createPos = middle});
  Fire(rangeBomb)->DisposeAll();  // explodes
  EXPECT_EQ(LostHP(*enemy), 0);
  ChangeAttribute(Hero(), "FazhangBlastRangeAdd%", 20 * percent);
  Fire(rangeBomb)->DisposeAll();
  EXPECT_GT(LostHP(*enemy), 0);
}

TEST_F(BulletsTest, ExplodesAStickingBombWhenItsTargetDies) {
  const auto host = AddTarget({0, 0, 2}), other = AddTarget({3, 0, 0});
  const auto bomb = Fire(stickyBomb);
  ASSERT_TRUE(run.StepUntil([&] { return bomb->AttachedToTarget; }, 1.5s));
  LevelRun::Kill(*other);
  run.Step(1.5s);  // less than 3 s, after which it would explode on a living target
  EXPECT_FALSE(bomb->IsDisposed());
  host->SetPosition(middle + TSVector{-3, 0, 2});
  run.Step();
  run.ClearEvents();
  LevelRun::Kill(*host);
  run.Step(2);
  const auto explosions = run.Take<LMEvent_BindEffView>();
  ASSERT_THAT(explosions, SizeIs(1));
  EXPECT_LT(explosions[0].Entity->Position().DistanceTo(host->Position()), 1.5_fp);
  EXPECT_TRUE(bomb->IsDisposed());
}

TEST_F(BulletsTest, ExplodesAStickingBombThatHasKilledItsTarget) {
  AddTarget({0, 0, 2})->SetHPValue(1);
  const auto bomb = Fire(stickyBomb);
  run.ClearEvents();
  ASSERT_TRUE(run.StepUntil([&] { return bomb->AttachedToTarget; }, 1.5s));
  run.Step(2);
  EXPECT_THAT(run.Take<LMEvent_BindEffView>(), SizeIs(1));  // the explosion
  EXPECT_TRUE(bomb->IsDisposed());
}

TEST_F(BulletsTest, SticksToTheWallBehindATargetThatItFliesThrough) {
  const auto enemy = AddTarget({0, 0, 2});
  ChangeAttribute(Hero(), "CritThrough", 1);
  ChangeAttribute(Hero(), "CritRate%", alwaysCritical);
  const auto rod = Fire(lightningRod);
  ASSERT_TRUE(run.StepUntil([&] { return rod->AttachedToTarget; }, 4s));
  EXPECT_GT(LostHP(*enemy), 0);
  const TSVector place = rod->Position();
  LevelRun::Kill(*enemy);  // a rod that stuck to it would drop off there
  run.Step(2);
  EXPECT_EQ(rod->Position(), place);
}

// Otherwise it would disappear with the dead body, though it still waits for its beams.
TEST_F(BulletsTest, ALightningRodDropsOffATargetThatItHasKilled) {
  AddTarget({0, 0, 2})->SetHPValue(1);
  const auto rod = Fire(lightningRod);
  ASSERT_TRUE(run.StepUntil([&] { return rod->AttachedToTarget; }, 1.5s));
  run.Step(2);
  EXPECT_THAT(run.Take<LMEvent_LeaveFollowEntity>(), SizeIs(1));
  EXPECT_FALSE(rod->IsDisposed());
}

TEST_F(BulletsTest, LeavesTheAreaOfABombOnTheGround) {
  AddTarget({0, 0, 2});
  Fire(groundBomb)->SetPosition(middle + TSVector{0, 1, 0});
  run.ClearEvents();
  run.StepUntil([&] { return Bullets().empty(); }, 2.5s);
  const auto areas = run.Take<LMEvent_BindEffView>();
  ASSERT_THAT(areas, SizeIs(1));
  EXPECT_EQ(areas[0].Entity->Position().y, 0);
}

// A bullet of each kind in the air, a bomb that sticks to its target, and an area of each shape.
struct EndingsTest : BulletsTest {
  void FireAllKinds() {
    const auto host = AddTarget({0, 0, 2});
    const auto sticky = Fire(stickyBomb);
    ASSERT_TRUE(run.StepUntil([&] { return sticky->AttachedToTarget; }, 1.5s));
    for (const int id : {plain, delayed, ray, bouncing, lobbed, wave, homing, hunting, laser, groundBomb, rangeBomb,
                         stickyBomb, pellet, timeBomb}) {
      Fire(id, 90);
    }
    // More bombs, a flash, bullets that hurt by touch, and those of a boss.
    for (const int id : {1010012, 1010013, 1030119, 1090101, 1090301, 15000601, 15000602, 15000605}) { Fire(id, 90); }
    for (const auto shape : {ShapeType::CIRCLE, ShapeType::BOX, ShapeType::SECTOR, ShapeType::Capsule}) {
      run.World().CreateEffect({.pos = middle,
                                .size = TSVector::one,
                                .caller = &Hero(),
                                .shapeType = shape,
                                .targetMask = EffectEntity::Enemies});
    }
    run.World().CreatePureEffect(groundEffect, middle, &Hero());
    run.Step();
    ASSERT_GT(Bullets().size(), 20u);
    run.ClearEvents();
  }
};

TEST_F(EndingsTest, RemovesAllBulletsExceptBeamsWithoutExplosionsWhenTheMapEnds) {
  FireAllKinds();
  run.Map().GotoNextMap(atOnce);
  run.Step(2);
  // An explosion would be an effect of the hero.
  for (const auto& shown : run.Take<LMEvent_BindEffView>()) EXPECT_NE(shown.Entity->Caller.Get(), &Hero());
  // A beam belongs to the hero who fires it, and follows him to the next map.
  for (const auto& bullet : Bullets()) EXPECT_TRUE(bullet->IsLaserBeam() || bullet->IsLaserSegment()) << bullet->IDType;
  EXPECT_THAT(run.World().GetEntities<EffectEntityCircle>(), IsEmpty());
}

TEST_F(EndingsTest, RemovesAllBulletsWhenTheBattleEnds) {
  FireAllKinds();
  std::vector<BulletEnd> ends;
  for (const auto& bullet : Bullets()) bullet->DisposeCb = [&](auto& self) { ends.push_back(self.EndedBy); };
  const std::size_t flying = Bullets().size();
  GameMgr::Instance()->CallDestroy();
  EXPECT_THAT(ends, SizeIs(flying));
  EXPECT_THAT(ends, Each(testing::AnyOf(BulletEnd::Map, BulletEnd::Battle)));
}

TEST_F(BulletsTest, MakesAFanOfBulletsAroundTheHerosHeading) {
  Hero().transform->SetRotation(Rotation::Euler(0, 90, 0));
  Fire(pellet);
  std::vector<FP> headings;
  for (const auto& bullet : Bullets()) headings.push_back(bullet->transform->GetAngle());
  std::ranges::sort(headings);
  EXPECT_THAT(headings, ElementsAre(0, 80, 90, 100));  // 0: the pellet, which makes the others
}

struct MadeBulletsTest : BulletsTest {
  template <class T>
  Ref<T> FireAs(int id, Entity& owner, TSVector from = {}) {  // a bullet of the class T, with this row and an attack
    const auto bullet = run.World().CreateEntity<T>(id, middle + from, Rotation::identity, &owner);
    run.World().BulletList.push_back(bullet);
    constexpr bool showsMuzzleEffect = false;
    bullet->Initialize(showsMuzzleEffect);
    bullet->AttrSet(Make<BulletAttack>(BulletAttack::Args{.entity = &owner, .bulletid = id}));
    return bullet;
  }
};

TEST_F(MadeBulletsTest, HurtsMonstersButNoHeroesIfAHelperHasFiredIt) {
  constexpr int helperID = 160001;
  const auto helper = run.World().CreateEntity<AssistCalledEntity>(helperID, middle - TSVector::forward * 2,
                                                                   Rotation::identity, &Hero());
  const auto enemy = AddTarget({0, 0, 3});
  for (const int id : {plain, ray}) {
    Heal(*enemy);
    FireAs<BulletBaseEntity>(id, *helper, {0, 0, -1});  // the hero stands in its way
    run.Step(600ms);
    EXPECT_GT(LostHP(*enemy), 0) << id;
    EXPECT_EQ(LostHP(Hero()), 0) << id;
  }
}

TEST_F(MadeBulletsTest, TurnsToItsTargetByNinetyDegreesAtATimeTheShorterWayRound) {
  const auto headingsTo = [&](TSVector place) {
    const auto target = AddTarget(place);
    Hero().SetAttackTarget(target.Get());
    const auto tracker = FireAs<HomingBullet>(slow, Hero(), {0, 0, 3});
    tracker->enableAliveTime = false;  // its row lets it live for 0.3 s
    std::vector<int> headings;
    for (int i = 0; i < 10; ++i) {
      run.Step();
      const int heading = tracker->transform->GetAngle().Round();
      if (headings.empty() || headings.back() != heading) headings.push_back(heading);
    }
    tracker->DisposeAll();
    target->DisposeAll();
    return headings;
  };
  // After the first turn, it flies a little to the side. So the target isn't straight behind any more.
  EXPECT_THAT(headingsTo({0, 0, -3.5_fp}), ElementsAre(0, 90, 180, 182));
  EXPECT_THAT(headingsTo({-1, 0, -3}), ElementsAre(0, 270, 187));
}

TEST_F(MadeBulletsTest, SplitsThreeTimesAndTurnsToTheLeft) {
  const auto splits = Make<EventCount>(Hero(), EntityEvent::DivideBullet);
  const auto divider = FireAs<DividingBullet>(slow, Hero(), {0, 0, -2});
  divider->enableAliveTime = false;
  run.Step(3s);  // it splits each half second
  EXPECT_EQ(splits->count, 3);
  EXPECT_EQ(divider->transform->GetAngle().Round(), 360 - 3 * 10);  // degrees
}

TEST_F(MadeBulletsTest, PullsEnemiesWhenItHasHit) {
  const auto enemy = AddTarget({2, 0, 0});
  const auto magnet = FireAs<MagneticBullet>(slow, Hero(), {0, 0, 0});
  magnet->enableAliveTime = false;
  const TSVector place = enemy->Position();
  run.Step(3);
  EXPECT_EQ(enemy->Position(), place);
  magnet->OnHitDelay();  // as if it had hit
  run.Step(3);
  EXPECT_LT(enemy->Position().x, place.x);
}

TEST_F(MadeBulletsTest, ExplodesAtItsEndButNotWithItsMapOrItsBattle) {
  static int explosions;
  explosions = 0;
  struct Bomb : BulletBaseEntity {
    void OnExplode() override { ++explosions; }
  };
  FireAs<Bomb>(still, Hero())->DisposeAll();
  EXPECT_EQ(explosions, 1);
  FireAs<Bomb>(still, Hero());
  run.Map().GotoNextMap(atOnce);
  run.Step(2);
  FireAs<Bomb>(still, Hero());
  GameMgr::Instance()->CallDestroy();
  EXPECT_EQ(explosions, 1);
}

TEST_F(MadeBulletsTest, KeepsAFormationUntilItsLastBulletEnds) {
  struct Square : FormationBullet {  // four corners, with a bullet between two of them
    bool ShowCenterBullet() const override { return false; }
    int VerticeCnt() const override { return 4; }
    int BulletCntOnSegment() const override { return 1; }
  };
  const auto center = FireAs<Square>(plain, Hero());
  center->SetAsCenter();
  std::vector<Ref<Square>> members;
  for (int i = 0; i < 8; ++i) {
    members.push_back(FireAs<Square>(plain, Hero()));
    members.back()->SetCenterBullet(i, *center);
  }
  run.Step(3);
  EXPECT_GT(center->Position().z, middle.z);  // it flies

  // The corners are 1 m from the centre: 0 in front, 2 on the right, 4 at the back, 6 on the left.
  const auto fromTo = [&](int a, int b) {
    return members[std::size_t(b)]->Position() - members[std::size_t(a)]->Position();
  };
  EXPECT_NEAR(fromTo(4, 0).z.ToFloat(), 2, 0.001);
  EXPECT_NEAR(fromTo(6, 2).x.ToFloat(), 2, 0.001);
  EXPECT_NEAR(fromTo(0, 1).x.ToFloat(), 0.5, 0.001);  // halfway to the next corner

  center->DisposeAll();
  EXPECT_FALSE(center->IsDisposed());  // the others still need it
  for (const auto& member : members) member->DisposeAll();
  run.Step();
  EXPECT_TRUE(center->IsDisposed());
}

TEST_F(MadeBulletsTest, HurtsAHeroInTwoAreasOnceASecondByEach) {
  // Two monsters at the same place, in front of the hero. Each carries an area that reaches him.
  const auto first = AddTarget({4, 0, 0}), second = AddTarget({4, 0, 0});
  for (const auto& monster : {first, second}) FireAs<BreathStream>(still, *monster);
  const auto firstHits = Make<EventCount>(*first, EntityEvent::HitTarget),
             secondHits = Make<EventCount>(*second, EntityEvent::HitTarget);
  run.Step(2.5s);
  EXPECT_THAT((std::array{firstHits->count, secondHits->count}), Each(testing::AllOf(testing::Ge(2), testing::Le(3))));
  first->DisposeAll(), second->DisposeAll();
  run.Step(2);
  EXPECT_THAT(Bullets(), IsEmpty());  // these bullets end with their owners
}

// Some bullets make others at their end. Their monster may be dead by then.
TEST_F(MadeBulletsTest, FiresForADyingOwnerButNotForARemovedOwner) {
  struct FiringBullet : BulletBaseEntity {
    using BulletBaseEntity::FireForOwner;
  };
  const auto owner = AddTarget({0, 0, 3});
  const auto bullet = FireAs<FiringBullet>(still, *owner);
  owner->SetIsDead(true);
  EXPECT_TRUE(bullet->FireForOwner(plain, middle, Rotation::identity));
  owner->DisposeAll();
  EXPECT_FALSE(bullet->FireForOwner(plain, middle, Rotation::identity));
}

TEST_F(MadeBulletsTest, ExplodesAtItsStart) {
  const auto near = AddTarget({0, 0, 2}), far = AddTarget({0, 0, 5});
  FireAs<InstantExplosion>(still, Hero());  // reaches 3 m
  run.Step(4);
  EXPECT_GT(LostHP(*near), 0);
  EXPECT_EQ(LostHP(*far), 0);
  EXPECT_THAT(Bullets(), IsEmpty());
}

TEST_F(MadeBulletsTest, HurtsOnlyTheTargetOfItsOwner) {
  const auto target = AddTarget({0, 0, 2.5_fp}), beside = AddTarget({1.5_fp, 0, 2});
  Hero().SetAttackTarget(target.Get());
  FireAs<SlamStrike>(still, Hero());
  run.Step(2);
  EXPECT_GT(LostHP(*target), 0);
  EXPECT_EQ(LostHP(*beside), 0);
}

TEST_F(MadeBulletsTest, LandsWhereTheTargetWasAtTheShot) {
  const auto target = AddTarget({0, 0, 6});
  Hero().SetAttackTarget(target.Get());
  const auto arc = FireAs<LobbedBullet>(slow, Hero());  // its time only counts when it lies on the ground
  const TSVector goal = target->Position();
  target->SetPosition(middle + TSVector{3, 0, 3});
  FP highest;
  constexpr FP heightOnGround = 0.2_fp;
  const auto hasLanded = [&] {
    highest = Max(highest, arc->Position().y);
    return arc->Position().y == heightOnGround;
  };
  ASSERT_TRUE(run.StepUntil(hasLanded, 8s));
  EXPECT_NEAR(highest.ToFloat(), 5, 0.05);  // the arc of this class
  EXPECT_NEAR((arc->Position().z - goal.z).ToFloat(), 0, 0.4);
}

TEST_F(MadeBulletsTest, ReachesTheTargetInACurveOneMetreAboveTheGround) {
  const auto target = AddTarget({0, 0, -5});  // behind the hero
  Hero().SetAttackTarget(target.Get());
  FP farthestAside;                       // m from the straight line to the target
  for (int shot = 0; shot < 4; ++shot) {  // the width of each curve is random
    Heal(*target);
    const auto curving = FireAs<CurvingBullet>(wallPassing, Hero());
    const auto hasHit = [&] {
      farthestAside = Max(farthestAside, Abs(curving->Position().x - middle.x));
      return LostHP(*target) > 0;
    };
    ASSERT_TRUE(run.StepUntil(hasHit, 4s));
    EXPECT_EQ(curving->Position().y, 1);
  }
  EXPECT_GT(farthestAside, 1);
}

TEST_F(MadeBulletsTest, WeavesUpToSeventyDegreesToBothSides) {
  const auto target = AddTarget({0, 0, 4});
  Hero().SetAttackTarget(target.Get());
  const auto weaving = FireAs<WeavingBullet>(still, Hero());
  weaving->rotPositive = 1;   // turns to the right, and to the left from the second frame on
  std::vector<int> headings;  // below 0: to the left
  for (int i = 0; i < 100; ++i) {
    run.Step();
    const int heading = weaving->transform->GetAngle().Round();
    headings.push_back(heading > 180 ? heading - 360 : heading);
  }
  EXPECT_THAT(std::vector(headings.begin(), headings.begin() + 3), ElementsAre(3, -3, -6));  // 3 degrees a frame
  EXPECT_EQ(std::ranges::min(headings), -72);  // the first step beyond 70 degrees
  EXPECT_EQ(std::ranges::max(headings), 71);   // the way back begins at -70
}

TEST_F(MadeBulletsTest, SplitsThreeTimesToBothSidesAndFliesOn) {
  struct SplitHeadings : Object {
    std::vector<int> headings;
    void On(const std::string&, int, const EventArgs& args) {
      headings.push_back(args[1].As<Rotation>().EulerAngles().y.Round());
    }
  };
  const auto splits = Make<SplitHeadings>();
  Hero().AddEvent(EntityEvent::DivideBullet, {splits.Get(), &SplitHeadings::On});
  const auto splitting = FireAs<SidewaysDividingBullet>(still, Hero());
  run.Step(2.5s);
  EXPECT_THAT(splits->headings, ElementsAre(30, 330, 30, 330, 30, 330));
  EXPECT_EQ(splitting->transform->GetAngle(), 0);
}

TEST_F(MadeBulletsTest, TakesAHeroAlongWithAWalkingWallUnlessARockIsThere) {
  const auto wall = FireAs<WalkingWall>(still, *AddTarget({0, 0, 4}));
  Hero().SetPosition(middle + TSVector{0, 0, -1});  // 1 m before the wall
  run.Step(2);
  wall->SetPosition(middle + TSVector{1, 0, 0});
  run.Step();
  EXPECT_EQ(Hero().Position(), middle + (TSVector{1, 0, -1}));  // still 1 m before it

  const auto rock = AddTarget({2, 0, -1});  // a monster that is made as solid as a rock
  rock->Body()->SetLayer(CLayerMgr::Stone);
  wall->SetPosition(middle + TSVector{2, 0, 0});  // would put the hero into the rock
  run.Step();
  EXPECT_EQ(Hero().Position(), middle + (TSVector{1, 0, -1}));
}

TEST_F(MadeBulletsTest, TakesAHeroAlongWhoStandsInAWalkingWall) {
  const auto wall = FireAs<WalkingWall>(still, *AddTarget({0, 0, 4}));
  run.Step(2);
  wall->SetPosition(middle + TSVector{0, 0, 1});
  run.Step();
  EXPECT_EQ(Hero().Position(), middle + (TSVector{0, 0, 1}));
}

TEST_F(MadeBulletsTest, TakesEachHeroAlongWithAWalkingWallAtHisOwnPlace) {
  const auto wall = FireAs<WalkingWall>(still, *AddTarget({0, 0, 4}));
  const auto mate = run.World().CreateEntity<Player>(heroes::ranger, middle + TSVector{1, 0, -1}, Rotation::identity);
  Hero().SetPosition(middle + TSVector{-1, 0, -1});
  run.Step(2);
  wall->SetPosition(middle + TSVector{0, 0, 0.5_fp});
  run.Step();
  EXPECT_EQ(Hero().Position(), middle + (TSVector{-1, 0, -0.5_fp}));
  EXPECT_EQ(mate->Position(), middle + (TSVector{1, 0, -0.5_fp}));
}

// Otherwise, his player would see him walk away from the wall while he holds the stick.
TEST_F(MadeBulletsTest, LetsTheViewFollowAHeroWhomAWalkingWallMoves) {
  const auto wall = FireAs<WalkingWall>(still, *AddTarget({0, 0, 4}));
  run.Step(2);
  EntityViewState shown;
  Hero().FillViewState(shown);
  EXPECT_TRUE(shown.isMovedBySkill);  // near a wall always, though this one stands still
  wall->DisposeAll();
  run.Step();
  Hero().FillViewState(shown);
  EXPECT_FALSE(shown.isMovedBySkill);
}

TEST_F(MadeBulletsTest, HurtsHeroesNearTheWayThatItHasFlownEachHalfSecond) {
  const auto owner = AddTarget({0, 0, -2});
  const auto framesWithHits = [&](FP aside) {  // of a hero at this distance from the way
    owner->transform->SetRotation(Rotation::identity);
    Hero().SetPosition(middle + TSVector{aside, 0, 1});
    const auto path = FireAs<HurtingPathBullet>(wallPassing, *owner);
    path->SetMaxRange(99);
    std::vector<int> frames;
    for (int frame = 1; frame <= 40; ++frame) {
      const int before = path->DataMgr().hittedTime;  // a count of hits
      run.Step();
      if (path->DataMgr().hittedTime != before) frames.push_back(frame);
    }
    path->DisposeAll();
    return frames;
  };
  EXPECT_THAT(framesWithHits(1), IsEmpty());
  EXPECT_THAT(framesWithHits(0.9_fp), ElementsAre(9, 17, 25, 33));
}

TEST_F(MadeBulletsTest, CarriesAnAreaAlongThatGivesABuff) {
  constexpr int buff = 5003;
  struct Carrier : AreaCarryingBullet {
    int FxID() const override { return groundEffect; }  // its area has a radius of 2 m
    std::vector<int> BuffIDs() const override { return {buff}; }
    int GetTargetMask() const override { return EffectEntity::Enemies; }
  };
  const auto away = AddTarget({3, 0, 3});
  const auto carrier = FireAs<Carrier>(still, Hero());
  run.Step(600ms);
  EXPECT_FALSE(away->GetBuffByID(buff));
  carrier->SetPosition(away->Position());
  run.Step(600ms);
  EXPECT_TRUE(away->GetBuffByID(buff));
  carrier->DisposeAll();
  run.Step(3);
  EXPECT_THAT(run.World().GetEntities<EffectEntityCircle>(), IsEmpty());
}

TEST_F(MadeBulletsTest, HurtsAHeroOnceASecondByTouch) {
  const auto owner = AddTarget({0, 0, 6});
  const auto bullet = FireAs<TouchIntervalBullet>(still, *owner);  // where the hero stands
  run.Step(0.9s);
  EXPECT_EQ(bullet->DataMgr().hittedTime, 0);
  run.Step(1.5s);
  EXPECT_EQ(bullet->DataMgr().hittedTime, 2);
}

// Two heroes in what a monster has laid.
struct TwoHeroesTest : BulletsTest {
  static constexpr int mine = 12000501, trap = 11000801, fire = 15000301, strike = 14000501;
  const Ref<MonsterEntity> monster = AddTarget({4, 0, 0});  // looks at the middle, so its fire is there
  const Ref<Player> mate = run.World().CreateEntity<Player>(heroes::ranger, middle, Rotation::identity);
  const Ref<EventCount> hits = Make<EventCount>(Hero(), EntityEvent::Hitted),
                        hitsOfMate = Make<EventCount>(*mate, EntityEvent::Hitted);
  Ref<BulletBaseEntity> Lay(int id, bool isMateThere) {
    hits->count = hitsOfMate->count = 0;
    mate->SetPosition(isMateThere ? middle : middle + TSVector{3, 0, 3});
    return run.World().BulletCreater().GenerateBullet(
        {.EntSelf = monster.Get(), .BulletID = id, .pos = middle, .faceTarget = false});
  }
  void HealAndStep() {
    Heal(Hero()), Heal(*mate);
    run.Step();
  }
};

TEST_F(TwoHeroesTest, AreHurtAsOftenAsOneHeroAlone) {
  const auto countHits = [&](int id, bool isMateThere) {
    const auto bullet = Lay(id, isMateThere);
    for (int frame = 0; frame < 40; ++frame) HealAndStep();
    if (!bullet->IsDisposed()) bullet->DisposeAll();
    return std::pair(hits->count, hitsOfMate->count);
  };
  for (const int id : {mine, trap, fire, strike}) {
    SCOPED_TRACE(id);
    const auto [alone, away] = countHits(id, false);
    EXPECT_GT(alone, 0);
    EXPECT_EQ(away, 0);
    EXPECT_EQ(countHits(id, true), std::pair(alone, alone));
  }
}

// The nearer hero is the target. If both were hurt, bosses would be too strong for teams.
TEST_F(TwoHeroesTest, AreNotBothHurtByAnExplosionThatIsAimedAtOne) {
  constexpr int slam = 15000302, firebrand = 12000301;
  for (const int id : {slam, firebrand}) {
    SCOPED_TRACE(id);
    Lay(id, true);
    mate->SetPosition(middle - TSVector{1, 0, 0});
    for (int frame = 0; frame < 40; ++frame) HealAndStep();
    EXPECT_EQ(hits->count, 1);
    EXPECT_EQ(hitsOfMate->count, 0);
  }
}

TEST_F(TwoHeroesTest, AreHurtAtOnceEvenIfOneComesJustAfterTheOtherWasHurt) {
  for (const int id : {mine, trap, fire}) {
    SCOPED_TRACE(id);
    const auto bullet = Lay(id, false);
    for (int frame = 0; frame < 40 && hits->count == 0; ++frame) HealAndStep();
    mate->SetPosition(middle);
    for (int frame = 0; frame < 2; ++frame) HealAndStep();  // in the first one, he comes in
    EXPECT_EQ(hitsOfMate->count, 1);
    bullet->DisposeAll();
  }
}

TEST_F(MadeBulletsTest, HurtsAllAroundItsHitOnceASecond) {
  const auto enemy = AddTarget({0, 0, 3}), beside = AddTarget({1.5_fp, 0, 3}), away = AddTarget({-3, 0, 0});
  const auto saw = FireAs<SawBullet>(delayed, Hero());
  saw->DataMgr().DeadDelay = 3;                                       // s that it stays where it has hit
  ASSERT_TRUE(run.StepUntil([&] { return saw->DelayEntered; }, 2s));  // it has hit the enemy
  Heal(*enemy);
  run.Step(1.5s);
  EXPECT_GT(LostHP(*enemy), 0);
  EXPECT_GT(LostHP(*beside), 0);
  EXPECT_EQ(LostHP(*away), 0);
}

TEST_F(MadeBulletsTest, ExplodesAnAirBombWhereItComesDown) {
  const auto enemy = AddTarget({0, 0, 3}), away = AddTarget({0, 0, -3});
  const auto bomb = FireAs<BombFromTheSky>(ringMember, Hero());  // passes everything. The bomb has its own speed
  int timesAtTop = 0;
  bomb->BindFirePos(middle, enemy->Position(), [&] { ++timesAtTop; });
  bomb->enableOverDistance = false;  // its range doesn't end it
  run.Step(3s);                      // up by 0.66 m in each frame
  EXPECT_EQ(timesAtTop, 1);
  EXPECT_NEAR(bomb->Position().y.ToFloat(), 30 - 0.99, 0.001);        // a frame below the top
  ASSERT_TRUE(run.StepUntil([&] { return bomb->IsRemoved(); }, 3s));  // down by 0.99 m in each frame
  EXPECT_EQ(bomb->Position(), enemy->Position());
  run.Step(2);
  EXPECT_GT(LostHP(*enemy), 0);
  EXPECT_EQ(LostHP(*away), 0);
}

TEST_F(MadeBulletsTest, LeavesTheNineAreasOfAnAirBombAtLeastTwoMetresApart) {
  for (int i = 0; i < 20; ++i) {  // the places are random
    const auto bomb = FireAs<BombFromTheSky>(ringMember, Hero());
    bomb->BindFirePos(middle + TSVector::up * 30, middle, [] {});  // it is at its top already
    ASSERT_TRUE(run.StepUntil([&] { return bomb->IsRemoved(); }, 3s));
    const auto areas = run.World().GetEntities<EffectEntityCircle>();
    ASSERT_THAT(areas, SizeIs(9));
    for (const auto* const area : areas) {
      for (const auto* const other : areas) {
        EXPECT_TRUE(area == other || area->Position().DistanceTo(other->Position()) >= 2);
      }
    }
    run.StepUntil([&] { return run.World().GetEntities<EffectEntityCircle>().empty(); }, 4s);  // they have burnt down
  }
}

TEST_F(MadeBulletsTest, CirclesAroundTheHeroUntilItIsReleased) {
  const auto bullet = FireAs<GatheringBullet>(wallPassing, Hero());
  bullet->SetData(&Hero());
  run.Step(3);
  EXPECT_EQ(bullet->Position(), middle + (TSVector{0, 0.3_fpf, 3}));  // waits 3 m in front of him
  const TSVector newPlace = middle + TSVector{1, 0, 1};
  Hero().SetPosition(newPlace);
  run.Step(500ms);
  EXPECT_NEAR(bullet->Position().DistanceTo(newPlace).ToFloat(), 3, 0.05);
  EXPECT_GT(bullet->Position().x, newPlace.x + 1);  // has begun to circle
  bullet->StartTrace(nullptr);                      // releases it. Without a target, it flies straight away from him
  run.Step(5);
  EXPECT_GT(bullet->Position().DistanceTo(newPlace), 5);
}

TEST_F(BulletsTest, TurnsARingAndEndsItWithItsLastMember) {
  const auto ring = run.World().CreateEntity<CirclingRing>(ringed, middle, Rotation::identity, &Hero());
  run.World().BulletList.push_back(ring);
  const auto members = Bullets();
  ASSERT_THAT(members, SizeIs(5));                                  // four members, and at last the ring itself
  EXPECT_EQ(members[0]->Position(), middle + (TSVector{3, 1, 0}));  // 3 m from the middle, and 1 m above the ground
  EXPECT_EQ(members[1]->Position(), middle + (TSVector{0, 1, 3}));
  run.Step(2);
  EXPECT_GT(members[0]->Position().z, middle.z);
  for (int i = 0; i < 4; ++i) members[std::size_t(i)]->DisposeAll();
  run.Step();
  EXPECT_TRUE(ring->IsDisposed());
}

TEST(DistanceToSegment, IsMeasuredToItsNearestPoint) {
  const TSVector start, end{4, 0, 0};
  EXPECT_EQ(Distance_PointToSegmentInRange({2, 0, 1}, start, end), 1);
  EXPECT_EQ(Distance_PointToSegmentInRange({7, 0, 4}, start, end), 5);    // from the end
  EXPECT_EQ(Distance_PointToSegmentInRange({0, 0, 3}, start, start), 3);  // a segment without length
}

TEST_F(BulletsTest, KeepsTheShootersAttackAsItWasAtTheShot) {
  CAttributeBase& own = Attributes(Hero());
  own.Excute("Attack%", 30 * percent);
  own.Excute("Attack", -own.AttackValue.Value());  // so only the attack of his weapon is left
  const FP weaponAttack = Hero().WeaponComp->GetCurWeaponData()->GetAttackValue();
  constexpr int rowAttack = 10, extraHurt = 2;
  const BulletAttack::Args shot{.entity = &Hero(), .bulletid = plain, .extraHurt = extraHurt};
  const auto attack = Make<BulletAttack>(shot);
  EXPECT_EQ(attack->GetAttack(),
            ((weaponAttack + rowAttack + extraHurt) * (1 + own.AttackValuePercent.Value())).Ceil());
  own.Excute("Attack%", 50 * percent);  // after the shot
  EXPECT_EQ(attack->attribute->AttackValuePercent.ValueLong(), 30 * percent);
}

TEST_F(BulletsTest, HasOnlyTheAttackOfItsRowIfASkillFiresIt) {
  ChangeAttribute(Hero(), "Attack%", 30 * percent);
  const auto attack = Make<BulletAttack>(BulletAttack::Args{.entity = &Hero(), .bulletid = plain, .isSkill = true});
  EXPECT_EQ(attack->GetAttack(), 10);
}

TEST_F(BulletsTest, StopsRepeatedActionsWhenItEnds) {
  const auto bullet = Fire(plain);
  int firstCalls = 0, secondCalls = 0;
  const auto endBullet = [&](BulletBaseEntity& self) {
    ++firstCalls;
    self.DisposeAll();
  };
  const auto count = [&](BulletBaseEntity&) { ++secondCalls; };
  bullet->DataMgr().AddIntervalActionData({.mCheckInterval = 0.1_fp, .mTickMaxTimes = 5, .mAction = endBullet});
  bullet->DataMgr().AddIntervalActionData({.mCheckInterval = 0.1_fp, .mTickMaxTimes = 5, .mAction = count});
  run.Step(600ms);  // long enough for five calls of each
  EXPECT_EQ(firstCalls, 1);
  EXPECT_EQ(secondCalls, 0);
}

TEST_F(BulletsTest, EndsWithoutARow) {
  const auto enemy = AddTarget({});  // where the bullet begins
  ErrorLog log;
  constexpr int unknown = 123456;
  Fire(unknown);
  run.Step(3);
  EXPECT_THAT(log.Take(), ElementsAre("BulletBaseEntity init config error :123456"));
  EXPECT_THAT(Bullets(), IsEmpty());
  EXPECT_EQ(LostHP(*enemy), 0);
}

TEST_F(BulletsTest, LogsDamagedCellsOnce) {
  ErrorLog log;
  Fire(badShape);
  run.Step(3);
  EXPECT_THAT(log.Take(), ElementsAre("wide is no whole number in the cell 200|wide|0"));

  Fire(badSpeed);
  run.Step();
  EXPECT_THAT(log.Take(), ElementsAre(testing::HasSubstr("fast")));  // the text in the row

  for (int i = 0; i < 2; ++i) Fire(badAttributes)->DisposeAll();
  EXPECT_THAT(log.Take(),
              ElementsAre("bullet 9900018 changes an unknown attribute: Atack + 5", "error get goods:HP +x"));

  Fire(badCurve)->DisposeAll();
  EXPECT_THAT(log.Take(), ElementsAre(testing::StartsWith("[CBulletMoveMgr] bullet 9900012 cannot fly")));
}

TEST_F(BulletsTest, MakesBulletsWhoseRowsNameAChildThatTheyNeverMake) {
  Fire(fanOfCopies);
  EXPECT_THAT(Bullets(), testing::SizeIs(4));
}

TEST_F(BulletsTest, MakesNoBulletsWithoutEnd) {
  ErrorLog log;
  for (const int id : {endless, countless}) {
    run.World().CreateEntity<FanAtStartBullet>(id, middle, Rotation::identity, &Hero())->DisposeAll();
    EXPECT_THAT(log.Take(), testing::Contains(testing::HasSubstr("cannot make")));
    EXPECT_THAT(Bullets(), IsEmpty());
  }
}

struct OtherFans : ArenaTest {
  static constexpr int fanOfOne = 1010104, fanOfFive = 2000036;
  OtherFans()
      : ArenaTest(BulletRow(plain) + BulletRow(fanOfOne, {{"iSubBulletID", plain}, {"iSubBulletNum", 1}}) +
                  BulletRow(fanOfFive, {{"iSubBulletID", plain}, {"iSubBulletNum", 5}})) {}
};

TEST_F(OtherFans, AreAsWideToTheLeftAsToTheRight) {
  for (const auto& [fan, expected] : {std::pair(fanOfOne, std::vector<FP>{90}), {fanOfFive, {70, 80, 90, 100, 110}}}) {
    Hero().transform->SetRotation(Rotation::Euler(0, 90, 0));
    Fire(fan)->DisposeAll();
    std::vector<FP> headings;
    for (const auto& bullet : Bullets()) {
      headings.push_back(bullet->transform->GetAngle());
      bullet->DisposeAll();
    }
    std::ranges::sort(headings);
    EXPECT_EQ(headings, expected);
  }
}

// The row of these lasers is damaged: it names the fan, and not a segment. So each laser would make the fan again.
struct FanOfDamagedLasers : ArenaTest {
  static constexpr int damagedLaser = 1010205;
  FanOfDamagedLasers()
      : ArenaTest(BulletRow(pellet, {{"iSubBulletID", damagedLaser}, {"iSubBulletNum", 3}}) +
                  BulletRow(damagedLaser, {{"iBallistic", BulletMover::eLaser}, {"iSubBulletID", pellet}})) {}
};

TEST_F(FanOfDamagedLasers, MakesNoBulletsWithoutEnd) {
  ErrorLog log;
  Fire(pellet);
  EXPECT_THAT(log.Take(), ElementsAre(testing::HasSubstr("cannot make")));
  EXPECT_THAT(Bullets(), SizeIs(1));  // the fan itself
}

}  // namespace
