// A visit to a friend. The player stays in his town, but it shows the farm, the ranch and the museum of the friend, and
// an empty weapon rack. The player can't use anything there: the things of the town check
// TownContext::isVisitingFriend.
#pragma once

#include "core/framework/module.h"
#include "lobby/friend/friend_module.h"
#include "platform/handler.h"
#include "proto/friend.h"

class FriendVisit_Module : public Module<FriendVisit_Module> {
 public:
  struct ModuleData {
    Ref<TFriendAccountID> host;   // the friend whom the player last chose for a visit
    int64_t requestedHostId = 0;  // the friend whose home was requested. 0: the reply came, or the player went back
    bool InFreindLobby = false;   // true during a visit, from the server's reply on
  };

  void ShowVisitQuestion(const Ref<TFriendAccountID>& host);  // asks the player whether he wants to visit this friend
  void SendReqVisitFriend(const Ref<TFriendAccountID>& host);
  void EndVisit();  // does nothing if there is no visit
  // For ProtoController. Requests the friends again, since a host who refuses a visit may have ended the friendship.
  const Handler<> refresh{&Friend_Module::GetModule(), &Friend_Module::Refresh};

 private:
  void ClearData() override;
  void SetVisiting(bool isVisiting);
  void OnVisiting(const TMsgReqVisitFriend&, const Ref<TMsgResVisitFriend>& reply);
};
