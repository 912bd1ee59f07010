#include "battle/ai/patterns/vanishing.h"

#include "battle/entity/entity.h"

void VanishAndReturn::Vanish() {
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

void VanishAndReturn::ComeBack(TSVector position) {
  TeleportTo(position);
  isAway = false;
  Flash(returnFlash, true);
}

void VanishAndReturn::Flash(ReusableEffect& flash, bool isVisibleThen) {
  flash.ShowForMs(1250, Entity->Position());
  LaterInRun(untilCovered, [this, isVisibleThen] { Entity->SetActive(isVisibleThen); });
}
