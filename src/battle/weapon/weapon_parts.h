// The part that a weapon carries: which ones fit, and what it does to the hero while the weapon is the main one.
#pragma once

#include "battle/forward.h"
#include "config/records.h"

enum class ItemQuality { None, White, Green, Blue, Purple, Yellow, Red };
enum class WeaponPartErr {
  None,
  PartIsExist,
  PartNoExist,
  PartNoMatching,
  WeaponNoExist,
  WeaponItemNoFind,
  ConfigErr,
  Succ
};

// A weapon's slot for one part. While the weapon is the main one, the part's buff is on the hero.
class WeaponParts : public Object {
 public:
  bool IsInstall = false;
  int PartId = 0;
  WeaponNormal* BelongWp = nullptr;  // owns the slot
  Row<TItem> ItemConfig;
  Row<TBuff_alone> BuffConfig;
  ItemQuality Quality = ItemQuality::None;

  WeaponPartErr CheckInstallPartIsMatching(int partId) const;
  WeaponPartErr InstallPart(int id);  // ConfigErr: installed, but without a buff
  WeaponPartErr UninstallPart();
  WeaponPartErr InstallWeaponAttr();
  WeaponPartErr UninstallWeaponAttr();

 private:
  WeaponPartErr CheckBuff() const;
};
