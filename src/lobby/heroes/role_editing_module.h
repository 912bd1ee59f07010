// The player's heroes ("roles"): which ones he owns, how many stars each has, and which one he plays. The lobby server
// keeps them. This module tells the town and the next battle which hero he plays (BattleContext::iRoleID and nLvl).
#pragma once

#include <map>
#include <string>
#include <vector>

#include "core/framework/module.h"
#include "proto/role.h"

struct UpgradeData {  // what a hero's next star brings and costs
  int index = 0;      // the hero's number of stars after this step
  std::string param;  // the attribute that it raises, such as HPMax; empty: none, or several
  int value = 0;      // how much it adds; CritMax in hundredths of a percent
  std::string desc;
  std::vector<int> costType, costNum;  // item ids, and how many of each
};

struct Additional_Attributes {  // what the stars of a hero add, in the units of UpgradeData::value
  int addHP = 0, addMP = 0, addShield = 0, addCrit = 0;
};

class RoleEditing_Module : public Module<RoleEditing_Module> {
 public:
  static constexpr int ROLE_MAX_LEVEL = 7;            // stars
  static constexpr int firstHeroes[] = {1001, 1101};  // a player begins with one of them, and never sees the other
  static constexpr int AWAKEN1ST_UNLOCK_LVL = 5, AWAKEN2ND_UNLOCK_LVL = 7;  // the stars that unlock two more skills

  struct ModuleData {
    Ref<TCliRoleInfo> currSelectRole;  // the hero that the player plays; null: not known yet
    Records<TCliRoleInfo> rolesInfo;   // the heroes that he owns
    // An upgrade was refused, or got no reply. Only the next list of heroes tells how many stars the hero has.
    bool isUpgradeUnclear = false;
    std::map<int, std::vector<UpgradeData>> upgradeDatas;       // by hero id; also of heroes that he doesn't own
    std::map<int, Additional_Attributes> additionalAttributes;  // by hero id
  };
  const TCliRoleInfo* Find(int hero);  // null: the player doesn't own this hero
  bool IsSelected(int hero);
  static bool CanSwitchHero();  // false in a team's room: then the player also sees a tip
  Additional_Attributes GetStarBonuses(int hero, int stars);

  void Refresh() { SendGetAllRoleReq(); }
  void SendGetAllRoleReq();
  void SendSelectRoleReq(int hero);
  void SendUnlockRoleReq(int hero);                   // buys the hero
  void SendUpgradeRoleReq(int hero, int upgradelvl);  // buys so many stars
  void SendSelectRoleNewbieReq(int hero);             // chooses the first hero of a new player
  static bool IsFirstHeroPending(int hero);           // the player has chosen this first hero, but no reply came yet

  void AddRoleInfo(Ref<TCliRoleInfo> newInfo);  // adds a hero, or replaces his old state
  void AddRoleInfo(int newInfoId);              // adds a hero without stars, which the player has got as a reward
  void UpdateCurrSelectRole();                  // takes over the selected hero's state from rolesInfo
  void UpdateUpgraded_Attributes(int hero);

  // --- nothing here calls these
  int GetAddtionalHP(int hero) { return GetModuleData().additionalAttributes[hero].addHP; }
  int GetAddtionalMP(int hero) { return GetModuleData().additionalAttributes[hero].addMP; }
  int GetAddtionalShield(int hero) { return GetModuleData().additionalAttributes[hero].addShield; }
  void SendGetRoleInfoReq(int hero);

 private:
  void ClearData() override;
  void OnAllRoles(const TMsgReqGetAllRole&, const Ref<TMsgResGetAllRole>& reply);
  void OnRoleInfo(const TMsgReqGetRoleInfo&, const Ref<TMsgResGetRoleInfo>& reply);
  void OnSelected(const TMsgReqSelectRole&, const Ref<TMsgResSelectRole>& reply);
  void OnUnlocked(const TMsgReqUnlockRole&, const Ref<TMsgResUnlockRole>& reply);
  void OnUpgraded(const TMsgReqUpgradeRole&, const Ref<TMsgResUpgradeRole>& reply);
  void OnFirstHeroExists(const TMsgReqGetAllRole&, const Ref<TMsgResGetAllRole>& reply);
  void OnFirstHeroChosen(const TMsgReqSelectRoleNewBie&, const Ref<TMsgResSelectRoleNewBie>& reply);
  void Select(Ref<TCliRoleInfo> hero);
};
