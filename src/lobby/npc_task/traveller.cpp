// The part of NPCTask_Module for the traveller (Tumeimei, 2001): her tours, her daily award, and the animals that come
// home with her.
#include <utility>

#include "battle/town/award_box.h"
#include "battle/town/town_context.h"
#include "battle/world/entity_kind.h"
#include "battle/world/solo_world.h"
#include "core/log/diagnostic.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/bag/earnings.h"
#include "lobby/global_timer.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/reward/common_reward_module.h"
#include "lobby/town/town_scene.h"
#include "net/proto_controller.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "proto/zone.h"
#include "shell/app/scene_state.h"
#include "shell/events/town.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;

static constexpr int traveller = 2001;          // the id of this person
static constexpr int retrySeconds = 10;         // if the server refuses, or says that she is still away
enum TourState : uint8_t { InTown, OnTour };    // TTumeimeiInfo::Status
enum AwardState : uint8_t { NotTaken, Taken };  // TTumeimeiInfo::AwardStatus

void NPCTask_Module::SendGetTumeimeiNpcInfo() {
  ProtoController::SendUnlessPending(E_MSG_ID_GET_TUMEIMEI_NPC_INFO, Make<TMsgReqGetTumeimeiNpcInfo>(), this,
                                     &NPCTask_Module::OnTour, OnRefusal::CallbackHandlesError);
}

// At midnight, there is a new daily award.
void NPCTask_Module::OnZeroTime(const Ref<TMsgZeroTimeNotify>&) {
  if (GetModuleData().TumeimeiInfo) SendGetTumeimeiNpcInfo();
}

void NPCTask_Module::OnTour(const TMsgReqGetTumeimeiNpcInfo&, const Ref<TMsgResGetTumeimeiNpcInfo>& reply) {
  const bool hasNotMetHer = reply && reply->iRet == E_SVR_RET_UNKNOW_NPC;
  if (!reply || hasNotMetHer) return;
  const bool isRefused = reply->iRet != 0;
  const bool wasRefused = std::exchange(GetModuleData().isTourRefused, isRefused);
  if (isRefused) {  // the player sees the error only once
    if (!wasRefused) ProtoErrorTip::ShowTips(reply->iRet);
    return QueryTourIn(retrySeconds);
  }
  if (reply->stTumeimeiInfo) SetTour(reply->stTumeimeiInfo);
}

// Takes over the traveller's new state. The town then shows her, her animal and the box with her award as this state
// says.
void NPCTask_Module::SetTour(Ref<TTumeimeiInfo> tour) {
  auto& data = GetModuleData();
  const Ref<TTumeimeiInfo> oldTour = std::exchange(data.TumeimeiInfo, tour);
  const bool isAway = tour->Status != InTown, wasAway = oldTour && oldTour->Status != InTown;
  if (isAway) {
    const int64_t secondsLeft = tour->uComeBackTM - GlobalTimer::GetGlobalTimeStamp();
    QueryTourIn(secondsLeft > 0 ? secondsLeft : retrySeconds);
  }

  // The traveller. The event that lets her walk out of the town comes first: isTravellerOnTour could hide her at once.
  const auto letWalkOut = [](int npc) { X2LBridge::Post(LMEvent_TumeimeiStartToTour{.EntityID = npc}); };
  const bool isPlayerInTown = CGameBootState::IsLobbyState();
  if (isPlayerInTown && oldTour && isAway && !wasAway) letWalkOut(traveller);
  TownContext::Publish([&](TownContext& town) { town.isTravellerOnTour = isAway; });
  if (!isPlayerInTown) return;
  const bool comesHome = wasAway && !isAway;
  if (comesHome) X2LBridge::Post(MLEvent_NpcComeBackFromTour{.EntityID = traveller});

  // Her animal: iZoonID, or 0.
  if (oldTour && oldTour->iZoonID > 0 && oldTour->iZoonID != tour->iZoonID) letWalkOut(oldTour->iZoonID);
  if (tour->iZoonID > 0) CreateAnimalNPC(tour->iZoonID, comesHome);

  // The box with her daily award.
  const bool hasAward = tour->AwardStatus == NotTaken && !tour->vecDayAward.empty();
  if (hasAward) {
    CreateDailyAwardBox();
  } else if (data.isDailyAwardBoxCreated) {
    data.isDailyAwardBoxCreated = false;
    DoInSoloWorld(DailyAwardChest::Open);  // the box opens and disappears
  }
}

// For changes that the server has made without sending the new state.
void NPCTask_Module::ChangeTour(void (*change)(TTumeimeiInfo& tour)) {
  const auto& oldTour = GetModuleData().TumeimeiInfo;
  if (!oldTour) return;
  const auto newTour = Make<TTumeimeiInfo>();
  newTour->ReadFrom(oldTour->Encoded());
  change(*newTour);
  SetTour(newTour);
}

void NPCTask_Module::QueryTourIn(int64_t seconds) {
  const auto query = [] {  // checks again, because another player may have logged in meanwhile
    const ModuleData& data = GetModule().GetModuleData();
    const bool isAway = data.TumeimeiInfo && data.TumeimeiInfo->Status != InTown;
    if (isAway || data.isTourRefused) GetModule().SendGetTumeimeiNpcInfo();
  };
  GlobalTimerSystem::Instance().AddTimerEventInTime(TumeimeiReturnTimerEventArgs::EventID, seconds, query);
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
  bool& isCreated = GetModuleData().isDailyAwardBoxCreated;
  if (!place || isCreated) return;
  isCreated = true;
  CreateTownEntity(ETypeEntity::LobbyObj, DailyAwardChest::Type, *place);
}

void NPCTask_Module::SendNpcDaliyAward(bool doubled) {
  const auto request = Make<TMsgReqGetNpcDayAward>();
  if (Earnings_Module::IsBeingClaimed(E_MSG_ID_GET_NPC_DAY_AWARD, *request)) return;
  request->bAdDouble = doubled;
  const auto& tour = GetModule().GetModuleData().TumeimeiInfo;
  if (doubled && tour)
    Earnings_Module::RequestItems(TwiceAsMuch(RewardsOf(tour->vecDayAward)), E_MSG_ID_GET_NPC_DAY_AWARD, request,
                                  &GetModule(), &NPCTask_Module::OnDayAward);
  else
    ProtoController::SendRequest(E_MSG_ID_GET_NPC_DAY_AWARD, request, &GetModule(), &NPCTask_Module::OnDayAward);
}

void NPCTask_Module::OnDayAward(const TMsgReqGetNpcDayAward& request, const Ref<TMsgResGetNpcDayAward>& reply) {
  if (!reply) return;
  if (reply->vecRewards.empty()) return Diagnostic::Error("[NPCTask_Module] ParseNpcDailyAward rewardnfos == null");
  Records<TItemInfo> award = reply->vecRewards;
  if (request.bAdDouble) {  // an ad also gives tickets
    const auto tickets = Make<TItemInfo>();
    tickets->iItemId = adTickets.ItemId;
    tickets->iItemType = adTickets.ItemType;
    tickets->iItemCount = adTickets.ItemCount;
    award.push_back(tickets);
  }
  ShowAward(award);
  ChangeTour([](TTumeimeiInfo& tour) { tour.AwardStatus = Taken; });
}

// atExit: the animal comes home with the traveller, and walks in from the town's exit.
void NPCTask_Module::CreateAnimalNPC(int animal, bool atExit) {
  constexpr int anyAnimal = 3001;  // all animals have the place of this one, and its way out of the town
  const Node* const place = Node::Find(atExit ? "exit" : Format("pos{0}", anyAnimal));
  if (!place) return;
  const auto patrol = GetPosPathList(traveller), wayOut = GetOutDoorPathList(anyAnimal);
  CreateTownEntity(ETypeEntity::NPCAnimal, animal, *place, patrol, wayOut, atExit);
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
