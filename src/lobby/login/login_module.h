// Who plays: from a typed account into the game, back in after a lost connection, and out again.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "core/framework/module.h"
#include "lobby/login/login_accounts.h"
#include "net/network_state_handler.h"
#include "net/session.h"
#include "platform/date_time.h"
#include "platform/engine/routine.h"
#include "proto/account.h"
#include "proto/legacy.h"
#include "proto/role.h"
#include "proto/zone.h"

enum class E_MSG_ID : int32_t;

class Login_Module : public Module<Login_Module>, public IReconnection, public Session {
 public:
  static int64_t ServerTime();            // Unix seconds; the device's until the server has told its own
  static DateTime GetFixedDateTimeNow();  // the same on the game's clock

  static inline bool bFirstLogin = true;        // nothing was announced in this run
  static inline bool bToggleAgree = false;      // with the terms of use
  static inline bool mFirstRequestZone = true;  // the list of zones has not come yet
  static inline bool EnableRealname = true;     // players are asked for their identity

  struct ModuleData {
    std::string mGuestToken, _sUserName, _sPassword, _sPhoneNumber, _sPhonePwd, _sPhoneVerify;
    bool mIsGuest = false, _isPhoneNumber = false;
    int _zoneID = 0;  // picked in the list of zones
    Ref<TMsgResRegistry> _RegistRsp;
    Ref<TMsgResLogin> _loginRsp;
    Ref<TMsgResEnterGame> _enterGameRsp;  // with the player's name in stBasicInfo
    Ref<TMsgResSysNotices> _SysNoticeRsp;
    Ref<TarsStruct> pressedFor;        // last: a login or registration, as he has typed it
    std::optional<int64_t> codeAsked;  // for a phone, by the monotonic clock; none: or refused
    std::vector<GameClient::TChannelADInfo> mChannelADInfoList;  // the ads of each way that the game is sold on
  };
  std::string PlayerName();
  void SetPlayerName(const std::string& name);
  void AppendAccountInfoBySelf();  // who logs in now is remembered

  void SendLoginReq(const std::string& account, const std::string& password, int loginType);
  void SendPlatRegistReq(const std::string& account, const std::string& password);
  void SendRegistryByTourist();
  void SendZoneListReq();
  void Refresh();  // for the list of zones, as long as there is none
  void SendSysNoticesReq();
  bool IsToBeShown();    // the announcement, without being asked for
  void OnNoticeShown();  // not again
  void SendEnterGameReq(const Ref<TMsgResLogin>& login);
  void LogOut();  // to the login window; nothing of this player stays
  // By a server that has begun anew, in the middle of a run: he ends that one, and nobody would pay the next.
  bool IsForgotten() const { return isForgotten; }
  static bool KnowsNobody(int code);  // a server that answers so

  // After a lost connection (reconnection.cpp).
  void SendEnterGameReqRelogin();
  void ReConnection(bool bCall);

  // Account services (account_services.cpp, phone_codes.cpp). No server offers them yet: a request only sees to the
  // connection.
  void sendFindAccountReq(const std::string& phone);
  void sendFindPasswdReq(const std::string& phone, const std::string& code);
  void sendIdentifyCodeReq(const std::string& phone, std::function<void(bool)> callback);
  int SecondsToNextCode();  // for a phone; 0: one may be asked for
  void SendResetPasswdReq(const std::string& password);
  void SendFlageCfgReq();

  // --- nothing here calls these
  std::string GetToken();
  void SendBindPhoneReq(const std::string& user, const std::string& phone, int areaCode, const std::string& code);
  void ParseIdentifyCodeRsp(const TMsgRspVerificationCode& rsp);
  void ParseFindAccountRsp(const TMsgResFindAccount& rsp);
  void ParseFindPasswdRsp(const TMsgResFindPasswd& rsp);
  void ParseResetPasswdRsp(const TMsgResResetPasswd& rsp);
  void OnResetPwdSuc();
  void ParsBindPhoneRsp(const TMsgResBinding& rsp);
  void OnBindPhoneSuc();
  void SendBindGuestReq(const std::string& newOpenId, const std::string& newToken);
  void BindGuestRsp(int code);  // a guest has become an account
  void QuickLogin();            // without typing
  void ChangeDayNotify();
  void ParseFlagCfgRsp(const GameClient::TGetFlagConfRsp& rsp);
  void SendPkgVerUpdateReq();
  void ParsePkgVerUpdateRsp(const GameClient::TPkgVerConfigRsp& rsp);
  void SendUserBaseInfoReq();
  void ParseBaseInfoRsp(const GameClient::TQueryUserBaseInfoRsp& rsp);
  void SendChannelADReq();
  void ParseChannelADRsp(const GameClient::TChannelADRsp& rsp);
  bool IsChannelHasAd() { return !GetModuleData().mChannelADInfoList.empty(); }
  std::string GetAdID(int adType);
  static void ReportDataPoint(int id, int gameResult, int eventType, int skillId, int stageLevel, int currHP);

 private:
  void OnCreate() override;
  void Forget() override;
  template <class Request, class Reply>
  void Press(E_MSG_ID id, const Ref<Request>& request, void (Login_Module::*then)(const Request&, const Ref<Reply>&));
  void Leave();
  void OnLogin(const TMsgReqLoginByName&, const Ref<TMsgResLogin>& rsp);
  void OnPhoneLogin(const TMsgReqLoginByPhone&, const Ref<TMsgResLogin>& rsp);
  void ParseLoginRsp(const Ref<TMsgResLogin>& rsp);
  void OnRegistered(const TMsgRegistryByName&, const Ref<TMsgResRegistry>& rsp);
  void OnGuest(const TMsgRegistryByTourist&, const Ref<TMsgResRegistry>& rsp);
  void ParsePlatRegistRsp(const Ref<TMsgResRegistry>& rsp);
  void ParseZoneListRsp(const TMsgReqQueryZoneList&, const Ref<TMsgResQueryZoneList>& rsp);
  void SysNoticesRsp(const TMsgReqSysNotices&, const Ref<TMsgResSysNotices>& rsp);
  void ParseEnterGameRsp(const TMsgReqEnterGame&, const Ref<TMsgResEnterGame>& rsp);
  void ParseTickOutNotify(const Ref<TMsgPushKickedout>&);
  void OnLoginSuccessed();
  void EnterFirstScene();
  static void Connect();
  // after a lost connection
  void NotifyConnectSuc() override;
  void ParseReloginNotify(const Ref<TMsgPushReLoginNotify>&);
  void OnReConnect();
  void EnterAgainLater();
  void LookLater(double seconds, std::function<void()> look);  // in place of what was to be looked at later
  void EndReconnection();                                      // he is in, or gone

  std::function<void(bool)> _onIdetifyCodeRsp;
  Ref<RunningRoutine> reconnect;
  bool isTroubleTold = false;  // of the server, since the connection was lost
  bool isForgotten = false;
  int refusals = 0;                                    // of his return, in a row
  static inline int64_t svrTime = 0, svrTimeCame = 0;  // s; monotonic ns
};
