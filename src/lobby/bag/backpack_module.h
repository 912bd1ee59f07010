// The player's bag, as the lobby server keeps it, and all requests that change it. The battle gets a copy of the bag
// with each change (battle/world/battle_context.h).
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "core/framework/module.h"
#include "lobby/bag/bag_ledger.h"
#include "proto/forward.h"
#include "shell/events/prop_data.h"

enum class OrginType : int16_t { Other, Battle };  // where the items of SendChangeItemReq come from

class BackPack_Module : public Module<BackPack_Module> {
 public:
  using Change = BagLedger::Change;
  static constexpr int shortcutCount = 6;  // the slots 0 to 5 are the shortcut bar
  static constexpr int maxStack = 99;      // a slot has at most so many items

  struct ModuleData {
    std::vector<PropData> _Item;                       // the stacks: one for each slot in use, in no order
    int GetItemCount(int id) const;                    // without items that are being taken out
    int GetAllItemCount(int id) const;                 // the same; for Lumo coins, the balance
    const PropData* At(int slot) const;                // null: the slot is empty
    const PropData* Find(const PropData& item) const;  // the stack to take the item from. Null: there is none
    int AvailableCount(const PropData& stack) const { return ledger.AvailableCount(stack); }

    BagLedger ledger;                           // changes that the server has not confirmed
    std::vector<std::function<void()>> queued;  // actions of WhenSlotsAreKnown()
    bool isStale = false;                       // the last request for the whole bag was refused or lost
    std::map<int, double> lastUseTimes;         // of each item in the shortcut bar: s, by Time::RealNow()
  };

  void Refresh() { SendPropAllDataReq(); }
  void SendPropAllDataReq();  // requests the whole bag
  void RefreshIfStale();      // the same if the last list was refused or lost

  // --- single items
  // If the bag has no room, the item lies before the hero again. lostRequests: earlier ones for the same item.
  void PickUp(const PropData& item, int lostRequests = 0);
  Ref<Change> Consume(const PropData& item);  // takes item.Numebr items out of the bag
  void Eat(PropData food);                    // a single item, if the battle allows it
  bool Discard(const PropData& stack);        // drops it before the hero. False: it is gone, or he holds this weapon

  // --- items that the player gets from elsewhere
  // Requests the reward of a run. isTaken: the player has collected it; false: he only sees it so far. See
  // AddRunReward() in earnings.h.
  void SendChangeItemReq(const std::vector<PropData>& props, OrginType orginType, bool isTaken = true);
  void OnEarned(const TMsgReqBatchChangeItemNum&, const Ref<TMsgResBatchChangeItemNum>&);
  // For other features whose requests bring items, such as purchases. Call ExpectItems() before the request, and
  // EndExpecting() with its result. Otherwise the new items could be taken for some that the player has picked up.
  // areGranted: the server has accepted the request.
  using Changes = std::vector<Ref<Change>>;
  Changes ExpectItems(const std::vector<PropData>& items);
  void EndExpecting(const Changes& changes, bool areGranted);

  static bool IsTool(int id);           // an axe or a pickaxe: each has its own wear and its own slot
  static bool IsWarehouseItem(int id);  // goes into the warehouse, and never into the bag

  // --- moving items
  // Calls `action` as soon as it is certain which item is in each slot, perhaps at once. Use it for each request that
  // names a slot.
  void WhenSlotsAreKnown(std::function<void()> action);
  void Move(const PropData& item, int toSlot);   // an item that is there changes places with this one
  void SendPropSwapReq(int index1, int index2);  // swaps the items of two slots
  void SendPropTidyReq();                        // lets the server sort the bag

  bool IsBackPackFull(int id, int count);     // the bag has no room for so many more of this item
  static std::optional<int> Capacity();       // in slots. Empty: the table has no valid number
  void UpdateItemWear(const PropData& tool);  // after its use in a run. Its slot may have changed since the run began

  void OnWorldReady();  // the world of a battle or town has started, with its hero
  void OnWorldDestroyed() { hasWorld = false; }

 private:
  void OnCreate() override;
  void ClearData() override;
  Ref<Change> TakeOut(Change::Kind kind, const PropData& item);
  void SendChange(const Ref<Change>& change);
  void DropRest(const Change& change);  // call it when a change has ended
  void EndLost(const Change& change);   // the same if it got no reply
  void RunQueued();
  void EndMove(const Ref<Change>& move, bool hasReply);
  void OnList(const TMsgReqBagList&, const Ref<TMsgRspBagList>& reply);
  void OnChanged(const TMsgReqGetItem&, const Ref<TMsgRspGetItem>& reply, const Ref<Change>& oldest);
  void OnSwapped(const TMsgReqSwapBagItem&, const Ref<TMsgRspSwapBagItem>& reply, const Ref<Change>& move);
  void OnTidied(const TMsgReqTidyBag&, const Ref<TMsgRspTidyBag>& reply, const Ref<Change>& move);
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& notification);
  void ReplaceBag(const std::vector<Ref<TBagSlot>>& slots);
  void OnSwapBagItem(const TBagSlot& slot);
  void ApplyChange(const TChangeItem& change);
  void AddToBattle(const PropData& item) const;
  void DropAgain(const PropData& item);
  void Drop(const PropData& item);
  void PublishBag();  // call it after each change of _Item: tells the ledger, the battle and the windows

  bool hasWorld = false;          // the world of a battle or of the town is running
  std::vector<PropData> dropped;  // while there was no world. The next one gets them
};
