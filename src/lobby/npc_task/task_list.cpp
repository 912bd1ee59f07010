#include "lobby/npc_task/task_list.h"

#include "lobby/npc_task/npc_task_module.h"
#include "platform/text.h"
#include "view/marl_game_view_mgr.h"

void NPCTask_SummaryItem::Show(const TUserTaskInfo& task) {
  constexpr int finished = 2;
  TxtName->text = task.sTaskName;
  TxtDesc->text = task.sTaskDesc;
  ImgTag->GetNode().SetActive(task.bTaskState >= finished);
  ImgTag->sprite = MarlGameViewMgr::GetTaskStateBg(task.bTaskState);
  TxtTag->text = task.bTaskState == finished ? "已完成" : "已领取";
  std::string lines;
  for (const auto& desire : task.vecDesire) {
    if (!desire) continue;
    const bool isDone = desire->iCurrentNum >= desire->iDesireNum;
    if (!lines.empty()) lines += '\n';
    lines += Format("<color=#9FD3F6>{0}</color><color=#{1}>({2}/{3})</color>", desire->sDesireName,
                    isDone ? "00FF00" : "9FD3F6", desire->iCurrentNum, desire->iDesireNum);
  }
  goals->text = lines;
}

void NPCTask_SummaryPanel::Fill() {
  tasks.Fill(NPCTask_Module::GetModule().AcceptedTasks(), &TUserTaskInfo::iTaskId, &NPCTask_SummaryItem::Show);
}
