// Monsters 120001 to 120016. The behaviour trees at the end tell what each of them does.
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

using enum EAIBehaviorState;

namespace {

// --- bullets

// Lies still for two seconds, and then hunts the hero who was its owner's target when it was made. It hurts an enemy
// who touches it, once a second.
class MineLayerMine : public BulletBaseEntity {  // in the game: Bullet12000501
 public:
  bool HitWall() const override { return false; }
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    startTime = mWorldMgr->CurTime();
    enableToMove = false;
    attackTarget = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (!enableToMove && mWorldMgr->CurTime() <= startTime + 2) return;
    enableToMove = true;
    if (IsDeadOrRemoved(attackTarget.Get())) return;  // flies straight on
    const TSVector toTarget = attackTarget->Position() - Position();
    if (toTarget.Length() <= 0.3_fp) return SetPosition(attackTarget->Position());
    const FP angle = MathUtils::getAngle(toTarget);
    SetDir(angle);
    transform->SetRotation(Rotation::Euler(0, angle, 0));
  }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void OnCustomCollisionStay(const CustomTSCollision& col) override {
    if (mWorldMgr->CurTime() < triHurtTime + 1) return;
    triHurtTime = mWorldMgr->CurTime();
    const Ref<Entity> target(col.EntityAs<Entity>());
    if (!target || target == EntityOwn || WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) return;
    TrigHurt(*target);
    if (EntityOwn) EntityOwn->DispatchEvent(EntityEvent::HitTarget, 0, {Ref<BaseEntity>(target)});
  }
  void OnExplode() override { ShowDeadEff(); }

 private:
  FP startTime, triHurtTime;  // s, of the world: when it was made, and when it last hurt
  Weak<Entity> attackTarget;
};

// in the game: Bullet12000701
class BoulderHurtBox : public BulletBaseEntity {  // a box around the rolling 120007 that hurts heroes, until that dies
 public:
  void SetColliderSize(FP size) {
    if (auto* const box = Body() ? Body()->GetComponent<CustomTSBoxCollider>() : nullptr) {
      box->SetSize(TSVector::one * size);
    }
  }
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    enableAliveTime = enableOverDistance = enableProtectTime = false;
    IsInProtecting = true;  // a hit doesn't end it
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsDeadOrRemoved(EntityOwn.Get())) return DisposeAll();
    SetPosition(EntityOwn->Position() + EntityOwn->transform->Forward() * 0.2_fpf);
  }

 protected:
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    OnCreatePhxBox(id, TSVector::one * 1.8_fp);
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};

// in the game: Bullet12000801
class FannerWeavingBullet : public WeavingBullet {  // weaves less far to the sides, and faster
 public:
  FP offsetAngle() const override { return 45; }
  FP deltaAngle() const override { return 6; }
  void OnAwaked() override {
    rotPositive = 1;  // first to the left
    WeavingBullet::OnAwaked();
  }
};

// Explodes where it ends. The blast hurts all heroes near it, even if a hero has thrown the bullet back, and all
// monsters that are enemies of its owner.
class FanBursterBullet : public BulletBaseEntity {  // in the game: Bullet12000901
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

// in the game: Bullet12001201
class HeavySlasherBlade : public RidingBlade {  // a blade that reaches farther ahead
  TSVector BodySize() const override { return {3.5_fp, 0.4_fp, 3}; }
};

// in the game: Bullet12001302
class PoolSpouterPool : public BreathStream {  // the pool where 120013 was killed. It hurts about once a second
 public:
  void OnAwaked() override {
    BulletBaseEntity::OnAwaked();
    enableOverDistance = false;
  }
  void OnTick() override {}

 protected:
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    OnCreatePhxCapsule(id, 1.5_fp, 1.5_fp);
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};

// --- patterns: the steps that only these trees have

// in the game: AIBehavior_move120001
struct TimidJumperJump : JumpAlongCurve {  // jumps at its target, and hurts all heroes near the landing
  explicit TimidJumperJump(::Entity& entity)
      : JumpAlongCurve(entity, speed, landingWeapon),
        mAtkEff(entity, "Prefab/Monster/Bullet/Monster_120001", AoeRange(landingWeapon) * 0.75_fp) {}
  void OnEndIfAlive() override {
    EquipWeapon(landingWeapon);
    const TSVector position = Entity->Position();
    ShootFrom({position.x, 0, position.z}, Rotation::identity);
    mAtkEff.ShowForMs(600, endPos + TSVector{0, 0.1_fp, 0});
  }
  static constexpr FP speed = 6;
  static constexpr int landingWeapon = 12000101;
  ReusableEffect mAtkEff;
};

// Runs for 0.8 s, straight away from the place where its target stands at the start.
struct TimidJumperRunAway : MonsterRoutine {  // in the game: AIBehavior_move120001_Back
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

// in the game: AIBehavior_move12000501
struct MineLayerLayMines : MonsterPattern {  // lays up to three bullets around itself, but none outside the room
  using MonsterPattern::MonsterPattern;
  void Initialize() override {
    constexpr int hunterWeapon = 12000501;
    constexpr TSVector wallMargin{2, 0, 2};
    MonsterPattern::Initialize();
    PlayAttackAnimation();
    EquipWeapon(hunterWeapon);
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    for (const int angle : {0, 120, 240}) {
      const TSVector place = Entity->Position() + TSVector{Sin(angle), 0, Cos(angle)} * 4;
      if (!room || !room->IsPosInRoom(place, wallMargin)) continue;
      if (const auto bullet = Shoot()) bullet->SetPosition(place);
    }
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
};

// in the game: AIBehavior_move120006
struct RepeaterShootFiveTimes : MonsterRoutine {  // fires five shots in a row, and keeps facing its target
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int weapon = 12000601, shots = 5;
    constexpr FP secondsApart = 0.35_fp;
    EquipWeapon(weapon);
    atkTarget = Entity->AttackTarget();
    if (!CanContinue()) co_return;
    for (Rotate(); !isRotateFinish; Rotate()) co_await NextFrame();  // turns to its target
    for (int shot = 0; shot < shots; ++shot) {
      if (shot > 0) co_await For(secondsApart, [this] { TurnTo(atkTarget.Get()); });
      Shoot();
    }
  }
  bool CanContinue() override { return !IsDeadOrRemoved(atkTarget.Get()); }
  Weak<::Entity> atkTarget;
};

// Rolls straight ahead, bounces off walls and rocks, and grows by a tenth each second, up to one and a half times its
// size. It never stops by itself.
struct BoulderRoll : MonsterPattern {  // in the game: AIBehavior_move12000701
  explicit BoulderRoll(::Entity& entity) : MonsterPattern(entity), rollSpd(entity.MoveSpd * 10) {}
  void Initialize() override {
    constexpr int rollingWeapon = 12000701;
    MonsterPattern::Initialize();
    const ::Entity* const target = Entity->AttackTarget();
    const TSVector toTarget = target ? target->Position() - Entity->Position() : TSVector::zero;
    dir = TSVector{toTarget.x, 0, toTarget.z}.Normalized();
    if (dir == TSVector::zero) return;
    EquipWeapon(rollingWeapon);
    curScale = 1;
    growTime = Now();
    DisableTurning();
    StartWalk();
    SetSpeedFactor(2.2_fp);
    curEuler = Entity->transform->GetRotation().EulerAngles();
    AtEnd("roll", [this] { Entity->transform->SetRotation(Rotation::Euler(0, TurnControl().GetCurrentAngle(), 0)); });
    bullet = Ref<BoulderHurtBox>(dynamic_cast<BoulderHurtBox*>(DisposeAtEnd(Shoot()).Get()));
  }
  EAIBehaviorState FrameTick(FP) override {
    if (dir == TSVector::zero) return SUCCESS;
    ReflectDirection();
    m_MoveData.angle = MathUtils::getAngle(dir);
    m_MoveData.direction = m_MoveData._moveDirection = dir;
    Walk();
    curEuler.x = (curEuler.x + rollSpd) % 360;
    Entity->transform->SetRotation(Rotation::Euler(curEuler.x, curEuler.y, curEuler.z));
    if (curScale < 1.5_fp && IsExpire(growTime, 1)) Grow();
    return RUNNING;
  }
  void ReflectDirection() {
    constexpr uint32_t wallsAndRocks = LayerMask(CLayerMgr::Stone, CLayerMgr::MapOutWall);
    const auto hits =
        worldMgr->PhysicsMgr().RaycastAll(Entity->Position(), dir, curScale * 1.5_fp, wallsAndRocks, Entity);
    if (hits.empty()) return;
    dir = dir.ReflectedAt(hits[0].normal).Normalized();
    curEuler.y = MathUtils::getAngle(dir);
  }
  void Grow() {
    curScale += 0.1_fpf;  // with 0.1_fp, five steps would stay just below a half
    SetSize(curScale);
    if (bullet) bullet->SetColliderSize(curScale * 1.5_fp);
    growTime = Now();
  }
  const FP rollSpd;  // degrees a frame
  FP curScale;       // times its own size
  FP growTime;       // when it last grew, or began to roll
  TSVector dir;      // where it rolls. Zero: it had no target, and the run ends
  TSVector curEuler;
  Ref<BoulderHurtBox> bullet;
};

// in the game: AIBehavior_move120009
struct FanBursterFireFan : TurnThenFire {  // a fan of three bullets
  explicit FanBursterFireFan(::Entity& entity) : TurnThenFire(entity, fanWeapon) {}
  void Fire() override {
    constexpr TSVector muzzle{0, 0.25_fp, 0.5_fp};
    for (const int angle : {-15, 0, 15}) Shoot(muzzle, angle);
  }
  static constexpr int fanWeapon = 12000901;
};

// A square of bullets that turns while it flies. It has a bullet at each corner, and two on each edge.
struct SquarerFireSquare : ShootCirclingSquare {  // in the game: AIBehavior_move120010
  explicit SquarerFireSquare(::Entity& entity) : ShootCirclingSquare(entity, edgeLength) {}
  void GenerateBullets() override {
    constexpr int squareWeapon = 12001001;
    EquipWeapon(squareWeapon);
    const auto corners = Corners();
    for (const TSVector corner : corners) ShootCircling(corner);
    for (std::size_t i = 0; i < corners.size(); ++i) {
      const TSVector from = corners[i], to = corners[(i + 1) % corners.size()];
      for (const FP ratio : {FP(1) / 2, FP(2)}) ShootCircling((from + to * ratio) / (1 + ratio));  // after 1/3 and 2/3
    }
  }
  static constexpr FP edgeLength = 6;
};

// in the game: AIBehavior_move120012
struct HeavySlasherStrike : WindUpThenStrike {  // winds up, and strikes a metre ahead
  explicit HeavySlasherStrike(::Entity& entity)
      : WindUpThenStrike(entity,
                         {.weapon = 12001201, .windUpSeconds = 0.55_fp, .clipsPerSecond = 1, .flashAhead = 0.5_fp},
                         "Prefab/Monster/Bullet/Monster_120012") {}
  FP effPlayInterval() const override { return 0.2_fp; }
  void CreateBullet() override { Shoot(Ahead(1)); }
};

// in the game: AIBehavior_move120013
struct ShootSeriesFromAhead : ShootSeveralTimes {  // several shots, which start two metres ahead
  using ShootSeveralTimes::ShootSeveralTimes;
  void CreateBullet() override { Shoot(Ahead(2)); }
};

// Seven bullets that appear in an arc ahead, from its middle outward, and then all fly straight ahead.
struct ArcherFireArc : FireVolley {  // in the game: AIBehavior_move120014
  explicit ArcherFireArc(::Entity& entity) : FireVolley(entity, {.bullets = 7, .weapon = 12001401}) {}
  BulletOffset GetBulletOffsetByIndex(int index) override {
    constexpr FP radius = 2.8_fp;
    if (index == 0) return {.offset = Ahead(radius), .angle = 0};
    const bool isLeft = index % 2 != 0;
    const int angle = 30 * ((index + 1) / 2);
    return {.offset = {Sin(isLeft ? -angle : angle) * radius, 0.1_fp, Cos(angle) * radius}, .angle = 0};
  }
};

// Ten bullets one after the other. Their starting point swings to the left, and then to the right.
struct SwingingWeaverFireTenShots : FireVolley {  // in the game: AIBehavior_move120016
  explicit SwingingWeaverFireTenShots(::Entity& entity)
      : FireVolley(entity, {.bullets = 10, .weapon = 12001601, .secondsApart = 0.2_fp}) {}
  bool bLaunchAfterAllCreated() const override { return false; }
  BulletOffset GetBulletOffsetByIndex(int index) override {
    constexpr FP farthestAside = 5.5_fp;
    // Degrees of half a swing. 90 is left out: no bullet starts at the widest point.
    constexpr int halfSwing[] = {0, 30, 60, 120, 150};
    const int swing = index / 5 * 180 + halfSwing[index % 5];
    return {.offset = {-Sin(swing) * farthestAside, 0, 1}, .angle = 0};
  }
};

// --- behaviour trees: what each monster does
// Approach(8) walks until the target is 8 m away. Wander(3) wanders for 3 s.

// in the game: AIBehaviorTree_120001
struct TimidJumperTree : MonsterTree {  // jumps at its target, and then runs away from it
  BehaviorNode Build() override {
    return Attack({PauseMs(500), LeaveRoomEdge({.ifWithin = 2.4_fp, .stopAt = 3.5_fp}), JumpAtTarget(), PauseMs(200),
                   RunAway(), ChangeAniState("Idle")});
  }
  BehaviorNode JumpAtTarget() { return Leaf<TimidJumperJump>(); }
  BehaviorNode RunAway() { return Leaf<TimidJumperRunAway>(); }
};

// Sleeps until a hero comes near or hits it. Then it attacks as long as a hero is near, and for ever once it was hit.
struct SleeperTree : MonsterTree {  // in the game: AIBehaviorTree_120002
  BehaviorNode Build() override {
    constexpr int sleepEffect = 4000228;
    sleepEff.emplace(*Entity, sleepEffect);
    FallAsleepInASecond();
    return Selector({Attack({Callback([this] { Wake(); }), PauseMs(200), ChangeAniState("Run"),
                             Approach(Entity->GetScoutRange()), TurnToTarget(), PlayClipOnce("AttackPrev", 0.6_fp),
                             Callback([this] { Strike(); }), Wander(0.8_fp), PauseMs(150)}),
                     Callback([this] { Sleep(); })});
  }
  void FallAsleepInASecond() {  // the steps above only run during a fight, and it also sleeps before
    TimerSystem::Get()->AddDelayToTrrgger(
        [self = Weak<SleeperTree>(this)](FP) {
          if (self && !self->InAbnormalState()) self->Sleep();
        },
        1);
  }
  void Sleep() {
    AniFSMMachine_entity& machine = AniMachine();
    if (machine.CurStateName() != "Continuous") machine.ForceState("Continuous");
    sleepEff->Show({Entity->Position().x, -0.1_fp, Entity->Position().z});
  }
  void Wake() {
    AniMachine().ForceState("Idle");
    sleepEff->Hide();
  }
  void Strike() {
    Entity->InitWeapon(RowWeapon());
    Entity->WeaponAttack();
  }
  std::optional<ReusableEffect> sleepEff;
};

// Runs at a hero who comes near, and explodes beside him. It also explodes when it is killed. If boss 150001 has split
// it off, it first jumps out of the boss.
struct FirebrandTree : MonsterTree {  // in the game: AIBehaviorTree_120003
  BehaviorNode Build() override {
    constexpr int jumpWeapon = 12000101;  // isn't fired: the jump has no strike
    Entity->ChangeWeapon(RowWeapon());
    return Selector({ConditionalSequence{{JustSplitOff()}, {EquipWeapon(jumpWeapon), JumpOut(), EquipRowWeapon()}},
                     Sequence({PauseMs(100), WaitForHeroAndRunAtHim(), Callback([this] { Explode(); }),
                               Callback([this] { Entity->OnKillSelf(); })})});
  }
  BehaviorNode WaitForHeroAndRunAtHim() {
    constexpr FP stopWithin = 2;
    return Leaf<WaitForTargetAndWalkThere>(stopWithin);
  }
  // OnKillSelf() doesn't cause this event, so no monster explodes twice.
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override { Explode(); }
  void Explode() {
    constexpr int explosionWeapon = 12000301;
    if (auto* const weapon = EquipWeaponNow(explosionWeapon)) weapon->CreateBulletOneInternal();
    LeaveEffectForMs(1000, "Prefab/Monster/Bullet/Monster_120003");
  }
};

// in the game: AIBehaviorTree_120004
struct DasherTree : MonsterTree {  // dashes with a blade ahead of it
  struct Dash : RushAhead {
    using RushAhead::RushAhead;
    void Initialize() override {
      RushAhead::Initialize();
      DisposeAtEnd(Shoot(Ahead(2)));
    }
  };
  BehaviorNode Build() override {
    Entity->ChangeWeapon(RowWeapon());
    return Sequence({ConditionalSequence{{TargetPresent()}, {TurnToTarget()}}, PauseMs(300), DashBehindBlade(),
                     PauseMs(300), Wander(0.5_fp), ChangeAniState("Idle"), PauseMs(1000, 2000)});
  }
  BehaviorNode DashBehindBlade() {
    constexpr int speedPercent = 145;
    return Leaf<Dash>(speedPercent);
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

// in the game: AIBehaviorTree_120005
struct MineLayerTree : MonsterTree {  // lays three bullets around itself, which soon hunt its target
  BehaviorNode Build() override { return AttackOrPatrol({LayHunters(), PauseMs(400), Wander(4), PauseMs(300)}); }
  BehaviorNode LayHunters() { return Leaf<MineLayerLayMines>(); }
};

// in the game: AIBehaviorTree_120006
struct RepeaterTree : MonsterTree {  // fires five shots in a row
  BehaviorNode Build() override {
    constexpr AttackClipSpeeds fast{.windUpSpeed = 2.2_fp, .endSpeed = 2.2_fp};
    DontShootAtClipEnd();
    return AttackOrPatrol(
        {PlayAttackClips(fast), PauseMs(300), ShootFiveTimes(), PauseMs(400), Wander(3), PauseMs(300)});
  }
  BehaviorNode ShootFiveTimes() { return Leaf<RepeaterShootFiveTimes>(); }
};

// in the game: AIBehaviorTree_120007
struct BoulderTree : MonsterTree {  // a ball that rolls for the rest of its life
  BehaviorNode Build() override {
    constexpr TSVector rollingHeight{0, 0.7_fp, 0};
    Entity->SetPosition(Entity->Position() + rollingHeight);
    return AttackOrPatrol({TurnToTarget(), RollForever()});
  }
  BehaviorNode RollForever() { return Leaf<BoulderRoll>(); }
};

// in the game: AIBehaviorTree_120008
struct FannerTree : MonsterTree {  // fires a fan of three weaving bullets
  BehaviorNode Build() override {
    return Selector({JumpOutIfSplitOff(),
                     Attack({ShootThreeWayFan({.weapon = 12000801, .degreesApart = 20, .windUpSeconds = 1}),
                             PauseMs(1000), Wander(3), PauseMs(1000)}),
                     Patrol()});
  }
};

// in the game: AIBehaviorTree_120009
struct FanBursterTree : MonsterTree {  // fires a fan of three bullets that explode
  BehaviorNode Build() override {
    return Selector({JumpOutIfSplitOff(), Attack({FireFan(), PauseMs(1000), Wander(3), PauseMs(1000)}), Patrol()});
  }
  BehaviorNode FireFan() { return Leaf<FanBursterFireFan>(); }
};

// in the game: AIBehaviorTree_120010
struct SquarerTree : MonsterTree {  // sends out a large turning square
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {TurnToTarget(), ShowAttackForASecond(), FireLargeSquare(), PauseMs(1000), Wander(3), PauseMs(1000)});
  }
  BehaviorNode FireLargeSquare() { return Leaf<SquarerFireSquare>(); }
};

// in the game: AIBehaviorTree_120011
struct SquareJugglerTree : MonsterTree {  // comes near, and sends out a turning square of bullets
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(12), TurnToTarget(), FireSquare(), PauseMs(1500), Wander(3), PauseMs(1000)});
  }
  BehaviorNode FireSquare() {
    constexpr FP edgeLength = 4;
    return Leaf<ShootCirclingSquare>(edgeLength);
  }
};

// in the game: AIBehaviorTree_120012
struct HeavySlasherTree : MonsterTree {  // walks up, winds up and strikes
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(2.3_fp), TurnToTarget(), WindUpAndStrikeAhead(), PauseMs(1000), Wander(3), PauseMs(1000)});
  }
  BehaviorNode WindUpAndStrikeAhead() { return Leaf<HeavySlasherStrike>(); }
};

// in the game: AIBehaviorTree_120013
struct PoolSpouterTree : MonsterTree {  // fires four shots in a row. It leaves a pool where it is killed
  BehaviorNode Build() override {
    DontShootAtClipEnd();
    return AttackOrPatrol({Approach(12), TurnToTarget(), PlayAttackClips(), PauseMs(600),
                           ShootSeries({.shots = 4, .secondsApart = 0.3_fp, .weapon = 12001301, .followTarget = true}),
                           PauseMs(1500), Wander(3), PauseMs(1000)});
  }
  BehaviorNode ShootSeries(ShotSeries series) { return Leaf<ShootSeriesFromAhead>(series); }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {
    constexpr int poolWeapon = 12001302;
    if (auto* const weapon = EquipWeaponNow(poolWeapon)) weapon->CreateBulletOne({0, 0.1_fp, 0});
  }
};

// in the game: AIBehaviorTree_120014
struct ArcherTree : MonsterTree {  // makes an arc of seven bullets, and lets them fly together
  BehaviorNode Build() override {
    return AttackOrPatrol({PlayClip("Attack2"), KeepFacingTarget(0.3_fp), FireArc(), PauseMs(1000), Wander(2)});
  }
  BehaviorNode FireArc() { return Leaf<ArcherFireArc>(); }
};

// in the game: AIBehaviorTree_120015
struct TwinTree : MonsterTree {  // fires two quick shots
  BehaviorNode Build() override {
    return AttackOrPatrol({PlayClip("Attack1"), KeepFacingTarget(0.5_fp),
                           ShootSeries({.shots = 2, .secondsApart = 0.25_fp, .weapon = 12001501, .followTarget = true}),
                           PauseMs(1000), Wander(2)});
  }
  BehaviorNode ShootSeries(ShotSeries series) { return Leaf<ShootSeriesFromAhead>(series); }
};

// Fires ten shots that swing from side to side, and keeps facing its target for the first second.
struct SwingingWeaverTree : MonsterTree {  // in the game: AIBehaviorTree_120016
  BehaviorNode Build() override {
    return AttackOrPatrol({PlayClip("Attack2"),
                           Together({KeepFacingTarget(1), Sequence({PauseMs(100), FireSwingingShots()})}),
                           PauseMs(1000), Wander(2)});
  }
  BehaviorNode FireSwingingShots() { return Leaf<SwingingWeaverFireTenShots>(); }
};

}  // namespace

void RegisterBeasts120001(const CreatureClasses& all) {
  all.bullets.Add<LandingShock>(12000101);
  all.bullets.Add<InstantExplosion>(12000301);
  all.bullets.Add<ChargeBlade>(12000401);
  all.bullets.Add<MineLayerMine>(12000501);
  all.bullets.Add<BoulderHurtBox>(12000701);
  all.bullets.Add<FannerWeavingBullet>(12000801);
  all.bullets.Add<FanBursterBullet>(12000901);
  all.bullets.Add<OrbitingBullet>(12001001);
  all.bullets.Add<OrbitingBullet>(12001101);
  all.bullets.Add<HeavySlasherBlade>(12001201);
  all.bullets.Add<PoolSpouterPool>(12001302);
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
}
