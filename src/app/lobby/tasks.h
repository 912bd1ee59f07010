// Tasks of the people in the town, and the bounties of the day. A task has one or more desires, such as "defeat 10
// chasers", and is finished when all of them are.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/enums.h"
#include "proto/task.h"

struct SoloRun {  // of one account
  // The player is in a run without a team. This ends when the client requests his weapons for the town: the message
  // about the run's end may get lost.
  bool isActive = false;
};

Ref<TUserTaskInfo> CreateTask(int id);  // a new one, from the tables
// Counts one event for the task's desires. targetType: an E_TASK_TARGET_TYPE. desireId: a single desire; 0: all of this
// type. victim: the monster, for kills.
void AdvanceTask(TUserTaskInfo& task, int targetType, int desireId = 0, int victim = 0);
// For desires to deliver items: their progress is the number of items that the player owns.
void UpdateDeliveries(const LobbyAccount& account, TUserTaskInfo& task);
// Takes the items that were to be delivered, and gives the reward, doubled for an ad. In a run without a team, the
// reward lies on the ground instead, and the client reports what the hero picks up. rewards: receives the list for the
// reply. Returns 0, or an error code.
int ClaimTask(LobbyClient& client, TUserTaskInfo& task, Records<TItemInfo>& rewards, bool hasWatchedAd = false);
