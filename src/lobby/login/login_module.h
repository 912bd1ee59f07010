// The player's login: from a typed account into the game, back into it after a lost connection, and the log-out.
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
  static int64_t ServerTime();            // Unix seconds; before the login by the device's clock
  static DateTime GetFixedDateTimeNow();  // the same as a date, in the game's time zone

  static inline bool bFirstLogin = true;        // the announcement hasn't opened by itself since the client's start
  static inline bool bToggleAgree = false;      // the player has accepted the terms of use
  static inline std::string typedAccount;       // the name in the login window's field
  static inline bool mFirstRequestZone = true;  // the list of zones hasn't come yet
  static inline bool EnableRealname = true;     // players have to prove their real name. Nothing reads it

  struct ModuleData {
    // The account that logs in or is logged in: a user name, or a phone number if _isPhoneNumber is set.
    std::string _sUserName, _sPassword, _sPhoneNumber, _sPhonePwd, _sPhoneVerify;
    bool _isPhoneNumber = false;
    int _zoneID = 0;  // picked by the player. Requests carry Session::ZoneId
    // The last replies of the server; null: none yet.
    Ref<TMsgResRegistry> _RegistRsp;
    Ref<TMsgResLogin> _loginRsp;
    Ref<TMsgResEnterGame> _enterGameRsp;  // with the player's name in stBasicInfo
    Ref<TMsgResSysNotices> _SysNoticeRsp;
    Ref<TarsStruct> accountRequest;                              // the last login or registration; null: none yet
    std::optional<int64_t> codeRequestTime;                      // of a verification code: monotonic ns; empty: none
    std::vector<GameClient::TChannelADInfo> mChannelADInfoList;  // the ad ids of each distribution channel
  };
  std::string AccountName();                    // for the login: a user name or a phone number
  std::string PlayerName();                     // empty before the login
  void SetPlayerName(const std::string& name);  // on this device only
  void AppendAccountInfoBySelf();               // stores the account of ModuleData, for the next login

  void SendLoginReq(const std::string& account, const std::string& password, int loginType);
  void SendPlatRegistReq(const std::string& account, const std::string& password);
  void SendRegistryByTourist();  // the server makes up a name and a password
  void SendZoneListReq();
  void RequestMissingZones();  // the same, but shows no error
  void Refresh();              // see ProtoController::SendRequest()
  void SendSysNoticesReq();
  bool IsNoticeNew();    // true: the announcement has to open by itself
  void OnNoticeShown();  // it won't open by itself again
  void SendEnterGameReq(const Ref<TMsgResLogin>& login);
  void LogOut();  // forgets everything of this player, and leads back to the login window
  // True if the server has forgotten this player's login during a run, for example by a restart, or wants a newer
  // client. The player may finish the run. Then he has to log in again, because the server wouldn't credit the rewards
  // of another run.
  bool IsSessionExpired() const { return isSessionExpired; }
  static bool IsTemporaryFailure(int code);  // true for errors that pass: the server may accept the same request later
  static bool IsSessionError(int code);  // true for the error codes of a server that doesn't know the player's login

  // After a lost connection (reconnection.cpp).
  void SendEnterGameReqRelogin();
  void ReConnection();  // enters the game again as soon as there is a connection

  // Account services (account_services.cpp, phone_codes.cpp). No server offers them: these functions only connect
  // to the server.
  void sendFindAccountReq(const std::string& phone);
  void sendFindPasswdReq(const std::string& phone, const std::string& code);
  // Requests a verification code. If the server refuses, it calls callback(false).
  void sendIdentifyCodeReq(const std::string& phone, std::function<void(bool)> callback);
  int SecondsToNextCode();  // until the player may request another code; 0: now
  void SendResetPasswdReq(const std::string& password);
  void SendFlageCfgReq();  // only writes to the log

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
  void BindGuestRsp(int code);  // 0: the guest has an account with a name now
  void QuickLogin();
  void ChangeDayNotify();  // a new day has begun
  void ParseFlagCfgRsp(const GameClient::TGetFlagConfRsp& rsp);
  void SendPkgVerUpdateReq();
  void ParsePkgVerUpdateRsp(const GameClient::TPkgVerConfigRsp& rsp);
  void SendUserBaseInfoReq();
  void ParseBaseInfoRsp(const GameClient::TQueryUserBaseInfoRsp& rsp);
  void SendChannelADReq();
  void ParseChannelADRsp(const GameClient::TChannelADRsp& rsp);
  bool IsChannelHasAd() { return !GetModuleData().mChannelADInfoList.empty(); }
  std::string GetAdID(int adType);  // empty: there is none
  static void ReportDataPoint(int id, int gameResult, int eventType, int skillId, int stageLevel, int currHP);

 private:
  void OnCreate() override;
  void ClearData() override;
  template <class Request, class Reply>
  void SendAccountReq(E_MSG_ID id, const Ref<Request>& request,
                      void (Login_Module::*onReply)(const Request&, const Ref<Reply>&));
  void ConnectForAnotherAccount();
  void EndSession();
  void OnLogin(const TMsgReqLoginByName&, const Ref<TMsgResLogin>& rsp);
  void OnLateLogin(const Ref<TMsgResLogin>& rsp);  // its request has ended before
  void OnPhoneLogin(const TMsgReqLoginByPhone&, const Ref<TMsgResLogin>& rsp);
  void ParseLoginRsp(const Ref<TMsgResLogin>& rsp);
  void OnRegistered(const TMsgRegistryByName&, const Ref<TMsgResRegistry>& rsp);
  void OnGuestRegistered(const TMsgRegistryByTourist&, const Ref<TMsgResRegistry>& rsp);
  void ParsePlatRegistRsp(const Ref<TMsgResRegistry>& rsp);
  void ParseZoneListRsp(const TMsgReqQueryZoneList&, const Ref<TMsgResQueryZoneList>& rsp);
  void OnLateZoneList(const Ref<TMsgResQueryZoneList>& rsp);  // its request has ended before
  void WaitForOwnZone();
  void RequestOwnZone();
  bool IsWaitingForZone() const { return zoneRoutine && zoneRoutine->IsRunning(); }
  void OnOwnZone(const TMsgReqQueryZoneList& request, const Ref<TMsgResQueryZoneList>& rsp);
  void OnZoneTold(int zone);
  void StoreNewPlayersZone();
  int GetZoneToEnter();
  void EnterOwnZone();
  void ForgetRefusedZone(int code);
  void SysNoticesRsp(const TMsgReqSysNotices&, const Ref<TMsgResSysNotices>& rsp);
  void ParseEnterGameRsp(const TMsgReqEnterGame&, const Ref<TMsgResEnterGame>& rsp);
  void ParseTickOutNotify(const Ref<TMsgPushKickedout>&);
  void OnLoginSuccessed();
  void EnterFirstScene();
  static void Connect();
  // --- after a lost connection
  void NotifyConnectSuc() override;
  void ParseReloginNotify(const Ref<TMsgPushReLoginNotify>&);
  void CheckConnection();
  void OnReConnect();
  void RetryEnterGame();
  void ScheduleReconnect(double seconds, std::function<void()> action);  // replaces the action that waits
  void EndReconnection();  // the player is back in the game, or has logged out

  std::function<void(bool)> _onIdetifyCodeRsp;
  Ref<RunningRoutine> zoneRoutine;            // runs between the login and the entry; see WaitForOwnZone()
  int loginConnection = 0;                    // the number of the connection on which the last login was sent
  int toldZone = 0;                           // where the player was last, as told since his login; 0: not told yet
  int zoneRefusals = 0;                       // see ForgetRefusedZone()
  Ref<RunningRoutine> reconnectRoutine;       // waits for the next attempt
  bool isErrorShown = false;                  // the player has read why the server doesn't let him back in
  bool isSessionExpired = false;              // see IsSessionExpired()
  int failedAttempts = 0;                     // to enter the game again, in a row
  static inline int64_t svrTime = 0;          // Unix seconds, at the last entry into the game; 0: none yet
  static inline int64_t svrTimeReceived = 0;  // when it came, monotonic ns
};
