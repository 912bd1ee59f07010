#include "battle/ai/patterns/vanishing.h"

#include "battle/entity/entity.h"

void AIBehavior_vanish::Vanish() {
  away = true;
  AtEnd("away", [this, home = Entity->Position()] {  // interrupted while it was gone: it is back where it vanished
    if (!away) return;
    AppearAt({home.x, 0, home.z});
    Entity->SetActive(true);
  });
  LaterInRun(0.28_fp, [this] { AppearAt(Entity->Position() + TSVector::up * 100); });
  Flash(left, false);
}

void AIBehavior_vanish::ComeBack(TSVector position) {
  AppearAt(position);
  away = false;
  Flash(entered, true);
}

void AIBehavior_vanish::Flash(Mark& mark, bool isSeen) {
  mark.Show(Entity->Position(), 1250);
  LaterInRun(0.28_fp, [this, isSeen] { Entity->SetActive(isSeen); });
}
