// Offers of ads: the player watches an ad, and gets something for it. This module also counts how many he has watched
// today. Only one offer is open at a time. Its end calls its callbacks: CallBackInLogic on the logic core,
// CallBackInMain here.
//   AdPopMoudle::GetModule().ShowOffer({.ShowType = ShowTypeEnum::SignDaily, .CallBackInMain = [](auto answer) { … }});
#pragma once

#include <map>
#include <vector>

#include "core/framework/module.h"
#include "proto/forward.h"
#include "shell/events/windows.h"

class AdPopMoudle : public Module<AdPopMoudle> {
 public:
  using Offer = LMEvent_ShowAdPopPanel;
  struct ModuleData {
    Offer offer;                                 // the last one, also after its end
    bool isOpen = false;                         // the offer waits for the player's decision
    std::map<ShowTypeEnum, int> AdMaxCountDict;  // ads a day. A kind that is missing has no limit
    std::vector<int> AdCount;                    // watched today; the index is a ShowTypeEnum. Empty: not known yet
  };

  void Refresh();
  void SendQueryADCnt();
  void SendReqCostCnt(ShowTypeEnum kind);  // reports a watched ad; for WatchAd()
  bool CanPlayAd(ShowTypeEnum kind);
  std::string GetAdCountInfo(ShowTypeEnum kind);  // for the player: left today/limit; 1/1: no limit
  void AddAdCount();                              // for the debug tool: raises all limits by 1

  void ShowOffer(Offer offer);
  void AnswerOffer(OptStatusEnum answer);  // the player's decision; ignored if he has decided already
  void WatchAd();                          // shows the ad; the callbacks are called at its end

 private:
  void OnCreate() override;
  void ClearData() override;
  void OnQueried(const TMsgReqQueryCnt&, const Ref<TMsgResQueryCnt>& answer);
  void OnCounted(const TMsgReqCostCnt&, const Ref<TMsgResCostCnt>& answer);
  void OnZeroTime(const Ref<TMsgZeroTimeNotify>&);
  void ReadLimits();
  void Publish();                  // copies what is left to TownContext: the town runs on another thread
  int AdsLeft(ShowTypeEnum kind);  // today; only for kinds with a limit
};
