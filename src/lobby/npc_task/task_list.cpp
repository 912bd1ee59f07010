/*
 * Shows the player's accepted tasks as a list, and one of them in detail, from the records in
 * NPCTask_Module. A press on a task or on the close button only sends a notification with a task
 * id. HandleNotification() keeps that id in detailTaskId, and the next Fill() looks it up and
 * shows or hides the details.
 */
#include "lobby/npc_task/task_list.h"

#include <algorithm>

#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "lobby/npc_task/npc_task_module.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "ui/framework/ui_frame.h"
#include "view/marl_game_view_mgr.h"

static const char* GetTaskStateStr(int state) {                              // an E_TASK_STATE
  constexpr const char* names[] = {"未接取", "进行中", "已完成", "已领取"};  // offered, in progress, finished, rewarded
  // A state past the last name, such as 4, gives an empty text.
  return state < int(std::size(names)) ? names[state] : "";
}

// The bar at the side passes this on to TaskListPanel::HandleNotification().
static constexpr int noTask = 0;  // closes the details
static void ShowDetail(int task) { CUIFrame::SendNotification(N::Mode_NPCTask::Mode_NPCTaskShowDetail, task); }

// --- the list

void TaskGoalLine::Show(const TSimpleDesire& desire) {
  // With 3 of 5 the count is light blue, and from 5 of 5 on it is green.
  const bool isDone = desire.iCurrentNum >= desire.iDesireNum;
  const char* const progressColour = isDone ? "00FF00" : "9FD3F6";  // green, light blue
  TxtName->text = Format("<color=#9FD3F6>{0}</color><color=#{1}>({2}/{3})</color>", desire.sDesireName, progressColour,
                         desire.iCurrentNum, desire.iDesireNum);
  // TaskLine::Show() turns the arrow on again for the last goal.
  Arrow->SetActive(false);
}

void TaskLine::Show(const TUserTaskInfo& task) {
  TxtName->text = task.sTaskName;
  TxtDesc->text = task.sTaskDesc;
  // Relies on the order of E_TASK_STATE: finished and rewarded tasks have a tag, those in progress
  // don't.
  ImgTag->GetNode().SetActive(task.bTaskState >= E_TASK_STATE_FINISHED);
  ImgTag->sprite = MarlGameViewMgr::GetTaskStateBg(task.bTaskState);
  TxtTag->text = GetTaskStateStr(task.bTaskState);
  goals.Fill(task.vecDesire, KeyedBy(&TSimpleDesire::iDesireId), &TaskGoalLine::Show);
  // Must follow Fill(), which turns off the arrow of each goal that it shows. A task without goals
  // has no last line.
  if (goals.size() > 0) goals[goals.size() - 1].Arrow->SetActive(true);
  BtnSelf->onClick = [id = task.iTaskId] { ShowDetail(id); };
}

static std::ptrdiff_t CountTasksIn(E_TASK_STATE state) {
  return std::ranges::count_if(NPCTask_Module::GetModule().AcceptedTasks(),
                               [&](const auto& task) { return task->bTaskState == state; });
}
bool TaskListPanel::HasFinishedTask() const { return CountTasksIn(E_TASK_STATE_FINISHED) > 0; }

void TaskListPanel::CountTasks() { taskCount = CountTasksIn(E_TASK_STATE_PROGRESS); }

// True for Mode_ShowTaskList, and when an update leaves more tasks in progress than the last
// count: from 2 to 3 is true, from 3 to 2 is false. If one task finishes while another is
// accepted, the count stays equal, and the result is false.
bool TaskListPanel::HandleNotification(const Notification& notification) {
  using Notifications = N::Mode_NPCTask;
  if (notification.Name == Notifications::Mode_NPCTaskShowDetail && notification.Body.Is<int>())
    detailTaskId = notification.Body.As<int>();
  if (notification.Name == Notifications::Mode_NPCTaskFinish && notification.Body.Is<int>()) {
    const auto task = NPCTask_Module::GetModule().GetTaskByID(notification.Body.As<int>());
    if (task) MarlGameViewMgr::Get().ShowTaskFinishTextTips("完成：" + task->sTaskName);  // "finished: …"
  }
  if (notification.Name == Notifications::Mode_ShowTaskList) return true;
  if (notification.Name != Notifications::Mode_NPCTaskInfoUpdate) return false;
  const auto oldCount = taskCount;
  CountTasks();
  return taskCount > oldCount;
}

void TaskListPanel::Fill() {
  tasks.Fill(NPCTask_Module::GetModule().AcceptedTasks(), KeyedBy(&TUserTaskInfo::iTaskId), &TaskLine::Show);
  // Looked up by id each time, so the details close when the server no longer lists the task.
  const auto task = NPCTask_Module::GetModule().GetTaskByID(detailTaskId);
  DetailPanel->GetNode().SetActive(bool(task));
  if (task) DetailPanel->Show(*task);
}

// --- the details of a task

void TaskAwardCell::Show(const TItemInfo& award) {
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(award.iItemId);
  if (item) ImgItem->sprite = MarlGameViewMgr::GetItemIcon(item->sIcon);
  TxtNum->text = std::to_string(award.iItemCount);
}

void TaskDetailsPanel::Awake() {
  TransItemRoot->axis = LayoutAxis::Horizontal;
  BtnClose->onClick = [] { ShowDetail(noTask); };
}

void TaskDetailsPanel::Show(const TUserTaskInfo& task) {
  TxtName->text = task.sTaskName;
  TxtDesc->text = task.sTaskDesc;
  const auto row = CDTMgr::Instance().DT_TaskInfo.GetItemByID(task.iTaskId);
  // Only the hint needs the row. The rest comes from the server's record and is shown without it.
  if (!row) Diagnostic::Error("[NPCTask_DetailPanel] RefreshUI TaskCfg == null");
  TxtHint->text = row ? row->sTaskTips : "";
  TxtHint->GetNode().SetActive(task.bTaskState == E_TASK_STATE_FINISHED);
  TxtState->text = GetTaskStateStr(task.bTaskState);
  ImgState->sprite = MarlGameViewMgr::GetTaskStateBg(task.bTaskState);
  awards.Fill(task.vecAwardInfo, KeyedBy(&TItemInfo::iItemId), &TaskAwardCell::Show);
}
