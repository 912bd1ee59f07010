// A part that a weapon carries, such as a scope: which ones fit, and the buff that it gives the hero.
#pragma once

#include "battle/forward.h"
#include "config/records.h"

enum class ItemQuality { None, White, Green, Blue, Purple, Yellow, Red };
// Results of everything that has to do with parts.
enum class WeaponPartErr {
  None,
  PartIsExist,       // the weapon has a part already
  PartNoExist,       // there is none to remove
  PartNoMatching,    // the part doesn't fit
  WeaponNoExist,     // there is no weapon
  WeaponItemNoFind,  // the weapon has no row in the item table, which lists the parts
  ConfigErr,         // the part has no buff
  Succ
};

constexpr int noPart = 0;  // as the part to install: removes the one that the weapon has

// A weapon's slot for one part. The hero has the part's buff while the weapon is the main one.
class WeaponParts : public Object {
 public:
  bool IsInstall = false;             // there is a part
  int PartId = 0;                     // 0: none
  CarriedWeapon* BelongWp = nullptr;  // owns the slot; null once it is gone
  Row<TItem> ItemConfig;              // of the part
  Row<TBuff_alone> BuffConfig;        // null: the part has no buff
  ItemQuality Quality = ItemQuality::None;

  WeaponPartErr CheckInstallPartIsMatching(int partId) const;
  WeaponPartErr InstallPart(int id);    // ConfigErr: installed, but without a buff
  WeaponPartErr UninstallPart();        // ConfigErr: a part without a buff stays
  WeaponPartErr InstallWeaponAttr();    // gives the hero the buff
  WeaponPartErr UninstallWeaponAttr();  // takes the buff away

 private:
  WeaponPartErr CheckBuff() const;
};
