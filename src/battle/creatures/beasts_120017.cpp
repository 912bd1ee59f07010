// Monsters 120017 to 120031. The behaviour trees at the end tell what each of them does.
#include <map>
#include <set>
#include <utility>

#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/curving_bullets.h"
#include "battle/bullet/formations.h"
#include "battle/bullet/ground_beams.h"
#include "battle/bullet/homing_bullets.h"
#include "battle/bullet/interval_hurts.h"
#include "battle/bullet/lasers.h"
#include "battle/bullet/riding_blades.h"
#include "battle/bullet/strikes.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/ai_walk.h"
#include "battle/entity/animator.h"
#include "battle/entity/hero_walk.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_util.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables/bullets.h"
#include "core/log/diagnostic.h"

using enum EAIBehaviorState;

namespace {

// --- bullets

// A bomb of 120017. It falls to the floor, where a mark appears, and explodes three seconds later.
class BomberBomb : public BulletBaseEntity {  // in the game: Bullet12001701
 public:
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);
    if (Position().y > floor) return Fall();
    if (Position().y < floor) Land();
    if (!std::exchange(m_ReadyBoom, true)) {
      constexpr FP untilExplosion = 3;
      mTimerSys->AddDelayToTrrgger([self = Ref(this)](FP) { self->Burst(); }, untilExplosion);
    }
    if (IsRemoved()) DisposeAll();
  }
  void OnDispose() override {
    BulletBaseEntity::OnDispose();
    if (const auto mark = std::exchange(effect, nullptr)) mark->DisposeAll();
  }

 protected:
  void OnBindPhysics(int) override {}

 private:
  static constexpr FP floor = 0.3_fp, justBelowFloor = 0.29_fp;
  void Fall() {
    const TSVector place = Position();
    const FP height = place.y - Max(MoveSpd, 1) * 0.1_fp;
    // Land() is only called below the floor. So the bomb never stops exactly at the floor.
    SetPosition({place.x, height == floor ? justBelowFloor : height, place.z});
  }
  void Land() {  // and marks the place
    constexpr int markEffect = 4000311;
    const TSVector place{Position().x, floor, Position().z};
    effect = mWorldMgr->CreatePureEffect(markEffect, place, EntityOwn.Get());
    SetPosition(place);
  }
  void Burst() {
    constexpr int explosionWeapon = 12001702;
    if (IsRemoved()) return;
    End(BulletEnd::Time);
    FireForOwner(explosionWeapon, Position(), transform->GetRotation());
  }
  bool m_ReadyBoom = false;  // its time to the explosion runs
  Ref<PureEffectEntity> effect;
};

// A homing bullet. If its next turn is overdue as well, it turns twice in the same frame, by up to 60 degrees the
// second time.
class PitcherHomingBullet : public HomingBullet {  // in the game: Bullet12001801
  void OnTick() override {
    HomingBullet::OnTick();
    if (!target || !ableToTrack) return;
    const TSVector toTarget = target->Position() - Position();
    const bool isSecondTurnDue = launchTime + mChangeDirInterval() < mWorldMgr->CurTime();
    if (isSecondTurnDue) {
      const FP heading = transform->GetAngle();
      const FP angle = QuarterTurn(heading, Clamp(MathUtils::getAngle(toTarget), heading - 60, heading + 60));
      SetDir(angle);
      Rotate(angle);
      launchTime += mChangeDirInterval();
    }
    if (toTarget.Length() < mStopTrackDistance()) ableToTrack = false;
  }
};

// in the game: Bullet12002002
class SentryBeam : public LaserBeam {  // a low beam for two seconds. Walls don't reflect it
 public:
  int MaxReachWallCnt() const override { return 1; }
  int MaxSubBulletCnt() const override { return 1; }
  bool CustomRotate() const override { return true; }
  FP LaunchHeight() const override { return 0.5_fp; }
  void OnInitialize() override {
    LaserBeam::OnInitialize();
    liveTime = 2;  // s
  }
};

// The cloud around 120021. It moves with its owner for eight seconds. A hero who comes near is hurt once, and then gets
// the debuff of its row in each frame in which he is near.
class ReekerCloud : public BulletBaseEntity {  // in the game: Bullet12002101
 public:
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    const auto row = EntityOwn && EntityOwn->Weapon ? EntityOwn->Weapon->DataMgr().WeapCfg : nullptr;
    if (row) range = CellDecimal(row->SAoeRange);
    enableOverDistance = false;
    liveTime = 8;  // s
  }
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);
    BulletBaseEntity::FrameTick();
    if (IsDisposed()) return;
    if (IsDeadOrRemoved(EntityOwn.Get())) return DisposeAll();
    SetPosition(EntityOwn->Position());
    constexpr int immunityBuff = 9530;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (IsDeadOrRemoved(player) || player->HasBuff(immunityBuff)) continue;
      if (player->Position().DistanceTo(Position()) >= range) continue;
      if (hurt.insert(player->ID).second) {
        TrigHurt(*player);
      } else {
        mWorldMgr->SendBuff(player, EntityOwn.Get(), WeaponCfg->iDebuffID, GetBuffArgs());
      }
    }
  }

 protected:
  void OnBindPhysics(int) override {}

 private:
  FP range = 1;
  std::set<int> hurt;  // the IDs of the heroes that it has hurt
};

// A strike whose picture grows with the strike's radius. percent: the picture's size for a radius of 1 m.
template <class Strike, int percent>
class ScaledStrike : public Strike {
  void OnInitialize() override {
    Strike::OnInitialize();
    this->SetScale(this->Radius() * percent / 100);
  }
};

// The pool that 120023 leaves. It hurts and weakens the heroes in it every 0.8 s. Only a hero's own steps count as
// entering or leaving: a hero who is pushed out of the pool is still hurt.
class LeaperPool : public BulletBaseEntity {  // in the game: Bullet12002302
 public:
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    startTime = mWorldMgr->CurTime();
    for (Player* const player : mWorldMgr->GetPlayers()) {
      OnPlayerMove(*player);
      if (player->MoveComp) player->MoveComp->AddActionPlayerMove({this, &LeaperPool::OnPlayerMove});
    }
    SetScale(1.33_fp);
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsRemoved() || mWorldMgr->CurTime() <= startTime + 0.8_fp) return;
    startTime = mWorldMgr->CurTime();
    constexpr int weaknessBuff = 9532;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (!inside.contains(player->ID)) continue;
      TrigHurt(*player);
      mWorldMgr->SendBuff(player, weaknessBuff);
    }
  }
  void OnDispose() override {
    BulletBaseEntity::OnDispose();
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (player->MoveComp) player->MoveComp->RemoveActionPlayerMove({this, &LeaperPool::OnPlayerMove});
    }
  }

 protected:
  void OnBindPhysics(int) override {}

 private:
  void OnPlayerMove(Player& player) {
    constexpr FP radius = 3;
    if (player.Position().DistanceTo(Position()) < radius) {
      inside.insert(player.ID);
    } else {
      inside.erase(player.ID);
    }
  }
  FP startTime;          // world time: when it was made, and then when it last hurt
  std::set<int> inside;  // IDs of heroes
};

// in the game: Bullet12002401
class TriangleSpinnerTriangle : public SpinningFormationBullet {  // a large spinning triangle of bullets
  FP dis_Center2Vertex() const override { return 4; }
  int BulletCntOnSegment() const override { return 2; }
  bool ShowCenterBullet() const override { return false; }
};

// in the game: Bullet12002501
class ScorcherBeam : public RunningBeam {  // a low and thin beam that runs over the floor for 0.8 s
  FP LaunchHeight() const override { return 1.5_fp; }
  FP Width() const override { return 0.3_fpf; }
  void LoadEffect() override {}
  void OnAwaked() override {
    liveTime = 0.8_fp;  // s
    RunningBeam::OnAwaked();
  }
};

// A hot line on the floor. It grows ahead, and hurts each hero on it once a second, also after it has stopped growing.
class ScorcherHotLine : public HurtingPathBullet {  // in the game: Bullet12002502
  FP HurtRange() const override { return 1.2_fp; }
  FP HurtInterval() const override { return 0; }  // TrigHurts() keeps an interval for each hero
  bool HurtsAfterStop() const override { return true; }
  void TrigHurts() override {
    for (Player* const player : mWorldMgr->GetPlayers()) {
      FP& last = hurtTimes[player->ID];
      if (mWorldMgr->CurTime() > last + 1 && TriHurtEntity(*player)) last = mWorldMgr->CurTime();
    }
  }
  std::map<int, FP> hurtTimes;  // by a hero's ID: when he was last hurt
};

class PoisonerBeam : public RunningBeam {  // a beam that stays on the place where its owner's target stood
  void OnAwaked() override {
    GroundBeam::OnAwaked();  // not that of RunningBeam, which would let it run
    LoadEffect();
    const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
    if (!target) return Diagnostic::Error("Bullet12002701=>atktarget is null");
    const FP distance = EntityOwn->Position().DistanceTo(target->Position()), yaw = transform->GetAngle();
    SetAngles(PitchTo(distance), yaw);
    end = GroundPoint(yaw, distance, 0.1_fp);
  }
  void OnTick() override {
    constexpr FP beforeWall = 0.2_fpf;
    GroundBeam::OnTick();
    PlaceEffects(end, beforeWall);
  }
  TSVector end;  // where the beam meets the floor
};

// A disc of poison that widens to 5 m during its life. It hurts the heroes in it once a second.
class PoisonerPoison : public BulletBaseEntity {  // in the game: Bullet12002702
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    enableOverDistance = false;
    StartTime = mWorldMgr->CurTime();
  }
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    SetScale(0.5_fp);
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    constexpr FP MaxRange = 5;
    if (CurRange < MaxRange) CurRange += MaxRange / Max(liveTime, LogicFrameDeltaFP) * LogicFrameDeltaFP;
    if (mWorldMgr->CurTime() <= StartTime + 1) return;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (player->Position().DistanceTo(Position()) >= CurRange) continue;
      StartTime = mWorldMgr->CurTime();
      TrigHurt(*player);
    }
  }
  FP CurRange, StartTime;  // StartTime: when it was made, and then when it last hurt
};

// Hops three times along its way. Where it ends, four bullets fly off in a cross.
class HopballerBall : public BulletBaseEntity {  // in the game: Bullet12003101
 public:
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);
    constexpr int framesPerSecond = 15;
    const TSVector step = m_Dir * MoveSpd / framesPerSecond, next = Position() + step;
    const FP flown = TSVector{next.x - m_StartPos.x, 0, next.z - m_StartPos.z}.Length();  // of this hop
    const FP height = (FP(-4) / 5 * flown + 4) * flown;  // a parabola: a hop is 5 m high and 5 m long
    SetPosition({next.x, Max(height, 0), next.z});
    if (height < 0 || step == TSVector::zero) Land();
    TickDeadDelay();
    BaseEntity::FrameTick();
  }
  void OnExplode() override {
    constexpr int crossWeapon = 12003102;
    const TSVector place = Position() - m_Dir * 0.2_fp;
    for (const int angle : {0, 90, 180, 270}) FireForOwner(crossWeapon, place, Rotation::Euler(0, angle, 0));
  }

 protected:
  void OnBindPhysics(int id) override {
    BulletBaseEntity::OnBindPhysics(id);
    const TSVector forward = transform->Forward();
    m_Dir = TSVector{forward.x, 0, forward.z}.Normalized();
    Init();
  }

 private:
  void Init() {  // begins a hop
    m_StartPos = Position();
    if (m_StartPos.y == 0) SetPosition({m_StartPos.x, 0.1_fp, m_StartPos.z});
  }
  void Land() {
    Init();
    if (++m_Count > 2) ReachWallAndDispose();
  }
  TSVector m_StartPos, m_Dir;  // of this hop; of its way
  int m_Count = 0;             // landings
};

// --- patterns: the steps that only these trees have

// Rises to 5 m, flies over its target and up to 5 m beyond, drops a row of three bombs every 2 m, and comes down.
struct BomberBombFromAbove : MonsterRoutine {  // in the game: AIBehvaior_move12001701
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int bombWeapon = 12001701;
    EquipWeapon(bombWeapon);
    const ::Entity* const target = Entity->AttackTarget();
    if (!target) co_return;
    TSVector lastRow = Entity->Position();
    const TSVector dir = (target->Position() - lastRow).Normalized(), end = FindEnd(target->Position(), dir);
    TurnTo(target);
    LeaveGround();
    while (!HasTurned()) co_await NextFrame();
    for (; Entity->Position().y < 5; co_await NextFrame()) Rise(0.5_fp);
    for (;; co_await NextFrame()) {
      const TSVector here = Entity->Position(), toEnd{end.x - here.x, 0, end.z - here.z};
      const bool isOnItsWay = toEnd.Length() > 0.5_fp && toEnd.Dot(dir) > 0;
      if (isOnItsWay) {
        Entity->SetPosition(here + dir * 0.4_fpf);  // a row every five steps. With 0.4_fp, they would be just below 2 m
        if (lastRow.DistanceTo(Entity->Position()) < 2) continue;
        lastRow = Entity->Position();
        DropBombRow(dir);
      } else if (here.y > 0) {
        Rise(-0.5_fp);
      } else {
        break;
      }
    }
    Land();
  }
  static TSVector FindEnd(TSVector target, TSVector dir) {  // up to 5 m behind the target, but inside the room
    constexpr TSVector wallMargin{2, 2, 2};
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    for (int beyond = 5; beyond > 0; --beyond) {
      const TSVector end = target + dir * beyond;
      if (room && room->IsPosInRoom(end, wallMargin)) return end;
    }
    return target;
  }
  void Rise(FP height) { Entity->SetPosition(Entity->Position() + TSVector::up * height); }
  void DropBombRow(TSVector dir) {  // across its way, with 2 m between the bombs
    const TSVector here = Entity->Position(), across = TSVector{dir.z, 0, -dir.x} * (dir.z < 0 ? -2 : 2);
    for (const TSVector aside : {TSVector{}, across, -across})
      ShootFrom(here + aside, Entity->transform->GetRotation());
  }
};

// Fires a bullet that makes two more on its way every half second. The run lasts as long as that first bullet.
struct BulletSplitterFire : MonsterRoutine {  // in the game: AIBehavior_move120019
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int firstWeapon = 12001901;
    m_Fire = false;
    TurnTo(Entity->AttackTarget());
    while (!HasTurned()) co_await NextFrame();
    AniMachine().ChangeState("Skill02");
    for (int frame = 0; frame < 7; ++frame) co_await NextFrame();  // half a second, with this one
    EquipWeapon(firstWeapon);
    m_Bullet = Shoot(Ahead(1));
    m_Fire = true;
    for (;;) {
      co_await ForActingTime(0.5_fp);
      Split();
    }
  }
  bool CanContinue() override {
    const bool isStillMine = !IsDeadOrRemoved(m_Bullet.Get()) && m_Bullet->EntityOwn.Get() == Entity;
    return !m_Fire || isStillMine;  // a hero may have thrown the bullet back
  }
  void Split() {
    constexpr int splitWeapon = 12001902;
    constexpr TSVector wallMargin{2, 0, 2};
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || !room->IsPosInRoom(m_Bullet->Position(), wallMargin)) return;
    EquipWeapon(splitWeapon);
    for (int i = 0; i < 2; ++i) ShootFrom(m_Bullet->Position(), m_Bullet->transform->GetRotation());
  }
  bool m_Fire = false;  // the first bullet is out
  Ref<BulletBaseEntity> m_Bullet;
};

// in the game: AIBehavior_move120020
struct SentryFireFourShotsAndBeam : MonsterRoutine {  // fires four aimed shots, and then a beam
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int shotWeapon = 12002001, beamWeapon = 12002002;
    constexpr TSVector muzzle{0, 1.6_fp, 1.4_fp};
    TurnTo(Entity->AttackTarget());
    for (int shot = 1; shot <= 5; ++shot) {
      const FP loaded = ActingTime() + 0.3_fp;
      if (shot > 1) co_await NextFrame();
      co_await TurnToTarget();
      while (ActingTime() < loaded) co_await NextFrame();
      const bool isBeam = shot == 5;
      EquipWeapon(isBeam ? beamWeapon : shotWeapon);
      AniMachine().ChangeState("Skill02");
      Shoot(isBeam ? TSVector{} : muzzle);
    }
  }
};

// Surrounds itself with a cloud that weakens heroes, and follows its target for eight seconds.
struct ReekerFollowTargetInCloud : WalkUpToTarget {  // in the game: AIBehavior_move120021
  using WalkUpToTarget::WalkUpToTarget;
  void Initialize() override {
    WalkUpToTarget::Initialize();
    m_Timmer = 0;
    AniMachine().ChangeState("Skill02");
    Shoot();  // the cloud
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    m_Timmer += deltaTime;
    const ::Entity* const target = Target();
    if (m_Timmer >= 8 || !target) return SUCCESS;
    constexpr FP slack = 0.5_fp;  // while it stands: it doesn't walk again because a hit has pushed it back a little
    const bool isWalking = Entity->WalkCtrl->GetMoving();
    const FP distance = Entity->Position().DistanceTo(target->Position());
    const bool isNear = distance <= nearDistance + (isWalking ? 0 : slack);
    if (!isNear) {
      StartWalk();  // also while it flinches: a burst of shots would hold it there
      Moving(target->Position());
    } else if (isWalking && AniMachine().CurStateName() == "Run") {
      StopWalk();
      path.clear();  // the target will be elsewhere when it walks again
    } else if (isWalking) {
      m_MoveData.direction = {};  // it stands, and its shot or its flinching is seen to its end
      Entity->WalkCtrl->AIMoving(m_MoveData, false);
    }
    return RUNNING;
  }
  FP m_Timmer;  // s since its start
};

// in the game: AIBehavior_move120022
struct FallerFallOnTarget : RiseAndDive {  // strikes where it comes down
  using RiseAndDive::RiseAndDive;
  void OnEndIfAlive() override {
    constexpr int landingWeapon = 12002201;
    EquipWeapon(landingWeapon);
    Shoot({0, 0.1_fp, 0});
  }
};

// in the game: AIBehavior_move120024
struct TriangleSpinnerFireTriangle : MonsterPattern {  // sends out a spinning triangle
  using MonsterPattern::MonsterPattern;
  void Initialize() override {
    constexpr int triangleWeapon = 12002401;
    MonsterPattern::Initialize();
    const CustomTSTransform& at = *Entity->transform;
    const TSVector center = at.Position() + at.Forward() + TSVector::up * 0.5_fp;
    FormationBullet::CreatePolygonFormBullets(*Entity, triangleWeapon, center, at.GetRotation());
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
};

// A beam at its target, and 0.2 s later poison at the beam's end. It stands there for a second.
struct PoisonerFireBeamAndPoison : MonsterRoutine {  // in the game: AIBehavior_move120027
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int beamWeapon = 12002701, poisonWeapon = 12002702;
    const ::Entity* const target = Entity->AttackTarget();
    if (!target) co_return;
    const TSVector place = target->Position() + TSVector{0, 0.2_fp, 0};
    const FP start = Now();
    EquipWeapon(beamWeapon);
    Shoot(Ahead(-0.5_fp));
    co_await For(0.2_fp);
    EquipWeapon(poisonWeapon);
    ShootFrom(place, Rotation::identity);
    while (!IsExpire(start, 1)) co_await NextFrame();
  }
};

// in the game: AIBehavior_move120030
struct RammerChargeHalfway : RushAhead {  // charges at its target, and stops halfway
  using RushAhead::RushAhead;
  void Initialize() override {
    m_SetStartPosition = false;
    RushAhead::Initialize();
    const ::Entity* const target = Entity->AttackTarget();
    if (!target) return;
    m_StartPosition = Entity->Position();
    m_StopDistance = m_StartPosition.DistanceTo(target->Position());
    m_SetStartPosition = true;
  }
  bool CheckEnd() override {
    if (RushAhead::CheckEnd()) return true;
    return m_SetStartPosition && m_StartPosition.DistanceTo(Entity->Position()) * 2 >= m_StopDistance;
  }
  FP m_StopDistance;  // to its target at first. It stops after half of this
  TSVector m_StartPosition;
  bool m_SetStartPosition = false;  // the two above are set
};

// --- behaviour trees: what each monster does
// Approach(8) walks until the target is 8 m away. Wander(3) wanders for 3 s.

// in the game: AIBehaviorTree_120017
struct BomberTree : MonsterTree {  // flies over its target, and drops rows of bombs
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({BombTargetFromAbove(), PauseMs(500)}), Wander(1.8_fp), PauseMs(400)});
  }
  BehaviorNode BombTargetFromAbove() { return Leaf<BomberBombFromAbove>(); }
};

// in the game: AIBehaviorTree_120018
struct PitcherTree : MonsterTree {  // fires two homing shots, and wanders for a moment
  BehaviorNode Build() override {
    constexpr int homingWeapon = 12001801;
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({TurnAndShoot(homingWeapon), PauseMs(800), TurnAndShoot(homingWeapon), PauseMs(500)}),
                     Wander(1.8_fp), PauseMs(400)});
  }
};

// in the game: AIBehaviorTree_120019
struct BulletSplitterTree : MonsterTree {  // comes near, and fires a bullet that makes others on its way
  BehaviorNode Build() override {
    return Sequence(
        {Attack({Approach(RowAttackRange()), FireMultiplyingBullet(), PauseMs(500)}), Wander(5), PauseMs(500)});
  }
  BehaviorNode FireMultiplyingBullet() { return Leaf<BulletSplitterFire>(); }
};

// in the game: AIBehaviorTree_120020
struct SentryTree : MonsterTree {  // stands there, and fires four shots and a beam
  BehaviorNode Build() override { return Attack({FireFourShotsAndBeam(), PauseMs(500)}); }
  BehaviorNode FireFourShotsAndBeam() { return Leaf<SentryFireFourShotsAndBeam>(); }
};

// in the game: AIBehaviorTree_120021
struct ReekerTree : MonsterTree {  // follows its target for eight seconds, in a cloud that weakens heroes
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({FollowTargetInCloud()}), PauseMs(2000)});
  }
  BehaviorNode FollowTargetInCloud() {
    constexpr FP distance = 2;
    return Leaf<ReekerFollowTargetInCloud>(distance);
  }
};

// in the game: AIBehaviorTree_120022
struct FallerTree : MonsterTree {  // falls on its target from high up
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(10), TurnToTarget(), FlyUpAndFall(), PauseMs(1000), Wander(3), PauseMs(1000)});
  }
  BehaviorNode FlyUpAndFall() {
    constexpr FP upSpeed = 2, height = 8;  // times its own speed; m
    return Leaf<FallerFallOnTarget>(upSpeed, height, "Run");
  }
};

// Jumps three times: 2 m short of its target, 1 m beyond it, and onto it. It leaves a pool where it is killed.
struct LeaperTree : MonsterTree {  // in the game: AIBehaviorTree_120023
  BehaviorNode Build() override {
    DontShootAtClipEnd();
    return AttackOrPatrol({PauseMs(2000), GetAttackMove(), PauseMs(2000), WanderWithFasterClip(2)});
  }
  BehaviorNode GetAttackMove() override {
    return Sequence({TurnToTarget(), JumpBeyondTarget(-2), PauseMs(500), TurnToTarget(), JumpBeyondTarget(1),
                     PauseMs(500), TurnToTarget(), JumpBeyondTarget(0)});
  }
  BehaviorNode JumpBeyondTarget(FP beyond) { return JumpOntoTarget({.speed = 8, .beyondTarget = beyond}); }
  struct Stroll : WanderAboutRoom {
    using WanderAboutRoom::WanderAboutRoom;
    void Initialize() override {
      SetClipSpeed("Run", 1.5_fp);
      WanderAboutRoom::Initialize();
    }
  };
  BehaviorNode WanderWithFasterClip(FP seconds) { return Leaf<Stroll>(seconds); }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {
    constexpr int poolWeapon = 12002302, splashEffect = 4000337;
    const TSVector position = Entity->Position();
    if (auto* const weapon = EquipWeaponNow(poolWeapon)) {
      weapon->CreateBulletOneToWorldTs({position.x, 0.25_fp, position.z}, Rotation::identity);
    }
    LeaveEffectForMs(2000, CSkillUtil::EffectPath(splashEffect));
  }
};

// in the game: AIBehaviorTree_120024
struct TriangleSpinnerTree : MonsterTree {  // sends out two spinning triangles of bullets
  BehaviorNode Build() override {
    DontShootAtClipEnd();
    return AttackOrPatrol({PauseMs(2000), TurnToTarget(), ChangeAniState("AttackPrev"), PauseMs(500), FireTriangle(),
                           PauseMs(800), FireTriangle(), PauseMs(2000)});
  }
  BehaviorNode FireTriangle() { return Leaf<TriangleSpinnerFireTriangle>(); }
};

// in the game: AIBehaviorTree_120025
struct ScorcherTree : MonsterTree {  // comes near, fires a beam, and leaves a hot line on the floor
  BehaviorNode Build() override { return AttackOrPatrol({PauseMs(1000), GetAttackMove(), PauseMs(1000), Wander(2)}); }
  BehaviorNode GetAttackMove() override {
    return Sequence({Approach(12), TurnToTarget(), PlayClip("Skill03"), PauseMs(300), ShootBeamAndBurnFloor(),
                     PauseMs(100), PlayClip("Idle")});
  }
};

// Comes near, and fires three figures of bullets: an arrowhead, half a circle and a line.
struct DrummerTree : MonsterTree {  // in the game: AIBehaviorTree_120026
  BehaviorNode Build() override { return AttackOrPatrol({PauseMs(1000), GetAttackMove(), PauseMs(1000), Wander(2)}); }
  BehaviorNode GetAttackMove() override {
    ++AttackCount;  // boss 150011 reads this: if he calls a 120026, it leaves at once
    return Sequence({Approach(12), TurnToTarget(), PlayShotClip(), PauseMs(400), TurnToTarget(), ShootArrowhead(),
                     PlayShotClip(), PauseMs(400), TurnToTarget(), ShootHalfCircle(), PlayShotClip(), PauseMs(400),
                     TurnToTarget(), ShootLineAcross(10)});
  }
  BehaviorNode PlayShotClip() { return PlayClip("Skill01", 1.5_fp); }
};

// in the game: AIBehaviorTree_120027
struct PoisonerTree : MonsterTree {  // comes near, fires a beam at its target, and leaves poison there
  BehaviorNode Build() override { return AttackOrPatrol({PauseMs(1000), GetAttackMove(), PauseMs(1000), Wander(2)}); }
  BehaviorNode GetAttackMove() override {
    return Sequence({Approach(12), TurnToTarget(), PlayClip("Skill03"), PauseMs(500), FireBeamAndLeavePoison()});
  }
  BehaviorNode FireBeamAndLeavePoison() { return Leaf<PoisonerFireBeamAndPoison>(); }
};

// in the game: AIBehaviorTree_120028
struct PhantomTree : MonsterTree {  // comes near, vanishes, and dashes past its target and at it
  BehaviorNode Build() override { return AttackOrPatrol({PauseMs(1000), GetAttackMove(), PauseMs(1000), Wander(2)}); }
  BehaviorNode GetAttackMove() override {
    return Sequence({Approach(12), PlayClipOnce("AttackPrev"), PauseMs(500),
                     DashUnseen({.speed = 5, .carriedWeapon = 12002801, .strikeWeapon = 12002802})});
  }
};

// in the game: AIBehaviorTree_120029
struct FanbearerTree : MonsterTree {  // fires fans of five
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({TurnToTarget(), ShootFan(5), PauseMs(500)}), Wander(2), PauseMs(500)});
  }
};

// in the game: AIBehaviorTree_120030
struct RammerTree : MonsterTree {  // charges halfway to its target, and fires a ring of 24 bullets
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    DontShootAtClipEnd();
    const auto showClip = [this] { PlayAttackClipsNow(); };
    return Sequence({Attack({TurnToTarget(), ChargeHalfway(),
                             ShootRing({.weapon = 12003001, .bullets = 24, .showClip = showClip}), PauseMs(500)}),
                     Wander(2), PauseMs(500)});
  }
  BehaviorNode ChargeHalfway() {
    constexpr int speedPercent = 200;
    return Leaf<RammerChargeHalfway>(speedPercent);
  }
};

// in the game: AIBehaviorTree_120031
struct HopballerTree : MonsterTree {  // throws three balls that hop, and then burst into four bullets each
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    DontShootAtClipEnd();
    return Sequence({Attack({TurnToTarget(), Callback([this] { PrepareThrow(); }), ShootFan(3), PauseMs(500)}),
                     Wander(2), PauseMs(500)});
  }
  void PrepareThrow() {
    constexpr int ballWeapon = 12003101;
    Entity->ChangeWeapon(ballWeapon);
    PlayAttackClipsNow();
  }
};

}  // namespace

void RegisterBeasts120017(const CreatureClasses& all) {
  all.bullets.Add<BomberBomb>(12001701);
  all.bullets.Add<PitcherHomingBullet>(12001801);
  all.bullets.Add<CurvingBullet>(12001902);
  all.bullets.Add<SentryBeam>(12002002);
  all.bullets.Add<ReekerCloud>(12002101);
  all.bullets.Add<ScaledStrike<SlamStrike, 40>>(12002201);
  all.bullets.Add<ScaledStrike<LandingShock, 100>>(12002301);
  all.bullets.Add<LeaperPool>(12002302);
  all.bullets.Add<TriangleSpinnerTriangle>(12002401);
  all.bullets.Add<ScorcherBeam>(12002501);
  all.bullets.Add<ScorcherHotLine>(12002502);
  all.bullets.Add<PoisonerBeam>(12002701);
  all.bullets.Add<PoisonerPoison>(12002702);
  all.bullets.Add<UnturningBlade>(12002801);
  all.bullets.Add<ScaledStrike<LandingShock, 36>>(12002802);
  all.bullets.Add<HopballerBall>(12003101);
  all.trees.Add<BomberTree>(120017);
  all.trees.Add<PitcherTree>(120018);
  all.trees.Add<BulletSplitterTree>(120019);
  all.trees.Add<SentryTree>(120020);
  all.trees.Add<ReekerTree>(120021);
  all.trees.Add<FallerTree>(120022);
  all.trees.Add<LeaperTree>(120023);
  all.trees.Add<TriangleSpinnerTree>(120024);
  all.trees.Add<ScorcherTree>(120025);
  all.trees.Add<DrummerTree>(120026);
  all.trees.Add<PoisonerTree>(120027);
  all.trees.Add<PhantomTree>(120028);
  all.trees.Add<FanbearerTree>(120029);
  all.trees.Add<RammerTree>(120030);
  all.trees.Add<HopballerTree>(120031);
}
