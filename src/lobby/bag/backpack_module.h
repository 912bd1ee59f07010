// The player's bag, as the lobby server keeps it, and all requests that change it. The battle gets a copy of the bag
// with each change (battle/world/battle_context.h).
#pragma once

#include <functional>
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
  static constexpr int shortcutCount = 6;  // the slots 0 to 5 are the shortcut bar in town and run
  static constexpr int maxStack = 99;      // the most items of a kind in one slot

  struct ModuleData {
    std::vector<PropData> _Item;                       // one entry for each slot in use, in no order
    int GetItemCount(int id) const;                    // without what the player has asked to take out
    int GetAllItemCount(int id) const;                 // the same; for Lumo coins, the balance
    const PropData* At(int slot) const;                // null: the slot is empty
    const PropData* Find(const PropData& item) const;  // the stack to take it from. Null: the item has gone
    int AvailableCount(const PropData& item) const { return ledger.AvailableCount(item); }

    BagLedger ledger;                           // changes that the server has not confirmed
    std::vector<std::function<void()>> queued;  // callbacks of WhenSlotsAreKnown
    bool isStale = false;                       // the last list was refused, lost or unreadable
  };

  void Refresh() { SendPropAllDataReq(); }
  void SendPropAllDataReq();
  void RefreshIfStale();  // requests the list again if the last one was refused or lost

  // --- single items
  void PickUp(const PropData& item);          // if the bag has no room, the item lies before the hero again
  Ref<Change> Consume(const PropData& item);  // takes item.Numebr of it out of the bag
  void Eat(PropData food);                    // one of it, if the battle allows it
  bool Discard(const PropData& item);  // drops the stack before the hero. False: it has gone, or the hero holds it

  // --- items that the player gets from elsewhere
  // Has the reward of a run credited (earnings.h). isTaken: the player has taken it. If not, it is only stored.
  void SendChangeItemReq(const std::vector<PropData>& props, OrginType orginType, bool isTaken = true);
  void OnEarned(const TMsgReqBatchChangeItemNum&, const Ref<TMsgResBatchChangeItemNum>&);
  // For other features whose requests bring items, such as purchases. Call Expect before the request, and EndExpecting
  // with its result. Otherwise the new items could be taken for some that the player has picked up.
  using Changes = std::vector<Ref<Change>>;
  Changes ExpectItems(const std::vector<PropData>& items);
  void EndExpecting(const Changes& changes, bool haveCome);

  static bool IsTool(int id);           // an axe or a pickaxe: each has its own wear and its own slot
  static bool IsWarehouseItem(int id);  // belongs in the warehouse, and never comes into the bag

  // --- moving items
  // Calls `then` as soon as it is certain what lies in each slot, perhaps at once. Use it before each request that
  // names a slot.
  void WhenSlotsAreKnown(std::function<void()> then);
  void Move(const PropData& item, int to, bool isInBag);  // isInBag: dragged in the bag's window, not in a shortcut bar
  void SendPropSwapReq(int index1, int index2);
  void SendPropTidyReq();

  bool IsBackPackFull(int id, int count);     // has no room for so many more of an item
  static std::optional<int> Capacity();       // in slots. Empty: the table has no valid number
  void UpdateItemWear(const PropData& tool);  // after its use in a run. Its slot may have changed since the run began

  void OnWorldReady();  // the world of a battle or town has started, with its hero
  void OnWorldDestroyed() { hasWorld = false; }

 private:
  void OnCreate() override;
  void ClearData() override;
  Ref<Change> TakeOut(Change::Kind kind, const PropData& item);
  void SendChange(const Ref<Change>& change);
  void DropRest(const Change& change);  // of a change that has ended
  void RunQueued();
  void EndMove(const Ref<Change>& move, bool isReplied);
  void OnList(const TMsgReqBagList&, const Ref<TMsgRspBagList>& reply);
  void OnChanged(const TMsgReqGetItem&, const Ref<TMsgRspGetItem>& reply, const Ref<Change>& asked);
  void OnSwapped(const TMsgReqSwapBagItem&, const Ref<TMsgRspSwapBagItem>& reply, const Ref<Change>& move);
  void OnTidied(const TMsgReqTidyBag&, const Ref<TMsgRspTidyBag>& reply, const Ref<Change>& move);
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& news);
  void Replace(const std::vector<Ref<TBagSlot>>& slots);
  void OnSwapBagItem(const TBagSlot& slot);
  void ApplyChange(const TChangeItem& change);
  void AddToBattle(const PropData& item) const;
  void DropAgain(const PropData& item);
  void Drop(const PropData& item);
  void PublishBag();  // to the ledger, the battle and the windows

  bool hasWorld = false;
  std::vector<PropData> dropped;  // while there was no world. They lie in the next one
};
