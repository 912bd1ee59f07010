// Monsters 130007 to 130013. The behaviour trees at the end tell what each of them does.
#include <algorithm>
#include <memory>
#include <vector>

#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/volleys.h"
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

// --- bullets

// in the game: Bullet13001001
class BurstingBullet : public BulletBaseEntity {  // bursts into six bullets that fly to all sides
  void OnExplode() override {
    constexpr int splinterWeapon = 13001002;
    constexpr Rotation about60DegreesApart[] = {{0, 0, 0, 1}, {0, 0.5_fp, 0, 0.9_fp},  {0, 0.9_fp, 0, 0.5_fp},
                                                {0, 1, 0, 0}, {0, 0.9_fp, 0, -0.5_fp}, {0, 0.5_fp, 0, -0.9_fp}};
    for (const Rotation rotation : about60DegreesApart) FireForOwner(splinterWeapon, Position(), rotation);
  }
};

// in the game: Bullet13001002
class BursterSplinter : public BulletBaseEntity {  // one of the six: it flies 3 m in an arc, and hurts nobody for 0.4 s
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    enableCol = false;
    startTime = mWorldMgr->CurTime();
    MoveMgr().IsCustomDisPosToEnd = true;
    MoveMgr().CustomDisPosToEnd = 3;
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (mWorldMgr->CurTime() > startTime + 0.4_fp) enableCol = true;
  }
  FP startTime;  // s, of the world
};

// Moves with the charging 130013, and hurts each hero within 2.5 m every 0.6 s.
class ChargerAura : public BulletBaseEntity {  // in the game: Bullet13001301
  void OnBindPhysics(int) override {}
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    for (Player* const player : mWorldMgr->GetPlayers()) heroes.push_back({player, 0});
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsDeadOrRemoved(EntityOwn.Get())) return RemoveFromWorld();
    TrihurtDetect();
    SetPosition(EntityOwn->Position());
  }
  void TrihurtDetect() {
    constexpr FP radius = 2.5_fp, secondsApart = 0.6_fp;
    const FP now = mWorldMgr->CurTime();
    for (auto& [hero, lastHurt] : heroes) {
      if (IsDeadOrRemoved(hero.Get()) || now <= lastHurt + secondsApart) continue;
      if (hero->Position().DistanceTo(Position()) >= radius) continue;
      TrigHurt(*hero);
      lastHurt = now;
    }
  }
  struct HurtRecord {
    Weak<Player> hero;
    FP lastHurtTime;  // world time; 0: never
  };
  std::vector<HurtRecord> heroes;  // all who were there when it was made
};

// --- patterns: the steps that only these trees have

// A fan of shots, one a frame, from its middle outward. It has a single shot while the monster is unhurt, and another
// one for every 10 % of its HP that the monster has lost.
struct AvengerFan : MonsterRoutine {  // in the game: AIBehavior_move130007
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int fanWeapon = 13000701, degreesApart = 5;
    EquipWeapon(fanWeapon);
    atkTarget = Entity->AttackTarget();
    if (!CanContinue()) co_return;
    const int64_t maxHP = std::max<int64_t>(Entity->HPMaxValue(), 1), lostHP = maxHP - Entity->HPValue();
    const int lostPercent = int(lostHP * 100 / maxHP), shots = lostPercent / 10 + 1;
    PlayAttackAnimation({.windUpSpeed = 2, .endSpeed = 2});
    for (Rotate(); !isRotateFinish; Rotate()) co_await NextFrame();  // turns to its target
    co_await For(0.4_fp);
    const int first = shots % 2 == 0 ? 1 : 0;  // 0 is the middle, where a fan with an even number has no shot
    for (int i = first; i < first + shots; ++i) {
      const bool isRight = i % 2 == 0;
      const int angle = degreesApart * ((i + 1) / 2);
      co_await NextFrame();
      Shoot({0.4_fp, 0, 0}, isRight ? angle : -angle);
    }
  }
  bool CanContinue() override { return !IsDeadOrRemoved(atkTarget.Get()); }
  Weak<::Entity> atkTarget;
};

// in the game: AIBehavior_move13000801
struct PouncerJump : JumpAlongCurve {  // jumps at its target, and fires where it lands
  using JumpAlongCurve::JumpAlongCurve;
  void OnEndIfAlive() override {
    constexpr int landingWeapon = 13000801;
    EquipWeapon(landingWeapon);
    ShootAimed();
  }
};

// in the game: AIBehavior_move13000802
struct PouncerRing : MonsterRoutine {  // winds up, and fires a ring of ten shots
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int ringWeapon = 13000802, shots = 10;
    EquipWeapon(ringWeapon);
    PlayAttackAnimation();
    co_await For(0.5_fp);
    for (int i = 0; i < shots; ++i) Shoot({0, 0.3_fp, 0}, 360 / shots * i);
  }
};

// in the game: AIBehavior_move130010
struct BursterShot : TurnThenFire {  // a single shot
  explicit BursterShot(::Entity& entity) : TurnThenFire(entity, burstWeapon) {}
  void Fire() override { Shoot({0, 0.25_fp, 0.5_fp}); }
  static constexpr int burstWeapon = 13001001;
};

// in the game: AIBehavior_move13001101
struct BlinkerRing : ShootSeveralTimes {  // 16 shots one after the other, once around the monster
  explicit BlinkerRing(::Entity& entity)
      : ShootSeveralTimes(entity, {.shots = 16, .secondsApart = 0, .weapon = 13001101}) {}
  void Initialize() override {
    ShootSeveralTimes::Initialize();
    PlayAttackAnimation();
  }
  void CreateBullet() override { Shoot({}, 22.5_fp * curAttackCnt); }
};

// Vanishes in a flash for two seconds, and comes back somewhere else in the room.
struct BlinkerVanish : MonsterRoutine {  // in the game: AIBehavior_move13001102
  explicit BlinkerVanish(::Entity& entity)
      : MonsterRoutine(entity), hiddenEff(entity, "Prefab/Monster/Bullet/BOSS_150006_04") {}
  Routine Run() override {
    Flash();
    Hide();
    co_await For(2);
    constexpr int cellsFromWalls = 3;
    if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) {
      TeleportTo(room->RandomPositionInRoom(cellsFromWalls));
    }
    Flash();
  }
  void Flash() { hiddenEff.ShowForMs(1250, Entity->Position() + TSVector{0, 0.1_fp, 0}); }
  ReusableEffect hiddenEff;
};

// A bullet that flies ahead, and eight others that circle it in the shape of a pinwheel.
struct PinwheelVolley : ShootCirclingSquare {  // in the game: AIBehavior_move130012
  explicit PinwheelVolley(::Entity& entity) : ShootCirclingSquare(entity, squareSize) {}
  void GenerateBullets() override {
    constexpr int pinwheelWeapon = 13001201;
    EquipWeapon(pinwheelWeapon);
    const auto first = Shoot();
    if (auto* const middle = dynamic_cast<OrbitingBullet*>(first.Get())) middle->isParent = true;
    for (const TSVector corner : Corners()) ShootCircling(corner);
    constexpr FP s = squareSize, h = s / 2;
    for (const TSVector wing : {TSVector{-s, 0, h}, {h, 0, s}, {s, 0, -h}, {-h, 0, -s}}) ShootCircling(wing);
    PlayAttackAnimation();
  }
  static constexpr FP squareSize = 2.5_fp;
};

// in the game: AIBehavior_move130013
struct ChargerRun : MonsterRoutine {  // runs at its target for 1.1 s, and hurts the heroes near it
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int auraWeapon = 13001301;
    constexpr FP seconds = 1.1_fp, speedFactor = 1.3_fp;
    const Weak<::Entity> target(Entity->AttackTarget());
    AniMachine().PlayAni({.aniClipName = "Atk1", .canAbort = true});
    StartWalk();
    EquipWeapon(auraWeapon);
    DisposeAtEnd(Shoot());
    ChangeSpeed(speedFactor);
    DisableFlinching();
    for (const FP start = Now(); !IsDeadOrRemoved(target.Get()) && !IsExpire(start, seconds); co_await NextFrame()) {
      SetHeading((target->Position() - Entity->Position()).Normalized());
      Walk();
    }
  }
  void OnEndIfAlive() override {
    StopWalk();
    AniMachine().PlayAni({.aniClipName = "Skill03", .isResume = true, .canAbort = true});
    AniMachine().SetHistoryState("Idle");  // follows the clip
  }
};

// --- behaviour trees: what each monster does
// Approach(8) walks until the target is 8 m away. Wander(3) wanders for 3 s.

// in the game: AIBehaviorTree_130007
struct AvengerTree : MonsterTree {  // fires fans of shots. The fewer HP it has, the wider they are
  BehaviorNode Build() override { return AttackOrPatrol({FireFanByLostHP(), PauseMs(400), Wander(3), PauseMs(300)}); }
  BehaviorNode FireFanByLostHP() { return Leaf<AvengerFan>(); }
};

// in the game: AIBehaviorTree_130008
struct PouncerTree : MonsterTree {  // jumps at its target, and fires ten shots to all sides
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {JumpAtTargetAndFire(), ShowFlash(), PauseMs(250), FireRing(), PauseMs(1000, 1500), Wander(2)});
  }
  BehaviorNode JumpAtTargetAndFire() {
    constexpr FP speed = 7;
    return Leaf<PouncerJump>(speed);
  }
  BehaviorNode ShowFlash() {
    const auto flash = std::make_shared<ReusableEffect>(*Entity, "Prefab/Monster/Bullet/Monster_120001");
    return Callback([=, this] { flash->ShowForMs(500, Entity->Position() + Entity->transform->Forward() * 0.5_fp); });
  }
  BehaviorNode FireRing() { return Leaf<PouncerRing>(); }
};

// in the game: AIBehaviorTree_130009
struct TridentTree : MonsterTree {  // fires a fan of three shots
  BehaviorNode Build() override {
    return Selector({JumpOutIfSplitOff(),
                     Attack({ShootThreeWayFan({.weapon = 13000901, .degreesApart = 15, .windUpSeconds = 1}),
                             PauseMs(1000), Wander(3), PauseMs(1000)}),
                     Patrol()});
  }
};

// in the game: AIBehaviorTree_130010
struct BursterTree : MonsterTree {  // fires a shot that bursts into six
  BehaviorNode Build() override {
    return Selector(
        {JumpOutIfSplitOff(),
         Attack({TurnToTarget(), ShowAttackForASecond(), FireBurstingShot(), PauseMs(1000), Wander(3), PauseMs(1000)}),
         Patrol()});
  }
  BehaviorNode FireBurstingShot() { return Leaf<BursterShot>(); }
};

// Comes near, and fires a ring of 16 shots. Then it vanishes for two seconds, and fires another ring somewhere else.
struct BlinkerTree : MonsterTree {  // in the game: AIBehaviorTree_130011
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(12), TurnToTarget(), FireRing(), PauseMs(300), VanishAndComeBackElsewhere(),
                           FireRing(), PauseMs(2500), Wander(3), PauseMs(100)});
  }
  BehaviorNode FireRing() { return Leaf<BlinkerRing>(); }
  BehaviorNode VanishAndComeBackElsewhere() { return Leaf<BlinkerVanish>(); }
};

// in the game: AIBehaviorTree_130012
struct PinwheelTree : MonsterTree {  // comes near, and sends out a pinwheel of bullets
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(12), TurnToTarget(), FirePinwheel(), PauseMs(1500), Wander(3), PauseMs(1000)});
  }
  BehaviorNode FirePinwheel() { return Leaf<PinwheelVolley>(); }
};

// in the game: AIBehaviorTree_130013
struct ChargerTree : MonsterTree {  // charges three times, and then stands there dizzy for three seconds
  BehaviorNode Build() override {
    return AttackOrPatrol({TurnToTarget(), Approach(8), PauseMs(250),
                           Repeat(3, Sequence({PlayClip("Atk1Begin"), PauseMs(150), Charge(), PauseMs(300)})),
                           ShowDizziness(), PauseMs(3000)});
  }
  BehaviorNode Charge() { return Leaf<ChargerRun>(); }
  BehaviorNode ShowDizziness() {
    constexpr int dizzyEffect = 4000258;
    const auto dizzyEff = std::make_shared<ReusableEffect>(*Entity, dizzyEffect);
    return Callback([=, this] { dizzyEff->ShowForMs(3000, Entity->Position() + TSVector{0, 2, 0}); });
  }
};

}  // namespace

void RegisterBeasts130007(const CreatureClasses& all) {
  all.bullets.Add<BulletBaseEntity>(13000901);
  all.bullets.Add<BurstingBullet>(13001001);
  all.bullets.Add<BursterSplinter>(13001002);
  all.bullets.Add<OrbitingBullet>(13001201);
  all.bullets.Add<ChargerAura>(13001301);
  all.trees.Add<AvengerTree>(130007);
  all.trees.Add<PouncerTree>(130008);
  all.trees.Add<TridentTree>(130009);
  all.trees.Add<BursterTree>(130010);
  all.trees.Add<BlinkerTree>(130011);
  all.trees.Add<PinwheelTree>(130012);
  all.trees.Add<ChargerTree>(130013);
}
