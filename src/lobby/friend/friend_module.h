// The player's friends, and who would like to become one.
#pragma once

#include "core/framework/module.h"
#include "proto/friend.h"
#include "proto/team_room.h"

class Friend_Module : public Module<Friend_Module> {
 public:
  struct ModuleData {
    Records<TSimpleProfile> friendList;  // who is on line first
    Records<TSimpleProfile> applyList;   // who has asked and has no answer yet
    Ref<TMsgResFindUserByUin> FindFriendData;
    bool IsShowTrue = false;     // the window of his room is open, or was when he went into its battle
    bool ShowInviteBtn = false;  // he is in a room, to which he may invite them
  };

  void Refresh();
  void SendGetFriendListReq();
  bool Search(const std::string& typed);  // false: that is no account's number, or his own
  void SendFindUserByUinReq(const Ref<TFriendAccountID>& player);
  void SendApplyForFriendReq(const Ref<TFriendAccountID>& player);
  void SendAgreeForFriendReq(const Ref<TFriendAccountID>& player);
  void SendRefuseForFriendReq(const Ref<TFriendAccountID>& player);
  void SendDeleteFriendReq(int64_t id);
  void SendGetApplyListReq();
  void SendInviteFriendPVPReq(const Ref<TMsgReqInviteFriendPVP>& invitation);

  TSimpleProfile* GetFriendDataByUin(int64_t uin);  // null: he is no friend
  bool IsFoundOneFriend();                          // already
  static Ref<TFriendAccountID> AccountOf(const TSimpleProfile& player);

  // --- nothing here calls these
  void SendGetFriendProfileReq(const Ref<TFriendAccountID>& player);

 private:
  void OnFriends(const TMsgReqGetFriendList&, const Ref<TMsgResGetFriendList>& answer);
  void OnProfile(const TMsgReqGetFriendProfile&, const Ref<TMsgResGetFriendProfile>&) {}
  void OnFound(const TMsgReqFindUserByUin&, const Ref<TMsgResFindUserByUin>& answer);
  void OnApplied(const TMsgReqApplyForFriend&, const Ref<TMsgResApplyForFriend>& answer);
  void OnAgreed(const TMsgReqAgreeForFriend&, const Ref<TMsgResAgreeForFriend>& answer);
  void OnRefused(const TMsgReqRefuseForFriend&, const Ref<TMsgResRefuseForFriend>& answer);
  void OnDeleted(const TMsgReqDeleteFriend&, const Ref<TMsgResDeleteFriend>& answer);
  void OnApplicants(const TMsgReqGetApplyList&, const Ref<TMsgResGetApplyList>& answer);
  void OnInvited(const TMsgReqInviteFriendPVP&, const Ref<TMsgResInviteFriendPVP>& answer);
  void SortFriendList();
  void Answered(int64_t applicant);
};
