#include "battle/bullet/lightning_bullet.h"
#include "battle/entity/entity.h"
#include "battle/skill/thunder_link.h"
#include "battle/world/frame_time.h"
#include "battle/world/world_mgr.h"

static constexpr FP secondsBetweenStrikes = 0.1_fpf;

void LightningBullet::OnTick() {
  timeSinceStrike += LogicFrameDeltaFP;
  if (timeSinceStrike < secondsBetweenStrikes) return;
  timeSinceStrike -= secondsBetweenStrikes;
  Strike();
}

// Shows lightning from the bullet to the nearest enemies. Only some of the strikes hurt.
void LightningBullet::Strike() {
  const bool hurts = strikes++ % 5 == 0;  // the first strike, and then each fifth
  if (!EntityOwn) return;
  constexpr std::size_t maxTargets = 4;
  auto targets = mWorldMgr->GetRoundMonstersByPos(Position(), AoeRadius(), nullptr);  // the nearest first
  if (targets.size() > maxTargets) targets.resize(maxTargets);
  constexpr int flash = 4000231;                               // an effect
  const int flashMs = (secondsBetweenStrikes * 1000).Floor();  // until the next strike
  for (const auto& target : targets) {
    CreateThunderLink(*EntityOwn, {.SrcPos = Position(), .DstPos = target->Position()}, flashMs, flash);
  }
  if (!hurts) return;
  for (const auto& target : targets) { mWorldMgr->TrigBulletHurt(*EntityOwn, *target, {.HittedFxID = HitEffect()}); }
}
