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

static constexpr double patience = 10;  // s, with a server that says nothing

void AloneRevive_Moudle::OnFall() {
  GameMgr::SetPauseGame(true, this);
  ModuleData& data = GetModuleData();
  ++data.fall;
  data.waitsUntil = 0;
  data.asked = nullptr;  // an answer that is still to come has been paid for, and helps him up all the same
  data.had = 0;
  data.hasWatched = false;
}

void AloneRevive_Moudle::OnOver() {
  GameMgr::SetPauseGame(false, this);
  ++GetModuleData().fall;
}

bool AloneRevive_Moudle::Waits() { return Time::Real() < GetModuleData().waitsUntil; }

void AloneRevive_Moudle::GiveUp() {
  if (Waits()) return;
  X2LBridge::Post(MLEvent_AloneRevive{.OptType = 2});
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
}

// A slow server would be paid for both.
bool AloneRevive_Moudle::CanAsk() { return !Waits() && !GetModuleData().asked; }

static uint32_t Coins() { return Player_Module::GetModule().GetCoinNum(CoinType::LumoCoin); }

// Where an answer got lost, his balance tells whether he has paid. It is right when he is in the game again.
void AloneRevive_Moudle::Pay() {
  if (!CanAsk()) return;
  if (GetModuleData().had == 0) return SendReqRebirth(ReviveType::LumoCoin);
  ProtoController::AskExclusively([this, fall = GetModuleData().fall] {
    if (GetModuleData().fall != fall || !CanAsk()) return;
    if (Coins() < GetModuleData().had) return GetUp();
    SendReqRebirth(ReviveType::LumoCoin);
  });
}

// One that ends later than the window only brings its tickets.
void AloneRevive_Moudle::WatchAd() {
  if (!CanAsk()) return;
  if (GetModuleData().hasWatched) return SendReqRebirth(ReviveType::Ad);  // the answer got lost
  ClaimForAd(AdSituationEnum::AloneRevive, [fall = GetModuleData().fall] {
    AloneRevive_Moudle& revive = GetModule();
    if (revive.GetModuleData().fall != fall || revive.GetModuleData().asked) return;
    revive.GetModuleData().hasWatched = true;
    revive.SendReqRebirth(ReviveType::Ad);
  });
}

void AloneRevive_Moudle::SendReqRebirth(ReviveType way) {
  ModuleData& data = GetModuleData();
  data.CurReviceType = way;
  if (way == ReviveType::LumoCoin) data.had = Coins();
  data.waitsUntil = Time::Real() + patience;
  const auto request = data.asked = Make<TMsgReqRebirth>();
  request->iRebirthWay = int(way);
  ProtoController::Ask(E_MSG_ID::E_MSG_ID_REBIRTH, request, this, &AloneRevive_Moudle::OnResRebirth,
                       OnRefusal::PassReply);
}

void AloneRevive_Moudle::OnResRebirth(const TMsgReqRebirth& request, const Ref<TMsgResRebirth>& answer) {
  ModuleData& data = GetModuleData();
  if (!answer && data.asked.Get() != &request) return;  // lost, and he waits for a newer one
  data.asked = nullptr;
  data.waitsUntil = 0;
  if (!answer) return;
  if (answer->iRet != 0) return ProtoErrorTip::ShowTips(answer->iRet);
  GetUp();
}

void AloneRevive_Moudle::GetUp() {
  GetModuleData().waitsUntil = std::numeric_limits<double>::infinity();  // the window only has to close
  X2LBridge::Post(MLEvent_AloneRevive{.OptType = 1});
  X2MBridge::Send_MLEvent_SetPanelShow(PanelType::WindowID_AloneRevive, false);
  VUDEVIzorazo::TrackRevive(GetModuleData().CurReviceType);
}
