// Bounties: tasks that each account gets every day.
#pragma once

#include "app/lobby/tasks.h"

const Records<TUserTaskInfo>& BountiesOf(LobbyAccount& account);  // of today, with their present progress
