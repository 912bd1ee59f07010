// The people of the town: how well they know the player, and their tasks for him.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/npc.h"
#include "proto/task.h"

struct People {  // of one account
  Records<TBaseNpcInfo> npcs;
  Records<TUserTaskInfo> tasks;
};
People& PeopleOf(LobbyAccount& account);  // with the present progress of the tasks
