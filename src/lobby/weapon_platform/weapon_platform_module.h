// The weapons that the player takes along.
#pragma once

#include "lobby/requests.h"

struct WeaponPlatform_Module {
  static void OnEnterFight() { Requests::Make("WeaponPlatform_Module.OnEnterFight"); }
  static void SendQueryWeaponInfoReq() { Requests::Make("WeaponPlatform_Module.SendQueryWeaponInfoReq"); }
};
