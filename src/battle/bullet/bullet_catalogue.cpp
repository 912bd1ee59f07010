#include "battle/world/entity_classes.h"

void ListWeaponBullets(EntityClasses& classes);

void ListBullets(EntityClasses& classes) { ListWeaponBullets(classes); }
