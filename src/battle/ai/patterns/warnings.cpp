/*
 * Shows a strip at a place worked out once from the monster's pose, then sets its size while the
 * run waits.
 */
#include "battle/ai/patterns/warnings.h"

#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"

Routine MarkStripAhead::Run() { co_await ShowWarning(); }

Wait MarkStripAhead::ShowWarning() {
  AtEnd("strip", [this] { stripEffect.Hide(); });  // also if a stun prevents the strike
  const CustomTSTransform& at = *Entity->transform;
  stripEffect.Show(at.Position() + at.Forward() * mark.ahead + TSVector{0, 0.2_fp, 0}, at.GetRotation());
  return For(mark.seconds, [this, start = Now()] {
    // After 0.5 s of 2 s, a growing strip has a quarter of its length. Min keeps a late frame from
    // overshooting.
    const FP grownShare = mark.grows ? Min((Now() - start) / mark.seconds, 1) : FP(1);
    stripEffect.SetLineSize({mark.length * grownShare, mark.width});
  });
}
