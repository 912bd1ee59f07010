// The rooms in which teams gather before a battle: the list of rooms, the player's own room, invitations, and the way
// into a battle. The lobby server decides who is in a room, and this module has its last state. Main thread.
#pragma once

#include <map>
#include <optional>

#include "core/framework/module.h"
#include "core/framework/timer.h"
#include "proto/friend.h"
#include "proto/team_room.h"

class TeamUp_Module : public Module<TeamUp_Module> {
 public:
  static constexpr int OPENSTATUS_PUB = 0, OPENSTATUS_PVT = 1;  // public rooms are in the list, private ones aren't
  struct Invitation {
    Ref<TMsgNotifyInviteFriendPVP> notification;
    double end = 0;  // Time::Real, as are all times below
    int64_t InviterUin() const { return notification->stSimpleProfile->uUin; }
  };
  struct ModuleData {
    Records<TMatchRoomInfo> matchRoomInfoList;
    Ref<TMatchRoomInfo> myQueryRoom;                    // found by its number; null: none
    double nextRefreshTime = 0;                         // from then on, the player may refresh the list again
    std::map<int64_t, double> inviteTimes;              // by the friend's uin: when the player invited him last
    double roomEndTime = 0;                             // when the server closes the player's room; 0: never
    std::vector<Invitation> InviteFriendPVPNotifyList;  // to this player, the oldest first
  };
  static constexpr double invitationSeconds = 20;  // s

  Ref<TMatchRoomInfo> myRoomInfo;  // null: the player is in no room
  bool IsInTeam() const { return bool(myRoomInfo); }
  static bool IsCaptain(int64_t uin, const TMatchRoomInfo* room) { return room && room->lRoomOwner == uin; }
  bool IsCaptain(int64_t uin) const { return IsCaptain(uin, myRoomInfo.Get()); }
  bool IsCaptain_ForSelf() const;
  static std::string GetRoomID(int64_t room);  // as players read it: "000042"

  void SendMatchAddTempTeamReq(int openStatus);  // creates a room
  void SendCancelTempTeamReq(int64_t uin);       // leaves the room, or removes another member, as the captain
  void SendEnterTempTeamReq(int mode, int match, int map, int64_t room, int64_t inviter = 0);
  void SendSetRoomStatusReq(int openStatus);
  void SendPvpMatchStartReq();  // starts the room's battle; only for the captain
  void SendFindMatchRoomReq(int64_t room);
  void SendQueryRoomListReq(int64_t room = 0, int count = 50);
  Records<TMatchRoomInfo> RoomsToShow();  // the list, with myQueryRoom at its beginning
  void RefreshRooms();                    // requests the list, but at most every 4 s
  void Refresh() { SendQueryCurrentRoomReq(); }
  void SendQueryCurrentRoomReq();               // the player's own room. He enters it again if he is in one
  void Invite(const TFriendAccountID& player);  // into the player's room; each friend at most every 5 s
  void SendAcceptJoinRoomReq(bool accept, int64_t inviter);

  std::optional<std::vector<Ref<TWeapon>>> weapons;  // of the hero in the town; empty until the town reports them
  void SendWeaponToBattle();                         // for the next battle, of the room or without a team

  void StartSoloRun();  // starts a run without a team
  // The player has entered the room of a team's battle. He isn't in the team's room of the lobby any more.
  void OnBattleEntered();
  void OnTownLoaded();  // the town has loaded

 private:
  void OnCreate() override;
  void ClearData() override;
  // Null: the player has left his room. dismissTime: when the server closes the room, Unix seconds; 0: never.
  void SetRoom(Ref<TMatchRoomInfo> room, int64_t dismissTime = 0);
  // Returns false, and leaves the room again, if the player is in a battle by now.
  bool ConfirmJoin(const TMatchRoomInfo& room);
  void OnDismissed(Timer&, const TKEventArgs&) { SetRoom(nullptr); }
  void OpenMyRoom();
  void ChangeMemOfMyRoom(int change, const Ref<TMatchRoomMemInfo>& member);
  void RemoveInvitation(Ref<TMsgNotifyInviteFriendPVP> invitation);  // null: all
  static Routine RemoveInvitationLater(Invitation invitation);       // at its end
  void ShowInvitations();

  void OnRoomMade(const TMsgReqPvpMatchAddTempTeam&, const Ref<TMsgResPvpMatchAddTempTeam>& answer);
  void OnRemoved(const TMsgReqCancelPVPMatchTempTeam&, const Ref<TMsgResCancelPVPMatchTempTeam>& answer);
  void OnEntered(const TMsgReqPvpMatchEnterTempTeam&, const Ref<TMsgResPvpMatchEnterTempTeam>& answer);
  void OnDeclined(const TMsgReqCancelPVPMatchTempTeam&, const Ref<TMsgResCancelPVPMatchTempTeam>&) {}
  void OnStatusSet(const TMsgReqSetRoomStatus&, const Ref<TMsgResSetRoomStatus>& answer);
  // Nothing to do: ParserNotifyMatchStartRsp() follows, for all members.
  void OnStarted(const TMsgReqPvpMatchStart&, const Ref<TMsgResPvpMatchStart>&) {}
  void OnRoomFound(const TMsgReqPvpMatchFindRoom&, const Ref<TMsgResPvpMatchFindRoom>& answer);
  void OnList(const TMsgReqPvpMatchQueryRoomList&, const Ref<TMsgResPvpMatchQueryRoomList>& answer);
  void OnCurrentRoom(const TMsgReqQueryCurrentRoom&, const Ref<TMsgResQueryCurrentRoom>& answer);
  void OnReEntered(const TMsgReqReAddTempTeam&, const Ref<TMsgResReAddTempTeam>& answer);
  void OnJoinReply(const TMsgReqAcceptJoinRoom& request, const Ref<TMsgResAcceptJoinRoom>& answer);
  // Before each request to join a room, because the room's battle may start right after the reply.
  void SendWeapons();
  void OnWeaponsSet(const TMsgReqSetWeapon&, const Ref<TMsgResSetWeapon>&) {}
  void OnMemberChange(const Ref<TMsgNotifyPVPMatchTempTeam>& push);
  void OnStatusChange(const Ref<TMsgNotifySetRoomStatus>& push);
  void OnInvited(const Ref<TMsgNotifyInviteFriendPVP>& push);
  void OnInvitationAnswered(const Ref<TNotifyAcceptJoinRoom>& push);
  void ParserNotifyMatchStartRsp(const Ref<TNotifyPvpMatchStart>& rsp);

  Weak<Timer> dismissTimer;
  decltype(weapons) sentWeapons;  // the last ones that were sent to the server
};
