// Monsters 120017 to 120031, from the Bomber to the Hopballer. Each is a part of this file: the ids of its weapons, its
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
#include <set>
#include <utility>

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

// --- Bomber: flies over its target, and drops rows of bombs

constexpr int bomberBomb = 12001701, bomberExplosion = 12001702;

// Falls to the floor, and explodes there three seconds later.
class BomberBomb : public BulletBaseEntity {  // old name: Bullet12001701
 public:
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);  // this frame may end the bullet
    if (!hasLanded) {
      if (Position().y > floor) return Fall();
      Land();
    }
    if (IsRemoved()) DisposeAll();
  }
  void OnDispose() override {
    BulletBaseEntity::OnDispose();
    if (const auto old = std::exchange(mark, nullptr)) old->DisposeAll();
  }

 protected:
  void OnBindPhysics(int) override {}  // has no body: only the explosion hurts

 private:
  static constexpr FP floor = 0.3_fp;
  void Fall() {  // by a tenth of its speed in each frame
    SetPosition(Position() - TSVector::up * (Max(MoveSpd, 1) * 0.1_fp));
  }
  void Land() {  // and marks the place
    constexpr int markEffect = 4000311;
    constexpr FP untilExplosion = 3;
    const TSVector place{Position().x, floor, Position().z};
    mark = mWorldMgr->CreatePureEffect(markEffect, place, EntityOwn.Get());
    SetPosition(place);
    mTimerSys->AddDelayToTrrgger([self = Ref(this)](FP) { self->Explode(); }, untilExplosion);
    hasLanded = true;
  }
  void Explode() {
    if (IsRemoved()) return;
    End(BulletEnd::Time);
    FireForOwner(bomberExplosion, Position(), transform->GetRotation());
  }
  bool hasLanded = false;
  Ref<PureEffectEntity> mark;
};

// The way leads over the target and up to 5 m beyond. A row of three bombs falls every 2 m.
struct BomberBombFromAbove : MonsterRoutine {  // old name: AIBehvaior_move12001701
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(bomberBomb);
    const ::Entity* const target = Entity->AttackTarget();
    if (!target) co_return;
    TSVector lastRow = Entity->Position();
    const TSVector dir = (target->Position() - lastRow).Normalized(), end = FindEnd(target->Position(), dir);

    // Turns to its target, and rises.
    TurnTo(target);
    LeaveGround();
    while (!IsTurnOver()) co_await NextFrame();
    for (; Entity->Position().y < 5; co_await NextFrame()) Rise(0.5_fp);

    // Flies to the end of its way, and comes down there. If a push throws it back meanwhile, it flies on.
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
  // Across its way, with 2 m between the bombs. First the middle one, and then the right one. If the monster flies
  // towards -z, the left one comes before the right one.
  void DropBombRow(TSVector dir) {
    const TSVector here = Entity->Position(), across = TSVector{dir.z, 0, -dir.x} * (dir.z < 0 ? -2 : 2);
    for (const TSVector aside : {TSVector{}, across, -across})
      ShootFrom(here + aside, Entity->transform->GetRotation());
  }
};

struct BomberTree : MonsterTree {  // old name: AIBehaviorTree_120017
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // some debuffs take their damage from this weapon
    return Sequence({Attack({Leaf<BomberBombFromAbove>(), PauseMs(500)}), Wander(1.8_fp), PauseMs(400)});
  }
};

// --- Pitcher: fires two homing shots, and wanders for a moment

constexpr int pitcherShot = 12001801;

// If two turns are overdue, it does both in the same frame, and turns by 60 degrees at most the second time.
class PitcherHomingBullet : public HomingBullet {  // old name: Bullet12001801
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

struct PitcherTree : MonsterTree {  // old name: AIBehaviorTree_120018
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());
    return Sequence({Attack({TurnAndShoot(pitcherShot), PauseMs(800), TurnAndShoot(pitcherShot), PauseMs(500)}),
                     Wander(1.8_fp), PauseMs(400)});
  }
};

// --- Bullet splitter: comes near, and fires a bullet that makes others on its way

constexpr int bulletSplitterFirst = 12001901, bulletSplitterChild = 12001902;

// Fires a bullet that makes two more on its way every half second. The run lasts as long as that first bullet.
struct BulletSplitterFire : MonsterRoutine {  // old name: AIBehavior_move120019
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    hasFired = false;
    TurnTo(Entity->AttackTarget());
    while (!IsTurnOver()) co_await NextFrame();
    AniMachine().ChangeState("Skill02");
    for (int frame = 0; frame < 7; ++frame) co_await NextFrame();  // about half a second
    EquipWeapon(bulletSplitterFirst);
    first = Shoot(Ahead(1));
    hasFired = true;
    for (;;) {
      co_await ForActingTime(0.5_fp);
      MakeTwoMore();
    }
  }
  bool CanContinue() override {
    const bool isStillMine = !IsDeadOrRemoved(first.Get()) && first->EntityOwn.Get() == Entity;
    return !hasFired || isStillMine;  // a hero may have thrown the bullet back
  }
  void MakeTwoMore() {
    constexpr TSVector wallMargin{2, 0, 2};
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || !room->IsPosInRoom(first->Position(), wallMargin)) return;
    EquipWeapon(bulletSplitterChild);
    for (int i = 0; i < 2; ++i) ShootFrom(first->Position(), first->transform->GetRotation());
  }
  bool hasFired = false;
  Ref<BulletBaseEntity> first;
};

struct BulletSplitterTree : MonsterTree {  // old name: AIBehaviorTree_120019
  BehaviorNode Build() override {
    return Sequence(
        {Attack({Approach(RowAttackRange()), Leaf<BulletSplitterFire>(), PauseMs(500)}), Wander(5), PauseMs(500)});
  }
};

// --- Sentry: stands there, and fires four shots and a beam

constexpr int sentryShot = 12002001, sentryBeam = 12002002;

class SentryBeam : public LaserBeam {  // old name: Bullet12002002
 public:
  int MaxReachWallCnt() const override { return 1; }  // ends at the first wall
  int MaxSubBulletCnt() const override { return 1; }
  bool CustomRotate() const override { return true; }  // keeps its direction when the monster turns
  FP LaunchHeight() const override { return 0.5_fp; }
  void OnInitialize() override {
    LaserBeam::OnInitialize();
    liveTime = 2;  // s
  }
};

struct SentryFireFourShotsAndBeam : MonsterRoutine {  // old name: AIBehavior_move120020
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr TSVector muzzle{0, 1.6_fp, 1.4_fp};
    TurnTo(Entity->AttackTarget());
    for (int shot = 1; shot <= 5; ++shot) {
      // Turns to its target. This is part of the 0.3 s before each shot.
      const FP loaded = ActingTime() + 0.3_fp;
      if (shot > 1) co_await NextFrame();
      co_await TurnToTarget();
      while (ActingTime() < loaded) co_await NextFrame();

      const bool isBeam = shot == 5;
      EquipWeapon(isBeam ? sentryBeam : sentryShot);
      AniMachine().ChangeState("Skill02");
      Shoot(isBeam ? TSVector{} : muzzle);
    }
  }
};

struct SentryTree : MonsterTree {  // old name: AIBehaviorTree_120020
  BehaviorNode Build() override { return Attack({Leaf<SentryFireFourShotsAndBeam>(), PauseMs(500)}); }
};

// --- Reeker: follows its target for eight seconds, in a cloud that weakens heroes

constexpr int reekerCloud = 12002101;  // the weapon of its row

// Moves with its owner. A hero who comes near is hurt once, and then gets the debuff of the cloud's row in each frame
// in which he is near.
class ReekerCloud : public BulletBaseEntity {  // old name: Bullet12002101
 public:
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    const auto row = EntityOwn && EntityOwn->Weapon ? EntityOwn->Weapon->DataMgr().WeapCfg : nullptr;
    if (row) range = CellDecimal(row->SAoeRange);
    enableOverDistance = false;
    liveTime = 8;  // s
  }
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);  // this frame may end the bullet
    BulletBaseEntity::FrameTick();
    if (IsDisposed()) return;
    if (IsDeadOrRemoved(EntityOwn.Get())) return DisposeAll();
    SetPosition(EntityOwn->Position());
    constexpr int immunityBuff = 9530;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (IsDeadOrRemoved(player) || player->HasBuff(immunityBuff)) continue;
      if (player->Position().DistanceTo(Position()) >= range) continue;
      const bool isFirstTime = hurtHeroes.insert(player->ID).second;
      if (isFirstTime) {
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
  std::set<int> hurtHeroes;  // by ID
};

struct ReekerFollowTargetInCloud : WalkUpToTarget {  // old name: AIBehavior_move120021
  using WalkUpToTarget::WalkUpToTarget;
  void Initialize() override {
    WalkUpToTarget::Initialize();
    seconds = 0;
    AniMachine().ChangeState("Skill02");
    Shoot();
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    seconds += deltaTime;
    const ::Entity* const target = Target();
    if (seconds >= 8 || !target) return SUCCESS;
    constexpr FP slack = 0.5_fp;  // while it stands: it doesn't walk again because a hit has pushed it back a little
    const bool isWalking = Entity->WalkCtrl->GetMoving();
    const FP distance = Entity->Position().DistanceTo(target->Position());
    const bool isNear = distance <= nearDistance + (isWalking ? 0 : slack);
    if (!isNear) {
      StartWalk();  // also while it flinches: a burst of shots would hold it there
      WalkTowards(target->Position());
    } else if (isWalking && AniMachine().CurStateName() == "Run") {
      StopWalk();
      path.clear();  // the target will be elsewhere when it walks again
    } else if (isWalking) {
      // Stands still, but doesn't cut short the clip of its shot or its flinching, as StopWalk() would.
      stick.direction = {};
      Entity->WalkCtrl->AIMoving(stick, false);
    }
    return RUNNING;
  }
  FP seconds;  // since its start
};

struct ReekerTree : MonsterTree {  // old name: AIBehaviorTree_120021
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // ReekerFollowTargetInCloud fires it
    constexpr FP distance = 2;
    return Sequence({Attack({Leaf<ReekerFollowTargetInCloud>(distance)}), PauseMs(2000)});
  }
};

// --- for the strikes of the Faller, the Leaper and the Phantom

// A strike whose picture grows with its radius. percent: the picture's size for a radius of 1 m.
template <class Strike, int percent>
class ScaledStrike : public Strike {
  void OnInitialize() override {
    Strike::OnInitialize();
    this->SetScale(this->Radius() * percent / 100);
  }
};

// --- Faller: falls on its target from high up

constexpr int fallerStrike = 12002201;

struct FallerFallOnTarget : RiseAndDive {  // old name: AIBehavior_move120022
  using RiseAndDive::RiseAndDive;
  void OnEndIfAlive() override {
    EquipWeapon(fallerStrike);
    Shoot({0, 0.1_fp, 0});
  }
};

struct FallerTree : MonsterTree {  // old name: AIBehaviorTree_120022
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(10), TurnToTarget(), FallOnTarget(), PauseMs(1000), Wander(3), PauseMs(1000)});
  }
  BehaviorNode FallOnTarget() {
    constexpr FP riseSpeed = 2;  // times its own
    constexpr FP hoverHeight = 8;
    constexpr const char* diveClip = "Run";
    return Leaf<FallerFallOnTarget>(riseSpeed, hoverHeight, diveClip);
  }
};

// --- Leaper: jumps three times: 2 m short of its target, 1 m beyond it, and onto it
// It leaves a pool where it is killed.

constexpr int leaperLanding = 12002301;  // JumpOntoTarget() fires it
constexpr int leaperPool = 12002302;

// Hurts and weakens the heroes in it every 0.8 s.
class LeaperPool : public BulletBaseEntity {  // old name: Bullet12002302
 public:
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    lastHurt = mWorldMgr->CurTime();
    SetScale(1.33_fp);
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsRemoved() || mWorldMgr->CurTime() <= lastHurt + 0.8_fp) return;
    lastHurt = mWorldMgr->CurTime();
    constexpr FP radius = 3;
    constexpr int weaknessBuff = 9532;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (player->Position().DistanceTo(Position()) >= radius) continue;
      TrigHurt(*player);
      mWorldMgr->SendBuff(player, weaknessBuff);
    }
  }

 protected:
  void OnBindPhysics(int) override {}

 private:
  FP lastHurt;  // s, of the world. At first when it was made
};

struct LeaperStroll : WanderAboutRoom {  // with a faster clip
  using WanderAboutRoom::WanderAboutRoom;
  void Initialize() override {
    SetClipSpeed("Run", 1.5_fp);
    WanderAboutRoom::Initialize();
  }
};

struct LeaperTree : MonsterTree {  // old name: AIBehaviorTree_120023
  BehaviorNode Build() override {
    DontShootAtClipEnd();
    return AttackOrPatrol({PauseMs(2000), TurnAndJumpBeyondTarget(-2), PauseMs(500), TurnAndJumpBeyondTarget(1),
                           PauseMs(500), TurnAndJumpBeyondTarget(0), PauseMs(2000), Stroll(2)});
  }
  BehaviorNode TurnAndJumpBeyondTarget(FP beyond) {
    return Sequence({TurnToTarget(), JumpOntoTarget({.speed = 8, .beyondTarget = beyond})});
  }
  BehaviorNode Stroll(FP seconds) { return Leaf<LeaperStroll>(seconds); }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {  // when it is killed
    constexpr int splashEffect = 4000337;
    const TSVector position = Entity->Position();
    if (auto* const weapon = EquipWeaponNow(leaperPool)) {
      weapon->CreateBulletOneToWorldTs({position.x, 0.25_fp, position.z}, Rotation::identity);
    }
    LeaveEffectForMs(2000, CSkillUtil::EffectPath(splashEffect));
  }
};

// --- Triangle spinner: sends out two spinning triangles of bullets

constexpr int triangleSpinnerTriangle = 12002401;

class TriangleSpinnerTriangle : public SpinningFormationBullet {  // old name: Bullet12002401
  FP dis_Center2Vertex() const override { return 4; }             // m from the middle to each corner
  int BulletCntOnSegment() const override { return 2; }           // between two corners
  bool ShowCenterBullet() const override { return false; }
};

struct TriangleSpinnerFireTriangle : MonsterRoutine {  // old name: AIBehavior_move120024
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    const CustomTSTransform& at = *Entity->transform;
    const TSVector center = at.Position() + at.Forward() + TSVector::up * 0.5_fp;
    FormationBullet::CreatePolygonFormBullets(*Entity, triangleSpinnerTriangle, center, at.GetRotation());
    co_return;
  }
};

struct TriangleSpinnerTree : MonsterTree {  // old name: AIBehaviorTree_120024
  BehaviorNode Build() override {
    DontShootAtClipEnd();
    return AttackOrPatrol({PauseMs(2000), TurnToTarget(), ChangeAniState("AttackPrev"), PauseMs(500),
                           Leaf<TriangleSpinnerFireTriangle>(), PauseMs(800), Leaf<TriangleSpinnerFireTriangle>(),
                           PauseMs(2000)});
  }
};

// --- Scorcher: comes near, fires a beam, and leaves a hot line on the floor

constexpr int scorcherBeam = 12002501, scorcherHotLine = 12002502;  // ShootBeamAndBurnFloor() fires both

// A low and thin beam that runs over the floor for 0.8 s.
class ScorcherBeam : public RunningBeam {  // old name: Bullet12002501
  FP LaunchHeight() const override { return 1.5_fp; }
  FP Width() const override { return 0.3_fpf; }
  void LoadEffect() override {}  // shows nothing where it meets the ground
  void OnAwaked() override {
    liveTime = 0.8_fp;  // s
    RunningBeam::OnAwaked();
  }
};

// Grows ahead, and hurts each hero on it once a second, also after it has stopped growing.
class ScorcherHotLine : public HurtingPathBullet {  // old name: Bullet12002502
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

struct ScorcherTree : MonsterTree {  // old name: AIBehaviorTree_120025
  BehaviorNode Build() override {
    return RestAndAttackOrPatrol({Approach(12), TurnToTarget(), PlayClip("Skill03"), PauseMs(300),
                                  ShootBeamAndBurnFloor(), PauseMs(100), PlayClip("Idle")});
  }
};

// --- Drummer: comes near, and fires three figures of bullets: an arrowhead, half a circle and a line

struct DrummerTree : MonsterTree {  // old name: AIBehaviorTree_120026
  BehaviorNode Build() override {
    AttackCount = 1;  // boss 150011 reads this: if he calls a Drummer, it leaves at once
    return RestAndAttackOrPatrol({Approach(12), TurnToTarget(), WindUpThen(ShootArrowhead()),
                                  WindUpThen(ShootHalfCircle()), WindUpThen(ShootLineAcross(10))});
  }
  BehaviorNode WindUpThen(BehaviorNode shoot) {
    return Sequence({PlayClip("Skill01", 1.5_fp), PauseMs(400), TurnToTarget(), std::move(shoot)});
  }
};

// --- Poisoner: comes near, fires a beam at its target, and leaves poison there

constexpr int poisonerBeam = 12002701, poisonerPoison = 12002702;

// This beam doesn't run: it stays on the place where the monster's target stood.
class PoisonerBeam : public RunningBeam {  // old name: Bullet12002701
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

// A disc that widens to 5 m. It hurts the heroes in it once a second.
class PoisonerPoison : public BulletBaseEntity {  // old name: Bullet12002702
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    enableOverDistance = false;
    lastHurt = mWorldMgr->CurTime();
  }
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    SetScale(0.5_fp);
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    constexpr FP maxRadius = 5;  // at the end of its life
    if (radius < maxRadius) radius += maxRadius / Max(liveTime, LogicFrameDeltaFP) * LogicFrameDeltaFP;
    if (mWorldMgr->CurTime() <= lastHurt + 1) return;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (player->Position().DistanceTo(Position()) >= radius) continue;
      lastHurt = mWorldMgr->CurTime();
      TrigHurt(*player);
    }
  }
  FP radius;
  FP lastHurt;  // s, of the world. At first when it was made
};

// The poison comes 0.2 s after the beam, where the target stood.
struct PoisonerFireBeamAndPoison : MonsterRoutine {  // old name: AIBehavior_move120027
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    const ::Entity* const target = Entity->AttackTarget();
    if (!target) co_return;
    const TSVector place = target->Position() + TSVector{0, 0.2_fp, 0};
    const FP start = Now();
    EquipWeapon(poisonerBeam);
    Shoot(Ahead(-0.5_fp));
    co_await For(0.2_fp);
    EquipWeapon(poisonerPoison);
    ShootFrom(place, Rotation::identity);
    while (!IsExpire(start, 1)) co_await NextFrame();
  }
};

struct PoisonerTree : MonsterTree {  // old name: AIBehaviorTree_120027
  BehaviorNode Build() override {
    return RestAndAttackOrPatrol(
        {Approach(12), TurnToTarget(), PlayClip("Skill03"), PauseMs(500), Leaf<PoisonerFireBeamAndPoison>()});
  }
};

// --- Phantom: comes near, vanishes, and dashes past its target and at it

constexpr int phantomBlade = 12002801, phantomStrike = 12002802;

struct PhantomTree : MonsterTree {  // old name: AIBehaviorTree_120028
  BehaviorNode Build() override {
    return RestAndAttackOrPatrol(
        {Approach(12), PlayClipOnce("AttackPrev"), PauseMs(500),
         DashUnseen({.speed = 5, .carriedWeapon = phantomBlade, .strikeWeapon = phantomStrike})});
  }
};

// --- Fanbearer: fires fans of five

struct FanbearerTree : MonsterTree {  // old name: AIBehaviorTree_120029
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());
    return Sequence({Attack({TurnToTarget(), ShootFan(5), PauseMs(500)}), Wander(2), PauseMs(500)});
  }
};

// --- Rammer: charges halfway to its target, and fires a ring of 24 bullets

constexpr int rammerRing = 12003001;

struct RammerChargeHalfway : RushAhead {  // old name: AIBehavior_move120030
  explicit RammerChargeHalfway(::Entity& entity) : RushAhead(entity, speedPercent) {}
  void Initialize() override {
    RushAhead::Initialize();
    const ::Entity* const target = Entity->AttackTarget();
    start = Entity->Position();
    distanceToTarget = target ? start.DistanceTo(target->Position()) : FP(0);
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    const bool isHalfway = start.DistanceTo(Entity->Position()) * 2 >= distanceToTarget;
    return isHalfway ? SUCCESS : RushAhead::FrameTick(deltaTime);
  }
  static constexpr int speedPercent = 200;
  TSVector start;
  FP distanceToTarget;  // at the start. 0: it has no target, and the charge ends at once
};

struct RammerTree : MonsterTree {  // old name: AIBehaviorTree_120030
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // some debuffs take their damage from this weapon
    DontShootAtClipEnd();
    const auto showClip = [this] { PlayAttackClipsNow(); };
    return Sequence({Attack({TurnToTarget(), Leaf<RammerChargeHalfway>(),
                             ShootRing({.weapon = rammerRing, .bullets = 24, .showClip = showClip}), PauseMs(500)}),
                     Wander(2), PauseMs(500)});
  }
};

// --- Hopballer: throws three balls that hop, and then burst into four bullets each

constexpr int hopballerBall = 12003101, hopballerCross = 12003102;

// Hops three times along its way. Where it ends, four bullets fly off.
class HopballerBall : public BulletBaseEntity {  // old name: Bullet12003101
 public:
  void FrameTick() override {  // in place of the flight of other bullets, and without their limits of time and range
    const Ref<BulletBaseEntity> keep(this);  // this frame may end the bullet
    const TSVector step = hopDirection * MoveSpd / framesPerSecond, next = Position() + step;
    const FP flown = TSVector{next.x - hopStart.x, 0, next.z - hopStart.z}.Length();  // of this hop
    const FP height = (FP(-4) / 5 * flown + 4) * flown;  // a parabola: a hop is 5 m high and 5 m long
    SetPosition({next.x, Max(height, 0), next.z});
    const bool isStopped = step == TSVector::zero;  // by a hit. Then it lands at once
    const bool hasLanded = height < 0 || isStopped;
    if (hasLanded) {
      BeginHop();
      if (++landings >= 3) ReachWallAndDispose();
    }
    TickDeadDelay();
    BaseEntity::FrameTick();
  }
  void OnExplode() override {
    const TSVector place = Position() - hopDirection * 0.2_fp;
    for (const int angle : {0, 90, 180, 270}) FireForOwner(hopballerCross, place, Rotation::Euler(0, angle, 0));
  }

 protected:
  void OnBindPhysics(int id) override {
    BulletBaseEntity::OnBindPhysics(id);
    const TSVector forward = transform->Forward();
    hopDirection = TSVector{forward.x, 0, forward.z}.Normalized();
    BeginHop();
  }

 private:
  void BeginHop() {
    hopStart = Position();
    if (hopStart.y == 0) SetPosition({hopStart.x, 0.1_fp, hopStart.z});
  }
  TSVector hopStart;
  TSVector hopDirection;  // along the floor, of length 1
  int landings = 0;
};

struct HopballerTree : MonsterTree {  // old name: AIBehaviorTree_120031
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // some debuffs take their damage from this weapon
    DontShootAtClipEnd();
    return Sequence({Attack({TurnToTarget(), Callback([this] { PrepareThrow(); }), ShootFan(3), PauseMs(500)}),
                     Wander(2), PauseMs(500)});
  }
  void PrepareThrow() {
    EquipWeaponNow(hopballerBall);
    PlayAttackClipsNow();
  }
};

}  // namespace

void RegisterBeasts120017(const CreatureClasses& all) {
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

  all.bullets.Add<BomberBomb>(bomberBomb);
  all.bullets.Add<PitcherHomingBullet>(pitcherShot);
  all.bullets.Add<CurvingBullet>(bulletSplitterChild);
  all.bullets.Add<SentryBeam>(sentryBeam);
  all.bullets.Add<ReekerCloud>(reekerCloud);
  all.bullets.Add<ScaledStrike<SlamStrike, 40>>(fallerStrike);
  all.bullets.Add<ScaledStrike<LandingShock, 100>>(leaperLanding);
  all.bullets.Add<LeaperPool>(leaperPool);
  all.bullets.Add<TriangleSpinnerTriangle>(triangleSpinnerTriangle);
  all.bullets.Add<ScorcherBeam>(scorcherBeam);
  all.bullets.Add<ScorcherHotLine>(scorcherHotLine);
  all.bullets.Add<PoisonerBeam>(poisonerBeam);
  all.bullets.Add<PoisonerPoison>(poisonerPoison);
  all.bullets.Add<UnturningBlade>(phantomBlade);
  all.bullets.Add<ScaledStrike<LandingShock, 36>>(phantomStrike);
  all.bullets.Add<HopballerBall>(hopballerBall);
}
