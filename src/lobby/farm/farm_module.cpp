#include "lobby/farm/farm_module.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "battle/town/fields.h"
#include "battle/town/town_run.h"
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

// --- what is known of a plot

bool Farm_Module::Plot::IsGrowing() const { return soil->iPlantID != 0 && soil->iPlantStatus != EN_PLANT_STATUS_GROWN; }
bool Farm_Module::Plot::IsRipe() const { return soil->iPlantID != 0 && soil->iPlantStatus == EN_PLANT_STATUS_GROWN; }
int Farm_Module::Plot::SecondsLeft() const { return int(std::ceil(std::max(nextStage - Time::Real(), 0.0))); }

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

// --- requests and their answers

static bool IsVisit() { return TownRun::Get().visitsFriend; }

void Farm_Module::SendReqQueryFarmInfo() {
  ProtoController::Ask(E_MSG_ID_QUERY_FARM_INFO, Make<TMsgReqQueryFarmInfo>(), &GetModule(), &Farm_Module::OnFarm);
}

void Farm_Module::OnFarm(const TMsgReqQueryFarmInfo&, const Ref<TMsgRspQueryFarmInfo>& answer) {
  if (answer && !IsVisit()) SetFarm(answer->vSoilList);
}

void Farm_Module::ShowFriends(const Ref<TMsgRspQueryFarmInfo>& farm) {
  if (auto& data = GetModuleData(); !data.own) data.own = data.plots;
  SetFarm(farm ? farm->vSoilList : Records<TSoilInfo>());
}

void Farm_Module::ShowOwn() {
  if (auto& own = GetModuleData().own) GetModuleData().plots = *std::exchange(own, {});
  ShowAll();
  SendReqQueryFarmInfo();
}

// An answer that comes during a visit is about the player's own plot, and he asks for all of them when he is back.
template <class Request, class Reply>
void Farm_Module::OnPlot(const Request&, const Ref<Reply>& answer) {
  if (!answer || !answer->stSoilInfo || IsVisit() || !ReplaceItem(answer->stSoilInfo)) return;
  Show(answer->stSoilInfo->iSoilID);
}

// One change at a time: its answer brings the plot as it is from then on.
bool Farm_Module::Claim(int soil) {
  auto& plots = GetModuleData().plots;
  const auto plot = plots.find(soil);
  return plot != plots.end() && !std::exchange(plot->second.isClaimed, true);
}

void Farm_Module::SendReqFarming(int seed) {
  if (!GetModule().Claim(GetModule().GetModuleData().sowsOn)) return;
  const auto request = Make<TMsgReqFarming>();
  request->iSoilID = GetModule().GetModuleData().sowsOn;
  request->iPlantID = seed;
  ProtoController::AskOnce(E_MSG_ID_FARMING, request, &GetModule(),
                           &Farm_Module::OnPlot<TMsgReqFarming, TMsgRspFarming>);
}

void Farm_Module::SendReqFarmSF(int item, int bagCell) {
  if (!GetModule().Claim(GetModule().GetModuleData().CurSoilId)) return;
  const auto request = Make<TMsgReqFarmSF>();
  request->iSoilID = GetModule().GetModuleData().CurSoilId;
  request->iHFID = item;
  request->uiIndex = bagCell;
  ProtoController::AskOnce(E_MSG_ID_FARM_SHIFEI, request, &GetModule(),
                           &Farm_Module::OnPlot<TMsgReqFarmSF, TMsgRspFarmSF>);
}

void Farm_Module::SendReqUproot(int soil) {
  const auto request = Make<TMsgReqUproot>();
  request->iSoilID = soil;
  ProtoController::AskOnce(E_MSG_ID_FARM_UPROOT, request, &GetModule(),
                           &Farm_Module::OnPlot<TMsgReqUproot, TMsgRspUproot>);
}

void Farm_Module::SendReqQueryOneFarm(int soil) {
  const auto request = Make<TMsgReqQueryOneFarm>();
  request->iSoilID = soil;
  ProtoController::AskOnce(E_MSG_ID_QUERY_ONE_FARM, request, &GetModule(), &Farm_Module::OnGrown, OnRefusal::PassReply);
}

void Farm_Module::AskWhetherGrown(int soil) {
  constexpr double nextTry = 300;  // s: the server may refuse
  const auto plot = GetModuleData().plots.find(soil);
  if (plot == GetModuleData().plots.end() || plot->second.asked > Time::Real() || IsVisit()) return;
  plot->second.asked = Time::Real() + nextTry;
  SendReqQueryOneFarm(soil);
}

void Farm_Module::OnGrown(const TMsgReqQueryOneFarm& request, const Ref<TMsgRspQueryOneFarm>& answer) {
  if (answer && answer->iRet != 0) return ProtoErrorTip::ShowTips(answer->iRet);
  OnPlot(request, answer);
}

void Farm_Module::SendReqFarmUnlock() {
  ProtoController::AskOnce(E_MSG_ID_FARM_UNLOCK, Make<TMsgReqFarmUnlock>(), &GetModule(), &Farm_Module::OnUnlocked);
}

void Farm_Module::OnUnlocked(const TMsgReqFarmUnlock& request, const Ref<TMsgRspFarmUnlock>& answer) {
  OnPlot(request, answer);
  if (!answer || !answer->stSoilInfo || IsVisit()) return;
  CSoundMgr::Instance().MPlaySound(10002);
  const int next = answer->stSoilInfo->iSoilID + 1;  // can be unlocked by now
  if (next <= MaxSoildNum) SendReqQueryOneFarm(next);
}

void Farm_Module::SendReqFarmGet(int soil, bool doubled) {
  const auto request = Make<TMsgReqFarmGet>();
  request->iSoilID = soil;
  request->bDouble = doubled;
  ProtoController::AskOnce(E_MSG_ID_FARM_GET, request, &GetModule(), &Farm_Module::OnHarvested);
}

void Farm_Module::OnHarvested(const TMsgReqFarmGet& request, const Ref<TMsgRspFarmGet>& answer) {
  OnPlot(request, answer);
  if (!answer || IsVisit()) return;
  if (const Node* const land = LandOf(request.iSoilID)) {
    FlyIntoWarehouse(land->World().position, answer->iFruitID, answer->iGetNum);
  }
}

// --- the plots

static Farm_Module::Plot Since(const Ref<TSoilInfo>& soil) {
  constexpr int64_t longest = 1'000'000'000;  // s
  const double nextStage = Time::Real() + double(std::clamp<int64_t>(soil->uiNextStageTime, 0, longest));
  Farm_Module::Plot plot{soil, nextStage};
  if (plot.IsGrowing()) plot.asked = nextStage + 1;  // by then it surely has come
  return plot;
}

void Farm_Module::SetFarm(const Records<TSoilInfo>& soils) {
  auto& plots = GetModuleData().plots;
  plots.clear();
  for (const auto& soil : soils) {
    if (soil && soil->iSoilID >= 1 && soil->iSoilID <= MaxSoildNum) plots.try_emplace(soil->iSoilID, Since(soil));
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
  known->second = Since(soil);
  return true;
}

void Farm_Module::OnTownBuilt() { GetModule().GetModuleData().lands.clear(); }

// A friend may have fewer plots than the player: the others are locked then.
void Farm_Module::Show(int soil) {
  auto& data = GetModuleData();
  const Plot* const plot = data.FindPlot(soil);
  Ref<TSoilInfo> shown = plot ? plot->soil : nullptr;
  if (data.lands.contains(soil)) {
    if (!shown) {
      shown = Make<TSoilInfo>();
      shown->iSoilID = soil;
      shown->iStatus = EN_SOIL_STATUS_LOCK;
    }
    return X2LBridge::Post(MLEvent_TransmitData{.IDFind = soil, .ObjToEntity = shown});
  }
  const Node* const place = shown ? LandOf(soil) : nullptr;
  if (!place) return;
  data.lands.insert(soil);
  PutIntoTown(ETypeEntity::LobbyObj, CLobbyObjEntity50100::Type, *place, shown);
  PutIntoTown(ETypeEntity::LobbyObj, CLobbyObjEntity50150::Type, *place, shown);
}

// --- the player at a plot

void Farm_Module::StandsAt(int soil) {
  auto& data = GetModuleData();
  data.CurSoilId = soil;
  Neutral_Module::GetModule().StandsAt(&Neutral_Module::ModuleData::soil, data.IsCanFertItem() ? soil : 0);
}

void Farm_Module::Oprate(int soil) {
  auto& data = GetModuleData();
  const auto known = data.plots.find(soil);
  if (known == data.plots.end() || known->second.isClaimed) return;
  Plot* const plot = &known->second;
  switch (plot->soil->iStatus) {
    case EN_SOIL_STATUS_DEFAULT:
      data.sowsOn = soil;
      UseItem_Module::GetModule().GetModuleData().UseType = 0;
      return App_Panel::Instance().ShowWindow(PanelType::WindowID_UseItem);
    case EN_SOIL_STATUS_USEING:
    case EN_SOIL_STATUS_HUAFEI:
    case EN_SOIL_STATUS_GROWN:
      if (!plot->IsRipe()) {
        App_Panel::Instance().AskInScene("提示", "确定铲除该作物吗？", [soil] { GetModule().Clear(soil); });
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
  if (!plot.IsRipe() || std::exchange(plot.isClaimed, true)) return;
  const auto crop = CDTMgr::Instance().DT_FarmItem.GetItemByID(plot.soil->iPlantID);
  if (crop) CSoundMgr::Instance().MPlaySound(crop->iOptSoundId);
  SendReqFarmGet(plot.soil->iSoilID, doubled);
}

// It may have ripened while he thought about it.
void Farm_Module::Clear(int soil) {
  const Plot* const plot = GetModuleData().FindPlot(soil);
  if (plot && plot->IsGrowing() && Claim(soil)) SendReqUproot(soil);
}

void Farm_Module::OfferUnlock(int soil) {
  const auto row = CDTMgr::Instance().DT_Farm.GetItemByID(soil);
  AskWhetherHePays("扩建这块土地需要消耗", row ? row->sUnlockCost : "", [soil] { GetModule().Unlock(soil); });
}

// The server is not told which one: it sells the next, and that may have another price by now.
void Farm_Module::Unlock(int soil) {
  const Plot* const plot = GetModuleData().FindPlot(soil);
  if (plot && plot->soil->iStatus == EN_SOIL_STATUS_CAN_UNLOCK && Claim(soil)) SendReqFarmUnlock();
}

// An ad pays for all that is ripe, twofold: on his own farm, also when he visits a friend by then.
void Farm_Module::OnHarvestChoice(int soil, OptStatusEnum choice) {
  const bool watched = choice == OptStatusEnum::ShowADSuccess;
  if (!watched && choice != OptStatusEnum::NormalOpt) return;
  auto& data = GetModuleData();
  for (auto& [id, plot] : data.own ? *data.own : data.plots) {
    if (watched || id == soil) Harvest(plot, watched);
  }
}
