#include "lobby/revive/alone_revive_moudle.h"

#include <limits>

#include "battle/world/game_mgr.h"
#include "lobby/bag/coins_module.h"
#include "lobby/reward/common_reward_module.h"
#include "lobby/services/ads.h"
#include "net/proto_controller.h"
#include "platform/engine/engine.h"
#include "proto/counts.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"

static constexpr double maxWait = 10;  // s, for a reply. After that, the player can give up

void AloneRevive_Moudle::OnOpen() {
  GameMgr::SetPauseGame(true, this);
  ModuleData& data = GetModuleData();
  ++data.offerId;
  data.waitEnd = 0;
  data.pendingRequest = nullptr;  // if its reply still comes, the player has paid, and the hero is revived now
  data.hasWatchedAd = data.isAdRefused = false;
}

void AloneRevive_Moudle::OnClose() {
  GameMgr::SetPauseGame(false, this);
  ModuleData& data = GetModuleData();
  ++data.offerId;        // an ad that is still running revives nobody now
  data.coinsBefore = 0;  // a later purchase doesn't count as a payment for this death
  data.paysIfRefused = false;
}

bool AloneRevive_Moudle::IsWaiting() { return Time::RealNow() < GetModuleData().waitEnd; }

void AloneRevive_Moudle::GiveUp() {
  if (IsWaiting()) return;
  X2LBridge::Post(MLEvent_AloneRevive{.OptType = MLEvent_AloneRevive::endRun});
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
}

// While a request is pending, there is no second one, not even after maxWait: a slow server would take both payments.
bool AloneRevive_Moudle::CanRequest() { return !IsWaiting() && !GetModuleData().pendingRequest; }

static uint32_t GetBalance() { return Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin); }

bool AloneRevive_Moudle::HasPaid() { return GetBalance() < GetModuleData().coinsBefore; }

void AloneRevive_Moudle::Pay() {
  if (!CanRequest()) return;
  const bool isFirstTry = GetModuleData().coinsBefore == 0;
  if (isFirstTry) return RequestForAdOrCoins();

  // If the reply to the first try was lost, the balance shows whether the server has taken the coins. After a lost
  // connection, the exclusive turn waits for the next entry into the game, which brings the new balance.
  ProtoController::RunExclusively([this, offer = GetModuleData().offerId] {
    if (GetModuleData().offerId != offer || !CanRequest()) return;
    if (HasPaid()) return Revive();
    RequestForAdOrCoins();
  });
}

// If the player has watched an ad, and the reply was lost, he doesn't pay as well. OnResRebirth() takes the coins if
// the server refuses the revival for the ad.
void AloneRevive_Moudle::RequestForAdOrCoins() {
  ModuleData& data = GetModuleData();
  const bool hasAd = data.hasWatchedAd && !data.isAdRefused;
  SendReqRebirth(hasAd ? ReviveType::Ad : ReviveType::LumoCoin);
  data.paysIfRefused = hasAd;
}

void AloneRevive_Moudle::WatchAd() {
  if (!CanRequest()) return;
  if (GetModuleData().hasWatchedAd) return SendReqRebirth(ReviveType::Ad);  // the last try failed: no second ad
  ClaimAfterAd(AdSituationEnum::AloneRevive, [offer = GetModuleData().offerId] {
    AloneRevive_Moudle& revive = GetModule();
    const bool isWindowStillOpen = revive.GetModuleData().offerId == offer;
    if (!isWindowStillOpen || !revive.CanRequest()) return;  // the player only gets the ad's tickets
    revive.GetModuleData().hasWatchedAd = true;
    revive.SendReqRebirth(ReviveType::Ad);
  });
}

void AloneRevive_Moudle::SendReqRebirth(ReviveType type) {
  ModuleData& data = GetModuleData();
  data.CurReviceType = type;
  data.paysIfRefused = false;
  if (type == ReviveType::LumoCoin) data.coinsBefore = GetBalance();
  data.waitEnd = Time::RealNow() + maxWait;
  const auto request = data.pendingRequest = Make<TMsgReqRebirth>();
  request->iRebirthWay = int(type);
  ProtoController::SendRequest(E_MSG_ID::E_MSG_ID_REBIRTH, request, this, &AloneRevive_Moudle::OnResRebirth,
                               OnRefusal::CallbackHandlesError);
}

void AloneRevive_Moudle::OnResRebirth(const TMsgReqRebirth& request, const Ref<TMsgResRebirth>& reply) {
  ModuleData& data = GetModuleData();
  const bool isNewest = data.pendingRequest.Get() == &request;
  if (!reply && !isNewest) return;  // the player waits for the newest request
  data.pendingRequest = nullptr;
  const bool isForCoins = request.iRebirthWay == int(ReviveType::LumoCoin);
  if (!reply && isForCoins) {
    // The buttons still wait, or the player could give up before OnLogin() finds out that he has paid.
    if (HasPaid()) Revive();
    return;
  }
  data.waitEnd = 0;
  if (!reply) return;
  if (reply->iRet == 0) return Revive();
  if (isForCoins) {
    data.coinsBefore = 0;
  } else {
    data.isAdRefused = true;
    if (isNewest && data.paysIfRefused) return SendReqRebirth(ReviveType::LumoCoin);
  }
  ProtoErrorTip::ShowTips(reply->iRet);
}

void AloneRevive_Moudle::OnLogin() {
  ModuleData& data = GetModuleData();
  const bool isPaymentQueued = data.pendingRequest && data.pendingRequest->iRebirthWay == int(ReviveType::LumoCoin);
  const bool isPaymentLost = data.coinsBefore != 0 && !isPaymentQueued;
  if (!isPaymentLost) return;
  if (HasPaid()) return Revive();
  if (!data.pendingRequest) data.waitEnd = 0;
}

void AloneRevive_Moudle::Revive() {
  ModuleData& data = GetModuleData();
  data.coinsBefore = 0;
  data.waitEnd = std::numeric_limits<double>::infinity();  // no button works while the window closes
  X2LBridge::Post(MLEvent_AloneRevive{.OptType = MLEvent_AloneRevive::revive});
  X2MBridge::Send_MLEvent_SetPanelShow(PanelType::WindowID_AloneRevive, false);
  VUDEVIzorazo::TrackRevive(data.CurReviceType);
}
