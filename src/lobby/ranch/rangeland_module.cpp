#include "lobby/ranch/rangeland_module.h"

#include <algorithm>

#include "battle/town/town_context.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/ranch/animal_manager.h"
#include "net/proto_controller.h"
#include "platform/engine/engine.h"
#include "platform/local_random.h"
#include "proto/enums.h"
#include "proto/farm.h"
#include "proto/zone.h"
#include "shell/app/sound_mgr.h"
#include "ui/framework/app_panel.h"
#include "ui/texts/float_tips.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

using enum E_MSG_ID;

static void Notify(E_Rangeland_LOBBY_MSG_ID what, const Ref<TAnimalSlot>& animal = nullptr) {
  Rangeland_Lobby_Controller::SendNotification(what, animal);
}

// Replies are always about the player's own ranch. During a visit they are ignored, because the friend's ranch is
// shown: EndVisit() requests everything afterwards.
template <class Answer>
static bool IsForShownRanch(const Ref<Answer>& answer) {
  return answer && !TownContext::Get().isVisitingFriend;
}

void Rangeland_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID_ZERO_TIME_NOTIFY, this, &Rangeland_Module::OnZeroTime);
}

// --- all of it

void Rangeland_Module::SendQueryPastureInfoReq() {
  ProtoController::SendRequest(E_MSG_ID_QUERY_PASTURE_INFO, Make<TMsgReqQueryPastureInfo>(), this,
                               &Rangeland_Module::OnPasture);
}

void Rangeland_Module::OnPasture(const TMsgReqQueryPastureInfo&, const Ref<TMsgResQueryPastureInfo>& answer) {
  if (!IsForShownRanch(answer)) return;
  SetPasture(*answer);
  UpdateScene();
}

void Rangeland_Module::UpdateScene() {
  Notify(E_MSG_UpdateAnimalNum);
  Notify(E_MSG_UpdateAllAnimals);
  Notify(E_MSG_UpdateShitNum);
}

void Rangeland_Module::SetPasture(const TMsgResQueryPastureInfo& ranch) {
  ModuleData& data = GetModuleData();
  data.usLevel = ranch.usLevel;
  data.usShitNum = ranch.usShitNum;
  data.iFodderNum = ranch.iFodderNum;
  data.reaping.clear();
  data.vAnimal = ranch.vAnimal;
  data.growths.clear();
  for (const auto& animal : data.vAnimal) UpdateGrowth(*animal);
}

void Rangeland_Module::OnZeroTime(const Ref<TMsgZeroTimeNotify>& news) {
  if (!IsForShownRanch(news)) return;
  GetModuleData().usShitNum = news->iShitNum;
  Notify(E_MSG_UpdateShitNum);
}

// --- one animal

Ref<TAnimalSlot> Rangeland_Module::GetAnimalSlotBySlotID(int slot) {
  const auto& animals = GetModuleData().vAnimal;
  const auto found = std::ranges::find(animals, slot, [](const auto& animal) { return animal->iSlotID; });
  return found == animals.end() ? nullptr : *found;
}

bool Rangeland_Module::Replace(const Ref<TAnimalSlot>& animal) {
  auto& animals = GetModuleData().vAnimal;
  const auto old = std::ranges::find(animals, animal->iSlotID, [](const auto& known) { return known->iSlotID; });
  if (old == animals.end()) return false;
  *old = animal;
  UpdateGrowth(*animal);
  return true;
}

// The server sends times in seconds from now on.
void Rangeland_Module::UpdateGrowth(const TAnimalSlot& animal) {
  auto& growths = GetModuleData().growths;
  growths.erase(animal.iSlotID);
  const double stage = double(animal.uiNextStageTime), refresh = double(animal.uiNeedRefreshTime);
  if (!animal.bIsAte || animal.iAnimalStatus == EN_ANIMAL_STATUS_GROWN || stage <= 0) return;
  const double now = Time::RealNow();
  growths[animal.iSlotID] = {.nextStageTime = now + stage,
                             .nextQueryTime = now + (refresh > 0 ? std::min(stage, refresh) : stage)};
}

double Rangeland_Module::NextStageTime(const TAnimalSlot& animal) {
  const auto& growths = GetModuleData().growths;
  const auto growth = growths.find(animal.iSlotID);
  return growth == growths.end() ? Time::RealNow() : growth->second.nextStageTime;
}

void Rangeland_Module::RefreshDueAnimals() {
  constexpr double nextTry = 300;  // s, in case the server refuses
  const double now = Time::RealNow();
  for (auto& [slot, growth] : GetModuleData().growths) {
    if (growth.nextQueryTime > now) continue;
    growth.nextQueryTime = now + nextTry;
    SendPastureQueryOneReq(slot);
  }
}

void Rangeland_Module::SendPastureQueryOneReq(int slot) {
  const auto request = Make<TMsgReqPastureQueryOne>();
  request->iSlotID = slot;
  ProtoController::SendUnlessPending(E_MSG_ID_PASTURE_QUERY_ONE, request, this, &Rangeland_Module::OnAnimal,
                                     OnRefusal::PassReply);
}

void Rangeland_Module::OnAnimal(const TMsgReqPastureQueryOne&, const Ref<TMsgResPastureQueryOne>& answer) {
  if (answer && answer->iRet != 0) return ProtoErrorTip::ShowTips(answer->iRet);
  if (!IsForShownRanch(answer) || !answer->stAniMalInfo || !Replace(answer->stAniMalInfo)) return;
  GetModuleData().iFodderNum = answer->iFodderNum;
  Notify(E_MSG_UpdateAllAnimals, answer->stAniMalInfo);
}

// --- feeding and reaping

std::optional<bool> Rangeland_Module::Feed(const TAnimalSlot& animal, int item, int cell) {
  if (animal.iAnimalStatus == EN_ANIMAL_STATUS_GROWN) {
    FloatTipsManager::Show("我吃不下了");
    return std::nullopt;
  }
  const auto row = CDTMgr::Instance().DT_PastureItem.GetItemByID(animal.iAnimalID);
  const auto foods = row ? CellItems(row->sFeedEffect) : std::vector<CellItem>();
  const bool likes = std::ranges::count(foods, item, &CellItem::id) > 0;
  if (likes) SendPastureFeedReq(animal.iSlotID, item, cell);
  return likes;
}

void Rangeland_Module::SendPastureFeedReq(int slot, int item, int cell) {
  const auto request = Make<TMsgReqPastureFeed>();
  request->iSlotID = slot;
  request->iItem = item;
  request->iIndex = cell;
  ProtoController::SendUnlessPending(E_MSG_ID_PASTURE_FEED, request, this, &Rangeland_Module::OnFed);
}

void Rangeland_Module::OnFed(const TMsgReqPastureFeed&, const Ref<TMsgResPastureFeed>& answer) {
  if (!IsForShownRanch(answer) || !answer->stAniMalInfo || !Replace(answer->stAniMalInfo)) return;
  Notify(E_MSG_UpdateAllAnimals, answer->stAniMalInfo);
}

bool Rangeland_Module::Pasture::CanReap(const TAnimalSlot& animal) const {
  return animal.iAnimalStatus == EN_ANIMAL_STATUS_GROWN && !reaping.contains(animal.iSlotID);
}

void Rangeland_Module::Reap(int slot) {
  const auto animal = GetAnimalSlotBySlotID(slot);
  if (!animal || !GetModuleData().CanReap(*animal)) return;
  AdPopMoudle& ads = AdPopMoudle::GetModule();
  if (!ads.CanPlayAd(ShowTypeEnum::Pasture)) return OnReapChoice(slot, OptStatusEnum::NormalOpt);
  ads.ShowOffer({.ShowType = ShowTypeEnum::Pasture,
                 .CallBackInMain = [slot](OptStatusEnum choice) { GetModule().OnReapChoice(slot, choice); }});
}

// After an ad, all grown animals are reaped, for twice the yield; without one, only this animal. It is always the
// player's own ranch, even if he has begun a visit meanwhile.
void Rangeland_Module::OnReapChoice(int slot, OptStatusEnum choice) {
  const bool watched = choice == OptStatusEnum::ShowADSuccess;
  if (!watched && choice != OptStatusEnum::NormalOpt) return;
  ModuleData& data = GetModuleData();
  Pasture& own = data.ownPasture ? *data.ownPasture : data;
  for (const auto& animal : own.vAnimal) {
    if ((!watched && animal->iSlotID != slot) || !own.CanReap(*animal)) continue;
    own.reaping.insert(animal->iSlotID);
    SendPastureReapReq(animal->iSlotID, watched);
  }
}

void Rangeland_Module::SendPastureReapReq(int slot, bool isDouble) {
  const auto request = Make<TMsgReqPastureReap>();
  request->iSlotID = slot;
  request->bDouble = isDouble;
  ProtoController::SendUnlessPending(E_MSG_ID_PASTURE_REAP, request, this, &Rangeland_Module::OnReaped);
}

void Rangeland_Module::OnReaped(const TMsgReqPastureReap&, const Ref<TMsgResPastureReap>& answer) {
  if (!IsForShownRanch(answer)) return;
  auto& animals = GetModuleData().vAnimal;
  if (const auto gone = GetAnimalSlotBySlotID(answer->iSlotID)) animals.erase(std::ranges::find(animals, gone));
  GetModuleData().growths.erase(answer->iSlotID);
  GetModuleData().reaping.erase(answer->iSlotID);
  RL_Lobby_AnimalManager::Instance().OnPastureReap(*answer);
  Notify(E_MSG_UpdateAnimalNum);
}

// --- new animals

Vector3 Rangeland_Module::GetRandomPosInRangland() {
  const float x = LocalRandom::NextFloat(-12, -2), z = LocalRandom::NextFloat(0, 6);
  return {x, 0, z};
}

bool Rangeland_Module::IsHeroOnPasture() {
  const BaseEntityView* const hero = MarlGameViewMgr::Get().OwnHeroView();
  if (!hero) return false;
  const Vector3 place = hero->GetNode().local.position;
  return place.x > -22.5f && place.x < -10.5f && place.z > 4 && place.z < 13.2f;
}

bool Rangeland_Module::GrazeAnimation(int egg) {
  if (IsHeroOnPasture()) {
    GetModule().SendPastureGrazeReq(egg, 0);
    return true;
  }
  FloatTipsManager::Show("宠物必须在牧场放养！");
  return false;
}

void Rangeland_Module::SendPastureGrazeReq(int animal, int index) {
  const auto request = Make<TMsgReqPastureGraze>();
  request->iAnimalID = animal;
  request->iIndex = index;
  ProtoController::SendUnlessPending(E_MSG_ID_PASTURE_GRAZE, request, this, &Rangeland_Module::OnAnimalAdded);
}

void Rangeland_Module::OnAnimalAdded(const TMsgReqPastureGraze&, const Ref<TMsgResPastureGraze>& answer) {
  if (!IsForShownRanch(answer) || !answer->stAniMalInfo) return;
  const Ref<TAnimalSlot>& animal = answer->stAniMalInfo;
  if (!Replace(animal)) {
    GetModuleData().vAnimal.push_back(animal);
    UpdateGrowth(*animal);
  }
  Notify(E_MSG_AddNewAnimals, animal);
  Notify(E_MSG_UpdateAnimalNum);
}

// --- level, fodder and droppings

void Rangeland_Module::OpenRangelandPanel(E_RANGELAND_PANEL_TYPE page) {
  GetModule().GetModuleData().CurrentType = page;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_RangelandPanel);
}

void Rangeland_Module::SendPastureUpReq() {
  const auto request = Make<TMsgReqPastureUp>();
  request->usLevel = GetModuleData().usLevel + 1;
  ProtoController::SendUnlessPending(E_MSG_ID_PASTURE_UP, request, this, &Rangeland_Module::OnUpgraded);
}

void Rangeland_Module::OnUpgraded(const TMsgReqPastureUp&, const Ref<TMsgResPastureUp>& answer) {
  constexpr int raised = 10002;
  if (!IsForShownRanch(answer)) return;
  CSoundMgr::Instance().MPlaySound(raised);
  GetModuleData().usLevel = answer->usLevel;
  Notify(E_MSG_UpdateAnimalNum);
}

void Rangeland_Module::SendPastureAddFodderReq(int count) {
  const auto request = Make<TMsgReqPastureAddFodder>();
  request->iNum = count;
  ProtoController::SendUnlessPending(E_MSG_ID_PASTURE_ADD_FODDER, request, this, &Rangeland_Module::OnFodderAdded);
}

void Rangeland_Module::OnFodderAdded(const TMsgReqPastureAddFodder&, const Ref<TMsgResPastureAddFodder>& answer) {
  constexpr int poured = 20040;
  if (!IsForShownRanch(answer)) return;
  CSoundMgr::Instance().MPlaySound(poured);
  GetModuleData().iFodderNum = answer->iFodderNum;
  SendQueryPastureInfoReq();  // hungry animals have eaten
}

void Rangeland_Module::SendPasturePickupShitReq() {
  ProtoController::SendUnlessPending(E_MSG_ID_PASTURE_PICKUP_SHIT, Make<TMsgReqPasturePickupShit>(), this,
                                     &Rangeland_Module::OnPickedUp);
}

void Rangeland_Module::OnPickedUp(const TMsgReqPasturePickupShit&, const Ref<TMsgResPasturePickupShit>& answer) {
  if (!IsForShownRanch(answer)) return;
  GetModuleData().usShitNum = answer->usShitNum;
  RL_Lobby_AnimalManager::Instance().OnPickUpShit();
  Notify(E_MSG_UpdateShitNum);  // at most 30 are shown, so another one can appear
}

// --- a visit to a friend

void Rangeland_Module::BeginVisit(const Ref<TMsgResQueryPastureInfo>& ranch) {
  ModuleData& data = GetModuleData();
  if (!data.ownPasture) data.ownPasture = Pasture(data);
  SetPasture(ranch ? *ranch : *Make<TMsgResQueryPastureInfo>());
  Notify(E_MSG_UpdateAnimalNum);
  Notify(E_MSG_VisitFriend);
}

void Rangeland_Module::EndVisit() {
  ModuleData& data = GetModuleData();
  if (data.ownPasture) static_cast<Pasture&>(data) = *data.ownPasture;
  data.ownPasture.reset();
  Notify(E_MSG_ExitVisitFriend);
  UpdateScene();
  SendQueryPastureInfoReq();
}
