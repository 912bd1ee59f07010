// Boss 150009 has six skills:
//   01  twelve shots in a row that curve to its target
//   02  it calls four monsters, which appear along the walls of the room
//   03  it calls four monsters 120020, at the corners of a square around the middle of the room
//   04  it lobs a ball, which bursts in the air into 30 mines
//   05  two bullets that split again and again
//   06  three rings of bullets that zigzag
// The clips "Skill01" to "Skill05" have numbers of their own: a skill may show any of them.
#include <vector>

#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/summons.h"
#include "battle/ai/patterns/wandering.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/curving_bullets.h"
#include "battle/bullet/lobbed_bullet.h"
#include "battle/bullet/splitting_bullets.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"

using enum EAIBehaviorState;

namespace {

// --- weapons. Each fires the bullet with the same id
constexpr int curvingWeapon = 15000901;
constexpr int ballWeapon = 1500090401;
constexpr int fallingMineWeapon = 1500090402;
constexpr int mineWeapon = 1500090403;
constexpr int splittingWeapon = 15000905;
constexpr int zigzagWeapon = 15000906;

// --- bullets

// in the game: Bullet1500090401
class ShowererBall : public LobbedBullet {  // skill 04: the ball. It hurts nobody itself
 public:
  static constexpr FP peak = 8;  // m above the ground
  FP m_ParabolaVertex() const override { return peak; }

 private:
  void OnBindPhysics(int) override { Aim(); }
  void OnLanded() override {
    if (!IsDeadOrRemoved(EntityOwn.Get())) End(BulletEnd::Range);
  }
};

// Skill 04: comes out of the ball, sinks to the floor, and lies there. Four seconds after it was made, the mine itself
// takes its place.
class ShowererFallingMine : public BulletBaseEntity {  // in the game: Bullet1500090402
  void OnBindPhysics(int) override {}
  void OnMove() override {}
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    m_WaitTime = mWorldMgr->CurTime() + 4;
    if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) {
      dir = (room->RandomPositionInRoom(2) - Position()).Normalized();
    }
  }
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);  // this frame may end the bullet
    BulletBaseEntity::FrameTick();
    if (IsDeadOrRemoved(this)) return;
    const TSVector place = Position();
    if (place.y > 1 && dir.y < 0) return SetPosition(place + dir * MoveSpd / framesPerSecond);
    SetPosition({place.x, 0, place.z});
    if (mWorldMgr->CurTime() < m_WaitTime) return;
    if (FireForOwner(mineWeapon, Position(), transform->GetRotation())) End(BulletEnd::Time);
  }
  FP m_WaitTime;  // the world time at which it becomes a mine
  TSVector dir;   // towards a random place on the floor of the room
};

// Skill 06: turns by 90 degrees every half second, to the right and to the left in turn.
class ShowererZigzagBullet : public BulletBaseEntity {  // in the game: Bullet15000906
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    m_Timmer = mWorldMgr->CurTime() + m_TimeRate;
  }
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);  // this frame may end the bullet
    BulletBaseEntity::FrameTick();
    if (IsDeadOrRemoved(this) || m_Timmer > mWorldMgr->CurTime()) return;
    transform->Rotate({0, m_LeftRotate ? -m_Angle : m_Angle, 0});
    m_LeftRotate = !m_LeftRotate;
    m_Timmer = mWorldMgr->CurTime() + m_TimeRate;
    MoveMgr().Init(*this);  // it flies on in its new direction
  }
  static constexpr FP m_TimeRate = 0.5_fp;  // s between two turns
  static constexpr FP m_Angle = 90;         // degrees of each
  bool m_LeftRotate = false;                // the next turn is to the left
  FP m_Timmer;                              // the world time of the next turn
};

// in the game: Bullet15000905
class ShowererSplittingBullet : public SidewaysDividingBullet {  // skill 05: splits every 0.7 s
  FP Divide() const override { return 0.7_fp; }
};

// --- skills

// in the game: AIBehavior_move15000901
struct ShowererShootCurvingBullets : TurnBeforeEachShot {  // skill 01
  static constexpr int shots = 12;
  static constexpr FP secondsApart = 0.2_fp;
  explicit ShowererShootCurvingBullets(::Entity& entity) : TurnBeforeEachShot(entity, shots, secondsApart) {}
  void Initialize() override {
    TurnBeforeEachShot::Initialize();
    AniMachine().ChangeState("Skill02");
  }
  void CreateBullet() override {
    EquipWeapon(curvingWeapon);
    Shoot(TSVector::up);
  }
};

// Skill 03: a monster at each corner of a square around the room's middle, unless there are many in the room already.
struct ShowererSummonAtCorners : MonsterRoutine {  // in the game: AIBehavior_move15000903
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    AniMachine().ChangeState("Skill01");
    TurnTo(Target());
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || room->GetCurRoomMonsterCount() > 2) co_return;  // counts the boss, too
    constexpr int cornerMonster = 120020;
    const TSVector center = room->GetRoomCenterWorldPos();
    constexpr FP half = 7.5_fp;  // of the square's side
    for (const TSVector corner : {TSVector{-half, 0, half}, {half, 0, half}, {half, 0, -half}, {-half, 0, -half}}) {
      SummonMonster(*Entity, cornerMonster, center + corner);
    }
    co_await ForActingTime(1);
  }
};

// Skill 04: lobs a ball, and walks about until the ball begins to fall. There it bursts into mines.
struct ShowererThrowBallOfMines : WanderAboutRoom {  // in the game: AIBehavior_move15000904
  static constexpr int untilBallFalls = 0;           // in place of the seconds of the walk, which nothing reads here
  static constexpr int ballBurstEffect = 4000333;
  explicit ShowererThrowBallOfMines(::Entity& entity)
      : WanderAboutRoom(entity, untilBallFalls), burstEffect(entity, ballBurstEffect) {}
  void Initialize() override {
    WanderAboutRoom::Initialize();
    TurnTo(Target());
    m_FireBigBullet = false;
    m_BigBulletY = 0;
  }
  EAIBehaviorState FrameTick(FP) override {
    if (!curRoom) return SUCCESS;
    if (!HasTurned()) return RUNNING;
    if (!std::exchange(m_FireBigBullet, true)) {
      EquipWeapon(ballWeapon);
      m_BigBullet = DisposeAtEnd(Shoot({0, 0, 1}));
    } else {
      // A very short throw lands before any frame has seen the ball sink. Then the mines come from its highest point.
      const bool hasLanded = m_BigBullet && m_BigBullet->EndedBy == BulletEnd::Range;
      if (IsDeadOrRemoved(m_BigBullet.Get()) && !hasLanded) return SUCCESS;
      const FP height = m_BigBullet->Position().y;
      const bool isFalling = height < std::exchange(m_BigBulletY, height);
      if (hasLanded || isFalling) {
        Burst(hasLanded ? ShowererBall::peak : height);
        return SUCCESS;
      }
    }
    WalkAbout();
    return RUNNING;
  }
  void WalkAbout() {  // for a frame
    const TSVector position = Entity->Position();
    if (position.DistanceTo(targetPosition) > 0.8_fp && curRoom->IsPosInRoom(position)) {
      Moving(targetPosition);
    } else {
      UpdateMoveData();  // draws another place to walk to
    }
  }
  void Burst(FP height) {
    const TSVector ball = m_BigBullet->Position(), place{ball.x, height, ball.z};
    const Rotation rotation = m_BigBullet->transform->GetRotation();
    EquipWeapon(fallingMineWeapon);
    for (int i = 0; i < 30; ++i) ShootFrom(place, rotation);
    burstEffect.ShowForMs(1500, place);
  }

  ReusableEffect burstEffect;
  Ref<BulletBaseEntity> m_BigBullet;  // the ball
  bool m_FireBigBullet = false;       // the ball was thrown
  FP m_BigBulletY;                    // the ball's height in the frame before
};

// Skill 05: two bullets at once. They and their parts split until there were 54. The skill lasts until the next split
// is overdue by half a second.
struct ShowererShootSplittingPair : FireBulletThatSplits {  // in the game: AIBehavior_move15000905
  explicit ShowererShootSplittingPair(::Entity& entity)
      : FireBulletThatSplits(entity, {.weapon = splittingWeapon, .maxBullets = 54}) {}
  EAIBehaviorState FrameTick(FP deltaTime) override {
    constexpr FP windUpSeconds = 0.75_fp;
    m_Timmer += deltaTime;
    if (m_Timmer > m_DivideMaxTime) return SUCCESS;
    if (!HasTurned() || HasAtk || m_Timmer <= windUpSeconds) return RUNNING;
    EquipWeapon(weaponID);
    for (const FP aside : {-1.2_fp, 1.2_fp}) {
      const auto bullet = Shoot({aside, 1.6_fp, 1.4_fp});
      if (const auto* const first = dynamic_cast<const DividingBullet*>(bullet.Get())) {
        m_DivideMaxTime = first->Divide() + 0.5_fp;
      }
      ++bulletCount;
    }
    HasAtk = true;
    m_Timmer = 0;
    return RUNNING;
  }
};

// in the game: AIBehavior_move15000906
struct ShowererShootZigzagRings : TurnAndFireRing {  // skill 06: three rings of eight
  explicit ShowererShootZigzagRings(::Entity& entity)
      : TurnAndFireRing(entity, {.weapon = zigzagWeapon, .bullets = 8}) {}
  Routine Run() override {
    TurnTo(Entity->AttackTarget());
    EquipWeapon(mWeaponId);
    for (int ring = 0; ring < 3; ++ring) {
      co_await ForActingTime(0.5_fp);
      while (!HasTurned()) co_await NextFrame();
      AniMachine().ChangeState("Skill03");
      EquipWeapon(mWeaponId);
      FireRing();
    }
  }
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct ShowererTree : PhasedBossTree {  // in the game: AIBehaviorTree_150009
  Skills CreateAIRoot() override {
    return {{"15000901", ShootCurvingBullets()},
            {"15000902", SummonAlongWalls({.kinds = {110021, 110023, 120019, 120020, 130017, 130018, 140010}})},
            {"15000903", SummonAtCornersOfSquare()},
            {"15000904", ThrowBallOfMines()},
            {"15000905", ShootTwoBulletsThatSplit()},
            {"15000906", ShootThreeZigzagRings()}};
  }
  BehaviorNode ShootCurvingBullets() { return Leaf<ShowererShootCurvingBullets>(); }
  BehaviorNode SummonAtCornersOfSquare() { return Leaf<ShowererSummonAtCorners>(); }
  BehaviorNode ThrowBallOfMines() { return Leaf<ShowererThrowBallOfMines>(); }
  BehaviorNode ShootTwoBulletsThatSplit() { return Leaf<ShowererShootSplittingPair>(); }
  BehaviorNode ShootThreeZigzagRings() { return Leaf<ShowererShootZigzagRings>(); }
};

}  // namespace

void RegisterBoss150009(const CreatureClasses& all) {
  all.bullets.Add<CurvingBullet>(curvingWeapon);
  all.bullets.Add<ShowererBall>(ballWeapon);
  all.bullets.Add<ShowererFallingMine>(fallingMineWeapon);
  all.bullets.Add<ShowererSplittingBullet>(splittingWeapon);
  all.bullets.Add<ShowererZigzagBullet>(zigzagWeapon);
  all.trees.Add<ShowererTree>(150009);
}
