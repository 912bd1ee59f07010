/*
 * Gathers the lists of special bullet classes into one EntityClasses registry.
 */
#include "battle/bullet/boss_150006.h"
#include "battle/world/entity_classes.h"

void ListWeaponBullets(EntityClasses& classes);

void ListBullets(EntityClasses& classes) {
  ListWeaponBullets(classes);
  ListBullets150006(classes);
}
