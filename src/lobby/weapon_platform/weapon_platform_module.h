// The weapons that the player takes along.
#pragma once

#include "lobby/requests.h"
#include "platform/text.h"

// Turns each of three weapon events into a text request named after its method, and keeps no state
// itself.
struct WeaponPlatform_Module {
  static void OnEnterFight() { Requests::Make("WeaponPlatform_Module.OnEnterFight"); }
  static void OnWeaponChangeInLobby(const std::vector<int>& bar) {
    // Only the list's length is passed on, not the ids: {7, 0, 9} gives
    // "WeaponPlatform_Module.OnWeaponChangeInLobby 3".
    Requests::Make(Format("WeaponPlatform_Module.OnWeaponChangeInLobby {0}", bar.size()));
  }
  static void SendQueryWeaponInfoReq() { Requests::Make("WeaponPlatform_Module.SendQueryWeaponInfoReq"); }
};
