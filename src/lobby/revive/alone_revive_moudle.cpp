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

static constexpr double maxWait = 10;  // s, for a reply. Then the player can give up

void AloneRevive_Moudle::OnOpen() {
  GameMgr::SetPauseGame(true, this);
  ModuleData& data = GetModuleData();
  ++data.offerId;
  data.waitEnd = 0;
  data.pendingRequest = nullptr;  // if a reply from before still comes, it was paid for, and revives the hero now
  data.coinsBefore = 0;
  data.hasWatchedAd = false;
}

void AloneRevive_Moudle::OnClose() {
  GameMgr::SetPauseGame(false, this);
  ++GetModuleData().offerId;
}

bool AloneRevive_Moudle::IsWaiting() { return Time::RealNow() < GetModuleData().waitEnd; }

void AloneRevive_Moudle::GiveUp() {
  if (IsWaiting()) return;
  X2LBridge::Post(MLEvent_AloneRevive{.OptType = MLEvent_AloneRevive::endRun});
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
}

// While a request is pending, there is no second one, also after maxWait: a slow server would take both payments.
bool AloneRevive_Moudle::CanRequest() { return !IsWaiting() && !GetModuleData().pendingRequest; }

static uint32_t Coins() { return Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin); }

// If the reply to an earlier payment was lost, the balance shows whether the server has taken the coins. After a lost
// connection, the exclusive turn waits for the next login, which brings the new balance.
void AloneRevive_Moudle::Pay() {
  if (!CanRequest()) return;
  if (GetModuleData().coinsBefore == 0) return SendReqRebirth(ReviveType::LumoCoin);
  ProtoController::RunExclusively([this, offer = GetModuleData().offerId] {
    if (GetModuleData().offerId != offer || !CanRequest()) return;
    if (Coins() < GetModuleData().coinsBefore) return Revive();
    SendReqRebirth(ReviveType::LumoCoin);
  });
}

// If the ad ends after the window has closed, the player only gets its tickets.
void AloneRevive_Moudle::WatchAd() {
  if (!CanRequest()) return;
  if (GetModuleData().hasWatchedAd) return SendReqRebirth(ReviveType::Ad);  // the reply was lost
  ClaimAfterAd(AdSituationEnum::AloneRevive, [offer = GetModuleData().offerId] {
    AloneRevive_Moudle& revive = GetModule();
    if (revive.GetModuleData().offerId != offer || revive.GetModuleData().pendingRequest) return;
    revive.GetModuleData().hasWatchedAd = true;
    revive.SendReqRebirth(ReviveType::Ad);
  });
}

void AloneRevive_Moudle::SendReqRebirth(ReviveType way) {
  ModuleData& data = GetModuleData();
  data.CurReviceType = way;
  if (way == ReviveType::LumoCoin) data.coinsBefore = Coins();
  data.waitEnd = Time::RealNow() + maxWait;
  const auto request = data.pendingRequest = Make<TMsgReqRebirth>();
  request->iRebirthWay = int(way);
  ProtoController::SendRequest(E_MSG_ID::E_MSG_ID_REBIRTH, request, this, &AloneRevive_Moudle::OnResRebirth,
                               OnRefusal::PassReply);
}

void AloneRevive_Moudle::OnResRebirth(const TMsgReqRebirth& request, const Ref<TMsgResRebirth>& reply) {
  ModuleData& data = GetModuleData();
  if (!reply && data.pendingRequest.Get() != &request) return;  // lost, but the player waits for a newer one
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
