#include "lobby/revive/alone_revive_moudle.h"

#include <limits>

#include "lobby/services/ads.h"
#include "net/proto_controller.h"
#include "platform/engine/engine.h"
#include "proto/counts.h"
#include "shell/events/battle.h"
#include "shell/events/reports.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"

static constexpr double patience = 10;  // s, with an ad or a server that says nothing

void AloneRevive_Moudle::OnFall() {
  ModuleData& data = GetModuleData();
  ++data.fall;
  data.waitsUntil = 0;
  data.isAsked = false;  // an answer that is still to come has been paid for, and helps him up all the same
}

void AloneRevive_Moudle::OnOver() { ++GetModuleData().fall; }

bool AloneRevive_Moudle::Waits() { return Time::Real() < GetModuleData().waitsUntil; }

void AloneRevive_Moudle::GiveUp() {
  if (Waits()) return;
  X2LBridge::Post(MLEvent_AloneRevive{.OptType = 2});
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
}

void AloneRevive_Moudle::Pay() {
  if (!Waits()) SendReqRebirth(ReviveType::LumoCoin);
}

// One that ends later than the window only pays its tickets.
void AloneRevive_Moudle::WatchAd() {
  if (Waits()) return;
  GetModuleData().waitsUntil = Time::Real() + patience;
  const auto over = [fall = GetModuleData().fall](AdPlayState state) {
    AloneRevive_Moudle& revive = GetModule();
    const bool isHere = revive.GetModuleData().fall == fall;
    if (state == AdPlayState::Suc) X2MBridge::Post(LMEvent_AdWatched{});
    if (!isHere || revive.GetModuleData().isAsked) return;
    revive.GetModuleData().waitsUntil = 0;
    if (state == AdPlayState::Suc) revive.SendReqRebirth(ReviveType::Ad);
  };
  if (!RIZeRezeded::ShowAd(over, QVAdTypeEnum::Reward, AdSituationEnum::AloneRevive)) GetModuleData().waitsUntil = 0;
}

void AloneRevive_Moudle::SendReqRebirth(ReviveType way) {
  ModuleData& data = GetModuleData();
  data.CurReviceType = way;
  data.waitsUntil = Time::Real() + patience;
  data.isAsked = true;
  const auto request = Make<TMsgReqRebirth>();
  request->iRebirthWay = int(way);
  ProtoController::Ask(E_MSG_ID::E_MSG_ID_REBIRTH, request, this, &AloneRevive_Moudle::OnResRebirth);
}

void AloneRevive_Moudle::OnResRebirth(const TMsgReqRebirth&, const Ref<TMsgResRebirth>& answer) {
  ModuleData& data = GetModuleData();
  data.isAsked = false;
  data.waitsUntil = answer ? std::numeric_limits<double>::infinity() : 0;  // he is back: the window only has to close
  if (!answer) return;
  X2LBridge::Post(MLEvent_AloneRevive{.OptType = 1});
  X2MBridge::Send_MLEvent_SetPanelShow(PanelType::WindowID_AloneRevive, false);
  VUDEVIzorazo::TrackRevive(data.CurReviceType);
}
