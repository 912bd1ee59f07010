// A reward for each of the first seven days on which the player comes. The server decides when the next day begins.
#pragma once

#include <string>
#include <vector>

#include "core/framework/module.h"
#include "lobby/reward/common_reward_module.h"
#include "proto/forward.h"

class SignIn_SevenDayModule : public Module<SignIn_SevenDayModule> {
 public:
  static constexpr int SignIn_MaxDayNum = 7;
  enum class SignInStateType {
    UnmetPremiseCondition,  // a later day
    NoGetSignInReward,      // the player can claim its reward now
    AlreadyGetReward
  };
  struct TaskInfo {  // a day
    int Slot = 0;    // 1 to 7
    SignInStateType TargetProgress{};
    std::vector<CommonRewardItemInfo> Rewards;
  };
  struct ModuleData {
    int HasSignInDay = -1;               // how many rewards the player has claimed; -1: not known yet
    bool AllCanGetRewardHasGet = false;  // he has claimed today's reward
    std::vector<TaskInfo> TaskInfos;     // the seven days; empty: not known yet
  };
  const TaskInfo* GetTaskInfoByDay(int day);  // null: not known yet, or no such day
  // These two are also true if the state isn't known yet.
  bool CheckRedNode();                                                          // the player can claim a reward today
  bool CheckOpen() { return GetModuleData().HasSignInDay < SignIn_MaxDayNum; }  // rewards are left, today or later
  void LoginAutoPop();                                                          // opens the window if CheckRedNode()

  void Refresh() { ReqGetSevenDaySignInInfo(); }
  void ReqGetSevenDaySignInInfo();
  void ReqSevenDaySignTaskAward(int day);         // ignored unless this day can be claimed
  void ChangeServTime(const std::string& sTime);  // changes the server's clock. For the debug tool

 private:
  void OnCreate() override;
  void OnState(const TMsgReqSignPanel&, const Ref<TMsgResSignPanel>& reply);
  void OnAward(const TMsgReqGetSignAward&, const Ref<TMsgResGetSignAward>& reply);
  void OnTime(const TMsgReqChangeTime&, const Ref<TMsgResChangeTime>&) {}
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& notification);
  void OnZeroTime(const Ref<TMsgZeroTimeNotify>&) { Refresh(); }  // a new day has begun
  void RefreshAllTasks();
  void NotifyWindows();
};
