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
  if (!camera || !npc.GetNode().IsActive()) return true;  // no arrow points to a hidden person
  const Vector3 onScreen = camera->WorldToViewport(npc.GetNode().WorldTransform().position);
  const bool isBeforeCamera = onScreen.z > 0;
  return isBeforeCamera && onScreen.x >= 0 && onScreen.x <= 1 && onScreen.y >= 0 && onScreen.y <= 1;
}

// The people who have a new task for the player, or wait for a finished one.
static std::set<int> PeopleWithTasks() {
  std::set<int> people;
  for (const auto& task : NPCTask_Module::GetModule().GetModuleData().TaskList) {
    const auto row = CDTMgr::Instance().DT_TaskInfo.GetItemByID(task->iTaskId);
    if (row && task->bTaskState == E_TASK_STATE_INITIALIZE) people.insert(row->iNpcID);
    if (row && task->bTaskState == E_TASK_STATE_FINISHED) people.insert(row->iNpcSubmitID);
  }
  return people;
}

void PeopleArrows::OnEnable() {
  ShowArrow(None, nullptr);
  CUIFrame::Instance().onNotification.Add({this, &PeopleArrows::OnNotification});
}
void PeopleArrows::OnDisable() { CUIFrame::Instance().onNotification.Remove({this, &PeopleArrows::OnNotification}); }

void PeopleArrows::OnNotification(const Notification& notification) {
  if (notification.Name == N::Mode_NPCTask::Mode_NPCTaskTipsStateUpdate) UpdateState();  // the hero has moved
  if (notification.Name == N::Mode_Loading::CloseLoadingActually ||
      notification.Name == N::Mode_NPCTask::Mode_NPCTaskInfoUpdate)
    StartFirstTaskScene();
}

// The person with the first task stays hidden until this event starts the scene. So it is posted when the player sees
// the town, and again when tasks arrive after that.
void PeopleArrows::StartFirstTaskScene() {
  constexpr int firstTask = 1;
  const auto task = NPCTask_Module::GetModule().GetTaskByID(firstTask);
  const bool isTownCovered = App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading);
  const bool isNew = task && task->bTaskState == E_TASK_STATE_INITIALIZE;
  if (!isTownCovered && isNew) X2LBridge::Post(MLEvent_M2L_FirstTaskGuide{});
}

void PeopleArrows::UpdateState() {
  const std::set<int> people = PeopleWithTasks();
  const auto needsArrow = [&](const NPCView* npc) {
    return npc && !IsInView(*npc) && people.contains(npc->BaseEntSelf->IDType);
  };
  // The arrow stays at the same person until he no longer needs it. Then the person with the lowest id is next.
  if (m_CurState == None) {
    m_CurNPCView = {};
    for (const int id : people) {
      auto* const npc = dynamic_cast<NPCView*>(MarlGameViewMgr::Get().FindViewByConfigID(id));
      if (!m_CurNPCView && needsArrow(npc)) m_CurNPCView = npc;
    }
  }
  const auto* const hero = MarlGameViewMgr::Get().OwnHeroView();
  NPCView* const npc = m_CurNPCView.Get();
  if (!hero || !needsArrow(npc)) return ShowArrow(None, nullptr);
  ShowArrow(GetArrowState(hero->GetNode().WorldTransform().position - npc->GetNode().WorldTransform().position), npc);
}

// On the screen, x grows to the right, and z grows upward.
PeopleArrows::State PeopleArrows::GetArrowState(Vector3 fromPersonToHero) {
  const float x = fromPersonToHero.x, z = fromPersonToHero.z;
  if (x == 0 && z == 0) return None;
  const bool isVertical = std::abs(x) < std::abs(z);
  if (isVertical) return z < 0 ? Up : Down;
  return x < 0 ? Right : Left;
}

void PeopleArrows::ShowArrow(State state, NPCView* npc) {
  m_CurState = state;
  m_CurNPCView = npc;
  for (const auto& [arrowState, arrow] :
       {std::pair(Up, up.Get()), {Left, left.Get()}, {Right, right.Get()}, {Down, down.Get()}}) {
    arrow->GetNode().SetActive(arrowState == state);
    if (arrowState != state) continue;
    const auto row = CDTMgr::Instance().DT_NPC.GetItemByID(npc->BaseEntSelf->IDType);
    arrow->TextName->text = row ? row->sRoleName : "";
  }
}
