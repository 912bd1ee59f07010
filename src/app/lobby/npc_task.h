// Who knows the player of an account, and what they want of him.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/npc.h"
#include "proto/task.h"

struct People {  // of one account
  Records<TBaseNpcInfo> known;
  Records<TUserTaskInfo> tasks;
};
People& PeopleOf(LobbyAccount& account);
