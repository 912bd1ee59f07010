// A visit to a friend's home: the town stays, and shows his farm, ranch, showcase and weapons. Nothing there can be
// used until the player is home again: whoever offers something asks TownRun::visitsFriend.
#pragma once

#include "core/framework/module.h"
#include "lobby/friend/friend_module.h"
#include "platform/handler.h"
#include "proto/friend.h"

class FriendVisit_Module : public Module<FriendVisit_Module> {
 public:
  struct ModuleData {
    Ref<TFriendAccountID> host;  // whom he is about to visit
    int64_t awaited = 0;         // whose home he has asked for, until the answer comes or he turns back
    bool InFreindLobby = false;  // from the answer on, and also when it is a refusal
  };

  void AskToVisit(const Ref<TFriendAccountID>& host);  // opens the window that asks him whether he means it
  void SendReqVisitFriend(const Ref<TFriendAccountID>& host);
  void GoHome();  // nothing when he is there
  // Whoever refuses a visit may be no friend any more.
  const Handler<> refresh{&Friend_Module::GetModule(), &Friend_Module::Refresh};

 private:
  void Forget() override;
  void SetVisiting(bool visits);
  void OnVisiting(const TMsgReqVisitFriend&, const Ref<TMsgResVisitFriend>& answer);
};
