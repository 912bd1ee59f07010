/*
 * Tilts boss lasers so that their far end travels over the ground, with a spark and a mark effect
 * at that end. On awaking, a beam derives its angles and turning speed from the distance to its
 * owner's target and its life time. Each tick then advances one angle, pitch to run outward or yaw
 * to sweep, and moves the effects along. Disposal ends the spark at once, but may leave the mark
 * for a while.
 */
#include "battle/bullet/ground_beams.h"

#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"

// From a height of 2.5, a distance of 2.5 gives 45 degrees. Zero or less means straight down,
// which also avoids the division by zero.
FP GroundBeam::PitchTo(FP distance) const { return distance > 0 ? 180 * Atan(LaunchHeight() / distance) / pi : FP(90); }

TSVector GroundBeam::GroundPoint(FP yaw, FP distance, FP lift) const {
  return Position() + TSVector{Sin(yaw) * distance, lift, Cos(yaw) * distance};
}

void GroundBeam::SetAngles(FP pitch, FP yaw) {
  eulerAngle = {pitch, yaw, 0};
  transform->SetRotation(Rotation::Euler(pitch, yaw, 0));
}

Ref<PureEffectEntity> GroundBeam::CreateEffect(std::string path) {
  return mWorldMgr->CreateEffect<PureEffectEntity>({.effPath = std::move(path), .caller = EntityOwn.Get()});
}

void GroundBeam::PlaceEffects(TSVector end, FP beforeWall) {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (!room) return;
  const auto [x, y] = room->GetRoomXY(end);
  // The outermost metre counts as outside too: in a room 20 wide, x = 19.5 is outside.
  const bool isOutside = x < 1 || x > room->RoomWidth() - 1 || y < 1 || y > room->RoomHeight() - 1;
  if (isOutside) {
    // A wall stops the beam earlier. The effects go onto the beam, a little before its end.
    if (GetSubBullets().empty()) return;
    const LaserSegment& segment = *GetSubBullets()[0];  // its position is the middle of the beam
    // With a length of 8 and beforeWall 0.2, this is 3.8 ahead of the middle.
    end = segment.Position() + segment.transform->Forward() * (segment.length / 2 - beforeWall);
  }
  if (sparkEffect) sparkEffect->SetPosition(end);
  if (!markEffect) return;
  markEffect->SetPosition(end);
  if (!markEffect->IsActive) markEffect->SetActive(true);
}

void GroundBeam::OnDispose() {
  LaserBeam::OnDispose();
  // The exchange empties the member first, so a repeated call finds nothing to dispose of.
  if (const auto spark = std::exchange(sparkEffect, nullptr)) spark->DisposeAll();
  const auto mark = std::exchange(markEffect, nullptr);
  if (!mark) return;
  if (IsEndedByMap()) return mark->DisposeAll();
  constexpr FP markSeconds = 1.5_fp;
  // The lambda holds its own reference, so the mark outlives ReleaseRefs().
  mTimerSys->AddDelayToTrrgger([mark](FP) { mark->DisposeAll(); }, markSeconds);
}

void GroundBeam::ReleaseRefs() {
  sparkEffect = markEffect = nullptr;
  LaserBeam::ReleaseRefs();
}

void RunningBeam::LoadEffect() {
  sparkEffect = CreateEffect("Prefab/Monster/Bullet/Boss_150002_01_Boom");
  markEffect = CreateEffect("Prefab/Monster/Bullet/Boss_150002_01_Crack");
}

// A RunningBeam meets the ground near its owner at first, and then runs to a place just behind his target.
void RunningBeam::OnAwaked() {
  GroundBeam::OnAwaked();
  LoadEffect();
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  if (!target) return Diagnostic::Error("Bullet15000201=>atktarget is null");
  constexpr int behindTarget = 3;  // m
  const FP distance = EntityOwn->Position().DistanceTo(target->Position()) + behindTarget;
  constexpr int firstPitch = 60;
  pitch = firstPitch;
  lastPitch = Min(PitchTo(distance), firstPitch);
  eulerAngle = {pitch, transform->GetAngle(), 0};
  // A target 7 m away gives a distance of 10 and a last pitch of about 14, so a life of 2 s needs
  // 23 degrees a second. Max() prevents a division by zero.
  degreesPerSecond = (firstPitch - lastPitch) / Max(liveTime, LogicFrameDeltaFP);
}

void RunningBeam::OnTick() {
  GroundBeam::OnTick();
  const FP yaw = transform->GetAngle();
  pitch -= degreesPerSecond * LogicFrameDeltaFP;
  // From here on, beam and effects stay where the previous tick left them.
  if (pitch <= lastPitch) return;
  SetAngles(pitch, yaw);
  // The effects are a little nearer than the place where the beam meets the ground, and a little above it.
  const TSVector end = GroundPoint(yaw, LaunchHeight() / Tan(pitch) - 0.1_fp, 0.1_fp);
  if (sparkEffect && markEffect) PlaceEffects(end, 0.2_fpf);
}

// A SweepingBeam swings over the ground from the left to the right.
void SweepingBeam::OnAwaked() {
  GroundBeam::OnAwaked();
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  if (!target) return Diagnostic::Error("Bullet{0}=>atktarget is null", IDType);
  middle = transform->GetAngle();
  yaw = middle - sweep.offsetAngle;
  // Distance and pitch stay fixed during the sweep, so the end draws an arc.
  distance = EntityOwn->Position().DistanceTo(target->Position()) + sweep.behindTarget;
  pitch = PitchTo(distance);
  SetAngles(pitch, yaw);
  degreesPerSecond = sweep.offsetAngle * 2 / Max(liveTime, LogicFrameDeltaFP);
}

void SweepingBeam::OnTick() {
  GroundBeam::OnTick();
  yaw += degreesPerSecond * LogicFrameDeltaFP;
  // The yaw isn't wrapped at 360, so a sweep from 320 to 380 compares correctly.
  if (yaw >= middle + sweep.offsetAngle) return;
  SetAngles(pitch, yaw);
  PlaceEffects(GroundPoint(yaw, distance, 0.2_fp), sweep.beforeWall);
}
