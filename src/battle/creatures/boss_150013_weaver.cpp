// The Weaver, boss 150013. Its skills:
//   01  four shots at its target, from two corners of the room
//   02  it calls four monsters, which appear along the walls of the room
//   03  two fans of bullets, and then five strikes at its target, each on a marked place
//   04  a fan of bullets that weave left and right
//   05  three bullets side by side, each with three others that circle it
// The clips "Skill01" to "Skill05" don't belong to the skills with these numbers: a skill may show any of them.
//
// ForActingTime(1) waits for a second, but this time stands still while all monsters have to, as when a boss is
// introduced.
#include <vector>

#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/summons.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/curving_bullets.h"
#include "battle/bullet/riding_blades.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "shell/app/layers.h"

namespace {

// --- skill 01: shots from two corners of the room

constexpr int cornerWeapon = 15001301;

// The shots come from places beside the two corners. Some of these places are outside the room.
struct WeaverShootFromCorners : MonsterRoutine {  // old name: AIBehavior_move15001301
  using MonsterRoutine::MonsterRoutine;
  bool CanContinue() override { return Target(); }
  Routine Run() override {
    EquipWeapon(cornerWeapon);
    AniMachine().ForceState("Skill01");
    for (int shot = 0; shot < 4; ++shot) {
      co_await ForActingTime(0.3_fp);
      AniMachine().ChangeState("Skill01");
      ShootAtTarget(shot);
    }
    co_await NextFrame();  // part of the boss's timing
  }
  void ShootAtTarget(int shot) {
    const CRoomTmxInfo* const room = CMapMgr::Get()->GetCurRoomTmxInfo();
    if (!room) return;
    const TSVector target = Target()->Position();
    const TSVector fromMiddle = target - CMapMgr::GetWorldPosition(room->CenterX(), room->CenterY());

    // The first two shots come from the corner that is nearest to the target, the others from the opposite corner.
    const bool isTargetEast = fromMiddle.x > 0, isTargetSouth = fromMiddle.z < 0, isNearCorner = shot < 2;
    const int cornerX = isTargetEast == isNearCorner ? room->RoomWidth : 0;
    const int cornerY = isTargetSouth == isNearCorner ? room->RoomHeight : 0;
    struct Offset {
      int x, y;  // cells from the corner, eastward and southward
    };
    // By the target's quarter of the room, and for each of the four shots.
    static constexpr Offset offsets[4][4] = {
        {{2, 2}, {-2, -2}, {-2, 2}, {2, 2}},   // south-west
        {{-2, 2}, {2, -2}, {2, -2}, {-2, 2}},  // north-west
        {{2, -2}, {-2, 2}, {-2, 2}, {2, -2}},  // south-east
        {{2, -2}, {-2, 2}, {2, 2}, {-2, -2}},  // north-east
    };
    const auto& [x, y] = offsets[(isTargetEast ? 2 : 0) + (isTargetSouth ? 0 : 1)][shot];
    const TSVector start = CMapMgr::GetWorldPosition(room->RoomStartX + cornerX + x, room->RoomStartY + cornerY + y);
    ShootFrom(start, Rotation::Facing(target - start));
  }
};

// --- skill 03: fans of bullets, and strikes on marked places

constexpr int fanWeapon = 1500130301;
constexpr int pillarWeapon = 1500130302;

class WeaverPillar : public BulletBaseEntity {  // old name: Bullet1500130302
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    constexpr FP height = 9;
    OnCreatePhxCapsule(id, height, AoeRadius());
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};

// Fires two fans. Then a place is marked each second where its target stands, and a pillar strikes there 0.8 s later.
struct WeaverShootFansAndPillars : FireFanAtTarget {  // old name: AIBehavior_move15001303
  static constexpr int bulletsOfFan = 12;
  explicit WeaverShootFansAndPillars(::Entity& entity)
      : FireFanAtTarget(entity, bulletsOfFan),
        // A mark of this size is larger than its strike.
        marks(5, ReusableEffect(entity, strikeMarkEffect, AoeRange(pillarWeapon))) {}
  Routine Run() override {
    TurnTo(Target());
    EquipWeapon(fanWeapon);
    for (int fan = 0; fan < 2; ++fan) {
      co_await ForActingTime(1);
      while (!IsTurnOver()) co_await NextFrame();
      AniMachine().ChangeState("Skill02");
      FireFan();
    }
    for (ReusableEffect& mark : marks) {
      co_await ForActingTime(1);
      MarkAndStrike(mark, Target()->Position());
    }
    co_await ForActingTime(strikeDelay);
  }
  bool CanContinue() override { return Target(); }
  void MarkAndStrike(ReusableEffect& mark, TSVector place) {
    AniMachine().ChangeState("Skill03");
    mark.ShowForMs(800, place);
    LaterIfAlive(strikeDelay, [this, place] {
      EquipWeapon(pillarWeapon);
      ShootFrom(place, Entity->transform->GetRotation());
    });
  }

  static constexpr FP strikeDelay = 0.8_fp;  // s from a mark to its strike
  std::vector<ReusableEffect> marks;
};

// --- skill 04: a fan of bullets that weave

constexpr int weavingWeapon = 1500130401;

// Flies away from the boss in arcs to the left and right. After something has thrown it back, it flies straight.
class WeaverWeavingBullet : public BulletBaseEntity {  // old name: Bullet1500130401
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    const TSVector away = EntityOwn ? Position() - EntityOwn->Position() : TSVector();
    direction = (away == TSVector::zero ? transform->Forward() : away).Normalized();
    BeginArc();
  }
  void BeginArc() {
    constexpr FP arcLength = 5, bulge = 2;
    const TSVector place = Position(), next = place + direction * arcLength;
    const TSVector2 start{place.x, place.z}, end{next.x, next.z}, ahead = (end - start).Normalized();
    const TSVector2 right{ahead.y, -ahead.x};
    arc.m_Points = {start, start + (end - start) * 0.5_fp + right * (bulgesRight ? bulge : -bulge), end};
    bulgesRight = !bulgesRight;
    constexpr FP secondsPerMetre = 0.15_fp;
    arcSeconds = arc.Length() * secondsPerMetre;
    arcStart = mWorldMgr->CurTime();
  }
  void FrameTick() override {
    if (!isThrownBack && !IsDisposed()) Weave();
    BulletBaseEntity::FrameTick();
  }
  void Weave() {
    const FP passed = mWorldMgr->CurTime() - arcStart;
    const bool isOnArc = arcSeconds > passed;
    SetPosition(arc.GetPointFromBezierCurve(isOnArc ? passed / arcSeconds : FP(1)));
    if (!isOnArc) BeginArc();
  }
  void OnMove() override {
    if (isThrownBack) BulletBaseEntity::OnMove();
  }
  void MoveReverse() override {
    BulletBaseEntity::MoveReverse();
    isThrownBack = true;
  }
  void OnReboundWall(TSVector reflectDir) override {
    BulletBaseEntity::OnReboundWall(reflectDir);
    Diagnostic::Error("反弹");  // "rebound": a note for developers, and no failure
    isThrownBack = true;
  }
  TSVector direction;        // away from the boss
  BezierCurve arc;           // the current one
  FP arcStart;               // world time
  FP arcSeconds;             // that this arc lasts
  bool bulgesRight = false;  // the next arc
  bool isThrownBack = false;
};

struct WeaverShootWeavingFan : FireFanAtTarget {  // old name: AIBehavior_move15001304
  static constexpr int bullets = 10;
  explicit WeaverShootWeavingFan(::Entity& entity) : FireFanAtTarget(entity, bullets) {}
  Routine Run() override {
    TurnTo(Target());
    EquipWeapon(weavingWeapon);
    AniMachine().ChangeState("Skill02");
    while (!IsTurnOver()) co_await NextFrame();
    FireFan();
  }
};

// --- skill 05: bullets with satellites

constexpr int middleWeapon = 1500130501;
constexpr int satelliteWeapon = 1500130502;

// Circles around another bullet, farther and farther out. When the other bullet has ended, the satellite goes on around
// its last place.
class WeaverSatellite : public BulletBaseEntity {  // old name: Bullet1500130502
 public:
  void CircleAround(BulletBaseEntity& other, int degrees) {  // degrees: where on the circle it begins
    middle = &other;
    startAngle = degrees;
  }

 private:
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    center = Position();
    fromCenter = transform->Forward();
  }
  void OnMove() override {}
  void FrameTick() override {
    if (!IsDisposed()) Circle();
    BulletBaseEntity::FrameTick();
  }
  void Circle() {
    if (!IsDeadOrRemoved(middle.Get())) center = middle->Position();
    if (isFirstFrame) {
      isFirstFrame = false;
      if (middle) fromCenter = Rotation::Euler(0, startAngle, 0) * middle->transform->Forward();
      return SetPosition(center + fromCenter);
    }
    constexpr int degreesPerFrame = 5;
    constexpr FP outwardPerFrame = 0.2_fp;  // m
    fromCenter = Rotation::Euler(0, degreesPerFrame, 0) * fromCenter;
    SetPosition(center + fromCenter);
    fromCenter += fromCenter.Normalized() * outwardPerFrame;
  }
  Weak<BulletBaseEntity> middle;  // the other bullet
  TSVector center;                // of the circle
  TSVector fromCenter;            // to the satellite
  int startAngle = 0;             // degrees, from where the other bullet flies
  bool isFirstFrame = true;
};

// Fires three bullets side by side, each with three satellites.
struct WeaverShootWithSatellites : MonsterRoutine {  // old name: AIBehavior_move15001305
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    const ::Entity* const target = Target();
    if (!target) co_return;
    TurnTo(target);
    const TSVector ahead = (target->Position() - Entity->Position()).Normalized(), side = DirectionAcross(ahead);
    const TSVector middle = Entity->Position() + ahead * 3;
    for (const int aside : {0, 5, -5}) ShootWithSatellites(middle + side * aside, Rotation::Facing(ahead));
    AniMachine().ChangeState("Skill02");
  }
  void ShootWithSatellites(TSVector place, Rotation rotation) {
    EquipWeapon(middleWeapon);
    const auto middle = ShootFrom(place, rotation);
    EquipWeapon(satelliteWeapon);
    for (const int angle : {0, 120, 240}) {
      const auto made = ShootFrom(place, rotation);
      if (auto* const satellite = dynamic_cast<WeaverSatellite*>(made.Get())) satellite->CircleAround(*middle, angle);
    }
  }
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct WeaverTree : PhasedBossTree {  // old name: AIBehaviorTree_150013
  Skills CreateAIRoot() override {
    return {{"15001301", Leaf<WeaverShootFromCorners>()},
            {"15001302",
             SummonAlongWalls({.kinds = {110030, 110031, 120030, 130024, 140012}, .markSize = ArrivalMarkSize()})},
            {"15001303", Leaf<WeaverShootFansAndPillars>()},
            {"15001304", Leaf<WeaverShootWeavingFan>()},
            {"15001305", Leaf<WeaverShootWithSatellites>()}};
  }
};

}  // namespace

void RegisterBoss150013(const CreatureClasses& all) {
  all.bullets.Add<WideBoxBullet>(cornerWeapon);
  all.bullets.Add<WeaverPillar>(pillarWeapon);
  all.bullets.Add<WeaverWeavingBullet>(weavingWeapon);
  all.bullets.Add<WeaverSatellite>(satelliteWeapon);
  all.trees.Add<WeaverTree>(150013);
}
