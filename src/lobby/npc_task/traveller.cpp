// The part of NPCTask_Module for the traveller (Tumeimei, 2001): her tours, her daily award, and the animals that come
// home with her.
#include <utility>

#include "battle/town/award_box.h"
#include "battle/town/town_context.h"
#include "battle/world/entity_kind.h"
#include "battle/world/solo_world.h"
#include "core/log/diagnostic.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/global_timer.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/reward/common_reward_module.h"
#include "lobby/town/town_scene.h"
#include "net/proto_controller.h"
#include "proto/enums.h"
#include "proto/zone.h"
#include "shell/app/scene_state.h"
#include "shell/events/town.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;

static constexpr int traveller = 2001;
static constexpr int retrySeconds = 10;  // s, if the server refuses, or says that she is still away

void NPCTask_Module::SendGetTumeimeiNpcInfo() {
  ProtoController::SendUnlessPending(E_MSG_ID_GET_TUMEIMEI_NPC_INFO, Make<TMsgReqGetTumeimeiNpcInfo>(), this,
                                     &NPCTask_Module::OnTour, OnRefusal::PassReply);
}

// At midnight, there is a new daily award.
void NPCTask_Module::OnZeroTime(const Ref<TMsgZeroTimeNotify>&) {
  if (GetModuleData().TumeimeiInfo) SendGetTumeimeiNpcInfo();
}

void NPCTask_Module::OnTour(const TMsgReqGetTumeimeiNpcInfo&, const Ref<TMsgResGetTumeimeiNpcInfo>& reply) {
  constexpr int unknown = 10903;  // the player has not met her
  if (!reply || reply->iRet == unknown) return;
  const bool isRefused = reply->iRet != 0, wasRefused = std::exchange(GetModuleData().isTourRefused, isRefused);
  if (isRefused) {
    if (!wasRefused) ProtoErrorTip::ShowTips(reply->iRet);
    return QueryTourIn(retrySeconds);
  }
  if (reply->stTumeimeiInfo) SetTour(reply->stTumeimeiInfo);
}

// Takes over her state from any reply, and brings the town in line with it: the traveller, her animal and her award
// box.
void NPCTask_Module::SetTour(Ref<TTumeimeiInfo> now) {
  auto& data = GetModuleData();
  const Ref<TTumeimeiInfo> before = std::exchange(data.TumeimeiInfo, now);
  const bool isAway = now->Status != 0, wasAway = before && before->Status != 0;  // 0: she is in the town
  if (isAway) {
    const int64_t left = now->uComeBackTM - GlobalTimer::GetGlobalTimeStamp();
    QueryTourIn(left > 0 ? left : retrySeconds);
  }
  const auto walksOut = [](int who) { X2LBridge::Post(LMEvent_TumeimeiStartToTour{.EntityID = who}); };
  const bool isInTown = CGameBootState::IsLobbyState();
  if (isInTown && before && isAway && !wasAway)
    walksOut(traveller);  // before isTravellerOnTour, which could hide her at once
  TownContext::Publish([&](TownContext& town) { town.isTravellerOnTour = isAway; });
  if (!isInTown) return;
  const bool comesHome = wasAway && !isAway;
  if (comesHome) X2LBridge::Post(MLEvent_NpcComeBackFromTour{.EntityID = traveller});
  // iZoonID is her animal; 0: none.
  if (before && before->iZoonID > 0 && before->iZoonID != now->iZoonID) walksOut(before->iZoonID);
  if (now->iZoonID > 0) CreateAnimalNPC(now->iZoonID, comesHome);
  if (now->AwardStatus == 0 && !now->vecDayAward.empty())  // 0: not taken yet
    CreateDailyAwardBox();
  else if (std::exchange(data.isDailyAwardBoxCreated, false))
    DoInSoloWorld(CLobbyObjEntity50250::Open);
}

// Makes a change that the server has made, too, but that the reply doesn't have.
void NPCTask_Module::ChangeTour(void (*change)(TTumeimeiInfo& tour)) {
  const auto& before = GetModuleData().TumeimeiInfo;
  if (!before) return;
  const auto now = Make<TTumeimeiInfo>();
  now->ReadFrom(before->Encoded());
  change(*now);
  SetTour(now);
}

void NPCTask_Module::QueryTourIn(int64_t seconds) {
  const auto ask = [] {  // meanwhile, another player may have logged in
    const auto& tour = GetModule().GetModuleData().TumeimeiInfo;
    if (tour && tour->Status != 0) GetModule().SendGetTumeimeiNpcInfo();
  };
  GlobalTimerSystem::Instance().AddTimerEventInTime(TumeimeiReturnTimerEventArgs::EventID, seconds, ask);
}

void NPCTask_Module::SendDispatchTour(int item, int count) {
  if (ProtoController::IsPending(E_MSG_ID_DISPATCH_TOUR)) return;
  const auto request = Make<TMsgReqDispatchTour>();
  request->iCostItemID = item;
  request->iCostItemCnt = count;
  ProtoController::SendRequest(E_MSG_ID_DISPATCH_TOUR, request, &GetModule(), &NPCTask_Module::OnDispatched);
}

void NPCTask_Module::OnDispatched(const TMsgReqDispatchTour&, const Ref<TMsgResDispatchTour>& reply) {
  if (reply && reply->stTumeimeiInfo) SetTour(reply->stTumeimeiInfo);
}

// --- the daily award and the animals

void NPCTask_Module::CreateDailyAwardBox() {
  const Node* const place = Node::Find("DailyAwardBox");
  if (!place || std::exchange(GetModuleData().isDailyAwardBoxCreated, true)) return;
  CreateTownEntity(ETypeEntity::LobbyObj, CLobbyObjEntity50250::Type, *place);
}

void NPCTask_Module::SendNpcDaliyAward(bool doubled) {
  const auto request = Make<TMsgReqGetNpcDayAward>();
  request->bAdDouble = doubled;
  if (ProtoController::IsPending(E_MSG_ID_GET_NPC_DAY_AWARD, *request, &TMsgReqGetNpcDayAward::bAdDouble)) return;
  ProtoController::SendRequest(E_MSG_ID_GET_NPC_DAY_AWARD, request, &GetModule(), &NPCTask_Module::OnDayAward);
}

void NPCTask_Module::OnDayAward(const TMsgReqGetNpcDayAward& request, const Ref<TMsgResGetNpcDayAward>& reply) {
  if (!reply) return;
  if (reply->vecRewards.empty()) { return Diagnostic::Error("[NPCTask_Module] ParseNpcDailyAward rewardnfos == null"); }
  Records<TItemInfo> award = reply->vecRewards;
  if (request.bAdDouble) {  // an ad also gives tickets
    const auto tickets = Make<TItemInfo>();
    tickets->iItemId = adTickets.ItemId;
    tickets->iItemType = adTickets.ItemType;
    tickets->iItemCount = adTickets.ItemCount;
    award.push_back(tickets);
  }
  ShowAward(award);
  ChangeTour([](TTumeimeiInfo& tour) { tour.AwardStatus = 1; });  // 1: taken
}

void NPCTask_Module::CreateAnimalNPC(int animal, bool atExit) {
  const Node* const place = Node::Find(atExit ? "exit" : "pos3001");
  if (place) {
    CreateTownEntity(ETypeEntity::NPCAnimal, animal, *place, GetPosPathList(traveller), GetOutDoorPathList(3001),
                     atExit);
  }
}

void NPCTask_Module::SendDoAnimalEvent(int option) {
  const auto& tour = GetModuleData().TumeimeiInfo;
  if (!tour || ProtoController::IsPending(E_MSG_ID_DO_ANIMAL_EVENT)) return;
  const auto request = Make<TMsgReqDoAnimalEvent>();
  request->iEventID = tour->iEventID;
  request->Opt = uint8_t(option);
  ProtoController::SendRequest(E_MSG_ID_DO_ANIMAL_EVENT, request, this, &NPCTask_Module::OnAnimalEvent);
}

void NPCTask_Module::OnAnimalEvent(const TMsgReqDoAnimalEvent&, const Ref<TMsgResDoAnimalEvent>& reply) {
  if (!reply) return;
  ShowAward(reply->vecRewards);
  ChangeTour([](TTumeimeiInfo& tour) { tour.iZoonID = 0; });
  Achievement_Module::SendAchiValuereq(int(EN_ACHI_TYPE::EN_ACHI_TYPE_RECEIVE_ANIMAL_COUNT), 1);
}
