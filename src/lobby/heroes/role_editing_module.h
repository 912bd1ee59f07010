// The player's heroes, as the lobby server keeps them: whom he owns, how far each has come, and which one he plays. The
// world of the town and the next battle hear of each change from here, and from nowhere else.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "core/framework/module.h"
#include "proto/role.h"

struct UpgradeData {  // a step of a hero's growth
  int index = 0;      // the stars that he has then
  std::string param;  // what it raises: HPMax, MPMax, ShieldMax, CritMax, Speed%, or nothing
  int value = 0;      // by how much
  std::string desc;
  std::vector<int> costType, costNum;  // items, and how many of each
};

struct Additional_Attributes {  // what all steps reached so far add
  int addHP = 0, addMP = 0, addShield = 0, addCrit = 0;
};

class RoleEditing_Module : public Module<RoleEditing_Module> {
 public:
  static constexpr int ROLE_MAX_LEVEL = 7;            // stars
  static constexpr int firstHeroes[] = {1001, 1101};  // he begins with one of them, and never sees the other
  static constexpr int AWAKEN1ST_UNLOCK_LVL = 5, AWAKEN2ND_UNLOCK_LVL = 7;

  struct ModuleData {
    Ref<TCliRoleInfo> currSelectRole;                      // none before the server has named one
    Records<TCliRoleInfo> rolesInfo;                       // whom he owns
    bool mayHaveRisen = false;                             // an answer was lost: the next list tells
    std::map<int, std::vector<UpgradeData>> upgradeDatas;  // of every hero, by his id
    std::map<int, Additional_Attributes> additionalAttributes;
  };
  const TCliRoleInfo* Find(int hero);  // none: he does not own him
  bool IsSelected(int hero);
  static bool MayChoose();                         // not while he is in a team's room, which he is told
  Additional_Attributes Sum(int hero, int stars);  // what his first steps add

  void Refresh() { SendGetAllRoleReq(); }
  void SendGetAllRoleReq();
  void SendSelectRoleReq(int hero);
  void SendUnlockRoleReq(int hero);
  void SendUpgradeRoleReq(int hero, int upgradelvl);  // by so many stars
  void SendSelectRoleNewbieReq(int hero);             // his first one
  static bool IsAskedAsFirst(int hero);               // and not answered yet

  void AddRoleInfo(Ref<TCliRoleInfo> newInfo);  // in place of what was known of him
  void AddRoleInfo(int newInfoId);              // whom he has just been given
  void UpdateCurrSelectRole();
  void UpdateUpgraded_Attributes(int hero);

  // --- nothing here calls these
  int GetAddtionalHP(int hero) { return GetModuleData().additionalAttributes[hero].addHP; }
  int GetAddtionalMP(int hero) { return GetModuleData().additionalAttributes[hero].addMP; }
  int GetAddtionalShield(int hero) { return GetModuleData().additionalAttributes[hero].addShield; }
  void SendGetRoleInfoReq(int hero);

 private:
  void Forget() override;
  void OnAllRoles(const TMsgReqGetAllRole&, const Ref<TMsgResGetAllRole>& answer);
  void OnRoleInfo(const TMsgReqGetRoleInfo&, const Ref<TMsgResGetRoleInfo>& answer);
  void OnSelected(const TMsgReqSelectRole&, const Ref<TMsgResSelectRole>& answer);
  void OnUnlocked(const TMsgReqUnlockRole&, const Ref<TMsgResUnlockRole>& answer);
  void OnUpgraded(const TMsgReqUpgradeRole&, const Ref<TMsgResUpgradeRole>& answer);
  void OnChosenBefore(const TMsgReqGetAllRole&, const Ref<TMsgResGetAllRole>& answer);
  void OnFirstChosen(const TMsgReqSelectRoleNewBie&, const Ref<TMsgResSelectRoleNewBie>& answer);
  void Select(Ref<TCliRoleInfo> hero);
};
