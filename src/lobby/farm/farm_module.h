// The farm in the town: its plots, and what the player does with them. During a visit, it is the friend's farm. The
// lobby server owns it: each change is a request, and the reply has the plot's new state.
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
    double nextStageTime = 0;      // when the crop reaches its next stage, in Time::Real()
    double nextQueryTime = never;  // when to request the plot again, in Time::Real()
    bool isChanging = false;       // a change is requested. The reply, or the next list, replaces this Plot
    bool IsGrowing() const;        // has a crop that isn't ripe
    bool IsRipe() const;
    int SecondsLeft() const;  // until the next stage; 0 if that is overdue
  };
  struct ModuleData {
    std::map<int, Plot> plots;               // by their numbers; empty until the server has sent them
    std::optional<std::map<int, Plot>> own;  // the player's plots, while `plots` are a friend's
    int CurSoilId = -1;                      // the plot at which the hero stands; -1: none
    int plotToSow = -1;                      // the plot for which the player chooses a seed; -1: none yet
    std::set<int> spawnedPlots;              // the plots that have entities in this town
    const Plot* FindPlot(int soil) const;    // null: unknown
    bool IsCanFertItem() const;              // the hero stands at a plot that can be fertilised

    // --- nothing here calls these
    bool IsCanPlantItem() const;  // the hero stands at an empty plot
  };

  void Refresh() { SendReqQueryFarmInfo(); }
  static void SendReqQueryFarmInfo();
  static void SendReqFarming(int seed);                // sows on the plot `plotToSow`
  static void SendReqFarmSF(int item, int bagCell);    // fertilises the plot at the hero
  static void SendReqUproot(int soil);                 // removes the crop
  static void SendReqFarmUnlock();                     // buys the next plot
  static void SendReqFarmGet(int soil, bool doubled);  // harvests. Doubled: an ad was watched
  static void SendReqQueryOneFarm(int soil);

  // --- for the town
  static void OnTownBuilt();       // the new town has no entities of plots yet
  void RefreshIfDue(int soil);     // requests the plot if its next stage is due. Called in each rendered frame
  void SetNearbyPlot(int soil);    // the hero has come to this plot; -1: he has left it
  void OnContextButton(int soil);  // the player has pressed the context button at this plot

  // --- a visit to a friend
  void BeginVisit(const Ref<TMsgRspQueryFarmInfo>& farm);
  void EndVisit();  // shows the own farm as it was, and requests its new state

 private:
  void OnFarm(const TMsgReqQueryFarmInfo&, const Ref<TMsgRspQueryFarmInfo>& answer);
  template <class Request, class Reply>
  void OnChanged(const Request&, const Ref<Reply>& answer);
  void OnPlotRefreshed(const TMsgReqQueryOneFarm& request, const Ref<TMsgRspQueryOneFarm>& answer);
  void OnUnlocked(const TMsgReqFarmUnlock&, const Ref<TMsgRspFarmUnlock>& answer);
  void OnHarvested(const TMsgReqFarmGet&, const Ref<TMsgRspFarmGet>& answer);
  void SetFarm(const Records<TSoilInfo>& soils);
  bool ReplaceItem(const Ref<TSoilInfo>& soil);
  void Show(int soil);  // tells the plot's entities its state; creates them if there are none
  void ShowAll();
  void Harvest(Plot& plot, bool doubled);
  bool BeginChange(int soil);  // false: a change is pending, or the plot is unknown
  void RemoveCrop(int soil);
  void OfferUnlock(int soil);
  void Unlock(int soil);
  void OnHarvestChoice(int soil, OptStatusEnum choice);
};
