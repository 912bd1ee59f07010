// The farm of the town, or of the friend whom the player visits. The lobby server owns it: each change is a request,
// and the answer brings the plot as it is from then on. What stands on it: battle/town/fields.h;
// how that looks: lobby/town/field_views.h.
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
  static constexpr int MaxSoildNum = 18;  // plots, from 1 on
  struct Plot {
    static constexpr double never = std::numeric_limits<double>::infinity();
    Ref<TSoilInfo> soil;     // never changed: the town's world reads the same one
    double nextStage = 0;    // of the crop, by Time::Real
    double asked = never;    // when the server is asked for the plot
    bool isClaimed = false;  // he has asked for a change of it: the answer brings another one
    bool IsGrowing() const;
    bool IsRipe() const;
    int SecondsLeft() const;
  };
  struct ModuleData {
    std::map<int, Plot> plots;               // by their ids; none until the server has told
    std::optional<std::map<int, Plot>> own;  // while those are a friend's
    int CurSoilId = -1;                      // at which the hero stands; -1: none
    int sowsOn = -1;                         // for which he chooses a seed, wherever he goes meanwhile
    std::set<int> lands;                     // that stand in this town
    const Plot* FindPlot(int soil) const;
    bool IsCanFertItem() const;

    // --- nothing here calls these
    bool IsCanPlantItem() const;  // there, where he stands
  };

  void Refresh() { SendReqQueryFarmInfo(); }
  static void SendReqQueryFarmInfo();
  static void SendReqFarming(int seed);              // on the plot for which he chose it
  static void SendReqFarmSF(int item, int bagCell);  // fertilises the plot at the hero
  static void SendReqUproot(int soil);
  static void SendReqFarmUnlock();  // the next plot, for its price
  static void SendReqFarmGet(int soil, bool doubled);
  static void SendReqQueryOneFarm(int soil);

  // --- for the town
  static void OnTownBuilt();       // anew, without lands
  void AskWhetherGrown(int soil);  // when it should have; each picture, while he is in the town
  void StandsAt(int soil);         // the own hero; -1: at none
  void Oprate(int soil);           // he has pressed his button there

  // --- a visit to a friend
  void ShowFriends(const Ref<TMsgRspQueryFarmInfo>& farm);
  void ShowOwn();  // and asks for what has become of it

 private:
  void OnFarm(const TMsgReqQueryFarmInfo&, const Ref<TMsgRspQueryFarmInfo>& answer);
  template <class Request, class Reply>
  void OnPlot(const Request&, const Ref<Reply>& answer);
  void OnGrown(const TMsgReqQueryOneFarm& request, const Ref<TMsgRspQueryOneFarm>& answer);
  void OnUnlocked(const TMsgReqFarmUnlock&, const Ref<TMsgRspFarmUnlock>& answer);
  void OnHarvested(const TMsgReqFarmGet&, const Ref<TMsgRspFarmGet>& answer);
  void SetFarm(const Records<TSoilInfo>& soils);
  bool ReplaceItem(const Ref<TSoilInfo>& soil);
  void Show(int soil);
  void ShowAll();
  void Harvest(Plot& plot, bool doubled);
  bool Claim(int soil);
  void Clear(int soil);
  void OfferUnlock(int soil);
  void Unlock(int soil);
  void OnHarvestChoice(int soil, OptStatusEnum choice);
};
