// The weapons that the hero carries in the town, and the rack where forged weapons wait for him. The lobby server has a
// list of both. The client reports each change to the hero's weapons, so in each new town he gets back those that he
// had in the last one. When a run begins, his weapons are taken off the server's list: he comes home without them.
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

  // Whether the hero in the town has the same weapons as the server's list.
  enum class SyncState {
    NoTown,        // there is no town
    AwaitingList,  // the town is new, and its hero waits for the server's list
    Unconfirmed,   // he had the same, but the server may have changed its list since. Its next list decides
    Changing,      // he is getting the server's weapons, in several steps
    Synced,        // he has the same. Each change of his weapons is reported to the server
  };

  struct ModuleData {
    std::array<int, Slot_Max> WeaponPlatforms{};  // the weapon on each slot of the rack; 0: none
    SyncState syncState = SyncState::NoTown;
    // The lists of his weapons that were reported to the server, the newest one at the end. When the server has
    // confirmed the newest list, only that one is left. Since a report may be lost, the server can have any of these
    // lists. If it has another one, it has changed the list itself, and that list replaces the hero's weapons.
    // {{}}: nothing was reported, so the server's list counts.
    std::vector<std::vector<int>> reported{{}};
    bool IsGameStart = true;  // until the first town after the login is ready
    // The server's list may differ from the hero's weapons. So the next run takes nothing off that list: all weapons on
    // it wait for the hero at home, even if he also has some of them in the run.
    bool keepsServerList = false;
  };

  // --- scenes
  void SendQueryWeaponInfoReq();  // a town has come up
  void OnWorldDestroyed();
  void OnEnterFight();  // the hero takes his weapons into a run
  void OnEnter2FriendHome() { UpdateWeaponPlatform(); }
  void OnLeaveFriendHome() { UpdateWeaponPlatform(); }

  // --- the hero's weapons
  void OnWeaponChangeInLobby(const std::vector<int>& list);  // with the weapon in each of his slots
  void OnHeroChange();                                       // another hero takes them over
  void MarkUnconfirmed();                                    // the server may have changed his weapons
  void Refresh();  // requests both lists, and repeats a report that was lost. In towns and runs

  // --- the rack
  void UpdateWeaponPlatform();                    // shows the weapons on it
  bool OnTriggerWeaponPlatformCondition() const;  // true if there is a smithy: only then the player may take weapons
  bool CheckPlatformIsFullOnMerge();              // true if no slot is left for a forged weapon
  void Add2Platform(int slot, int item);
  void SendWeaponPlatPickReq(int slot);  // the player takes the weapon on this slot

 private:
  // The hero has the server's weapons, or is getting them.
  bool HasServerWeapons() { return GetModuleData().syncState >= SyncState::Changing; }
  void OnInfo(const TMsgReqQueryWeaponInfo& request, const Ref<TMsgResQueryWeaponInfo>& reply);
  void SetRack(const Records<TWeaponPlat>& places);
  // Gives the hero these weapons in place of his own. Empty: he keeps his own.
  void ArmHero(const std::vector<int>& list);
  void OnPicked(const TMsgReqQueryWeaponPlatPick& request, const Ref<TMsgResWeaponPlatPick>& reply, int runsBefore);
  void SendUpdateWeaponSlot(const std::vector<int>& list);
  void OnUpdated(const TMsgReqUpdateWeaponSlot& request, const Ref<TMsgResUpdateWeaponSlot>& reply);
  void ReplaceWeapons(std::function<void(Player& hero)> change);  // runs `change` on the logic core
  void OnWeaponsReplaced(int replaceId, bool isDone);
  void Report(const std::vector<int>& list);  // to the server, unless it knows the list or is about to get it
  int lastReplaceId = 0;  // the number of the last ReplaceWeapons(). The end of an earlier one is ignored
  int runCount = 0;       // runs into which the hero has taken his weapons
};
