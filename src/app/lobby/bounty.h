// The day's bounties of each account.
#pragma once

#include "app/lobby/tasks.h"

const Records<TUserTaskInfo>& BountiesOf(LobbyAccount& account);
