// Monsters 120001 to 120016, from the Timid jumper to the Swinging weaver. Each is a part of this file: the ids of its
// weapons, its bullets and attacks, and then its behaviour tree.
//
// How to read the trees: Approach(8) walks until the target is 8 m away, and Wander(3) wanders for 3 s. Attack({...})
// only runs if a hero is near, or if the monster was hit once. If an attack doesn't run, AttackOrPatrol({...}) wanders.
// After DontShootAtClipEnd(), the clip of an attack only plays, and the steps of the tree make the bullets.
//
// How to read the attacks: a weapon and its bullets have the same id, and RowWeapon() is the weapon in the monster's
// row of the tables. For(1) waits for a second. ForActingTime(1) does, too, but this time stands still while all
// monsters have to, as when a boss is introduced.
#include <map>
#include <optional>

#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/bullet_data.h"
#include "battle/bullet/curving_bullets.h"
#include "battle/bullet/orbit_bullet.h"
#include "battle/bullet/riding_blades.h"
#include "battle/bullet/strikes.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

namespace {

// --- Timid jumper: jumps at its target, and then runs away from it

constexpr int timidJumperLanding = 12000101;

// The landing hurts all heroes near it.
struct TimidJumperJump : JumpAlongCurve {  // old name: AIBehavior_move120001
  explicit TimidJumperJump(::Entity& entity)
      : JumpAlongCurve(entity, speed, timidJumperLanding),
        flash(entity, "Prefab/Monster/Bullet/Monster_120001", AoeRange(timidJumperLanding) * 0.75_fp) {}
  void OnEndIfAlive() override {
    EquipWeapon(timidJumperLanding);
    const TSVector position = Entity->Position();
    ShootFrom({position.x, 0, position.z}, Rotation::identity);
    flash.ShowForMs(600, endPos + TSVector{0, 0.1_fp, 0});
  }
  static constexpr FP speed = 6;
  ReusableEffect flash;
};

// The run leads straight away from where the target stands at the start.
struct TimidJumperRunAway : MonsterRoutine {  // old name: AIBehavior_move120001_Back
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    const Weak<::Entity> target(Entity->AttackTarget());
    if (!target) co_return;
    AniMachine().ChangeState("Run");
    StartWalk();
    const TSVector away = (Entity->Position() - target->Position()).Normalized();
    for (const FP end = Now() + 0.8_fp; !IsDeadOrRemoved(target.Get()) && Now() < end; co_await NextFrame()) {
      SetHeading(away);
      Walk();
    }
  }
};

struct TimidJumperTree : MonsterTree {  // old name: AIBehaviorTree_120001
  BehaviorNode Build() override {
    return Attack({PauseMs(500), LeaveRoomEdge({.ifWithin = 2.4_fp, .stopAt = 3.5_fp}), Leaf<TimidJumperJump>(),
                   PauseMs(200), Leaf<TimidJumperRunAway>(), ChangeAniState("Idle")});
  }
};

// --- Sleeper: sleeps until a hero comes near or hits it
// Then it attacks as long as a hero is near, and for ever once it was hit.

struct SleeperTree : MonsterTree {  // old name: AIBehaviorTree_120002
  BehaviorNode Build() override {
    constexpr int sleepEffect = 4000228;
    dream.emplace(*Entity, sleepEffect);
    FallAsleepInASecond();
    return Selector({Attack({Callback([this] { Wake(); }), PauseMs(200), ChangeAniState("Run"),
                             Approach(Entity->GetScoutRange()), TurnToTarget(), PlayClipOnce("AttackPrev", 0.6_fp),
                             Callback([this] { Strike(); }), Wander(0.8_fp), PauseMs(150)}),
                     Callback([this] { Sleep(); })});
  }
  // The tree's steps only run during a fight, and the monster also sleeps before.
  void FallAsleepInASecond() {
    TimerSystem::Get()->AddDelayToTrrgger(
        [self = Weak<SleeperTree>(this)](FP) {
          if (self && !self->InAbnormalState()) self->Sleep();
        },
        1);  // s
  }
  void Sleep() {
    constexpr const char* asleep = "Continuous";  // state of the animation
    if (AniMachine().CurStateName() != asleep) AniMachine().ForceState(asleep);
    dream->Show({Entity->Position().x, -0.1_fp, Entity->Position().z});
  }
  void Wake() {
    AniMachine().ForceState("Idle");
    dream->Hide();
  }
  void Strike() {
    EquipWeaponNow(RowWeapon());
    Entity->WeaponAttack();
  }
  std::optional<ReusableEffect> dream;  // shows that it sleeps
};

// --- Firebrand: runs at a hero who comes near, and explodes beside him
// It also explodes when it is killed. If boss 150001 has split it off, it first jumps out of the boss.

constexpr int firebrandExplosion = 12000301;

struct FirebrandTree : MonsterTree {  // old name: AIBehaviorTree_120003
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // some debuffs take their damage from this weapon
    return Selector({JumpOutOfBoss(), Sequence({PauseMs(100), WaitForHeroAndRunAtHim(), Callback([this] { Explode(); }),
                                                Callback([this] { Entity->OnKillSelf(); })})});
  }
  // Fails if no boss has split the monster off, or if the monster has jumped before.
  BehaviorNode JumpOutOfBoss() {
    constexpr int jumpWeapon = timidJumperLanding;  // the monster doesn't fire it
    return ConditionalSequence{{JustSplitOff()}, {EquipWeapon(jumpWeapon), JumpOut(), EquipRowWeapon()}};
  }
  BehaviorNode WaitForHeroAndRunAtHim() {
    constexpr FP stopWithin = 2;
    return Leaf<WaitForTargetAndWalkThere>(stopWithin);
  }
  // OnKillSelf() doesn't cause this event, so no monster explodes twice.
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override { Explode(); }
  void Explode() {
    if (auto* const weapon = EquipWeaponNow(firebrandExplosion)) weapon->CreateBulletOneInternal();
    LeaveEffectForMs(1000, "Prefab/Monster/Bullet/Monster_120003");
  }
};

// --- Dasher: dashes with a blade ahead

constexpr int dasherBlade = 12000401;  // the weapon of its row

struct DasherDashBehindBlade : RushAhead {
  explicit DasherDashBehindBlade(::Entity& entity) : RushAhead(entity, speedPercent) {}
  void Initialize() override {
    RushAhead::Initialize();
    DisposeAtEnd(Shoot(Ahead(2)));
  }
  static constexpr int speedPercent = 145;
};

struct DasherTree : MonsterTree {  // old name: AIBehaviorTree_120004
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // DasherDashBehindBlade fires it
    return Sequence({ConditionalSequence{{TargetPresent()}, {TurnToTarget()}}, PauseMs(300),
                     Leaf<DasherDashBehindBlade>(), PauseMs(300), Wander(0.5_fp), ChangeAniState("Idle"),
                     PauseMs(1000, 2000)});
  }
  EntityEventHandles DicEntityEventNHandle() override {
    auto handles = MonsterTree::DicEntityEventNHandle();
    handles.emplace_back(EntityEvent::HitTarget, EventHandle(this, &DasherTree::OnEntityEvent_HittTarget));
    return handles;
  }
  void OnEntityEvent_HittTarget(const std::string&, int, const EventArgs& args) {  // the blade has hit args[0]
    const auto* const target = args.empty() ? nullptr : args[0].Entity<::Entity>();
    if (!target || target->TypeEntity != ETypeEntity::Hero) return;
    AniMachine().PlayAni({.aniClipName = "Skill", .isResume = true, .canAbort = true});
  }
};

// --- Mine layer: lays three mines around itself, which hunt its target two seconds later

constexpr int mineLayerMine = 12000501;

// Lies still for two seconds, and then hunts the hero who was its owner's target when it was made. It hurts each enemy
// who touches it once a second.
class MineLayerMine : public BulletBaseEntity {  // old name: Bullet12000501
 public:
  bool HitWall() const override { return false; }
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    startTime = mWorldMgr->CurTime();
    enableToMove = false;
    prey = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    const bool isLyingStill = !enableToMove && mWorldMgr->CurTime() <= startTime + 2;
    if (isLyingStill) return;
    enableToMove = true;
    if (IsDeadOrRemoved(prey.Get())) return;  // flies straight on
    const TSVector toPrey = prey->Position() - Position();
    if (toPrey.Length() <= 0.3_fp) return SetPosition(prey->Position());
    const FP angle = MathUtils::getAngle(toPrey);
    SetDir(angle);
    transform->SetRotation(Rotation::Euler(0, angle, 0));
  }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void OnCustomCollisionStay(const CustomTSCollision& col) override {
    const Ref<Entity> target(col.EntityAs<Entity>());
    if (!target || target == EntityOwn || WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) return;
    FP& hurtTime = hurtTimes[target->ID];
    if (mWorldMgr->CurTime() < hurtTime + 1) return;
    hurtTime = mWorldMgr->CurTime();
    TrigHurt(*target);
    if (EntityOwn) EntityOwn->DispatchEvent(EntityEvent::HitTarget, 0, {Ref<BaseEntity>(target)});
  }
  void OnExplode() override { ShowDeadEff(); }

 private:
  FP startTime;                 // s, of the world
  std::map<int, FP> hurtTimes;  // s, of the world: when the mine has last hurt the enemy with this ID
  Weak<Entity> prey;
};

// No mine is laid outside the room.
struct MineLayerLayMines : MonsterRoutine {  // old name: AIBehavior_move12000501
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr TSVector wallMargin{2, 0, 2};
    PlayAttackAnimation();
    EquipWeapon(mineLayerMine);
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    for (const int angle : {0, 120, 240}) {
      const TSVector place = Entity->Position() + TSVector{Sin(angle), 0, Cos(angle)} * 4;
      if (!room || !room->IsPosInRoom(place, wallMargin)) continue;
      if (const auto mine = Shoot()) mine->SetPosition(place);
    }
    co_return;
  }
};

struct MineLayerTree : MonsterTree {  // old name: AIBehaviorTree_120005
  BehaviorNode Build() override {
    return AttackOrPatrol({Leaf<MineLayerLayMines>(), PauseMs(400), Wander(4), PauseMs(300)});
  }
};

// --- Repeater: fires five shots in a row

constexpr int repeaterShot = 12000601;

// The monster keeps facing its target.
struct RepeaterShootFiveTimes : MonsterRoutine {  // old name: AIBehavior_move120006
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(repeaterShot);
    target = Entity->AttackTarget();
    if (!CanContinue()) co_return;
    while (!TurnTowardsTarget()) co_await NextFrame();
    for (int shot = 0; shot < 5; ++shot) {
      if (shot > 0) co_await For(0.35_fp, [this] { TurnTo(target.Get()); });
      Shoot();
    }
  }
  bool CanContinue() override { return !IsDeadOrRemoved(target.Get()); }
  Weak<::Entity> target;
};

struct RepeaterTree : MonsterTree {  // old name: AIBehaviorTree_120006
  BehaviorNode Build() override {
    constexpr AttackClipSpeeds fast{.windUpSpeed = 2.2_fp, .endSpeed = 2.2_fp};
    DontShootAtClipEnd();
    return AttackOrPatrol(
        {PlayAttackClips(fast), PauseMs(300), Leaf<RepeaterShootFiveTimes>(), PauseMs(400), Wander(3), PauseMs(300)});
  }
};

// --- Boulder: a ball that rolls for the rest of its life
// It bounces off walls and rocks, and grows by a tenth each second, up to one and a half times its size.

constexpr int boulderHurtBox = 12000701;

// Surrounds the ball, and hurts heroes as long as the ball rolls: also one who stands in its way and stops it.
class BoulderHurtBox : public BulletBaseEntity {  // old name: Bullet12000701
 public:
  void SetColliderSize(FP size) {
    if (auto* const box = Body() ? Body()->GetComponent<CustomTSBoxCollider>() : nullptr) {
      box->SetSize(TSVector::one * size);
    }
  }
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    // Neither its time nor its range nor a hit ends it.
    enableAliveTime = enableOverDistance = enableProtectTime = false;
    IsInProtecting = true;
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsDeadOrRemoved(EntityOwn.Get())) return DisposeAll();
    SetPosition(EntityOwn->Position() + EntityOwn->transform->Forward() * 0.2_fpf);  // the float 0.2f
  }
  void TrigHurt(IAttackable& target, int extraHurt) override {
    if (const auto* const hero = dynamic_cast<Entity*>(&target)) hurtTimes[hero->ID] = mWorldMgr->CurTime();
    BulletBaseEntity::TrigHurt(target, extraHurt);
  }
  void OnCustomCollisionStay(const CustomTSCollision& col) override {
    const Ref<Entity> hero(col.EntityAs<Entity>());
    if (!hero || hero->TypeEntity != ETypeEntity::Hero) return;
    const bool isDue = mWorldMgr->CurTime() >= hurtTimes[hero->ID] + 1;
    if (isDue) TrigHurt(*hero, 0);
  }

 protected:
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    OnCreatePhxBox(id, TSVector::one * 1.8_fp);
    Body()->SetLayer(CLayerMgr::Bullet);
  }

 private:
  std::map<int, FP> hurtTimes;  // s, of the world: when it has last hurt the hero with this ID
};

struct BoulderRoll : MonsterRoutine {  // old name: AIBehavior_move12000701
  explicit BoulderRoll(::Entity& entity) : MonsterRoutine(entity), degreesPerFrame(entity.MoveSpd * 10) {}
  Routine Run() override {
    const ::Entity* const target = Entity->AttackTarget();
    const TSVector toTarget = target ? target->Position() - Entity->Position() : TSVector::zero;
    direction = TSVector{toTarget.x, 0, toTarget.z}.Normalized();
    if (direction == TSVector::zero) co_return;
    EquipWeapon(boulderHurtBox);
    size = 1;
    FP growTime = Now();

    // Begins to roll. At the end of the run, the ball stands upright again.
    DisableTurning();
    StartWalk();
    SetSpeedFactor(2.2_fp);
    spin = Entity->transform->GetRotation().EulerAngles();
    AtEnd("roll", [this] { Entity->transform->SetRotation(Rotation::Euler(0, TurnControl().GetCurrentAngle(), 0)); });
    hurtBox = Ref<BoulderHurtBox>(dynamic_cast<BoulderHurtBox*>(DisposeAtEnd(Shoot()).Get()));

    for (;; co_await NextFrame()) {
      BounceOffObstacle();
      stick.angle = MathUtils::getAngle(direction);
      stick.direction = stick._moveDirection = direction;
      Walk();
      spin.x = (spin.x + degreesPerFrame) % 360;
      Entity->transform->SetRotation(Rotation::Euler(spin.x, spin.y, spin.z));
      if (size < 1.5_fp && IsExpire(growTime, 1)) {
        Grow();
        growTime = Now();
      }
    }
  }
  void BounceOffObstacle() {
    constexpr uint32_t wallsAndRocks = LayerMask(CLayerMgr::Stone, CLayerMgr::MapOutWall);
    const auto hits =
        worldMgr->PhysicsMgr().RaycastAll(Entity->Position(), direction, size * 1.5_fp, wallsAndRocks, Entity);
    if (hits.empty()) return;
    direction = direction.ReflectedAt(hits[0].normal).Normalized();
    spin.y = MathUtils::getAngle(direction);
  }
  void Grow() {
    size += 0.1_fpf;  // with 0.1_fp, five steps would stay just below a half
    SetSize(size);
    if (hurtBox) hurtBox->SetColliderSize(size * 1.5_fp);
  }
  const FP degreesPerFrame;  // of the spin
  FP size;                   // times its own size
  TSVector direction;        // of the roll, of length 1
  TSVector spin;             // its rotation, in degrees
  Ref<BoulderHurtBox> hurtBox;
};

struct BoulderTree : MonsterTree {  // old name: AIBehaviorTree_120007
  BehaviorNode Build() override {
    constexpr TSVector rollingHeight{0, 0.7_fp, 0};
    Entity->SetPosition(Entity->Position() + rollingHeight);
    return AttackOrPatrol({TurnToTarget(), Leaf<BoulderRoll>()});
  }
};

// --- Fanner: fires a fan of three weaving bullets

constexpr int fannerShot = 12000801;

// Weaves less far to the sides than other weaving bullets, and faster.
class FannerWeavingBullet : public WeavingBullet {  // old name: Bullet12000801
 public:
  FP offsetAngle() const override { return 45; }  // degrees to each side
  FP deltaAngle() const override { return 6; }    // degrees in each frame
  void OnAwaked() override {
    rotPositive = 1;  // first to the left
    WeavingBullet::OnAwaked();
  }
};

struct FannerTree : MonsterTree {  // old name: AIBehaviorTree_120008
  BehaviorNode Build() override {
    return Selector({JumpOutIfSplitOff(),
                     Attack({ShootThreeWayFan({.weapon = fannerShot, .degreesApart = 20, .windUpSeconds = 1}),
                             PauseMs(1000), Wander(3), PauseMs(1000)}),
                     Patrol()});
  }
};

// --- Fan burster: fires a fan of three bullets that explode

constexpr int fanBursterShot = 12000901;

// Explodes where it ends. The blast hurts all heroes near it, even if a hero has thrown the bullet back, and all
// monsters that are enemies of its owner.
class FanBursterBullet : public BulletBaseEntity {  // old name: Bullet12000901
  void OnExplode() override {
    constexpr FP radius = 2, ownSize = 0;
    constexpr int blastEffect = 4000247;
    // The bullet itself has hurt EndTarget.
    for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), radius, EndTarget.Get())) {
      if (!WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) TrigHurt(*target);
    }
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (player->Position().DistanceTo(Position()) < radius) TrigHurt(*player);
    }
    BulletEffects::PlayEffect(blastEffect, Position(), Rotation::identity, ownSize);
  }
};

struct FanBursterFireFan : MonsterRoutine {  // old name: AIBehavior_move120009
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr TSVector muzzle{0, 0.25_fp, 0.5_fp};
    EquipWeapon(fanBursterShot);
    co_await TurnToTarget();
    for (const int angle : {-15, 0, 15}) Shoot(muzzle, angle);
  }
};

struct FanBursterTree : MonsterTree {  // old name: AIBehaviorTree_120009
  BehaviorNode Build() override {
    return Selector(
        {JumpOutIfSplitOff(), Attack({Leaf<FanBursterFireFan>(), PauseMs(1000), Wander(3), PauseMs(1000)}), Patrol()});
  }
};

// --- Squarer: sends out a large square of bullets, which turns while it flies

constexpr int squarerBullet = 12001001;

// The square has a bullet at each corner, and two on each edge.
struct SquarerFireSquare : ShootCirclingSquare {  // old name: AIBehavior_move120010
  explicit SquarerFireSquare(::Entity& entity) : ShootCirclingSquare(entity, edgeLength) {}
  void GenerateBullets() override {
    EquipWeapon(squarerBullet);
    const auto corners = Corners();
    for (const TSVector corner : corners) ShootCircling(corner);
    for (std::size_t i = 0; i < corners.size(); ++i) {
      const TSVector from = corners[i], to = corners[(i + 1) % corners.size()];
      ShootCircling((from * 2 + to) / 3);
      ShootCircling((from + to * 2) / 3);
    }
  }
  static constexpr FP edgeLength = 6;
};

struct SquarerTree : MonsterTree {  // old name: AIBehaviorTree_120010
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {TurnToTarget(), ShowAttackForASecond(), Leaf<SquarerFireSquare>(), PauseMs(1000), Wander(3), PauseMs(1000)});
  }
};

// --- Square juggler: comes near, and sends out four bullets that circle around a fifth

constexpr int squareJugglerBullet = 12001101;  // ShootCirclingSquare fires it

struct SquareJugglerTree : MonsterTree {  // old name: AIBehaviorTree_120011
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(12), TurnToTarget(), FireSquare(), PauseMs(1500), Wander(3), PauseMs(1000)});
  }
  BehaviorNode FireSquare() {
    constexpr FP edgeLength = 4;
    return Leaf<ShootCirclingSquare>(edgeLength);
  }
};

// --- Heavy slasher: walks up, winds up and strikes

constexpr int heavySlasherBlade = 12001201;

class HeavySlasherBlade : public RidingBlade {  // old name: Bullet12001201
  TSVector BodySize() const override { return {3.5_fp, 0.4_fp, 3}; }
};

struct HeavySlasherStrike : MonsterRoutine {  // old name: AIBehavior_move120012
  explicit HeavySlasherStrike(::Entity& entity)
      : MonsterRoutine(entity), flash(entity, "Prefab/Monster/Bullet/Monster_120012") {}
  Routine Run() override {
    EquipWeapon(heavySlasherBlade);
    PlayAttackAnimation();
    co_await For(0.55_fp, [this] { TurnTo(Entity->AttackTarget()); });
    Shoot(Ahead(1));
    LaterIfAlive(0.2_fp, [this] {
      const CustomTSTransform& at = *Entity->transform;
      flash.ShowForMs(800, at.Position() + at.Forward() * 0.5_fp, at.GetRotation());
    });
  }
  ReusableEffect flash;
};

struct HeavySlasherTree : MonsterTree {  // old name: AIBehaviorTree_120012
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(2.3_fp), TurnToTarget(), Leaf<HeavySlasherStrike>(), PauseMs(1000), Wander(3), PauseMs(1000)});
  }
};

// --- Pool spouter: fires four shots in a row. It leaves a pool where it is killed

constexpr int poolSpouterShot = 12001301, poolSpouterPool = 12001302;

// Hurts each hero who stands in it about once a second.
class PoolSpouterPool : public BreathStream {  // old name: Bullet12001302
 public:
  void OnAwaked() override {
    BulletBaseEntity::OnAwaked();
    enableOverDistance = false;
  }
  void OnTick() override {}  // stays there, although its owner is dead

 protected:
  void OnBindPhysics(int id) override {
    constexpr FP height = 1.5_fp, radius = 1.5_fp;
    if (!OnBeforePhysics(id)) return;
    OnCreatePhxCapsule(id, height, radius);
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};

// The shots begin two metres ahead. The Twin shoots like this, too.
struct ShootSeriesFromAhead : ShootSeveralTimes {  // old name: AIBehavior_move120013
  using ShootSeveralTimes::ShootSeveralTimes;
  void CreateBullet() override { Shoot(Ahead(2)); }
};

struct PoolSpouterTree : MonsterTree {  // old name: AIBehaviorTree_120013
  BehaviorNode Build() override {
    constexpr ShotSeries fourShots{.shots = 4, .secondsApart = 0.3_fp, .weapon = poolSpouterShot, .followTarget = true};
    DontShootAtClipEnd();
    return AttackOrPatrol({Approach(12), TurnToTarget(), PlayAttackClips(), PauseMs(600),
                           Leaf<ShootSeriesFromAhead>(fourShots), PauseMs(1500), Wander(3), PauseMs(1000)});
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {  // when it is killed
    if (auto* const weapon = EquipWeaponNow(poolSpouterPool)) weapon->CreateBulletOne({0, 0.1_fp, 0});
  }
};

// --- Archer: makes an arc of seven bullets, and lets them fly together

constexpr int archerShot = 12001401;

// Makes a bullet in each frame, from the middle of the arc outward. Then all of them fly straight ahead.
struct ArcherFireArc : MonsterRoutine {  // old name: AIBehavior_move120014
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr FP radius = 2.8_fp;
    EquipWeapon(archerShot);
    HoldBullet(Shoot(Ahead(radius)));
    for (int angle = 30; angle <= 90; angle += 30) {
      for (int side = -1; side <= 1; side += 2) {  // left and right
        co_await NextFrame();
        HoldBullet(Shoot({Sin(side * angle) * radius, 0.1_fp, Cos(angle) * radius}));
      }
    }
    co_await NextFrame();
    ReleaseBullets();
  }
};

struct ArcherTree : MonsterTree {  // old name: AIBehaviorTree_120014
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {PlayClip("Attack2"), KeepFacingTarget(0.3_fp), Leaf<ArcherFireArc>(), PauseMs(1000), Wander(2)});
  }
};

// --- Twin: fires two quick shots

constexpr int twinShot = 12001501;

struct TwinTree : MonsterTree {  // old name: AIBehaviorTree_120015
  BehaviorNode Build() override {
    constexpr ShotSeries twoShots{.shots = 2, .secondsApart = 0.25_fp, .weapon = twinShot, .followTarget = true};
    return AttackOrPatrol({PlayClip("Attack1"), KeepFacingTarget(0.5_fp), Leaf<ShootSeriesFromAhead>(twoShots),
                           PauseMs(1000), Wander(2)});
  }
};

// --- Swinging weaver: fires ten shots from a point that swings from side to side
// It keeps facing its target for the first second.

constexpr int swingingWeaverShot = 12001601;

// The starting point of the shots swings to the left, and then to the right.
struct SwingingWeaverFireTenShots : MonsterRoutine {  // old name: AIBehavior_move120016
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr FP farthestAside = 5.5_fp;
    // Degrees. 90 and 270 are left out: no bullet starts at the widest points.
    constexpr int swing[] = {0, 30, 60, 120, 150, 180, 210, 240, 300, 330};
    EquipWeapon(swingingWeaverShot);
    for (const int angle : swing) {
      if (angle > 0) co_await For(0.2_fp);
      Shoot({-Sin(angle) * farthestAside, 0, 1});
    }
    co_await NextFrame();  // part of the monster's timing
  }
};

struct SwingingWeaverTree : MonsterTree {  // old name: AIBehaviorTree_120016
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {PlayClip("Attack2"),
         Together({KeepFacingTarget(1), Sequence({PauseMs(100), Leaf<SwingingWeaverFireTenShots>()})}), PauseMs(1000),
         Wander(2)});
  }
};

}  // namespace

void RegisterBeasts120001(const CreatureClasses& all) {
  all.trees.Add<TimidJumperTree>(120001);
  all.trees.Add<SleeperTree>(120002);
  all.trees.Add<FirebrandTree>(120003);
  all.trees.Add<DasherTree>(120004);
  all.trees.Add<MineLayerTree>(120005);
  all.trees.Add<RepeaterTree>(120006);
  all.trees.Add<BoulderTree>(120007);
  all.trees.Add<FannerTree>(120008);
  all.trees.Add<FanBursterTree>(120009);
  all.trees.Add<SquarerTree>(120010);
  all.trees.Add<SquareJugglerTree>(120011);
  all.trees.Add<HeavySlasherTree>(120012);
  all.trees.Add<PoolSpouterTree>(120013);
  all.trees.Add<ArcherTree>(120014);
  all.trees.Add<TwinTree>(120015);
  all.trees.Add<SwingingWeaverTree>(120016);

  all.bullets.Add<LandingShock>(timidJumperLanding);
  all.bullets.Add<InstantExplosion>(firebrandExplosion);
  all.bullets.Add<ChargeBlade>(dasherBlade);
  all.bullets.Add<MineLayerMine>(mineLayerMine);
  all.bullets.Add<BoulderHurtBox>(boulderHurtBox);
  all.bullets.Add<FannerWeavingBullet>(fannerShot);
  all.bullets.Add<FanBursterBullet>(fanBursterShot);
  all.bullets.Add<OrbitingBullet>(squarerBullet);
  all.bullets.Add<OrbitingBullet>(squareJugglerBullet);
  all.bullets.Add<HeavySlasherBlade>(heavySlasherBlade);
  all.bullets.Add<PoolSpouterPool>(poolSpouterPool);
}
