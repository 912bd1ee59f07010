// Boss 150013 has five skills:
//   01  four shots at its target, from two corners of the room
//   02  it calls four monsters, which appear along the walls of the room
//   03  two fans of bullets, and then five strikes at its target, each on a marked place
//   04  a fan of bullets that weave left and right
//   05  three bullets side by side, each with three others that circle it
// The clips "Skill01" to "Skill05" have numbers of their own: a skill may show any of them.
#include <array>
#include <vector>

#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/summons.h"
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

using enum EAIBehaviorState;

namespace {

// --- weapons. Each fires the bullet with the same id
constexpr int cornerWeapon = 15001301;
constexpr int fanWeapon = 1500130301;
constexpr int strikeWeapon = 1500130302;
constexpr int weavingWeapon = 1500130401;
constexpr int middleWeapon = 1500130501;     // the bullets that others circle
constexpr int satelliteWeapon = 1500130502;  // the others

// --- bullets

// in the game: Bullet1500130302
class WeaverPillar : public BulletBaseEntity {  // a strike of skill 03: a pillar
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    constexpr FP height = 9;
    OnCreatePhxCapsule(id, height, AoeRadius());
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};

// Skill 04: flies away from the boss in arcs to the left and right. After something has thrown it back, it flies
// straight.
class WeaverWeavingBullet : public BulletBaseEntity {  // in the game: Bullet1500130401
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    const TSVector away = EntityOwn ? Position() - EntityOwn->Position() : TSVector();
    m_MoveDir = (away == TSVector::zero ? transform->Forward() : away).Normalized();
    CreateCure();
  }
  void CreateCure() {  // begins the next arc
    constexpr FP arcLength = 5, bulge = 2;
    const TSVector place = Position(), next = place + m_MoveDir * arcLength;
    const TSVector2 start{place.x, place.z}, end{next.x, next.z}, direction = (end - start).Normalized();
    const TSVector2 right{direction.y, -direction.x};
    curve.m_Points = {start, start + (end - start) * 0.5_fp + right * (m_Left ? bulge : -bulge), end};
    m_Left = !m_Left;
    constexpr FP secondsPerMetre = 0.15_fp;
    m_MaxMoveTime = curve.Length() * secondsPerMetre;
    m_Timer = mWorldMgr->CurTime();
  }
  void FrameTick() override {
    if (!moveReverse && !IsDisposed()) Weave();
    BulletBaseEntity::FrameTick();
  }
  void Weave() {
    const FP passed = mWorldMgr->CurTime() - m_Timer;
    const bool onArc = m_MaxMoveTime > passed;
    SetPosition(curve.GetPointFromBezierCurve(onArc ? passed / m_MaxMoveTime : FP(1)));
    if (!onArc) CreateCure();
  }
  void OnMove() override {
    if (moveReverse) BulletBaseEntity::OnMove();
  }
  void MoveReverse() override {
    BulletBaseEntity::MoveReverse();
    moveReverse = true;
  }
  void OnReboundWall(TSVector reflectDir) override {
    BulletBaseEntity::OnReboundWall(reflectDir);
    Diagnostic::Error("反弹");  // "rebound": a note for developers, and no failure
    moveReverse = true;
  }
  BezierCurve curve;         // the current arc
  TSVector m_MoveDir;        // away from the boss
  FP m_Timer;                // the world time at which this arc began
  FP m_MaxMoveTime;          // s that this arc lasts
  bool m_Left = false;       // in spite of its name: the next arc bulges to the right
  bool moveReverse = false;  // it was thrown back, and flies straight
};

// Skill 05: a satellite. It circles around another bullet (Parent), farther and farther out. When the other bullet has
// ended, the satellite goes on around its last place.
class WeaverSatellite : public BulletBaseEntity {  // in the game: Bullet1500130502
 public:
  // Set right after the bullet was made.
  Weak<BulletBaseEntity> Parent;
  int Index = 0;  // 0 to 2: its place on the circle, 120 degrees each

 private:
  void OnMove() override {}
  void FrameTick() override {
    if (!IsDisposed()) Circle();
    BulletBaseEntity::FrameTick();
  }
  void Circle() {
    const bool isFirstFrame = !std::exchange(SetIndex, true);
    if (isFirstFrame) m_CenterPos = Position();
    if (!IsDeadOrRemoved(Parent.Get())) m_CenterPos = Parent->Position();
    if (isFirstFrame) {
      const BaseEntity& ahead = Parent ? *Parent : static_cast<const BaseEntity&>(*this);
      m_OldPos = Rotation::Euler(0, 120 * Index, 0) * ahead.transform->Forward();
      return SetPosition(m_CenterPos + m_OldPos);
    }
    constexpr int degreesPerFrame = 5;
    constexpr FP outwardPerFrame = 0.2_fp;  // m
    m_OldPos = Rotation::Euler(0, degreesPerFrame, 0) * m_OldPos;
    SetPosition(m_CenterPos + m_OldPos);
    m_OldPos += m_OldPos.Normalized() * outwardPerFrame;
  }
  TSVector m_CenterPos;   // the middle of its circle
  TSVector m_OldPos;      // the satellite's place, as seen from there
  bool SetIndex = false;  // it has taken its first place
};

// --- skills

// Skill 01: four shots at its target, from places beside two corners of the room. Some of these places are outside the
// room.
struct WeaverShootFromCorners : MonsterRoutine {  // in the game: AIBehavior_move15001301
  using MonsterRoutine::MonsterRoutine;
  bool CanContinue() override { return Target(); }
  Routine Run() override {
    EquipWeapon(cornerWeapon);
    AniMachine().ForceState("Skill01");
    for (int shot = 0; shot < 4; ++shot) {
      co_await ForActingTime(0.3_fp);
      CreateBullet(shot);
    }
    co_await NextFrame();
  }
  void CreateBullet(int index) {
    AniMachine().ChangeState("Skill01");
    const CRoomTmxInfo* const room = CMapMgr::Get()->GetCurRoomTmxInfo();
    if (!room) return;
    const TSVector target = Target()->Position();
    const TSVector fromMiddle = target - CMapMgr::GetWorldPosition(room->CenterX(), room->CenterY());
    if (fromMiddle.x == 0 || fromMiddle.z == 0) return;  // it stands between two quarters: this shot is left out

    // The first two shots come from the corner that is nearest to the target, the others from the opposite corner.
    const bool isTargetEast = fromMiddle.x > 0, isTargetSouth = fromMiddle.z < 0, isNearCorner = index < 2;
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
    const auto& [x, y] = offsets[(isTargetEast ? 2 : 0) + (isTargetSouth ? 0 : 1)][index];
    const TSVector start = CMapMgr::GetWorldPosition(room->RoomStartX + cornerX + x, room->RoomStartY + cornerY + y);
    ShootFrom(start, Rotation::Facing(target - start));
  }
};

// Skill 03: two fans of bullets, and then five strikes, a second apart. Each is marked where its target stands, and
// comes 0.8 s later.
struct WeaverShootFansAndPillars : FireFanAtTarget {  // in the game: AIBehavior_move15001303
  static constexpr int bulletsOfFan = 12;
  explicit WeaverShootFansAndPillars(::Entity& entity)
      : FireFanAtTarget(entity, bulletsOfFan),
        // A mark of this size is larger than its strike.
        m_WarningEffect(5, ReusableEffect(entity, strikeMarkEffect, AoeRange(strikeWeapon))) {}
  Routine Run() override {
    TurnTo(Target());
    EquipWeapon(fanWeapon);
    for (int fan = 0; fan < 2; ++fan) {
      co_await ForActingTime(1);
      while (!HasTurned()) co_await NextFrame();
      AniMachine().ChangeState("Skill02");
      FireFan();
    }
    for (ReusableEffect& mark : m_WarningEffect) {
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
      EquipWeapon(strikeWeapon);
      ShootFrom(place, Entity->transform->GetRotation());
    });
  }

  static constexpr FP strikeDelay = 0.8_fp;     // s from a mark to its strike
  std::vector<ReusableEffect> m_WarningEffect;  // a mark for each strike
};

// in the game: AIBehavior_move15001304
struct WeaverShootWeavingFan : FireFanAtTarget {  // skill 04
  using FireFanAtTarget::FireFanAtTarget;
  Routine Run() override {
    TurnTo(Target());
    EquipWeapon(weavingWeapon);
    AniMachine().ChangeState("Skill02");
    while (!HasTurned()) co_await NextFrame();
    FireFan();
  }
};

// in the game: AIBehavior_move15001305
struct WeaverShootWithSatellites : MonsterPattern {  // skill 05: three bullets, each with three satellites
  using MonsterPattern::MonsterPattern;
  void Initialize() override {
    MonsterPattern::Initialize();
    const ::Entity* const target = Target();
    if (!target) return;
    TurnTo(target);
    const TSVector ahead = (target->Position() - Entity->Position()).Normalized(), side = SideOf(ahead);
    const TSVector middle = Entity->Position() + ahead * 3;
    for (const int aside : {0, 5, -5}) CreateBullet(middle + side * aside, Rotation::Facing(ahead));
    AniMachine().ChangeState("Skill02");
  }
  // The direction at a right angle to another one. But if that leads exactly along x, they are at 45 degrees.
  static TSVector SideOf(TSVector ahead) {
    if (ahead.z == 0) return TSVector{1, 0, -1}.Normalized();
    return TSVector{Abs(ahead.z), 0, ahead.z > 0 ? -ahead.x : ahead.x}.Normalized();
  }
  void CreateBullet(TSVector pos, Rotation rot) {
    EquipWeapon(middleWeapon);
    const auto parent = ShootFrom(pos, rot);
    EquipWeapon(satelliteWeapon);
    for (int i = 0; i < 3; ++i) {
      const auto bullet = ShootFrom(pos, rot);
      auto* const satellite = dynamic_cast<WeaverSatellite*>(bullet.Get());
      if (!satellite) continue;
      satellite->Parent = parent;
      satellite->Index = i;
    }
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct WeaverTree : PhasedBossTree {  // in the game: AIBehaviorTree_150013
  Skills CreateAIRoot() override {
    return {{"15001301", ShootFromTwoCorners()},
            {"15001302",
             SummonAlongWalls({.kinds = {110030, 110031, 120030, 130024, 140012}, .markSize = ArrivalMarkSize()})},
            {"15001303", ShootFansAndStrikeMarkedPlaces()},
            {"15001304", ShootWeavingFan(10)},
            {"15001305", ShootBulletsWithSatellites()}};
  }
  BehaviorNode ShootFromTwoCorners() { return Leaf<WeaverShootFromCorners>(); }
  BehaviorNode ShootFansAndStrikeMarkedPlaces() { return Leaf<WeaverShootFansAndPillars>(); }
  BehaviorNode ShootWeavingFan(int bullets) { return Leaf<WeaverShootWeavingFan>(bullets); }
  BehaviorNode ShootBulletsWithSatellites() { return Leaf<WeaverShootWithSatellites>(); }
};

}  // namespace

void RegisterBoss150013(const CreatureClasses& all) {
  all.bullets.Add<WideBoxBullet>(cornerWeapon);
  all.bullets.Add<WeaverPillar>(strikeWeapon);
  all.bullets.Add<WeaverWeavingBullet>(weavingWeapon);
  all.bullets.Add<WeaverSatellite>(satelliteWeapon);
  all.trees.Add<WeaverTree>(150013);
}
