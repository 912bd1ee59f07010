// Makes bullets for skills, spells and other bullets. Most weapons make their own.
#pragma once

#include "battle/world/hit.h"

class CBulletCreater {
 public:
  struct Args {
    Entity* EntSelf = nullptr;
    Ref<::WeaponData> WeaponData;
    int BulletID = 0;
    TSVector pos;
    FP rota;  // heading
    GameBattleElementEnum elemType = GameBattleElementEnum::eNone;
    bool showCreateEffect = true, faceTarget = true;
    int hitEffectID = 0;
  };
  Ref<BulletBaseEntity> GenerateBullet(const Args& args);
};
