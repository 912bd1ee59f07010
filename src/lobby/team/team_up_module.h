// The rooms in which players gather before a battle.
#pragma once

#include "lobby/module.h"
#include "proto/team_room.h"

class TeamUp_Module : public Module<TeamUp_Module> {
 public:
  Ref<TMatchRoomInfo> myRoomInfo;  // none: in no room
  bool IsInTeam() const { return bool(myRoomInfo); }
  void SendWeaponToBattle(const std::vector<Ref<TWeapon>>& weapons);  // what he takes along

 private:
  void OnCreate() override;
  void Forget() override { myRoomInfo = nullptr; }
  void ParserNotifyMatchStartRsp(const Ref<TNotifyPvpMatchStart>& rsp);
};
