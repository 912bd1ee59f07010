// Friends: lists, applications, visits and messages. With these functions, tests play a friend who has no client.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/friend.h"

Ref<TSimpleProfile> ProfileOf(LobbyServer& server, int64_t uin);
void MakeFriends(LobbyServer& server, int64_t one, int64_t other);
bool ApplyForFriend(LobbyServer& server, int64_t from, int64_t to);  // false: already applied, or already friends
void SendFriendMessage(LobbyServer& server, int64_t from, int64_t to, const std::string& text);
