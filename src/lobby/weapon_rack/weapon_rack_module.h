// The weapons that the hero carries in the town, and those that wait for him on its rack. The lobby server keeps both:
// it hears of each change, and each town begins as he left the last one.
#pragma once

#include <array>
#include <functional>
#include <vector>

#include "battle/forward.h"
#include "core/framework/module.h"
#include "proto/weapon.h"

class WeaponPlatform_Module : public Module<WeaponPlatform_Module> {
 public:
  enum WeaponPlatformSlotType { None, Slot_1, Slot_2, Slot_3, Slot_4, Slot_5, Slot_Max };

  // Whether the hero's weapons are the player's: only then the server hears of them. Unknown: a new town's hero waits
  // for them. Doubted: the server may know others, and its list is asked for. Changing: they do, in several steps.
  enum class Bar { NoTown, Unknown, Doubted, Changing, Known };

  struct ModuleData {
    std::array<int, Slot_Max> WeaponPlatforms{};  // what lies on each slot; 0: nothing
    Bar bar = Bar::NoTown;
    // The hero's weapons, the last at the end: the server knows one of these. The rack can bring an earlier list back,
    // so none counts any more once it has answered. {{}}: nothing to compare with, what the server has holds.
    std::vector<std::vector<int>> told{{}};
    bool IsGameStart = true;  // no town has come up since the login
    bool areAtHome = false;   // the server may know others: it hears of no run, though he may have them in hand
  };

  void SendQueryWeaponInfoReq();  // a town has come up
  void OnWorldGone();
  void OnEnterFight();                                       // he takes his weapons along
  void OnWeaponChangeInLobby(const std::vector<int>& list);  // the hero's, slot by slot
  void OnHeroChange();                                       // who takes them over
  void Doubt();                                              // the server may have given him others
  void Refresh();  // also in the middle of a town or run: what was lost is said again
  void OnEnter2FriendHome() { UpdateWeaponPlatform(); }
  void OnLeaveFriendHome() { UpdateWeaponPlatform(); }
  void UpdateWeaponPlatform();  // shows what there is by now

  bool OnTriggerWeaponPlatformCondition() const;  // there is a smithy: his weapons may be taken
  bool CheckPlatformIsFullOnMerge();              // it has no place for another one
  void Add2Platform(int slot, int item);
  void SendWeaponPlatPickReq(int slot);  // asks for what lies there

 private:
  bool IsArmed() { return GetModuleData().bar >= Bar::Changing; }
  void OnInfo(const TMsgReqQueryWeaponInfo& request, const Ref<TMsgResQueryWeaponInfo>& answer);
  void OnPicked(const TMsgReqQueryWeaponPlatPick& request, const Ref<TMsgResWeaponPlatPick>& answer, int fightsBefore);
  void SendUpdateWeaponSlot(const std::vector<int>& list);
  void OnUpdated(const TMsgReqUpdateWeaponSlot& request, const Ref<TMsgResUpdateWeaponSlot>& answer);
  void Rearm(std::function<void(Player& hero)> change);
  void OnRearmed(int change, bool isDone);
  void Report(const std::vector<int>& list);
  int lastChange = 0;
  int fights = 0;  // to which he has taken his weapons along
};
