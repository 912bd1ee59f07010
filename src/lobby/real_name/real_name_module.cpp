#include "lobby/real_name/real_name_module.h"

#include <algorithm>
#include <thread>

#include "core/framework/game_common_funs.h"
#include "lobby/login/login_accounts.h"
#include "lobby/login/login_module.h"
#include "net/proto_controller.h"
#include "platform/engine/engine.h"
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
  isChecking = false;
  ++logoutCount;
}

bool RealName_Module::IsVerified() const {
  const int64_t verified = LoginAccounts::GetModule().verifiedUin;
  return verified != 0 && verified == Login_Module::Uin;
}

// Shows the notice after 10 s, so that the player can finish what he is doing.
void RealName_Module::NotifyMsgAnti(const Ref<TMsgNotifyAnti>& notice) {
  if (!notice) return;
  constexpr int64_t longest = 1'000'000;  // s
  GetModuleData().NotifyMsgAnti = notice;
  GetModuleData().noticeTime = Time::RealNow();
  GetModuleData().noticeEnd = Time::RealNow() + double(std::clamp<int64_t>(notice->lLeftTime, 0, longest));
  CGameBoot::Instance()->Run(After(10, [this, player = logoutCount] {
    const bool isCheckShown = App_Panel::Instance().IsWindowOpened(WindowID_RealNameVerifyPanel);
    if (player == logoutCount && GetModuleData().NotifyMsgAnti && !isCheckShown && !IsVerified())
      App_Panel::Instance().ShowWindow(WindowID_RealNameVerifyTips);
  }));
  CUIFrame::SendNotification(N::RealNameVerify::NotifyMsgAnti, notice);
}

bool RealName_Module::IsForMinor(const TMsgNotifyAnti& notice) {
  return notice.iTips >= 10002 && notice.iTips <= 10006;
}

void RealName_Module::ConfirmNotice() {
  const Ref<TMsgNotifyAnti> notice = GetModuleData().NotifyMsgAnti;
  const bool timeLeft = GetModuleData().noticeEnd > Time::RealNow();
  App_Panel::Instance().CloseWindow(WindowID_RealNameVerifyTips);
  if (!notice) return;
  if (IsForMinor(*notice)) {
    if (notice->iType == MustStop) Login_Module::GetModule().LogOut();
    return;
  }
  sIsConstraint = notice->iType != MayContinue || !timeLeft;
  App_Panel::Instance().ShowWindow(WindowID_RealNameVerifyPanel);
}

// Runs after each login. A notice from the evening before is out of date if the server lets the player in again. 12
// hours tell it from a notice of the same night, which is still valid after midnight.
void RealName_Module::Refresh() {
  constexpr double longest = 12 * 60 * 60;  // s
  if (GetModuleData().NotifyMsgAnti && Time::RealNow() - GetModuleData().noticeTime > longest) {
    GetModuleData().NotifyMsgAnti = nullptr;
    App_Panel::Instance().CloseWindow(WindowID_RealNameVerifyTips);
  }
  SendQueryRealNameInfo();
}

void RealName_Module::SendQueryRealNameInfo() {
  ProtoController::SendUnlessPending(E_MSG_ID_QUERY_REAL_NAME_AUTH, Make<TMsgReqQueryRealNameAuth>(), this,
                                     &RealName_Module::ParseQueryRealNameRsp);
}

void RealName_Module::ParseQueryRealNameRsp(const TMsgReqQueryRealNameAuth&, const Ref<TMsgResQueryRealNameAuth>& rsp) {
  if (!rsp) return;
  GetModuleData().QueryRealNameRsp = rsp;
  CUIFrame::SendNotification(N::RealNameVerify::QueryRealNameAuth, rsp);
}

void RealName_Module::Verify(const std::string& name, const std::string& idNumber) {
  const auto onChecked = [this, name, idNumber, player = logoutCount](bool valid) {
    if (player != logoutCount) return;
    isChecking = false;
    const DateTime today = Login_Module::GetFixedDateTimeNow();
    if (valid) return SendAntiAuthenticationReq(CommonFunction::IsIDNumberAdult(idNumber, today), name, idNumber, "1");
    App_Panel::Instance().ShowCommonPopPanel("", "身份信息不正确", {});
  };
  if (isChecking) return;
  if (name.empty() || !CommonFunction::IsIdNumbValid(idNumber)) return onChecked(false);
  isChecking = true;
  std::thread([onChecked, name, idNumber] {
    SetThreadName("RealName");
    const bool valid = GameCommonFuns::SendToWebCheck(name, idNumber);
    CGameBoot::AddTaskInMainThread([=] { onChecked(valid); });
  }).detach();
}

void RealName_Module::SendAntiAuthenticationReq(int iAge, const std::string& name, const std::string& IDCard,
                                                const std::string& cardType) {
  const auto request = Make<TMsgReqAntiAuthentication>();
  request->iAgeStatus = iAge;
  request->sRealName = name;
  request->sIdCard = IDCard;
  request->sCardType = cardType;
  ProtoController::SendUnlessPending(E_MSG_ID_ANTI_AUTHENTICATION, request, this,
                                     &RealName_Module::ParseAntiAuthenticationRsp);
}

void RealName_Module::ParseAntiAuthenticationRsp(const TMsgReqAntiAuthentication&,
                                                 const Ref<TMsgResAntiAuthentication>& rsp) {
  if (!rsp) return;
  LoginAccounts::GetModule().verifiedUin = Login_Module::Uin;
  CUIFrame::SendNotification(N::RealNameVerify::AntiAuthentication, rsp);
  App_Panel::Instance().CloseWindow(WindowID_RealNameVerifyPanel);
  App_Panel::Instance().CloseWindow(WindowID_RealNameVerifyTips);
  App_Panel::Instance().ShowCommonPopPanel("", "实名认证成功", {});
}
