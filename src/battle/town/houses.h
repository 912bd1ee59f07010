// The houses, boards, racks and walls of the town. houses.inc has a row for each.
#pragma once

#include "battle/objects/operable.h"

enum CLobbyObjEntityType {  // ids for GetLobbyEntity
  CangKu = 50007,           // the warehouse
  BuildingPROP = 50011,
  BuildingSMITHY = 50012,
  BuildingKITCHEN = 50013,
  WeaponPlatform_1 = 50031,
  WeaponPlatform_2,
  WeaponPlatform_3,
  WeaponPlatform_4,
  WeaponPlatform_5
};

class CLobbyObjEntityBase : public CPlayerOprateEntityBase {
 public:
  FP GetOprateDistance() const override { return reach; }
  void TriggerOprate(Player& player) override;

 protected:
  void OnBindPhysics(int id) override;
  void ReportPress(const Player& player) const;  // the view then opens the window of this object

 private:
  FP reach;  // 0: nobody can use it
};

CLobbyObjEntityBase* GetLobbyEntity(int id);  // null: it doesn't stand in this world

class EntityClasses;
void RegisterTownObjects(EntityClasses& classes);
