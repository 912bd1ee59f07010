// A weapon as it is carried: main or not, with a slot for one part.
#pragma once

#include <array>

#include "battle/weapon/weapon_data.h"

enum class ItemQuality { None, White, Green, Blue, Purple, Yellow, Red };
enum class WeaponGroupType { None, MainWeapon, SecondaryWeapon };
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

// The slot. While the weapon is the main one, its part's buff is on the hero.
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

class WeaponNormal : public WeaponData {
 public:
  WeaponNormal(int id, Player& owner);
  ~WeaponNormal() override;

  bool IsMainWeapon = false;
  const Ref<WeaponParts> Part;
  const bool IsTransforWeapon;  // one form of a chain

  int GetTransforSuperiorWeapon() const;
  int GetTransforNextWeapon() const;
  int ComparisonId() const { return IsTransforWeapon ? GetTransforSuperiorWeapon() : ID; }
  static int GetStrengthWeapon(int id);  // 0: it has no stronger form
  static bool HasStrengthWeapon(int id) { return GetStrengthWeapon(id) > 0; }

  WeaponPartErr CheckWeaponPartInstallCond(int partId) const;   // 0 asks to remove
  WeaponPartErr InstallWeaponPart(int partId, bool playSound);  // 0 removes
  void OnWeaponBeMainUse();
  void OnWeaponNoMainUse();
};

// Weapons that make a new one.
struct WeaponComPoseFormula {
  std::vector<int> type, weaponId, needNum;  // a material each
  int targetWeaponId = 0;

  bool Contains(int weaponId) const;
  bool CanComPose(const std::vector<int>& weapons) const;
};
