// Boss 150013 has five skills:
//   01  four shots at its target, from two corners of the room
//   02  it calls four monsters, which appear along the walls of the room
//   03  two fans of bullets, and then five strikes at its target, each on a marked place
//   04  a fan of bullets that weave left and right
//   05  three bullets side by side, each with three others that circle it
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

// --- bullets

class Bullet1500130302 : public BulletBaseEntity {  // a strike of skill 03: a pillar, 9 m high
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    OnCreatePhxCapsule(id, 9, AoeRadius());
    GoLogic->SetLayer(CLayerMgr::Bullet);
  }
};

// Skill 04: flies away from the boss in arcs to the left and right. After something has thrown it back, it flies
// straight.
class Bullet1500130401 : public BulletBaseEntity {
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    const TSVector away = EntityOwn ? Position() - EntityOwn->Position() : TSVector();
    m_MoveDir = (away == TSVector::zero ? transform->Forward() : away).Normalized();
    CreateCure();
  }
  void CreateCure() {                              // begins the next arc
    constexpr FP m_MoveLength = 5, m_CurRang = 2;  // m: an arc's length, and how far its middle lies aside
    const TSVector at = Position(), to = at + m_MoveDir * m_MoveLength;
    const TSVector2 start{at.x, at.z}, end{to.x, to.z}, d = (end - start).Normalized();
    const TSVector2 right{d.y, -d.x};
    curve.m_Points = {start, start + (end - start) * 0.5_fp + right * (m_Left ? m_CurRang : -m_CurRang), end};
    m_Left = !m_Left;
    m_MaxMoveTime = curve.Length() * 0.15_fp;  // 0.15 s for each metre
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
  BezierCurve curve;
  TSVector m_MoveDir;         // away from the boss
  FP m_Timer, m_MaxMoveTime;  // this arc's begin in world time, and its s
  bool m_Left = false;        // in spite of its name: the next arc bulges to the right
  bool moveReverse = false;   // it was thrown back, and flies straight
};

// Skill 05: circles around another bullet (Parent), farther and farther out. When that has ended, it goes on around the
// place where that was.
class Bullet1500130502 : public BulletBaseEntity {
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
    const bool starts = !std::exchange(SetIndex, true);
    if (starts) m_CenterPos = Position();
    if (!IsDeadOrRemoved(Parent.Get())) m_CenterPos = Parent->Position();
    if (starts) {
      const BaseEntity& ahead = Parent ? *Parent : static_cast<const BaseEntity&>(*this);
      m_OldPos = Rotation::Euler(0, 120 * Index, 0) * ahead.transform->Forward();
    } else {
      m_OldPos = Rotation::Euler(0, 5, 0) * m_OldPos;
    }
    SetPosition(m_CenterPos + m_OldPos);
    if (!starts) m_OldPos += m_OldPos.Normalized() * 0.2_fp;
  }
  TSVector m_CenterPos, m_OldPos;  // the middle, and the bullet's place as seen from there
  bool SetIndex = false;           // it has taken its first place
};

// --- skills

// Skill 01: four shots at its target, from places near two opposite corners, some of them outside the room. The
// target's quarter of the room decides which corners.
struct AIBehavior_move15001301 : AIBehavior_routine {
  using AIBehavior_routine::AIBehavior_routine;
  bool CanContinue() override { return Target(); }
  Routine Run() override {
    EquipWeapon(15001301);
    AniMachine().ForceState("Skill01");
    for (std::size_t i = 0; i < 4; ++i) {
      co_await ForActingTime(0.3_fp);
      CreateBullet(i);
    }
    co_await NextFrame();
  }
  void CreateBullet(std::size_t index) {
    struct Spot {
      bool east, south;  // the corner
      int x, y;          // cells from there, eastward and southward
    };
    // By the target's quarter of the room, and for each of the four shots.
    static constexpr std::array<std::array<Spot, 4>, 4> spots{
        {{{{false, true, 2, 2}, {false, true, -2, -2}, {true, false, -2, 2}, {true, false, 2, 2}}},     // south-west
         {{{false, false, -2, 2}, {false, false, 2, -2}, {true, true, 2, -2}, {true, true, -2, 2}}},    // north-west
         {{{true, true, 2, -2}, {true, true, -2, 2}, {false, false, -2, 2}, {false, false, 2, -2}}},    // south-east
         {{{true, false, 2, -2}, {true, false, -2, 2}, {false, true, 2, 2}, {false, true, -2, -2}}}}};  // north-east
    AniMachine().ChangeState("Skill01");
    const CRoomTmxInfo* const room = CMapMgr::Get()->GetCurRoomTmxInfo();
    if (!room) return;
    const TSVector aim = Target()->Position(), d = aim - CMapMgr::GetWorldPosition(room->CenterX(), room->CenterY());
    if (d.x == 0 || d.z == 0) return;  // the target stands between two quarters: this shot is left out
    const Spot& spot = spots[std::size_t((d.x > 0 ? 2 : 0) + (d.z > 0 ? 1 : 0))][index];
    const TSVector from = CMapMgr::GetWorldPosition(room->RoomStartX + (spot.east ? room->RoomWidth : 0) + spot.x,
                                                    room->RoomStartY + (spot.south ? room->RoomHeight : 0) + spot.y);
    ShootFrom(from, Rotation::Facing(aim - from));
  }
};

// Skill 03: two fans of bullets, and then five strikes, a second apart. Each is marked where its target stands, and
// comes 0.8 s later.
struct AIBehavior_move15001303 : AIBehavior_move120029 {
  AIBehavior_move15001303(::Entity& entity, int bulletCount)
      : AIBehavior_move120029(entity, bulletCount),
        m_WarningEffect(strikeCount, ReusableEffect(entity, 4000163, AoeRange(1500130302))) {}
  Routine Run() override {
    TurnTo(Target());
    EquipWeapon(1500130301);
    for (int fan = 0; fan < 2; ++fan) {
      co_await ForActingTime(1);
      while (!HasTurned()) co_await NextFrame();
      AniMachine().ChangeState("Skill02");
      FireFan();
    }
    for (ReusableEffect& mark : m_WarningEffect) {
      co_await ForActingTime(1);
      Strike(mark, Target()->Position());
    }
    co_await ForActingTime(strikeDelay);
  }
  bool CanContinue() override { return Target(); }
  void Strike(ReusableEffect& mark, TSVector place) {
    AniMachine().ChangeState("Skill03");
    mark.ShowForMs(800, place);
    LaterIfAlive(strikeDelay, [this, place] {
      EquipWeapon(1500130302);
      ShootFrom(place, Entity->transform->GetRotation());
    });
  }

  static constexpr std::size_t strikeCount = 5;
  static constexpr FP strikeDelay = 0.8_fp;  // s from a mark to its strike
  std::vector<ReusableEffect> m_WarningEffect;
};

struct AIBehavior_move15001304 : AIBehavior_move120029 {  // skill 04
  using AIBehavior_move120029::AIBehavior_move120029;
  Routine Run() override {
    TurnTo(Target());
    EquipWeapon(1500130401);
    AniMachine().ChangeState("Skill02");
    while (!HasTurned()) co_await NextFrame();
    FireFan();
  }
};

struct AIBehavior_move15001305 : AIBehavior_move {  // skill 05: three bullets, each with three that circle it
  using AIBehavior_move::AIBehavior_move;
  void Initialize() override {
    AIBehavior_move::Initialize();
    const ::Entity* const target = Target();
    if (!target) return;
    TurnTo(target);
    const TSVector d = (target->Position() - Entity->Position()).Normalized();
    const TSVector side = (d.z == 0 ? TSVector{1, 0, -1} : TSVector{Abs(d.z), 0, d.z > 0 ? -d.x : d.x}).Normalized();
    const TSVector middle = Entity->Position() + d * 3;
    for (const int aside : {0, 5, -5}) CreateBullet(middle + side * aside, Rotation::Facing(d));
    AniMachine().ChangeState("Skill02");
  }
  void CreateBullet(TSVector pos, Rotation rot) {
    EquipWeapon(1500130501);
    const auto parent = ShootFrom(pos, rot);
    EquipWeapon(1500130502);
    for (int i = 0; i < 3; ++i) {
      const auto bullet = ShootFrom(pos, rot);
      auto* const satellite = dynamic_cast<Bullet1500130502*>(bullet.Get());
      if (!satellite) continue;
      satellite->Parent = parent;
      satellite->Index = i;
    }
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
};

struct AIBehaviorTree_150013 : AIBehaviorTree_phaseBoss {
  Skills CreateAIRoot() override {
    const std::vector callable{110030, 110031, 120030, 130024, 140012};
    return {{"15001301", Leaf<AIBehavior_move15001301>()},
            {"15001302", SummonAlongWalls({.kinds = callable, .markSize = AoeRange(1500050501, 1.5f)})},
            {"15001303", Leaf<AIBehavior_move15001303>(12)},
            {"15001304", Leaf<AIBehavior_move15001304>(10)},
            {"15001305", Leaf<AIBehavior_move15001305>()}};
  }
};

}  // namespace

void RegisterBoss150013(const CreatureClasses& all) {
  all.bullets.Add<Bullet13002401>(15001301);
  all.bullets.Add<Bullet1500130302>(1500130302);
  all.bullets.Add<Bullet1500130401>(1500130401);
  all.bullets.Add<Bullet1500130502>(1500130502);
  all.trees.Add<AIBehaviorTree_150013>(150013);
}
