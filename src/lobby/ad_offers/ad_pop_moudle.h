// What a watched ad pays for, and how often a day. One offer is open at a time, and each is answered once, to whoever
// made it on either core:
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
    Offer offer;                                 // the last one
    bool isOpen = false;                         // it waits for its answer
    std::map<ShowTypeEnum, int> AdMaxCountDict;  // a day; what is missing has no limit
    std::vector<int> AdCount;                    // watched today, by kind; empty until the server has told
  };

  void Refresh();
  void SendQueryADCnt();
  void SendReqCostCnt(ShowTypeEnum kind);  // one more was watched; for Watch
  bool CanPlayAd(ShowTypeEnum kind);
  std::string GetAdCountInfo(ShowTypeEnum kind);
  void AddAdCount();  // for the debug tool: one more of each that has a limit

  void ShowOffer(Offer offer);
  void Answer(OptStatusEnum answer);  // of the player; nothing when there was one
  void Watch();                       // the ad, whose end is the answer

 private:
  void OnCreate() override;
  void Forget() override;
  void OnQueried(const TMsgReqQueryCnt&, const Ref<TMsgResQueryCnt>& answer);
  void OnCounted(const TMsgReqCostCnt&, const Ref<TMsgResCostCnt>& answer);
  void OnZeroTime(const Ref<TMsgZeroTimeNotify>&);
  void ReadLimits();
  void Publish();  // to the town, which asks on its own thread
  int Left(ShowTypeEnum kind);
};
