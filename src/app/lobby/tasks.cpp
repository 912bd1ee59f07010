// Tasks and bounties of the lobby server. A task has one or more desires, such as "defeat 10 chasers", and is finished
// when all of them are.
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
  for (const TTaskDesire& desireRow : DataTableMgr::Instance().GetAllTaskDesire()) {
    if (desireRow.iTaskId != id) continue;
    const auto desire = Make<TSimpleDesire>();
    desire->iDesireId = desireRow.iID;
    desire->sDesireName = desireRow.sDesireDesc;
    desire->iDesireNum = desireRow.iDesireValue;
    desire->iItemId = desireRow.iItemId;
    desire->iCommonId = desireRow.iCommonId;
    desire->sJumpTo = desireRow.sJumpTo;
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

void AdvanceTask(TUserTaskInfo& task, int targetType, int desireId, int victim) {
  if (task.bTaskState != E_TASK_STATE_PROGRESS) return;
  for (const auto& desire : task.vecDesire) {
    const bool isMeant = desire->iCommonId == targetType && (desireId == 0 || desire->iDesireId == desireId);
    const bool isDone = desire->iCurrentNum >= desire->iDesireNum;
    if (!isMeant || isDone || (targetType == E_TASK_TARGET_KILL && !IsVictim(*desire, victim))) continue;
    ++desire->iCurrentNum;
  }
  UpdateState(task);
}

void UpdateDeliveries(const LobbyAccount& account, TUserTaskInfo& task) {
  if (task.bTaskState == E_TASK_STATE_ALREADY) return;  // the reward is claimed, and the items are delivered
  for (const auto& desire : task.vecDesire) {
    if (desire->iCommonId != E_TASK_TARGET_COST) continue;  // only what the player has to deliver
    // What he owns in the bag and in the warehouse.
    const int owned = account.OwnedCount(desire->iItemId) + account.OwnedCount(desire->iItemId, NotifyType_Store);
    desire->iCurrentNum = std::min(owned, desire->iDesireNum);
  }
  UpdateState(task);
}

int ClaimTask(LobbyClient& client, TUserTaskInfo& task, Records<TItemInfo>& rewards, bool hasWatchedAd) {
  LobbyAccount& account = client.Account();
  UpdateDeliveries(account, task);
  if (task.bTaskState != E_TASK_STATE_FINISHED) return E_SVR_RET_FAILED;
  const bool isInRun = account.GetData<SoloRun>().isActive;

  // The items that the player delivers come from the bag, and the rest of them from the warehouse.
  std::vector<LobbyServer::Item> fromBag, trade;
  for (const auto& desire : task.vecDesire) {
    if (desire->iCommonId != E_TASK_TARGET_COST) continue;
    const int countInBag = std::min(account.OwnedCount(desire->iItemId), desire->iDesireNum);
    fromBag.push_back({desire->iItemId, -countInBag});
    trade.push_back({desire->iItemId, countInBag - desire->iDesireNum});
  }
  for (const auto& award : task.vecAwardInfo) {
    const auto item = Make<TItemInfo>();
    item->ReadFrom(award->Encoded());
    item->iItemCount *= hasWatchedAd ? 2 : 1;
    // In a run without a team, the reward lies on the ground, and the client reports later what the hero picks up.
    if (!isInRun) trade.push_back({item->iItemId, item->iItemCount});
    rewards.push_back(item);
  }
  // Give() takes its part from the warehouse. It refuses if there is no room for the reward, but not after an ad.
  if (const int refusal = client.server.Give(account, trade, hasWatchedAd)) return refusal;
  if (!fromBag.empty()) client.server.ChangeItems(account, fromBag);
  task.bTaskState = E_TASK_STATE_ALREADY;
  return 0;
}
