// Seven days on which the player gets something for coming. Which day it is, the server decides.
#pragma once

#include <string>
#include <vector>

#include "core/framework/module.h"
#include "lobby/reward/common_reward_module.h"
#include "proto/forward.h"

class SignIn_SevenDayModule : public Module<SignIn_SevenDayModule> {
 public:
  static constexpr int SignIn_MaxDayNum = 7;
  enum class SignInStateType { UnmetPremiseCondition, NoGetSignInReward, AlreadyGetReward };
  struct TaskInfo {  // of a day; at most one of them waits to be claimed
    int Slot = 0;    // from 1
    SignInStateType TargetProgress{};
    std::vector<CommonRewardItemInfo> Rewards;
  };
  struct ModuleData {
    int HasSignInDay = -1;               // days that he has claimed; -1 until the server has told
    bool AllCanGetRewardHasGet = false;  // today's, too
    std::vector<TaskInfo> TaskInfos;
  };
  const TaskInfo* GetTaskInfoByDay(int day);  // null: none
  bool CheckRedNode();                        // there is something to claim
  bool CheckOpen() { return GetModuleData().HasSignInDay < SignIn_MaxDayNum; }
  void LoginAutoPop();

  void Refresh() { ReqGetSevenDaySignInInfo(); }
  void ReqGetSevenDaySignInInfo();
  void ReqSevenDaySignTaskAward(int day);         // nothing for any other than the next
  void ChangeServTime(const std::string& sTime);  // for the debug tool

 private:
  void OnCreate() override;
  void OnState(const TMsgReqSignPanel&, const Ref<TMsgResSignPanel>& answer);
  void OnAward(const TMsgReqGetSignAward&, const Ref<TMsgResGetSignAward>& answer);
  void OnTime(const TMsgReqChangeTime&, const Ref<TMsgResChangeTime>&) {}
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& news);
  void RefreshAllTasks();
  void Tell();
};
