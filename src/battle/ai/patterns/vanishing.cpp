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
  vanishFlash.ShowForMs(flashMs, Entity->Position());
  LaterInRun(untilCovered, [this] {
    constexpr FP outOfReach = 100;  // m above the floor
    Entity->SetActive(false);       // first, or the player could see the monster up there
    TeleportTo(Entity->Position() + TSVector::up * outOfReach);
  });
}

void VanishAndReturn::ComeBack(TSVector position) {
  TeleportTo(position);
  isAway = false;
  returnFlash.ShowForMs(flashMs, Entity->Position());
  LaterInRun(untilCovered, [this] { Entity->SetActive(true); });
}
