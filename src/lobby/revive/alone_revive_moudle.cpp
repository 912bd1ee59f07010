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
  data.coinsBefore = 0;
  data.hasWatchedAd = false;
}

void AloneRevive_Moudle::OnClose() {
  GameMgr::SetPauseGame(false, this);
  ++GetModuleData().offerId;  // an ad that is still running revives nobody now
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

void AloneRevive_Moudle::Pay() {
  if (!CanRequest()) return;
  const bool isFirstTry = GetModuleData().coinsBefore == 0;
  if (isFirstTry) return SendReqRebirth(ReviveType::LumoCoin);

  // If the reply to the first try was lost, the balance shows whether the server has taken the coins. After a lost
  // connection, the exclusive turn waits for the next login, which brings the new balance.
  ProtoController::RunExclusively([this, offer = GetModuleData().offerId] {
    if (GetModuleData().offerId != offer || !CanRequest()) return;
    const bool hasPaid = GetBalance() < GetModuleData().coinsBefore;
    if (hasPaid) return Revive();
    SendReqRebirth(ReviveType::LumoCoin);
  });
}

void AloneRevive_Moudle::WatchAd() {
  if (!CanRequest()) return;
  if (GetModuleData().hasWatchedAd) return SendReqRebirth(ReviveType::Ad);  // the last try failed: no second ad
  ClaimAfterAd(AdSituationEnum::AloneRevive, [offer = GetModuleData().offerId] {
    AloneRevive_Moudle& revive = GetModule();
    const bool isWindowStillOpen = revive.GetModuleData().offerId == offer;
    if (!isWindowStillOpen || revive.GetModuleData().pendingRequest) return;  // the player only gets the ad's tickets
    revive.GetModuleData().hasWatchedAd = true;
    revive.SendReqRebirth(ReviveType::Ad);
  });
}

void AloneRevive_Moudle::SendReqRebirth(ReviveType type) {
  ModuleData& data = GetModuleData();
  data.CurReviceType = type;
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
  data.waitEnd = 0;
  if (!reply) return;
  if (reply->iRet != 0) return ProtoErrorTip::ShowTips(reply->iRet);
  Revive();
}

void AloneRevive_Moudle::Revive() {
  GetModuleData().waitEnd = std::numeric_limits<double>::infinity();  // no button works while the window closes
  X2LBridge::Post(MLEvent_AloneRevive{.OptType = MLEvent_AloneRevive::revive});
  X2MBridge::Send_MLEvent_SetPanelShow(PanelType::WindowID_AloneRevive, false);
  VUDEVIzorazo::TrackRevive(GetModuleData().CurReviceType);
}
