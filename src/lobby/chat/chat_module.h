// The messages between the player and his friends, as the lobby server last sent them.
#pragma once

#include <map>

#include "core/framework/module.h"
#include "proto/friend.h"

class Chat_Module : public Module<Chat_Module> {
 public:
  struct ModuleData {
    // The keys of all maps are the accounts of friends.
    std::map<int64_t, Records<TMsgCont>> FriendChatContDic;          // conversations; the newest message comes last
    std::map<int64_t, Records<TMsgRedPoint>> FriendChatRedpointDic;  // has only friends with unread messages
    std::map<int64_t, std::string> unsent;                           // the last text that was refused or got no reply
    bool bHasUnread = false;                                         // there are unread messages
    // False: friends keep their order, until the window of friends has requested all conversations.
    bool bEnableToUpdate = true;
    // By this, friends are sorted, the highest key first: has unread messages, and the time of the newest message.
    std::map<int64_t, std::pair<bool, int64_t>> sortKeys;
    double lastSendMsgTime = -1e9;  // s, by Time::RealNow
  };

  // Sends the text that the player has typed. False: it is empty, too long or too soon after the last one, and a tip
  // says so. Also false, but without a tip, if friendID isn't a friend.
  bool TrySend(int64_t friendID, const std::string& typed);

  bool SendFriendMsgReq(int64_t friendID, const std::string& typed);  // false: not a friend
  void SendGetFirendMsgReq(int64_t uin);                              // requests the conversation with this friend
  void SendGetMsgRedPoint(int64_t uin);  // requests whether there are unread messages from this friend
  void SendDelMsgRedPoint(int64_t uin);  // the player has read the messages of this friend

  const Records<TMsgCont>& GetChatDataByID(int64_t id);  // the conversation; empty: none
  bool HasUnreadFrom(int64_t id);
  Records<TSimpleProfile> GetSortedFriends();
  void RemoveChatsExcept(const Records<TSimpleProfile>& friends);  // forgets everything about others

 private:
  void OnCreate() override;
  void OnSent(const TMsgReqSendMsg& request, const Ref<TMsgResSendMsg>& reply, std::string typed);
  void OnMessages(const TMsgReqGetMsg&, const Ref<TMsgResGetMsg>& reply);
  void OnPush(const Ref<TMsgNotifyFriendMsg>& notification);
  void OnRedPoint(const TMsgReqGetMsgRedPoint&, const Ref<TMsgResGetMsgRedPoint>& reply);
  void OnRedPointDeleted(const TMsgReqDelMsgRedPoint&, const Ref<TMsgResDelMsgRedPoint>&) {}
  void AddMsgConts(int64_t friendID, const Records<TMsgCont>& messages);
};
