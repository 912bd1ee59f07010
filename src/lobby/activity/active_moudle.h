// The server's temporary activities, such as days on which battles bring more rewards.
#pragma once

#include "core/framework/module.h"
#include "proto/forward.h"

enum class ActiveType { BattleMultiReward = 10001 };  // ids that the server uses

class Active_Moudle : public Module<Active_Moudle> {
 public:
  struct Activity {
    int id;
    double end;  // s, by Time::Real
  };
  struct ModuleData {
    std::vector<Activity> activityInfos;
  };
  static inline int RewardRadio = 1;                   // factor for the rewards of the current battle
  static double GetActiveResidueTime(int activeType);  // s until its end. Below 0: over, or there is none
  void Refresh() { SendReqActiveList(); }
  void SendReqActiveList();

 private:
  void OnList(const TMsgReqGetActivityList&, const Ref<TMsgResGetActivityList>& answer);
};
