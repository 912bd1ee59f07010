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
    double noticeTime = 0;                           // when it came: s, by Time::RealNow()
    double playingEnd = 0;                           // when the player's time is over: s, by Time::RealNow()
    Ref<TMsgResQueryRealNameAuth> QueryRealNameRsp;  // nothing reads this
  };
  bool IsVerified() const;                  // the player has passed the check since the client was started
  static inline bool sIsConstraint = true;  // the player has to pass the check: its window has no cancel button

  enum { MayContinue = 1, MustStop };                    // iType of a notice: whether the player may go on playing
  static bool IsForMinor(const TMsgNotifyAnti& notice);  // false: for a player whose age isn't known
  // The player has pressed ok in the notice, which closes. A minor whose time is over is logged out. A player whose age
  // isn't known gets the check.
  void ConfirmNotice();

  void Refresh();
  void SendQueryRealNameInfo();
  // Asks a web service whether the name and the number belong together, on another thread. If so, reports them to the
  // lobby server. Otherwise, the player gets a message.
  void Verify(const std::string& name, const std::string& idNumber);
  // Reports a checked identity card to the lobby server. ageStatus: a result of CommonFunction::IsIDNumberAdult().
  void SendAntiAuthenticationReq(int ageStatus, const std::string& name, const std::string& idNumber);

 private:
  void OnCreate() override;
  void ClearData() override;
  void NotifyMsgAnti(const Ref<TMsgNotifyAnti>& notice);
  void ParseAntiAuthenticationRsp(const TMsgReqAntiAuthentication&, const Ref<TMsgResAntiAuthentication>& reply);
  void ParseQueryRealNameRsp(const TMsgReqQueryRealNameAuth&, const Ref<TMsgResQueryRealNameAuth>& reply);

  bool isChecking = false;  // the web service hasn't replied yet
  int logoutCount = 0;      // callbacks compare it: if it has changed, they belong to an earlier login
};
