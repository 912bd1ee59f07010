#include "lobby/update/update_controller.h"

#include <algorithm>

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "core/config/update_config.h"
#include "lobby/update/data_table_update.h"
#include "lobby/update/package_update.h"
#include "lobby/update/resource_update.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "ui/framework/app_panel.h"

// --- the steps

void UpdateController::startDataTableUpdate() {
  if (UpdateConfig::skipDataTableUpdate) {
    isRunning = true;
    constexpr double pause = 1;  // s
    return RunLater(pause, [this] { gotoLoginStage(); });
  }
  Start({.replyTimeout = 5, .restart = &UpdateController::startDataTableUpdate, .sendRequest = [this] {
           DataTableUpdateManager::GetModule().CheckDataTableUpdate([this](bool) { gotoLoginStage(); },
                                                                    [this](bool) { OnReply(); });
         }});
}

void UpdateController::startResUpdate() {
  if (UpdateConfig::skipResourceUpdate()) return gotoLoginStage();
  Start({.replyTimeout = 5, .restart = &UpdateController::startResUpdate, .sendRequest = [this] {
           CheckVersion::CheckResourceUpdate([this](bool) { gotoLoginStage(); }, [this](bool) { OnReply(); },
                                             Build::versionNumber());
         }});
}

void UpdateController::startPkgUpdate() {
  if (UpdateConfig::skipAllUpdate()) return gotoLoginStage();
  Start({.replyTimeout = 8, .restart = &UpdateController::startPkgUpdate, .sendRequest = [this] {
           CheckVersion::CheckPackageUpdate([this](bool) { gotoLoginStage(); }, [this](bool) { OnReply(); });
         }});
}

void UpdateController::Start(Step next) {
  isRunning = true;
  step = std::move(next);
  if (NetWorkMgr* const network = NetWorkMgr::Instance(); network && !NetWorkMgr::IsConnected()) {
    network->ConnectedToServer();
    network->RegisterReconnection(this);
  }
  WaitForReply();
  step.sendRequest();
}

// --- the server

void UpdateController::RunLater(double seconds, std::function<void()> action) {
  if (timer) timer->Kill();
  timer = &Tween::Start(this).Wait(seconds).Call(std::move(action)).Unscaled();
}

void UpdateController::WaitForReply() {
  App_Panel::Instance().RemoveQuestion(questionId);  // the client may have connected before the player has answered
  RunLater(step.replyTimeout * patience, [this] {
    // On a working connection, the reply may still come, and closes the question. But the request ends after 75 s.
    // From then on, a late reply only counts if the player has tried again.
    if (!NetWorkMgr::IsConnected()) CloseConnection();
    patience = std::min(patience * 2, 8.0);
    const auto tryAgain = [this] { std::invoke(step.restart, this); };  // with both buttons
    questionId = App_Panel::Instance().ShowCommonPopPanel(CommonText(ECommonText::eText_EquipTips),
                                                          CommonText(ECommonText::eText_1700128), tryAgain, tryAgain);
  });
}

// The client is connected. If the request was lost with an old connection, it is sent again. The step doesn't start
// from the beginning: NetworkStateHandler has to go on counting this step's connection errors.
void UpdateController::NotifyConnectSuc() {
  WaitForReply();
  if (!ProtoController::IsPending(E_MSG_ID::E_MSG_ID_RES_DOWNLOAD)) step.sendRequest();
}

void UpdateController::OnReply() {
  patience = 1;
  App_Panel::Instance().RemoveQuestion(questionId);
  CloseConnection();
  if (timer) timer->Kill();
}

void UpdateController::CloseConnection() {
  NetWorkMgr* const network = NetWorkMgr::Instance();
  if (!network) return;
  network->UnRegisterReconnection(this);
  network->CloseSocketConnect();
}

void DelegateFun::TempEnableReconnect() {
  NetworkStateHandler* const handler = NetWorkMgr::GetNetStateHandler();
  if (!handler) return;
  if (!_saveEnableReconnect) _saveEnableReconnect = handler->EnableReconnect;
  handler->EnableReconnect = true;
}

void DelegateFun::RebackEnableReconnect() {
  const auto before = std::exchange(_saveEnableReconnect, {});
  NetworkStateHandler* const handler = NetWorkMgr::GetNetStateHandler();
  if (handler && before) handler->EnableReconnect = *before;
}

bool DelegateFun::IsReConnect() {
  const NetworkStateHandler* const handler = NetWorkMgr::GetNetStateHandler();
  return handler && handler->IsReconnect;
}

// --- the end

void UpdateController::gotoLoginStage() {
  // So that End(), which is called when the window closes, leaves the question alone that follows a failed download.
  isRunning = false;
  // A download from before a log-out may end while the server has still to reply, or while the player is asked whether
  // to try again.
  if (timer) timer->Kill();
  App_Panel::Instance().RemoveQuestion(questionId);
  CloseConnection();
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Login);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_DataTableUpdate);
}

void UpdateController::End() {
  if (!isRunning) return;
  isRunning = false;
  if (timer) timer->Kill();
  App_Panel::Instance().RemoveQuestion(questionId);
  CloseConnection();
  DataTableUpdateManager::GetModule().Cancel();
  ResourceUpdateManager::GetModule().Cancel();
  PackageUpdateManager::GetModule().Cancel();
}

void UpdateController::ClearData() {
  isRunning = false;
  if (timer) timer->Kill();
}
