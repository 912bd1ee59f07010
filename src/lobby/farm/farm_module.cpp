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

void Farm_Module::OnFarm(const TMsgReqQueryFarmInfo&, const Ref<TMsgRspQueryFarmInfo>& answer) {
  if (answer && !IsVisit()) SetFarm(answer->vSoilList);
}

void Farm_Module::BeginVisit(const Ref<TMsgRspQueryFarmInfo>& farm) {
  if (auto& data = GetModuleData(); !data.own) data.own = data.plots;
  SetFarm(farm ? farm->vSoilList : Records<TSoilInfo>());
}

void Farm_Module::EndVisit() {
  if (auto& own = GetModuleData().own) GetModuleData().plots = *std::exchange(own, {});
  ShowAll();
  SendReqQueryFarmInfo();
}

// Replies are always about the player's own plots. During a visit they are ignored, because the friend's farm is shown:
// EndVisit() requests all plots afterwards.
template <class Request, class Reply>
void Farm_Module::OnChanged(const Request&, const Ref<Reply>& answer) {
  if (!answer || !answer->stSoilInfo || IsVisit() || !ReplaceItem(answer->stSoilInfo)) return;
  Show(answer->stSoilInfo->iSoilID);
}

bool Farm_Module::BeginChange(int soil) {
  auto& plots = GetModuleData().plots;
  const auto plot = plots.find(soil);
  return plot != plots.end() && !std::exchange(plot->second.isChanging, true);
}

void Farm_Module::SendReqFarming(int seed) {
  if (!GetModule().BeginChange(GetModule().GetModuleData().plotToSow)) return;
  const auto request = Make<TMsgReqFarming>();
  request->iSoilID = GetModule().GetModuleData().plotToSow;
  request->iPlantID = seed;
  ProtoController::SendUnlessPending(E_MSG_ID_FARMING, request, &GetModule(),
                                     &Farm_Module::OnChanged<TMsgReqFarming, TMsgRspFarming>);
}

void Farm_Module::SendReqFarmSF(int item, int bagCell) {
  if (!GetModule().BeginChange(GetModule().GetModuleData().CurSoilId)) return;
  const auto request = Make<TMsgReqFarmSF>();
  request->iSoilID = GetModule().GetModuleData().CurSoilId;
  request->iHFID = item;
  request->uiIndex = bagCell;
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
                                     OnRefusal::PassReply);
}

void Farm_Module::RefreshIfDue(int soil) {
  constexpr double nextTry = 300;  // s, in case the server refuses
  const auto plot = GetModuleData().plots.find(soil);
  if (plot == GetModuleData().plots.end() || plot->second.nextQueryTime > Time::RealNow() || IsVisit()) return;
  plot->second.nextQueryTime = Time::RealNow() + nextTry;
  SendReqQueryOneFarm(soil);
}

void Farm_Module::OnPlotRefreshed(const TMsgReqQueryOneFarm& request, const Ref<TMsgRspQueryOneFarm>& answer) {
  if (answer && answer->iRet != 0) return ProtoErrorTip::ShowTips(answer->iRet);
  OnChanged(request, answer);
}

void Farm_Module::SendReqFarmUnlock() {
  ProtoController::SendUnlessPending(E_MSG_ID_FARM_UNLOCK, Make<TMsgReqFarmUnlock>(), &GetModule(),
                                     &Farm_Module::OnUnlocked);
}

void Farm_Module::OnUnlocked(const TMsgReqFarmUnlock& request, const Ref<TMsgRspFarmUnlock>& answer) {
  constexpr int bought = 10002;
  OnChanged(request, answer);
  if (!answer || !answer->stSoilInfo || IsVisit()) return;
  CSoundMgr::Instance().MPlaySound(bought);
  const int next = answer->stSoilInfo->iSoilID + 1;  // the player may be able to buy this one now
  if (next <= MaxSoildNum) SendReqQueryOneFarm(next);
}

void Farm_Module::SendReqFarmGet(int soil, bool doubled) {
  const auto request = Make<TMsgReqFarmGet>();
  request->iSoilID = soil;
  request->bDouble = doubled;
  ProtoController::SendUnlessPending(E_MSG_ID_FARM_GET, request, &GetModule(), &Farm_Module::OnHarvested);
}

void Farm_Module::OnHarvested(const TMsgReqFarmGet& request, const Ref<TMsgRspFarmGet>& answer) {
  OnChanged(request, answer);
  if (!answer || IsVisit()) return;
  if (const Node* const land = FindPlotNode(request.iSoilID)) {
    PlayFlyToWarehouse(land->WorldTransform().position, answer->iFruitID, answer->iGetNum);
  }
}

// --- setting plots

static Farm_Module::Plot PlotFrom(const Ref<TSoilInfo>& soil) {
  constexpr int64_t longest = 1'000'000'000;  // s. Limits odd values from the server
  const double nextStage = Time::RealNow() + double(std::clamp<int64_t>(soil->uiNextStageTime, 0, longest));
  Farm_Module::Plot plot{soil, nextStage};
  if (plot.IsGrowing()) plot.nextQueryTime = nextStage + 1;  // a second later, so that the server has changed the stage
  return plot;
}

void Farm_Module::SetFarm(const Records<TSoilInfo>& soils) {
  auto& plots = GetModuleData().plots;
  plots.clear();
  for (const auto& soil : soils) {
    if (soil && soil->iSoilID >= 1 && soil->iSoilID <= MaxSoildNum) plots.try_emplace(soil->iSoilID, PlotFrom(soil));
  }
  ShowAll();
}

void Farm_Module::ShowAll() {
  for (int soil = 1; soil <= MaxSoildNum; ++soil) Show(soil);
}

bool Farm_Module::ReplaceItem(const Ref<TSoilInfo>& soil) {
  auto& plots = GetModuleData().plots;
  if (plots.empty()) Diagnostic::Error("RspQueryFarmInfo error!!");
  const auto known = plots.find(soil->iSoilID);
  if (known == plots.end()) return false;
  known->second = PlotFrom(soil);
  return true;
}

void Farm_Module::OnTownBuilt() { GetModule().GetModuleData().spawnedPlots.clear(); }

// A friend may have fewer plots than the player. The others look locked during the visit.
void Farm_Module::Show(int soil) {
  auto& data = GetModuleData();
  const Plot* const plot = data.FindPlot(soil);
  Ref<TSoilInfo> shown = plot ? plot->soil : nullptr;
  if (data.spawnedPlots.contains(soil)) {
    if (!shown) {
      shown = Make<TSoilInfo>();
      shown->iSoilID = soil;
      shown->iStatus = EN_SOIL_STATUS_LOCK;
    }
    return X2LBridge::Post(MLEvent_TransmitData{.IDFind = soil, .ObjToEntity = shown});
  }
  const Node* const place = shown ? FindPlotNode(soil) : nullptr;
  if (!place) return;
  data.spawnedPlots.insert(soil);
  CreateTownEntity(ETypeEntity::LobbyObj, CLobbyObjEntity50100::Type, *place, shown);
  CreateTownEntity(ETypeEntity::LobbyObj, CLobbyObjEntity50150::Type, *place, shown);
}

// --- the player at a plot

void Farm_Module::SetNearbyPlot(int soil) {
  auto& data = GetModuleData();
  data.CurSoilId = soil;
  Neutral_Module::GetModule().SetNearby(&Neutral_Module::ModuleData::plotToFertilise, data.IsCanFertItem() ? soil : 0);
}

void Farm_Module::OnContextButton(int soil) {
  auto& data = GetModuleData();
  const auto known = data.plots.find(soil);
  if (known == data.plots.end() || known->second.isChanging) return;
  Plot* const plot = &known->second;
  switch (plot->soil->iStatus) {
    case EN_SOIL_STATUS_DEFAULT:
      data.plotToSow = soil;
      UseItem_Module::GetModule().GetModuleData().UseType = 0;  // the window lists seeds
      return App_Panel::Instance().ShowWindow(PanelType::WindowID_UseItem);
    case EN_SOIL_STATUS_USEING:
    case EN_SOIL_STATUS_HUAFEI:
    case EN_SOIL_STATUS_GROWN:
      if (!plot->IsRipe()) {  // asks whether to remove the crop
        App_Panel::Instance().ShowSceneQuestion("提示", "确定铲除该作物吗？", [soil] { GetModule().RemoveCrop(soil); });
        return;
      }
      if (!AdPopMoudle::GetModule().CanPlayAd(ShowTypeEnum::Fram)) return Harvest(*plot, false);
      return AdPopMoudle::GetModule().ShowOffer(
          {.ShowType = ShowTypeEnum::Fram,
           .CallBackInMain = [soil](OptStatusEnum choice) { GetModule().OnHarvestChoice(soil, choice); }});
    case EN_SOIL_STATUS_CAN_UNLOCK: return OfferUnlock(soil);
    default: return;
  }
}

void Farm_Module::Harvest(Plot& plot, bool doubled) {
  if (!plot.IsRipe() || std::exchange(plot.isChanging, true)) return;
  const auto crop = CDTMgr::Instance().DT_FarmItem.GetItemByID(plot.soil->iPlantID);
  if (crop) CSoundMgr::Instance().MPlaySound(crop->iOptSoundId);
  SendReqFarmGet(plot.soil->iSoilID, doubled);
}

// The crop may have ripened while the player was asked: then it stays.
void Farm_Module::RemoveCrop(int soil) {
  const Plot* const plot = GetModuleData().FindPlot(soil);
  if (plot && plot->IsGrowing() && BeginChange(soil)) SendReqUproot(soil);
}

void Farm_Module::OfferUnlock(int soil) {
  const auto row = CDTMgr::Instance().DT_Farm.GetItemByID(soil);
  ShowPriceQuestion("扩建这块土地需要消耗", row ? row->sUnlockCost : "", [soil] { GetModule().Unlock(soil); });
}

// The request doesn't say which plot: the server sells the next one. If this one has been sold meanwhile, that would be
// another plot with another price.
void Farm_Module::Unlock(int soil) {
  const Plot* const plot = GetModuleData().FindPlot(soil);
  if (plot && plot->soil->iStatus == EN_SOIL_STATUS_CAN_UNLOCK && BeginChange(soil)) SendReqFarmUnlock();
}

// After an ad, all ripe plots are harvested, for twice the fruit; without one, only this plot. It is always the
// player's own farm, even if he has begun a visit meanwhile.
void Farm_Module::OnHarvestChoice(int soil, OptStatusEnum choice) {
  const bool watched = choice == OptStatusEnum::ShowADSuccess;
  if (!watched && choice != OptStatusEnum::NormalOpt) return;
  auto& data = GetModuleData();
  for (auto& [id, plot] : data.own ? *data.own : data.plots) {
    if (watched || id == soil) Harvest(plot, watched);
  }
}
