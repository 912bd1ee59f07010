// The houses, boards, racks and walls of the town. What each is made of stands in houses.inc.
#pragma once

#include "battle/objects/operable.h"

enum CLobbyObjEntityType {  // that others look up
  CangKu = 50007,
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
  void TellPress(const Player& player) const;

 private:
  FP reach;
};

CLobbyObjEntityBase* GetLobbyEntity(int id);  // by its config id; none when it doesn't stand there

class EntityClasses;
void ListTownObjects(EntityClasses& classes);
