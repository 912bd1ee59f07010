// The rooms in which teams gather before a battle: the list of rooms, the player's own room, invitations, and the start
// of a battle. The lobby server decides who is in a room, and this module has the state that it has last sent. A player
// is known by the number of his account: his "uin" or "gid". Main thread.
#pragma once

#include <map>
#include <optional>

#include "core/framework/module.h"
#include "platform/engine/routine.h"
#include "proto/friend.h"
#include "proto/team_room.h"

class TeamUp_Module : public Module<TeamUp_Module> {
 public:
  static constexpr int OPENSTATUS_PUB = 0, OPENSTATUS_PVT = 1;  // public rooms are in the list, private ones aren't
  struct Invitation {
    Ref<TMsgNotifyInviteFriendPVP> notification;
    double end = 0;  // by Time::RealNow(), as all times below
    int64_t InviterUin() const { return notification->stSimpleProfile->uUin; }
  };
  struct ModuleData {
    Records<TMatchRoomInfo> matchRoomInfoList;
    Ref<TMatchRoomInfo> myQueryRoom;                    // that the player has searched for; null: none
    double nextRefreshTime = 0;                         // from then on, the player may refresh the list again
    std::map<int64_t, double> inviteTimes;              // by the friend's uin: when the player invited him last
    double roomEndTime = 0;                             // when the server closes the player's room; 0: never
    std::vector<Invitation> InviteFriendPVPNotifyList;  // to this player, one from each friend
    // Until then, a run waits for the lists that the first town after the login requests. 0: no town has come up yet.
    double firstListsDeadline = 0;
  };
  static constexpr double invitationSeconds = 20;  // s

  Ref<TMatchRoomInfo> myRoomInfo;  // null: the player is in no room
  bool IsInTeam() const { return bool(myRoomInfo); }
  static bool IsCaptain(int64_t uin, const TMatchRoomInfo* room) { return room && room->lRoomOwner == uin; }
  bool IsCaptain(int64_t uin) const { return IsCaptain(uin, myRoomInfo.Get()); }
  bool IsCaptain_ForSelf() const;
  static std::string GetRoomID(int64_t room);  // as players read it: "000042"

  void SendMatchAddTempTeamReq(int openStatus);  // creates a room
  void SendCancelTempTeamReq(int64_t uin);       // the request of the two functions below
  void LeaveRoom();
  void RemoveMember(int64_t uin) { SendCancelTempTeamReq(uin); }          // only the captain can do this
  void SendEnterTempTeamReq(int mode, int match, int map, int64_t room);  // joins a room of the list
  void SendSetRoomStatusReq(int openStatus);
  void SendPvpMatchStartReq();  // starts the room's battle; only for the captain
  void SendFindMatchRoomReq(int64_t room);
  void SendQueryRoomListReq();
  Records<TMatchRoomInfo> RoomsToShow();  // the list, with myQueryRoom at its beginning
  void RefreshRooms();                    // requests the list, but at most every 4 s
  void Refresh() { SendQueryCurrentRoomReq(); }
  void SendQueryCurrentRoomReq();  // the player's own room. If he is still in one, the client enters it again
  void Invite(const TFriendAccountID& player);  // into the player's room; each friend at most every 5 s
  void AcceptInvitation(int64_t inviter) { SendAcceptJoinRoomReq(true, inviter); }
  void RefuseInvitation(int64_t inviter) { SendAcceptJoinRoomReq(false, inviter); }
  void SendAcceptJoinRoomReq(bool accept, int64_t inviter);  // the request of the two functions above

  std::optional<std::vector<Ref<TWeapon>>> weapons;  // of the hero in the town; empty until the town reports them
  void SendWeaponToBattle();                         // the hero takes these weapons into his next battle

  void StartSoloRun();     // starts a run without a team
  void OnBattleEntered();  // the player has entered the battle's room, which ends his room in the lobby
  void OnTownLoaded();

 private:
  void OnCreate() override;
  void ClearData() override;
  // Null: the player has left his room. dismissTime: when the server closes the room, Unix seconds; 0: never.
  void SetRoom(Ref<TMatchRoomInfo> room, int64_t dismissTime = 0);
  void StartDismissTimer(int64_t dismissTime);
  // For a room that the player has joined. If he is in a battle by now, leaves the room again, and returns true.
  bool LeaveAgainIfPlaying(const TMatchRoomInfo& room);
  void OpenMyRoom();
  void ChangeMemOfMyRoom(int change, const Ref<TMatchRoomMemInfo>& member);
  void RemoveInvitation(Ref<TMsgNotifyInviteFriendPVP> invitation);
  void RemoveAllInvitations();
  void ShowInvitations();

  void OnRoomMade(const TMsgReqPvpMatchAddTempTeam&, const Ref<TMsgResPvpMatchAddTempTeam>& reply);
  void OnRemoved(const TMsgReqCancelPVPMatchTempTeam&, const Ref<TMsgResCancelPVPMatchTempTeam>& reply);
  void OnEntered(const TMsgReqPvpMatchEnterTempTeam&, const Ref<TMsgResPvpMatchEnterTempTeam>& reply);
  void OnLeftAgain(const TMsgReqCancelPVPMatchTempTeam&, const Ref<TMsgResCancelPVPMatchTempTeam>&) {}
  void OnStatusSet(const TMsgReqSetRoomStatus&, const Ref<TMsgResSetRoomStatus>& reply);
  // Nothing to do: ParserNotifyMatchStartRsp() follows, for all members.
  void OnStarted(const TMsgReqPvpMatchStart&, const Ref<TMsgResPvpMatchStart>&) {}
  void OnRoomFound(const TMsgReqPvpMatchFindRoom&, const Ref<TMsgResPvpMatchFindRoom>& reply);
  void OnList(const TMsgReqPvpMatchQueryRoomList&, const Ref<TMsgResPvpMatchQueryRoomList>& reply);
  void OnCurrentRoom(const TMsgReqQueryCurrentRoom&, const Ref<TMsgResQueryCurrentRoom>& reply);
  void OnReEntered(const TMsgReqReAddTempTeam&, const Ref<TMsgResReAddTempTeam>& reply);
  void OnJoinReply(const TMsgReqAcceptJoinRoom& request, const Ref<TMsgResAcceptJoinRoom>& reply);
  // Before each request to join a room, because the room's battle may start right after the reply.
  void SendWeapons();
  void OnWeaponsSet(const TMsgReqSetWeapon&, const Ref<TMsgResSetWeapon>&) {}
  void OnMemberChange(const Ref<TMsgNotifyPVPMatchTempTeam>& notification);
  void OnStatusChange(const Ref<TMsgNotifySetRoomStatus>& notification);
  void OnInvited(const Ref<TMsgNotifyInviteFriendPVP>& notification);
  void OnInvitationAnswered(const Ref<TNotifyAcceptJoinRoom>& notification);
  void ParserNotifyMatchStartRsp(const Ref<TNotifyPvpMatchStart>& rsp);

  Ref<RunningRoutine> dismissRoutine;  // ends the room when its time is over
  decltype(weapons) sentWeapons;       // the last ones that were sent to the server
};
