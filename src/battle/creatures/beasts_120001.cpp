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
class Bullet12000501 : public BulletBaseEntity {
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
    const TSVector way = attackTarget->Position() - Position();
    if (way.Length() <= 0.3_fp) return SetPosition(attackTarget->Position());
    const FP angle = MathUtils::getAngle(way);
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
  FP startTime, triHurtTime;  // when it was made, and when it last hurt
  Weak<Entity> attackTarget;
};

class Bullet12000701 : public BulletBaseEntity {  // a box around the rolling 120007 that hurts heroes, until that dies
 public:
  void SetColliderSize(FP size) {
    if (auto* const box = GoLogic ? GoLogic->GetComponent<CustomTSBoxCollider>() : nullptr) {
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
    GoLogic->SetLayer(CLayerMgr::Bullet);
  }
};

class Bullet12000801 : public Bullet15000303 {  // weaves less far to the sides, and faster
 public:
  FP offsetAngle() const override { return 45; }
  FP deltaAngle() const override { return 6; }
  void OnAwaked() override {
    rotPositive = 1;
    Bullet15000303::OnAwaked();
  }
};

// Explodes where it ends. The blast hurts all heroes near it, even if a hero has thrown the bullet back, and all
// monsters that are enemies of its owner.
class Bullet12000901 : public BulletBaseEntity {
  void OnExplode() override {
    constexpr FP radius = 2;
    constexpr int blast = 4000247;
    for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), radius, EndTarget.Get())) {
      if (!WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) TrigHurt(*target);
    }
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (player->Position().DistanceTo(Position()) < radius) TrigHurt(*player);
    }
    CBulletShowMgr::PlayEffect(blast, Position(), Rotation::identity, 0);
  }
};

class Bullet12001201 : public Bullet11000601 {  // a blade that reaches farther ahead
  TSVector BodySize() const override { return {3.5_fp, 0.4_fp, 3}; }
};

class Bullet12001302 : public Bullet11001001 {  // the pool where 120013 was killed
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
    GoLogic->SetLayer(CLayerMgr::Bullet);
  }
};

// --- patterns: the steps of the trees below

struct AIBehavior_move120001 : AIBehavior_FixedParabola {  // jumps at its target, and hurts all heroes near the landing
  AIBehavior_move120001(::Entity& entity, FP speed)
      : AIBehavior_FixedParabola(entity, speed, weapon),
        mAtkEff(entity, "Prefab/Monster/Bullet/Monster_120001", AoeRange(weapon) * 0.75_fp) {}
  void OnEndIfAlive() override {
    EquipWeapon(weapon);
    const TSVector position = Entity->Position();
    ShootFrom({position.x, 0, position.z}, Rotation::identity);
    mAtkEff.ShowForMs(600, endPos + TSVector{0, 0.1_fp, 0});
  }
  static constexpr int weapon = 12000101;
  ReusableEffect mAtkEff;
};

struct AIBehavior_move120001_Back : AIBehavior_routine {  // runs away from its target
  AIBehavior_move120001_Back(::Entity& entity, FP backduration)
      : AIBehavior_routine(entity), backDuration(backduration) {}
  Routine Run() override {
    const Weak<::Entity> target(Entity->AttackTarget());
    if (!target) co_return;
    AniMachine().ChangeState("Run");
    StartWalk();
    TSVector away = Entity->Position() - target->Position();
    for (FP start = Now(), looked = start; !IsDeadOrRemoved(target.Get()) && Now() < start + backDuration;
         co_await NextFrame()) {
      if (IsExpire(looked, 1)) {  // it only looks once a second where its target is
        away = Entity->Position() - target->Position();
        looked = Now();
      }
      SetHeading(away.Normalized());
      Walk();
    }
  }
  const FP backDuration;  // s
};

struct AIBehavior_move12000501 : AIBehavior_move {  // lays up to three bullets around itself, but none outside the room
  using AIBehavior_move::AIBehavior_move;
  void Initialize() override {
    AIBehavior_move::Initialize();
    PlayAttackAnimation();
    EquipWeapon(12000501);
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    for (const int angle : {0, 120, 240}) {
      const TSVector place = Entity->Position() + TSVector{Sin(angle), 0, Cos(angle)} * 4;
      if (!room || !room->IsPosInRoom(place, TSVector{2, 0, 2})) continue;
      if (const auto bullet = Shoot()) bullet->SetPosition(place);
    }
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
};

struct AIBehavior_move120006 : AIBehavior_routine {  // shoots again and again, and keeps facing its target
  AIBehavior_move120006(::Entity& entity, FP interval, int totalCnt)
      : AIBehavior_routine(entity), atkInterval(interval), totalCount(totalCnt) {}
  Routine Run() override {
    EquipWeapon(12000601);
    atkTarget = Entity->AttackTarget();
    if (!CanContinue()) co_return;
    for (Rotate(); !isRotateFinish; Rotate()) co_await NextFrame();
    for (int shot = 0; shot < totalCount; ++shot) {
      if (shot > 0) co_await For(atkInterval, [this] { TurnTo(atkTarget.Get()); });
      Shoot();
    }
  }
  bool CanContinue() override { return !IsDeadOrRemoved(atkTarget.Get()); }
  const FP atkInterval;  // s
  const int totalCount;  // shots
  Weak<::Entity> atkTarget;
};

// Rolls straight ahead, bounces off walls and rocks, and grows. It never stops by itself.
struct AIBehavior_move12000701 : AIBehavior_move {
  AIBehavior_move12000701(::Entity& entity, FP maxscale, FP interval)
      : AIBehavior_move(entity), rollSpd(entity.MoveSpd * 10), maxScale(maxscale), growInterval(interval) {}
  void Initialize() override {
    AIBehavior_move::Initialize();
    const ::Entity* const target = Entity->AttackTarget();
    const TSVector way = target ? target->Position() - Entity->Position() : TSVector::zero;
    dir = TSVector{way.x, 0, way.z}.Normalized();
    if (dir == TSVector::zero) return;
    EquipWeapon(12000701);
    curScale = 1;
    startTime = Now();
    DisableTurning();
    StartWalk();
    SetSpeedFactor(2.2_fp);
    curEuler = Entity->transform->GetRotation().EulerAngles();
    AtEnd("roll", [this] { Entity->transform->SetRotation(Rotation::Euler(0, TurnControl().GetCurrentAngle(), 0)); });
    bullet = Ref<Bullet12000701>(dynamic_cast<Bullet12000701*>(DisposeAtEnd(Shoot()).Get()));
  }
  EAIBehaviorState FrameTick(FP) override {
    if (dir == TSVector::zero) return SUCCESS;
    ReflectDirection();
    m_MoveData.angle = MathUtils::getAngle(dir);
    m_MoveData.direction = m_MoveData._moveDirection = dir;
    Walk();
    curEuler.x = (curEuler.x + rollSpd) % 360;
    Entity->transform->SetRotation(Rotation::Euler(curEuler.x, curEuler.y, curEuler.z));
    if (curScale < maxScale && IsExpire(startTime, growInterval)) Grow();
    return RUNNING;
  }
  void ReflectDirection() {
    constexpr uint32_t seen = LayerMask(CLayerMgr::Stone, CLayerMgr::MapOutWall);
    const auto walls = worldMgr->PhysicsMgr().RaycastAll(Entity->Position(), dir, curScale * 1.5_fp, seen, Entity);
    if (walls.empty()) return;
    dir = dir.ReflectedAt(walls[0].normal).Normalized();
    curEuler.y = MathUtils::getAngle(dir);
  }
  void Grow() {
    curScale += 0.1_fpf;  // with 0.1_fp, five steps would stay just below a half
    SetSize(curScale);
    if (bullet) bullet->SetColliderSize(curScale * 1.5_fp);
    startTime = Now();
  }
  const FP rollSpd, maxScale, growInterval;  // degrees a frame; times its size; s between two steps of growth
  FP curScale, startTime;                    // startTime: when it last grew
  TSVector dir, curEuler;                    // dir: where it rolls. Zero: it had no target, and the run ends
  Ref<Bullet12000701> bullet;
};

struct AIBehavior_move120009 : AIBehavior_aimedShots {  // a fan of three bullets
  AIBehavior_move120009(::Entity& entity, FP angle) : AIBehavior_aimedShots(entity, 12000901), angleInterval(angle) {}
  void Fire() override {
    for (int i = -1; i <= 1; ++i) Shoot({0, 0.25_fp, 0.5_fp}, angleInterval * i);
  }
  const FP angleInterval;  // degrees
};

// A square of bullets that turns while it flies. Besides the corners, it has bulletCntOnSegment bullets on each edge.
struct AIBehavior_move120010 : AIBehavior_move120011 {
  AIBehavior_move120010(::Entity& entity, FP size, int bulletCntOnSeg)
      : AIBehavior_move120011(entity, size), bulletCntOnSegment(bulletCntOnSeg) {}
  void GenerateBullets() override {
    EquipWeapon(12001001);
    const auto corners = Corners();
    for (const TSVector corner : corners) ShootCircling(corner);
    for (std::size_t i = 0; i < corners.size(); ++i) {
      for (int k = 1; k <= bulletCntOnSegment; ++k) {
        const FP t = FP(k) / (bulletCntOnSegment + 1 - k);
        ShootCircling((corners[i] + corners[(i + 1) % corners.size()] * t) / (1 + t));
      }
    }
  }
  const int bulletCntOnSegment;
};

struct AIBehavior_move120012 : AIBehavior_move110012 {  // winds up, and strikes a metre ahead
  AIBehavior_move120012(::Entity& entity, WindUpStrike strike)
      : AIBehavior_move110012(entity, strike, "Prefab/Monster/Bullet/Monster_120012") {}
  FP effPlayInterval() const override { return 0.2_fp; }
  void CreateBullet() override { Shoot({0, 0, 1}); }
};

struct AIBehavior_move120013 : AIBehavior_MultiAttack {  // several shots, which start two metres ahead
  AIBehavior_move120013(::Entity& entity, int totalAtkCnt, FP atkInterval, int weapon = 12001301)
      : AIBehavior_MultiAttack(
            entity, {.shots = totalAtkCnt, .secondsApart = atkInterval, .weapon = weapon, .followTarget = true}) {}
  void CreateBullet() override { Shoot({0, 0, 2}); }
};

// Bullets that appear in an arc ahead, from its middle outward, and then all fly straight ahead.
struct AIBehavior_move120014 : AIBehavior_move_MultipleBullets {
  AIBehavior_move120014(::Entity& entity, int totalbulletcnt, FP rad)
      : AIBehavior_move_MultipleBullets(entity, {.bullets = totalbulletcnt, .weapon = 12001401}), radius(rad) {}
  BulletOffset GetBulletOffsetByIndex(int index) override {
    if (index == 0) return {{0, 0, radius}, 0};
    const int angle = 30 * ((index + 1) / 2);
    return {{Sin(index % 2 != 0 ? -angle : angle) * radius, 0.1_fp, Cos(angle) * radius}, 0};
  }
  const FP radius;  // of the arc
};

// Bullets one after the other, whose starting point swings to the left and right.
struct AIBehavior_move120016 : AIBehavior_move_MultipleBullets {
  AIBehavior_move120016(::Entity& entity, int totalbulletcnt, FP createInterval, FP offset)
      : AIBehavior_move_MultipleBullets(
            entity, {.bullets = totalbulletcnt, .weapon = 12001601, .secondsApart = createInterval}),
        offsetX(offset) {}
  bool bLaunchAfterAllCreated() const override { return false; }
  BulletOffset GetBulletOffsetByIndex(int index) override {
    constexpr int swing[] = {0, 30, 60, 120, 150};  // degrees. 90 is left out: no bullet starts at the widest point
    return {{-Sin(index / 5 * 180 + swing[index % 5]) * offsetX, 0, 1}, 0};
  }
  const FP offsetX;  // the farthest to each side
};

// --- behaviour trees: what each monster does
// PauseMs(1000) waits 1000 ms. Approach(8) walks until the target is 8 units away. Wander(3) wanders for 3 s.

struct AIBehaviorTree_120001 : MonsterTree {  // jumps at its target, and then runs away from it
  BehaviorNode Build() override {
    return Attack({PauseMs(500), LeaveRoomEdge({.ifWithin = 2.4_fp, .stopAt = 3.5_fp}), Leaf<AIBehavior_move120001>(6),
                   PauseMs(200), Leaf<AIBehavior_move120001_Back>(0.8_fp), ChangeAniState("Idle")});
  }
};

// Sleeps until a hero comes near or hits it. Then it attacks as long as a hero is near, and for ever once it was hit.
struct AIBehaviorTree_120002 : MonsterTree {
  BehaviorNode Build() override {
    sleepEff.emplace(*Entity, 4000228);
    TimerSystem::Get()->AddDelayToTrrgger(
        [self = Weak<AIBehaviorTree_120002>(this)](FP) {
          if (self && !self->InAbnormalState()) self->Sleep();
        },
        1);
    return Selector({Attack({Callback([this] { Wake(); }), PauseMs(200), ChangeAniState("Run"),
                             Approach(Entity->GetScoutRange()), TurnToTarget(), PlayClipOnce("AttackPrev", 0.6_fp),
                             Callback([this] { Strike(); }), Wander(0.8_fp), PauseMs(150)}),
                     Callback([this] { Sleep(); })});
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

// Runs at a hero who comes near, and explodes beside him. It also explodes when it is killed. If a boss has let it out
// (JustSplitOff), it first leaps out of the boss.
struct AIBehaviorTree_120003 : MonsterTree {
  BehaviorNode Build() override {
    Entity->ChangeWeapon(RowWeapon());
    return Selector({CondiSequence{{JustSplitOff()}, {EquipWeapon(12000101), JumpOut(), EquipRowWeapon()}},
                     Sequence({PauseMs(100), Leaf<AIBehavior_move120003>(2), Callback([this] { Explode(); }),
                               Callback([this] { Entity->OnKillSelf(); })})});
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override { Explode(); }
  void Explode() {
    if (auto* const weapon = EquipWeaponNow(12000301)) weapon->CreateBulletOneInternal();
    LeaveEffectForMs(1000, "Prefab/Monster/Bullet/Monster_120003");
  }
};

struct AIBehaviorTree_120004 : MonsterTree {  // dashes with a blade ahead of it
  struct Dash : AIBehavior_impact {
    using AIBehavior_impact::AIBehavior_impact;
    void Initialize() override {
      AIBehavior_impact::Initialize();
      DisposeAtEnd(Shoot({0, 0, 2}));
    }
  };
  BehaviorNode Build() override {
    Entity->ChangeWeapon(RowWeapon());
    return Sequence({CondiSequence{{TargetPresent()}, {TurnToTarget()}}, PauseMs(300), Leaf<Dash>(145), PauseMs(300),
                     Wander(0.5_fp), ChangeAniState("Idle"), PauseMs(1000, 2000)});
  }
  EntityEventHandles DicEntityEventNHandle() override {
    auto handles = MonsterTree::DicEntityEventNHandle();
    handles.emplace_back(EntityEvent::HitTarget, EventHandle(this, &AIBehaviorTree_120004::OnEntityEvent_HittTarget));
    return handles;
  }
  void OnEntityEvent_HittTarget(const std::string&, int, const EventArgs& args) {
    const auto* const target = args.empty() ? nullptr : args[0].Entity<::Entity>();
    if (!target || target->TypeEntity != ETypeEntity::Hero) return;
    AniMachine().PlayAni({.aniClipName = "Skill", .isResume = true, .canAbort = true});
  }
};

struct AIBehaviorTree_120005 : MonsterTree {  // lays three bullets around itself, which soon hunt its target
  BehaviorNode Build() override {
    return AttackOrPatrol({Leaf<AIBehavior_move12000501>(), PauseMs(400), Wander(4), PauseMs(300)});
  }
};

struct AIBehaviorTree_120006 : MonsterTree {  // fires five shots in a row
  BehaviorNode Build() override {
    Entity->playAttackWhenAniEnd = false;
    return AttackOrPatrol({PlayAttackClips(2.2_fp, 2.2_fp), PauseMs(300), Leaf<AIBehavior_move120006>(0.35_fp, 5),
                           PauseMs(400), Wander(3), PauseMs(300)});
  }
};

struct AIBehaviorTree_120007 : MonsterTree {  // a ball that rolls for the rest of its life
  BehaviorNode Build() override {
    Entity->SetPosition(Entity->Position() + TSVector{0, 0.7_fp, 0});
    return AttackOrPatrol({TurnToTarget(), Leaf<AIBehavior_move12000701>(1.5_fp, 1)});
  }
};

// Fires a fan of three weaving bullets. If a boss had let it out (JustSplitOff), it would first leap out of the boss,
// but no boss does so today. The same holds for the next one.
struct AIBehaviorTree_120008 : MonsterTree {
  BehaviorNode Build() override {
    return Selector({CondiSequence{{JustSplitOff()}, {JumpOut(), PauseMs(1000)}},
                     Attack({ShootThreeWayFan({.weapon = 12000801, .degreesApart = 20, .windUpSeconds = 1}),
                             PauseMs(1000), Wander(3), PauseMs(1000)}),
                     Patrol()});
  }
};

struct AIBehaviorTree_120009 : MonsterTree {  // fires a fan of three bullets that explode
  BehaviorNode Build() override {
    return Selector({CondiSequence{{JustSplitOff()}, {JumpOut(), PauseMs(1000)}},
                     Attack({Leaf<AIBehavior_move120009>(15), PauseMs(1000), Wander(3), PauseMs(1000)}), Patrol()});
  }
};

struct AIBehaviorTree_120010 : MonsterTree {  // sends out a large turning square
  BehaviorNode Build() override {
    return AttackOrPatrol({TurnToTarget(), ShowAttackForASecond(), Leaf<AIBehavior_move120010>(6, 2), PauseMs(1000),
                           Wander(3), PauseMs(1000)});
  }
};

struct AIBehaviorTree_120011 : MonsterTree {  // comes near, and sends out a turning square of bullets
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(12), TurnToTarget(), Leaf<AIBehavior_move120011>(4), PauseMs(1500), Wander(3), PauseMs(1000)});
  }
};

struct AIBehaviorTree_120012 : MonsterTree {  // walks up, winds up and strikes
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(2.3_fp), TurnToTarget(),
         Leaf<AIBehavior_move120012>(
             WindUpStrike{.weapon = 12001201, .windUpSeconds = 0.55_fp, .clipsPerSecond = 1, .flashAhead = 0.5_fp}),
         PauseMs(1000), Wander(3), PauseMs(1000)});
  }
};

struct AIBehaviorTree_120013 : MonsterTree {  // fires four shots in a row. It leaves a pool where it is killed
  BehaviorNode Build() override {
    Entity->playAttackWhenAniEnd = false;
    return AttackOrPatrol({Approach(12), TurnToTarget(), PlayAttackClips(), PauseMs(600),
                           Leaf<AIBehavior_move120013>(4, 0.3_fp), PauseMs(1500), Wander(3), PauseMs(1000)});
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {
    if (auto* const weapon = EquipWeaponNow(12001302)) weapon->CreateBulletOne({0, 0.1_fp, 0});
  }
};

struct AIBehaviorTree_120014 : MonsterTree {  // makes an arc of seven bullets, and lets them fly together
  BehaviorNode Build() override {
    return AttackOrPatrol({PlayClip("Attack2"), KeepFacingTarget(0.3_fp), Leaf<AIBehavior_move120014>(7, 2.8_fp),
                           PauseMs(1000), Wander(2)});
  }
};

struct AIBehaviorTree_120015 : MonsterTree {  // fires two quick shots
  BehaviorNode Build() override {
    return AttackOrPatrol({PlayClip("Attack1"), KeepFacingTarget(0.5_fp),
                           Leaf<AIBehavior_move120013>(2, 0.25_fp, 12001501), PauseMs(1000), Wander(2)});
  }
};

// Fires ten shots that swing from side to side, and keeps facing its target for the first second.
struct AIBehaviorTree_120016 : MonsterTree {
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {PlayClip("Attack2"),
         Together({KeepFacingTarget(1), Sequence({PauseMs(100), Leaf<AIBehavior_move120016>(10, 0.2_fp, 5.5_fp)})}),
         PauseMs(1000), Wander(2)});
  }
};

}  // namespace

void RegisterBeasts120001(const CreatureClasses& all) {
  all.bullets.Add<Bullet12000101>(12000101);
  all.bullets.Add<Bullet12000301>(12000301);
  all.bullets.Add<Bullet12000401>(12000401);
  all.bullets.Add<Bullet12000501>(12000501);
  all.bullets.Add<Bullet12000701>(12000701);
  all.bullets.Add<Bullet12000801>(12000801);
  all.bullets.Add<Bullet12000901>(12000901);
  all.bullets.Add<Bullet12001101>(12001001);
  all.bullets.Add<Bullet12001101>(12001101);
  all.bullets.Add<Bullet12001201>(12001201);
  all.bullets.Add<Bullet12001302>(12001302);
  all.trees.Add<AIBehaviorTree_120001>(120001);
  all.trees.Add<AIBehaviorTree_120002>(120002);
  all.trees.Add<AIBehaviorTree_120003>(120003);
  all.trees.Add<AIBehaviorTree_120004>(120004);
  all.trees.Add<AIBehaviorTree_120005>(120005);
  all.trees.Add<AIBehaviorTree_120006>(120006);
  all.trees.Add<AIBehaviorTree_120007>(120007);
  all.trees.Add<AIBehaviorTree_120008>(120008);
  all.trees.Add<AIBehaviorTree_120009>(120009);
  all.trees.Add<AIBehaviorTree_120010>(120010);
  all.trees.Add<AIBehaviorTree_120011>(120011);
  all.trees.Add<AIBehaviorTree_120012>(120012);
  all.trees.Add<AIBehaviorTree_120013>(120013);
  all.trees.Add<AIBehaviorTree_120014>(120014);
  all.trees.Add<AIBehaviorTree_120015>(120015);
  all.trees.Add<AIBehaviorTree_120016>(120016);
}
