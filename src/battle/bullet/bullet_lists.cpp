#include "battle/world/entity_classes.h"

void RegisterWeaponBullets(EntityClasses& classes);
void RegisterCreatureBullets(EntityClasses& classes);

void RegisterBullets(EntityClasses& classes) {
  RegisterWeaponBullets(classes);
  RegisterCreatureBullets(classes);
}
