#include "app/lobby/tasks.h"

#include <algorithm>

#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "proto/enums.h"

Ref<TUserTaskInfo> CreateTask(int id) {
  const auto row = CDTMgr::Instance().DT_TaskInfo.GetItemByID(id);
  const auto task = Make<TUserTaskInfo>();
  task->iTaskId = id;
  task->iNpcID = row->iNpcID;
  task->sTaskName = row->sTaskName;
  task->sTaskDesc = row->sTaskDesc;
  task->Quality = uint8_t(row->iQuality);
  for (const TTaskDesire& wanted : DataTableMgr::Instance().GetAllTaskDesire()) {
    if (wanted.iTaskId != id) continue;
    const auto desire = Make<TSimpleDesire>();
    desire->iDesireId = wanted.iID;
    desire->sDesireName = wanted.sDesireDesc;
    desire->iDesireNum = wanted.iDesireValue;
    desire->iItemId = wanted.iItemId;
    desire->iCommonId = wanted.iCommonId;
    desire->sJumpTo = wanted.sJumpTo;
    task->vecDesire.push_back(desire);
  }
  for (const TTaskAward& award : DataTableMgr::Instance().GetAllTaskAward()) {
    if (award.iTaskId != id) continue;
    const auto item = Make<TItemInfo>();
    item->iItemType = E_SERVER_ITEM_TYPE_BASE_ITEM;
    item->iItemId = award.iItemId;
    item->iItemCount = award.iItemNum;
    task->vecAwardInfo.push_back(item);
  }
  return task;
}

// The task is finished if all its desires are. It can also become unfinished again, when the player uses up items.
static void UpdateState(TUserTaskInfo& task) {
  if (task.bTaskState != E_TASK_STATE_PROGRESS && task.bTaskState != E_TASK_STATE_FINISHED) return;
  const auto isDone = [](const auto& desire) { return desire->iCurrentNum >= desire->iDesireNum; };
  task.bTaskState = std::ranges::all_of(task.vecDesire, isDone) ? E_TASK_STATE_FINISHED : E_TASK_STATE_PROGRESS;
}

// The monster is the last number of sConditions, such as "1002&2&101106".
static bool IsVictim(const TSimpleDesire& desire, int victim) {
  const auto row = CDTMgr::Instance().DT_TaskDesire.GetDesire(desire.iDesireId);
  return row && CDTMgr::SpliteStrToInt(row->sConditions, '&').back() == victim;
}

void AdvanceTask(TUserTaskInfo& task, int kind, int desire, int victim) {
  if (task.bTaskState != E_TASK_STATE_PROGRESS) return;
  for (const auto& wanted : task.vecDesire) {
    const bool isMeant = wanted->iCommonId == kind && (desire == 0 || wanted->iDesireId == desire);
    const bool isDone = wanted->iCurrentNum >= wanted->iDesireNum;
    if (!isMeant || isDone || (kind == E_TASK_TARGET_KILL && !IsVictim(*wanted, victim))) continue;
    ++wanted->iCurrentNum;
  }
  UpdateState(task);
}

void UpdateDeliveries(const LobbyAccount& account, TUserTaskInfo& task) {
  if (task.bTaskState == E_TASK_STATE_ALREADY) return;  // the reward is claimed, and the items are delivered
  for (const auto& one : task.vecDesire) {
    if (one->iCommonId != E_TASK_TARGET_COST) continue;
    const int owned = account.OwnedCount(one->iItemId) + account.OwnedCount(one->iItemId, NotifyType_Store);
    one->iCurrentNum = std::min(owned, one->iDesireNum);
  }
  UpdateState(task);
}

int ClaimTask(LobbyClient& client, TUserTaskInfo& task, Records<TItemInfo>& given, bool hasWatchedAd) {
  LobbyAccount& account = client.Account();
  UpdateDeliveries(account, task);
  if (task.bTaskState != E_TASK_STATE_FINISHED) return E_SVR_RET_FAILED;
  const bool isInRun = account.GetData<SoloRun>().isActive;
  std::vector<LobbyServer::Item> fromBag, trade;
  for (const auto& one : task.vecDesire) {
    if (one->iCommonId != E_TASK_TARGET_COST) continue;
    const int inBag = std::min(account.OwnedCount(one->iItemId), one->iDesireNum);
    fromBag.push_back({one->iItemId, -inBag});
    trade.push_back({one->iItemId, inBag - one->iDesireNum});  // the rest comes from the warehouse
  }
  for (const auto& award : task.vecAwardInfo) {
    const auto item = Make<TItemInfo>();
    item->ReadFrom(award->Encoded());
    item->iItemCount *= hasWatchedAd ? 2 : 1;
    if (!isInRun) trade.push_back({item->iItemId, item->iItemCount});
    given.push_back(item);
  }
  if (const int refusal = client.server.Give(account, trade, hasWatchedAd)) return refusal;
  if (!fromBag.empty()) client.server.ChangeItems(account, fromBag);
  task.bTaskState = E_TASK_STATE_ALREADY;
  return 0;
}
