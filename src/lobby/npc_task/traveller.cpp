// The traveller: when she is away, what she has for the player each day, and the animals that come with her.
#include <utility>

#include "battle/entity/entity_kind.h"
#include "battle/town/award_box.h"
#include "battle/town/town_run.h"
#include "core/log/diagnostic.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/reward/common_reward_module.h"
#include "net/proto_controller.h"
#include "proto/enums.h"
#include "proto/zone.h"
#include "shell/app/global_timer.h"
#include "shell/app/scene_state.h"
#include "shell/do.h"
#include "shell/events/town.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "view/town/town_scene.h"

using enum E_MSG_ID;

static constexpr int traveller = 2001;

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

// --- her day's award, and her animals

void NPCTask_Module::CreateDailyAwardBox() {
  const Node* const place = CGameBootState::IsLobbyState() ? Node::Find("DailyAwardBox") : nullptr;
  if (!place || std::exchange(GetModuleData().isDailyAwardBoxCreated, true)) return;
  PutIntoTown(ETypeEntity::LobbyObj, CLobbyObjEntity50250::Type, *place);
}

void NPCTask_Module::SendNpcDaliyAward(bool doubled) {
  const auto request = Make<TMsgReqGetNpcDayAward>();
  request->bAdDouble = doubled;
  if (doubled) GetModule().GetModuleData().IsAdReward = true;
  ProtoController::AskOnce(E_MSG_ID_GET_NPC_DAY_AWARD, request, &GetModule(), &NPCTask_Module::OnDayAward);
}

void NPCTask_Module::OnDayAward(const TMsgReqGetNpcDayAward&, const Ref<TMsgResGetNpcDayAward>& answer) {
  if (!answer) return;
  auto& data = GetModuleData();
  if (answer->vecRewards.empty()) {
    return Diagnostic::Error("[NPCTask_Module] ParseNpcDailyAward rewardnfos == null");
  }
  if (App_Panel::Instance().IsWindhwoShowing(PanelType::WindowID_NpcAwardPanel)) {  // the box stays
    return Diagnostic::Error("[NPCTask_Module] WindowID_NpcAwardPanel is showing");
  }
  Records<TItemInfo> award = answer->vecRewards;
  if (std::exchange(data.IsAdReward, false)) {
    const auto tickets = Make<TItemInfo>();
    tickets->iItemId = adTickets.ItemId;
    tickets->iItemType = adTickets.ItemType;
    tickets->iItemCount = adTickets.ItemCount;
    award.push_back(tickets);
  }
  ShowAward(award);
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
  ShowAward(answer->vecRewards);
  const auto& tour = GetModuleData().TumeimeiInfo;
  if (tour) X2LBridge::Post(LMEvent_TumeimeiStartToTour{.EntityID = tour->iZoonID});
  Achievement_Module::SendAchiValuereq(int(EN_ACHI_TYPE::EN_ACHI_TYPE_RECEIVE_ANIMAL_COUNT), 1);
}
