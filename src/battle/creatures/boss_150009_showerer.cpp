// The Showerer, boss 150009. Its skills:
//   01  twelve shots in a row that curve to its target
//   02  it calls four monsters, which appear along the walls of the room
//   03  it calls four monsters 120020, at the corners of a square around the middle of the room
//   04  it lobs a ball, which bursts in the air into 30 mines
//   05  two bullets that split again and again
//   06  three rings of bullets that zigzag
// The clips "Skill01" to "Skill05" don't belong to the skills with these numbers: a skill may show any of them.
//
// ForActingTime(1) waits for a second, but this time stands still while all monsters have to, as when a boss is
// introduced.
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

// --- skill 01: shots that curve to its target

constexpr int curvingWeapon = 15000901;

struct ShowererShootCurvingBullets : TurnBeforeEachShot {  // old name: AIBehavior_move15000901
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

// --- skill 03: calls monsters to the corners of a square

// The square is around the middle of the room. Nobody comes if there are many monsters in the room already.
struct ShowererSummonAtCorners : MonsterRoutine {  // old name: AIBehavior_move15000903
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

// --- skill 04: a ball that bursts into mines

constexpr int ballWeapon = 1500090401;
constexpr int fallingMineWeapon = 1500090402;
constexpr int mineWeapon = 1500090403;

class ShowererBall : public LobbedBullet {  // old name: Bullet1500090401
 public:
  static constexpr FP peak = 8;  // m above the ground
  FP m_ParabolaVertex() const override { return peak; }

 private:
  void OnBindPhysics(int) override { Aim(); }  // no body: the ball hurts nobody itself
  void OnLanded() override {
    if (!IsDeadOrRemoved(EntityOwn.Get())) End(BulletEnd::Range);
  }
};

// Comes out of the ball, sinks to the floor, and lies there. Four seconds after it was made, the mine itself takes its
// place.
class ShowererFallingMine : public BulletBaseEntity {  // old name: Bullet1500090402
  void OnBindPhysics(int) override {}
  void OnMove() override {}
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    mineTime = mWorldMgr->CurTime() + 4;
    if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) {
      direction = (room->RandomPositionInRoom(2) - Position()).Normalized();
    }
  }
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);  // this frame may end the bullet
    BulletBaseEntity::FrameTick();
    if (IsDeadOrRemoved(this)) return;
    const TSVector place = Position();
    if (place.y > 1 && direction.y < 0) return SetPosition(place + direction * MoveSpd / framesPerSecond);
    SetPosition({place.x, 0, place.z});
    if (mWorldMgr->CurTime() < mineTime) return;
    if (FireForOwner(mineWeapon, Position(), transform->GetRotation())) End(BulletEnd::Time);
  }
  FP mineTime;         // the world time at which it becomes a mine
  TSVector direction;  // towards a random place on the floor of the room
};

// Lobs the ball, and walks about until the ball begins to fall. There it bursts into mines.
struct ShowererThrowBallOfMines : WanderAboutRoom {  // old name: AIBehavior_move15000904
  static constexpr int unusedSeconds = 0;            // the walk ends with the ball's flight, and not after a time
  static constexpr int ballBurstEffect = 4000333;
  explicit ShowererThrowBallOfMines(::Entity& entity)
      : WanderAboutRoom(entity, unusedSeconds), burstEffect(entity, ballBurstEffect) {}
  void Initialize() override {
    WanderAboutRoom::Initialize();
    TurnTo(Target());
    isThrown = false;
    ballHeight = 0;
  }
  EAIBehaviorState FrameTick(FP) override {
    if (!homeRoom) return SUCCESS;
    if (!IsTurnOver()) return RUNNING;
    if (!isThrown) {
      isThrown = true;
      EquipWeapon(ballWeapon);
      ball = DisposeAtEnd(Shoot(Ahead(1)));  // starts 1 m ahead of the boss
    } else if (IsBallOver()) {
      return SUCCESS;
    }
    WalkAbout();
    return RUNNING;
  }
  // Watches the ball for a frame, and lets it burst when it falls. True: it has burst, or something has removed it.
  bool IsBallOver() {
    const bool hasLanded = ball && ball->EndedBy == BulletEnd::Range;
    if (IsDeadOrRemoved(ball.Get()) && !hasLanded) return true;
    const FP height = ball->Position().y;
    const bool isFalling = height < ballHeight;
    ballHeight = height;
    if (!hasLanded && !isFalling) return false;
    // A very short throw lands before any frame has seen the ball sink. Then the mines come from its highest point.
    BurstBall(hasLanded ? ShowererBall::peak : height);
    return true;
  }
  void WalkAbout() {  // for a frame
    const TSVector position = Entity->Position();
    if (position.DistanceTo(targetPosition) > 0.8_fp && homeRoom->IsPosInRoom(position)) {
      WalkTowards(targetPosition);
    } else {
      DrawNextLeg();
    }
  }
  void BurstBall(FP height) {
    const TSVector place{ball->Position().x, height, ball->Position().z};
    const Rotation rotation = ball->transform->GetRotation();
    EquipWeapon(fallingMineWeapon);
    for (int i = 0; i < 30; ++i) ShootFrom(place, rotation);
    burstEffect.ShowForMs(1500, place);
  }

  ReusableEffect burstEffect;
  Ref<BulletBaseEntity> ball;
  bool isThrown = false;
  FP ballHeight;  // in the last frame. 0: it was just thrown
};

// --- skill 05: two bullets that split

constexpr int splittingWeapon = 15000905;

class ShowererSplittingBullet : public SidewaysDividingBullet {  // old name: Bullet15000905
  FP Divide() const override { return 0.7_fp; }                  // s between two splits
};

// Fires two bullets at once. They and their parts split until there were 54. The skill lasts until the next split is
// overdue by half a second.
struct ShowererShootSplittingPair : FireBulletThatSplits {  // old name: AIBehavior_move15000905
  explicit ShowererShootSplittingPair(::Entity& entity)
      : FireBulletThatSplits(entity, {.weapon = splittingWeapon, .maxBullets = 54}) {}
  EAIBehaviorState FrameTick(FP deltaTime) override {
    constexpr FP windUpSeconds = 0.75_fp;
    secondsWithoutSplit += deltaTime;
    if (secondsWithoutSplit > maxSecondsWithoutSplit) return SUCCESS;
    if (!IsTurnOver() || hasFired || secondsWithoutSplit <= windUpSeconds) return RUNNING;
    EquipWeapon(weapon);
    for (const FP aside : {-1.2_fp, 1.2_fp}) {
      const auto bullet = Shoot({aside, 1.6_fp, 1.4_fp});
      if (const auto* const first = dynamic_cast<const DividingBullet*>(bullet.Get())) {
        maxSecondsWithoutSplit = first->Divide() + 0.5_fp;
      }
      ++bulletCount;
    }
    hasFired = true;
    secondsWithoutSplit = 0;
    return RUNNING;
  }
};

// --- skill 06: rings of bullets that zigzag

constexpr int zigzagWeapon = 15000906;

// Turns by 90 degrees every half second, to the right and to the left in turn.
class ShowererZigzagBullet : public BulletBaseEntity {  // old name: Bullet15000906
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    turnTime = mWorldMgr->CurTime() + secondsApart;
  }
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);  // this frame may end the bullet
    BulletBaseEntity::FrameTick();
    if (IsDeadOrRemoved(this) || turnTime > mWorldMgr->CurTime()) return;
    transform->Rotate({0, turnsLeft ? -90 : 90, 0});
    turnsLeft = !turnsLeft;
    turnTime = mWorldMgr->CurTime() + secondsApart;
    MoveMgr().Init(*this);  // it flies on in its new direction
  }
  static constexpr FP secondsApart = 0.5_fp;
  FP turnTime;             // the world time of the next turn
  bool turnsLeft = false;  // next time
};

struct ShowererShootZigzagRings : MonsterRoutine {  // old name: AIBehavior_move15000906
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    TurnTo(Entity->AttackTarget());
    EquipWeapon(zigzagWeapon);
    for (int ring = 0; ring < 3; ++ring) {
      co_await ForActingTime(0.5_fp);
      while (!IsTurnOver()) co_await NextFrame();
      AniMachine().ChangeState("Skill03");
      for (int angle = 0; angle < 360; angle += 45) Shoot(Rotation::Euler(0, angle, 0) * TSVector{0, 1, 1}, angle);
    }
  }
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct ShowererTree : PhasedBossTree {  // old name: AIBehaviorTree_150009
  Skills CreateAIRoot() override {
    return {{"15000901", Leaf<ShowererShootCurvingBullets>()},
            {"15000902", SummonAlongWalls({.kinds = {110021, 110023, 120019, 120020, 130017, 130018, 140010}})},
            {"15000903", Leaf<ShowererSummonAtCorners>()},
            {"15000904", Leaf<ShowererThrowBallOfMines>()},
            {"15000905", Leaf<ShowererShootSplittingPair>()},
            {"15000906", Leaf<ShowererShootZigzagRings>()}};
  }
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
