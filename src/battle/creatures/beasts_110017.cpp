// Monsters 110017 to 110031, from the Loader to the Whelp. Each is a part of this file: the ids of its weapons, its
// bullets and attacks, and then its behaviour tree.
//
// How to read the trees: Approach(8) walks until the target is 8 m away, and Wander(3) wanders for 3 s. Attack({...})
// only runs if a hero is near, or if the monster was hit once. If an attack doesn't run, AttackOrPatrol({...}) wanders.
// After DontShootAtClipEnd(), the clip of an attack only plays, and the steps of the tree make the bullets.
//
// How to read the attacks: a weapon and its bullets have the same id, and RowWeapon() is the weapon in the monster's
// row of the tables. For(1) waits for a second. ForActingTime(1) does, too, but this time stands still while all
// monsters have to, as when a boss is introduced.
#include <map>
#include <memory>
#include <vector>

#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/warnings.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/curving_bullets.h"
#include "battle/bullet/interval_hurts.h"
#include "battle/bullet/lasers.h"
#include "battle/bullet/lobbed_bullet.h"
#include "battle/bullet/riding_blades.h"
#include "battle/bullet/walking_wall.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

using enum EAIBehaviorState;

namespace {

// --- Loader: charges up with its face to its target, and fires three shots at once

constexpr int loaderShot = 11001701;

// The shots begin side by side, and fan out.
struct LoaderFireThreeShots : MonsterRoutine {  // old name: AIBehavior_move110017
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(loaderShot);
    for (const int side : {-1, 0, 1}) Shoot({side, 0, 1}, 10 * side);
    co_await NextFrame();  // part of the monster's timing
  }
};

struct LoaderTree : MonsterTree {  // old name: AIBehaviorTree_110017
  BehaviorNode Build() override {
    return AttackOrPatrol({PlayClip("Attack2"), ShowCharge(), KeepFacingTarget(1.25_fp), Leaf<LoaderFireThreeShots>(),
                           PauseMs(1000), Wander(3), PauseMs(500)});
  }
  BehaviorNode ShowCharge() {
    constexpr int chargeEffect = 4000312;
    const auto charge = std::make_shared<ReusableEffect>(*Entity, chargeEffect);
    return Callback([=, this] { charge->ShowForMs(1250, Entity->Position()); });
  }
};

// --- for monsters that grow

void ShowSizedFor1500Ms(ReusableEffect& mark, TSVector position, FP size) {  // size: times the effect's own
  mark.ShowForMs(1500, position);
  if (PureEffectEntity* const effect = mark.Effect()) effect->SetScale(TSVector::one * size);
}

// --- Sweller: stands there, and fires bursts of shots
// The fewer HP it has, the larger it is, and so is its explosion when it is killed.

constexpr int swellerShot = 11001801, swellerExplosion = 11001802;

// A run never ends by itself.
struct SwellerGrowAndFire : MonsterRoutine {  // old name: AIBehavior_move110018
  SwellerGrowAndFire(::Entity& entity, FP attackRange)
      : MonsterRoutine(entity), attackRange(attackRange), growthFlash(entity, growthEffect) {}
  Routine Run() override {
    EquipWeapon(swellerShot);
    size = 1;
    for (FP restEnd = 0;; co_await NextFrame()) {
      // Rests, and looks for the nearest hero.
      if (AniMachine().CurStateName() != "Idle") AniMachine().ChangeState("Idle");
      const Player* const hero = TargetNearestHero();
      if (!hero || ActingTime() < restEnd) continue;

      // Turns to him, and fires a burst.
      TurnTo(hero);
      co_await NextFrame();
      while (!IsTurnOver()) co_await NextFrame();
      PlayAttackAnimation();
      for (int shot = 0; shot < 10; ++shot) {
        if (shot > 0) co_await ForActingTime(0.15_fp);
        while (!IsTurnOver()) co_await NextFrame();
        ShootAside();
      }
      restEnd = ActingTime() + 3.5_fp;
    }
  }
  Player* TargetNearestHero() {  // null: none is in range. Then the old target stays
    Player* const nearest = worldMgr->FindTarget(*Entity, attackRange);
    if (nearest) Entity->SetAttackTarget(nearest);
    return nearest;
  }
  void ShootAside() {  // up to 22.5 degrees to either side
    constexpr TSVector muzzle{0, 0.8_fp, 0.4_fp};
    Shoot(muzzle, RandomMgr::Get().Range(-22.5_fp, 22.5_fp));
  }
  void EachFrame() override {  // grows by half its first size with each quarter of its HP that is lost
    const int64_t quarter = Entity->HPMaxValue() / 4, lostHP = Entity->HPMaxValue() - Entity->HPValue();
    if (quarter < 1 || lostHP < 1) return;
    const FP newSize = 1 + FP(int((lostHP - 1) / quarter)) / 2;
    if (newSize <= size) return;  // healing doesn't make it smaller
    size = newSize;
    SetSize(size);
    ShowSizedFor1500Ms(growthFlash, Entity->Position(), size);
  }
  const FP attackRange;  // in which it looks for heroes
  FP size = 1;           // times its first size
  ReusableEffect growthFlash;
};

struct SwellerTree : MonsterTree {  // old name: AIBehaviorTree_110018
  BehaviorNode Build() override {
    pattern = Leaf<SwellerGrowAndFire>(RowAttackRange());
    return pattern;
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {  // when it is killed
    auto* const weapon = EquipWeaponNow(swellerExplosion);
    const FP size = pattern->size;
    if (const auto flash = WorldMgr::Get()->CreatePureEffect(growthEffect, Entity)) {
      flash->PlayOnce(Entity->Position(), 1500);  // ms
      flash->SetScale(TSVector::one * size);
    }
    if (!weapon) return;
    const auto explosion = weapon->CreateBulletOneToWorldTs(Entity->Position(), Entity->transform->GetRotation());
    if (!explosion) return;
    explosion->SetScale(size);
    auto* const box = explosion->Body() ? explosion->Body()->GetComponent<CustomTSBoxCollider>() : nullptr;
    if (box) box->SetSize(TSVector::one * size);
  }
  Ref<SwellerGrowAndFire> pattern;
};

// --- Stomper: leaps at its target, and grows at each landing, up to three times its size

constexpr int stomperShock = 11001901;

// The shock where the monster lands. It doesn't grow with the monster: Grow() leaves the scale of the transform alone.
class StomperShock : public BulletBaseEntity {  // old name: Bullet11001901
  void OnBindPhysics(int id) override {
    const TSVector scale = EntityOwn ? EntityOwn->transform->Scale() : TSVector::one;
    const FP height = scale.y, radius = scale.x;
    OnCreatePhxCapsule(id, height, radius);
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};

struct StomperLeapAndGrow : LeapAndStrike {  // old name: AIBehavior_move11001901
  explicit StomperLeapAndGrow(::Entity& entity)
      : LeapAndStrike(entity, findRange, longestLeap),
        growthFlash(entity, growthEffect),
        shockFlash(entity, shockEffect) {}
  void Initialize() override {
    LeapAndStrike::Initialize();
    PlayAttackAnimation();
  }
  void ShowWarning() override {
    LeapAndStrike::ShowWarning();
    // The mark has its full size for the largest Stomper.
    if (PureEffectEntity* const mark = targetMark.Effect()) mark->SetScale(TSVector::one * (size / 3));
  }
  void OnEndIfAlive() override {
    size = Min(size + 0.5_fp, 3);
    const TSVector position = Entity->Position();
    EquipWeapon(stomperShock);
    ShootFrom(position, Entity->transform->GetRotation());
    Grow();
    ShowSizedFor1500Ms(growthFlash, position, size / 2);
    ShowSizedFor1500Ms(shockFlash, position, size / 2);
  }
  void Grow() {  // for good: unlike SetSize(), this isn't taken back at the run's end
    if (auto* const box = Entity->Body()->GetComponent<CustomTSBoxCollider>()) {
      if (firstBody == TSVector::zero) firstBody = box->Size();
      box->SetSize(firstBody * size);
    }
    X2MBridge::Post(LMEvent_ForceToUpdateViewTransform{.View = Entity->BaseEntView,
                                                       .position = Entity->Position(),
                                                       .rotation = Entity->transform->GetRotation(),
                                                       .localScale = TSVector::one * size});
  }
  static constexpr FP findRange = 99, longestLeap = 7;
  static constexpr int shockEffect = 4000343;
  FP size = 1;         // times its first size
  TSVector firstBody;  // size of its body at first. Zero: it hasn't grown yet
  ReusableEffect growthFlash, shockFlash;
};

struct StomperTree : MonsterTree {  // old name: AIBehaviorTree_110019
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());
    return Selector({Attack({Approach(5), Leaf<StomperLeapAndGrow>(), PauseMs(1000)}), Wander(5)});
  }
};

// --- Lobber: lobs a bullet that leaves a puddle

constexpr int lobberBullet = 11002001, lobberPuddle = 11002002;  // the bullet leaves the puddle where it lands

class LobberPuddle : public DamageZone {  // old name: Bullet11002002
 public:
  LobberPuddle() { PassesShields = false; }
};

struct LobberTree : MonsterTree {  // old name: AIBehaviorTree_110020
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());
    return Sequence({Attack({TurnAndShoot(lobberBullet), PauseMs(500)}), Wander(1.8_fp), PauseMs(400)});
  }
};

// --- Curver: fires six shots that curve to its target

constexpr int curverShot = 11002101;  // the weapon of its row

struct CurverTree : MonsterTree {  // old name: AIBehaviorTree_110021
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());
    return Sequence({Attack({FireSixShots(), PauseMs(500)}), Wander(2.3_fp), PauseMs(400)});
  }
  BehaviorNode FireSixShots() {
    constexpr int shots = 6;
    constexpr FP secondsApart = 0.5_fp;
    return Leaf<TurnBeforeEachShot>(shots, secondsApart);
  }
};

// --- Pusher: dashes with a wall ahead, which pushes heroes along

constexpr int pusherWall = 11002201;  // the weapon of its row

struct PusherTree : MonsterTree {  // old name: AIBehaviorTree_110022
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // RushWithBulletAhead fires it
    return Sequence({Attack({Approach(8), DashBehindWall(), PauseMs(500)}), Wander(1.2_fp), PauseMs(400)});
  }
  BehaviorNode DashBehindWall() {
    constexpr int speedPercent = 200;
    return Leaf<RushWithBulletAhead>(speedPercent);
  }
};

// --- Beam spinner: comes near, and stands for five seconds amid four turning beams

constexpr int beamSpinnerBeam = 11002301;  // the weapon of its row

// Turns around the monster like a hand of a clock.
class BeamSpinnerBeam : public LaserBeam {  // old name: Bullet11002301
 public:
  int MaxReachWallCnt() const override { return 1; }  // ends at the first wall
  int MaxSubBulletCnt() const override { return 1; }
  bool CustomRotate() const override { return true; }  // the monster doesn't aim it
  FP LaunchHeight() const override { return 0.5_fp; }
  void FrameTick() override {
    constexpr FP degreesPerFrame = 3;
    transform->Rotate({0, degreesPerFrame, 0});
    LaserBeam::FrameTick();
    if (IsDeadOrRemoved(EntityOwn.Get())) OnOver();
  }
};

struct BeamSpinnerFireFourBeams : MonsterRoutine {  // old name: AIBehavior_move110023
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    for (const int angle : {30, 120, 210, 300}) {
      const auto bullet = Shoot();
      if (auto* const beam = dynamic_cast<LaserBeam*>(bullet.Get())) beam->offsetAngle = angle;
    }
    co_return;
  }
};

struct BeamSpinnerTree : MonsterTree {  // old name: AIBehaviorTree_110023
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // BeamSpinnerFireFourBeams fires it
    return Sequence({Attack({Approach(8), TurnToTarget(), Leaf<BeamSpinnerFireFourBeams>(), PauseMs(5000)}),
                     Wander(2.5_fp), PauseMs(500)});
  }
};

// --- Chopper: walks up, winds up and strikes

constexpr int chopperBlow = 11002401;

class ChopperBlow : public BoxShapedBullet {  // old name: Bullet11002401
  TSVector BodySize() const override { return {1.5_fp, 0.4_fp, 5}; }
};

struct ChopperStrike : MonsterRoutine {  // old name: AIBehavior_move110024
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    PlayAttackAnimation({.windUpSpeed = 1.25_fp, .endSpeed = 1.25_fp});
    co_await ForActingTime(0.75_fp);
  }
  void OnEndIfAlive() override {  // also strikes if a stun cuts the wind-up short
    EquipWeapon(chopperBlow);
    Shoot(Ahead(1.1_fp));
  }
};

struct ChopperTree : MonsterTree {  // old name: AIBehaviorTree_110024
  BehaviorNode Build() override {
    return Sequence(
        {ConditionalSequence{{Alive()}, {Approach(2.5_fp)}}, TurnToTarget(), Leaf<ChopperStrike>(), PauseMs(1200)});
  }
};

// --- Biter: bites, and hangs on to the hero for up to five seconds

constexpr int biterJaws = 11002501;

// Raises an event on the monster when the bite has caught a hero. BiterTree handles this event.
class BiterJaws : public BoxShapedBullet {  // old name: Bullet11002501
 public:
  void CallStart() override {
    BoxShapedBullet::CallStart();
    liveTime = 0.2_fp;  // s
  }
  void TrigHurt(IAttackable& target, int extraHurt) override {
    BoxShapedBullet::TrigHurt(target, extraHurt);
    auto* const player = dynamic_cast<Player*>(&target);
    if (player && !IsDeadOrRemoved(EntityOwn.Get())) {
      EntityOwn->DispatchEvent(EntityEvent::FollowTarget, 0, {Ref<BaseEntity>(player)});
    }
  }

 protected:
  TSVector BodySize() const override { return {1.5_fp, 0.4_fp, 1.9_fp}; }
  TSVector BodyCenter() const override { return TSVector::up; }
};

struct BiterBite : MonsterRoutine {  // old name: AIBehavior_move110025
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    PlayAttackAnimation({.windUpSpeed = 1.5_fp, .endSpeed = 1.5_fp});
    co_await ForActingTime(0.25_fp);
  }
  void EachFrame() override { TurnTo(Entity->AttackTarget()); }
  void OnEndIfAlive() override {  // also bites if a stun cuts the wind-up short
    EquipWeapon(biterJaws);
    Shoot(Ahead(0.25_fp));
  }
};

struct BiterClingToHero : MonsterRoutine {  // for five seconds
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    MakeHardToHit();
    LeaveGround();
    AtEnd("bite", [this] { hero = nullptr; });
    const FP angle = hero ? MathUtils::getAngle(Entity->Position() - hero->Position()) : FP(0);
    constexpr FP distance = 1.2_fp, seconds = 5;
    const TSVector fromHero{Sin(angle) * distance, 0.25_fp, Cos(angle) * distance};
    for (const FP start = Now(); !IsDeadOrRemoved(hero.Get()) && !IsExpire(start, seconds); co_await NextFrame()) {
      Entity->SetPosition(hero->Position() + fromHero);
      TurnTo(hero.Get());
    }
  }
  void Catch(Player& bitten) {
    hero = &bitten;
    caughtTick = worldMgr->CurTick;
  }
  // True in the frame of the bite and the next one. If the monster is stunned or lured just then, the hero gets away.
  bool HasCaught() const { return !IsDeadOrRemoved(hero.Get()) && worldMgr->CurTick <= caughtTick + 1; }

  Weak<Player> hero;   // whom it has bitten
  int caughtTick = 0;  // the logic frame of the bite
};

struct BiterTree : MonsterTree {  // old name: AIBehaviorTree_110025
  BehaviorNode Build() override {
    clingToHero = Leaf<BiterClingToHero>();
    const auto hasCaughtHero = [this] { return clingToHero->HasCaught(); };
    return Selector({ConditionalSequence{{hasCaughtHero}, {clingToHero}},
                     Sequence({ConditionalSequence{{Alive()}, {Wander(2.5_fp), Approach(1.85_fp)}}, TurnToTarget(),
                               Leaf<BiterBite>(), PauseMs(1000)})});
  }
  EntityEventHandles DicEntityEventNHandle() override {
    auto handles = MonsterTree::DicEntityEventNHandle();
    handles.emplace_back(EntityEvent::FollowTarget, EventHandle(this, &BiterTree::OnEntityEvent_FollowTarget));
    return handles;
  }
  // The bite has caught a hero: args[0]. The tree begins anew, with clingToHero.
  void OnEntityEvent_FollowTarget(const std::string&, int, const EventArgs& args) {
    auto* const player = args.empty() ? nullptr : args[0].Entity<Player>();
    if (!player || InAbnormalState()) return;
    Abort();
    clingToHero->Catch(*player);
  }
  Ref<BiterClingToHero> clingToHero;
};

// --- Ringer: fires three wide fans of eight bullets

constexpr int ringerShot = 11002601;

// The fan reaches from 90 degrees to the left to 67.5 degrees to the right.
struct RingerFireWideFan : MonsterRoutine {  // old name: AIBehavior_move110026
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(ringerShot);
    for (int i = -4; i < 4; ++i) HoldBullet(Shoot({0, 0.5_fp, 1}, 22.5_fp * i));
    co_await NextFrame();
    ReleaseBullets();
  }
};

struct RingerTree : MonsterTree {  // old name: AIBehaviorTree_110026
  BehaviorNode Build() override {
    constexpr AttackClipSpeeds fast{.windUpSpeed = 1.3_fp, .endSpeed = 1.4_fp};
    DontShootAtClipEnd();
    return AttackOrPatrol({Repeat(3, Sequence({TurnToTarget(), PlayAttackClips(fast), PauseMs(500),
                                               Leaf<RingerFireWideFan>(), PauseMs(700)})),
                           PauseMs(2000)});
  }
};

// --- Spouter: comes near, and fires two shots

constexpr int spouterShot = 11002701;

// The monster keeps facing its target.
struct SpouterShootTwice : MonsterRoutine {  // old name: AIBehavior_move110027
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    target = Entity->AttackTarget();
    EquipWeapon(spouterShot);
    if (!CanContinue()) co_return;
    const auto faceTarget = [this] { TurnTo(target.Get()); };
    Shoot(Ahead(0.5_fp));
    co_await For(0.15_fp, faceTarget);
    Shoot(Ahead(0.5_fp));
    co_await For(0, faceTarget);  // until the next frame
  }
  bool CanContinue() override { return !IsDeadOrRemoved(target.Get()); }
  Weak<::Entity> target;
};

struct SpouterTree : MonsterTree {  // old name: AIBehaviorTree_110027
  BehaviorNode Build() override {
    DontShootAtClipEnd();
    return RestAndAttackOrPatrol(
        {Approach(12), TurnToTarget(), PlayClip("Attack1"), PauseMs(700), Leaf<SpouterShootTwice>()});
  }
};

// --- Beamer: comes near, and fires a beam that a wall reflects

constexpr int beamerBeam = 11002801;

class BeamerBeam : public LaserBeam {  // old name: Bullet11002801
 public:
  int MaxSubBulletCnt() const override { return 2; }  // up to the wall, and back from it
  FP LaunchHeight() const override { return 0.5_fp; }
};

struct BeamerTree : MonsterTree {  // old name: AIBehaviorTree_110028
  BehaviorNode Build() override {
    return RestAndAttackOrPatrol({Approach(12), PlayClipOnce("AttackPrev"), KeepFacingTarget(0.4_fp), PauseMs(250),
                                  ShootOnce({.weapon = beamerBeam, .ahead = 0.25_fp}), PauseMs(1000)});
  }
};

// --- Floor burner: wanders about, and the floor burns behind it

constexpr int floorBurnerHotSpot = 11002902;
constexpr int floorBurnerRowWeapon = 11002901;  // is never fired: the monster only drops hot spots

class FloorBurnerUnusedBullet : public BulletBaseEntity {  // old name: Bullet11002901
  void OnBindPhysics(int) override {}
};

// Hurts each hero who stands in it every two seconds, for the first time two seconds after it was made.
class FloorBurnerHotSpot : public BulletBaseEntity {  // old name: Bullet11002902
 public:
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    startTime = mWorldMgr->CurTime();
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    constexpr FP halfWidth = 1, secondsApart = 2;
    constexpr int immunityBuff = 9536;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      FP& hurtTime = hurtTimes.try_emplace(player->ID, startTime).first->second;
      const bool isDue = mWorldMgr->CurTime() > hurtTime + secondsApart;
      if (IsDeadOrRemoved(player) || !isDue || player->HasBuff(immunityBuff)) continue;
      const TSVector toHero = player->Position() - Position();
      if (Abs(toHero.x) >= halfWidth || Abs(toHero.z) >= halfWidth) continue;
      TrigHurt(*player);
      hurtTime = mWorldMgr->CurTime();
    }
  }

 protected:
  void OnBindPhysics(int) override {}

 private:
  FP startTime;                 // s, of the world
  std::map<int, FP> hurtTimes;  // by a hero's ID: when he was last hurt, or else startTime
};

// Leaves a hot spot on its way every half second. It stops when it bumps into a hero or a wall.
struct FloorBurnerWander : WanderAboutRoom {  // old name: AIBehavior_move110029
  using WanderAboutRoom::WanderAboutRoom;
  void Initialize() override {
    WanderAboutRoom::Initialize();
    DropHotSpot();
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    sinceHotSpot += deltaTime;
    if (sinceHotSpot >= 0.5_fp) DropHotSpot(Ahead(0.6_fp));
    return WanderAboutRoom::FrameTick(deltaTime);
  }
  void DropHotSpot(TSVector offset = {}) {
    sinceHotSpot = 0;
    EquipWeapon(floorBurnerHotSpot);
    Shoot(offset);
  }
  void OnCollision(const std::string& eventString, int nType, const EventArgs& args) override {
    WanderAboutRoom::OnCollision(eventString, nType, args);  // walls
    const auto* const other = args.empty() ? nullptr : args[0].Entity<LogicGo>();
    if (other && other->Layer() == CLayerMgr::Player) hasCollided = true;
  }
  FP sinceHotSpot;  // s
};

struct FloorBurnerTree : MonsterTree {  // old name: AIBehaviorTree_110029
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // some debuffs take their damage from this weapon
    constexpr FP seconds = 10;
    return Leaf<FloorBurnerWander>(seconds);
  }
};

// --- Strike caller: stands there, and strikes five marked places around its target

constexpr int strikeCallerPillar = 11003001;  // the weapon of its row

class StrikeCallerPillar : public BulletBaseEntity {  // old name: Bullet11003001
  void OnBindPhysics(int id) override {
    constexpr FP height = 9;
    if (!OnBeforePhysics(id)) return;
    OnCreatePhxCapsule(id, height, AoeRadius());
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};

// The strikes come a second after the marks.
struct StrikeCallerStrikeFivePlaces : MonsterRoutine {  // old name: AIBehavior_move110030
  explicit StrikeCallerStrikeFivePlaces(::Entity& entity)
      : MonsterRoutine(entity), marks(5, ReusableEffect(entity, strikeMarkEffect, AoeRange(strikeCallerPillar))) {}
  Routine Run() override {
    const ::Entity* const target = Entity->AttackTarget();
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!target || !room) co_return;
    constexpr int minCells = 0, maxCells = 4;  // from the target
    std::vector<TSVector> places;
    for (ReusableEffect& mark : marks)
      mark.Show(places.emplace_back(room->RandomItemSides(*target, minCells, maxCells)));
    AtEnd("warnings", [this] {
      for (ReusableEffect& mark : marks) mark.Hide();
    });
    TurnTo(target);
    AniMachine().ChangeState("Skill01");
    co_await ForActingTime(1);
    for (const TSVector place : places) ShootFrom(place, Entity->transform->GetRotation());
  }
  std::vector<ReusableEffect> marks;
};

struct StrikeCallerTree : MonsterTree {  // old name: AIBehaviorTree_110030
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // StrikeCallerStrikeFivePlaces fires it
    return Sequence({Attack({Leaf<StrikeCallerStrikeFivePlaces>(), PauseMs(500)}), PauseMs(2500)});
  }
};

// --- Whelp: stands there, marks a strip on the floor, and strikes along it

constexpr int whelpBlow = 11003101;  // the weapon of its row

// The strike is seen at once, and hurts 0.75 s later.
class WhelpBlow : public BoxShapedBullet {  // old name: Bullet11003101
  TSVector BodySize() const override { return {2, 1, 8.75_fp}; }
  void OnBindPhysics(int id) override {
    constexpr FP delay = 0.75_fp;
    TimerSystem::Get()->AddDelayToTrrgger(
        [self = Ref(this), id](FP) {
          if (!self->IsRemoved()) self->BoxShapedBullet::OnBindPhysics(id);
        },
        delay);
  }
};

struct WhelpMarkAndStrikeStrip : MarkStripAhead {  // old name: AIBehavior_move11003101
  using MarkStripAhead::MarkStripAhead;
  Routine Run() override {
    co_await ShowWarning();
    stripEffect.Hide();
    AniMachine().ChangeState("Skill02");
    co_await NextFrame();
    const CustomTSTransform& at = *Entity->transform;
    ShootFrom(at.Position() + at.Forward() * 3, at.GetRotation());
  }
};

struct WhelpTree : MonsterTree {  // old name: AIBehaviorTree_110031
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // WhelpMarkAndStrikeStrip fires it
    DontShootAtClipEnd();
    constexpr StripMark strip{.seconds = 1, .length = 6.9_fp, .width = 4.4_fp, .ahead = 1, .grows = true};
    return Sequence({Attack({TurnToTarget(), Leaf<WhelpMarkAndStrikeStrip>(strip), PauseMs(500)}), PauseMs(2500)});
  }
};

}  // namespace

void RegisterBeasts110017(const CreatureClasses& all) {
  all.trees.Add<LoaderTree>(110017);
  all.trees.Add<SwellerTree>(110018);
  all.trees.Add<StomperTree>(110019);
  all.trees.Add<LobberTree>(110020);
  all.trees.Add<CurverTree>(110021);
  all.trees.Add<PusherTree>(110022);
  all.trees.Add<BeamSpinnerTree>(110023);
  all.trees.Add<ChopperTree>(110024);
  all.trees.Add<BiterTree>(110025);
  all.trees.Add<RingerTree>(110026);
  all.trees.Add<SpouterTree>(110027);
  all.trees.Add<BeamerTree>(110028);
  all.trees.Add<FloorBurnerTree>(110029);
  all.trees.Add<StrikeCallerTree>(110030);
  all.trees.Add<WhelpTree>(110031);

  all.bullets.Add<BulletBaseEntity>(loaderShot);
  all.bullets.Add<StomperShock>(stomperShock);
  all.bullets.Add<LobbedBullet>(lobberBullet);
  all.bullets.Add<LobberPuddle>(lobberPuddle);
  all.bullets.Add<CurvingBullet>(curverShot);
  all.bullets.Add<WalkingWall>(pusherWall);
  all.bullets.Add<BeamSpinnerBeam>(beamSpinnerBeam);
  all.bullets.Add<ChopperBlow>(chopperBlow);
  all.bullets.Add<BiterJaws>(biterJaws);
  all.bullets.Add<BeamerBeam>(beamerBeam);
  all.bullets.Add<FloorBurnerUnusedBullet>(floorBurnerRowWeapon);
  all.bullets.Add<FloorBurnerHotSpot>(floorBurnerHotSpot);
  all.bullets.Add<StrikeCallerPillar>(strikeCallerPillar);
  all.bullets.Add<WhelpBlow>(whelpBlow);
}
