// What the server celebrates, for how long, and what that does to the next battle.
#pragma once

#include "core/framework/module.h"
#include "proto/forward.h"

enum class ActiveType { BattleMultiReward = 10001 };

class Active_Moudle : public Module<Active_Moudle> {
 public:
  struct Activity {
    int id;
    double end;  // by Time::Real
  };
  struct ModuleData {
    std::vector<Activity> activityInfos;
  };
  static inline int RewardRadio = 1;                   // of the battle that is played
  static double GetActiveResidueTime(int activeType);  // seconds, below 0 when it is over; -1 when there is none
  void Refresh() { SendReqActiveList(); }
  void SendReqActiveList();

 private:
  void OnList(const TMsgReqGetActivityList&, const Ref<TMsgResGetActivityList>& answer);
};
