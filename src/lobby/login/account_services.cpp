// Services for accounts that no server offers: lost names and passwords, phone numbers, guests. The requests only
// connect to the server. The functions for replies are ready, but nothing calls them.
#include <algorithm>

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "core/log/diagnostic.h"
#include "lobby/login/login_module.h"
#include "net/proto_controller.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"

using Notifications = N::Mode_Login;

// Returns true if the server has refused, and shows the player the error's text.
static bool ShowIfRefused(int code) {
  if (code != 0) ProtoErrorTip::ShowTips(code);
  return code != 0;
}

void Login_Module::sendFindAccountReq(const std::string&) { Connect(); }
void Login_Module::sendFindPasswdReq(const std::string&, const std::string&) { Connect(); }
void Login_Module::SendResetPasswdReq(const std::string&) { Connect(); }
void Login_Module::SendBindPhoneReq(const std::string&, const std::string&, int, const std::string&) { Connect(); }

void Login_Module::ParseFindAccountRsp(const TMsgResFindAccount& rsp) { ShowIfRefused(rsp.iRet); }

void Login_Module::ParseFindPasswdRsp(const TMsgResFindPasswd& rsp) {
  if (!ShowIfRefused(rsp.iRet)) CUIFrame::SendNotification(Notifications::Open_Login_Panel, "LoginResetPwd");
}

void Login_Module::ParseResetPasswdRsp(const TMsgResResetPasswd& rsp) {
  if (!ShowIfRefused(rsp.iRet)) OnResetPwdSuc();
}
void Login_Module::OnResetPwdSuc() {
  FloatTipsManager::Show(CommonText(ECommonText::eText_ResetPwdSuccessed));
  CUIFrame::SendNotification(Notifications::Open_Login_Panel, "LoginPanel");
}

void Login_Module::ParsBindPhoneRsp(const TMsgResBinding& rsp) {
  if (ShowIfRefused(rsp.iRet)) return;
  GetModuleData()._sPhoneNumber = rsp.sPhoneNumber;
  OnBindPhoneSuc();
}
void Login_Module::OnBindPhoneSuc() { CUIFrame::SendNotification(Notifications::Binding_Success); }

void Login_Module::SendBindGuestReq(const std::string&, const std::string&) { Diagnostic::Log("SendBindGuestReq"); }
void Login_Module::BindGuestRsp(int code) {
  if (ShowIfRefused(code)) return;
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Ostrel);
  SendEnterGameReq(GetModuleData()._loginRsp);
  CUIFrame::SendNotification(Notifications::BindOstrel_Success);
}

void Login_Module::QuickLogin() { Diagnostic::Log("QuickLogin"); }

void Login_Module::ChangeDayNotify() { CUIFrame::SendNotification(N::SignIn::Update_SignIn_RedPoint); }

// --- requests and replies of an older server

void Login_Module::SendFlageCfgReq() { Diagnostic::Log("SendFlageCfgReq"); }
void Login_Module::ParseFlagCfgRsp(const GameClient::TGetFlagConfRsp& rsp) {
  if (rsp.iRet != 0) return;
  EnableRealname = std::ranges::none_of(rsp.repFlagItemList, [](const GameClient::TFlagItem& flag) {
    return flag.eFlag == GameClient::EN_FLAG_TYPE_AUTH && flag.sValue == "0";
  });
}

void Login_Module::SendPkgVerUpdateReq() { Diagnostic::Log("SendPkgVerUpdateReq"); }
void Login_Module::ParsePkgVerUpdateRsp(const GameClient::TPkgVerConfigRsp&) {
  Diagnostic::Log("ParsePkgVerUpdateRsp");
}

void Login_Module::SendUserBaseInfoReq() { Diagnostic::Log("SendUserBaseInfoReq"); }
void Login_Module::ParseBaseInfoRsp(const GameClient::TQueryUserBaseInfoRsp& rsp) {
  if (!ShowIfRefused(rsp.iRet)) CUIFrame::SendNotification(N::MainUIAdTurnTableUI::NotifyUpdatePlayerData);
}

void Login_Module::SendChannelADReq() { Diagnostic::Log("SendChannelADReq"); }
void Login_Module::ParseChannelADRsp(const GameClient::TChannelADRsp& rsp) {
  GetModuleData().mChannelADInfoList = rsp.reptADInfo;
}
std::string Login_Module::GetAdID(int adType) {
  const auto& ads = GetModuleData().mChannelADInfoList;
  const auto found = std::ranges::find(ads, adType, &GameClient::TChannelADInfo::iAdType);
  return found == ads.end() ? "" : found->sAdID;
}

void Login_Module::ReportDataPoint(int id, int gameResult, int eventType, int skillId, int stageLevel, int currHP) {
  Diagnostic::Log("ReportDataPoint {0} {1} {2} {3} {4} {5}", id, gameResult < 0 ? 1 : gameResult,
                  eventType < 0 ? 1 : eventType, skillId, stageLevel, currHP);
}
