// Makes bullets for skills, spells and other bullets. Most weapons make their own.
#pragma once

#include "battle/world/hit.h"

class BulletFactory {
 public:
  struct Args {
    Entity* EntSelf = nullptr;
    Ref<::WeaponData> WeaponData;
    int BulletID = 0;
    TSVector pos;
    FP rota;                       // the heading in degrees
    bool showCreateEffect = true;  // at the muzzle
    bool faceTarget = true;        // see EntityArgs
    int hitEffectID = 0;           // 0: that of the bullet's row
  };
  Ref<BulletBaseEntity> GenerateBullet(const Args& args);
};
using CBulletCreater = BulletFactory;  // old name
