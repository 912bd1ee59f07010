// One attack of an entity that a behaviour tree controls. Initialize() does all of it: the entity takes the attack's
// weapon into its hand, and presses an attack stick once, like a player. This starts the wind-up "AttackPrev", and the
// weapon fires at its end.
#pragma once

#include "battle/forward.h"

class CAttackBase : public Object {
 public:
  // Does nothing if the entity has no target. aimsAtTarget false: the entity attacks straight ahead.
  void Initialize(Entity& entity, int weaponID, bool aimsAtTarget);
};
using CAttack = CAttackBase;  // in the game, all attacks are of this subclass
