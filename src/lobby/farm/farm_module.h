// The farm in the town: its plots ("soil"), and what the player does with them. During a visit, it is the friend's
// farm. The lobby server decides about each change: the reply to a request has the plot's new state.
//
// The plots' entities are in battle/town/fields.h, and their views in lobby/town/field_views.h.
#pragma once

#include <limits>
#include <map>
#include <optional>
#include <set>

#include "core/framework/module.h"
#include "proto/farm.h"

enum class OptStatusEnum;

class Farm_Module : public Module<Farm_Module> {
 public:
  static constexpr int MaxSoildNum = 18;  // plots are numbered from 1 to this
  struct Plot {
    static constexpr double never = std::numeric_limits<double>::infinity();
    Ref<TSoilInfo> soil;           // replaced and never changed, because the logic core reads it, too
    double nextStageTime = 0;      // s, by Time::RealNow: when the crop reaches its next stage
    double nextQueryTime = never;  // s, by Time::RealNow: when to request the plot again
    bool isChanging = false;       // a change is requested. The reply, or the next list, replaces this Plot
    bool IsGrowing() const;        // has a crop that isn't ripe
    bool IsRipe() const;
    int SecondsLeft() const;  // until the next stage; 0 if it is overdue
  };
  struct ModuleData {
    std::map<int, Plot> plots;  // by their numbers; empty until the server has sent them
    // The player's plots during a visit, while `plots` are the friend's. Empty: there is no visit.
    std::optional<std::map<int, Plot>> ownPlots;
    int CurSoilId = -1;                    // the plot next to the hero; -1: none
    int plotToSow = -1;                    // the plot for which the player selects a seed; -1: none yet
    std::set<int> spawnedPlots;            // the plots that have entities in this town
    std::set<int> harvestsForAd;           // plots whose harvest for an ad has no reply yet
    bool isStale = false;                  // the last request for all plots was refused or lost
    const Plot* FindPlot(int soil) const;  // null: unknown
    bool IsCanFertItem() const;            // the plot next to the hero can be fertilised

    // --- nothing here calls these
    bool IsCanPlantItem() const;  // the plot next to the hero is empty
  };

  void Refresh() { SendReqQueryFarmInfo(); }
  static void SendReqQueryFarmInfo();
  static void SendReqFarming(int seed);                             // sows on the plot `plotToSow`
  static void SendReqFarmSF(int item, int bagSlot);                 // fertilises the plot next to the hero
  static void SendReqUproot(int soil);                              // removes the crop
  static void SendReqFarmUnlock();                                  // buys the next plot
  static void SendReqFarmGet(int soil, bool hasWatchedAd = false);  // harvests; an ad doubles the fruits
  static void SendReqQueryOneFarm(int soil);

  // --- for the town
  static void OnTownBuilt();       // the new town has no entities of plots yet
  void RefreshIfDue(int soil);     // requests the plot if its next stage is due. Called in each rendered frame
  void SetNearbyPlot(int soil);    // the hero has come to this plot; -1: he has left a plot
  void OnContextButton(int soil);  // the player has pressed the context button at this plot

  // --- a visit to a friend
  void BeginVisit(const Ref<TMsgRspQueryFarmInfo>& farm);
  void EndVisit();  // shows the player's farm as it was, and requests its new state

 private:
  void OnFarm(const TMsgReqQueryFarmInfo&, const Ref<TMsgRspQueryFarmInfo>& reply);
  template <class Request, class Reply>
  void OnChanged(const Request&, const Ref<Reply>& reply);
  void OnPlotRefreshed(const TMsgReqQueryOneFarm& request, const Ref<TMsgRspQueryOneFarm>& reply);
  void OnUnlocked(const TMsgReqFarmUnlock&, const Ref<TMsgRspFarmUnlock>& reply);
  void OnHarvested(const TMsgReqFarmGet&, const Ref<TMsgRspFarmGet>& reply);
  void SetFarm(const Records<TSoilInfo>& soils);
  bool ReplaceItem(const Ref<TSoilInfo>& soil);
  void Show(int soil);  // tells the plot's entities its state; creates them if there are none
  void ShowAll();
  bool BeginChange(int soil);  // false: a change is pending, or the plot is unknown
  // For a press on a plot that is changing. If the server has refused the change, and then the list, too, only another
  // list ends this state.
  void RefreshIfStale();

  // --- what the context button starts. Most actions ask the player first, and the plot may change meanwhile
  void OfferHarvest(Plot& plot);
  void OnHarvestChoice(int soil, OptStatusEnum choice);
  void Harvest(Plot& plot, bool hasWatchedAd);
  void RepeatLostHarvests();  // not by the button, but when a list of plots comes
  void OfferRemoval(int soil);
  void RemoveCrop(int soil);
  void OfferUnlock(int soil);
  void Unlock(int soil);
};
