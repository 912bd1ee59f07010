// Bounties: tasks that each account gets anew every day.
#pragma once

#include "app/lobby/tasks.h"

const Records<TUserTaskInfo>& BountiesOf(LobbyAccount& account);
