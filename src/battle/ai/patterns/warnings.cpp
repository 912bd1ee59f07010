#include "battle/ai/patterns/warnings.h"

#include <algorithm>
#include <iterator>

#include "battle/entity/entity.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/physics_objects.h"
#include "shell/events/effects.h"
#include "shell/post.h"

void OpenOrCloseMarkers::Initialize() {
  ActAndWait::Initialize();
  for (const auto& marker : AWarning) {
    if (marker) X2MBridge::Post(LMEvent_Warning{.awrning = marker->BaseEntView, .isTrue = isTrue});
  }
}

void MarkThreePlaces::Initialize() {
  ActAndWait::Initialize();
  const ::Entity* const target = Target();
  if (!target) return;
  const TSVector here = Entity->Position(), way = target->Position() - here;
  const FP shareInReach = Min(Entity->GetAttackRange() / Max(way.Length(), 0.01_fp), 1);
  TSVector first = here + way * shareInReach;
  first.y = 0.05_fp;  // just above the floor
  const TSVector places[] = {first, here + Rotation::Euler(0, -20, 0) * way, here + Rotation::Euler(0, 20, 0) * way};
  for (std::size_t i = 0; i < std::min(AWarning.size(), std::size(places)); ++i) {
    if (!AWarning[i]) continue;
    AWarning[i]->SetPosition(places[i]);
    AWarning[i]->SetActive(true);
  }
}

Routine MarkStripAhead::Run() {
  co_await ShowWarning();
  warningEff.Hide();
}

Wait MarkStripAhead::ShowWarning() {
  warningEff.Hide();
  const CustomTSTransform& at = *Entity->transform;
  warningEff.Show(at.Position() + at.Forward() * mark.ahead + TSVector{0, 0.2_fp, 0}, at.GetRotation());
  return For(mark.seconds, [this, start = Now()] {
    const FP share = mark.grows ? Min((Now() - start) / mark.seconds, 1) : FP(1);
    warningEff.SetLineSize({mark.length * share, mark.width});
  });
}
