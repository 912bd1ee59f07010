#include "battle/ai/patterns/vanishing.h"

#include "battle/entity/entity.h"

void AIBehavior_vanish::Vanish() {
  isAway = true;
  // If the run is cut short meanwhile, the monster is back where it vanished.
  AtEnd("away", [this, home = Entity->Position()] {
    if (!isAway) return;
    TeleportTo({home.x, 0, home.z});
    Entity->SetActive(true);
  });
  LaterInRun(0.28_fp, [this] { TeleportTo(Entity->Position() + TSVector::up * 100); });  // where nothing hits it
  Flash(vanishFlash, false);
}

void AIBehavior_vanish::ComeBack(TSVector position) {
  TeleportTo(position);
  isAway = false;
  Flash(returnFlash, true);
}

void AIBehavior_vanish::Flash(ReusableEffect& mark, bool isSeen) {
  mark.ShowForMs(1250, Entity->Position());
  LaterInRun(0.28_fp, [this, isSeen] { Entity->SetActive(isSeen); });
}
