// What the player and his friends write to each other, as the lobby server last sent it.
#pragma once

#include <map>

#include "core/framework/module.h"
#include "proto/friend.h"

class Chat_Module : public Module<Chat_Module> {
 public:
  struct ModuleData {
    std::map<int64_t, Records<TMsgCont>> FriendChatContDic;          // by friend, the newest message last
    std::map<int64_t, Records<TMsgRedPoint>> FriendChatRedpointDic;  // who has written what he has not read yet
    bool bHasUnread = false;
    bool bEnableToUpdate = true;  // false: friends keep their ranks until all conversations are asked for
    std::map<int64_t, std::pair<bool, int64_t>> ranks;  // whether he is unread, and the time of the newest message
    double lastSendMsgTime = -1e9;                      // by Time::Real
    std::map<int64_t, std::string> unsent;              // what he typed for whom, and the server has not taken
  };

  // Sends what he has typed. False: it is no message, or comes too soon, and he reads why.
  bool Write(int64_t friendID, const std::string& typed);

  bool SendFriendMsgReq(int64_t friendID, const std::string& typed);  // false: he is no friend
  void SendGetFirendMsgReq(int64_t uin);
  void SendGetMsgRedPoint(int64_t uin);
  void SendDelMsgRedPoint(int64_t uin);

  const Records<TMsgCont>& GetChatDataByID(int64_t id);
  bool IsUnread(int64_t id);
  Records<TSimpleProfile> FriendsToShow();                // unread ones first, and the latest of them
  void KeepOnly(const Records<TSimpleProfile>& friends);  // of others nothing stays

 private:
  void OnCreate() override;
  void OnSent(const TMsgReqSendMsg& request, const Ref<TMsgResSendMsg>& answer, std::string typed);
  void OnMessages(const TMsgReqGetMsg&, const Ref<TMsgResGetMsg>& answer);
  void OnPush(const Ref<TMsgNotifyFriendMsg>& push);
  void OnRedPoint(const TMsgReqGetMsgRedPoint&, const Ref<TMsgResGetMsgRedPoint>& answer);
  void OnRedPointGone(const TMsgReqDelMsgRedPoint&, const Ref<TMsgResDelMsgRedPoint>&) {}
  void AddMsgConts(int64_t friendID, const Records<TMsgCont>& messages);
};
