// Brings the player back into the game after the connection was lost. NetworkStateHandler makes a new connection. Then
// the client sends E_MSG_ID_ENTER_GAME again, until the server accepts it.
#include "core/log/diagnostic.h"
#include "lobby/login/login_module.h"
#include "net/qv_network.h"
#include "shell/app/game_boot.h"
#include "ui/framework/app_panel.h"

void Login_Module::NotifyConnectSuc() {
  if (Login_Control::IsLogined) SendEnterGameReqRelogin();
}

void Login_Module::SendEnterGameReqRelogin() {
  if (!Login_Control::IsLogined) return Diagnostic::Error("SendEnterGameReqRelogin error is not login");
  Login_Control::IsReconnLogining = false;
  const auto& login = GetModuleData()._loginRsp;
  if (!login) return Diagnostic::Error("SendEnterGameReqRelogin error loginTrans._loginRsp is null");
  Login_Control::IsReEnterGame = true;
  SendEnterGameReq(login);
}

// The server asks the client to enter the game again.
void Login_Module::ParseReloginNotify(const Ref<TMsgPushReLoginNotify>&) {
  App_Panel::Instance().HideLoadingUI();
  if (!Login_Control::IsLogined || Login_Control::IsReconnLogining) return;
  Login_Control::IsReconnLogining = true;
  ReConnection();
}

// Call it if the server didn't let the player back in, for a reason that may pass. Does nothing without a connection,
// or while ReConnection() waits for one: the next connection sends the request anyway.
void Login_Module::RetryEnterGame() {
  if (!Login_Control::IsLogined || Login_Control::IsReconnLogining || !NetWorkMgr::IsConnected()) return;
  Login_Control::reConnectCount = Login_Control::Idle;  // ScheduleReconnect() stops ReConnection()

  // Tries every 5 s, and after a minute every 30 s. If the player has to log in anew (IsSessionExpired), it stays at
  // 5 s: when he comes home from his run, the next refusal has to log him out soon.
  constexpr double shortPause = 5, longPause = 30;  // s
  constexpr int attemptsInAMinute = 12;
  const bool isLongAgo = ++failedAttempts > attemptsInAMinute;
  ScheduleReconnect(isLongAgo && !isSessionExpired ? longPause : shortPause, [this] {
    if (NetWorkMgr::IsConnected()) SendEnterGameReqRelogin();
  });
}

void Login_Module::ScheduleReconnect(double seconds, std::function<void()> action) {
  if (reconnectRoutine) reconnectRoutine->Stop();
  reconnectRoutine = CGameBoot::Instance()->Run(After(seconds, std::move(action)));
}

void Login_Module::EndReconnection() {
  Login_Control::reConnectCount = Login_Control::Idle;
  isErrorShown = isSessionExpired = false;
  failedAttempts = 0;
  if (reconnectRoutine) reconnectRoutine->Stop();
}

// Checks up to ten times, every 5 s, whether there is a connection. reConnectCount counts down from Idle meanwhile.
void Login_Module::ReConnection() {
  const bool isChecking = Login_Control::reConnectCount < Login_Control::Idle;
  if (!isChecking) CheckConnection();
}

void Login_Module::CheckConnection() {
  if (NetWorkMgr::IsConnected()) {
    SendEnterGameReqRelogin();
    Login_Control::reConnectCount = Login_Control::Idle;
    return App_Panel::Instance().HideLoadingUI();
  }
  --Login_Control::reConnectCount;
  constexpr double pause = 5;  // s
  ScheduleReconnect(pause, [this] { OnReConnect(); });
}

void Login_Module::OnReConnect() {
  if (Login_Control::reConnectCount > 0) return CheckConnection();
  Login_Control::reConnectCount = Login_Control::Idle;
  Login_Control::IsReconnLogining = false;  // while it is set, no hellos are sent
}
