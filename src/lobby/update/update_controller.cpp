#include "lobby/update/update_controller.h"

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "core/config/update_config.h"
#include "lobby/update/data_table_update.h"
#include "lobby/update/package_update.h"
#include "lobby/update/resource_update.h"
#include "net/qv_network.h"
#include "ui/framework/app_panel.h"

// --- the steps

void UpdateController::startDataTableUpdate() {
  if (UpdateConfig::skipDataTableUpdate) {
    isRunning = true;
    return RunLater(1, [this] { gotoLoginStage(); });
  }
  Start({5, &UpdateController::startDataTableUpdate, [this] {
           DataTableUpdateManager::GetModule().CheckDataTableUpdate([this](bool) { gotoLoginStage(); },
                                                                    [this](bool) { OnReply(); });
         }});
}

void UpdateController::startResUpdate() {
  if (UpdateConfig::skipResourceUpdate()) return gotoLoginStage();
  Start({5, &UpdateController::startResUpdate, [this] {
           CheckVersion::CheckResourceUpdate([this](bool) { gotoLoginStage(); }, [this](bool) { OnReply(); },
                                             Build::versionNumber());
         }});
}

void UpdateController::startPkgUpdate() {
  if (UpdateConfig::skipAllUpdate()) return gotoLoginStage();
  Start({8, &UpdateController::startPkgUpdate, [this] {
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
  RunLater(step.replyTimeout, [this] {
    CloseConnection();
    const auto again = [this] { std::invoke(step.start, this); };
    questionId = App_Panel::Instance().ShowCommonPopPanel(CommonText(ECommonText::eText_EquipTips),
                                                          CommonText(ECommonText::eText_1700128), again, again);
  });
}

// The request may have been lost with the old connection, so it is sent again. Nothing else starts again:
// NetworkStateHandler has to go on counting the errors of this step.
void UpdateController::NotifyConnectSuc() {
  WaitForReply();
  step.sendRequest();
}

void UpdateController::OnReply() {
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
  // First: closing the window calls End(), which would take back the question about a failed update.
  isRunning = false;
  CloseConnection();
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Login);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_DataTableUpdate);
}

void UpdateController::End() {
  if (!std::exchange(isRunning, false)) return;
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
