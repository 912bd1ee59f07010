// The player's team room. So far it knows the way from the start of a match into the battle: the lobby server names a
// battle server, the channel to it is connected, and the battle's room is entered.
#pragma once

#include "lobby/module.h"
#include "platform/engine/routine.h"
#include "proto/team_room.h"

class TeamUp_Module : public Module<TeamUp_Module> {
 public:
  Ref<TNotifyPvpMatchStart> pvpMatchStart;  // the last one
  Ref<TMatchRoomInfo> myRoomInfo;           // none: in no room
  int udpConnectTimes = 0;                  // attempts to reach the battle server

 private:
  void OnCreate() override;
  void Forget() override;
  void ParserNotifyMatchStartRsp(const Ref<TNotifyPvpMatchStart>& rsp);
  void OnNotifyMatchStartRsp();
  void CheckConnection();
  Ref<RunningRoutine> nextCheck;
  int question = 0;  // to the player, whether to try again
};
