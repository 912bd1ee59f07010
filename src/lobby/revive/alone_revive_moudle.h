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
    int offerId = 0;     // changes when the window opens or closes, so that an ad that ends later revives nobody
    double waitEnd = 0;  // s, by Time::RealNow(). The buttons do nothing until then
    Ref<TMsgReqRebirth> pendingRequest;  // the newest request, until its reply comes. null: none
    // The balance when the player last tried to pay for this death. 0: he hasn't tried, or the server has refused.
    uint32_t coinsBefore = 0;
    bool hasWatchedAd = false;   // for this death
    bool isAdRefused = false;    // the server doesn't revive the hero for this ad
    bool paysIfRefused = false;  // the player has pressed the price, and the pending request is for his ad
  };
  void OnOpen();   // of the window: pauses the battle
  void OnClose();  // ends the pause
  void OnLogin();  // also after a lost connection: revives the hero if the new balance shows that the player has paid

  // --- the window's three buttons
  void GiveUp();  // ends the run
  void Pay();
  void WatchAd();

 private:
  bool IsWaiting();   // for a reply, at most 10 s
  bool CanRequest();  // a revival
  bool HasPaid();     // although no reply has come
  void RequestForAdOrCoins();
  void SendReqRebirth(ReviveType type);
  void OnResRebirth(const TMsgReqRebirth&, const Ref<TMsgResRebirth>& reply);
  void Revive();
};
