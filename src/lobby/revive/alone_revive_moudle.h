// How a hero who fell alone comes back: for coins, or for an ad. He pays once, whatever else is pressed meanwhile.
#pragma once

#include "core/framework/module.h"
#include "lobby/services/analytics.h"
#include "proto/forward.h"

class AloneRevive_Moudle : public Module<AloneRevive_Moudle> {
 public:
  struct ModuleData {
    ReviveType CurReviceType = ReviveType::Ad;  // that he chose last
    int fall = 0;                               // counts them: an ad may end when another one is asked about
    double waitsUntil = 0;                      // by Time::Real: nothing can be pressed before
    Ref<TMsgReqRebirth> asked;                  // the newest request, while the server decides
    uint32_t had = 0;                           // coins, before he asked for this life; 0: he has not
    bool hasWatched = false;                    // an ad for this life
  };
  void OnFall();  // the window opens: the battle stands still
  void OnOver();  // until it closes
  bool Waits();
  void GiveUp();
  void Pay();
  void WatchAd();

 private:
  bool CanAsk();
  void SendReqRebirth(ReviveType way);
  void OnResRebirth(const TMsgReqRebirth&, const Ref<TMsgResRebirth>& answer);
  void GetUp();
};
