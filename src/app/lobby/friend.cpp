// The friends of the lobby server's accounts: lists, applications, visits and messages.
#include "app/lobby/friend.h"

#include <algorithm>

#include "app/lobby/achievement.h"
#include "app/lobby/farm.h"
#include "app/lobby/ranch.h"
#include "lobby/global_timer.h"
#include "platform/text.h"
#include "proto/friend.h"

using enum E_MSG_ID;

// Answers the friend requests of the clients from one Friends record per account. A friendship is
// stored twice, once in the list of each side, so MakeFriends and OnDelete change both accounts,
// while an application stands only with the player who receives it. Most requests name an account
// by number and zone. FindAccount turns that into a number, or into 0, which is in no list, so the
// lookup that follows refuses the request. SendFriendMessage files a message on both sides and
// marks it as unread for the receiver.
Ref<TSimpleProfile> ProfileOf(LobbyServer& server, int64_t uin) {
  const LobbyAccount& account = server.Account(uin);
  const auto profile = Make<TSimpleProfile>();
  profile->uUin = uin;
  profile->iZoneID = account.zone;
  profile->sNickName = account.nick;
  profile->iState = account.client ? E_CS_TYPE_ONLINE : E_CS_TYPE_OFFLINE;
  return profile;
}

namespace {

using Accounts = std::vector<int64_t>;  // their numbers

struct Friends {  // of one account
  Accounts all;
  Accounts applicants;                                 // players who want to become friends
  // Stays when the friendship ends, as OnDelete touches only the lists of friends.
  std::map<int64_t, Records<TMsgCont>> conversations;  // by friend
  // A newer message overwrites the time. Only OnHasRead removes an entry; fetching the
  // conversation doesn't.
  std::map<int64_t, int64_t> unread;                   // by friend: the time of the last unread message
};

Friends& FriendsOf(LobbyServer& server, int64_t uin) { return server.Account(uin).GetData<Friends>(); }
Friends& GetFriends(LobbyClient& client) { return client.Account().GetData<Friends>(); }
bool Has(const Accounts& accounts, int64_t uin) { return std::ranges::find(accounts, uin) != accounts.end(); }

// Keeps the order of the accounts, so friends appear in the order in which they were added.
Records<TSimpleProfile> ProfilesOf(LobbyServer& server, const Accounts& accounts) {
  Records<TSimpleProfile> profiles;
  for (const int64_t uin : accounts) profiles.push_back(ProfileOf(server, uin));
  return profiles;
}

// The account that a request names. 0: there is none with this number in this zone.
int64_t FindAccount(LobbyServer& server, const Ref<TFriendAccountID>& named) {
  // The order of these checks matters: Account() creates an account for an unknown number, so
  // HasAccount() has to come first.
  const bool exists = named && server.HasAccount(named->uUin) && named->iZoneID == server.Account(named->uUin).zone;
  return exists ? named->uUin : 0;
}

// --- lists

void OnFriends(LobbyClient& client, const TMsgReqGetFriendList& request) {
  const Accounts& all = GetFriends(client).all;
  // A page size of at least 1 keeps the division for nMaxPage from dividing by zero.
  const int count = int(all.size()), pageSize = std::max<int>(request.nPageSize, 1);
  // Pages count from 1. With 23 friends and 10 a page, page 3 covers 20 to 23, and page 4 is
  // clamped to 23 to 23, which gives an empty list instead of an error.
  const int begin = std::clamp((request.nBeginPage - 1) * pageSize, 0, count), end = std::min(begin + pageSize, count);
  const auto reply = Make<TMsgResGetFriendList>();
  reply->vecFriendList = ProfilesOf(client.server, {all.begin() + begin, all.begin() + end});
  reply->nBeginPage = request.nBeginPage;
  reply->nPageSize = request.nPageSize;
  // Rounds up: 23 friends make (23 + 9) / 10 = 3 pages, and no friends make 0.
  reply->nMaxPage = int16_t((count + pageSize - 1) / pageSize);
  client.SendReply(E_MSG_ID_GET_FRIEND_LIST, reply);
}

void OnApplicants(LobbyClient& client, const TMsgReqGetApplyList&) {
  const auto reply = Make<TMsgResGetApplyList>();
  reply->vecApplyList = ProfilesOf(client.server, GetFriends(client).applicants);
  client.SendReply(E_MSG_ID_GET_APPLY_LIST, reply);
}

void OnFind(LobbyClient& client, const TMsgReqFindUserByUin& request) {
  const int64_t uin = request.stFriendID ? request.stFriendID->uUin : 0;  // the player has typed it, without a zone
  // Without this check, ProfileOf would create an account for a mistyped number.
  if (uin == 0 || !client.server.HasAccount(uin))
    return client.Refuse(E_MSG_ID_FIND_USER_BY_UIN, E_SVR_RET_FRIEND_NOT_FOUND);
  const auto reply = Make<TMsgResFindUserByUin>();
  reply->stSimpleProfile = ProfileOf(client.server, uin);
  reply->relationship = Has(GetFriends(client).all, uin);
  client.SendReply(E_MSG_ID_FIND_USER_BY_UIN, reply);
}

// --- applications, and the end of a friendship

void OnApply(LobbyClient& client, const TMsgReqApplyForFriend& request) {
  // An unknown account, a wrong zone and the player's own number all get the same refusal, so
  // nobody becomes his own applicant.
  const int64_t other = FindAccount(client.server, request.stFriendID), own = client.Account().uin;
  if (other == 0 || other == own) return client.Refuse(E_MSG_ID_APPLY_FOR_FRIEND, E_SVR_RET_FRIEND_NOT_FOUND);
  // Nothing is pushed to the other player. He sees the application when his client asks for the
  // list.
  if (!ApplyForFriend(client.server, own, other))
    return client.Refuse(E_MSG_ID_APPLY_FOR_FRIEND, E_SVR_RET_DUPLICATE_APPLY_FOR_FRIEDN);
  client.SendReply(E_MSG_ID_APPLY_FOR_FRIEND, Make<TMsgResApplyForFriend>());
}

void OnAgree(LobbyClient& client, const TMsgReqAgreeForFriend& request) {
  const int64_t other = FindAccount(client.server, request.stFriendID);
  // An existing friend is accepted too. If both have applied and the other one agreed first, the
  // application is gone already, but this agreement still succeeds.
  if (!Has(GetFriends(client).applicants, other) && !Has(GetFriends(client).all, other))
    return client.Refuse(E_MSG_ID_AGREE_FOR_FRIEND, E_SVR_RET_APPLY_NOT_FOUND);
  MakeFriends(client.server, client.Account().uin, other);
  client.SendReply(E_MSG_ID_AGREE_FOR_FRIEND, Make<TMsgResAgreeForFriend>());
}

void OnRefuse(LobbyClient& client, const TMsgReqRefuseForFriend& request) {
  // Removes and checks in one step. The refusal isn't remembered, so the same player can apply
  // again.
  if (std::erase(GetFriends(client).applicants, FindAccount(client.server, request.stFriendID)) == 0)
    return client.Refuse(E_MSG_ID_REFUSE_FOR_RRIEND, E_SVR_RET_APPLY_NOT_FOUND);
  client.SendReply(E_MSG_ID_REFUSE_FOR_RRIEND, Make<TMsgResRefuseForFriend>());
}

void OnDelete(LobbyClient& client, const TMsgReqDeleteFriend& request) {
  const int64_t formerFriend = FindAccount(client.server, request.stFriendID);
  if (std::erase(GetFriends(client).all, formerFriend) == 0)
    return client.Refuse(E_MSG_ID_DELETE_FRIEND, E_SVR_RET_FRIEND_NOT_FOUND);
  // The other side has to forget the friendship too. Otherwise he could still visit and write to a
  // player who has deleted him.
  std::erase(FriendsOf(client.server, formerFriend).all, client.Account().uin);
  client.SendReply(E_MSG_ID_DELETE_FRIEND, Make<TMsgResDeleteFriend>());
}

void OnVisit(LobbyClient& client, const TMsgReqVisitFriend& request) {
  // Finding a friend also proves that stFriend isn't null, since FindAccount returns 0 for null.
  // The lines below rely on that.
  if (!Has(GetFriends(client).all, FindAccount(client.server, request.stFriend)))
    return client.Refuse(E_MSG_ID_VISIT_FRIEND, E_SVR_RET_FRIEND_NOT_FOUND);
  const auto reply = Make<TMsgResVisitFriend>();
  reply->stFriend = request.stFriend;
  // Building this reply also brings the friend's crops up to date, so a visit changes his account.
  reply->stFarm = FarmOf(client.server.Account(request.stFriend->uUin));
  reply->stPasture = RanchOf(client.server.Account(request.stFriend->uUin));
  reply->stMuseum = MuseumOf(client.server.Account(request.stFriend->uUin));
  client.SendReply(E_MSG_ID_VISIT_FRIEND, reply);
}

// --- messages

void OnMessage(LobbyClient& client, const TMsgReqSendMsg& request) {
  constexpr std::size_t maxLength = 50;  // characters
  // The lookup in the friends comes first, so Account() is only called for a number from the list
  // and doesn't create a new account.
  if (!Has(GetFriends(client).all, request.uin) || request.iZoneID != client.server.Account(request.uin).zone)
    return client.Refuse(E_MSG_ID_SEND_FRIEND_MSG, E_SVR_RET_FRIEND_NOT_FOUND);
  // Counts UTF-16 units, not bytes: a common Chinese character counts as 1, and an emoji beyond
  // the basic plane as 2.
  if (ToUtf16(request.sCont).size() > maxLength) return client.Refuse(E_MSG_ID_SEND_FRIEND_MSG, E_SVR_RET_MSG_TOO_LONG);
  // Has to come before the reply is filled, because the reply returns the whole conversation
  // including this message.
  SendFriendMessage(client.server, client.Account().uin, request.uin, request.sCont);
  const auto reply = Make<TMsgResSendMsg>();
  reply->uin = request.uin;
  reply->vstMsgCont = GetFriends(client).conversations[request.uin];
  reply->iAllNum = int(reply->vstMsgCont.size());
  client.SendReply(E_MSG_ID_SEND_FRIEND_MSG, reply);
}

// The client reads a conversation page by page, from its end: iGetNo messages before the newest iStartNo ones.
void OnConversation(LobbyClient& client, const TMsgReqGetMsg& request) {
  // For a number without messages, this adds an empty conversation, and the reply is an empty list
  // instead of a refusal.
  const auto& messages = GetFriends(client).conversations[request.uin];
  const auto reply = Make<TMsgResGetMsg>();
  const int end = int(messages.size()) - std::max(request.iStartNo, 0);
  // With 30 messages, iStartNo 10 and iGetNo 15, end is 20 and the loop sends the messages 5 to
  // 19, oldest first. If iStartNo reaches beyond the first message, end is 0 or less and nothing
  // is sent.
  for (int i = std::max(end - request.iGetNo, 0); i < end; ++i) reply->vstMsgCont.push_back(messages[std::size_t(i)]);
  reply->uin = request.uin;
  reply->iAllNum = int(messages.size());
  client.SendReply(E_MSG_ID_GET_FRIEND_MSG, reply);
}

// Whether the conversation has unread messages. The client shows a red dot for them.
void OnUnread(LobbyClient& client, const TMsgReqGetMsgRedPoint& request) {
  const auto reply = Make<TMsgResGetMsgRedPoint>();
  const auto& unread = GetFriends(client).unread;
  // Without an entry, the reply still goes out, with an empty list.
  if (const auto since = unread.find(request.uin); since != unread.end()) {
    reply->vstMsgRedPoint.push_back(Make<TMsgRedPoint>());
    reply->vstMsgRedPoint[0]->uin = request.uin;
    reply->vstMsgRedPoint[0]->time = since->second;
  }
  client.SendReply(E_MSG_ID_GET_MSG_RED_POINT, reply);
}

void OnHasRead(LobbyClient& client, const TMsgReqDelMsgRedPoint& request) {
  // Erasing a missing entry does nothing, so a repeated request succeeds as well.
  GetFriends(client).unread.erase(request.uin);
  client.SendReply(E_MSG_ID_DEL_MSG_RED_POINT, Make<TMsgResDelMsgRedPoint>());
}

}  // namespace

void MakeFriends(LobbyServer& server, int64_t one, int64_t other) {
  // Runs once for each direction. It needs no application, and calling it again for friends adds
  // nobody twice.
  for (const auto& [player, newFriend] : {std::pair(one, other), {other, one}}) {
    Friends& friends = FriendsOf(server, player);
    std::erase(friends.applicants, newFriend);  // both may have applied
    if (!Has(friends.all, newFriend)) friends.all.push_back(newFriend);
  }
}

bool ApplyForFriend(LobbyServer& server, int64_t from, int64_t to) {
  Friends& friends = FriendsOf(server, to);
  // Looking at the receiver's record is enough, because a friendship is in both lists.
  if (Has(friends.applicants, from) || Has(friends.all, from)) return false;
  friends.applicants.push_back(from);
  return true;
}

void SendFriendMessage(LobbyServer& server, int64_t from, int64_t to, const std::string& text) {
  const auto message = Make<TMsgCont>();
  message->uin = from;
  message->time = GlobalTimer::GetGlobalTimeStamp();
  message->cont = text;
  // Both conversations refer to the same record, so a later change to it would show on both sides.
  FriendsOf(server, from).conversations[to].push_back(message);
  FriendsOf(server, to).conversations[from].push_back(message);
  FriendsOf(server, to).unread[from] = message->time;
  const auto push = Make<TMsgNotifyFriendMsg>();
  push->uin = from;
  push->time = message->time;
  // Reaches the receiver only while a client plays on his account. The push has no text, so his
  // client has to fetch the conversation. If he is away, the unread entry waits for him.
  server.Push(to, E_MSG_ID_PUSH_FRIEND_MSG, *push);
}

// A message id that is missing here would end up in the server's unhandledRequests, and the client
// would get no reply.
void RegisterFriend(LobbyServer& server) {
  server.On(E_MSG_ID_GET_FRIEND_LIST, OnFriends);
  server.On(E_MSG_ID_GET_APPLY_LIST, OnApplicants);
  server.On(E_MSG_ID_FIND_USER_BY_UIN, OnFind);
  server.On(E_MSG_ID_APPLY_FOR_FRIEND, OnApply);
  server.On(E_MSG_ID_AGREE_FOR_FRIEND, OnAgree);
  server.On(E_MSG_ID_REFUSE_FOR_RRIEND, OnRefuse);
  server.On(E_MSG_ID_DELETE_FRIEND, OnDelete);
  server.On(E_MSG_ID_VISIT_FRIEND, OnVisit);
  server.On(E_MSG_ID_SEND_FRIEND_MSG, OnMessage);
  server.On(E_MSG_ID_GET_FRIEND_MSG, OnConversation);
  server.On(E_MSG_ID_GET_MSG_RED_POINT, OnUnread);
  server.On(E_MSG_ID_DEL_MSG_RED_POINT, OnHasRead);
}
