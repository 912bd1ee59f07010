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

FP BulletGroundBeam::PitchTo(FP reach) const { return reach > 0 ? 180 * Atan(LaunchHeight() / reach) / pi : FP(90); }

TSVector BulletGroundBeam::GroundPoint(FP yaw, FP length, FP lift) const {
  return Position() + TSVector{Sin(yaw) * length, lift, Cos(yaw) * length};
}

void BulletGroundBeam::SetAngles(FP pitch, FP yaw) {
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
  if (IsEndedByMap()) return mark->DisposeAll();
  mTimerSys->AddDelayToTrrgger([mark](FP) { mark->DisposeAll(); }, 1.5_fp);
}

void BulletGroundBeam::ReleaseRefs() {
  sparkEffect = markEffect = nullptr;
  BulletLaser::ReleaseRefs();
}

void BulletRunningBeam::LoadEffect() {
  sparkEffect = CreateEffect("Prefab/Monster/Bullet/Boss_150002_01_Boom");
  markEffect = CreateEffect("Prefab/Monster/Bullet/Boss_150002_01_Crack");
}

void BulletRunningBeam::OnAwaked() {
  BulletGroundBeam::OnAwaked();
  LoadEffect();
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  if (!target) return Diagnostic::Error("Bullet15000201=>atktarget is null");
  targetAngle = Min(PitchTo(EntityOwn->Position().DistanceTo(target->Position()) + 3), startAngle);  // 3 m behind it
  curAngle = startAngle;
  eulerAngle = {startAngle, transform->GetAngle(), 0};
  deltaAngle = (startAngle - targetAngle) / Max(liveTime, LogicFrameDeltaFP);
}

void BulletRunningBeam::OnTick() {
  BulletGroundBeam::OnTick();
  const FP yaw = transform->GetAngle();
  curAngle -= deltaAngle * LogicFrameDeltaFP;
  if (curAngle <= targetAngle) return;
  SetAngles(curAngle, yaw);
  endPos = GroundPoint(yaw, LaunchHeight() / Tan(curAngle) - 0.1_fp, 0.1_fp);
  if (sparkEffect && markEffect) PlaceEffects(endPos, 0.2_fpf);
}

void BulletSweepingBeam::OnAwaked() {
  BulletGroundBeam::OnAwaked();
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  if (!target) return Diagnostic::Error("Bullet{0}=>atktarget is null", IDType);
  midAngle = transform->GetAngle();
  angle = midAngle - sweep.offsetAngle;
  distance = EntityOwn->Position().DistanceTo(target->Position()) + sweep.behindTarget;
  targetAngle = PitchTo(distance);
  SetAngles(targetAngle, angle);
  deltaAngle = sweep.offsetAngle * 2 / Max(liveTime, LogicFrameDeltaFP);
}

void BulletSweepingBeam::OnTick() {
  BulletGroundBeam::OnTick();
  angle += deltaAngle * LogicFrameDeltaFP;
  if (angle >= midAngle + sweep.offsetAngle) return;
  SetAngles(targetAngle, angle);
  PlaceEffects(GroundPoint(angle, distance, 0.2_fp), sweep.beforeWall);
}
