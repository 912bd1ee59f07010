// The player's friends, and the applicants: players who have asked to become friends.
#pragma once

#include "core/framework/module.h"
#include "proto/friend.h"
#include "proto/team_room.h"

class Friend_Module : public Module<Friend_Module> {
 public:
  struct ModuleData {
    Records<TSimpleProfile> friendList;        // those in a battle come first, and those who are offline last
    Records<TSimpleProfile> applyList;         // applicants whom the player has neither accepted nor refused
    Ref<TMsgResFindUserByUin> FindFriendData;  // the last player who was found; null: none so far
    bool IsShowTrue = false;                   // written in several places, but nothing reads this
    bool ShowInviteBtn = false;                // the player is in a room, to which he can invite friends

    // The server sends the friends in pages.
    Records<TSimpleProfile> friendsOfPages;  // of the pages that have come so far
    int pageCount = 0;                       // these pages
    double nextPagesTime = 0;                // by Time::RealNow(): until then, only the first page is requested
    int uselessRequests = 0;                 // for later pages: how many in a row have brought no friends
  };

  void OnLogin();  // also after a lost connection
  void Refresh();
  void SendGetFriendListReq();
  bool Search(const std::string& typed);  // by account id. False: not a number, or the player's own id
  void SendFindUserByUinReq(const Ref<TFriendAccountID>& player);
  void SendApplyForFriendReq(const Ref<TFriendAccountID>& player);
  void ApplyWithoutZone(int64_t uin);  // for a player of an unknown zone: searches him first
  void SendAgreeForFriendReq(const Ref<TFriendAccountID>& player);
  void SendRefuseForFriendReq(const Ref<TFriendAccountID>& player);
  void SendDeleteFriendReq(int64_t id);
  void SendGetApplyListReq();
  void RefreshApplicants();  // the same, but the player reads no error
  void SendInviteFriendPVPReq(const Ref<TMsgReqInviteFriendPVP>& invitation);

  TSimpleProfile* GetFriendDataByUin(int64_t uin);  // null: not a friend
  bool IsFoundPlayerFriend();                       // the player in FindFriendData is a friend already
  static Ref<TFriendAccountID> AccountOf(const TSimpleProfile& friendProfile);
  // Requests about an applicant, or about a player who was found, name him without his platform.
  static Ref<TFriendAccountID> StrangerAccountOf(const TSimpleProfile& player);

  // --- nothing here calls these
  void SendGetFriendProfileReq(const Ref<TFriendAccountID>& player);

 private:
  void RequestNextFriends();  // the page behind those that have come
  void OnFriends(const TMsgReqGetFriendList& request, const Ref<TMsgResGetFriendList>& reply);
  void OnProfile(const TMsgReqGetFriendProfile&, const Ref<TMsgResGetFriendProfile>&) {}
  void OnFound(const TMsgReqFindUserByUin&, const Ref<TMsgResFindUserByUin>& reply);
  void OnZoneFound(const TMsgReqFindUserByUin& request, const Ref<TMsgResFindUserByUin>& reply);
  void OnApplied(const TMsgReqApplyForFriend&, const Ref<TMsgResApplyForFriend>& reply);
  void OnAgreed(const TMsgReqAgreeForFriend&, const Ref<TMsgResAgreeForFriend>& reply);
  void OnRefused(const TMsgReqRefuseForFriend&, const Ref<TMsgResRefuseForFriend>& reply);
  void OnDeleted(const TMsgReqDeleteFriend&, const Ref<TMsgResDeleteFriend>& reply);
  void OnApplicants(const TMsgReqGetApplyList&, const Ref<TMsgResGetApplyList>& reply);
  void OnInvited(const TMsgReqInviteFriendPVP&, const Ref<TMsgResInviteFriendPVP>& reply);
  void SortFriendList();
  void RemoveApplicant(int64_t uin);
};
