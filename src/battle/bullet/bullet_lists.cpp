#include "battle/world/entity_classes.h"

void ListWeaponBullets(EntityClasses& classes);
void ListCreatureBullets(EntityClasses& classes);

void ListBullets(EntityClasses& classes) {
  ListWeaponBullets(classes);
  ListCreatureBullets(classes);
}
