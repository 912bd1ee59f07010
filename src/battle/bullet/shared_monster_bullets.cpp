/*
 * Moves bullets along their paths and decides whom they hurt and when they end. The lob, the curve
 * and the beams aim once at the owner's AttackTarget(); later steps use the stored points, angles
 * and times, so a target that walks away isn't followed. Bullets that set their own position
 * replace the base's movement or hold it back, since otherwise both would move them. When thrown
 * back, the curving and the weaving bullet leave their path through a flag set in MoveReverse().
 */
#include "battle/bullet/shared_monster_bullets.h"

#include "battle/bullet/bullet_data.h"
#include "battle/bullet/bullet_move.h"
#include "battle/combat/cells.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/objects/boxes.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/sync/frame_time.h"
#include "battle/world/game_mgr.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"
#include "core/log/diagnostic.h"
#include "shell/app/layers.h"

// --- areas that hurt who stays in them

void Bullet1090101::OnInitialize() {
  m_AtkRate = CellDecimal(WeaponCfg->sAttackSpeed);
  m_AtkEntList.clear();
}

void Bullet1090101::HurtTouched(IAttackable& target, const CustomTSCollision& col) {
  // OnCustomCollisionStay() hurts only entities noted here, so this first touch has to come before
  // it. The next hurt is due once more than m_AtkRate has passed: with a rate of 0.5 and a touch
  // at 10.0, a stay at 10.5 still does nothing.
  m_AtkEntList[col.Entity()->ID] = mWorldMgr->CurTime();
  TrigHurt(target);
}

void Bullet1090101::OnCustomCollisionStay(const CustomTSCollision& col) {
  const Ref<BaseEntity> entity(col.Entity());
  auto* const target = dynamic_cast<IAttackable*>(entity.Get());
  if (!enableCol || !target) return;
  if (WorldMgr::IsSameTeam(EntityOwn.Get(), entity.Get())) return;  // a blow may have turned it
  const auto hurt = m_AtkEntList.find(entity->ID);
  if (hurt == m_AtkEntList.end() || mWorldMgr->CurTime() - hurt->second <= m_AtkRate) return;
  hurt->second = mWorldMgr->CurTime();
  TrigHurt(*target);
  if (auto* const living = dynamic_cast<Entity*>(entity.Get())) EndOnTouched(*living);
}

void Bullet1090101::OnCustomCollisionExit(const CustomTSCollision& col) {
  // Whoever comes back must be noted by HurtTouched() again before staying inside hurts him.
  if (const BaseEntity* const entity = col.Entity()) m_AtkEntList.erase(entity->ID);
}

void Bullet1090101::TrigHurt(IAttackable& target, FP extraCritRate, int extraHurt) {
  // A row with an attack below 1 doesn't go through the base's hurt: it sends the row's debuff
  // and, for an Entity, plays the hit effect.
  if (WeaponCfg->iAttack >= 1) return BulletBaseEntity::TrigHurt(target, extraCritRate, extraHurt);
  auto* const living = dynamic_cast<Entity*>(&target);
  mWorldMgr->SendBuff(living, EntityOwn.Get(), WeaponCfg->iDebuffID, GetBuffArgs());
  if (living) PlayHitEffect(*living);
}

// --- blows, and blades that ride ahead

void BulletBlow::OnBindPhysics(int id) {
  if (!OnBeforePhysics(id)) return;
  OnCreatePhxBox(id, BodySize(), BodyCenter(), false);
  GoLogic->SetLayer(CLayerMgr::Bullet);
}

void Bullet11000601::CallStart() {
  BulletBaseEntity::CallStart();
  MoveSpd *= 2;
}

void Bullet11000601::RideAhead() {
  if (!EntityOwn) return;
  const CustomTSTransform& owner = *EntityOwn->transform;
  SetPosition(owner.Position() + owner.Forward() * offset());
  if (TurnsWithOwner()) transform->SetRotation(owner.GetRotation());
}

void Bullet11000601::OnTick() {
  BulletBaseEntity::OnTick();
  if (!isExistAfterDead() && IsGone(EntityOwn.Get())) return DisposeAll();
  if (isFollowOwner()) RideAhead();
}

void Bullet12000401::OnBindPhysics(int id) {
  Bullet11000601::OnBindPhysics(id);
  // Without this, the blade would stay where it was created until its first OnTick().
  if (isFollowOwner()) RideAhead();
}

void Bullet11001001::OnCustomCollisionStay(const CustomTSCollision& col) {
  const Ref<Entity> target(col.EntityAs<Entity>());
  if (!target || !EntityOwn || target == EntityOwn || WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) return;
  const FP now = mWorldMgr->CurTime(), lastHit = target->lastHittedTime;
  const bool ours = target->HittedSrc.Get() == EntityOwn.Get();
  const auto own = hurtTimes.find(target->ID);
  if (now - (ours ? lastHit : triHurtTime) <= triHurtInterval) return;
  if (own != hurtTimes.end() && now - own->second <= triHurtInterval) return;
  // lastHit was read before TrigHurt(), so this keeps the owner's previous hit. The hurt done now
  // goes into hurtTimes.
  if (ours) triHurtTime = lastHit;
  hurtTimes[target->ID] = now;
  TrigHurt(*target);
  EntityOwn->DispatchEvent(EntityEvent::HitTarget, 0, {Ref<BaseEntity>(target)});
}

// --- a wall that holds heroes

void Bullet11002201::OnBindPhysics(int id) {
  OnCreatePhxBox(id, {2, 4, 0.2_fp}, {}, false);
  GoLogic->SetLayer(CLayerMgr::Stone);
}

void Bullet11002201::OnInitialize() {
  BulletBaseEntity::OnInitialize();
  startPush = false;
}

void Bullet11002201::FrameTick() {
  BulletBaseEntity::FrameTick();
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (IsDisposed() || !room) return;
  for (Player* const player : mWorldMgr->GetPlayers()) {
    if (player->IsDeleate() || player->IsDisposed() || player->Position().DistanceTo(Position()) > m_Distance) continue;
    // The offset is taken once, from the first player found within m_Distance, and then serves for
    // all players. With the wall at x 0 and the player at x 1, it is 1; when the wall reaches x 5,
    // the player is put at x 6. Taking it anew in each frame would leave him where he is.
    if (!std::exchange(startPush, true)) offset = player->Position() - Position();
    const TSVector place = Position() + offset;
    // A player whose new place is too near the room's edge or on an occupied cell isn't moved in
    // this frame.
    if (room->IsPosInRoom(place, 2, 2, 2, 2) && room->IsMapPosNothing(room->GetRoomXY(place))) {
      player->SetPosition(place);
    }
  }
}

// --- a bomb that strikes at once

FP Bullet12000301::Radius() const { return RowRange(); }

void Bullet12000301::CallStart() {
  BulletRangeBomb::CallStart();
  enableCol = false;
  TrigEffectInStart();
}

void Bullet12000301::TrigEffectInStart() {
  if (bTriggered || !EntityOwn) return;
  const FP radius = Radius();
  const auto strike = [&](Entity* entity) {
    if (!entity || entity->Position().DistanceTo(Position()) >= radius) return;
    TrigHurt(*entity);
    bTriggered = true;
  };
  Entity* const target = EntityOwn->AttackTarget();
  strike(target);
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (!room) return;
  for (const auto& other : room->GetCurRoomMonsters()) {
    // This loop covers the room's monsters, so a player is struck only as the owner's
    // AttackTarget().
    if (other.Get() != target && !WorldMgr::IsSameTeam(EntityOwn.Get(), other.Get())) strike(other.Get());
  }
  for (const auto& box : room->BoxesWithin(radius, Position())) {
    box->BeHitted(3);
    bTriggered = true;
  }
}

void Bullet12000301::OnTick() {
  BulletRangeBomb::OnTick();
  // If nothing was in range, the flag is still false, and the end is left to the base.
  if (bTriggered) End(BulletEnd::Hit);
}

FP Bullet11000201::Radius() const { return RowRange(); }

void Bullet11000201::CallStart() {
  BulletRangeBomb::CallStart();
  Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  if (target && DataMgr().hittedTime == 0 && target->Position().DistanceTo(Position()) < Radius()) TrigHurt(*target);
}

FP Bullet12000101::Radius() const { return RowRange(); }

void Bullet12000101::CallStart() {
  BulletRangeBomb::CallStart();
  enableCol = false;
}

void Bullet12000101::OnTick() {
  BulletRangeBomb::OnTick();
  // exchange() returns the old value, so the strike comes on the first tick and isn't repeated.
  if (std::exchange(isTrig, true)) return;
  // The bomb's own height doesn't count: with a bomb at height 3 and a radius of 2, a player on
  // the ground right below is at distance 0 and is hurt.
  const TSVector ground{Position().x, 0, Position().z};
  for (Player* const player : mWorldMgr->GetPlayers()) {
    if (player->Position().DistanceTo(ground) < Radius()) TrigHurt(*player);
  }
}

void Bullet13002401::OnBindPhysics(int id) {
  OnCreatePhxBox(id, {4, 2, 4}, {}, false);
  GoLogic->SetLayer(CLayerMgr::Bullet);
}

void Bullet13002401::MoveReverse() { transform->Rotate({0, 180, 0}); }

// --- a lob

void Bullet11002001::OnBindPhysics(int id) {
  BulletBaseEntity::OnBindPhysics(id);
  Aim();
}

void Bullet11002001::Aim() {
  const TSVector at = Position();
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  const TSVector goal = target ? target->Position() : at;
  m_StartPos = {at.x, at.z};
  m_TargetPos = {goal.x, goal.z};
  // Without a target, the goal is the bullet's own place. The direction is then zero, and
  // FrameTick() lands the bullet at once.
  m_Dir = TSVector{goal.x - at.x, 0, goal.z - at.z}.Normalized();
  const FP d = (m_TargetPos - m_StartPos).Length();
  ComputerAB({d / 2, m_ParabolaVertex()}, {d, 0});
  if (at.y == 0) SetPosition({at.x, 0.1_fp, at.z});
}

// The height is 0 at the start, and takes both points.
void Bullet11002001::ComputerAB(TSVector2 point1, TSVector2 point2) {
  const auto [x1, y1] = point1;
  const auto [x2, y2] = point2;
  // Solves y = A*x*x + B*x for both points. For (5, 4) and (10, 0), d is 5 * 10 * -5 = -250, A is
  // 40 / -250 = -0.16 and B is -400 / -250 = 1.6. If an x is 0 or both are equal, d is 0, and A
  // and B become 0 instead of dividing by it.
  const FP d = x1 * x2 * (x1 - x2);
  m_A = d == 0 ? FP(0) : (y1 * x2 - y2 * x1) / d;
  m_B = d == 0 ? FP(0) : (y2 * x1 * x1 - y1 * x2 * x2) / d;
}

void Bullet11002001::FrameTick() {
  // Landing or running out of time may end the bullet halfway, and its members are still used
  // below.
  const Ref<BulletBaseEntity> keep(this);
  if (m_AllowMove) {
    const TSVector at = Position() + m_Dir * MoveSpd / 15;
    const FP height = ComputerY((TSVector2{at.x, at.z} - m_StartPos).Length());
    SetPosition({at.x, height, at.z});
    // The bullet lands on the first step past the goal and isn't pulled back to it. With a goal 10
    // away and steps of 0.6, step 16 is at 9.6 and still in the air, and step 17 lands at 10.2.
    if (height < 0 || m_Dir == TSVector::zero) Land();
  } else if (mWorldMgr->CurTime() > m_LiveTime) {
    End(BulletEnd::Time);
  }
  TickDeadDelay();
  BaseEntity::FrameTick();
}

void Bullet11002001::Land() {
  m_AllowMove = false;
  SetPosition({Position().x, m_StopY, Position().z});
  // liveTime counts from the landing, not from the shot.
  m_LiveTime = mWorldMgr->CurTime() + liveTime;
  OnLanded();
}

void Bullet11002001::OnLanded() {
  // If the follow-up bullet can't be fired, this one lies there until m_LiveTime.
  if (FireOfOwner(11002002, Position(), transform->GetRotation())) End(BulletEnd::Hit);
}

// --- a curve

BezierCurve::BezierCurve(TSVector2 start, TSVector2 end, FP aside, TSVector forward) {
  TSVector2 n = (end - start).Normalized();
  // If start and end are the same place, the bullet's own forward direction gives the line.
  if (n == TSVector2{}) n = TSVector2{forward.x, forward.z}.Normalized();
  // A unit vector at right angles to n, without dividing by a zero n.y. For n = (0.6, 0.8), (1,
  // -0.75) becomes (0.8, -0.6). From (0, 0) to (6, 8) with aside 2, the middle point is then (4.6,
  // 2.8).
  const TSVector2 side = n.y == 0 ? TSVector2{0, -n.x} : TSVector2{1, -n.x / n.y}.Normalized();
  m_Points = {start, start + (end - start) * 0.5_fp + side * aside, end};
}

// Adds up the two legs through the middle point, which is the curve's own length only if it is
// straight, and more otherwise.
FP BezierCurve::Length() const { return (m_Points[1] - m_Points[0]).Length() + (m_Points[2] - m_Points[1]).Length(); }

TSVector BezierCurve::GetPointFromBezierCurve(FP t) const {
  t = Clamp(t, 0, 1);
  const FP rest = 1 - t;
  // The weights add up to 1. At t = 0.5 they are 0.25, 0.5 and 0.25, so the curve swings out by
  // only half of aside.
  const TSVector2 b = m_Points[0] * (rest * rest) + m_Points[1] * (2 * t * rest) + m_Points[2] * (t * t);
  return {b.x, 1, b.y};
}

void Bullet11002101::OnInitialize() {
  BulletBaseEntity::OnInitialize();
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  const TSVector at = Position(), goal = target ? target->Position() : at + transform->Forward() * 10;
  const FP aside = RandomMgr::Get().Range(-m_CurRang, m_CurRang);
  curve = BezierCurve({at.x, at.z}, {goal.x, goal.z}, aside, transform->Forward());
  // Half the time the row's speed would need: 12 metres at speed 6 take 1 second.
  m_MaxMoveTime = curve.Length() / MoveSpd / 2;  // its row's speed holds behind the curve only
  m_MoveDir = transform->Forward();
  m_Timer = mWorldMgr->CurTime();
  m_MoveReverse = false;
}

void Bullet11002101::FrameTick() {
  if (!m_MoveReverse && !IsDisposed()) {
    const FP passed = mWorldMgr->CurTime() - m_Timer;
    if (m_MaxMoveTime > passed) {
      const TSVector next = curve.GetPointFromBezierCurve(passed / m_MaxMoveTime);
      // The rotation must come before SetPosition(), while next - Position() is still the way
      // ahead.
      transform->SetRotation(Rotation::Facing(next - Position(), transform->GetRotation()));
      MoveMgr().Init(*this);
      SetPosition(next);
    } else {
      if (m_MaxMoveTime > 0) {
        m_MoveDir = (curve.GetPointFromBezierCurve(1) - Position()).Normalized();
        // Marks the direction as set, and keeps the curve branch closed. Otherwise the direction
        // would be taken anew in each frame, and the bullet would turn back to the curve's end
        // after passing it.
        m_MaxMoveTime = 0;
      }
      SetPosition(Position() + m_MoveDir * MoveSpd / 15);
    }
  }
  BulletBaseEntity::FrameTick();
}

void Bullet11002101::OnMove() {
  // Until the bullet is thrown back, FrameTick() places it, and the base's movement would come on
  // top.
  if (m_MoveReverse) BulletBaseEntity::OnMove();
}

void Bullet11002101::MoveReverse() {
  BulletBaseEntity::MoveReverse();
  m_MoveReverse = true;
}

// --- bullets that split, and that weave

void Bullet15000303::OnAwaked() {
  BulletBaseEntity::OnAwaked();
  // Returns before MoveCurve is set, so a bullet without a target isn't made to weave here.
  if (!EntityOwn || !EntityOwn->AttackTarget()) return Diagnostic::Error("Bullet15000303=>atktarget is null");
  MoveCurve = true;
  actualAngle = transform->GetAngle();
  rotPositive = -rotPositive;
  curAngle = midAngle = 0;
  targetAngle = midAngle + rotPositive * offsetAngle();
}

void Bullet15000303::OnTick() {
  BulletBaseEntity::OnTick();
  if (!enableToMove || !MoveCurve) {
    if (IsGone(EntityOwn.Get())) DisposeAll();
    return;
  }
  // With an offsetAngle() of 30 and a deltaAngle() of 10, curAngle goes 10, 20, 30, 40. The next
  // tick finds 40 beyond 30, sets it back to 30, turns the target to -30 and goes on with 20.
  if (Abs(curAngle) > Abs(targetAngle)) {
    rotPositive = -rotPositive;
    curAngle = targetAngle;
    targetAngle = midAngle + rotPositive * offsetAngle();
  }
  curAngle += rotPositive * deltaAngle();
  Rotate(curAngle + actualAngle);
}

void Bullet15000303::Rotate(FP angle) {
  SetDir(angle);
  transform->SetRotation(Rotation::Euler(0, angle, 0));
}

void Bullet15000303::MoveReverse() {
  // Otherwise the next OnTick() would overwrite the reversed direction with the weave.
  MoveCurve = false;
  curAngle += 180;
  Rotate(curAngle + actualAngle);
}

// --- beams that meet the ground

FP BulletGroundBeam::PitchTo(FP reach) const { return reach > 0 ? 180 * Atan(LaunchHeight() / reach) / pi : FP(90); }

TSVector BulletGroundBeam::GroundPoint(FP yaw, FP length, FP lift) const {
  return Position() + TSVector{Sin(yaw) * length, lift, Cos(yaw) * length};
}

void BulletGroundBeam::Point(FP pitch, FP yaw) {
  eulerAngle = {pitch, yaw, 0};
  transform->SetRotation(Rotation::Euler(pitch, yaw, 0));
}

Ref<PureEffectEntity> BulletGroundBeam::CreateEffect(std::string path) {
  return mWorldMgr->CreateEffect<PureEffectEntity>({.effPath = std::move(path), .caller = EntityOwn.Get()});
}

void BulletGroundBeam::PlaceEffects(TSVector end, FP beforeWall) {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (!room) return;
  const auto [x, y] = room->GetRoomXY(end);
  // With a RoomWidth() of 20, x from 1 to 19 counts as inside. Beyond that, the effects go to the
  // first segment's far end, less beforeWall: with a height of 8 and 0.2, that is 3.8 ahead of its
  // centre.
  if (x < 1 || x > room->RoomWidth() - 1 || y < 1 || y > room->RoomHeight() - 1) {
    if (GetSubBullets().empty()) return;
    const BulletSubLaser& segment = *GetSubBullets()[0];
    end = segment.Position() + segment.transform->Forward() * (segment.height / 2 - beforeWall);
  }
  if (sparkEffect) sparkEffect->SetPosition(end);
  if (!markEffect) return;
  markEffect->SetPosition(end);
  if (!markEffect->IsActive) markEffect->SetActive(true);
}

void BulletGroundBeam::OnDispose() {
  BulletLaser::OnDispose();
  if (const auto spark = std::exchange(sparkEffect, nullptr)) spark->DisposeAll();
  const auto mark = std::exchange(markEffect, nullptr);
  if (!mark) return;
  if (IsTakenAway()) return mark->DisposeAll();
  // The mark outlasts the beam by 1.5 seconds. The lambda holds the mark itself and not the beam,
  // which may be gone by then.
  mTimerSys->AddDelayToTrrgger([mark](FP) { mark->DisposeAll(); }, 1.5_fp);
}

void BulletGroundBeam::LetGo() {
  // Gives up the references without disposing the effects, so a later OnDispose() finds none.
  sparkEffect = markEffect = nullptr;
  BulletLaser::LetGo();
}

void Bullet15000201::LoadEffect() {
  sparkEffect = CreateEffect("Prefab/Monster/Bullet/Boss_150002_01_Boom");
  markEffect = CreateEffect("Prefab/Monster/Bullet/Boss_150002_01_Crack");
}

void Bullet15000201::OnAwaked() {
  BulletGroundBeam::OnAwaked();
  LoadEffect();
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  if (!target) return Diagnostic::Error("Bullet15000201=>atktarget is null");
  // Aims 3 beyond the target, and never steeper than the start. With a launch height of 3 and a
  // target 3 away, the reach is 6 and the pitch about 26.6 degrees.
  targetAngle = Min(PitchTo(EntityOwn->Position().DistanceTo(target->Position()) + 3), startAngle);
  curAngle = startAngle;
  eulerAngle = {startAngle, transform->GetAngle(), 0};
  // At least one logic frame is assumed, so a liveTime of 0 doesn't divide by zero.
  deltaAngle = (startAngle - targetAngle) / Max(liveTime, LogicFrameDeltaFP);
}

void Bullet15000201::OnTick() {
  BulletGroundBeam::OnTick();
  const FP yaw = transform->GetAngle();
  curAngle -= deltaAngle * LogicFrameDeltaFP;
  if (curAngle <= targetAngle) return;
  Point(curAngle, yaw);
  // The flatter the beam, the farther the point: with a launch height of 3, it is 2.9 away at 45
  // degrees and moves outwards as curAngle falls.
  endPos = GroundPoint(yaw, LaunchHeight() / Tan(curAngle) - 0.1_fp, 0.1_fp);
  if (sparkEffect && markEffect) PlaceEffects(endPos, 0.2_fpf);
}

void BulletSweepingBeam::OnAwaked() {
  BulletGroundBeam::OnAwaked();
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  if (!target) return Diagnostic::Error("Bullet{0}=>atktarget is null", IDType);
  midAngle = transform->GetAngle();
  // Sweeps from one side to the other at a fixed pitch. With an offsetAngle of 30 and a liveTime
  // of 2, it goes from 30 below midAngle to 30 above it, at 30 a second.
  angle = midAngle - sweep.offsetAngle;
  distance = EntityOwn->Position().DistanceTo(target->Position()) + sweep.beyond;
  targetAngle = PitchTo(distance);
  Point(targetAngle, angle);
  deltaAngle = sweep.offsetAngle * 2 / Max(liveTime, LogicFrameDeltaFP);
}

void BulletSweepingBeam::OnTick() {
  BulletGroundBeam::OnTick();
  angle += deltaAngle * LogicFrameDeltaFP;
  if (angle >= midAngle + sweep.offsetAngle) return;
  Point(targetAngle, angle);
  PlaceEffects(GroundPoint(angle, distance, 0.2_fp), sweep.beforeWall);
}

// --- for heroes

void HeroBullet::OnCustomCollisionEnter(const CustomTSCollision& col) {
  if (!CanTouch()) return;
  const Ref<BaseEntity> body(col.Entity());
  auto* const living = dynamic_cast<Entity*>(body.Get());
  if (living && living != EntityOwn.Get() && !WorldMgr::IsSameTeam(EntityOwn.Get(), living)) {
    const bool ofHero = EntityOwn && EntityOwn->TypeEntity == ETypeEntity::Hero;
    // A hero's bullet hurts any enemy it touches. Another's hurts only heroes and merely plays the
    // hit effect on the rest, but both go on to EndOnTouched().
    ofHero || living->TypeEntity == ETypeEntity::Hero ? TrigHurt(*living) : PlayHitEffect(*living);
    EndOnTouched(*living);
  } else if (CheckHitWall(body.Get()) && !body->ReboundBullet && !MoveMgr().HasDestTarget()) {
    EndTarget = nullptr;
    EndTargetNotEntity = body;
    CallReachWall(true, true, true);
  }
  // Sent for each touch that passes CanTouch(), even if nothing was hurt or the bullet has just
  // ended.
  GameMgr::DispatchEvent(EntityEvent::Entity_OnCustomCollisionEnter, ID, {col.gameObject});
}
