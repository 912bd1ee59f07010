// Boss 150006 has five skills:
//   01  a ring of bullets spins around the boss, and then drifts to its target and widens
//   02  eight shots that scatter
//   03  a wall of bullets across the way to its target
//   04  it vanishes, and comes back two seconds later anywhere in the room
//   05  a ring of bullets appears around its target, and then widens
// The clips "Skill01" to "Skill05" have numbers of their own: a skill may show any of them.
#include "battle/ai/patterns/vanishing.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/bullet_against_heroes.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "shell/post.h"

namespace {

// --- weapons. Each fires the bullet with the same id
constexpr int spinningRingWeapon = 15000601;
constexpr int scatterWeapon = 15000602;
constexpr int wallWeapons[] = {1500060301, 1500060302};  // in turn along the wall
constexpr int targetRingWeapon = 15000605;

// --- bullets

// Skill 01: one bullet of the ring. It moves out to 1.5 m from the boss, circles there for a second, and then goes on
// circling while the ring's middle drifts to the target and the ring widens.
class ConjurerSpinningBullet : public BulletAgainstHeroes {  // in the game: Bullet15000601
 public:
  void OnInitialize() override {
    BulletAgainstHeroes::OnInitialize();
    constexpr FP moveOutSeconds = 0.45_fpf;
    timeFrame = WorldMgr::Get()->CurTime() + moveOutSeconds + circleSeconds;
    if (EntityOwn) centerPos = EntityOwn->Position();
    liveTime = unlimited;
    FindDrift();
  }
  void OnMove() override {}
  void FrameTick() override {
    BulletAgainstHeroes::FrameTick();
    if (IsDisposed()) return;
    const FP now = WorldMgr::Get()->CurTime();
    if (now <= timeFrame - circleSeconds) {
      MoveOut();
    } else if (now <= timeFrame) {
      Circle();
    } else {
      if (drift == TSVector::zero) FindDrift();
      centerPos += drift;
      Circle();
      oldPos += oldPos.Normalized() * 0.2_fp;  // the ring widens
    }
    if (!EntityOwn) aliveTime = unlimited;  // the boss is gone: the next frame ends the bullet
  }

 private:
  void FindDrift() {
    const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
    if (target) drift = (target->Position() - centerPos).Normalized();
  }
  void MoveOut() {  // halves its distance to the ring
    constexpr FP radius = 1.5_fp;
    const TSVector out = Position() - centerPos;
    // A hero's bullet begins in the middle, and so has no direction of its own.
    const TSVector direction = out != TSVector::zero ? out.Normalized() : transform->Forward();
    SetPosition(Position().Lerp(centerPos + direction * radius, 0.5_fp));
    oldPos = Position() - centerPos;
  }
  void Circle() {
    constexpr int degreesPerFrame = 10;
    SetPosition(centerPos + Rotation::Euler(0, degreesPerFrame, 0) * oldPos);
    oldPos = Position() - centerPos;
  }

  static constexpr FP circleSeconds = 1;
  static constexpr FP unlimited = 99;  // s: practically until something stops it
  FP timeFrame;                        // the world time at which the ring begins to drift
  TSVector centerPos;                  // the ring's middle
  TSVector oldPos;                     // the bullet's place, as seen from there
  TSVector drift;                      // the middle's way in a frame. Zero: there was no target yet
};

// in the game: Bullet15000602
class ConjurerScatteredBullet
    : public BulletBaseEntity {  // skill 02: flies up to 30 degrees aside of where it was aimed
 public:
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    const int angle = RandomMgr::Get().Range(-30, 30);
    const TSVector out = EntityOwn ? Position() - EntityOwn->Position() : transform->Forward();
    moveDir = (Rotation::Euler(0, angle, 0) * out).Normalized();
    transform->LookAt(Position() + moveDir);
    SetDir(transform->GetAngle());  // else its flight would turn the bullet back
    liveTime = 99;                  // s
  }
};

// in the game: Bullet1500060301
class ConjurerWallBullet : public BulletAgainstHeroes {  // one bullet of the wall of skill 03
 public:
  void OnInitialize() override {
    BulletAgainstHeroes::OnInitialize();
    moveDir = transform->Forward();
    liveTime = 20;  // s
  }
};

// Skill 05: one bullet of the ring. It is made in the middle, jumps 5 m outward, and flies on outward when it is
// released.
class ConjurerRingBullet : public BulletAgainstHeroes {  // in the game: Bullet15000605
 public:
  int Idx = -1;  // its place in the ring, from 0 to 11. -1: not set yet, and it stays in the middle

  void OnInitialize() override { liveTime = 20; }  // s
  void OnMove() override {
    constexpr FP speed = 0.25_fp;  // m a frame
    if (HasRotate) SetPosition(Position() + dir * speed);
  }
  void FrameTick() override {
    BulletAgainstHeroes::FrameTick();
    if (IsDisposed()) return;
    if (Idx != -1 && !std::exchange(HasRotate, true)) {
      constexpr int degreesApart = 30, radius = 5;
      dir = Rotation::Euler(0, degreesApart * Idx, 0) * transform->Forward().Normalized();
      SetPosition(Position() + dir * radius);
    }
  }

 protected:
  void OnBindPhysics(int id) override {
    constexpr FP delay = 0.1_fpf;  // it must not hurt the hero in the middle
    TimerSystem::Get()->AddDelayToTrrgger(
        [self = Ref(this), id](FP) {
          if (!IsDeadOrRemoved(self.Get())) self->BulletAgainstHeroes::OnBindPhysics(id);
        },
        delay);
  }

 private:
  bool HasRotate = false;  // it has jumped to its place
  TSVector dir;            // from the middle
};

// --- skills

// Skill 01: makes the ring of twelve bullets at once.
struct ConjurerSendSpinningRing : MonsterRoutine {  // in the game: AIBehavior_move15000601
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(spinningRingWeapon);
    PlayState("Skill01");
    const TSVector forward = Entity->transform->Forward();
    for (int i = 0; i < 12; ++i) Shoot(Rotation::Euler(0, 30 * i, 0) * forward);
    co_await For(2);
  }
};

// Skill 03: a wall of nine bullets across the way to its target.
struct ConjurerShootWall : MonsterRoutine {  // in the game: AIBehavior_move15000603
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    PlayState("Skill03");
    for (;; co_await NextFrame()) {  // aims for 1.3 s at least
      if (!HasTurned()) {
        TurnTo(Target());
      } else if (ActingTime() > 1.3_fp) {
        break;
      }
    }
    const ::Entity* const target = Target();
    if (!target) co_return;
    const TSVector position = Entity->Position(), side = GetVerticalDir(target->Position() - position);
    const TSVector middle = position + Entity->transform->Forward();
    for (int i = 0; i < 9; ++i) {
      EquipWeapon(wallWeapons[i % 2]);
      ShootFrom(side * (-8 + 2 * i) + middle, Entity->transform->GetRotation());
    }
  }
};

// in the game: AIBehavior_move15000604
struct ConjurerVanishAndComeBack : VanishAndReturn {  // skill 04
  explicit ConjurerVanishAndComeBack(::Entity& entity)
      : VanishAndReturn(entity, ReusableEffect(entity, "Prefab/Monster/Bullet/BOSS_150006_04")) {}
  Routine Run() override {
    Vanish();
    co_await For(2);
    if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) ComeBack(room->RandomPositionInRoom(2));
  }
};

// Skill 05: twelve bullets appear one by one in a ring around the place where its target stood. Then all fly outward.
struct ConjurerSurroundTarget : MonsterRoutine {  // in the game: AIBehavior_move15000605
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(targetRingWeapon);
    const ::Entity* const target = Target();
    const TSVector targetPos = target ? target->Position() : Entity->Position();
    PlayState("Skill04");
    constexpr int last = 11;
    for (int place = last; place >= 0; --place) {
      if (place < last) co_await For(0.1_fp);
      const auto made = ShootFrom(targetPos, Rotation::identity);
      if (auto* const bullet = dynamic_cast<ConjurerRingBullet*>(made.Get())) bullet->Idx = place;
      HoldBullet(made);
    }
    co_await NextFrame();
    ReleaseBullets();
  }
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct ConjurerTree : PhasedBossTree {  // in the game: AIBehaviorTree_150006
  Skills CreateAIRoot() override {
    return {{"15000601", SendSpinningRingToTarget()},
            {"15000602", ShootScattered({.weapon = scatterWeapon, .shots = 8})},
            {"15000603", ShootWall()},
            {"15000604", VanishAndComeBack()},
            {"15000605", ShootRingAroundTarget()}};
  }
  BehaviorNode SendSpinningRingToTarget() { return Leaf<ConjurerSendSpinningRing>(); }
  BehaviorNode ShootScattered(QuickShots shots) { return Leaf<ShootQuickly>(shots); }
  BehaviorNode ShootWall() { return Leaf<ConjurerShootWall>(); }
  BehaviorNode VanishAndComeBack() { return Leaf<ConjurerVanishAndComeBack>(); }
  BehaviorNode ShootRingAroundTarget() { return Leaf<ConjurerSurroundTarget>(); }
};

}  // namespace

void RegisterBoss150006(const CreatureClasses& all) {
  all.bullets.Add<ConjurerSpinningBullet>(spinningRingWeapon);
  all.bullets.Add<ConjurerScatteredBullet>(scatterWeapon);
  all.bullets.Add<ConjurerWallBullet>(wallWeapons[0], wallWeapons[1]);
  all.bullets.Add<ConjurerRingBullet>(targetRingWeapon);
  all.trees.Add<ConjurerTree>(150006);
}
