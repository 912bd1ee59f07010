// What players do with each other, for those whose client is not there.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/friend.h"

Ref<TSimpleProfile> ProfileOf(LobbyServer& server, int64_t uin);
void MakeFriends(LobbyServer& server, int64_t one, int64_t other);
bool ApplyForFriend(LobbyServer& server, int64_t from, int64_t to);  // false: he has, or they are friends already
void WriteToFriend(LobbyServer& server, int64_t from, int64_t to, const std::string& text);
