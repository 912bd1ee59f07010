#include "battle/bullet/lightning_bullet.h"
#include "battle/entity/entity.h"
#include "battle/skill/thunder_link.h"
#include "battle/world/frame_time.h"
#include "battle/world/world_mgr.h"

void LightningBullet::OnAwaked() { Radius = AoeRadius(); }

void LightningBullet::OnTick() {
  TimePast += LogicFrameDeltaFP;
  if (TimePast < HitInterval()) return;
  TimePast -= HitInterval();
  CheckHurt();
}

void LightningBullet::CheckHurt() {
  const bool hurts = HurtIndex++ % RealHurtInterval() == 0;
  if (!EntityOwn) return;
  auto targets = mWorldMgr->GetRoundMonstersByPos(Position(), Radius, nullptr);
  if (targets.size() > std::size_t(MaxTargetNum())) targets.resize(std::size_t(MaxTargetNum()));
  const int lifeMs = (HitInterval() * 1000).Floor();
  for (const auto& target : targets) {
    CreateThunderLink(*EntityOwn, {.SrcPos = Position(), .DstPos = target->Position()}, lifeMs, LinkFxID());
  }
  if (!hurts) return;
  for (const auto& target : targets) { mWorldMgr->TrigBulletHurt(*EntityOwn, *target, {.HittedFxID = HitEffect()}); }
}
