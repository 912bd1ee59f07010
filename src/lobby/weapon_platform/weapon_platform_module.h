// The weapons that the player takes along.
#pragma once

#include "lobby/requests.h"
#include "platform/text.h"

struct WeaponPlatform_Module {
  static void OnEnterFight() { Requests::Make("WeaponPlatform_Module.OnEnterFight"); }
  static void OnWeaponChangeInLobby(std::size_t weapons) {
    Requests::Make(Format("WeaponPlatform_Module.OnWeaponChangeInLobby {0}", weapons));
  }
  static void SendQueryWeaponInfoReq() { Requests::Make("WeaponPlatform_Module.SendQueryWeaponInfoReq"); }
};
