// The Conjurer, boss 150006. Its skills:
//   01  a ring of bullets spins around the boss, and then flies off to where its target stood, and widens
//   02  eight shots that scatter
//   03  a wall of bullets across the way to its target
//   04  it vanishes, and comes back two seconds later anywhere in the room
//   05  a ring of bullets appears around its target, and then widens
// The clips "Skill01" to "Skill05" don't belong to the skills with these numbers: a skill may show any of them.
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

// --- skill 01: a ring of bullets spins, and flies off

constexpr int spinningRingWeapon = 15000601;

// One bullet of the ring. It moves out to 1.5 m from the boss, circles there for a second, and then goes on circling
// while the ring widens, and its center flies off to where the target stood at the shot, and beyond.
class ConjurerSpinningBullet : public BulletAgainstHeroes {  // old name: Bullet15000601
 public:
  void OnInitialize() override {
    BulletAgainstHeroes::OnInitialize();
    circleStart = WorldMgr::Get()->CurTime() + 0.45_fpf;
    if (EntityOwn) center = EntityOwn->Position();
    liveTime = unlimited;
    FindDrift();
  }
  void OnMove() override {}
  void FrameTick() override {
    BulletAgainstHeroes::FrameTick();
    if (IsDisposed()) return;
    const FP now = WorldMgr::Get()->CurTime();
    constexpr FP circleSeconds = 1;
    if (now <= circleStart) {
      MoveOut();
    } else if (now <= circleStart + circleSeconds) {
      Circle();
    } else {
      if (drift == TSVector::zero) FindDrift();
      center += drift;
      Circle();
      fromCenter += fromCenter.Normalized() * 0.2_fp;  // the ring widens
    }
    if (!EntityOwn) aliveTime = unlimited;  // the boss is gone: the next frame ends the bullet
  }

 private:
  void FindDrift() {
    const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
    if (target) drift = (target->Position() - center).Normalized();
  }
  void MoveOut() {  // halves its distance to the ring
    constexpr FP radius = 1.5_fp;
    const TSVector out = Position() - center;
    // A bullet that begins in the center has no direction from there yet.
    const TSVector direction = out != TSVector::zero ? out.Normalized() : transform->Forward();
    SetPosition(Position().Lerp(center + direction * radius, 0.5_fp));
    fromCenter = Position() - center;
  }
  void Circle() {
    constexpr int degreesPerFrame = 10;
    SetPosition(center + Rotation::Euler(0, degreesPerFrame, 0) * fromCenter);
    fromCenter = Position() - center;
  }

  static constexpr FP unlimited = 99;  // s: practically until something stops it
  FP circleStart;                      // world time
  TSVector center;                     // of the ring
  TSVector fromCenter;                 // to the bullet
  TSVector drift;                      // the center's way in a frame. Zero: there was no target yet
};

struct ConjurerSendSpinningRing : MonsterRoutine {  // old name: AIBehavior_move15000601
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(spinningRingWeapon);
    PlayState("Skill01");
    const TSVector forward = Entity->transform->Forward();
    for (int i = 0; i < 12; ++i) Shoot(Rotation::Euler(0, 30 * i, 0) * forward);
    co_await For(2);
  }
};

// --- skill 02: shots that scatter

constexpr int scatterWeapon = 15000602;

// Flies up to 30 degrees aside of where it was aimed.
class ConjurerScatteredBullet : public BulletBaseEntity {  // old name: Bullet15000602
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

// --- skill 03: a wall of bullets

constexpr int wallWeapons[] = {1500060301, 1500060302};  // in turn along the wall

class ConjurerWallBullet : public BulletAgainstHeroes {  // old name: Bullet1500060301
 public:
  void OnInitialize() override {
    BulletAgainstHeroes::OnInitialize();
    moveDir = transform->Forward();
    liveTime = 20;  // s
  }
};

struct ConjurerShootWall : MonsterRoutine {  // old name: AIBehavior_move15000603
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    PlayState("Skill03");
    for (;; co_await NextFrame()) {  // aims for 1.3 s at least
      const bool hasTurned = IsTurnOver();
      if (!hasTurned) TurnTo(Target());
      if (hasTurned && ActingTime() > 1.3_fp) break;
    }
    const ::Entity* const target = Target();
    if (!target) co_return;
    const TSVector position = Entity->Position(), side = DirectionAcross(target->Position() - position);
    const TSVector middle = position + Entity->transform->Forward();
    for (int i = 0; i < 9; ++i) {
      EquipWeapon(wallWeapons[i % 2]);
      ShootFrom(side * (-8 + 2 * i) + middle, Entity->transform->GetRotation());
    }
  }
};

// --- skill 04: vanishes, and comes back somewhere else

struct ConjurerVanishAndComeBack : VanishAndReturn {  // old name: AIBehavior_move15000604
  explicit ConjurerVanishAndComeBack(::Entity& entity)
      : VanishAndReturn(entity, ReusableEffect(entity, "Prefab/Monster/Bullet/BOSS_150006_04")) {}
  Routine Run() override {
    Vanish();
    co_await For(2);
    if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) ComeBack(room->RandomPositionInRoom(2));
  }
};

// --- skill 05: a ring of bullets around its target

constexpr int targetRingWeapon = 15000605;

// One bullet of the ring. It is made in the middle, jumps 5 m outward, and flies on outward when it is released.
class ConjurerRingBullet : public BulletAgainstHeroes {  // old name: Bullet15000605
 public:
  void JumpOutward(int placeInRing) {  // from 0 to 11
    constexpr int degreesApart = 30, radius = 5;
    outward = Rotation::Euler(0, degreesApart * placeInRing, 0) * transform->Forward().Normalized();
    SetPosition(Position() + outward * radius);
  }
  void OnInitialize() override { liveTime = 20; }  // s
  void OnMove() override {
    constexpr FP speed = 0.25_fp;  // m a frame
    SetPosition(Position() + outward * speed);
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
  TSVector outward;  // the direction from the middle
};

// Makes twelve bullets, one by one, around the place where its target stood. Then all fly outward.
struct ConjurerSurroundTarget : MonsterRoutine {  // old name: AIBehavior_move15000605
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(targetRingWeapon);
    const ::Entity* const target = Target();
    const TSVector middle = target ? target->Position() : Entity->Position();
    PlayState("Skill04");
    constexpr int last = 11;
    for (int place = last; place >= 0; --place) {
      if (place < last) co_await For(0.1_fp);
      const auto made = ShootFrom(middle, Rotation::identity);
      if (auto* const bullet = dynamic_cast<ConjurerRingBullet*>(made.Get())) bullet->JumpOutward(place);
      HoldBullet(made);
    }
    co_await NextFrame();
    ReleaseBullets();
  }
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct ConjurerTree : PhasedBossTree {  // old name: AIBehaviorTree_150006
  Skills CreateAIRoot() override {
    return {{"15000601", Leaf<ConjurerSendSpinningRing>()},
            {"15000602", Leaf<ShootQuickly>(QuickShots{.weapon = scatterWeapon, .shots = 8})},
            {"15000603", Leaf<ConjurerShootWall>()},
            {"15000604", Leaf<ConjurerVanishAndComeBack>()},
            {"15000605", Leaf<ConjurerSurroundTarget>()}};
  }
};

}  // namespace

void RegisterBoss150006(const CreatureClasses& all) {
  all.bullets.Add<ConjurerSpinningBullet>(spinningRingWeapon);
  all.bullets.Add<ConjurerScatteredBullet>(scatterWeapon);
  all.bullets.Add<ConjurerWallBullet>(wallWeapons[0], wallWeapons[1]);
  all.bullets.Add<ConjurerRingBullet>(targetRingWeapon);
  all.trees.Add<ConjurerTree>(150006);
}
