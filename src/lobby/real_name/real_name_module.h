// Limits for minors. The server sends notices about the time that a player may still play, and he can prove his age
// with his name and the number of his identity card.
#pragma once

#include <string>

#include "core/framework/module.h"
#include "proto/account.h"

class RealName_Module : public Module<RealName_Module> {
 public:
  struct ModuleData {
    Ref<TMsgNotifyAnti> NotifyMsgAnti;               // the last notice; null: none
    double noticeTime = 0;                           // s, by Time::Real
    double noticeEnd = 0;                            // s, by Time::Real: the end of the player's time
    Ref<TMsgResQueryRealNameAuth> QueryRealNameRsp;  // nothing reads this
  };
  bool IsVerified() const;                  // the player has passed the check since the client was started
  static inline bool sIsConstraint = true;  // the window of the check has no cancel button

  enum { MayContinue = 1, MustStop };  // iType of a notice: whether the player may go on playing
  // True: a notice for a minor. False: for a player whose age isn't known, who can go on after the check.
  static bool IsForMinor(const TMsgNotifyAnti& notice);
  // The player has pressed ok in the notice, which closes. A minor whose time is over is logged out. A player whose age
  // isn't known gets the check.
  void ConfirmNotice();

  void Refresh();
  void SendQueryRealNameInfo();
  // Asks a web service whether the name and the number belong together, on another thread. If so, reports them to the
  // lobby server. Otherwise, the player gets a message.
  void Verify(const std::string& name, const std::string& idNumber);
  // iAge: a result of CommonFunction::IsIDNumberAdult(). cardType: "1", an identity card.
  void SendAntiAuthenticationReq(int iAge, const std::string& name, const std::string& IDCard,
                                 const std::string& cardType);

 private:
  void OnCreate() override;
  void ClearData() override;
  void NotifyMsgAnti(const Ref<TMsgNotifyAnti>& notice);
  void ParseAntiAuthenticationRsp(const TMsgReqAntiAuthentication&, const Ref<TMsgResAntiAuthentication>& rsp);
  void ParseQueryRealNameRsp(const TMsgReqQueryRealNameAuth&, const Ref<TMsgResQueryRealNameAuth>& rsp);

  bool isChecking = false;  // the web service is checking
  int logoutCount = 0;      // counts logouts. A callback compares it, to notice that another player has logged in
};
