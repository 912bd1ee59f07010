// Monsters 130007 to 130013: Avenger, Pouncer, Trident, Burster, Blinker, Pinwheel and Charger. Each has its weapons,
// its bullets, its attacks, and at last its behaviour tree.
//
// How to read the trees: Approach(8) walks until the target is 8 m away, and Wander(3) wanders for 3 s. Attack({...})
// only runs if a hero is near, or if the monster was hit once. If an attack doesn't run, AttackOrPatrol({...}) wanders.
//
// How to read the attacks: Shoot({1, 0, 2}, 45) fires 45 degrees to the right, from a place 1 m to the monster's right
// and 2 m ahead. For(2) waits 2 s.
#include <algorithm>
#include <vector>

#include "battle/ai/patterns/shots.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/orbit_bullet.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"

namespace {

// --- Avenger: fires fans of shots. The more HP it has lost, the wider they are

constexpr int avengerShot = 13000701;

// Fires the shots of a fan one by one, from its middle outward.
struct AvengerFireFan : MonsterRoutine {  // old name: AIBehavior_move130007
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(avengerShot);
    target = Entity->AttackTarget();
    if (!CanContinue()) co_return;
    const int shots = 1 + LostHPPercent() / 10;
    PlayAttackAnimation({.windUpSpeed = 2, .endSpeed = 2});
    while (!TurnTowardsTarget()) co_await NextFrame();
    co_await For(0.4_fp);

    constexpr int degreesApart = 5;
    const bool hasMiddleShot = shots % 2 != 0;
    if (hasMiddleShot) {
      co_await NextFrame();
      Shoot(muzzle);
    }
    for (int pair = 1; pair <= shots / 2; ++pair) {
      co_await NextFrame();
      Shoot(muzzle, -degreesApart * pair);
      co_await NextFrame();
      Shoot(muzzle, degreesApart * pair);
    }
  }
  bool CanContinue() override { return !IsDeadOrRemoved(target.Get()); }
  int LostHPPercent() const {
    const int64_t maxHP = std::max<int64_t>(Entity->HPMaxValue(), 1);
    return int((maxHP - Entity->HPValue()) * 100 / maxHP);
  }
  static constexpr TSVector muzzle{0.4_fp, 0, 0};
  Weak<::Entity> target;
};

struct AvengerTree : MonsterTree {  // old name: AIBehaviorTree_130007
  BehaviorNode Build() override {
    return AttackOrPatrol({Leaf<AvengerFireFan>(), PauseMs(400), Wander(3), PauseMs(300)});
  }
};

// --- Pouncer: jumps at its target, and fires to all sides

constexpr int pouncerLandingShot = 13000801, pouncerRingShot = 13000802;

struct PouncerJumpAndFire : JumpAlongCurve {  // old name: AIBehavior_move13000801
  explicit PouncerJumpAndFire(::Entity& entity) : JumpAlongCurve(entity, speed) {}
  void OnEndIfAlive() override {  // has landed
    EquipWeapon(pouncerLandingShot);
    ShootAimed();
  }
  static constexpr FP speed = 7;
};

struct PouncerFireRing : MonsterRoutine {  // old name: AIBehavior_move13000802
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(pouncerRingShot);
    PlayAttackAnimation();
    co_await For(0.5_fp);
    for (int angle = 0; angle < 360; angle += 36) Shoot({0, 0.3_fp, 0}, angle);
  }
};

struct PouncerTree : MonsterTree {  // old name: AIBehaviorTree_130008
  BehaviorNode Build() override {
    return AttackOrPatrol({Leaf<PouncerJumpAndFire>(), ShowFlashAhead(), PauseMs(250), Leaf<PouncerFireRing>(),
                           PauseMs(1000, 1500), Wander(2)});
  }
  BehaviorNode ShowFlashAhead() {
    return Callback([this, flash = ReusableEffect(*Entity, "Prefab/Monster/Bullet/Monster_120001")]() mutable {
      flash.ShowForMs(500, Entity->Position() + Entity->transform->Forward() * 0.5_fp);
    });
  }
};

// --- Trident: fires fans of three shots

constexpr int tridentShot = 13000901;

// If a boss had split it off, it would begin with a jump out of the boss, but no boss does so today.
struct TridentTree : MonsterTree {  // old name: AIBehaviorTree_130009
  BehaviorNode Build() override {
    return Selector({JumpOutIfSplitOff(),
                     Attack({ShootThreeWayFan({.weapon = tridentShot, .degreesApart = 15, .windUpSeconds = 1}),
                             PauseMs(1000), Wander(3), PauseMs(1000)}),
                     Patrol()});
  }
};

// --- Burster: fires a bullet that bursts into six splinters

constexpr int burstingBullet = 13001001, bursterSplinter = 13001002;

class BurstingBullet : public BulletBaseEntity {  // old name: Bullet13001001
  void OnExplode() override {
    // Quaternions that lie about 60 degrees apart. They are rounded, and have to stay so: other numbers change battles.
    constexpr Rotation toAllSides[] = {{0, 0, 0, 1}, {0, 0.5_fp, 0, 0.9_fp},  {0, 0.9_fp, 0, 0.5_fp},
                                       {0, 1, 0, 0}, {0, 0.9_fp, 0, -0.5_fp}, {0, 0.5_fp, 0, -0.9_fp}};
    for (const Rotation rotation : toAllSides) FireForOwner(bursterSplinter, Position(), rotation);
  }
};

// Flies 3 m in an arc, and hurts nobody at first.
class BursterSplinter : public BulletBaseEntity {  // old name: Bullet13001002
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    startTime = mWorldMgr->CurTime();
    enableCol = false;
    MoveMgr().IsCustomDisPosToEnd = true;
    MoveMgr().CustomDisPosToEnd = 3;
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    constexpr FP harmlessSeconds = 0.4_fp;
    if (mWorldMgr->CurTime() > startTime + harmlessSeconds) enableCol = true;
  }
  FP startTime;  // s, of the world
};

struct BursterFireBullet : TurnThenFire {  // old name: AIBehavior_move130010
  explicit BursterFireBullet(::Entity& entity) : TurnThenFire(entity, burstingBullet) {}
  void Fire() override { Shoot({0, 0.25_fp, 0.5_fp}); }
};

// If a boss had split it off, it would also begin with a jump.
struct BursterTree : MonsterTree {  // old name: AIBehaviorTree_130010
  BehaviorNode Build() override {
    return Selector({JumpOutIfSplitOff(),
                     Attack({TurnToTarget(), ShowAttackForASecond(), Leaf<BursterFireBullet>(), PauseMs(1000),
                             Wander(3), PauseMs(1000)}),
                     Patrol()});
  }
};

// --- Blinker: fires a ring of shots, vanishes, and fires another ring somewhere else

constexpr int blinkerShot = 13001101;

struct BlinkerFireRing : MonsterRoutine {  // old name: AIBehavior_move13001101
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(blinkerShot);
    PlayAttackAnimation();
    co_await TurnToTarget();
    constexpr int shots = 16;
    for (int i = 0; i < shots; ++i) {
      Shoot({}, FP(360) / shots * i);
      co_await NextFrame();
    }
  }
};

// Vanishes in a flash for two seconds, and comes back somewhere else in the room.
struct BlinkerVanish : MonsterRoutine {  // old name: AIBehavior_move13001102
  explicit BlinkerVanish(::Entity& entity)
      : MonsterRoutine(entity), flash(entity, "Prefab/Monster/Bullet/BOSS_150006_04") {}
  Routine Run() override {
    ShowFlash();
    Hide();
    co_await For(2);
    constexpr int cellsFromWalls = 3;
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (room) TeleportTo(room->RandomPositionInRoom(cellsFromWalls));
    ShowFlash();
  }
  void ShowFlash() { flash.ShowForMs(1250, Entity->Position() + TSVector{0, 0.1_fp, 0}); }
  ReusableEffect flash;
};

struct BlinkerTree : MonsterTree {  // old name: AIBehaviorTree_130011
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(12), TurnToTarget(), Leaf<BlinkerFireRing>(), PauseMs(300), Leaf<BlinkerVanish>(),
                           Leaf<BlinkerFireRing>(), PauseMs(2500), Wander(3), PauseMs(100)});
  }
};

// --- Pinwheel: sends out a pinwheel of bullets: one flies ahead, and eight circle it

constexpr int pinwheelBullet = 13001201;

struct PinwheelFireBullets : ShootCirclingSquare {  // old name: AIBehavior_move130012
  explicit PinwheelFireBullets(::Entity& entity) : ShootCirclingSquare(entity, squareSize) {}
  void GenerateBullets() override {
    EquipWeapon(pinwheelBullet);
    const auto first = Shoot();
    if (auto* const middle = dynamic_cast<OrbitingBullet*>(first.Get())) middle->isParent = true;
    for (const TSVector corner : Corners()) ShootCircling(corner);
    constexpr FP s = squareSize, h = s / 2;  // with the corners, these four places make a pinwheel
    for (const TSVector wing : {TSVector{-s, 0, h}, {h, 0, s}, {s, 0, -h}, {-h, 0, -s}}) ShootCircling(wing);
    PlayAttackAnimation();
  }
  static constexpr FP squareSize = 2.5_fp;
};

struct PinwheelTree : MonsterTree {  // old name: AIBehaviorTree_130012
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(12), TurnToTarget(), Leaf<PinwheelFireBullets>(), PauseMs(1500), Wander(3), PauseMs(1000)});
  }
};

// --- Charger: runs at its target three times, and then stands there dizzy

constexpr int chargerAura = 13001301;

// Moves with the running monster, and hurts each hero near it again and again.
class ChargerAura : public BulletBaseEntity {  // old name: Bullet13001301
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    for (Player* const player : mWorldMgr->GetPlayers()) victims.push_back({player, 0});
  }
  void OnBindPhysics(int) override {}  // it needs no body, since it measures the distances itself
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsDeadOrRemoved(EntityOwn.Get())) return RemoveFromWorld();
    HurtHeroesNearby();
    SetPosition(EntityOwn->Position());
  }
  void HurtHeroesNearby() {
    constexpr FP radius = 2.5_fp, secondsApart = 0.6_fp;
    const FP now = mWorldMgr->CurTime();
    for (auto& [hero, lastHurt] : victims) {
      if (IsDeadOrRemoved(hero.Get()) || now <= lastHurt + secondsApart) continue;
      if (hero->Position().DistanceTo(Position()) >= radius) continue;
      TrigHurt(*hero);
      lastHurt = now;
    }
  }
  struct Victim {
    Weak<Player> hero;
    FP lastHurt;  // s, of the world. 0: never
  };
  std::vector<Victim> victims;  // each hero of the battle
};

struct ChargerRunAtTarget : MonsterRoutine {  // old name: AIBehavior_move130013
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    const Weak<::Entity> target(Entity->AttackTarget());
    AniMachine().PlayAni({.aniClipName = "Atk1", .canAbort = true});
    StartWalk();
    EquipWeapon(chargerAura);
    DisposeAtEnd(Shoot());
    ChangeSpeed(1.3_fp);
    DisableFlinching();
    const FP start = Now();
    while (!IsDeadOrRemoved(target.Get()) && !IsExpire(start, 1.1_fp)) {
      SetHeading((target->Position() - Entity->Position()).Normalized());
      Walk();
      co_await NextFrame();
    }
  }
  void OnEndIfAlive() override {
    StopWalk();
    AniMachine().PlayAni({.aniClipName = "Skill03", .isResume = true, .canAbort = true});
    AniMachine().SetHistoryState("Idle");  // follows the clip
  }
};

struct ChargerTree : MonsterTree {  // old name: AIBehaviorTree_130013
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {TurnToTarget(), Approach(8), PauseMs(250),
         Repeat(3, Sequence({PlayClip("Atk1Begin"), PauseMs(150), Leaf<ChargerRunAtTarget>(), PauseMs(300)})),
         ShowDizziness(), PauseMs(3000)});
  }
  BehaviorNode ShowDizziness() {
    constexpr int starsEffect = 4000258;
    return Callback([this, stars = ReusableEffect(*Entity, starsEffect)]() mutable {
      stars.ShowForMs(3000, Entity->Position() + TSVector{0, 2, 0});
    });
  }
};

}  // namespace

void RegisterBeasts130007(const CreatureClasses& all) {
  all.trees.Add<AvengerTree>(130007);
  all.trees.Add<PouncerTree>(130008);
  all.trees.Add<TridentTree>(130009);
  all.trees.Add<BursterTree>(130010);
  all.trees.Add<BlinkerTree>(130011);
  all.trees.Add<PinwheelTree>(130012);
  all.trees.Add<ChargerTree>(130013);
  all.bullets.Add<BulletBaseEntity>(tridentShot);
  all.bullets.Add<BurstingBullet>(burstingBullet);
  all.bullets.Add<BursterSplinter>(bursterSplinter);
  all.bullets.Add<OrbitingBullet>(pinwheelBullet);
  all.bullets.Add<ChargerAura>(chargerAura);
}
