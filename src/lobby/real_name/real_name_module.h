// The rules for how long the young may play: the server's notices, and the check of who the player is.
#pragma once

#include <string>

#include "core/framework/module.h"
#include "proto/account.h"

class RealName_Module : public Module<RealName_Module> {
 public:
  struct ModuleData {
    Ref<TMsgNotifyAnti> NotifyMsgAnti;  // the last notice
    double noticeCame = 0;              // by Time::Real
    double noticeEnd = 0;               // when its time is up
    Ref<TMsgResQueryRealNameAuth> QueryRealNameRsp;
  };
  bool IsVerified() const;                  // who plays now, in this run
  static inline bool sIsConstraint = true;  // the check cannot be left without passing it

  enum { MayGoOn = 1, MayNot };                       // what a notice says of him: its iType
  static bool IsLimit(const TMsgNotifyAnti& notice);  // for the young, and not for who has not been checked
  void Accept();  // the notice: who may not play any longer is sent out, or has to pass the check

  void Refresh();
  void SendQueryRealNameInfo();
  // The name and the number belong together, says a service that may take its time; then the server hears of it.
  void Verify(const std::string& name, const std::string& idNumber);
  void SendAntiAuthenticationReq(int iAge, const std::string& name, const std::string& IDCard,
                                 const std::string& cardType);

 private:
  void OnCreate() override;
  void Forget() override;
  void NotifyMsgAnti(const Ref<TMsgNotifyAnti>& notice);
  void ParseAntiAuthenticationRsp(const TMsgReqAntiAuthentication&, const Ref<TMsgResAntiAuthentication>& rsp);
  void ParseQueryRealNameRsp(const TMsgReqQueryRealNameAuth&, const Ref<TMsgResQueryRealNameAuth>& rsp);

  bool checks = false;  // the service is being asked
  int players = 0;      // who have logged out. What one of them began says nothing about the next
};
