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
  enum class SignInStateType { UnmetPremiseCondition, NoGetSignInReward, AlreadyGetReward };
  struct TaskInfo {  // a day; at most one can be claimed
    int Slot = 0;    // 1 to 7
    SignInStateType TargetProgress{};
    std::vector<CommonRewardItemInfo> Rewards;
  };
  struct ModuleData {
    int HasSignInDay = -1;               // how many days were claimed; -1: not known yet
    bool AllCanGetRewardHasGet = false;  // today's reward was claimed, too
    std::vector<TaskInfo> TaskInfos;
  };
  const TaskInfo* GetTaskInfoByDay(int day);  // null: not known yet, or no such day
  bool CheckRedNode();                        // a reward can be claimed today, or this isn't known yet
  // Not all days were claimed, or this isn't known yet.
  bool CheckOpen() { return GetModuleData().HasSignInDay < SignIn_MaxDayNum; }
  void LoginAutoPop();  // opens the window if a reward can be claimed

  void Refresh() { ReqGetSevenDaySignInInfo(); }
  void ReqGetSevenDaySignInInfo();
  void ReqSevenDaySignTaskAward(int day);         // ignored unless this day can be claimed
  void ChangeServTime(const std::string& sTime);  // for the debug tool

 private:
  void OnCreate() override;
  void OnState(const TMsgReqSignPanel&, const Ref<TMsgResSignPanel>& answer);
  void OnAward(const TMsgReqGetSignAward&, const Ref<TMsgResGetSignAward>& answer);
  void OnTime(const TMsgReqChangeTime&, const Ref<TMsgResChangeTime>&) {}
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& news);
  void RefreshAllTasks();
  void NotifyWindows();
};
