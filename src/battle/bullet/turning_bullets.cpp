/*
 * Turns bullets in flight and makes further bullets from them. The tracking kinds pick a target
 * and rewrite the heading, each at its own pace. The splitting kinds wait for a time, a distance
 * or an end, then either ask the owner by an event or go to the world's bullet creator with the
 * sub-bullet ID of their row. The start hooks set the clocks, limits and counts that the tick
 * methods compare against, so they must run first.
 */
#include "battle/bullet/turning_bullets.h"

#include <algorithm>
#include <utility>

#include "battle/bullet/bullet_creater.h"
#include "battle/bullet/bullet_move.h"
#include "battle/combat/cells.h"
#include "battle/entity/entity.h"
#include "battle/sync/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"
#include "core/log/diagnostic.h"

void BulletTracker::CallStart() {
  BulletBaseEntity::CallStart();
  // Set back by one interval, so the first turn comes in the first tick after the start time and
  // not 0.2 s later.
  launchTime = mWorldMgr->CurTime() - mChangeDirInterval();
  target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  ableToTrack = true;
}

void BulletTracker::Rotate(FP angle) { transform->SetRotation(Rotation::Euler(0, angle, 0)); }

// Both angles are degrees from 0 to 360. A goal within 90 degrees either way is taken at once,
// otherwise the result lies 90 degrees along the shorter way. From 10 to 200 the ways are 190 and
// 170, so it goes back to -80, which becomes 280; the next call reaches 200.
FP BulletTracker::QuarterTurn(FP from, FP to) {
  // The cap puts exactly 360 into the last quadrant, 3, since the wrap below lets 360 stand.
  const auto quadrant = [](FP angle) { return std::min(angle.Floor() / 90, 3); };
  if (quadrant(from) == quadrant(to)) return to;
  const bool ahead = to > from;
  const FP diff = Abs(to - from), other = 360 - diff;
  if (diff <= 90 || other <= 90) return to;
  const int sign = ahead ? -1 : 1;
  const FP angle = from + (other < diff ? sign : -sign) * 90;
  return angle > 360 ? angle % 360 : angle < 0 ? angle + 360 : angle;
}

void BulletTracker::OnTick() {
  if (!target || !ableToTrack) return;
  const TSVector d = target->Position() - Position();
  if (launchTime + mChangeDirInterval() < mWorldMgr->CurTime()) {
    targetAngle = QuarterTurn(transform->GetAngle(), MathUtils::getAngle(d));
    MoveMgr()._Angle = targetAngle;
    Rotate(targetAngle);
    // Advances by the interval and not to the present time, so late ticks don't shift the rhythm.
    launchTime += mChangeDirInterval();
  }
  // Final until CallStart runs again: once this near, the bullet keeps its heading even if the
  // target moves off.
  if (d.Length() < mStopTrackDistance()) ableToTrack = false;
}

void BulletDivide::OnInitialize() { timmer = WorldMgr::Get()->CurTime() + Divide(); }

void BulletDivide::FrameTick() {
  BulletBaseEntity::FrameTick();
  // The base tick may have disposed of the bullet, so this is checked before it splits.
  if (IsDisposed() || timmer > mWorldMgr->CurTime() || Count >= MaxCount()) return;
  Split();
  timmer = mWorldMgr->CurTime() + Divide();
  Count += 1;
  MoveMgr().Init(*this);
}

// From heading 90 with an offset of 10, the event carries 100 and this bullet goes on at 80. The
// event also carries Count as it was before this split.
void BulletDivide::Split() {
  transform->Rotate({0, offsetAngle, 0});
  AskForSplit();
  transform->Rotate({0, offsetAngle * -2, 0});
}

void BulletDivide::AskForSplit() {
  if (!EntityOwn) return;
  EntityOwn->DispatchEvent(EntityEvent::DivideBullet, 0, {Position(), transform->GetRotation(), Count, EntityOwn});
}

void BulletPellet::CallAwake() {
  BulletBaseEntity::CallAwake();
  // Just one bullet shows the creation effect: index 1 of 3, and also 1 of 4.
  const int n = ChildCount(), middle = (n + 1) / 2 - 1;
  const Entity* const owner = EntityOwn.Get();
  const FP facing = MathUtils::getAngle((owner ? *owner->transform : *transform).Forward());
  for (int i = 0; i < n; ++i) {
    mWorldMgr->BulletCreater().GenerateBullet({.EntSelf = EntityOwn.Get(),
                                               .WeaponData = WeaponData,
                                               .BulletID = WeaponCfg->iSubBulletID,
                                               .pos = Position(),
                                               .rota = facing + i * 10 - 10,
                                               .showCreateEffect = i == middle,
                                               .faceTarget = false,
                                               .hitEffectID = HitEffect()});
  }
}

// --- from one to the next

void BulletThroughTrace::OnThroughEntity(Entity&, bool) {
  TraceTarget = nullptr;
  EndTarget = nullptr;
  // With a maximum of 3, the fourth enemy passed ends the bullet.
  if (++ThroughedTimes > MaxTraceTime()) return CallReachWall(true, true, true);
  AngleStart = MoveMgr()._Angle;
  AngleDest = AngleStart + TotalAngle();
  RangeRadius = RowRange();
  InCurveState = true;
  if (IsOpenInCurveAni()) return;
  Reset();
  ChooseTarget();
}

void BulletThroughTrace::Reset() {
  InCurveState = false;
  CurvePastTime = 0;
}

void BulletThroughTrace::OnTick() {
  if (!IsOpenInCurveAni() || !InCurveState) return;
  CurvePastTime += LogicFrameDeltaFP;
  // Covers the whole angle in 2/3 s, whatever its size: 180 degrees go by at 270 a second. The
  // tick that would overshoot writes no heading, so the swing may stop a little short of
  // AngleDest.
  const FP angle = AngleStart + TotalAngle() * CurvePastTime / 2 * 3;
  const bool turned = angle > AngleDest;
  if (!turned) {
    SetDir(angle);
    transform->SetRotation(Rotation::Euler(0, angle, 0));
    RefreshDir();
  }
  if (!turned && CurvePastTime <= CurveTotalTime) return;
  Reset();
  ChooseTarget();
}

void BulletThroughTrace::ChooseTarget() {
  const auto around = mWorldMgr->GetRoundMonstersByPos(Position(), RangeRadius, nullptr);
  if (around.empty()) {
    TraceTarget = nullptr;
    return;
  }
  // The first found is the fallback, so when all have been chosen before, one is chosen again.
  auto chosen = around.begin();
  if (IsIgnoreHasAttackTarget()) {
    const auto isNew = [this](const Ref<Entity>& e) {
      return std::ranges::find(RecorderAttackEntities, Weak<Entity>(e)) == RecorderAttackEntities.end();
    };
    const auto fresh = std::ranges::find_if(around, isNew);
    if (fresh != around.end()) chosen = fresh;
    RecorderAttackEntities.push_back(*chosen);
  }
  TraceTarget = *chosen;
  TraceTargetList.push_back(*chosen);
}

void BulletThroughTrace::LetGo() {
  RecorderAttackEntities.clear();
  BulletBaseEntity::LetGo();
}

// --- into several

static void FireChild(const BulletBaseEntity& parent, FP heading) {
  Entity* const owner = parent.EntityOwn.Get();
  if (!owner || owner->IsDeleate() || owner->IsDisposed()) return;
  WorldMgr::Get()->BulletCreater().GenerateBullet({.EntSelf = owner,
                                                   .WeaponData = parent.WeaponData,
                                                   .BulletID = parent.WeaponCfg->iSubBulletID,
                                                   .pos = parent.Position(),
                                                   .rota = heading,
                                                   .showCreateEffect = false,
                                                   .faceTarget = false});
}

void BulletMoveSeparate::CallAwake() {
  BulletBaseEntity::CallAwake();
  TimePast = 0;
  LimitSubBulletNum = ChildCount(-1);
  m_nextTargetDis = MoveMgr().CurDis + IntervalDis();
  m_emitBulletTimePast = 0;
}

// Bullets are made only while a window is open. Index returns to 0 only in a frame spent between
// windows; with IntervalDis at 0 there is normally no such frame, and a limited count is then made
// just once.
void BulletMoveSeparate::FrameTick() {
  const Ref<BulletBaseEntity> keep(this);
  BulletBaseEntity::FrameTick();
  if (m_nextTargetDis > MoveMgr().CurDis) {
    m_emitBulletTimePast = 0;
    Index = 0;
    return;
  }
  m_emitBulletTimePast += LogicFrameDeltaFP;
  TimePast += LogicFrameDeltaFP;
  CreateSubBulletsByTime();
  if (m_emitBulletTimePast >= EmitBulletNeedTime()) m_nextTargetDis = MoveMgr().CurDis + IntervalDis();
}

void BulletMoveSeparate::CreateSubBulletsByTime() {
  if (IsEmitAllSubBulletAtSameTime()) {
    // Without a limit this makes one per frame. With a limit of 0 the single call makes nothing,
    // but can still reach the branch that deletes the bullet.
    for (int i = std::max(LimitSubBulletNum, 1); i > 0; --i) CreateOneSubBullet();
  } else if (TimePast >= Interval()) {
    TimePast = 0;
    CreateOneSubBullet();
  }
}

void BulletMoveSeparate::CreateOneSubBullet() {
  if (LimitSubBulletNum < 0 || Index < LimitSubBulletNum) {
    // Index advances even if GenerateSubBullet then declines. Deletion comes with the call after
    // the last bullet: the fourth for a limit of 3.
    GenerateSubBullet(Index++);
  } else if (DestroyOnCreateAllSubBullet()) {
    SetIsDeleate(true);
  }
}

void BulletMoveSeparate::GenerateSubBullet(int index) {
  if (IsDeleate() || IsDisposed() || !EntityOwn) return;
  // The owner's present heading, not this bullet's, so the pattern turns with him. At 30 degrees,
  // RotateAverage adds 0, 30, 60, while DoubleAverage alternates -30 and +30.
  const FP base = EntityOwn->transform->GetAngle();
  switch (AngleType()) {
    case MoveSeparateAngleType::RotateAverage: return FireChild(*this, base + DeltaAngle() * index);
    case MoveSeparateAngleType::DoubleAverage: return FireChild(*this, base + DeltaAngle() * (index % 2 == 1 ? 1 : -1));
  }
}

void BulletSeparateY::OnAwaked() {
  SubBulletNum = ChildCount();
  if (SubBulletNum != 2 && SubBulletNum == WeaponCfg->iSubBulletNum) {
    Diagnostic::Error("注意:目前Y型分裂子弹仅支持2颗子弹 超出该数量显示可能有差异");
  }
}

void BulletSeparateY::OnReachWall(bool showDeadEff) {
  if (!showDeadEff) Separate();
}

void BulletSeparateY::Separate() {
  // The end of the range and OnReachWall can both lead here; only the first call splits.
  if (std::exchange(mSeparated, true)) return;
  const FP base = transform->GetAngle();
  // From heading 90 the first goes to 45 and every other one to 135, so a third would fly along
  // with the second.
  for (int i = 0; i < SubBulletNum; ++i) FireChild(*this, i == 0 ? base - Angle() : base + Angle());
}
