/*
 * Keeps the server's last notice about playing time, shows it to the player, and runs the identity
 * check that it can lead to. ConfirmNotice() turns the stored notice into a logout, the check
 * window or nothing more. A check goes to a web service on its own thread, comes back to the main
 * thread, and is then reported to the lobby server, whose reply marks the account as verified. The
 * delayed notice and the web check both remember logoutCount, and do nothing if it has changed
 * meanwhile.
 */
#include "lobby/real_name/real_name_module.h"

#include <algorithm>
#include <thread>

#include "config/common_text.h"
#include "core/framework/game_common_funs.h"
#include "core/log/diagnostic.h"
#include "lobby/login/login_accounts.h"
#include "lobby/login/login_module.h"
#include "net/proto_controller.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "platform/thread.h"
#include "shell/app/common_function.h"
#include "shell/app/game_boot.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

using enum E_MSG_ID;
using enum PanelType;

void RealName_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID_PUSH_MSG_ANTI, this, &RealName_Module::NotifyMsgAnti);
}

void RealName_Module::ClearData() {
  Module::ClearData();
  // A check that is still running can't reset this itself: its callback returns early once
  // logoutCount has changed. Left at true, it would block Verify() for the next player.
  isChecking = false;
  ++logoutCount;
}

bool RealName_Module::IsVerified() const {
  const int64_t verified = LoginAccounts::GetModule().verifiedUin;
  // 0 means that no account has passed yet. Without the first test, it would match a Uin of 0.
  return verified != 0 && verified == Login_Module::Uin;
}

// The notice opens after 10 s, so that the player can finish what he is doing.
void RealName_Module::NotifyMsgAnti(const Ref<TMsgNotifyAnti>& notice) {
  if (!notice) return;
  constexpr int64_t maxLeftTime = 1'000'000;  // s. The number comes from outside
  GetModuleData().NotifyMsgAnti = notice;
  GetModuleData().noticeTime = Time::RealNow();
  // A negative time counts as 0, so the player's time is over at once. 3600 puts the end one hour
  // from now.
  GetModuleData().playingEnd = Time::RealNow() + double(std::clamp<int64_t>(notice->lLeftTime, 0, maxLeftTime));
  constexpr double delay = 10;  // s
  CGameBoot::Instance()->Run(After(delay, [this, logoutsBefore = logoutCount] {
    const bool isSamePlayer = logoutCount == logoutsBefore;
    const bool isCheckOpen = App_Panel::Instance().IsWindowOpened(WindowID_RealNameVerifyPanel);
    // These are tested after the delay, not when the notice comes: by then the player may have
    // passed the check or opened its window, or Refresh() may have dropped the notice.
    if (isSamePlayer && GetModuleData().NotifyMsgAnti && !isCheckOpen && !IsVerified())
      App_Panel::Instance().ShowWindow(WindowID_RealNameVerifyTips);
  }));
  CUIFrame::SendNotification(N::RealNameVerify::NotifyMsgAnti, notice);
}

bool RealName_Module::IsForMinor(const TMsgNotifyAnti& notice) {
  constexpr int firstForMinors = 10002, lastForMinors = 10006;  // texts in DT_Global
  // Both ends belong to the range: 10002 and 10006 are for minors, 10001 and 10007 aren't.
  return notice.iTips >= firstForMinors && notice.iTips <= lastForMinors;
}

void RealName_Module::ConfirmNotice() {
  const Ref<TMsgNotifyAnti> notice = GetModuleData().NotifyMsgAnti;
  const bool hasTimeLeft = GetModuleData().playingEnd > Time::RealNow();
  App_Panel::Instance().CloseWindow(WindowID_RealNameVerifyTips);
  if (!notice) return;
  if (IsForMinor(*notice)) {
    // For a minor, a notice of another type is just closed.
    if (notice->iType == MustStop) Login_Module::GetModule().LogOut();
    return;
  }
  // Set before the window opens, because its OnOpen() reads it to show or hide the cancel button.
  // The check can be put off only if the notice lets the player go on and time is left:
  // MayContinue with 0 s left still forces it.
  sIsConstraint = notice->iType != MayContinue || !hasTimeLeft;
  App_Panel::Instance().ShowWindow(WindowID_RealNameVerifyPanel);
}

// Called after each entry into the game. Yesterday's notice is out of date if the server lets the player in again. But
// a notice of the same night is still valid after midnight. So its age decides, and not its date.
void RealName_Module::Refresh() {
  constexpr double maxNoticeAge = 12 * 60 * 60;  // s
  // A notice from 23:50 is 20 minutes old at 00:10 and stays. At noon it is 43,800 s old, more
  // than the 43,200 allowed, and goes.
  if (GetModuleData().NotifyMsgAnti && Time::RealNow() - GetModuleData().noticeTime > maxNoticeAge) {
    GetModuleData().NotifyMsgAnti = nullptr;
    App_Panel::Instance().CloseWindow(WindowID_RealNameVerifyTips);
    App_Panel::Instance().CloseWindow(WindowID_RealNameVerifyPanel);  // to which the notice has led
  }
  SendQueryRealNameInfo();
}

void RealName_Module::SendQueryRealNameInfo() {
  ProtoController::SendUnlessPending(E_MSG_ID_QUERY_REAL_NAME_AUTH, Make<TMsgReqQueryRealNameAuth>(), this,
                                     &RealName_Module::ParseQueryRealNameRsp);
}

void RealName_Module::ParseQueryRealNameRsp(const TMsgReqQueryRealNameAuth&,
                                            const Ref<TMsgResQueryRealNameAuth>& reply) {
  if (!reply) return;
  GetModuleData().QueryRealNameRsp = reply;
  CUIFrame::SendNotification(N::RealNameVerify::QueryRealNameAuth, reply);
}

void RealName_Module::Verify(const std::string& name, const std::string& idNumber) {
  if (isChecking) return;
  static constexpr const char* wrongIdentity = "身份信息不正确";  // "The name or the number is wrong"
  // The problem is a text for the player. Empty: the identity is right.
  const auto onChecked = [this, name, idNumber, logoutsBefore = logoutCount](const std::string& problem) {
    if (logoutCount != logoutsBefore) return;  // the player has logged out meanwhile
    isChecking = false;
    if (!problem.empty()) {
      App_Panel::Instance().ShowCommonPopPanel("", problem, {});
      return;
    }
    const DateTime today = Login_Module::GetFixedDateTimeNow();
    SendAntiAuthenticationReq(CommonFunction::IsIDNumberAdult(idNumber, today), name, idNumber);
  };
  // Bad input takes the same path as a refusal by the web service, but without a request or a
  // thread.
  if (name.empty() || !CommonFunction::IsIdNumbValid(idNumber)) return onChecked(wrongIdentity);
  isChecking = true;
  // This text and the time are fetched before the thread starts, so that the thread works only
  // with copies.
  const std::string connectionFailed = CommonText(ECommonText::eText_networkFailed);
  const DateTime utcNow = DateTime::Of(1970, 1, 1).AddSeconds(double(Login_Module::ServerTime()));
  // Captures by value, since Verify() returns while the detached thread is still running, and
  // references to its locals would dangle.
  std::thread([=] {
    SetThreadName("RealName");
    std::string problem;
    // An exception that left the thread's function would end the whole program. A failed request
    // also gets a message of its own, so that the player doesn't take it for a wrong identity.
    try {
      if (!GameCommonFuns::SendToWebCheck(name, idNumber, utcNow)) problem = wrongIdentity;
    } catch (const Failure& failure) {
      Diagnostic::Error("SendToWebCheck: {0}", failure.what());
      problem = connectionFailed;
    }
    // onChecked() changes the module's state and opens windows, so it runs in the main thread.
    CGameBoot::AddTaskInMainThread([=] { onChecked(problem); });
  }).detach();
}

void RealName_Module::SendAntiAuthenticationReq(int ageStatus, const std::string& name, const std::string& idNumber) {
  const auto request = Make<TMsgReqAntiAuthentication>();
  request->iAgeStatus = ageStatus;
  request->sRealName = name;
  request->sIdCard = idNumber;
  request->sCardType = "1";  // an identity card
  ProtoController::SendUnlessPending(E_MSG_ID_ANTI_AUTHENTICATION, request, this,
                                     &RealName_Module::ParseAntiAuthenticationRsp);
}

void RealName_Module::ParseAntiAuthenticationRsp(const TMsgReqAntiAuthentication&,
                                                 const Ref<TMsgResAntiAuthentication>& reply) {
  // Without a reply, the check window stays open, and the player can press ok again.
  if (!reply) return;
  // From here on IsVerified() is true for this account, so a notice that is still waiting out its
  // 10 s doesn't open.
  LoginAccounts::GetModule().verifiedUin = Login_Module::Uin;
  CUIFrame::SendNotification(N::RealNameVerify::AntiAuthentication, reply);
  App_Panel::Instance().CloseWindow(WindowID_RealNameVerifyPanel);
  App_Panel::Instance().CloseWindow(WindowID_RealNameVerifyTips);
  App_Panel::Instance().ShowCommonPopPanel("", "实名认证成功", {});  // "Your name has been verified"
}
