// The server's temporary activities, such as days on which battles bring more rewards.
#pragma once

#include "core/framework/module.h"
#include "proto/forward.h"

enum class ActiveType { BattleMultiReward = 10001 };  // ids that the server uses

class Active_Moudle : public Module<Active_Moudle> {
 public:
  struct Activity {
    int id;          // an ActiveType
    double endTime;  // s, by Time::RealNow
  };
  struct ModuleData {
    std::vector<Activity> activityInfos;
  };
  static inline int RewardRadio = 1;  // "ratio": the rewards of the current battle are multiplied by it
  static int CurrentRatio();          // for a run that begins now
  static double GetActiveResidueTime(int activeType);  // s until the activity ends. Below 0: it is over, or unknown
  void Refresh() { SendReqActiveList(); }
  void SendReqActiveList();
  void RequestForRun();  // call it while the run loads. An activity may have begun since the login

 private:
  void OnList(const TMsgReqGetActivityList&, const Ref<TMsgResGetActivityList>& reply);
  void OnListForRun(const TMsgReqGetActivityList& request, const Ref<TMsgResGetActivityList>& reply);
};
