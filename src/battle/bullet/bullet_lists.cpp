/*
 * Registers the bullet classes of weapons and of creatures in one call, the weapons' first.
 */
#include "battle/world/entity_classes.h"

// Defined in hero_bullets.cpp and creatures/creatures.cpp.
void RegisterWeaponBullets(EntityClasses& classes);
void RegisterCreatureBullets(EntityClasses& classes);

void RegisterBullets(EntityClasses& classes) {
  RegisterWeaponBullets(classes);
  RegisterCreatureBullets(classes);
}
