#include "lobby/ad_offers/ad_pop_moudle.h"

#include <utility>

#include "battle/entity/player.h"
#include "battle/town/town_context.h"
#include "battle/world/solo_world.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "core/log/diagnostic.h"
#include "lobby/services/ads.h"
#include "net/proto_controller.h"
#include "platform/text.h"
#include "proto/counts.h"
#include "proto/zone.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;

// --- the limits of a day

void AdPopMoudle::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID_ZERO_TIME_NOTIFY, this, &AdPopMoudle::OnZeroTime);
  ReadLimits();
}

void AdPopMoudle::ClearData() {
  Module::ClearData();
  RIZeRezeded::ClearCallbacks();
  ReadLimits();
}

// Reads the limits again, since an update before the login may have changed the tables.
void AdPopMoudle::Refresh() {
  ReadLimits();
  SendQueryADCnt();
}

void AdPopMoudle::ReadLimits() {
  auto& limits = GetModuleData().AdMaxCountDict;
  limits.clear();
  // The numbers are rows of the global table. The farm and the pasture have the same limit, but are counted apart.
  for (const auto& [kind, row] :
       {std::pair(ShowTypeEnum::Fram, 2011), std::pair(ShowTypeEnum::Pasture, 2011),
        std::pair(ShowTypeEnum::DIQIFreeRefresh, 2012), std::pair(ShowTypeEnum::DIQIFreeBuy, 2013)}) {
    if (const auto limit = CDTMgr::Instance().DT_Global.Number(row)) limits[kind] = *limit;
  }
  Publish();
}

void AdPopMoudle::Publish() {
  TownContext::Publish([this](TownContext& town) {
    town.adsLeft.clear();
    for (const auto& [kind, limit] : GetModuleData().AdMaxCountDict) town.adsLeft[kind] = AdsLeft(kind);
  });
}

int AdPopMoudle::AdsLeft(ShowTypeEnum kind) {
  const ModuleData& data = GetModuleData();
  const auto index = std::size_t(kind);
  return data.AdMaxCountDict.at(kind) - (index < data.AdCount.size() ? data.AdCount[index] : 0);
}

bool AdPopMoudle::CanPlayAd(ShowTypeEnum kind) {
  if (!GetModuleData().AdMaxCountDict.contains(kind)) return true;
  const auto index = std::size_t(kind);
  if (index >= GetModuleData().AdCount.size() || AdsLeft(kind) > 0) return true;  // also while the count isn't known
  Diagnostic::Error("当前无法看广告");
  return false;
}

std::string AdPopMoudle::GetAdCountInfo(ShowTypeEnum kind) {
  const auto& limits = GetModuleData().AdMaxCountDict;
  const bool isLimited = limits.contains(kind);
  return Format("剩余次数:{0}/{1}", isLimited ? AdsLeft(kind) : 1, isLimited ? limits.at(kind) : 1);
}

void AdPopMoudle::AddAdCount() {
  for (auto& [kind, limit] : GetModuleData().AdMaxCountDict) ++limit;
  Publish();
}

void AdPopMoudle::SendQueryADCnt() {
  ProtoController::SendRequest(E_MSG_ID_QUERY_CNT, Make<TMsgReqQueryCnt>(), this, &AdPopMoudle::OnQueried);
}

void AdPopMoudle::SendReqCostCnt(ShowTypeEnum kind) {
  const auto request = Make<TMsgReqCostCnt>();
  request->iType = int(kind);
  ProtoController::SendRequest(E_MSG_ID_CNT_COST, request, this, &AdPopMoudle::OnCounted);
}

void AdPopMoudle::OnQueried(const TMsgReqQueryCnt&, const Ref<TMsgResQueryCnt>& answer) {
  if (!answer) return;
  GetModuleData().AdCount = answer->vecCnt;
  Publish();
}
void AdPopMoudle::OnCounted(const TMsgReqCostCnt&, const Ref<TMsgResCostCnt>& answer) {
  if (!answer) return;
  GetModuleData().AdCount = answer->vecCnt;
  Publish();
}

// The server's day has changed, so its count starts at 0.
void AdPopMoudle::OnZeroTime(const Ref<TMsgZeroTimeNotify>&) { SendQueryADCnt(); }

// --- the offer

static void RunCallbacks(const AdPopMoudle::Offer& offer, OptStatusEnum answer) {
  if (offer.CallBackInLogic) X2LBridge::SendM2LOnAdPlaySuccess(answer, offer.CallBackInLogic);
  if (offer.CallBackInMain) offer.CallBackInMain(answer);
}

void AdPopMoudle::ShowOffer(Offer offer) {
  AnswerOffer(OptStatusEnum::ClickBack);  // declines an offer that is still open
  GetModuleData().offer = std::move(offer);
  GetModuleData().isOpen = true;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_AdPop);
}

// Moves the callbacks out of the offer. Otherwise, they would keep alive what they refer to.
static AdPopMoudle::Offer Take(AdPopMoudle::Offer& offer) {
  const AdPopMoudle::Offer taken = offer;
  offer.CallBackInLogic = offer.CallBackInMain = {};
  return taken;
}

void AdPopMoudle::AnswerOffer(OptStatusEnum answer) {
  if (!std::exchange(GetModuleData().isOpen, false)) return;
  const Offer offer = Take(GetModuleData().offer);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AdPop);
  if (answer != OptStatusEnum::NormalOpt) return RunCallbacks(offer, answer);
  // The player takes it without an ad. ClaimReward() allows no further ad until the server has replied.
  RIZeRezeded::ClaimReward([&] { RunCallbacks(offer, answer); });
}

// The hero, who stood still during the offer, can walk again at once: the ad may take minutes, and without a connection
// its reward comes only after the next login.
void AdPopMoudle::WatchAd() {
  if (!std::exchange(GetModuleData().isOpen, false)) return;
  const Offer offer = Take(GetModuleData().offer);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AdPop);
  const ShowTypeEnum kind = offer.ShowType;
  const auto over = [this, offer](AdPlayState state) {
    const bool watched = state == AdPlayState::Suc;
    RunCallbacks(offer, watched ? OptStatusEnum::ShowADSuccess : OptStatusEnum::ShowAdFail);
    if (watched && GetModuleData().AdMaxCountDict.contains(offer.ShowType)) SendReqCostCnt(offer.ShowType);
  };
  using enum ShowTypeEnum;
  const bool showsTickets = kind == Fram || kind == Pasture || kind == DIQIFreeRefresh;  // no other window shows them
  if (!RIZeRezeded::ShowAd(over, QVAdTypeEnum::Reward, AdSituationEnum(kind), showsTickets))
    return over(AdPlayState::Fail);
  DoInSoloWorld([] {
    WorldMgr* const world = WorldMgr::Get();
    if (Player* const hero = world ? world->EntHost() : nullptr) hero->UnblockMove(BlockReason::Dialog);
  });
}
