#include "lobby/login/login_module.h"

#include <algorithm>

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "core/config/build.h"
#include "core/log/diagnostic.h"
#include "core/log/log_report_mgr.h"
#include "core/time/time_util.h"
#include "lobby/bag/coins_module.h"
#include "lobby/features.h"
#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/first_steps/battle_guide_module.h"
#include "lobby/services/ads.h"
#include "lobby/services/analytics.h"
#include "lobby/services/voice.h"
#include "lobby/update/data_table_update.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "net/heartbeat_mgr.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "platform/clock.h"
#include "platform/device.h"
#include "platform/engine/settings.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "shell/app/game_boot.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"

using enum E_MSG_ID;
using enum PanelType;

void Login_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID_PUSH_RELOGIN, this, &Login_Module::ParseReloginNotify);
  ProtoController::addRecvCallback(E_MSG_ID_PUSH_KICKEDOUT, this, &Login_Module::ParseTickOutNotify);
  // These get replies that come after their request has ended.
  ProtoController::addRecvCallback(E_MSG_ID_QUERY_ZONE_LIST, this, &Login_Module::OnLateZoneList);
  ProtoController::addRecvCallback(E_MSG_ID_LOGIN_BY_NAME, this, &Login_Module::OnLateLogin);
}

void Login_Module::ClearData() {
  Module::ClearData();
  Uin = 0;
  OpenId.clear();
  svrTime = 0;
  Login_Control::IsLogined = Login_Control::IsReconnLogining = Login_Control::IsReEnterGame = false;
  if (zoneRoutine) zoneRoutine->Stop();
  toldZone = zoneRefusals = 0;
  EndReconnection();
}

// --- the player

int64_t Login_Module::ServerTime() {
  if (svrTime == 0) return TimeUtil::GetTimestampByDataTime(DateTime::Now());
  return svrTime + (Clock::Get().MonotonicNs() - svrTimeReceived) / 1'000'000'000;
}

DateTime Login_Module::GetFixedDateTimeNow() { return TimeUtil::GetDataTimeByTimestamp(ServerTime()); }

std::string Login_Module::GetToken() {
  const auto& login = GetModuleData()._loginRsp;
  return login && login->stTokenInfo ? login->stTokenInfo->sAccessToken : "";
}

std::string Login_Module::PlayerName() {
  const auto& entered = GetModuleData()._enterGameRsp;
  return entered && entered->stBasicInfo ? entered->stBasicInfo->sName : "";
}

void Login_Module::SetPlayerName(const std::string& name) {
  const auto& entered = GetModuleData()._enterGameRsp;
  if (!entered) return;
  if (!entered->stBasicInfo) entered->stBasicInfo = Make<TBasic>();
  entered->stBasicInfo->sName = name;
}

std::string Login_Module::AccountName() {
  const ModuleData& data = GetModuleData();
  return data._isPhoneNumber ? data._sPhoneNumber : data._sUserName;
}

void Login_Module::AppendAccountInfoBySelf() {
  const ModuleData& data = GetModuleData();
  const bool isPhone = data._isPhoneNumber;
  const std::string name = AccountName();
  LoginAccounts& accounts = LoginAccounts::GetModule();
  accounts.AppendAccountInfo({.isPhone = isPhone,
                              .zoneID = accounts.GetZone(name),  // stays until the server tells it: OnZoneTold()
                              .nLastLoginTime = TimeUtil::GetTimestampByDataTime(DateTime::Now()),
                              .sAccount = name,
                              .sPassword = isPhone ? data._sPhonePwd : data._sPassword});
  accounts.PutFirst(name);
  accounts.WriteAccountToLocal();
}

// --- into an account

void Login_Module::Connect() {
  if (NetWorkMgr* const network = NetWorkMgr::Instance()) network->ConnectedToServer();
}

// Closes the connection and begins a new one. The login window also waits for replies on the old connection. These
// requests are sent once more.
void Login_Module::ConnectForAnotherAccount() {
  const bool awaitsZones = ProtoController::IsPending(E_MSG_ID_QUERY_ZONE_LIST);
  const bool awaitsNotices = ProtoController::IsPending(E_MSG_ID_SYS_NOTICES);
  const bool awaitsData = ProtoController::IsPending(E_MSG_ID_RES_DOWNLOAD);
  const ModuleData data = GetModuleData();  // with the code for a phone, which the next login may need
  EndSession();
  GetModuleData() = data;
  Connect();
  if (awaitsZones) SendZoneListReq();
  if (awaitsNotices) SendSysNoticesReq();
  if (awaitsData) DataTableUpdateManager::GetModule().CheckAgain();
}

// Sends a login or a registration. Replies don't say which account they are about, so each connection is used for one
// account only. If the player presses again with the same name and password while the circle is turning, nothing is
// sent. With another name or password, the client closes the connection and begins a new one.
template <class Request, class Reply>
void Login_Module::SendAccountReq(E_MSG_ID id, const Ref<Request>& request,
                                  void (Login_Module::*onReply)(const Request&, const Ref<Reply>&)) {
  if (Login_Control::IsLogined) return;
  const Ref<TarsStruct> lastRequest = GetModuleData().accountRequest;
  // A login and a registration with the same name and password have the same bytes.
  const bool isSameAccount = lastRequest && lastRequest->Encoded() == request->Encoded();
  if (isSameAccount && App_Panel::Instance().IsWindowOpened(WindowID_Logging)) return;
  if (lastRequest && !isSameAccount) ConnectForAnotherAccount();
  GetModuleData().accountRequest = request;
  Connect();
  App_Panel::Instance().ShowWindow(WindowID_Logging);
  ProtoController::SendRequest(id, request, this, onReply, OnRefusal::CallbackHandlesError);
  loginConnection = QVNetwork::Instance()->ConnectionNumber();
}

// Returns true if a request for an account has failed, and shows the player why. rsp: null if the reply was lost.
template <class Reply>
static bool ShowIfFailed(const Ref<Reply>& rsp) {
  if (rsp && rsp->iRet == 0) return false;
  App_Panel::Instance().CloseWindow(WindowID_Logging);
  if (rsp)
    ProtoErrorTip::ShowTips(rsp->iRet);
  else
    FloatTipsManager::Show(CommonText(ECommonText::eText_networkFailed));
  return true;
}

void Login_Module::SendLoginReq(const std::string& account, const std::string& password, int loginType) {
  if (loginType == E_LOGIN_TYPE_PHONE_NUMBER) {
    const ModuleData& data = GetModuleData();
    const auto request = Make<TMsgReqLoginByPhone>();
    request->sPhoneNumber = data._sPhoneNumber;
    request->sVerifyCode = data._sPhoneVerify;
    request->sPasswd = data._sPhonePwd;
    return SendAccountReq(E_MSG_ID_LOGIN_BY_PHONE, request, &Login_Module::OnPhoneLogin);
  }
  const auto request = Make<TMsgReqLoginByName>();
  request->sUserID = account;
  request->sPasswd = password;
  SendAccountReq(E_MSG_ID_LOGIN_BY_NAME, request, &Login_Module::OnLogin);
}

void Login_Module::OnLogin(const TMsgReqLoginByName& request, const Ref<TMsgResLogin>& rsp) {
  ModuleData& data = GetModuleData();
  data._sUserName = request.sUserID;
  data._sPassword = request.sPasswd;
  data._isPhoneNumber = false;
  ParseLoginRsp(rsp);
}

// A busy server may need longer for a login than the player waits. If he hasn't pressed again, he still gets in, unless
// he is typing the name of another account.
void Login_Module::OnLateLogin(const Ref<TMsgResLogin>& rsp) {
  const auto* const request = dynamic_cast<TMsgReqLoginByName*>(GetModuleData().accountRequest.Get());
  const bool isOnHisWay =
      Login_Control::IsLogined || IsWaitingForZone() || ProtoController::IsPending(E_MSG_ID_ENTER_GAME);
  const bool isSuccess = rsp && rsp->iRet == 0;
  if (isSuccess && request && !isOnHisWay && typedAccount == request->sUserID) OnLogin(*request, rsp);
}

void Login_Module::OnPhoneLogin(const TMsgReqLoginByPhone& request, const Ref<TMsgResLogin>& rsp) {
  ModuleData& data = GetModuleData();
  data._sPhoneNumber = request.sPhoneNumber;
  data._sPhonePwd = request.sPasswd;
  data._isPhoneNumber = true;
  ParseLoginRsp(rsp);
}

void Login_Module::ParseLoginRsp(const Ref<TMsgResLogin>& rsp) {
  App_Panel::Instance().HideLoadingUI();
  if (ShowIfFailed(rsp)) {
    if (rsp) VUDEVIzorazo::TrackError("Login_failed", ProtoErrorTip::GetErrorText(rsp->iRet));  // analytics
    return;
  }
  if (!rsp->stTokenInfo) return App_Panel::Instance().CloseWindow(WindowID_Logging);  // he can't enter the game
  GetModuleData()._loginRsp = rsp;
  Uin = rsp->uUin;
  OpenId = rsp->sOpenID;
  AppendAccountInfoBySelf();
  CUIFrame::SendNotification(N::Mode_Login::Plat_Login_Rsp, rsp);
  WaitForOwnZone();
}

void Login_Module::SendPlatRegistReq(const std::string& account, const std::string& password) {
  const auto request = Make<TMsgRegistryByName>();
  request->sUserID = account;
  request->sPasswd = password;
  SendAccountReq(E_MSG_ID_REGISTRY_BY_NAME, request, &Login_Module::OnRegistered);
}

void Login_Module::SendRegistryByTourist() {
  SendAccountReq(E_MSG_ID_REGISTRY_BY_TOURIST, Make<TMsgRegistryByTourist>(), &Login_Module::OnGuestRegistered);
}

void Login_Module::OnRegistered(const TMsgRegistryByName&, const Ref<TMsgResRegistry>& rsp) { ParsePlatRegistRsp(rsp); }
void Login_Module::OnGuestRegistered(const TMsgRegistryByTourist&, const Ref<TMsgResRegistry>& rsp) {
  ParsePlatRegistRsp(rsp);
}

void Login_Module::ParsePlatRegistRsp(const Ref<TMsgResRegistry>& rsp) {
  if (ShowIfFailed(rsp)) return;
  App_Panel::Instance().CloseWindow(WindowID_Logging);
  ModuleData& data = GetModuleData();
  data._RegistRsp = rsp;
  data._sUserName = rsp->sUid;
  data._sPassword = rsp->sPasswd;
  data._isPhoneNumber = false;
  LoginAccounts::GetModule().StoreZone(rsp->sUid, 0);  // that of an older account with this name doesn't count
  LoginAccounts::GetModule().newAccounts.insert(rsp->sUid);
  AppendAccountInfoBySelf();
  CUIFrame::SendNotification(N::Mode_Login::Plat_Regist_Rsp, rsp);
  FloatTipsManager::Show(CommonText(ECommonText::eText_registSucc));
}

void Login_Module::SendZoneListReq() {
  Connect();
  ProtoController::SendRequest(E_MSG_ID_QUERY_ZONE_LIST, Make<TMsgReqQueryZoneList>(), this,
                               &Login_Module::ParseZoneListRsp);
}

// Shows no error: the player has read it after the first request.
void Login_Module::RequestMissingZones() {
  Connect();
  ProtoController::SendRequest(E_MSG_ID_QUERY_ZONE_LIST, Make<TMsgReqQueryZoneList>(), this,
                               &Login_Module::ParseZoneListRsp, OnRefusal::CallbackHandlesError);
}

void Login_Module::Refresh() {
  const bool isZoneListMissing = mFirstRequestZone;
  if (Login_Control::IsLogined && isZoneListMissing) SendZoneListReq();  // otherwise the login window's timer does it
}

void Login_Module::ParseZoneListRsp(const TMsgReqQueryZoneList&, const Ref<TMsgResQueryZoneList>& rsp) {
  if (!rsp || rsp->iRet != 0) return;
  const bool hasLastZone = rsp->iLastZone >= 1;  // false: he has none yet, or the server doesn't know yet who he is
  if (hasLastZone) OnZoneTold(rsp->iLastZone);
  const bool isEnteringOrInGame = Login_Control::IsLogined || ProtoController::IsPending(E_MSG_ID_ENTER_GAME);
  const bool hasList = !mFirstRequestZone;
  if (isEnteringOrInGame && hasList) return;
  LoginAccounts::GetModule()._ZoneListInfoRsp = rsp;
  // A late list must not change the zone in which the player is.
  const bool isInZone = isEnteringOrInGame && ZoneId != 0;
  if (!isInZone) ZoneId = hasLastZone ? rsp->iLastZone : rsp->iNewestZone;
  CUIFrame::SendNotification(N::Mode_Login::Plat_ZoneList_Rsp, rsp);
  mFirstRequestZone = false;
  // This ends the wait that WaitForOwnZone() has begun. If the server has forgotten a request of the login window, the
  // list that was requested after the login comes as the reply to that one. A list without the player's last zone may
  // be from before the login, so it ends nothing here.
  if (hasLastZone && IsWaitingForZone()) EnterOwnZone();
}

void Login_Module::OnLateZoneList(const Ref<TMsgResQueryZoneList>& rsp) { ParseZoneListRsp({}, rsp); }

void Login_Module::SendSysNoticesReq() {
  Connect();
  ProtoController::SendUnlessPending(E_MSG_ID_SYS_NOTICES, Make<TMsgReqSysNotices>(), this,
                                     &Login_Module::SysNoticesRsp, OnRefusal::CallbackHandlesError);
}

void Login_Module::SysNoticesRsp(const TMsgReqSysNotices&, const Ref<TMsgResSysNotices>& rsp) {
  if (!rsp || rsp->iRet != 0) return;  // shows no error: the player hasn't pressed anything
  GetModuleData()._SysNoticeRsp = rsp;
  CUIFrame::SendNotification(N::Mode_Login::Annoucement, rsp);
  CUIFrame::SendNotification(N::Mode_Login::OpenAnnoucement);
}

// The settings that keep the last announcement that opened by itself.
constexpr const char *shownTitleKey = "AnnoucementTitle", *shownContentKey = "AnnoucementContent";

// The announcement opens by itself only if the player hasn't seen it yet, and only once after the client was started.
bool Login_Module::IsNoticeNew() {
  const auto& notice = GetModuleData()._SysNoticeRsp;
  if (!bFirstLogin || !notice || Trim(notice->sNotices).empty()) return false;
  return StoredSettings::Text(shownTitleKey) != notice->sTitle ||
         StoredSettings::Text(shownContentKey) != notice->sNotices;
}

void Login_Module::OnNoticeShown() {
  const TMsgResSysNotices& notice = *GetModuleData()._SysNoticeRsp;
  StoredSettings::Set(shownTitleKey, notice.sTitle);
  StoredSettings::Set(shownContentKey, notice.sNotices);
  bFirstLogin = false;
}

// --- into the game

// The login window has requested the zones before the server knew the player. Only now does their list tell in which
// zone he was last. Without a reply, he enters the zone of GetZoneToEnter() after 15 s. If this would only be a guess,
// the client waits for 75 s: in a wrong zone, his account would look empty.
void Login_Module::WaitForOwnZone() {
  toldZone = 0;
  App_Panel::Instance().ShowWindow(WindowID_Logging);  // it has closed if the reply to the login came late
  const LoginAccounts& accounts = LoginAccounts::GetModule();
  const bool isZoneKnown = accounts.GetZone(AccountName()) > 0;
  const bool isNew = accounts.newAccounts.contains(AccountName());  // new players begin in the newest zone
  const double longestWait = isZoneKnown || isNew ? 15 : 75;        // s
  zoneRoutine = CGameBoot::Instance()->Run(After(longestWait, [this] { EnterOwnZone(); }));
  RequestOwnZone();
}

void Login_Module::RequestOwnZone() {
  ProtoController::SendRequest(E_MSG_ID_QUERY_ZONE_LIST, Make<TMsgReqQueryZoneList>(), this, &Login_Module::OnOwnZone,
                               OnRefusal::CallbackHandlesError);
}

void Login_Module::OnOwnZone(const TMsgReqQueryZoneList& request, const Ref<TMsgResQueryZoneList>& rsp) {
  ParseZoneListRsp(request, rsp);
  // A new player has no last zone. But this may also be a late reply to the login window, from before the server knew
  // him. Then he enters the zone that this device has stored.
  const bool hasNoZone = rsp && rsp->iRet == 0 && rsp->iLastZone < 1 && toldZone == 0;
  if (hasNoZone) LoginAccounts::GetModule().newAccounts.insert(AccountName());
  StoreNewPlayersZone();
  if (!IsWaitingForZone()) return;
  // The login window may have requested the first list only a moment ago.
  const bool cameTooSoon = rsp && rsp->iRet == E_SVR_RET_TOO_OFTEN;
  if (!cameTooSoon) return EnterOwnZone();
  constexpr double pause = 5;  // s
  CGameBoot::Instance()->Run(After(pause, [this] {
    if (IsWaitingForZone()) RequestOwnZone();
  }));
}

// Stores the player's zone for his next logins, too.
void Login_Module::OnZoneTold(int zone) {
  const bool isLoggedIn = Uin != 0;  // false: the list is about a login that the player has given up
  if (!isLoggedIn) return;
  toldZone = zone;
  LoginAccounts::GetModule().newAccounts.erase(AccountName());
  LoginAccounts::GetModule().StoreZone(AccountName(), zone);
}

// A new player plays in the zone that has let him in. Nothing is stored before that: if the newest zone is full, the
// server refuses him, and the operator opens the next one.
void Login_Module::StoreNewPlayersZone() {
  const bool isNew = LoginAccounts::GetModule().newAccounts.contains(AccountName());
  const bool isInZone = Login_Control::IsLogined && ZoneId != 0;  // 0: no list has come yet
  if (isNew && isInZone) OnZoneTold(ZoneId);
}

// The player's own zone, as the server has told it now or at an earlier login on this device. In any other zone, his
// account would look empty, and no window leads back. If it is unknown, the newest zone. 0: no list has ever come.
int Login_Module::GetZoneToEnter() {
  const LoginAccounts& accounts = LoginAccounts::GetModule();
  const int storedZone = accounts.GetZone(AccountName());
  if (toldZone > 0) return toldZone;
  if (storedZone > 0) return storedZone;
  return accounts._ZoneListInfoRsp ? accounts._ZoneListInfoRsp->iNewestZone : 0;
}

// Call it with the error code of each reply to an entry after a login. If the server has refused the session, the
// stored zone may no longer exist, for example after a merger of zones. After two such refusals, the next login leads
// into the newest zone, if the list still doesn't come. A single one can have another reason: some servers end the
// token of a login when the player presses the button again. Other errors don't count, not even E_SVR_RET_NO_ZONE_INFO:
// while a server is in trouble, it may come for any zone. E_SVR_RET_ZONE_FULL counts for new players, since
// version 1.0.6 has stored their zone before they were in.
void Login_Module::ForgetRefusedZone(int code) {
  const bool isNew = LoginAccounts::GetModule().newAccounts.contains(AccountName());
  const bool isRefused = IsSessionError(code) || (isNew && code == E_SVR_RET_ZONE_FULL);
  if (!isRefused || toldZone != 0) return;
  constexpr int maxRefusals = 2;
  if (++zoneRefusals >= maxRefusals) LoginAccounts::GetModule().StoreZone(AccountName(), 0);
}

void Login_Module::EnterOwnZone() {
  zoneRoutine->Stop();
  const bool isSameConnection = loginConnection == QVNetwork::Instance()->ConnectionNumber();
  if (isSameConnection && NetWorkMgr::IsConnected()) {
    ZoneId = GetZoneToEnter();
    return SendEnterGameReq(GetModuleData()._loginRsp);
  }
  const Ref<TMsgResLogin> noReply(nullptr);
  ShowIfFailed(noReply);
}

void Login_Module::SendEnterGameReq(const Ref<TMsgResLogin>& login) {
  if (!login || !login->stTokenInfo) return;
  Connect();
  // Each request in the game carries the zone. After a lost connection, there may be several attempts to enter. So
  // OnLoginSuccessed() requests the list then, and only once.
  if (mFirstRequestZone && !Login_Control::IsLogined) SendZoneListReq();

  const DeviceInfo device = DeviceInfo::Read();
  const auto phone = Make<TMobilePhoneInfo>();
  phone->sOSType = device.system.substr(0, device.system.find(' '));
  phone->sOSVersion = device.system;
  phone->sPhoneMode = device.model;
  phone->sTeleComOper = "cmnet";  // this and the constants below are the same for all devices
  phone->eNetworkType = 4;
  phone->iScreenHight = Screen::height;
  phone->iScreenWidth = Screen::width;
  phone->iScreenDensity = 102;
  phone->iMemory = device.memoryMB;
  phone->sMacAddr = "105";
  phone->sIMEI = VUDEVIzorazo::GetAndroiIMEI();

  const auto request = Make<TMsgReqEnterGame>();
  request->stTokenInfo = login->stTokenInfo;
  request->stMobilePhoneInfo = phone;
  ProtoController::SendUnlessPending(E_MSG_ID_ENTER_GAME, request, this, &Login_Module::ParseEnterGameRsp,
                                     OnRefusal::CallbackHandlesError);
}

// The server has a problem itself, or it only lets testers in (E_SVR_RET_NOT_WHITEUIN), or it has refused too many
// requests (E_SVR_RET_TOO_OFTEN).
bool Login_Module::IsTemporaryFailure(int code) {
  constexpr int codes[] = {
      E_SVR_RET_FAILED,         E_SVR_RET_DCACHE_SYS_ERROR, E_SVR_RET_GETUIN_FAILED,   E_SVR_RET_GETUSERDATA_FAILED,
      E_SVR_RET_LOGIN_OVERLOAD, E_SVR_RET_GET_CFG_FAIL,     E_SVR_RET_STOP_SERVICE,    E_SVR_RET_NO_ZONE_INFO,
      E_SVR_RET_ZONE_MATTAIN,   E_SVR_RET_ZONE_FULL,        E_SVR_RET_NO_SERVER_GROUP, E_SVR_RET_NOT_WHITEUIN,
      E_SVR_RET_TOO_OFTEN};
  return std::ranges::find(codes, code) != std::end(codes);
}

bool Login_Module::IsSessionError(int code) {
  return code == E_SVR_RET_NO_SESSION || code == E_SVR_RET_NOT_FOUND_SESSION || code == E_SVR_RET_TOKEN_EXPIRE;
}

static void SetBalances(const TBasic& player) {
  auto& balances = Player_Module::GetModule().GetModuleData();
  // The operator may have taken back more than the player has.
  const auto atLeastZero = [](int64_t balance) { return uint32_t(std::max<int64_t>(balance, 0)); };
  balances.LumoCoin = atLeastZero(player.uDiamonds);
  balances.LumoBean = atLeastZero(player.uBean);
  for (const auto& property : player.vecBasicProp) {
    if (property->iID == int(CoinType::AdTicket)) balances.AdTicket = atLeastZero(property->iNum);
  }
}

void Login_Module::ParseEnterGameRsp(const TMsgReqEnterGame&, const Ref<TMsgResEnterGame>& rsp) {
  const bool isReturn = Login_Control::IsLogined;  // after a lost connection, and not with a login
  if (isReturn && (!rsp || IsTemporaryFailure(rsp->iRet))) {
    if (rsp && !isErrorShown) {
      ProtoErrorTip::ShowTips(rsp->iRet);
      isErrorShown = true;
    }
    return RetryEnterGame();
  }
  const bool needsLogin = isReturn && (IsSessionError(rsp->iRet) || rsp->iRet == E_SVR_RET_CLIENT_UPGRADE);
  if (needsLogin && CGameBoot::IsBattleState()) {
    isSessionExpired = true;
    return RetryEnterGame();  // the player may finish his run. Back in the town, the next refusal logs him out
  }
  if (!isReturn && rsp) ForgetRefusedZone(rsp->iRet);
  if (ShowIfFailed(rsp)) {
    if (isReturn) LogOut();  // all other requests wait for the entry, and it has failed for good
    return;
  }

  // The player is in the game.
  Diagnostic::Trace("player {0} enters zone {1} with version {2}", Uin.load(), ZoneId, Build::versionName);
  App_Panel::Instance().CloseWindow(WindowID_Logging);
  EndReconnection();
  SendFlageCfgReq();
  GetModuleData()._enterGameRsp = rsp;
  BattleGuide_Module::GetModule().OnGameEntered(rsp->vCurrFinishedStep);
  svrTime = rsp->lSvrTime;
  svrTimeReceived = Clock::Get().MonotonicNs();
  if (rsp->stBasicInfo) SetBalances(*rsp->stBasicInfo);
  CUIFrame::SendNotification(N::Mode_Login::Plat_EnterGame_Rsp, rsp);
  OnLoginSuccessed();
  const bool wasConnectionLost = Login_Control::IsReEnterGame;
  Login_Control::IsReEnterGame = false;
  if (wasConnectionLost) return;

  // Only after a login.
  LogReportMgr::instance().ReportCurNewestLogFileToServer(std::to_string(Uin), OpenId);
  RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);  // RIZeRezeded: the ads
}

void Login_Module::OnLoginSuccessed() {
  NetWorkMgr::Instance()->RegisterReconnection(this);
  const bool isLogin = !Login_Control::IsLogined;  // false: the player returns after a lost connection
  if (isLogin) {
    VUDEVIzorazo::LoginAnalytics(std::to_string(Uin), "");
    VUDEVIzorazo::TrackRegistTime(TimeUtil::GetDataTimeByTimestamp(GetModuleData()._enterGameRsp->lRegistryTM));
    EnterFirstScene();
  } else if (mFirstRequestZone) {
    SendZoneListReq();  // the reply to the first request was lost
  }
  Login_Control::IsLogined = true;
  StoreNewPlayersZone();
  HeartbeatMgr::getInstance()->startHeartbeat();
  RefreshAllFeatures();
  // Claims the reward of an ad that ended without a connection. This waits for the next frame, so that the requests
  // above are sent first. If their replies had the reward already, it would be mistaken for one that a run has earned.
  CGameBoot::AddTaskInMainThread(RIZeRezeded::TryResend);
}

void Login_Module::EnterFirstScene() {
  const auto guideStep = BattleGuide_Module::GetModule().CheckToStartGuide();
  const bool isGuideFinished = !guideStep;
  if (isGuideFinished) return CGameBoot::Instance()->EnterToLobby(VUDEVIzorazo::TrackEnterMain);
  if (guideStep != NewbieType::TutorialBattle) return CGameBoot::Instance()->EnterToInitRole();
  // A player who has to play the tutorial a second time may have weapons. They stay in the town.
  WeaponPlatform_Module::GetModule().GetModuleData().keepsServerList = true;
  BattleGuideManager::Instance().StartGuide();
  CGameBoot::Instance()->EnterToBattle();
}

// --- the log-out

void Login_Module::ParseTickOutNotify(const Ref<TMsgPushKickedout>&) { LogOut(); }

// Closes the connection, and forgets all that belongs to the account, except for earnings, queued pick-ups and reports,
// which wait for its next login.
void Login_Module::EndSession() {
  if (HeartbeatMgr* const hellos = HeartbeatMgr::getInstance()) hellos->stopHeartbeat();
  if (NetWorkMgr* const network = NetWorkMgr::Instance()) {
    network->UnRegisterReconnection(this);
    network->CloseSocketConnect();
  }
  ClearPlayerData();
}

// Everything of this player ends before the login window opens, since the next player's game begins there.
void Login_Module::LogOut() {
  App_Panel::Instance().OnLogout();  // first: closing windows may still need the player's data
  VUDEVIzorazo::LogoutAnalytics();
  SelkoVoiceSdk::LogOut();  // the voice chat
  EndSession();

  CGameBoot& boot = *CGameBoot::Instance();
  boot.CancelQueuedScenes();  // otherwise a town that waits to load would come first
  boot.EnterMainStartScene();
  const char* const text = "账号被踢下线，请退出游戏！";  // "your account was logged out, please leave the game"
  App_Panel::Instance().ShowCommonPopPanel("", text, {});
}
