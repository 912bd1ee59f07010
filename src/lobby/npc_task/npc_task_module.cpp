#include "lobby/npc_task/npc_task_module.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "battle/town/town_context.h"
#include "battle/world/battle_context.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/shop/shop_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/town/arrivals.h"
#include "lobby/warehouse/ware_house_module.h"
#include "net/proto_controller.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "proto/shop.h"
#include "proto/zone.h"
#include "shell/app/game_boot.h"
#include "shell/events/battle.h"
#include "shell/events/town.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

using enum E_MSG_ID;

static constexpr int traveller = 2001, merchant = 2005;  // ids of people

void NPCTask_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID_CHANGE_NOTIFY, this, &NPCTask_Module::ParseChangeNtf);
  ProtoController::addRecvCallback(E_MSG_ID_ZERO_TIME_NOTIFY, this, &NPCTask_Module::OnZeroTime);
}

void NPCTask_Module::ClearData() {
  Module::ClearData();
  PublishLists();
  TownContext::Publish([](TownContext& town) {
    town.isTravellerOnTour = {};
    town.store = {};
  });
}

// The logic core reads the same records. So they are never changed here, but replaced by changed copies.
void NPCTask_Module::PublishLists() {
  BattleContext::Publish([&](BattleContext& run) {
    run.npcs = GetModuleData().NpcFavoInfos;
    run.tasks = GetModuleData().TaskList;
  });
}

// --- people

void NPCTask_Module::SetNPCCreated() { GetModule().GetModuleData().isDailyAwardBoxCreated = false; }

void NPCTask_Module::SendReqQueryTaskInfo() {
  ProtoController::SendRequest(E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, Make<TMsgReqQueryAllNpcBaseInfo>(), &GetModule(),
                               &NPCTask_Module::OnPeople);
}

void NPCTask_Module::OnPeople(const TMsgReqQueryAllNpcBaseInfo&, const Ref<TMsgResQueryAllNpcBaseInfo>& reply) {
  if (!reply) return;
  auto& people = GetModuleData().NpcFavoInfos;
  people = reply->vecBaseNpcInfo;
  std::ranges::sort(people, {}, &TBaseNpcInfo::iNpcID);
  PublishLists();
  SendReqGetTaskInfo();
  if (!CGameBootState::IsLobbyState()) return;
  CreateLobbyNPC(people);
  ShowAward({});  // shows awards that came during a run
  for (const auto& person : people) OnPersonUpdated(person);
}

void NPCTask_Module::SendReqQueryNpcBaseInfo(int npc) {
  const auto request = Make<TMsgReqQueryNpcBaseInfo>();
  request->iNpcID = npc;
  ProtoController::SendRequest(E_MSG_ID_QUERY_NPC_BASE_INFO, request, this, &NPCTask_Module::OnPerson);
}

void NPCTask_Module::OnPerson(const TMsgReqQueryNpcBaseInfo&, const Ref<TMsgResQueryNpcBaseInfo>& reply) {
  if (!reply || !reply->stBaseNpcInfo) return;
  const auto& person = reply->stBaseNpcInfo;
  auto& people = GetModuleData().NpcFavoInfos;
  const auto oldState = std::ranges::find(people, person->iNpcID, &TBaseNpcInfo::iNpcID);
  if (oldState != people.end()) *oldState = person;
  PublishLists();
  OnPersonUpdated(person);
}

// Shows a person's new state in the town. The merchant's goods and the traveller's tour are requested with it.
void NPCTask_Module::OnPersonUpdated(const Ref<TBaseNpcInfo>& person) {
  X2LBridge::Post(MLEvent_NpcInfoUpdate{.NpcID = person->iNpcID, .Info = person});
  if (person->iNpcID == merchant) SendReqHHZStore();
  if (person->iNpcID == traveller) SendGetTumeimeiNpcInfo();
}

void NPCTask_Module::SendReqAddNpc(int npc) {
  const auto request = Make<TMsgReqAddNpc>();
  request->iNpcID = npc;
  ProtoController::SendRequest(E_MSG_ID_ADD_NPC, request, this, &NPCTask_Module::OnNpcAdded);
}
void NPCTask_Module::OnNpcAdded(const TMsgReqAddNpc&, const Ref<TMsgResAddNpc>& reply) {
  if (reply) SendReqGetTaskInfo();
}

void NPCTask_Module::ParseChangeNtf(const Ref<TMsgChangeNotify>& notification) {
  ModuleData& data = GetModuleData();
  for (const auto& change : notification->astChangeTypeList) {
    if (change->usType == NotifyType_Npc) SendReqQueryTaskInfo();
    if (change->usType != NotifyTYPE_Npc_Lvl) continue;
    for (const auto& person : change->astChangeItemlist) {
      constexpr int firstLevel = 1;  // the person didn't know the player before
      const int newLevel = person->iCurCnt, levelChange = person->iChangeCnt;
      if (levelChange > 0 && newLevel == firstLevel) {
        data.ChangeItem.push_back(person);
        App_Panel::Instance().ShowWindow(PanelType::WindowID_NpcKnowPanel);
      } else if (levelChange > 0) {
        data.ChangeItemLv.push_back(person);
        App_Panel::Instance().ShowWindow(PanelType::WindowID_NpcFavorUpPanel);
      }
      SendReqQueryNpcBaseInfo(int(person->iID));
    }
  }
}

// --- their tasks

Ref<TUserTaskInfo> NPCTask_Module::GetTaskByID(int task) {
  const auto& tasks = GetModuleData().TaskList;
  const auto found = std::ranges::find(tasks, task, &TUserTaskInfo::iTaskId);
  return found == tasks.end() ? nullptr : *found;
}

Records<TUserTaskInfo> NPCTask_Module::AcceptedTasks() {
  Records<TUserTaskInfo> accepted = GetModuleData().TaskList;
  std::erase_if(accepted, [](const auto& task) { return task->bTaskState == E_TASK_STATE_INITIALIZE; });
  return accepted;
}

void NPCTask_Module::SetCurNpcID(int npc, Ref<TUserTaskInfo> task) {
  auto& data = GetModule().GetModuleData();
  data.CurNpcID = npc;
  data.CurTaskInfo = std::move(task);
}

void NPCTask_Module::SendReqGetTaskInfo() {
  ProtoController::SendRequest(E_MSG_ID_GET_TASK_INFO, Make<TMsgReqGetTaskInfo>(), this, &NPCTask_Module::OnTasks);
}

void NPCTask_Module::OnTasks(const TMsgReqGetTaskInfo&, const Ref<TMsgResGetTaskInfo>& reply) {
  if (!reply) return;
  auto& data = GetModuleData();
  auto& tasks = data.TaskList;
  tasks.clear();
  std::vector<int> taskIds;
  for (const auto& task : reply->vecTaskData) {
    taskIds.push_back(task->iTaskId);

    // If the reply has a task twice, the last record counts.
    const auto duplicate = std::ranges::find(tasks, task->iTaskId, &TUserTaskInfo::iTaskId);
    if (duplicate == tasks.end())
      tasks.push_back(task);
    else
      *duplicate = task;

    // If the task was in an earlier list, and is finished since then, the player sees a text.
    const bool isFinished = task->bTaskState >= E_TASK_STATE_FINISHED;
    const auto [wasFinished, isNewTask] = data.wasFinished.try_emplace(task->iTaskId, isFinished);
    const bool isFinishedNow = !isNewTask && isFinished && !wasFinished->second;
    wasFinished->second = isFinished;
    if (isFinishedNow) CUIFrame::SendNotification(N::Mode_NPCTask::Mode_NPCTaskFinish, task->iTaskId);
  }
  App_Panel::Instance().ShowFriendInvite();  // the bar at the side, which lists the tasks
  RefreshCostTask();
  PublishTasks(taskIds);
}

// Tells the logic core and the windows about the new state of these tasks.
void NPCTask_Module::PublishTasks(const std::vector<int>& tasks) {
  PublishLists();
  for (const int id : tasks) {
    const auto task = GetTaskByID(id);
    if (task) X2LBridge::Post(MLEvent_UserTaskInfoUpdate{.NPCID = task->iNpcID, .TaskInfo = task});
  }
  CUIFrame::SendNotification(N::Mode_NPCTask::Mode_NPCTaskInfoUpdate);
}

static Ref<TUserTaskInfo> CopyOf(const TUserTaskInfo& task) {
  const auto copy = Make<TUserTaskInfo>();
  copy->ReadFrom(task.Encoded());
  return copy;
}

static bool IsDelivery(const Ref<TSimpleDesire>& desire) { return desire->iCommonId == E_TASK_TARGET_COST; }

// Returns a copy of an accepted task, with the number of items that the player has now in the bag and in the warehouse.
// The copy is finished if all its goals are reached.
static Ref<TUserTaskInfo> CountDeliveries(const TUserTaskInfo& task) {
  const auto counted = CopyOf(task);
  for (const auto& desire : counted->vecDesire) {
    if (!IsDelivery(desire)) continue;
    desire->iCurrentNum = BackPack_Module::GetModule().GetModuleData().GetAllItemCount(desire->iItemId) +
                          WareHouse_Module::GetModule().GetModuleData().GetItemCount(desire->iItemId);
  }
  const auto isReached = [](const auto& desire) { return desire->iCurrentNum >= desire->iDesireNum; };
  const bool isFinished = std::ranges::all_of(counted->vecDesire, isReached);
  counted->bTaskState = isFinished ? E_TASK_STATE_FINISHED : E_TASK_STATE_PROGRESS;
  return counted;
}

void NPCTask_Module::RefreshCostTask() {
  std::vector<int> changedTasks;
  for (auto& task : GetModule().GetModuleData().TaskList) {
    // The others are only offered, or their reward is claimed, and the items are delivered already.
    const bool isRunning = task->bTaskState == E_TASK_STATE_PROGRESS || task->bTaskState == E_TASK_STATE_FINISHED;
    if (!isRunning || std::ranges::none_of(task->vecDesire, IsDelivery)) continue;
    const auto before = std::exchange(task, CountDeliveries(*task));
    if (task->Encoded() != before->Encoded()) changedTasks.push_back(task->iTaskId);
  }
  if (!changedTasks.empty()) GetModule().PublishTasks(changedTasks);
}

void NPCTask_Module::SendProgress(int kind, int desire, int value, AfterTalk afterTalk) {
  const auto request = Make<TMsgReqReportTaskProgress>();
  request->iEventID = kind;
  request->iDisireId = desire;
  request->iValue = value;
  ProtoController::SendRequest(E_MSG_ID_REPORT_TASK_PROGRESS, request, &GetModule(), &NPCTask_Module::OnProgress,
                               afterTalk);
}

// --- talks

void NPCTask_Module::FinishTalk(int lastLine) {
  const auto task = GetModuleData().CurTaskInfo;
  if (!task) return;
  const auto newestState = GetTaskByID(task->iTaskId);
  const bool isOutdated = newestState && newestState->bTaskState > task->bTaskState;
  if (isOutdated) return;  // the reply to an earlier talk came during this one
  const auto row = CDTMgr::Instance().DT_TaskInfo.GetItemByID(task->iTaskId);
  if (!row) return Diagnostic::Error("对应任务找不到:{0}", task->iTaskId);  // "no such task"
  if (task->bTaskState == E_TASK_STATE_INITIALIZE)
    AcceptTask(*row);
  else if (task->bTaskState <= E_TASK_STATE_FINISHED)
    HandInTask(*task, *row, lastLine);
}

void NPCTask_Module::AcceptTask(const TTaskInfo& row) {
  AfterTalk afterTalk{.scene = CGameBoot::Instance()->Launcher()};
  // The person leaves the town if the hero has to find him in a run. The person with the first task leaves, too.
  constexpr int firstTask = 1;
  const bool waitsInRun = row.iNpcID == row.iNpcCompleteID;
  if (waitsInRun || row.iTaskId == firstTask) afterTalk.leaver = row.iNpcID;
  const auto request = Make<TMsgReqAcceptTask>();
  request->iTaskId = row.iTaskId;
  ProtoController::SendUnlessPending(E_MSG_ID_ACCEPT_TASK, request, this, &NPCTask_Module::OnTaskAccepted, afterTalk);
}

// The person who disappears after a talk that completes the task or hands it in; 0: nobody. iNpcCompleteID is the
// person with whom the player completes a task in progress, and iNpcSubmitID the one to whom he hands in a finished
// task.
int NPCTask_Module::FindLeaver(const TUserTaskInfo& task, const TTaskInfo& row) {
  const bool isInRun = !CGameBootState::IsLobbyState();
  if (isInRun) return task.bTaskState == E_TASK_STATE_PROGRESS ? row.iNpcCompleteID : row.iNpcSubmitID;
  const auto isSubmitPerson = [&](const auto& person) { return person->iNpcID == row.iNpcSubmitID; };
  const bool livesInTown = std::ranges::any_of(GetModuleData().NpcFavoInfos, isSubmitPerson);
  return livesInTown ? 0 : row.iNpcSubmitID;  // others came only for this task
}

// Reports the goals that the player reaches by talking, and draws the task's award.
void NPCTask_Module::HandInTask(const TUserTaskInfo& task, const TTaskInfo& row, int lastLine) {
  const auto awardRequest = Make<TMsgReqGetTaskInfo>();
  awardRequest->iTaskId = task.iTaskId;
  if (ProtoController::IsPending(E_MSG_ID_DRAW_TASK_AWARD, *awardRequest)) return;  // of the last talk

  const AfterTalk afterTalk{.scene = CGameBoot::Instance()->Launcher(), .leaver = FindLeaver(task, row)};

  // The goals. The person disappears with the reply to the last of these requests.
  struct Report {
    int kind, desire, value;
  };
  std::vector<Report> reports;
  for (const auto& goal : task.vecDesire) {
    const int kind = goal->iCommonId, desire = goal->iDesireId;
    const bool isTalk = kind == E_TASK_TARGET_DIALOG && task.bTaskState == E_TASK_STATE_PROGRESS;
    const bool isDelivery = kind == E_TASK_TARGET_COST && task.bTaskState == E_TASK_STATE_FINISHED;
    if (isTalk) reports.push_back({kind, desire, lastLine});
    if (isDelivery) reports.push_back({kind, desire, goal->iDesireNum});
    // A rescue is reported in both states. Its value is the person who has given the task.
    if (kind == E_TASK_TARGET_RESCUE) reports.push_back({kind, desire, row.iNpcID});
  }
  const bool isInRun = !CGameBootState::IsLobbyState();
  const bool isAwardLater = isInRun && row.iNpcSubmitID != 0;  // the player gets it when he talks to that person
  for (const Report& report : reports) {
    const bool isLastRequest = isAwardLater && &report == &reports.back();
    SendProgress(report.kind, report.desire, report.value, isLastRequest ? afterTalk : AfterTalk());
  }

  // The award.
  if (!isAwardLater) {
    ProtoController::SendRequest(E_MSG_ID_DRAW_TASK_AWARD, awardRequest, this, &NPCTask_Module::OnTaskAward, afterTalk);
  } else if (reports.empty()) {
    afterTalk.RemoveLeaver();
  }
}

bool NPCTask_Module::AfterTalk::IsSameScene() const {
  return scene && scene.Get() == CGameBoot::Instance()->Launcher();
}

void NPCTask_Module::AfterTalk::RemoveLeaver() const {
  if (leaver == 0 || !IsSameScene()) return;
  if (Battle_Module::IsTeamMode()) {  // all devices have to remove the person in the same frame
    X2LBridge::Post(MLEvent_RemoveNpcEntity{.NpcID = leaver});
  } else {
    X2LBridge::Post(MLEvent_M2L_HideNPC{.Hide = true, .NPCID = leaver});
  }
}

void NPCTask_Module::OnTaskAccepted(const TMsgReqAcceptTask& request, const Ref<TMsgResAcceptTask>& reply,
                                    AfterTalk afterTalk) {
  if (!reply) return;
  afterTalk.RemoveLeaver();
  SetTaskState(request.iTaskId, E_TASK_STATE_PROGRESS);
}

// Changes the state at once, in case the player talks to the person again, and then requests the list.
void NPCTask_Module::SetTaskState(int task, E_TASK_STATE state) {
  for (auto& info : GetModuleData().TaskList) {
    if (info->iTaskId != task) continue;
    info = CopyOf(*info);
    info->bTaskState = state;
  }
  PublishTasks({task});
  SendReqGetTaskInfo();
}

void NPCTask_Module::OnProgress(const TMsgReqReportTaskProgress&, const Ref<TMsgResReportTaskProgress>& reply,
                                AfterTalk afterTalk) {
  if (!reply) return;
  afterTalk.RemoveLeaver();
  // Each kill is reported, and after a lost connection there may be hundreds of reports at once. While the list is
  // pending, only the reply to the last report requests it again.
  const bool isLastReport = !ProtoController::IsPending(E_MSG_ID_REPORT_TASK_PROGRESS);
  if (isLastReport || !ProtoController::IsPending(E_MSG_ID_GET_TASK_INFO)) SendReqGetTaskInfo();
}

void NPCTask_Module::OnTaskAward(const TMsgReqGetTaskInfo& request, const Ref<TMsgResDrawTaskAward>& reply,
                                 AfterTalk afterTalk) {
  if (!reply) return;
  afterTalk.RemoveLeaver();
  const bool isStillInRun = CGameBootState::IsBattleState() && afterTalk.IsSameScene();
  if (isStillInRun)
    DropAward(reply->vecRewards);
  else
    ShowAward(reply->vecRewards);  // in the town
  SetTaskState(request.iTaskId, E_TASK_STATE_ALREADY);
}

void NPCTask_Module::DropAward(const Records<TItemInfo>& items) {
  MLEvent_PropCreate props;
  for (const auto& item : items) {
    props.PropDataList.push_back({.Numebr = int(item->iItemCount), .IiD = int(item->iItemId)});
  }
  if (!Battle_Module::IsTeamMode()) return X2LBridge::Post(props);
  for (const PropData& prop : props.PropDataList) X2LBridge::Post(MLEvent_PropPick{.propData = prop});
}

// Shows these items in a window, together with all that the player hasn't seen yet. In a run, they wait for the town.
// If the window is open, it opens once more when the player closes it.
void NPCTask_Module::ShowAward(const Records<TItemInfo>& items) {
  auto& unseen = GetModuleData().AwardItemList;
  std::ranges::copy(items, std::back_inserter(unseen));
  if (!unseen.empty() && CGameBootState::IsLobbyState())
    App_Panel::Instance().ShowWindow(PanelType::WindowID_NpcAwardPanel);
}

// --- the merchant

static constexpr int emptyShelf = 0;

static void ChangeStore(const std::function<void(std::optional<TownContext::Store>& store)>& change) {
  TownContext::Publish([&](TownContext& town) { change(town.store); });
  X2MBridge::Post(LMEvent_DiQoShopOrInfoRefresh{.IsShopReFresh = true});
}

// The shop's module requests the goods. If a purchase got no reply, it also learns from them whether it has succeeded.
void NPCTask_Module::SendReqHHZStore() { CommonShop_Module::GetModule().Refresh(); }

// Until the reply comes, the shelves are empty, and the player can't ask for new goods again: their price may have
// changed.
void NPCTask_Module::SendReqHHZStoreRefresh(bool free) {
  const auto request = Make<TMsgReqHHZStoreRefresh>();
  request->bAdFree = free;
  // Requests with an ad and without one both count.
  if (ProtoController::IsPending(E_MSG_ID_HHZ_STORE_REFRESH, *request, &TMsgReqHHZStoreRefresh::bAdFree)) return;
  ProtoController::SendRequest(E_MSG_ID_HHZ_STORE_REFRESH, request, &GetModule(), &NPCTask_Module::OnNewStore);
  ChangeStore([](auto& store) { store.reset(); });
}
void NPCTask_Module::OnNewStore(const TMsgReqHHZStoreRefresh&, const Ref<TMsgResHHZStoreRefresh>& reply) {
  if (reply && reply->stPanel) SetStore(*reply->stPanel);
}

void NPCTask_Module::SetStore(const TMsgResHHZStore& store) {
  std::vector<int> sales(store.vecSaleID.begin(), store.vecSaleID.end());
  std::ranges::replace_if(sales, CommonShop_Module::IsPurchasePending, emptyShelf);
  ChangeStore([&](auto& townStore) {
    townStore = {.saleIDs = sales, .refresh = {.cost = store.iNextRefreshCost, .freeCount = store.shFreeCnt}};
  });
}

void NPCTask_Module::RemoveFromStore(int sale) {
  ChangeStore([=](auto& store) {
    if (store) std::ranges::replace(store->saleIDs, sale, emptyShelf);
  });
}
