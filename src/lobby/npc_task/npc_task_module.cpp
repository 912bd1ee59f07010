#include "lobby/npc_task/npc_task_module.h"

#include <algorithm>

#include "battle/entity/entity_kind.h"
#include "battle/town/award_box.h"
#include "battle/town/town_run.h"
#include "battle/world/battle_run.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/requests.h"
#include "lobby/town/people.h"
#include "net/proto_controller.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "proto/shop.h"
#include "proto/zone.h"
#include "shell/app/global_timer.h"
#include "shell/app/scene_state.h"
#include "shell/do.h"
#include "shell/events/town.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "view/town/town_scene.h"

using enum E_MSG_ID;

static constexpr int traveller = 2001, merchant = 2005;

void NPCTask_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID_CHANGE_NOTIFY, this, &NPCTask_Module::ParseChangeNtf);
}

void NPCTask_Module::Forget() {
  Module::Forget();
  TellWorld();
  TownRun::Publish([](TownRun& town) {
    town.isOnTour = {};
    town.store = {};
  });
}

// They are never changed here, so that the world may read the same ones.
void NPCTask_Module::TellWorld() {
  BattleRun::Publish([&](BattleRun& run) {
    run.npcs = GetModuleData().NpcFavoInfos;
    run.tasks.clear();
    for (const auto& [npc, tasks] : GetModuleData().TaskDic) run.tasks[npc] = tasks;
  });
}

// --- people

void NPCTask_Module::SetNPCCreated() { GetModule().GetModuleData().isDailyAwardBoxCreated = false; }

void NPCTask_Module::SendReqQueryTaskInfo() {
  ProtoController::AskOnce(E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, Make<TMsgReqQueryAllNpcBaseInfo>(), &GetModule(),
                           &NPCTask_Module::OnPeople);
}

void NPCTask_Module::OnPeople(const TMsgReqQueryAllNpcBaseInfo&, const Ref<TMsgResQueryAllNpcBaseInfo>& answer) {
  if (!answer) return;
  auto& people = GetModuleData().NpcFavoInfos;
  people = answer->vecBaseNpcInfo;
  std::erase(people, nullptr);
  std::ranges::sort(people, {}, [](const auto& person) { return person->iNpcID; });
  TellWorld();
  SendReqGetTaskInfo(0);
  if (!CGameBootState::IsLobbyState()) return;
  CreateLobbyNPC(people);
  for (const auto& person : people) Learn(person);
}

void NPCTask_Module::SendReqQueryNpcBaseInfo(int npc) {
  const auto request = Make<TMsgReqQueryNpcBaseInfo>();
  request->iNpcID = npc;
  ProtoController::Ask(E_MSG_ID_QUERY_NPC_BASE_INFO, request, this, &NPCTask_Module::OnPerson);
}

void NPCTask_Module::OnPerson(const TMsgReqQueryNpcBaseInfo&, const Ref<TMsgResQueryNpcBaseInfo>& answer) {
  if (!answer || !answer->stBaseNpcInfo) return;
  const auto& person = answer->stBaseNpcInfo;
  auto& people = GetModuleData().NpcFavoInfos;
  const auto known = std::ranges::find(people, person->iNpcID, [](const auto& each) { return each->iNpcID; });
  if (known != people.end()) *known = person;
  TellWorld();
  Learn(person);
}

void NPCTask_Module::Learn(const Ref<TBaseNpcInfo>& person) {
  X2LBridge::Post(MLEvent_NpcInfoUpdate{.NpcID = person->iNpcID, .Info = person});
  if (person->iNpcID == merchant) SendReqHHZStore();
  if (person->iNpcID == traveller) SendGetTumeimeiNpcInfo();
}

void NPCTask_Module::ParseChangeNtf(const Ref<TMsgChangeNotify>& news) {
  constexpr int people = 15, favour = 16;
  for (const auto& change : news->astChangeTypeList) {
    if (change && change->usType == people) SendReqQueryTaskInfo();
    if (!change || change->usType != favour) continue;
    for (const auto& person : change->astChangeItemlist) {
      if (person) SendReqQueryNpcBaseInfo(int(person->iID));
    }
  }
}

// --- their tasks

Ref<TUserTaskInfo> NPCTask_Module::GetTaskByID(int task) {
  for (const auto& [npc, tasks] : GetModuleData().TaskDic) {
    const auto found = std::ranges::find(tasks, task, [](const auto& each) { return each->iTaskId; });
    if (found != tasks.end()) return *found;
  }
  return nullptr;
}

void NPCTask_Module::SetCurNpcID(int npc, Ref<TUserTaskInfo> task) {
  auto& data = GetModule().GetModuleData();
  data.CurNpcID = npc;
  data.CurTaskInfo = std::move(task);
}

void NPCTask_Module::SendReqGetTaskInfo(int task) {
  const auto request = Make<TMsgReqGetTaskInfo>();
  request->iTaskId = task;
  ProtoController::AskOnce(E_MSG_ID_GET_TASK_INFO, request, this, &NPCTask_Module::OnTasks);
}

void NPCTask_Module::OnTasks(const TMsgReqGetTaskInfo& request, const Ref<TMsgResGetTaskInfo>& answer) {
  if (!answer) return;
  auto& all = GetModuleData().TaskDic;
  if (request.iTaskId == 0) all.clear();
  Records<TUserTaskInfo> changed;
  for (const auto& task : answer->vecTaskData) {
    const auto row = task ? CDTMgr::Instance().DT_TaskInfo.GetItemByID(task->iTaskId) : nullptr;
    if (!row) continue;
    auto& his = all[row->iNpcID];
    const auto known = std::ranges::find(his, task->iTaskId, [](const auto& each) { return each->iTaskId; });
    if (known == his.end()) {
      his.push_back(task);
    } else {
      *known = task;
    }
    changed.push_back(task);
  }
  TellWorld();
  for (const auto& task : changed) {
    const int giver = CDTMgr::Instance().DT_TaskInfo.GetItemByID(task->iTaskId)->iNpcID;
    X2LBridge::Post(MLEvent_UserTaskInfoUpdate{.NPCID = giver, .TaskInfo = task});
  }
  CUIFrame::SendNotification(N::Mode_NPCTask::Mode_NPCTaskInfoUpdate);
}

void NPCTask_Module::SendReqReportTaskProgress(int kind, int desire, int victim) {
  Requests::Make(Format("NPCTask_Module.SendReqReportTaskProgress {0} {1} {2}", kind, desire, victim));
}
void NPCTask_Module::CheckReportKillTask(const std::vector<int>& reported, int victim) {
  Requests::Make(Format("NPCTask_Module.CheckReportKillTask {0} {1}", reported.size(), victim));
}
void NPCTask_Module::RefreshCostTask() { Requests::Make("NPCTask_Module.RefreshCostTask"); }

// --- the traveller

void NPCTask_Module::SendGetTumeimeiNpcInfo() {
  ProtoController::AskOnce(E_MSG_ID_GET_TUMEIMEI_NPC_INFO, Make<TMsgReqGetTumeimeiNpcInfo>(), this,
                           &NPCTask_Module::OnTour, Refusals::HandedOver);
}

void NPCTask_Module::SetTour(Ref<TTumeimeiInfo> tour) {
  TownRun::Publish([&](TownRun& town) { town.isOnTour = tour->Status != 0; });
  GetModuleData().TumeimeiInfo = std::move(tour);
}

void NPCTask_Module::OnTour(const TMsgReqGetTumeimeiNpcInfo&, const Ref<TMsgResGetTumeimeiNpcInfo>& answer) {
  constexpr int unknown = 10903;  // the player has not met her
  if (answer && answer->iRet != 0 && answer->iRet != unknown) ProtoErrorTip::ShowTips(answer->iRet);
  if (!answer || answer->iRet != 0 || !answer->stTumeimeiInfo) return;
  auto& data = GetModuleData();
  const bool wasAway = data.TumeimeiInfo && data.TumeimeiInfo->Status == 1;
  SetTour(answer->stTumeimeiInfo);
  const TTumeimeiInfo& tour = *data.TumeimeiInfo;
  const bool comesHome = wasAway && tour.Status == 0;
  if (tour.AwardStatus == 0 && !tour.vecDayAward.empty()) CreateDailyAwardBox();
  constexpr int untilNextTry = 10;  // s
  if (comesHome) {
    data.isTimerOutToComeback = false;
    X2LBridge::Post(MLEvent_NpcComeBackFromTour{.EntityID = traveller});
  } else if (data.isTimerOutToComeback) {
    AskAgainAt(GlobalTimer::GetGlobalTimeStamp() + untilNextTry);
  }
  if (tour.iZoonID > 0) CreateAnimalNPC(tour.iZoonID, comesHome);
  AskAgainAt(tour.uComeBackTM);
}

void NPCTask_Module::AskAgainAt(int64_t time) {
  if (time <= GlobalTimer::GetGlobalTimeStamp()) return;
  GlobalTimerSystem::Instance().AddTimerEvent(
      TumeimeiReturnTimerEventArgs::EventID, time,
      [] {
        GetModule().GetModuleData().isTimerOutToComeback = true;
        GetModule().SendGetTumeimeiNpcInfo();
      },
      false);
}

void NPCTask_Module::SendDispatchTour(int item, int count) {
  const auto request = Make<TMsgReqDispatchTour>();
  request->iCostItemID = item;
  request->iCostItemCnt = count;
  ProtoController::AskOnce(E_MSG_ID_DISPATCH_TOUR, request, &GetModule(), &NPCTask_Module::OnDispatched);
}

void NPCTask_Module::OnDispatched(const TMsgReqDispatchTour&, const Ref<TMsgResDispatchTour>& answer) {
  if (!answer || !answer->stTumeimeiInfo) return;
  X2LBridge::Post(LMEvent_TumeimeiStartToTour{.EntityID = traveller});  // she walks out, so first
  SetTour(answer->stTumeimeiInfo);
  AskAgainAt(answer->stTumeimeiInfo->uComeBackTM);
}

// --- the day's award, and animals

void NPCTask_Module::CreateDailyAwardBox() {
  const Node* const place = CGameBootState::IsLobbyState() ? Node::Find("DailyAwardBox") : nullptr;
  if (!place || std::exchange(GetModuleData().isDailyAwardBoxCreated, true)) return;
  PutIntoTown(ETypeEntity::LobbyObj, CLobbyObjEntity50250::Type, *place);
}

void NPCTask_Module::SendNpcDaliyAward(bool doubled) {
  const auto request = Make<TMsgReqGetNpcDayAward>();
  request->bAdDouble = GetModule().GetModuleData().IsAdReward = doubled;
  ProtoController::AskOnce(E_MSG_ID_GET_NPC_DAY_AWARD, request, &GetModule(), &NPCTask_Module::OnDayAward);
}

void NPCTask_Module::OnDayAward(const TMsgReqGetNpcDayAward&, const Ref<TMsgResGetNpcDayAward>& answer) {
  auto& data = GetModuleData();
  const bool withTickets = std::exchange(data.IsAdReward, false);
  if (!answer) return;
  if (answer->vecRewards.empty()) {
    return Diagnostic::Error("[NPCTask_Module] ParseNpcDailyAward rewardnfos == null");
  }
  data.AwardItemList = answer->vecRewards;
  if (withTickets) {
    const auto tickets = Make<TItemInfo>();
    tickets->iItemId = 12;
    tickets->iItemType = 1;
    tickets->iItemCount = 2;
    data.AwardItemList.push_back(tickets);
  }
  App_Panel::Instance().ShowWindow(PanelType::WindowID_NpcAwardPanel);
  data.isDailyAwardBoxCreated = false;
  DoOnLogicCore(CLobbyObjEntity50250::Open);
}

void NPCTask_Module::CreateAnimalNPC(int animal, bool atExit) {
  const Node* const place = CGameBootState::IsLobbyState() ? Node::Find(atExit ? "exit" : "pos3001") : nullptr;
  if (place) {
    PutIntoTown(ETypeEntity::NPCAnimal, animal, *place, GetPosPathList(traveller), GetOutDoorPathList(3001));
  }
}

void NPCTask_Module::SendDoAnimalEvent(int option) {
  const auto& tour = GetModuleData().TumeimeiInfo;
  if (!tour) return;
  const auto request = Make<TMsgReqDoAnimalEvent>();
  request->iEventID = tour->iEventID;
  request->Opt = uint8_t(option);
  ProtoController::AskOnce(E_MSG_ID_DO_ANIMAL_EVENT, request, this, &NPCTask_Module::OnAnimalEvent);
}

void NPCTask_Module::OnAnimalEvent(const TMsgReqDoAnimalEvent&, const Ref<TMsgResDoAnimalEvent>& answer) {
  if (!answer) return;
  auto& data = GetModuleData();
  data.AwardItemList = answer->vecRewards;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_NpcAwardPanel);
  if (data.TumeimeiInfo) X2LBridge::Post(LMEvent_TumeimeiStartToTour{.EntityID = data.TumeimeiInfo->iZoonID});
  Achievement_Module::SendAchiValuereq(int(EN_ACHI_TYPE::EN_ACHI_TYPE_RECEIVE_ANIMAL_COUNT), 1);
}

// --- the merchant

void NPCTask_Module::SendReqHHZStore() {
  ProtoController::AskOnce(E_MSG_ID_HHZ_STORE, Make<TMsgReqHHZStore>(), this, &NPCTask_Module::OnStore);
}
void NPCTask_Module::SendReqHHZStoreRefresh(bool free) {
  const auto request = Make<TMsgReqHHZStoreRefresh>();
  request->bAdFree = free;
  ProtoController::AskOnce(E_MSG_ID_HHZ_STORE_REFRESH, request, &GetModule(), &NPCTask_Module::OnNewStore);
}

void NPCTask_Module::OnStore(const TMsgReqHHZStore&, const Ref<TMsgResHHZStore>& answer) {
  if (answer) SetStore(*answer);
}
void NPCTask_Module::OnNewStore(const TMsgReqHHZStoreRefresh&, const Ref<TMsgResHHZStoreRefresh>& answer) {
  if (answer && answer->stPanel) SetStore(*answer->stPanel);
}

void NPCTask_Module::SetStore(const TMsgResHHZStore& store) {
  TownRun::Publish([&](TownRun& town) {
    town.store = {.sales = {store.vecSaleID.begin(), store.vecSaleID.end()},
                  .refreshCost = store.iNextRefreshCost,
                  .freeRefreshes = store.shFreeCnt};
  });
  X2MBridge::Post(LMEvent_DiQoShopOrInfoRefresh{.IsShopReFresh = true});
}
