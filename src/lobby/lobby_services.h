// What a battle asks of the lobby's modules: who plays, what he brings along, and where to report. Without them a
// battle runs on the answers given here.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "battle/world/prop_data.h"
#include "lobby/login/login_module.h"
#include "lobby/team/battle_module.h"
#include "proto/forward.h"
#include "proto/tars.h"

class LobbyServices {
 public:
  virtual ~LobbyServices() = default;
  static LobbyServices& Get() { return *current; }
  static void Set(LobbyServices* services) { current = services ? services : &none; }  // before the first battle

  struct Role {
    int iRoleID = 1101, nLvl = 0;
  };
  virtual int64_t Uin() { return Login_Module::Uin; }  // of the account
  virtual Role CurrSelectRole() { return {}; }
  struct RoleChange {
    int role = -1, level = -1;
  };
  virtual RoleChange TakeRoleChange() { return {}; }  // the hero that the current one replaced, told once
  virtual int16_t GetMaxActivedAchiId() { return 0; }
  virtual std::vector<PropData> BagItems() { return {}; }
  virtual std::vector<Ref<TWeapon>> WeaponsSingle() {  // that a single run starts with
    const auto kept = Battle_Module::WeaponsSingle.Get();
    return kept ? kept->vecWeapon : Records<TWeapon>();
  }
  virtual Records<TBaseNpcInfo> NpcFavoInfos() { return {}; }
  virtual std::map<int, Records<TUserTaskInfo>> GetAllTaskInfo() { return {}; }  // by who gave the tasks
  virtual Records<TUserTaskInfo> TaskList() { return {}; }                       // all of the player's

  virtual void SendChangeItemReq(int, int, int, bool, int, int64_t) {}  // id, count, place, discarded, wear, unique id
  virtual void SendReqReportTaskProgress(int, int, int) {}              // desire type, desire, victim
  virtual void CheckReportKillTask(const std::vector<int>&, int) {}     // desires reported, victim
  virtual void OnWeaponChangeInLobby() {}
  virtual bool IsInTeam() { return false; }
  virtual void SendWeaponToBattle() {}

 private:
  static LobbyServices none;
  static inline LobbyServices* current = &none;
};
inline LobbyServices LobbyServices::none;
