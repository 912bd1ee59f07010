#include "lobby/farm/farm_module.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "battle/town/fields.h"
#include "battle/town/town_context.h"
#include "battle/world/entity_kind.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/bag/neutral_module.h"
#include "lobby/town/farm_item.h"
#include "lobby/town/town_scene.h"
#include "lobby/warehouse/use_item_module.h"
#include "net/proto_controller.h"
#include "platform/engine/engine.h"
#include "proto/enums.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/rooms.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/windows/questions.h"

using enum E_MSG_ID;

// --- plots

bool Farm_Module::Plot::IsGrowing() const { return soil->iPlantID != 0 && soil->iPlantStatus != EN_PLANT_STATUS_GROWN; }
bool Farm_Module::Plot::IsRipe() const { return soil->iPlantID != 0 && soil->iPlantStatus == EN_PLANT_STATUS_GROWN; }
int Farm_Module::Plot::SecondsLeft() const { return int(std::ceil(std::max(nextStageTime - Time::RealNow(), 0.0))); }

const Farm_Module::Plot* Farm_Module::ModuleData::FindPlot(int soil) const {
  const auto plot = plots.find(soil);
  return plot == plots.end() ? nullptr : &plot->second;
}
bool Farm_Module::ModuleData::IsCanPlantItem() const {
  const Plot* const plot = FindPlot(CurSoilId);
  return plot && plot->soil->iStatus == EN_SOIL_STATUS_DEFAULT;
}
bool Farm_Module::ModuleData::IsCanFertItem() const {
  const Plot* const plot = FindPlot(CurSoilId);
  return plot && plot->soil->iStatus == EN_SOIL_STATUS_USEING && !plot->IsRipe();
}

// --- requests and their replies

static bool IsVisit() { return TownContext::Get().isVisitingFriend; }

void Farm_Module::SendReqQueryFarmInfo() {
  ProtoController::SendRequest(E_MSG_ID_QUERY_FARM_INFO, Make<TMsgReqQueryFarmInfo>(), &GetModule(),
                               &Farm_Module::OnFarm);
}

void Farm_Module::RefreshIfStale() {
  if (GetModuleData().isStale && !ProtoController::IsPending(E_MSG_ID_QUERY_FARM_INFO)) SendReqQueryFarmInfo();
}

void Farm_Module::OnFarm(const TMsgReqQueryFarmInfo&, const Ref<TMsgRspQueryFarmInfo>& reply) {
  GetModuleData().isStale = !reply;
  if (!reply || IsVisit()) return;
  SetFarm(reply->vSoilList);
  RepeatLostHarvests();
}

void Farm_Module::BeginVisit(const Ref<TMsgRspQueryFarmInfo>& farm) {
  ModuleData& data = GetModuleData();
  if (!data.ownPlots) data.ownPlots = data.plots;  // it is set already if he comes from another friend
  SetFarm(farm ? farm->vSoilList : Records<TSoilInfo>());
}

void Farm_Module::EndVisit() {
  ModuleData& data = GetModuleData();
  if (data.ownPlots) data.plots = *data.ownPlots;  // shown until the reply comes
  data.ownPlots.reset();
  ShowAll();
  SendReqQueryFarmInfo();
}

// Replies are always about the player's own plots. During a visit they are ignored, because the friend's farm is shown:
// EndVisit() requests all plots afterwards.
template <class Request, class Reply>
void Farm_Module::OnChanged(const Request&, const Ref<Reply>& reply) {
  if (!reply || !reply->stSoilInfo || IsVisit()) return;
  const bool isKnownPlot = ReplaceItem(reply->stSoilInfo);
  if (isKnownPlot) Show(reply->stSoilInfo->iSoilID);
}

bool Farm_Module::BeginChange(int soil) {
  auto& plots = GetModuleData().plots;
  const auto plot = plots.find(soil);
  if (plot == plots.end()) return false;
  const bool wasChanging = std::exchange(plot->second.isChanging, true);
  if (wasChanging) RefreshIfStale();
  return !wasChanging;
}

void Farm_Module::SendReqFarming(int seed) {
  const int soil = GetModule().GetModuleData().plotToSow;
  if (!GetModule().BeginChange(soil)) return;
  const auto request = Make<TMsgReqFarming>();
  request->iSoilID = soil;
  request->iPlantID = seed;
  ProtoController::SendUnlessPending(E_MSG_ID_FARMING, request, &GetModule(),
                                     &Farm_Module::OnChanged<TMsgReqFarming, TMsgRspFarming>);
}

void Farm_Module::SendReqFarmSF(int item, int bagSlot) {
  const int soil = GetModule().GetModuleData().CurSoilId;
  if (!GetModule().BeginChange(soil)) return;
  const auto request = Make<TMsgReqFarmSF>();
  request->iSoilID = soil;
  request->iHFID = item;
  request->uiIndex = bagSlot;
  ProtoController::SendUnlessPending(E_MSG_ID_FARM_SHIFEI, request, &GetModule(),
                                     &Farm_Module::OnChanged<TMsgReqFarmSF, TMsgRspFarmSF>);
}

void Farm_Module::SendReqUproot(int soil) {
  const auto request = Make<TMsgReqUproot>();
  request->iSoilID = soil;
  ProtoController::SendUnlessPending(E_MSG_ID_FARM_UPROOT, request, &GetModule(),
                                     &Farm_Module::OnChanged<TMsgReqUproot, TMsgRspUproot>);
}

void Farm_Module::SendReqQueryOneFarm(int soil) {
  const auto request = Make<TMsgReqQueryOneFarm>();
  request->iSoilID = soil;
  ProtoController::SendUnlessPending(E_MSG_ID_QUERY_ONE_FARM, request, &GetModule(), &Farm_Module::OnPlotRefreshed,
                                     OnRefusal::CallbackHandlesError);
}

void Farm_Module::RefreshIfDue(int soil) {
  const auto found = GetModuleData().plots.find(soil);
  if (found == GetModuleData().plots.end() || IsVisit()) return;
  Plot& plot = found->second;
  if (plot.nextQueryTime > Time::RealNow()) return;
  constexpr double retryDelay = 300;  // s, in case the server refuses. Otherwise the reply brings a new Plot
  plot.nextQueryTime = Time::RealNow() + retryDelay;
  SendReqQueryOneFarm(soil);
}

void Farm_Module::OnPlotRefreshed(const TMsgReqQueryOneFarm& request, const Ref<TMsgRspQueryOneFarm>& reply) {
  if (reply && reply->iRet != 0) return ProtoErrorTip::ShowTips(reply->iRet);
  OnChanged(request, reply);
}

void Farm_Module::SendReqFarmUnlock() {
  ProtoController::SendUnlessPending(E_MSG_ID_FARM_UNLOCK, Make<TMsgReqFarmUnlock>(), &GetModule(),
                                     &Farm_Module::OnUnlocked);
}

void Farm_Module::OnUnlocked(const TMsgReqFarmUnlock& request, const Ref<TMsgRspFarmUnlock>& reply) {
  OnChanged(request, reply);
  if (!reply || !reply->stSoilInfo || IsVisit()) return;
  constexpr int purchaseSound = 10002;
  CSoundMgr::Instance().MPlaySound(purchaseSound);
  const int nextSoil = reply->stSoilInfo->iSoilID + 1;  // the player may be able to buy this plot now
  if (nextSoil <= MaxSoildNum) SendReqQueryOneFarm(nextSoil);
}

void Farm_Module::SendReqFarmGet(int soil, bool hasWatchedAd) {
  const auto request = Make<TMsgReqFarmGet>();
  request->iSoilID = soil;
  request->bDouble = hasWatchedAd;
  ProtoController::SendUnlessPending(E_MSG_ID_FARM_GET, request, &GetModule(), &Farm_Module::OnHarvested);
}

// After an ad, several plots are harvested at once. If the server forgets one of the requests, the reply to the next
// one comes with the wrong request. So only the reply tells which plot was harvested.
void Farm_Module::OnHarvested(const TMsgReqFarmGet& request, const Ref<TMsgRspFarmGet>& reply) {
  OnChanged(request, reply);
  if (!reply || !reply->stSoilInfo) return;
  const int soil = reply->stSoilInfo->iSoilID;
  GetModuleData().harvestsForAd.erase(soil);
  if (IsVisit()) return;
  if (const Node* const plotNode = FindPlotNode(soil)) {
    PlayFlyToWarehouse(plotNode->WorldTransform().position, reply->iFruitID, reply->iGetNum);
  }
}

// --- setting plots

static Farm_Module::Plot ToPlot(const Ref<TSoilInfo>& soil) {
  constexpr int64_t maxSeconds = 1'000'000'000;  // against odd values from the server
  const auto secondsLeft = double(std::clamp<int64_t>(soil->uiNextStageTime, 0, maxSeconds));
  Farm_Module::Plot plot{.soil = soil, .nextStageTime = Time::RealNow() + secondsLeft};
  // A second later, so that the server has changed the stage.
  if (plot.IsGrowing()) plot.nextQueryTime = plot.nextStageTime + 1;
  return plot;
}

void Farm_Module::SetFarm(const Records<TSoilInfo>& soils) {
  auto& plots = GetModuleData().plots;
  plots.clear();
  for (const auto& soil : soils) {
    if (soil->iSoilID >= 1 && soil->iSoilID <= MaxSoildNum) plots.try_emplace(soil->iSoilID, ToPlot(soil));
  }
  ShowAll();
}

void Farm_Module::ShowAll() {
  for (int soil = 1; soil <= MaxSoildNum; ++soil) Show(soil);
}

bool Farm_Module::ReplaceItem(const Ref<TSoilInfo>& soil) {
  auto& plots = GetModuleData().plots;
  if (plots.empty()) Diagnostic::Error("RspQueryFarmInfo error!!");
  const auto plot = plots.find(soil->iSoilID);
  if (plot == plots.end()) return false;
  plot->second = ToPlot(soil);
  return true;
}

void Farm_Module::OnTownBuilt() { GetModule().GetModuleData().spawnedPlots.clear(); }

void Farm_Module::Show(int soil) {
  ModuleData& data = GetModuleData();
  const Plot* const plot = data.FindPlot(soil);
  Ref<TSoilInfo> info = plot ? plot->soil : nullptr;
  const bool hasEntities = data.spawnedPlots.contains(soil);
  if (hasEntities) {
    if (!info) {  // a friend may have fewer plots than the player. The others look locked during the visit
      info = Make<TSoilInfo>();
      info->iSoilID = soil;
      info->iStatus = EN_SOIL_STATUS_LOCK;
    }
    return X2LBridge::Post(MLEvent_TransmitData{.IDFind = soil, .ObjToEntity = info});
  }
  const Node* const place = info ? FindPlotNode(soil) : nullptr;
  if (!place) return;
  data.spawnedPlots.insert(soil);
  CreateTownEntity(ETypeEntity::LobbyObj, FarmLand::Type, *place, info);  // the ground
  CreateTownEntity(ETypeEntity::LobbyObj, FarmCrop::Type, *place, info);  // the crop
}

// --- the player at a plot

void Farm_Module::SetNearbyPlot(int soil) {
  auto& data = GetModuleData();
  data.CurSoilId = soil;
  Neutral_Module::GetModule().SetNearby(&Neutral_Module::ModuleData::plotToFertilise, data.IsCanFertItem() ? soil : 0);
}

void Farm_Module::OnContextButton(int soil) {
  ModuleData& data = GetModuleData();
  const auto found = data.plots.find(soil);
  if (found == data.plots.end()) return;
  Plot& plot = found->second;
  // A press does nothing while the reply to an earlier one is pending. If this reply and the next list were lost, the
  // press requests a new list.
  if (plot.isChanging) return RefreshIfStale();
  switch (plot.soil->iStatus) {
    case EN_SOIL_STATUS_DEFAULT:  // the plot is empty
      data.plotToSow = soil;
      UseItem_Module::GetModule().GetModuleData().UseType = UseItem_Module::ChoosesSeed;
      return App_Panel::Instance().ShowWindow(PanelType::WindowID_UseItem);
    case EN_SOIL_STATUS_USEING:  // it has a crop
    case EN_SOIL_STATUS_HUAFEI:  // the same, and it is fertilised
    case EN_SOIL_STATUS_GROWN:
      if (plot.IsRipe()) return OfferHarvest(plot);
      return OfferRemoval(soil);
    case EN_SOIL_STATUS_CAN_UNLOCK: return OfferUnlock(soil);
    default: return;
  }
}

// Offers an ad for a better harvest, unless the player has watched all ads of the day.
void Farm_Module::OfferHarvest(Plot& plot) {
  constexpr bool hasWatchedAd = false;
  if (!AdPopMoudle::GetModule().CanPlayAd(ShowTypeEnum::Fram)) return Harvest(plot, hasWatchedAd);
  const auto onChoice = [soil = plot.soil->iSoilID](OptStatusEnum choice) {
    GetModule().OnHarvestChoice(soil, choice);
  };
  AdPopMoudle::GetModule().ShowOffer({.ShowType = ShowTypeEnum::Fram, .CallBackInMain = onChoice});
}

// After an ad, all ripe plots are harvested, for twice the fruits; without one, only this plot. It is always the
// player's own farm, even if he has begun a visit meanwhile.
void Farm_Module::OnHarvestChoice(int soil, OptStatusEnum choice) {
  const bool hasWatchedAd = choice == OptStatusEnum::ShowADSuccess;
  if (!hasWatchedAd && choice != OptStatusEnum::NormalOpt) return;
  ModuleData& data = GetModuleData();
  for (auto& [id, plot] : data.ownPlots ? *data.ownPlots : data.plots) {
    if (hasWatchedAd || id == soil) Harvest(plot, hasWatchedAd);
  }
}

// If the connection is lost during an ad, the harvest is requested in vain. The player shouldn't have to watch another
// ad for it. So if the next list shows that the plots are still ripe, they are harvested now.
void Farm_Module::RepeatLostHarvests() {
  if (ProtoController::IsPending(E_MSG_ID_FARM_GET)) return;  // the list may be older than these requests
  constexpr bool hasWatchedAd = true;
  ModuleData& data = GetModuleData();
  for (const int soil : std::exchange(data.harvestsForAd, {})) {
    const auto plot = data.plots.find(soil);
    if (plot != data.plots.end()) Harvest(plot->second, hasWatchedAd);
  }
  data.harvestsForAd.clear();  // only once, since the server may have refused
}

void Farm_Module::Harvest(Plot& plot, bool hasWatchedAd) {
  if (!plot.IsRipe() || plot.isChanging) return;
  plot.isChanging = true;
  if (hasWatchedAd) GetModuleData().harvestsForAd.insert(plot.soil->iSoilID);
  const auto crop = CDTMgr::Instance().DT_FarmItem.GetItemByID(plot.soil->iPlantID);
  if (crop) CSoundMgr::Instance().MPlaySound(crop->iOptSoundId);
  SendReqFarmGet(plot.soil->iSoilID, hasWatchedAd);
}

void Farm_Module::OfferRemoval(int soil) {  // "note", "remove this crop?"
  App_Panel::Instance().ShowSceneQuestion("提示", "确定铲除该作物吗？", [soil] { GetModule().RemoveCrop(soil); });
}

void Farm_Module::RemoveCrop(int soil) {
  const Plot* const plot = GetModuleData().FindPlot(soil);
  const bool canRemove = plot && plot->IsGrowing();  // false: the crop has ripened during the question, and stays
  if (canRemove && BeginChange(soil)) SendReqUproot(soil);
}

void Farm_Module::OfferUnlock(int soil) {  // "this plot costs"
  const auto row = CDTMgr::Instance().DT_Farm.GetItemByID(soil);
  ShowPriceQuestion("扩建这块土地需要消耗", row ? row->sUnlockCost : "", [soil] { GetModule().Unlock(soil); });
}

// The request doesn't name a plot: the server sells the next one. If the plot of the question has been sold meanwhile,
// that would be another plot with another price.
void Farm_Module::Unlock(int soil) {
  const Plot* const plot = GetModuleData().FindPlot(soil);
  const bool isForSale = plot && plot->soil->iStatus == EN_SOIL_STATUS_CAN_UNLOCK;
  if (isForSale && BeginChange(soil)) SendReqFarmUnlock();
}
