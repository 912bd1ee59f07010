// The rooms in which players gather before a battle.
#pragma once

#include <optional>

#include "lobby/module.h"
#include "proto/team_room.h"

class TeamUp_Module : public Module<TeamUp_Module> {
 public:
  Ref<TMatchRoomInfo> myRoomInfo;  // none: in no room
  bool IsInTeam() const { return bool(myRoomInfo); }
  bool IsCaptain(int64_t uin) const { return myRoomInfo && myRoomInfo->lRoomOwner == uin; }
  static void SendPvpMatchStartReq();

  std::optional<std::vector<Ref<TWeapon>>> weapons;  // what his hero carries in the town; none before the first report
  void SendWeaponToBattle();                         // for the room's next battle, or his own

  void StartAlone();  // a run, with the town's weapons

 private:
  void OnCreate() override;
  void Forget() override {
    myRoomInfo = nullptr;
    weapons = std::nullopt;
  }
  void ParserNotifyMatchStartRsp(const Ref<TNotifyPvpMatchStart>& rsp);
};
