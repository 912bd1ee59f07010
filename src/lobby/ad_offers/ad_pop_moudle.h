// Offers of ads: the player watches an ad, and gets something for it. This module also knows how many ads he may still
// watch today.
//   AdPopMoudle::GetModule().ShowOffer({.ShowType = ShowTypeEnum::SignDaily, .CallBackInMain = [](auto choice) { … }});
// The callbacks of an offer get the player's choice: CallBackInLogic on the logic core, CallBackInMain on the main
// thread. Only one offer is open at a time.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "core/framework/module.h"
#include "proto/forward.h"
#include "shell/events/windows.h"

class AdPopMoudle : public Module<AdPopMoudle> {
 public:
  using Offer = LMEvent_ShowAdPopPanel;
  struct ModuleData {
    Offer offer;                                 // the last one, also after its end
    bool isOpen = false;                         // the offer waits for the player's choice
    std::map<ShowTypeEnum, int> AdMaxCountDict;  // the daily limits. A kind that is missing has none
    std::vector<int> AdCount;                    // watched today; the index is a ShowTypeEnum. Empty: not known yet
  };

  void Refresh();
  void SendQueryADCnt();
  void SendReqCostCnt(ShowTypeEnum kind);  // reports a watched ad; for WatchAd()
  bool CanPlayAd(ShowTypeEnum kind);
  std::string GetAdCountInfo(ShowTypeEnum kind);  // for the player: "left today/limit". Without a limit: 1/1
  void AddAdCount();                              // for the debug tool: raises all limits by 1

  // --- the offer. The last two end it, and do nothing if it has ended already
  void ShowOffer(Offer offer);
  void AnswerOffer(OptStatusEnum choice);  // the player doesn't watch the ad
  void WatchAd();                          // shows the ad; the callbacks are called at its end

 private:
  void OnCreate() override;
  void ClearData() override;
  void OnAdCounts(const TMsgReqQueryCnt&, const Ref<TMsgResQueryCnt>& reply);
  void OnAdReported(const TMsgReqCostCnt&, const Ref<TMsgResCostCnt>& reply);
  void OnZeroTime(const Ref<TMsgZeroTimeNotify>&);
  void ReadLimits();
  void PublishAdsLeft();             // for the town, which runs on another thread
  int AdsLeft(ShowTypeEnum kind);    // today; only for kinds with a limit
  std::optional<Offer> TakeOffer();  // ends the open offer, closes its window, and returns it; empty: none is open
};
