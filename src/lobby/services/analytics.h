#pragma once

#include "lobby/requests.h"
#include "platform/text.h"

// What the player pressed in the town.
enum class QVTrackUITypeEnum {
  Rangeland = 1,
  Farm,
  WareHouse,
  RewardTask,
  WorkShopCook,
  WorkShopWeapon,
  WorkShopProp,
  Shop,
  Achievement,
  Trophy,
  Friend,
  Battle,
  Tumeimei,
  Razeze,
  Pangda,
  Musi,
  Xiaofei,
  Diqi
};

struct VUDEVIzorazo {
  static void TrackUIClick(QVTrackUITypeEnum what) {
    Requests::Make(Format("VUDEVIzorazo.TrackUIClick {0}", int(what)));
  }
  static void TrackLoadOver() { Requests::Make("VUDEVIzorazo.TrackLoadOver"); }
  static void TrackError(const std::string& event, const std::string& reason) {
    Requests::Make("VUDEVIzorazo.TrackError " + event + " " + reason);
  }
  static void TrackCreateRole(int hero) { Requests::Make(Format("VUDEVIzorazo.TrackCreateRole {0}", hero)); }
  static void TrackRoleUse(int hero) { Requests::Make(Format("VUDEVIzorazo.TrackRoleUse {0}", hero)); }
  static void TrackDungeon(int map, bool won, bool team, int count) {
    Requests::Make("VUDEVIzorazo.TrackDungeon " + Run(map, won, team, count));
  }
  static void TrackWeaponUse(int map, bool won, bool team, int count, int weapon) {
    Requests::Make(Format("VUDEVIzorazo.TrackWeaponUse {0} {1}", Run(map, won, team, count), weapon));
  }
  static void TrackDungeonOutput(int item, int count) {
    Requests::Make(Format("VUDEVIzorazo.TrackDungeonOutput {0} {1}", item, count));
  }
  static void TrackDeath(const std::string& hero) { Requests::Make("VUDEVIzorazo.TrackDeath " + hero); }
  static void TrackRevive(const std::string& way) { Requests::Make("VUDEVIzorazo.TrackRevive " + way); }
  static std::string Run(int map, bool won, bool team, int count) {
    return Format("{0} {1} {2} {3}", map, won ? "won" : "lost", team ? "team" : "alone", count);
  }
  static void OnQuitApp() { Requests::Make("VUDEVIzorazo.OnQuitApp"); }
};
