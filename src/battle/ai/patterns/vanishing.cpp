#include "battle/ai/patterns/vanishing.h"

#include "battle/entity/entity.h"

void AIBehavior_vanish::Vanish() {
  isAway = true;
  // If the run is cut short meanwhile, the monster appears where it has vanished.
  AtEnd("away", [this, start = Entity->Position()] {
    if (!isAway) return;
    TeleportTo({start.x, 0, start.z});
    Entity->SetActive(true);
  });
  LaterInRun(untilCovered, [this] {
    constexpr FP outOfReach = 100;  // units above the floor
    TeleportTo(Entity->Position() + TSVector::up * outOfReach);
  });
  Flash(vanishFlash, false);
}

void AIBehavior_vanish::ComeBack(TSVector position) {
  TeleportTo(position);
  isAway = false;
  Flash(returnFlash, true);
}

void AIBehavior_vanish::Flash(ReusableEffect& flash, bool isVisibleThen) {
  flash.ShowForMs(1250, Entity->Position());
  LaterInRun(untilCovered, [this, isVisibleThen] { Entity->SetActive(isVisibleThen); });
}
