// Brings back a hero who died in a run alone, for coins or for an ad. The player pays once for each death, even if he
// presses several times or a reply is lost.
#pragma once

#include "core/framework/module.h"
#include "lobby/services/analytics.h"
#include "proto/forward.h"

class AloneRevive_Moudle : public Module<AloneRevive_Moudle> {
 public:
  struct ModuleData {
    ReviveType CurReviceType = ReviveType::Ad;  // what the player has chosen last
    int offerId = 0;     // changes when the window opens or closes: an ad that ends later has no effect on it
    double waitEnd = 0;  // in Time::Real. The buttons do nothing before
    Ref<TMsgReqRebirth> pendingRequest;  // the newest request, until its reply. Null: none
    uint32_t coinsBefore = 0;            // when a revival for coins was last requested; 0: not requested for this death
    bool hasWatchedAd = false;           // the player has watched an ad for this death
  };
  void OnOpen();   // the window opens: pauses the battle
  void OnClose();  // ends the pause
  void GiveUp();
  void Pay();
  void WatchAd();

 private:
  bool IsWaiting();
  bool CanRequest();
  void SendReqRebirth(ReviveType way);
  void OnResRebirth(const TMsgReqRebirth&, const Ref<TMsgResRebirth>& reply);
  void Revive();
};
