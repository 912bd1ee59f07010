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
class Bullet12001701 : public BulletBaseEntity {
 public:
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);
    constexpr FP floor = 0.3_fp;
    const TSVector at = Position();
    if (at.y > floor) {
      const FP height = at.y - Max(MoveSpd, 1) * 0.1_fp;
      return SetPosition({at.x, height == floor ? 0.29_fp : height, at.z});  // only below the floor, the mark appears
    }
    if (at.y < floor) {
      effect = mWorldMgr->CreatePureEffect(4000311, {at.x, floor, at.z}, EntityOwn.Get());
      SetPosition({at.x, floor, at.z});
    }
    if (!std::exchange(m_ReadyBoom, true)) {
      mTimerSys->AddDelayToTrrgger([self = Ref(this)](FP) { self->Burst(); }, 3);
    }
    if (IsDeleate()) DisposeAll();
  }
  void OnDispose() override {
    BulletBaseEntity::OnDispose();
    if (const auto mark = std::exchange(effect, nullptr)) mark->DisposeAll();
  }

 protected:
  void OnBindPhysics(int) override {}

 private:
  void Burst() {
    if (IsDeleate() || IsDisposed()) return;
    End(BulletEnd::Time);
    FireForOwner(12001702, Position(), transform->GetRotation());
  }
  bool m_ReadyBoom = false;  // its time to the explosion runs
  Ref<PureEffectEntity> effect;
};

// A homing bullet. If its next turn is overdue as well, it makes that in the same frame, by up to 60 degrees.
class Bullet12001801 : public BulletTracker {
  void OnTick() override {
    BulletTracker::OnTick();
    if (!target || !ableToTrack) return;
    const TSVector way = target->Position() - Position();
    if (launchTime + mChangeDirInterval() < mWorldMgr->CurTime()) {
      const FP now = transform->GetAngle();
      const FP angle = QuarterTurn(now, Clamp(MathUtils::getAngle(way), now - 60, now + 60));
      SetDir(angle);
      Rotate(angle);
      launchTime += mChangeDirInterval();
    }
    if (way.Length() < mStopTrackDistance()) ableToTrack = false;
  }
};

class Bullet12002002 : public BulletLaser {  // a low beam for two seconds. Walls don't reflect it
 public:
  int MaxReachWallCnt() const override { return 1; }
  int MaxSubBulletCnt() const override { return 1; }
  bool CustomRotate() const override { return true; }
  FP LaunchHeight() const override { return 0.5_fp; }
  void OnInitialize() override {
    BulletLaser::OnInitialize();
    liveTime = 2;  // s
  }
};

// The cloud around 120021. It moves with its owner for eight seconds. A hero who comes near is hurt once, and then gets
// the debuff of its row in each frame in which he is near.
class Bullet12002101 : public BulletBaseEntity {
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
    constexpr int immune = 9530;  // the cloud does nothing to a hero with this buff
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (IsDeadOrRemoved(player) || player->HasBuff(immune) || player->Position().DistanceTo(Position()) >= range)
        continue;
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

// A strike whose picture is scaled by the strike's radius. percent: the picture's scale for a radius of 1 m.
template <class Strike, int percent>
class ScaledStrike : public Strike {
  void OnInitialize() override {
    Strike::OnInitialize();
    this->SetScale(this->Radius() * percent / 100);
  }
};

// The pool that 120023 leaves. It hurts and weakens the heroes in it every 0.8 s. Only a hero's own steps count as
// entering or leaving: a hero who is pushed out of the pool is still hurt.
class Bullet12002302 : public BulletBaseEntity {
 public:
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    startTime = mWorldMgr->CurTime();
    for (Player* const player : mWorldMgr->GetPlayers()) {
      OnPlayerMove(*player);
      if (player->MoveComp) player->MoveComp->AddActionPlayerMove({this, &Bullet12002302::OnPlayerMove});
    }
    SetScale(1.33_fp);
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsDeleate() || mWorldMgr->CurTime() <= startTime + 0.8_fp) return;
    startTime = mWorldMgr->CurTime();
    constexpr int weakened = 9532;  // a buff
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (!inside.contains(player->ID)) continue;
      TrigHurt(*player);
      mWorldMgr->SendBuff(player, weakened);
    }
  }
  void OnDispose() override {
    BulletBaseEntity::OnDispose();
    for (Player* const player : mWorldMgr->GetPlayers()) {
      if (player->MoveComp) player->MoveComp->RemoveActionPlayerMove({this, &Bullet12002302::OnPlayerMove});
    }
  }

 protected:
  void OnBindPhysics(int) override {}

 private:
  void OnPlayerMove(Player& player) {
    if (player.Position().DistanceTo(Position()) < 3) {
      inside.insert(player.ID);
    } else {
      inside.erase(player.ID);
    }
  }
  FP startTime;          // world time: when it was made, and then when it last hurt
  std::set<int> inside;  // IDs of heroes
};

class Bullet12002401 : public BulletSpinningForm {  // a large spinning triangle of bullets
  FP dis_Center2Vertex() const override { return 4; }
  int BulletCntOnSegment() const override { return 2; }
  bool ShowCenterBullet() const override { return false; }
};

class Bullet12002501 : public BulletRunningBeam {  // a low and thin beam that runs over the floor for 0.8 s
  FP LaunchHeight() const override { return 1.5_fp; }
  FP Width() const override { return 0.3_fpf; }
  void LoadEffect() override {}
  void OnAwaked() override {
    liveTime = 0.8_fp;  // s
    BulletRunningBeam::OnAwaked();
  }
};

// A hot line on the floor. It grows ahead, and hurts each hero on it once a second, also after it has stopped growing.
class Bullet12002502 : public BulletHurtPath {
  FP HurtRange() const override { return 1.2_fp; }
  FP HurtInterval() const override { return 0; }
  bool HurtsAfterStop() const override { return true; }
  void TrigHurts() override {
    for (Player* const player : mWorldMgr->GetPlayers()) {
      FP& last = hurtTimes[player->ID];
      if (mWorldMgr->CurTime() > last + 1 && TriHurtEntity(*player)) last = mWorldMgr->CurTime();
    }
  }
  std::map<int, FP> hurtTimes;  // by a hero's ID: when he was last hurt
};

class Bullet12002701 : public BulletRunningBeam {  // a beam that stays on the place where its owner's target stood
  void OnAwaked() override {
    BulletGroundBeam::OnAwaked();
    LoadEffect();
    const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
    if (!target) return Diagnostic::Error("Bullet12002701=>atktarget is null");
    const FP distance = EntityOwn->Position().DistanceTo(target->Position()), yaw = transform->GetAngle();
    SetAngles(PitchTo(distance), yaw);
    end = GroundPoint(yaw, distance, 0.1_fp);
  }
  void OnTick() override {
    BulletGroundBeam::OnTick();
    PlaceEffects(end, 0.2_fpf);
  }
  TSVector end;  // where the beam meets the floor
};

// A disc of poison that widens to 5 m during its life. It hurts the heroes in it once a second.
class Bullet12002702 : public BulletBaseEntity {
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
class Bullet12003101 : public BulletBaseEntity {
 public:
  void FrameTick() override {
    const Ref<BulletBaseEntity> keep(this);
    const TSVector step = m_Dir * MoveSpd / 15, at = Position() + step;  // 15 frames a second
    const FP h = TSVector{at.x - m_StartPos.x, 0, at.z - m_StartPos.z}.Length();
    constexpr FP a = FP(-4) / 5;  // a hop is 5 m high and 5 m long
    const FP height = (a * h + 4) * h;
    SetPosition({at.x, Max(height, 0), at.z});
    if (height < 0 || step == TSVector::zero) Land();
    TickDeadDelay();
    BaseEntity::FrameTick();
  }
  void OnExplode() override {
    const TSVector place = Position() - m_Dir * 0.2_fp;
    for (int i = 0; i < 4; ++i) FireForOwner(12003102, place, Rotation::Euler(0, 90 * i, 0));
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

// --- patterns: the steps of the trees below

// Rises to 5 m, flies over its target and up to 5 m beyond, drops a row of three bombs every 2 m, and comes down.
struct AIBehvaior_move12001701 : AIBehavior_routine {
  using AIBehavior_routine::AIBehavior_routine;
  Routine Run() override {
    EquipWeapon(weapon);
    const ::Entity* const target = Entity->AttackTarget();
    if (!target) co_return;
    TSVector lastRow = Entity->Position();
    const TSVector dir = (target->Position() - lastRow).Normalized(), end = FindEnd(target->Position(), dir);
    TurnTo(target);
    LeaveGround();
    while (!HasTurned()) co_await NextFrame();
    for (; Entity->Position().y < 5; co_await NextFrame()) Rise(0.5_fp);
    for (;; co_await NextFrame()) {
      const TSVector at = Entity->Position(), way{end.x - at.x, 0, end.z - at.z};
      if (way.Length() > 0.5_fp && way.Dot(dir) > 0) {
        Entity->SetPosition(at + dir * 0.4_fpf);  // a row every five steps. With 0.4_fp, they would be just below 2 m
        if (lastRow.DistanceTo(Entity->Position()) < 2) continue;
        lastRow = Entity->Position();
        DropBombRow(dir);
      } else if (at.y > 0) {
        Rise(-0.5_fp);
      } else {
        break;
      }
    }
    Land();
  }
  static TSVector FindEnd(TSVector target, TSVector dir) {  // up to 5 m behind the target, but inside the room
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    for (int beyond = 5; beyond > 0; --beyond) {
      const TSVector end = target + dir * beyond;
      if (room && room->IsPosInRoom(end, TSVector{2, 2, 2})) return end;
    }
    return target;
  }
  void Rise(FP height) { Entity->SetPosition(Entity->Position() + TSVector::up * height); }
  void DropBombRow(TSVector dir) {
    EquipWeapon(weapon);
    const TSVector here = Entity->Position(), across = TSVector{dir.z, 0, -dir.x} * (dir.z < 0 ? -2 : 2);
    for (const TSVector aside : {TSVector{}, across, -across})
      ShootFrom(here + aside, Entity->transform->GetRotation());
  }
  static constexpr int weapon = 12001701;
};

// Fires a bullet that makes two more on its way every half second. The run lasts as long as that first bullet.
struct AIBehavior_move120019 : AIBehavior_routine {
  using AIBehavior_routine::AIBehavior_routine;
  Routine Run() override {
    m_Fire = false;
    TurnTo(Entity->AttackTarget());
    while (!HasTurned()) co_await NextFrame();
    AniMachine().ChangeState("Skill02");
    for (int frame = 0; frame < 7; ++frame) co_await NextFrame();  // half a second, with this one
    EquipWeapon(12001901);
    m_Bullet = Shoot({0, 0, 1});
    m_Fire = true;
    for (;;) {
      co_await ForActingTime(0.5_fp);
      Split();
    }
  }
  bool CanContinue() override {
    return !m_Fire || (!IsDeadOrRemoved(m_Bullet.Get()) && m_Bullet->EntityOwn.Get() == Entity);
  }
  void Split() {
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || !room->IsPosInRoom(m_Bullet->Position(), {2, 0, 2})) return;
    EquipWeapon(12001902);
    for (int i = 0; i < 2; ++i) ShootFrom(m_Bullet->Position(), m_Bullet->transform->GetRotation());
  }
  bool m_Fire = false;  // the first bullet is out
  Ref<BulletBaseEntity> m_Bullet;
};

struct AIBehavior_move120020 : AIBehavior_routine {  // fires four aimed shots, and then a beam
  using AIBehavior_routine::AIBehavior_routine;
  Routine Run() override {
    TurnTo(Entity->AttackTarget());
    for (int shot = 1; shot <= 5; ++shot) {
      const FP loaded = ActingTime() + 0.3_fp;
      if (shot > 1) co_await NextFrame();
      co_await TurnToTarget();
      while (ActingTime() < loaded) co_await NextFrame();
      const bool last = shot == 5;
      EquipWeapon(last ? 12002002 : 12002001);
      AniMachine().ChangeState("Skill02");
      Shoot(last ? TSVector{} : TSVector{0, 1.6_fp, 1.4_fp});
    }
  }
};

struct AIBehavior_move120021 : AIBehavior_nearTarget {  // shoots, and follows its target for eight seconds
  using AIBehavior_nearTarget::AIBehavior_nearTarget;
  void Initialize() override {
    AIBehavior_nearTarget::Initialize();
    m_Timmer = 0;
    AniMachine().ChangeState("Skill02");
    Shoot();
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    m_Timmer += deltaTime;
    const ::Entity* const target = Target();
    if (m_Timmer >= 8 || !target) return SUCCESS;
    constexpr FP slack = 0.5_fp;  // while it stands: it doesn't walk again because a hit has pushed it back a little
    const bool walks = Entity->WalkCtrl->GetMoving();
    const bool isNear = Entity->Position().DistanceTo(target->Position()) <= nearDistance + (walks ? 0 : slack);
    if (!isNear) {
      StartWalk();  // also while it flinches: a burst of shots would hold it there
      Moving(target->Position());
    } else if (walks && AniMachine().CurStateName() == "Run") {
      StopWalk();
      path.clear();  // the target will be elsewhere when it walks again
    } else if (walks) {
      m_MoveData.direction = {};  // it stands, and its shot or its flinching is seen to its end
      Entity->WalkCtrl->AIMoving(m_MoveData, false);
    }
    return RUNNING;
  }
  FP m_Timmer;  // s since its start
};

struct AIBehavior_move120022 : AIBehavior_move_FlyAndFallAttack {  // strikes where it comes down
  using AIBehavior_move_FlyAndFallAttack::AIBehavior_move_FlyAndFallAttack;
  void OnEndIfAlive() override {
    EquipWeapon(12002201);
    Shoot({0, 0.1_fp, 0});
  }
};

struct AIBehavior_move120024 : AIBehavior_move {  // sends out a spinning triangle
  using AIBehavior_move::AIBehavior_move;
  void Initialize() override {
    AIBehavior_move::Initialize();
    const CustomTSTransform& at = *Entity->transform;
    BulletPolygonForm::CreatePolygonFormBullets(*Entity, 12002401, at.Position() + at.Forward() + TSVector::up * 0.5_fp,
                                                at.GetRotation());
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
};

struct AIBehavior_move120027 : AIBehavior_routine {  // a beam at its target, and 0.2 s later poison at the beam's end
  AIBehavior_move120027(::Entity& entity, FP dura) : AIBehavior_routine(entity), duration(dura) {}
  Routine Run() override {
    const ::Entity* const target = Entity->AttackTarget();
    if (!target) co_return;
    const TSVector place = target->Position() + TSVector{0, 0.2_fp, 0};
    const FP start = Now();
    EquipWeapon(12002701);
    Shoot({0, 0, -0.5_fp});
    co_await For(Min(duration, 0.2_fp));
    if (duration < 0.2_fp) co_return;
    EquipWeapon(12002702);
    ShootFrom(place, Rotation::identity);
    while (!IsExpire(start, duration)) co_await NextFrame();
  }
  const FP duration;  // s
};

struct AIBehavior_move120030 : AIBehavior_impact {  // charges at its target, and stops halfway
  using AIBehavior_impact::AIBehavior_impact;
  void Initialize() override {
    m_SetStartPosition = false;
    AIBehavior_impact::Initialize();
    const ::Entity* const target = Entity->AttackTarget();
    if (!target) return;
    m_StartPosition = Entity->Position();
    m_StopDistance = m_StartPosition.DistanceTo(target->Position());
    m_SetStartPosition = true;
  }
  bool CheckEnd() override {
    if (AIBehavior_impact::CheckEnd()) return true;
    return m_SetStartPosition && m_StartPosition.DistanceTo(Entity->Position()) * 2 >= m_StopDistance;
  }
  FP m_StopDistance;  // to its target at first. It stops after half of this
  TSVector m_StartPosition;
  bool m_SetStartPosition = false;  // the two above are set
};

// --- behaviour trees: what each monster does
// Pause(1000) waits 1000 ms. Approach(8) walks until the target is 8 units away. Wander(3) wanders for 3 s.

struct AIBehaviorTree_120017 : MonsterTree {  // flies over its target, and drops rows of bombs
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({Leaf<AIBehvaior_move12001701>(), PauseMs(500)}), Wander(1.8_fp), PauseMs(400)});
  }
};

struct AIBehaviorTree_120018 : MonsterTree {  // fires two homing shots, and wanders for a moment
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({TurnAndShoot(12001801), PauseMs(800), TurnAndShoot(12001801), PauseMs(500)}),
                     Wander(1.8_fp), PauseMs(400)});
  }
};

struct AIBehaviorTree_120019 : MonsterTree {  // comes near, and fires a bullet that makes others on its way
  BehaviorNode Build() override {
    return Sequence(
        {Attack({Approach(RowAttackRange()), Leaf<AIBehavior_move120019>(), PauseMs(500)}), Wander(5), PauseMs(500)});
  }
};

struct AIBehaviorTree_120020 : MonsterTree {  // stands there, and fires four shots and a beam
  BehaviorNode Build() override { return Attack({Leaf<AIBehavior_move120020>(), PauseMs(500)}); }
};

struct AIBehaviorTree_120021 : MonsterTree {  // follows its target for eight seconds, in a cloud that weakens heroes
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({Leaf<AIBehavior_move120021>(2)}), PauseMs(2000)});
  }
};

struct AIBehaviorTree_120022 : MonsterTree {  // falls on its target from high up
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(10), TurnToTarget(), Leaf<AIBehavior_move120022>(2, 8, "Run"), PauseMs(1000),
                           Wander(3), PauseMs(1000)});
  }
};

// Jumps three times: 2 m short of its target, 1 m beyond it, and onto it. It leaves a pool where it is killed.
struct AIBehaviorTree_120023 : MonsterTree {
  BehaviorNode Build() override {
    Entity->playAttackWhenAniEnd = false;
    return AttackOrPatrol({PauseMs(2000), GetAttackMove(), PauseMs(2000), Leaf<Stroll>(2)});
  }
  BehaviorNode GetAttackMove() override {
    return Sequence(
        {TurnToTarget(), Jump(-2), PauseMs(500), TurnToTarget(), Jump(1), PauseMs(500), TurnToTarget(), Jump(0)});
  }
  BehaviorNode Jump(FP beyond) { return JumpOntoTarget({.speed = 8, .beyondTarget = beyond}); }
  struct Stroll : AIBehavior_randomMove {  // the same walk with a faster clip
    using AIBehavior_randomMove::AIBehavior_randomMove;
    void Initialize() override {
      SetClipSpeed("Run", 1.5_fp);
      AIBehavior_randomMove::Initialize();
    }
  };
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {
    const TSVector position = Entity->Position();
    if (auto* const weapon = EquipWeaponNow(12002302)) {  // its bullet is the pool
      weapon->CreateBulletOneToWorldTs({position.x, 0.25_fp, position.z}, Rotation::identity);
    }
    LeaveEffectForMs(2000, CSkillUtil::EffectPath(4000337));
  }
};

struct AIBehaviorTree_120024 : MonsterTree {  // sends out two spinning triangles of bullets
  BehaviorNode Build() override {
    Entity->playAttackWhenAniEnd = false;
    return AttackOrPatrol({PauseMs(2000), TurnToTarget(), ChangeAniState("AttackPrev"), PauseMs(500),
                           Leaf<AIBehavior_move120024>(), PauseMs(800), Leaf<AIBehavior_move120024>(), PauseMs(2000)});
  }
};

struct AIBehaviorTree_120025 : MonsterTree {  // comes near, fires a beam, and leaves a hot line on the floor
  BehaviorNode Build() override { return AttackOrPatrol({PauseMs(1000), GetAttackMove(), PauseMs(1000), Wander(2)}); }
  BehaviorNode GetAttackMove() override {
    return Sequence({Approach(12), TurnToTarget(), PlayClip("Skill03"), PauseMs(300), ShootBeamAndBurnFloor(),
                     PauseMs(100), PlayClip("Idle")});
  }
};

// Comes near, and fires three figures of bullets: an arrowhead, half a circle and a line.
struct AIBehaviorTree_120026 : MonsterTree {
  BehaviorNode Build() override { return AttackOrPatrol({PauseMs(1000), GetAttackMove(), PauseMs(1000), Wander(2)}); }
  BehaviorNode GetAttackMove() override {
    ++AttackCount;
    return Sequence({Approach(12), TurnToTarget(), Pose(), PauseMs(400), TurnToTarget(), ShootArrowhead(), Pose(),
                     PauseMs(400), TurnToTarget(), ShootHalfCircle(), Pose(), PauseMs(400), TurnToTarget(),
                     ShootLineAcross(10)});
  }
  BehaviorNode Pose() { return PlayClip("Skill01", 1.5_fp); }
};

struct AIBehaviorTree_120027 : MonsterTree {  // comes near, fires a beam at its target, and leaves poison there
  BehaviorNode Build() override { return AttackOrPatrol({PauseMs(1000), GetAttackMove(), PauseMs(1000), Wander(2)}); }
  BehaviorNode GetAttackMove() override {
    return Sequence({Approach(12), TurnToTarget(), PlayClip("Skill03"), PauseMs(500), Leaf<AIBehavior_move120027>(1)});
  }
};

struct AIBehaviorTree_120028 : MonsterTree {  // comes near, vanishes, and dashes past its target and at it
  BehaviorNode Build() override { return AttackOrPatrol({PauseMs(1000), GetAttackMove(), PauseMs(1000), Wander(2)}); }
  BehaviorNode GetAttackMove() override {
    return Sequence({Approach(12), PlayClipOnce("AttackPrev"), PauseMs(500),
                     DashUnseen({.speed = 5, .carriedWeapon = 12002801, .strikeWeapon = 12002802})});
  }
};

struct AIBehaviorTree_120029 : MonsterTree {  // fires fans of five
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({TurnToTarget(), ShootFan(5), PauseMs(500)}), Wander(2), PauseMs(500)});
  }
};

struct AIBehaviorTree_120030 : MonsterTree {  // charges halfway to its target, and fires a ring of 24 bullets
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    Entity->playAttackWhenAniEnd = false;
    const auto pose = [this] { PlayAttackClipsNow(); };
    return Sequence({Attack({TurnToTarget(), Leaf<AIBehavior_move120030>(200),
                             ShootRing({.weapon = 12003001, .bullets = 24, .showClip = pose}), PauseMs(500)}),
                     Wander(2), PauseMs(500)});
  }
};

struct AIBehaviorTree_120031 : MonsterTree {  // throws three balls that hop, and then burst into four bullets each
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    Entity->playAttackWhenAniEnd = false;
    return Sequence({Attack({TurnToTarget(), Callback([this] {
                               Entity->ChangeWeapon(12003101);
                               PlayAttackClipsNow();
                             }),
                             ShootFan(3), PauseMs(500)}),
                     Wander(2), PauseMs(500)});
  }
};

}  // namespace

void RegisterBeasts120017(const CreatureClasses& all) {
  all.bullets.Add<Bullet12001701>(12001701);
  all.bullets.Add<Bullet12001801>(12001801);
  all.bullets.Add<Bullet11002101>(12001902);
  all.bullets.Add<Bullet12002002>(12002002);
  all.bullets.Add<Bullet12002101>(12002101);
  all.bullets.Add<ScaledStrike<Bullet15000302, 40>>(12002201);
  all.bullets.Add<ScaledStrike<Bullet12000101, 100>>(12002301);
  all.bullets.Add<Bullet12002302>(12002302);
  all.bullets.Add<Bullet12002401>(12002401);
  all.bullets.Add<Bullet12002501>(12002501);
  all.bullets.Add<Bullet12002502>(12002502);
  all.bullets.Add<Bullet12002701>(12002701);
  all.bullets.Add<Bullet12002702>(12002702);
  all.bullets.Add<Bullet15000102>(12002801);
  all.bullets.Add<ScaledStrike<Bullet12000101, 36>>(12002802);
  all.bullets.Add<Bullet12003101>(12003101);
  all.trees.Add<AIBehaviorTree_120017>(120017);
  all.trees.Add<AIBehaviorTree_120018>(120018);
  all.trees.Add<AIBehaviorTree_120019>(120019);
  all.trees.Add<AIBehaviorTree_120020>(120020);
  all.trees.Add<AIBehaviorTree_120021>(120021);
  all.trees.Add<AIBehaviorTree_120022>(120022);
  all.trees.Add<AIBehaviorTree_120023>(120023);
  all.trees.Add<AIBehaviorTree_120024>(120024);
  all.trees.Add<AIBehaviorTree_120025>(120025);
  all.trees.Add<AIBehaviorTree_120026>(120026);
  all.trees.Add<AIBehaviorTree_120027>(120027);
  all.trees.Add<AIBehaviorTree_120028>(120028);
  all.trees.Add<AIBehaviorTree_120029>(120029);
  all.trees.Add<AIBehaviorTree_120030>(120030);
  all.trees.Add<AIBehaviorTree_120031>(120031);
}
