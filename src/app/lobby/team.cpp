// The rooms of the lobby server, in which up to four players meet, and start a battle together.
#include "app/lobby/team.h"

#include <algorithm>

#include "app/lobby/battles.h"
#include "app/lobby/friend.h"
#include "app/lobby/heroes.h"
#include "lobby/global_timer.h"
#include "lobby/team/team_up_module.h"
#include "platform/clock.h"

using enum E_MSG_ID;

namespace {

// Counted from the creation of the room. Players who join later don't extend it.
constexpr int roomLifetimeSeconds = 30 * 60;  // after that, a room is dismissed
constexpr std::size_t maxMembers = 4;

struct Room {
  Ref<TMatchRoomInfo> info;
  int64_t endTime = 0;  // Unix seconds
};
struct Rooms {  // of all accounts
  std::vector<Room> all;
  // Raised before each use, so the first room gets 1, and 0 is not the ID of a room.
  int64_t lastId = 0;
  std::map<int64_t, int64_t> disconnectedSince;  // ns, by account. The player may be back by now
};
enum Change { Joined = 1, Left, Changed };  // values of TMsgNotifyPVPMatchTempTeam::bChangeType

// Also dismisses the rooms whose time is over.
std::vector<Room>& AllRooms(LobbyServer& server) {
  // Removing a room moves the ones behind it in the vector. So a Room pointer or reference from an
  // earlier call may be invalid after the next call, and also after a room is added. Code that has
  // to keep a room for longer holds its Ref to the info instead.
  auto& rooms = server.GetData<Rooms>().all;
  std::erase_if(rooms, [](const Room& room) { return room.endTime <= GlobalTimer::GetGlobalTimeStamp(); });
  return rooms;
}

// Returns the end of vecMemInfo if the account isn't a member. The iterator is invalid as soon as
// a member is added or removed.
auto FindMember(TMatchRoomInfo& room, int64_t uin) {
  return std::ranges::find(room.vecMemInfo, uin, [](const auto& member) { return member->lMemGid; });
}

// An account is in one room at most, because Enter() and CreateTeamRoom() call Leave() first. So
// the first match is the only one. Null if there is none. Use the pointer only until the next call
// that goes through AllRooms().
Room* FindRoomOf(LobbyServer& server, int64_t uin) {
  for (Room& room : AllRooms(server)) {
    if (FindMember(*room.info, uin) != room.info->vecMemInfo.end()) return &room;
  }
  return nullptr;
}

Room* FindRoom(LobbyServer& server, int64_t id) {
  auto& rooms = AllRooms(server);
  const auto found = std::ranges::find(rooms, id, [](const Room& room) { return room.info->lRoomID; });
  return found == rooms.end() ? nullptr : &*found;
}

// A snapshot of the name and the hero. It doesn't follow later changes of the account;
// UpdateHeroInRoom() replaces it with a new one.
Ref<TMatchRoomMemInfo> CreateMember(LobbyAccount& account) {
  const auto member = Make<TMatchRoomMemInfo>();
  member->lMemGid = account.uin;
  member->sNickName.assign(account.nick.begin(), account.nick.end());
  member->stPlayingInfo = Make<TMatchPlayingInfo>();
  member->stPlayingInfo->iPlayerID = HeroOf(account);
  return member;
}

// Tells the other members that somebody has joined or left, or plays another hero.
void NotifyMembers(LobbyServer& server, const TMatchRoomInfo& room, Change change,
                   const Ref<TMatchRoomMemInfo>& member) {
  // The push carries the captain as he is now, so a change of captain has to be stored before this
  // call.
  const auto push = Make<TMsgNotifyPVPMatchTempTeam>();
  push->bChangeType = change;
  push->lRoomOwner = room.lRoomOwner;
  push->stRoomMemInfo = member;
  push->iMatchType = room.iMatchType;
  push->iMapID = room.iMapID;
  push->iModeType = room.iModeType;
  push->lRoomID = room.lRoomID;
  // The member himself is skipped. After a departure he is no longer in the list anyway.
  for (const auto& other : room.vecMemInfo) {
    if (other->lMemGid != member->lMemGid) server.Push(other->lMemGid, E_MSG_ID_PUSH_PVP_MATCH_TEMP_TEAM, *push);
  }
}

// Removes an account from its room. If it was the captain, the next member takes over. An empty room is dismissed.
void Leave(LobbyServer& server, int64_t uin) {
  // Does nothing if the account is in no room, so callers needn't check first.
  Room* const room = FindRoomOf(server, uin);
  if (!room) return;
  TMatchRoomInfo& info = *room->info;
  const auto place = FindMember(info, uin);
  // Holds the member beyond the erase below, which invalidates the iterator. The notification
  // still needs him.
  const Ref<TMatchRoomMemInfo> member = *place;
  info.vecMemInfo.erase(place);
  if (info.vecMemInfo.empty()) {
    // Finds the room again by the address of its info, because AllRooms() may move the rooms while
    // it dismisses old ones. Neither room nor info may be used after this.
    std::erase_if(AllRooms(server), [&](const Room& one) { return one.info.Get() == &info; });
    return;
  }
  // New members are added at the end, so the front is the one who has been here longest. If A, B
  // and C joined in this order and A leaves, B becomes captain.
  if (info.lRoomOwner == uin) info.lRoomOwner = info.vecMemInfo.front()->lMemGid;
  NotifyMembers(server, info, Left, member);
}

// Removes members who have been away for two minutes. Otherwise, a player who has closed the game would keep his place.
void RemoveDisconnected(LobbyServer& server) {
  // 120 seconds. The monotonic clock isn't affected when the system time is set.
  constexpr int64_t timeoutNs = 120'000'000'000;
  std::erase_if(server.GetData<Rooms>().disconnectedSince, [&](const auto& entry) {
    const auto& [uin, sinceNs] = entry;
    // Too early to decide: the entry stays for a later poll.
    if (Clock::Get().MonotonicNs() - sinceNs < timeoutNs) return false;
    // Coming back doesn't delete the entry, so only the client tells whether the player is still
    // away. The entry is dropped in both cases. If he disconnects again before that, the newer
    // time replaces the old one, and the two minutes start anew. Leave() must not change
    // disconnectedSince, which is being walked here.
    if (!server.Account(uin).client) Leave(server, uin);
    return true;
  });
}

// Moves the player into this room. room: null if it doesn't exist. Returns 0, or an error code.
int Enter(LobbyClient& client, Room* room) {
  if (!room) return E_SVR_RET_PVP_MATCH_ROOM_NOT_EXIST;
  const Ref<TMatchRoomMemInfo> member = CreateMember(client.Account());
  // Held as a Ref, because Leave() below may dismiss the player's old room and so move this one in
  // the vector. From there on, room must not be used.
  const Ref<TMatchRoomInfo> info = room->info;
  if (FindRoomOf(client.server, member->lMemGid) == room) return 0;  // he is in it already
  // Checked before Leave(), so a player who is refused keeps his place in his old room. With 4
  // members, a fifth is turned away.
  if (info->vecMemInfo.size() >= maxMembers) return E_SVR_RET_PVP_MATCH_ROOM_FULL;
  Leave(client.server, member->lMemGid);
  info->vecMemInfo.push_back(member);
  NotifyMembers(client.server, *info, Joined, member);
  return 0;
}

template <class Reply>
void ReplyWithOwnRoom(LobbyClient& client, E_MSG_ID id) {
  // Looks the room up again instead of taking a pointer, as the handlers call this after changes
  // that may have moved the rooms.
  const Room* const room = FindRoomOf(client.server, client.Account().uin);
  if (!room) return client.Refuse(id, E_SVR_RET_PVP_MATCH_ROOM_NOT_EXIST);
  const auto reply = Make<Reply>();
  reply->stMatchRoomInfo = room->info;
  reply->lDismissTM = room->endTime;
  client.SendReply(id, reply);
}

// Returns 0 if the account is the captain of the room, otherwise an error code. room: null if it is in none.
int CheckCaptain(const Room* room, int64_t uin) {
  // The code for a missing room is also never 0, so callers may use the room once this has
  // returned 0.
  if (!room) return E_SVR_RET_PVP_MATCH_ROOM_NOT_EXIST;
  return room->info->lRoomOwner == uin ? 0 : int(E_SVR_RET_PVP_MATCH_NOT_LEADER);
}

// --- in and out

void OnCreateRoom(LobbyClient& client, const TMsgReqPvpMatchAddTempTeam& request) {
  // The stored room shares this object, so the values set below replace the defaults of
  // CreateTeamRoom() in the room itself, and appear in the reply.
  const Ref<TMatchRoomInfo> room = CreateTeamRoom(client.server, client.Account().uin);
  room->iModeType = request.iModeType;
  room->iMatchType = request.iMatchType;
  room->iMapID = request.iMapID;
  room->iOpenStatus = request.iOpenStatus;
  ReplyWithOwnRoom<TMsgResPvpMatchAddTempTeam>(client, E_MSG_ID_PVP_MATCH_ADD_TEMP_TEAM);
}

void OnEnter(LobbyClient& client, const TMsgReqPvpMatchEnterTempTeam& request) {
  if (const int refusal = Enter(client, FindRoom(client.server, request.lRoomID)))
    return client.Refuse(E_MSG_ID_PVP_MATCH_ENTER_TEMP_TEAM, refusal);
  ReplyWithOwnRoom<TMsgResPvpMatchEnterTempTeam>(client, E_MSG_ID_PVP_MATCH_ENTER_TEMP_TEAM);
}

// The player leaves the room, or the captain removes another member, who gets a notification.
void OnRemove(LobbyClient& client, const TMsgReqCancelPVPMatchTempTeam& request) {
  const int64_t own = client.Account().uin;
  const bool isLeaving = request.lKickGid == own;
  const Room* const room = FindRoomOf(client.server, own);
  // A member who isn't the captain gets an error here too, but it only counts if he wants to
  // remove somebody else. Without a room, it is the code for the refusal.
  const int refusal = CheckCaptain(room, own);
  if (!room || (refusal != 0 && !isLeaving)) return client.Refuse(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, refusal);
  const auto member = FindMember(*room->info, request.lKickGid);
  const bool isMember = member != room->info->vecMemInfo.end();  // false: he has left meanwhile
  // The removed member is told directly, because the notification from Leave() goes only to those
  // who remain.
  if (isMember && !isLeaving) {
    const auto push = Make<TMsgNotifyPVPMatchTempTeam>();
    push->bChangeType = Left;
    push->stRoomMemInfo = *member;
    client.server.Push(request.lKickGid, E_MSG_ID_PUSH_PVP_MATCH_TEMP_TEAM, *push);
  }
  const auto reply = Make<TMsgResCancelPVPMatchTempTeam>();
  reply->lGID = own;
  reply->lKickGid = request.lKickGid;
  // Read before Leave(), which dismisses the room if the last member goes, and leaves the pointer
  // invalid.
  reply->lRoomId = room->info->lRoomID;
  if (isMember) Leave(client.server, request.lKickGid);
  client.SendReply(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, reply);
}

void OnQueryOwnRoom(LobbyClient& client, const TMsgReqQueryCurrentRoom&) {
  // Being in no room is a normal answer here, not an error: stMatchRoomInfo is then left unset.
  const auto reply = Make<TMsgResQueryCurrentRoom>();
  if (const Room* const room = FindRoomOf(client.server, client.Account().uin)) reply->stMatchRoomInfo = room->info;
  client.SendReply(E_MSG_ID_QUERY_CURRENT_ROOM, reply);
}

// Changes nothing in the room. It works as long as the player still has his place, which
// RemoveDisconnected() takes away after two minutes.
void OnReEnter(LobbyClient& client, const TMsgReqReAddTempTeam&) {
  ReplyWithOwnRoom<TMsgResReAddTempTeam>(client, E_MSG_ID_PVP_MATCH_READD_TEMP_TEAM);
}

// --- finding a room

void OnFind(LobbyClient& client, const TMsgReqPvpMatchFindRoom& request) {
  // The ID is enough: this also finds rooms that OnList leaves out because they aren't public.
  const Room* const room = FindRoom(client.server, request.lRoomID);
  if (!room) return client.Refuse(E_MSG_ID_PVP_MATCH_FIND_ROOM, E_SVR_RET_PVP_MATCH_ROOM_NOT_EXIST);
  const auto reply = Make<TMsgResPvpMatchFindRoom>();
  reply->stMatchRoomInfo = room->info;
  client.SendReply(E_MSG_ID_PVP_MATCH_FIND_ROOM, reply);
}

void OnList(LobbyClient& client, const TMsgReqPvpMatchQueryRoomList& request) {
  const auto reply = Make<TMsgResPvpMatchQueryRoomList>();
  reply->lRoomID = request.lRoomID;
  for (const Room& room : AllRooms(client.server)) {
    // The size is compared as an int, so that a count of 0 or less gives an empty list. Older
    // rooms come first.
    if (room.info->iOpenStatus == TeamUp_Module::OPENSTATUS_PUB &&
        int(reply->vecMatchRoomInfoList.size()) < request.iQueryNum)
      reply->vecMatchRoomInfoList.push_back(room.info);
  }
  client.SendReply(E_MSG_ID_PVP_MATCH_QUERY_ROOM_LIST, reply);
}

void OnSetStatus(LobbyClient& client, const TMsgReqSetRoomStatus& request) {
  const int64_t own = client.Account().uin;
  const Room* const room = FindRoomOf(client.server, own);
  if (const int refusal = CheckCaptain(room, own)) return client.Refuse(E_MSG_ID_SET_ROOM_STATUS, refusal);
  // The pointer to const protects only the Room, not the info that its Ref leads to.
  room->info->iOpenStatus = request.iOpenStatus;
  const auto reply = Make<TMsgResSetRoomStatus>();
  reply->iOpenStatus = request.iOpenStatus;
  client.SendReply(E_MSG_ID_SET_ROOM_STATUS, reply);
  const auto push = Make<TMsgNotifySetRoomStatus>();
  push->iOpenStatus = request.iOpenStatus;
  push->iModeType = room->info->iModeType;
  push->iMatchType = room->info->iMatchType;
  push->lGID = own;
  // Unlike NotifyMembers(), this includes the player who made the change.
  for (const auto& member : room->info->vecMemInfo) {
    client.server.Push(member->lMemGid, E_MSG_ID_PUSH_SET_ROOM_STATUS, *push);
  }
}

// --- invitations

void OnInvite(LobbyClient& client, const TMsgReqInviteFriendPVP& request) {
  if (!client.server.HasAccount(request.uFriendUin) || !client.server.Account(request.uFriendUin).client)
    return client.Refuse(E_MSG_ID_INVITE_FRIEND_PVP, E_SVR_RET_FRIEND_NOT_ONLINE);
  InviteToRoom(client.server, client.Account().uin, request.uFriendUin);
  client.SendReply(E_MSG_ID_INVITE_FRIEND_PVP, Make<TMsgResInviteFriendPVP>());
}

// The player accepts or declines an invitation. The player who invited him gets a notification.
void OnAnswerInvitation(LobbyClient& client, const TMsgReqAcceptJoinRoom& request) {
  // 0 accepts, and any other value declines. Only an acceptance enters the room.
  const bool declines = request.Action != 0;
  if (const int refusal = declines ? 0 : Enter(client, FindRoom(client.server, request.lRoomID)))
    return client.Refuse(E_MSG_ID_ACCEPT_JOIN_ROOM, refusal);
  // Reached only if entering has worked, so the inviting player doesn't hear of an acceptance that
  // failed.
  const auto push = Make<TNotifyAcceptJoinRoom>();
  push->lRoomID = request.lRoomID;
  push->Action = request.Action;
  push->stBeInviteProfile = ProfileOf(client.server, client.Account().uin);
  if (client.server.HasAccount(request.lInviteUID))
    client.server.Push(request.lInviteUID, E_MSG_ID_NOTIFY_ACCEPT_JOIN_ROOM, *push);
  // A player who declines may be in no room, and ReplyWithOwnRoom() would then refuse. So he gets
  // an empty reply.
  if (declines) return client.SendReply(E_MSG_ID_ACCEPT_JOIN_ROOM, Make<TMsgResAcceptJoinRoom>());
  ReplyWithOwnRoom<TMsgResAcceptJoinRoom>(client, E_MSG_ID_ACCEPT_JOIN_ROOM);
}

// --- into battle

void OnStart(LobbyClient& client, const TMsgReqPvpMatchStart&) {
  const int64_t own = client.Account().uin;
  const Room* const room = FindRoomOf(client.server, own);
  if (const int refusal = CheckCaptain(room, own)) return client.Refuse(E_MSG_ID_PVP_MATCH_START, refusal);
  // Keeps the info alive for StartBattle(), after the room has been erased from the list.
  const Ref<TMatchRoomInfo> info = room->info;
  const auto reply = Make<TMsgResPvpMatchStart>();
  reply->iMapID = info->iMapID;
  reply->iModeType = info->iModeType;
  reply->iMatchType = info->iMatchType;
  client.SendReply(E_MSG_ID_PVP_MATCH_START, reply);
  // The room is gone before the battle starts, so its members are in no room from here on, and can
  // create or enter another one afterwards.
  std::erase_if(AllRooms(client.server), [&](const Room& one) { return one.info == info; });
  StartBattle(client.server, *info);
}

}  // namespace

// The result is shared with the stored room, not a copy: changes to it change the room.
Ref<TMatchRoomInfo> TeamRoomOf(LobbyServer& server, int64_t uin) {
  const Room* const room = FindRoomOf(server, uin);
  return room ? room->info : nullptr;
}

Ref<TMatchRoomInfo> CreateTeamRoom(LobbyServer& server, int64_t captain) {
  // Keeps the rule of one room per account. The members of the old room are notified, and get a
  // new captain if he led it.
  Leave(server, captain);
  const auto room = Make<TMatchRoomInfo>();
  room->lRoomID = ++server.GetData<Rooms>().lastId;
  room->iModeType = MODE_TYPE_MULTIPLAYER_RATE;
  room->iMatchType = MATCH_TYPE_CREATE_ROOM_MULTI;
  room->lRoomOwner = captain;
  room->vecMemInfo.push_back(CreateMember(server.Account(captain)));
  // A room created at second 1000 ends at 2800, and the first AllRooms() call from then on
  // dismisses it.
  AllRooms(server).push_back({room, GlobalTimer::GetGlobalTimeStamp() + roomLifetimeSeconds});
  return room;
}

void UpdateHeroInRoom(LobbyServer& server, int64_t uin) {
  const Room* const room = FindRoomOf(server, uin);
  if (!room) return;
  // The member is certain to be found, since FindRoomOf() has just searched for him. The new entry
  // takes the same place in the list, which decides who becomes the next captain.
  const auto member = FindMember(*room->info, uin);
  *member = CreateMember(server.Account(uin));
  NotifyMembers(server, *room->info, Changed, *member);
}

// Only sends the invitation; without a room, nothing happens. The invited player gets no place
// until he accepts, so the room may be full or dismissed by then, and Enter() checks it again.
void InviteToRoom(LobbyServer& server, int64_t from, int64_t to) {
  const Room* const room = FindRoomOf(server, from);
  if (!room) return;
  const auto push = Make<TMsgNotifyInviteFriendPVP>();
  push->lRoomID = room->info->lRoomID;
  push->iMapID = room->info->iMapID;
  push->iModeType = room->info->iModeType;
  push->iMatchType = room->info->iMatchType;
  push->stSimpleProfile = ProfileOf(server, from);
  server.Push(to, E_MSG_ID_NOTIFY_INVITE_FRIEND_PVP, *push);
}

void RegisterTeam(LobbyServer& server) {
  server.On(E_MSG_ID_PVP_MATCH_ADD_TEMP_TEAM, OnCreateRoom);
  server.On(E_MSG_ID_PVP_MATCH_ENTER_TEMP_TEAM, OnEnter);
  server.On(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, OnRemove);
  server.On(E_MSG_ID_QUERY_CURRENT_ROOM, OnQueryOwnRoom);
  server.On(E_MSG_ID_PVP_MATCH_READD_TEMP_TEAM, OnReEnter);
  server.On(E_MSG_ID_PVP_MATCH_FIND_ROOM, OnFind);
  server.On(E_MSG_ID_PVP_MATCH_QUERY_ROOM_LIST, OnList);
  server.On(E_MSG_ID_SET_ROOM_STATUS, OnSetStatus);
  server.On(E_MSG_ID_INVITE_FRIEND_PVP, OnInvite);
  server.On(E_MSG_ID_ACCEPT_JOIN_ROOM, OnAnswerInvitation);
  server.On(E_MSG_ID_PVP_MATCH_START, OnStart);
  // Only notes the time. The place in the room is kept, so that a short loss of the connection
  // doesn't cost it.
  server.OnPlayerLeave([&server](LobbyAccount& account) {
    server.GetData<Rooms>().disconnectedSince[account.uin] = Clock::Get().MonotonicNs();
  });
  server.OnPoll([&server] { RemoveDisconnected(server); });
}
