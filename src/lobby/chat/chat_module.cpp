/*
 * Keeps the conversations and unread messages of friends in ModuleData and tells the windows about
 * changes. Requests go out through ProtoController, and new data from a reply is stored before
 * CUIFrame sends the notification, so that listeners find it there. TrySend() checks a typed text
 * before SendFriendMsgReq() sends it. If that fails at the server, OnSent() keeps the text in
 * unsent, where the chat panel can take it back into its field. bHasUnread is derived from
 * FriendChatRedpointDic, so code that changes this map must set it again.
 */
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
  constexpr int maxLength = 50;        // UTF-16 characters
  constexpr double minInterval = 5.0;  // s
  const auto refuse = [](std::string tip) {
    FloatTipsManager::Show(std::move(tip));
    return false;
  };
  double& lastTime = GetModuleData().lastSendMsgTime;
  // The checks use the server's form, in which a picture is short: "<sprite=12>" counts as the 5
  // characters of "<s12>", so 10 pictures just fit into the limit of 50.
  const std::string content = ChatText::ForServer(typed);
  if (content.empty()) return refuse("请输入信息");                                                // "type a message"
  if (ToUtf16(content).size() > maxLength) return refuse(Format("字数超过限制{0}字", maxLength));  // "too long"
  if (Time::RealNow() - lastTime < minInterval) return refuse("发送消息过于频繁，请稍后再试");     // "too soon"
  // Passes on the typed form and not content, because SendFriendMsgReq() converts the text itself
  // and needs the original in case it must be shown again.
  if (friendID <= 0 || !SendFriendMsgReq(friendID, typed)) return false;
  // Only a text that was really requested starts the waiting time. A later refusal by the server
  // doesn't reset it.
  lastTime = Time::RealNow();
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
  // The typed text travels along with the request and comes back as the last argument of OnSent(),
  // still with the tags that the input field understands.
  ProtoController::SendRequest(E_MSG_ID_SEND_FRIEND_MSG, request, this, &Chat_Module::OnSent, typed,
                               OnRefusal::CallbackHandlesError);
  return true;
}

void Chat_Module::OnSent(const TMsgReqSendMsg& request, const Ref<TMsgResSendMsg>& reply, std::string typed) {
  if (reply && reply->iRet == 0) return AddMsgConts(reply->uin, reply->vstMsgCont);
  // The account comes from the request, since there may be no reply. The text is stored before the
  // notification, and replaces an earlier one for the same friend.
  GetModuleData().unsent[request.uin] = std::move(typed);
  CUIFrame::SendNotification(Notifications::Friend_UpdateChatContent);
  if (!reply) return;
  ProtoErrorTip::ShowTips(reply->iRet);
  Friend_Module::GetModule().SendGetFriendListReq();  // the friendship may have ended
}

void Chat_Module::SendGetFirendMsgReq(int64_t uin) {
  const auto request = Make<TMsgReqGetMsg>();
  request->uin = uin;
  request->iGetNo = 50;  // messages at most
  ProtoController::SendRequest(E_MSG_ID_GET_FRIEND_MSG, request, this, &Chat_Module::OnMessages);
}

void Chat_Module::OnMessages(const TMsgReqGetMsg&, const Ref<TMsgResGetMsg>& reply) {
  if (reply) AddMsgConts(reply->uin, reply->vstMsgCont);
}

// Each reply has the whole conversation, and not only new messages. So this replaces the old one.
void Chat_Module::AddMsgConts(int64_t friendID, const Records<TMsgCont>& messages) {
  GetModuleData().FriendChatContDic[friendID] = messages;
  CUIFrame::SendNotification(Notifications::Friend_UpdateChatContent);
}

void Chat_Module::OnPush(const Ref<TMsgNotifyFriendMsg>& notification) {
  if (notification) CUIFrame::SendNotification(Notifications::Friend_FriendMsgPush, notification);
}

const Records<TMsgCont>& Chat_Module::GetChatDataByID(int64_t id) {
  // Static, because the method returns a reference, which must outlive the call. A reference to a
  // found conversation lasts until RemoveChatsExcept() erases it, and AddMsgConts() changes what
  // it shows.
  static const Records<TMsgCont> noMessages;
  const auto& conversations = GetModuleData().FriendChatContDic;
  const auto found = conversations.find(id);
  return found == conversations.end() ? noMessages : found->second;
}

void Chat_Module::RemoveChatsExcept(const Records<TSimpleProfile>& friends) {
  const auto isStranger = [&](const auto& entry) {
    const int64_t account = entry.first;
    return std::ranges::none_of(friends, [=](const auto& profile) { return profile->uUin == account; });
  };
  ModuleData& data = GetModuleData();
  // With an empty list of friends, everyone is a stranger, and these three maps become empty. No
  // notification is sent from here.
  std::erase_if(data.FriendChatContDic, isStranger);
  std::erase_if(data.FriendChatRedpointDic, isStranger);
  std::erase_if(data.unsent, isStranger);
  data.bHasUnread = !data.FriendChatRedpointDic.empty();
}

// --- unread messages

void Chat_Module::SendGetMsgRedPoint(int64_t uin) {
  const auto request = Make<TMsgReqGetMsgRedPoint>();
  request->uin = uin;
  ProtoController::SendRequest(E_MSG_ID_GET_MSG_RED_POINT, request, this, &Chat_Module::OnRedPoint);
}

void Chat_Module::OnRedPoint(const TMsgReqGetMsgRedPoint&, const Ref<TMsgResGetMsgRedPoint>& reply) {
  if (!reply) return;
  auto& unread = GetModuleData().FriendChatRedpointDic;
  const auto& unreadMessages = reply->vstMsgRedPoint;  // all of the same friend
  // The friend's account is taken from the first message, so an empty list leaves the map as it
  // is. Entries go away in SendDelMsgRedPoint() and RemoveChatsExcept().
  if (!unreadMessages.empty()) unread[unreadMessages.front()->uin] = unreadMessages;
  GetModuleData().bHasUnread = !unread.empty();
  CUIFrame::SendNotification(Notifications::Friend_FriendRedpoint);
}

void Chat_Module::SendDelMsgRedPoint(int64_t uin) {
  auto& unread = GetModuleData().FriendChatRedpointDic;
  // Erased at once, without waiting for the server, so that Chat_Panel::Fill() already draws this
  // friend without a red point. A failed request doesn't bring the entry back.
  unread.erase(uin);
  GetModuleData().bHasUnread = !unread.empty();
  const auto request = Make<TMsgReqDelMsgRedPoint>();
  request->uin = uin;
  ProtoController::SendUnlessPending(E_MSG_ID_DEL_MSG_RED_POINT, request, this, &Chat_Module::OnRedPointDeleted,
                                     OnRefusal::CallbackHandlesError);  // the player needs no text about a refusal
}

bool Chat_Module::HasUnreadFrom(int64_t id) { return GetModuleData().FriendChatRedpointDic.contains(id); }

Records<TSimpleProfile> Chat_Module::GetSortedFriends() {
  // A copy, so sorting doesn't change the order in the friend module.
  auto friends = Friend_Module::GetModule().GetModuleData().friendList;
  auto& sortKeys = GetModuleData().sortKeys;
  // bEnableToUpdate is false while the window of friends requests all conversations. Meanwhile the order stays.
  if (GetModuleData().bEnableToUpdate) {
    for (const auto& profile : friends) {
      const auto& messages = GetChatDataByID(profile->uUin);
      const int64_t newestTime = messages.empty() ? 0 : messages.back()->time;
      sortKeys[profile->uUin] = {HasUnreadFrom(profile->uUin), newestTime};
    }
  }
  // Unread comes before time: {true, 100} precedes {false, 900}. Friends with equal keys keep the
  // order of the friend list. One who has no key yet, because the order is frozen, gets {false, 0}
  // here and comes last.
  std::ranges::stable_sort(friends, std::greater(), [&](const auto& profile) { return sortKeys[profile->uUin]; });
  return friends;
}
