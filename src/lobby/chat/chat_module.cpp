#include "lobby/chat/chat_module.h"

#include <algorithm>

#include "core/log/diagnostic.h"
#include "lobby/chat/chat_text.h"
#include "lobby/friend/friend_module.h"
#include "net/proto_controller.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"

using enum E_MSG_ID;
using Notifications = N::Mode_Friend;

void Chat_Module::OnCreate() { ProtoController::addRecvCallback(E_MSG_ID_PUSH_FRIEND_MSG, this, &Chat_Module::OnPush); }

// --- messages

bool Chat_Module::TrySend(int64_t friendID, const std::string& typed) {
  constexpr int longest = 50;       // UTF-16 characters
  constexpr double interval = 5.0;  // s
  const auto refuse = [](std::string why) {
    FloatTipsManager::Show(std::move(why));
    return false;
  };
  double& last = GetModuleData().lastSendMsgTime;
  const std::string content = ChatText::ForServer(typed);
  if (content.empty()) return refuse("请输入信息");
  if (ToUtf16(content).size() > longest) return refuse(Format("字数超过限制{0}字", longest));
  if (Time::RealNow() - last < interval) return refuse("发送消息过于频繁，请稍后再试");
  if (friendID <= 0 || !SendFriendMsgReq(friendID, typed)) return false;
  last = Time::RealNow();
  return true;
}

bool Chat_Module::SendFriendMsgReq(int64_t friendID, const std::string& typed) {
  const TSimpleProfile* const friendData = Friend_Module::GetModule().GetFriendDataByUin(friendID);
  if (!friendData) {
    Diagnostic::Error("[Chat_Module] SendFriendMsgReq=>friendData is null");
    return false;
  }
  const auto request = Make<TMsgReqSendMsg>();
  request->uin = friendID;
  request->sCont = ChatText::ForServer(typed);
  request->iZoneID = friendData->iZoneID;
  request->eOpenPlatType = friendData->eOpenPlatType;
  ProtoController::SendRequest(E_MSG_ID_SEND_FRIEND_MSG, request, this, &Chat_Module::OnSent, typed,
                               OnRefusal::PassReply);
  return true;
}

void Chat_Module::OnSent(const TMsgReqSendMsg& request, const Ref<TMsgResSendMsg>& answer, std::string typed) {
  if (answer && answer->iRet == 0) return AddMsgConts(answer->uin, answer->vstMsgCont);
  GetModuleData().unsent[request.uin] = std::move(typed);
  CUIFrame::SendNotification(Notifications::Friend_UpdateChatContent);
  if (!answer) return;
  ProtoErrorTip::ShowTips(answer->iRet);
  Friend_Module::GetModule().SendGetFriendListReq();  // the friendship may have ended
}

void Chat_Module::SendGetFirendMsgReq(int64_t uin) {
  const auto request = Make<TMsgReqGetMsg>();
  request->uin = uin;
  request->iGetNo = 50;  // messages at most
  ProtoController::SendRequest(E_MSG_ID_GET_FRIEND_MSG, request, this, &Chat_Module::OnMessages);
}

void Chat_Module::OnMessages(const TMsgReqGetMsg&, const Ref<TMsgResGetMsg>& answer) {
  if (answer) AddMsgConts(answer->uin, answer->vstMsgCont);
}

// Each reply has the conversation from its start, and not only new messages. So this replaces the old one.
void Chat_Module::AddMsgConts(int64_t friendID, const Records<TMsgCont>& messages) {
  GetModuleData().FriendChatContDic[friendID] = messages;
  CUIFrame::SendNotification(Notifications::Friend_UpdateChatContent);
}

void Chat_Module::OnPush(const Ref<TMsgNotifyFriendMsg>& push) {
  if (push) CUIFrame::SendNotification(Notifications::Friend_FriendMsgPush, push);
}

const Records<TMsgCont>& Chat_Module::GetChatDataByID(int64_t id) {
  static const Records<TMsgCont> none;
  const auto& all = GetModuleData().FriendChatContDic;
  const auto found = all.find(id);
  return found == all.end() ? none : found->second;
}

void Chat_Module::KeepOnly(const Records<TSimpleProfile>& friends) {
  const auto isOver = [&](const auto& conversation) {
    return std::ranges::none_of(friends, [&](const auto& one) { return one->uUin == conversation.first; });
  };
  ModuleData& data = GetModuleData();
  std::erase_if(data.FriendChatContDic, isOver);
  std::erase_if(data.FriendChatRedpointDic, isOver);
  std::erase_if(data.unsent, isOver);
  data.bHasUnread = !data.FriendChatRedpointDic.empty();
}

// --- unread messages

void Chat_Module::SendGetMsgRedPoint(int64_t uin) {
  const auto request = Make<TMsgReqGetMsgRedPoint>();
  request->uin = uin;
  ProtoController::SendRequest(E_MSG_ID_GET_MSG_RED_POINT, request, this, &Chat_Module::OnRedPoint);
}

void Chat_Module::OnRedPoint(const TMsgReqGetMsgRedPoint&, const Ref<TMsgResGetMsgRedPoint>& answer) {
  if (!answer) return;
  auto& unread = GetModuleData().FriendChatRedpointDic;
  if (const auto& marks = answer->vstMsgRedPoint; !marks.empty()) unread[marks.front()->uin] = marks;
  GetModuleData().bHasUnread = !unread.empty();
  CUIFrame::SendNotification(Notifications::Friend_FriendRedpoint);
}

void Chat_Module::SendDelMsgRedPoint(int64_t uin) {
  auto& unread = GetModuleData().FriendChatRedpointDic;
  unread.erase(uin);
  GetModuleData().bHasUnread = !unread.empty();
  const auto request = Make<TMsgReqDelMsgRedPoint>();
  request->uin = uin;
  ProtoController::SendUnlessPending(E_MSG_ID_DEL_MSG_RED_POINT, request, this, &Chat_Module::OnRedPointDeleted,
                                     OnRefusal::PassReply);  // the player needs no text about a refusal
}

bool Chat_Module::HasUnreadFrom(int64_t id) { return GetModuleData().FriendChatRedpointDic.contains(id); }

Records<TSimpleProfile> Chat_Module::GetSortedFriends() {
  auto friends = Friend_Module::GetModule().GetModuleData().friendList;
  auto& ranks = GetModuleData().sortKeys;
  if (GetModuleData().bEnableToUpdate) {
    for (const auto& one : friends) {
      const auto& messages = GetChatDataByID(one->uUin);
      ranks[one->uUin] = {HasUnreadFrom(one->uUin), messages.empty() ? 0 : messages.back()->time};
    }
  }
  std::ranges::stable_sort(friends, std::greater(), [&](const auto& one) { return ranks[one->uUin]; });
  return friends;
}
