// Back into the game after the connection was lost.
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

void Login_Module::ParseReloginNotify(const Ref<TMsgPushReLoginNotify>&) {
  App_Panel::Instance().HideLoadingUI();
  if (!Login_Control::IsLogined || std::exchange(Login_Control::IsReconnLogining, true)) return;
  ReConnection(true);
}

// The answer to his return was damaged or lost, or the server is in trouble, and much waits for it. Who looks for the
// connection asks anyway.
void Login_Module::EnterAgainLater() {
  if (!Login_Control::IsLogined || Login_Control::IsReconnLogining || !NetWorkMgr::IsConnected()) return;
  Login_Control::reConnectCount = Login_Control::Idle;  // it is there: nobody looks for it any more
  constexpr int aMinute = 12;                           // of refusals
  LookLater(++refusals > aMinute && !isForgotten ? 30 : 5, [this] {
    if (NetWorkMgr::IsConnected()) SendEnterGameReqRelogin();
  });
}

void Login_Module::LookLater(double seconds, std::function<void()> look) {
  if (reconnect) reconnect->Stop();
  reconnect = CGameBoot::Instance()->Run(After(seconds, std::move(look)));
}

void Login_Module::EndReconnection() {
  Login_Control::reConnectCount = Login_Control::Idle;
  isTroubleTold = isForgotten = false;
  refusals = 0;
  if (reconnect) reconnect->Stop();
}

// Looks for the connection ten times. Bringing it back is the work of the connection itself.
void Login_Module::ReConnection(bool bCall) {
  if (bCall && Login_Control::reConnectCount < Login_Control::Idle) return;
  if (NetWorkMgr::IsConnected()) {
    SendEnterGameReqRelogin();
    Login_Control::reConnectCount = Login_Control::Idle;
    return App_Panel::Instance().HideLoadingUI();
  }
  --Login_Control::reConnectCount;
  LookLater(5, [this] { OnReConnect(); });
}

void Login_Module::OnReConnect() {
  if (Login_Control::reConnectCount > 0) return ReConnection(false);
  Login_Control::reConnectCount = Login_Control::Idle;
  Login_Control::IsReconnLogining = false;  // or no hello would go out any more
}
