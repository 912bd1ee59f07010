// The houses, boards, shelves and walls of the town. houses.inc has a row for each.
#pragma once

#include "battle/objects/operable.h"

enum CLobbyObjEntityType {  // ids for GetLobbyEntity()
  CangKu = 50007,           // the warehouse
  BuildingPROP = 50011,     // the workshop for tools
  BuildingSMITHY = 50012,
  BuildingKITCHEN = 50013,
  WeaponPlatform_1 = 50031,  // the places of the weapon rack: see weapon_rack.h
  WeaponPlatform_2,
  WeaponPlatform_3,
  WeaponPlatform_4,
  WeaponPlatform_5
};

class TownFixture : public UsableObject {
 public:
  FP GetOprateDistance() const override { return reach; }
  void TriggerOprate(Player& player) override;

 protected:
  void OnBindPhysics(int id) override;
  void ReportPress(const Player& player) const;  // the object's view then opens its window

 private:
  FP reach;  // 0: nobody can use the object
};
using CLobbyObjEntityBase = TownFixture;  // old name

TownFixture* GetLobbyEntity(int id);  // null: this world doesn't have the object

class EntityClasses;
void RegisterTownObjects(EntityClasses& classes);
