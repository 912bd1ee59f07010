// The player's bag, as the lobby server keeps it. The battle gets a copy of it with each change
// (battle/world/battle_run.h).
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "battle/world/prop_data.h"
#include "lobby/module.h"
#include "proto/forward.h"

enum class OrginType : int16_t { Other, Battle };  // where several items at once come from

class BackPack_Module : public Module<BackPack_Module> {
 public:
  static constexpr int shortcuts = 6;  // so many slots are at hand in town and run: 0 to 5
  static constexpr int stack = 99;     // so many of a kind lie in one slot

  struct ModuleData {
    std::vector<PropData> _Item;         // one for each slot in use, in no order
    int GetItemCount(int id) const;      // what he asked to take out counts as gone
    int GetAllItemCount(int id) const;   // coins by their balance
    const PropData* At(int slot) const;  // null: nothing
    int Left(const PropData& item) const;

    struct Removal {
      Ref<TMsgReqGetItem> request;
      bool isDiscard;  // it goes to the ground
    };
    std::vector<Removal> removals;  // under way, the oldest first
    struct PickUp {
      Ref<TMsgReqGetItem> request;
      int had;  // of this item, when he asked
    };
    std::vector<PickUp> pickUps;  // under way
    struct Lost {
      int had;
      PropData item;
    };
    std::map<int, Lost> lost;     // whose answers went with the connection, by item: the next list tells
    std::vector<PropData> eaten;  // one of each: the logic has not said yet whether he may
    struct Grant {
      int weapon, number;
    };
    std::vector<Grant> grants;  // of the server, for whoever is the hero in the town next
    std::vector<int> held;      // the hero's weapons, slot by slot
    bool isStale = false;       // the server's last list could not be read, or was refused
  };

  void AskAnew() { SendPropAllDataReq(); }
  void SendPropAllDataReq();
  void LookAgain();  // for whoever looks into it: asks for what did not come
  // A count below 0 takes out. What finds no place, or is thrown away, lies before the hero.
  void SendChangeItemReq(int itemID, int count, int index, bool isDiscard, int16_t wear, int64_t uid);
  void SendChangeItemReq(const std::vector<PropData>& props, OrginType orginType);
  bool Discard(const PropData& item);         // all of it. False: it has gone, or his hero has it in hand
  void Move(int from, int to, bool isInBag);  // or else in the bar of what is at hand
  void SendPropSwapReq(int index1, int index2);
  void SendPropTidyReq();
  bool IsBackPackFull(int id, int count);     // for so many more of an item
  static std::optional<int> Capacity();       // slots; none: the data don't say
  void UpdateItemWear(const PropData& tool);  // of a run, which knows it by the slot that it had then

  void Eat(const PropData& food);
  void OnWeaponsChanged(std::vector<int> bar) { GetModuleData().held = std::move(bar); }
  void OnWorld(bool stands);  // with its hero, who has brought along what lay in the bag
  void OnGranted(int weapon);
  void GiveGrants();  // he has his own weapons by now

 private:
  void OnCreate() override;
  void Forget() override;
  void OnList(const TMsgReqBagList&, const Ref<TMsgRspBagList>& answer);
  void OnChanged(const TMsgReqGetItem& request, const Ref<TMsgRspGetItem>& answer);
  void OnSwapped(const TMsgReqSwapBagItem&, const Ref<TMsgRspSwapBagItem>& answer);
  void OnTidied(const TMsgReqTidyBag&, const Ref<TMsgRspTidyBag>& answer);
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& news);
  bool IsDiscarded(const TMsgReqGetItem& request, const TMsgRspGetItem* answer);
  void Replace(const std::vector<Ref<TBagSlot>>& slots);
  void FindLost();
  void OnSwapBagItem(const TBagSlot& slot);
  void Take(const TChangeItem& change);
  void Give(ModuleData::Grant grant);
  void TellPicked(const PropData& item) const;
  void LieThereAgain(const PropData& item);
  void ThrowDown(const PropData& item);
  void Changed();  // tells the battle and the windows

  bool worldStands = false;
  std::vector<PropData> thrown;  // while there was none
};
