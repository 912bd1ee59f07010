// The messages between the player and his friends, as the lobby server last sent them.
#pragma once

#include <map>

#include "core/framework/module.h"
#include "proto/friend.h"

class Chat_Module : public Module<Chat_Module> {
 public:
  struct ModuleData {
    std::map<int64_t, Records<TMsgCont>> FriendChatContDic;          // by friend; the newest message comes last
    std::map<int64_t, Records<TMsgRedPoint>> FriendChatRedpointDic;  // friends with unread messages
    bool bHasUnread = false;
    bool bEnableToUpdate = true;  // false: friends keep their order, until all conversations were requested
    // The order of the friends: those with unread messages first, then by the time of the newest message.
    std::map<int64_t, std::pair<bool, int64_t>> sortKeys;
    double lastSendMsgTime = -1e9;          // s, by Time::Real
    std::map<int64_t, std::string> unsent;  // by friend: the last text that was refused or got no reply
  };

  // Sends what the player has typed. False: it is empty, too long or too soon after the last one, and a tip says so.
  // Also false, but without a tip, if friendID isn't a friend.
  bool TrySend(int64_t friendID, const std::string& typed);

  bool SendFriendMsgReq(int64_t friendID, const std::string& typed);  // false: not a friend
  void SendGetFirendMsgReq(int64_t uin);                              // requests the conversation
  void SendGetMsgRedPoint(int64_t uin);                               // asks whether there are unread messages from him
  void SendDelMsgRedPoint(int64_t uin);                               // the player has read them

  const Records<TMsgCont>& GetChatDataByID(int64_t id);
  bool HasUnreadFrom(int64_t id);
  Records<TSimpleProfile> GetSortedFriends();             // in the order of `sortKeys`
  void KeepOnly(const Records<TSimpleProfile>& friends);  // deletes the conversations with all others

 private:
  void OnCreate() override;
  void OnSent(const TMsgReqSendMsg& request, const Ref<TMsgResSendMsg>& answer, std::string typed);
  void OnMessages(const TMsgReqGetMsg&, const Ref<TMsgResGetMsg>& answer);
  void OnPush(const Ref<TMsgNotifyFriendMsg>& push);
  void OnRedPoint(const TMsgReqGetMsgRedPoint&, const Ref<TMsgResGetMsgRedPoint>& answer);
  void OnRedPointDeleted(const TMsgReqDelMsgRedPoint&, const Ref<TMsgResDelMsgRedPoint>&) {}
  void AddMsgConts(int64_t friendID, const Records<TMsgCont>& messages);
};
