// The rooms in which players gather before a battle. The server decides who is in one; here is what it has said last.
#pragma once

#include <map>
#include <optional>

#include "core/framework/module.h"
#include "core/framework/timer.h"
#include "proto/friend.h"
#include "proto/team_room.h"

class TeamUp_Module : public Module<TeamUp_Module> {
 public:
  static constexpr int OPENSTATUS_PUB = 0, OPENSTATUS_PVT = 1;
  struct Invitation {
    Ref<TMsgNotifyInviteFriendPVP> push;
    double end = 0;  // by Time::Real, like the next ones
    int64_t From() const { return push->stSimpleProfile->uUin; }
  };
  struct ModuleData {
    Records<TMatchRoomInfo> matchRoomInfoList;
    Ref<TMatchRoomInfo> myQueryRoom;                    // that was looked for
    double refreshEnd = 0;                              // from when on he may ask for the list again
    std::map<int64_t, double> invited;                  // when he last invited whom
    double dismissEnd = 0;                              // of his room; 0: never
    std::vector<Invitation> InviteFriendPVPNotifyList;  // the oldest first
  };
  static constexpr double invitationLasts = 20;  // s

  Ref<TMatchRoomInfo> myRoomInfo;  // none: in no room
  bool IsInTeam() const { return bool(myRoomInfo); }
  static bool IsCaptain(int64_t uin, const TMatchRoomInfo* room) { return room && room->lRoomOwner == uin; }
  bool IsCaptain(int64_t uin) const { return IsCaptain(uin, myRoomInfo.Get()); }
  bool IsCaptain_ForSelf() const;
  static std::string GetRoomID(int64_t room);  // 000042

  void SendMatchAddTempTeamReq(int openStatus);  // makes a room
  void SendCancelTempTeamReq(int64_t uin);       // himself, or, for the captain, somebody else
  void SendEnterTempTeamReq(int mode, int match, int map, int64_t room, int64_t inviter = 0);
  void SendSetRoomStatusReq(int openStatus);
  void SendPvpMatchStartReq();  // for the captain
  void SendFindMatchRoomReq(int64_t room);
  void SendQueryRoomListReq(int64_t room = 0, int count = 50);
  Records<TMatchRoomInfo> RoomsToShow();  // the one that was looked for first, and once
  void AskForRooms();                     // once in a while, however often he wants to see them
  void Refresh() { SendQueryCurrentRoomReq(); }
  void SendQueryCurrentRoomReq();
  void Invite(const TFriendAccountID& player);  // into his room; not again at once
  void SendAcceptJoinRoomReq(bool accept, int64_t inviter);

  std::optional<std::vector<Ref<TWeapon>>> weapons;  // what his hero carries in the town; none before the first report
  void SendWeaponToBattle();                         // for the room's next battle, or his own

  void StartAlone();       // a run, with the town's weapons
  void OnBattleEntered();  // which takes the place of the room
  void OnTown();           // a new one has come up

 private:
  void OnCreate() override;
  void Forget() override;
  void SetRoom(Ref<TMatchRoomInfo> room, int64_t dismissTime = 0);  // or none; Unix seconds
  bool MayJoin(const TMatchRoomInfo& room);
  void OnDismissed(Timer&, const TKEventArgs&) { SetRoom(nullptr); }
  void OpenMyRoom();
  void ChangeMemOfMyRoom(int change, const Ref<TMatchRoomMemInfo>& member);
  void Drop(Ref<TMsgNotifyInviteFriendPVP> invitation);  // null: all
  static Routine DropLater(Invitation invitation);
  void ShowInvitations();

  void OnRoomMade(const TMsgReqPvpMatchAddTempTeam&, const Ref<TMsgResPvpMatchAddTempTeam>& answer);
  void OnRemoved(const TMsgReqCancelPVPMatchTempTeam&, const Ref<TMsgResCancelPVPMatchTempTeam>& answer);
  void OnEntered(const TMsgReqPvpMatchEnterTempTeam&, const Ref<TMsgResPvpMatchEnterTempTeam>& answer);
  void OnDeclined(const TMsgReqCancelPVPMatchTempTeam&, const Ref<TMsgResCancelPVPMatchTempTeam>&) {}
  void OnStatusSet(const TMsgReqSetRoomStatus&, const Ref<TMsgResSetRoomStatus>& answer);
  void OnStarted(const TMsgReqPvpMatchStart&, const Ref<TMsgResPvpMatchStart>&) {}  // the push brings the battle
  void OnFound(const TMsgReqPvpMatchFindRoom&, const Ref<TMsgResPvpMatchFindRoom>& answer);
  void OnList(const TMsgReqPvpMatchQueryRoomList&, const Ref<TMsgResPvpMatchQueryRoomList>& answer);
  void OnCurrentRoom(const TMsgReqQueryCurrentRoom&, const Ref<TMsgResQueryCurrentRoom>& answer);
  void OnReEntered(const TMsgReqReAddTempTeam&, const Ref<TMsgResReAddTempTeam>& answer);
  void OnAccepted(const TMsgReqAcceptJoinRoom& request, const Ref<TMsgResAcceptJoinRoom>& answer);
  void TellWeapons();  // ahead of each join: the room may set out at once
  void OnWeaponsSet(const TMsgReqSetWeapon&, const Ref<TMsgResSetWeapon>&) {}
  void OnMemberChange(const Ref<TMsgNotifyPVPMatchTempTeam>& push);
  void OnStatusChange(const Ref<TMsgNotifySetRoomStatus>& push);
  void OnInvited(const Ref<TMsgNotifyInviteFriendPVP>& push);
  void OnInvitationAnswered(const Ref<TNotifyAcceptJoinRoom>& push);
  void ParserNotifyMatchStartRsp(const Ref<TNotifyPvpMatchStart>& rsp);

  Weak<Timer> dismissal;
  decltype(weapons) toldWeapons;  // to the server
};
