#include "lobby/npc_task/people_arrows.h"

#include <cmath>

#include "battle/world/base_entity.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/town/people_views.h"
#include "platform/engine/camera.h"
#include "proto/enums.h"
#include "proto/task.h"
#include "shell/events/town.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "view/marl_game_view_mgr.h"

static bool IsInView(const NPCView& npc) {
  const Camera* const camera = Camera::Find("MainCamera");
  if (!camera || !npc.GetNode().IsActive()) return true;
  const Vector3 place = camera->WorldToViewport(npc.GetNode().WorldTransform().position);
  return place.z > 0 && place.x >= 0 && place.x <= 1 && place.y >= 0 && place.y <= 1;
}

// The people who give a new task, or take back a finished one.
static std::set<int> PeopleWithTasks() {
  std::set<int> people;
  for (const auto& task : NPCTask_Module::GetModule().GetModuleData().TaskList) {
    const auto row = CDTMgr::Instance().DT_TaskInfo.GetItemByID(task->iTaskId);
    if (row && task->bTaskState == E_TASK_STATE_INITIALIZE) people.insert(row->iNpcID);
    if (row && task->bTaskState == E_TASK_STATE_FINISHED) people.insert(row->iNpcSubmitID);
  }
  return people;
}

void NPCTips::OnEnable() {
  ShowArrow(None, nullptr);
  CUIFrame::Instance().onNotification.Add({this, &NPCTips::OnNotification});
}
void NPCTips::OnDisable() { CUIFrame::Instance().onNotification.Remove({this, &NPCTips::OnNotification}); }

void NPCTips::OnNotification(const Notification& notification) {
  if (notification.Name == N::Mode_NPCTask::Mode_NPCTaskTipsStateUpdate) UpdateState();  // the hero has moved
  if (notification.Name == N::Mode_Loading::CloseLoadingActually ||
      notification.Name == N::Mode_NPCTask::Mode_NPCTaskInfoUpdate)
    StartFirstTaskScene();
}

// The person with the first task stays hidden until this event starts the scene. So it is posted when the player sees
// the town, and again when tasks arrive after that.
void NPCTips::StartFirstTaskScene() {
  constexpr int first = 1;
  const auto task = NPCTask_Module::GetModule().GetTaskByID(first);
  const bool isCovered = App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading);
  if (!isCovered && task && task->bTaskState == E_TASK_STATE_INITIALIZE) X2LBridge::Post(MLEvent_M2L_FirstTaskGuide{});
}

void NPCTips::UpdateState() {
  const auto waitsOutside = [awaited = PeopleWithTasks()](const NPCView* npc) {
    return npc && !IsInView(*npc) && awaited.contains(npc->BaseEntSelf->IDType);
  };
  // The arrow stays at the same person until he no longer needs it. Then the one with the lowest id is next.
  if (m_CurState == None) {
    constexpr int first = 2001, last = 2005;
    m_CurNPCView = {};
    for (int id = last; id >= first; --id) {
      auto* const npc = dynamic_cast<NPCView*>(MarlGameViewMgr::Get().FindViewByConfigID(id));
      if (waitsOutside(npc)) m_CurNPCView = npc;
    }
  }
  const auto* const hero = MarlGameViewMgr::Get().OwnHeroView();
  NPCView* const npc = m_CurNPCView.Get();
  if (!hero || !waitsOutside(npc)) return ShowArrow(None, nullptr);
  ShowArrow(GetArrowState(hero->GetNode().WorldTransform().position - npc->GetNode().WorldTransform().position), npc);
}

NPCTips::State NPCTips::GetArrowState(Vector3 way) {
  if (way.x == 0 && way.z == 0) return None;
  if (std::abs(way.x) < std::abs(way.z)) return way.z < 0 ? Up : Down;
  return way.x < 0 ? Right : Left;
}

void NPCTips::ShowArrow(State state, NPCView* npc) {
  m_CurState = state;
  m_CurNPCView = npc;
  for (const auto& [shows, arrow] :
       {std::pair(Up, up.Get()), {Left, left.Get()}, {Right, right.Get()}, {Down, down.Get()}}) {
    arrow->GetNode().SetActive(shows == state);
    if (shows != state) continue;
    const auto row = CDTMgr::Instance().DT_NPC.GetItemByID(npc->BaseEntSelf->IDType);
    arrow->TextName->text = row ? row->sRoleName : "";
  }
}
