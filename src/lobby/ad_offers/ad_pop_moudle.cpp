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
  RIZeRezeded::ClearCallbacks();  // RIZeRezeded: the ads
  ReadLimits();
}

// Reads the limits again, since an update before the login may have changed the tables.
void AdPopMoudle::Refresh() {
  ReadLimits();
  SendQueryADCnt();
}

void AdPopMoudle::ReadLimits() {
  using enum ShowTypeEnum;
  constexpr int harvestRow = 2011, merchantsNewGoodsRow = 2012, merchantsItemRow = 2013;  // of the global table
  constexpr struct {
    ShowTypeEnum kind;
    int row;
  } sources[] = {{Fram, harvestRow},  // the farm
                 {Pasture, harvestRow},
                 {DIQIFreeRefresh, merchantsNewGoodsRow},
                 {DIQIFreeBuy, merchantsItemRow}};
  auto& limits = GetModuleData().AdMaxCountDict;
  limits.clear();
  for (const auto& [kind, row] : sources) {
    if (const auto limit = CDTMgr::Instance().DT_Global.Number(row)) limits[kind] = *limit;
  }
  PublishAdsLeft();
}

void AdPopMoudle::PublishAdsLeft() {
  TownContext::Publish([this](TownContext& town) {
    town.adsLeft.clear();
    for (const auto& [kind, limit] : GetModuleData().AdMaxCountDict) town.adsLeft[kind] = AdsLeft(kind);
  });
}

int AdPopMoudle::AdsLeft(ShowTypeEnum kind) {
  const ModuleData& data = GetModuleData();
  const auto index = std::size_t(kind);
  const int watched = index < data.AdCount.size() ? data.AdCount[index] : 0;
  return data.AdMaxCountDict.at(kind) - watched;
}

bool AdPopMoudle::CanPlayAd(ShowTypeEnum kind) {
  if (!GetModuleData().AdMaxCountDict.contains(kind)) return true;
  const bool isCountKnown = std::size_t(kind) < GetModuleData().AdCount.size();
  if (!isCountKnown || AdsLeft(kind) > 0) return true;
  Diagnostic::Error("当前无法看广告");  // "no ad can be watched now"
  return false;
}

std::string AdPopMoudle::GetAdCountInfo(ShowTypeEnum kind) {
  const auto& limits = GetModuleData().AdMaxCountDict;
  const bool isLimited = limits.contains(kind);
  return Format("剩余次数:{0}/{1}", isLimited ? AdsLeft(kind) : 1, isLimited ? limits.at(kind) : 1);  // "left: {0}/{1}"
}

void AdPopMoudle::AddAdCount() {
  for (auto& [kind, limit] : GetModuleData().AdMaxCountDict) ++limit;
  PublishAdsLeft();
}

void AdPopMoudle::SendQueryADCnt() {
  ProtoController::SendRequest(E_MSG_ID_QUERY_CNT, Make<TMsgReqQueryCnt>(), this, &AdPopMoudle::OnAdCounts);
}

void AdPopMoudle::SendReqCostCnt(ShowTypeEnum kind) {
  const auto request = Make<TMsgReqCostCnt>();
  request->iType = int(kind);
  ProtoController::SendRequest(E_MSG_ID_CNT_COST, request, this, &AdPopMoudle::OnAdReported);
}

void AdPopMoudle::OnAdCounts(const TMsgReqQueryCnt&, const Ref<TMsgResQueryCnt>& reply) {
  if (!reply) return;
  GetModuleData().AdCount = reply->vecCnt;
  PublishAdsLeft();
}

void AdPopMoudle::OnAdReported(const TMsgReqCostCnt&, const Ref<TMsgResCostCnt>& reply) {
  if (!reply) return;
  GetModuleData().AdCount = reply->vecCnt;
  PublishAdsLeft();
}

// The server's day has changed, so its count starts at 0.
void AdPopMoudle::OnZeroTime(const Ref<TMsgZeroTimeNotify>&) { SendQueryADCnt(); }

// --- the offer

static void RunCallbacks(const AdPopMoudle::Offer& offer, OptStatusEnum choice) {
  if (offer.CallBackInLogic) X2LBridge::SendM2LOnAdPlaySuccess(choice, offer.CallBackInLogic);
  if (offer.CallBackInMain) offer.CallBackInMain(choice);
}

void AdPopMoudle::ShowOffer(Offer offer) {
  AnswerOffer(OptStatusEnum::ClickBack);  // declines an offer that is still open
  GetModuleData().offer = std::move(offer);
  GetModuleData().isOpen = true;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_AdPop);
}

std::optional<AdPopMoudle::Offer> AdPopMoudle::TakeOffer() {
  ModuleData& data = GetModuleData();
  if (!data.isOpen) return {};
  data.isOpen = false;  // first: a window that closes declines an open offer
  const Offer offer = data.offer;
  data.offer.CallBackInLogic = data.offer.CallBackInMain = {};  // they would keep alive what they refer to
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AdPop);
  return offer;
}

void AdPopMoudle::AnswerOffer(OptStatusEnum choice) {
  const auto offer = TakeOffer();
  if (!offer) return;
  if (choice != OptStatusEnum::NormalOpt) return RunCallbacks(*offer, choice);
  // The player takes it without an ad. ClaimReward() allows no further ad until the server has replied.
  RIZeRezeded::ClaimReward([&] { RunCallbacks(*offer, choice); });
}

void AdPopMoudle::WatchAd() {
  const auto offer = TakeOffer();
  if (!offer) return;
  const ShowTypeEnum kind = offer->ShowType;
  const auto onAdEnd = [this, offer = *offer](AdPlayState state) {
    const bool isWatched = state == AdPlayState::Suc;
    RunCallbacks(offer, isWatched ? OptStatusEnum::ShowADSuccess : OptStatusEnum::ShowAdFail);
    if (isWatched && GetModuleData().AdMaxCountDict.contains(offer.ShowType)) SendReqCostCnt(offer.ShowType);
  };
  using enum ShowTypeEnum;
  const bool showsTickets = kind == Fram || kind == Pasture || kind == DIQIFreeRefresh;  // no other window shows them
  const auto situation = AdSituationEnum(kind);                                          // has the same numbers
  if (!RIZeRezeded::ShowAd(onAdEnd, QVAdTypeEnum::Reward, situation, showsTickets)) return onAdEnd(AdPlayState::Fail);

  // The hero, who stood still during the offer, can walk again at once. The ad may take minutes, and without a
  // connection, its reward is only requested when the connection is back. A log-out drops it.
  DoInSoloWorld([] {
    WorldMgr* const world = WorldMgr::Get();
    if (Player* const hero = world ? world->EntHost() : nullptr) hero->UnblockMove(BlockReason::Dialog);
  });
}
