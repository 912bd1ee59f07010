// The bounties of the lobby server: tasks that each account gets every day.
#include "app/lobby/bounty.h"

#include <algorithm>

#include "config/data_table_mgr.h"
#include "config/tables/town.h"
#include "proto/enums.h"

using enum E_MSG_ID;

namespace {

// Gives each account a daily list of tasks without a timer: the first BountiesOf call on another
// day replaces the old list. Both handlers get their tasks through that call, so a claim works on
// the same records that the list request shows.
struct Bounties {  // of one account
  Records<TUserTaskInfo> tasks;
  int64_t day = 0;  // of these tasks
};

}  // namespace

const Records<TUserTaskInfo>& BountiesOf(LobbyAccount& account) {
  constexpr int bountyType = 2;  // a TTaskInfo::iTaskType
  Bounties& bounties = account.GetData<Bounties>();
  const int64_t today = LobbyServer::Today();
  // Stores today and compares the previous day in one step. With day 5 stored and today 6, the
  // list is rebuilt; the next call finds 6 and keeps it.
  if (std::exchange(bounties.day, today) != today) {
    bounties.tasks.clear();
    for (const TTaskInfo& row : DataTableMgr::Instance().GetAllTaskInfo()) {
      if (row.iTaskType != bountyType) continue;
      bounties.tasks.push_back(CreateTask(row.iTaskId));
      bounties.tasks.back()->bTaskState = E_TASK_STATE_PROGRESS;  // the player doesn't have to accept bounties
    }
  }
  // Runs on each call, not just on a new day, so that progress is current before a list or a
  // claim.
  for (const auto& task : bounties.tasks) UpdateDeliveries(account, *task);
  return bounties.tasks;
}

static void OnTasks(LobbyClient& client, const TMsgReqGetDayTaskInfo&) {
  const auto reply = Make<TMsgResGetDayTaskInfo>();
  reply->vecTaskData = BountiesOf(client.Account());
  client.SendReply(E_MSG_ID_GET_DAY_TASK_INFO, reply);
}

static void OnClaim(LobbyClient& client, const TMsgReqDrawDayTaskAward& request) {
  const auto& tasks = BountiesOf(client.Account());
  const auto task = std::ranges::find(tasks, request.iTaskId, [](const auto& one) { return one->iTaskId; });
  const auto reply = Make<TMsgResDrawDayTaskAward>();
  // The task is dereferenced only if it was found. ClaimTask fills the reply's rewards, and any
  // result but 0 refuses the claim.
  const int refusal =
      task == tasks.end() ? int(E_SVR_RET_FAILED) : ClaimTask(client, **task, reply->vecRewards, request.bAdDouble);
  if (refusal != 0) return client.Refuse(E_MSG_ID_DRAW_DAY_TASK_AWARD, refusal);
  reply->iTaskId = request.iTaskId;
  client.SendReply(E_MSG_ID_DRAW_DAY_TASK_AWARD, reply);
}

void RegisterBounty(LobbyServer& server) {
  server.On(E_MSG_ID_GET_DAY_TASK_INFO, OnTasks);
  server.On(E_MSG_ID_DRAW_DAY_TASK_AWARD, OnClaim);
}
