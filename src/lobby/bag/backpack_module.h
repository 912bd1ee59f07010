// The player's bag, as the lobby server keeps it, and all requests that change it. The battle gets a copy of the bag
// with each change (battle/world/battle_context.h).
//
// What the player picks up, throws away, uses up or moves waits in one queue. Of this queue, the server gets one
// request at a time, or several of the same kind. Each is made from the newest bag, so it names the right slot.
//
// The client counts the items before each request. If no reply comes, the next list of the whole bag decides:
// - Pick-ups: what hasn't come is requested again. After three requests, it lies before the hero again.
// - Removals: if a part has left the bag, the rest stays there. If nothing has, the removal is requested again, up to
//   three times in all.
// - Moves aren't repeated: the player sees in his bag where the items are.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "core/framework/module.h"
#include "proto/forward.h"
#include "shell/events/prop_data.h"

enum class OrginType : int16_t { Other, Battle };  // where the items of SendChangeItemReq come from

class BackPack_Module : public Module<BackPack_Module> {
 public:
  static constexpr int shortcutCount = 6;  // the slots 0 to 5 are the shortcut bar
  static constexpr int maxStack = 99;      // a slot has at most so many items

  // Something that the player does with his items.
  struct Change : Object {
    enum Kind {
      PickUp,   // into the bag, mostly from the ground
      Discard,  // back to the ground
      Consume,  // the item is used, or is a price
      Move,     // to another slot
      Tidy,     // the server sorts the bag
      Action    // calls `action`, which has to know the slots
    };
    enum State {
      Queued,
      Pending,  // waits for the reply
      Lost,     // no reply came: the next list of the bag shows the result
      Done,
      Failed  // refused, or the item is gone
    };
    explicit Change(Kind kind, const PropData& item = {}) : kind(kind), item(item) {}
    bool IsRemoval() const { return kind == Discard || kind == Consume; }
    const Kind kind;
    PropData item;                 // Numebr: how many come or go. 0: only slots change
    int toSlot = 0;                // of a move
    std::function<void()> action;  // of an Action
    State state = Queued;
    int requests = 0;     // how many were sent, except for Move and Tidy
    int countBefore = 0;  // of the item in the bag before the last request, as if those sent just before were done
  };

  struct ModuleData {
    std::vector<PropData> _Item;                       // the stacks: one for each slot in use, in no order
    int GetItemCount(int id) const;                    // without items that are to leave the bag
    int GetAllItemCount(int id) const;                 // the same; for Lumo coins, the balance
    const PropData* At(int slot) const;                // null: the slot is empty
    const PropData* Find(const PropData& item) const;  // the stack to take the item from. Null: there is none
    int AvailableCount(const PropData& stack) const;   // without items that are to leave the bag

    std::map<int, double> lastUseTimes;  // of each item in the shortcut bar: s, by Time::RealNow()
    bool isStale = false;                // the whole bag was requested, and hasn't come yet

    // --- the queue
    std::vector<Ref<Change>> requested;  // until the bag shows the result: one change, or several of a kind
    std::vector<Ref<Change>> queued;     // the oldest first
    double notificationDeadline = 0;     // s, by Time::RealNow(): until then, the bag may still change after a reply
    bool IsAnyRequest(Change::State state) const;  // is in this state
    int CountItems(const PropData& item) const;    // in all slots, also what is to leave the bag
    int CountDone(const Change& change) const;     // how many of its items the bag shows as come or gone
  };

  void Refresh() { SendPropAllDataReq(); }  // ProtoController also calls this after a lost reply
  void SendPropAllDataReq();                // requests the whole bag
  void RefreshIfStale();                    // the same if the last list was refused or lost

  // --- single items
  void PickUp(const PropData& item);  // if the bag has no room, the item lies before the hero again
  // Takes item.Numebr items out of the bag. The state of the result tells later whether the server has taken them.
  Ref<Change> Consume(const PropData& item);
  // Drops the stack before the hero when the server has removed it. False: it is gone, or the hero holds this weapon.
  bool Discard(const PropData& stack);

  // --- items that the player gets from elsewhere
  // Requests the reward of a run, which the player has taken. See earnings.h.
  void SendChangeItemReq(const std::vector<PropData>& props, OrginType orginType);
  static Ref<TMsgReqGetItem> ToRequest(const PropData& item);  // asks the server to add this item

  static bool IsTool(int id);           // an axe or a pickaxe: each has its own wear and its own slot
  static bool IsWarehouseItem(int id);  // goes into the warehouse

  // --- moving items
  // Calls `action` at once, or after the queued changes if an item is being moved or a reply was lost. Use it for each
  // request that names a slot.
  void WhenSlotsAreKnown(std::function<void()> action);
  void Move(const PropData& item, int toSlot);   // an item that is there changes places with this one
  void SendPropSwapReq(int index1, int index2);  // the same for the item in the slot index1
  void SendPropTidyReq();                        // lets the server sort the bag

  bool IsBackPackFull(int id, int count);     // the bag has no room for so many more of this item
  static std::optional<int> Capacity();       // in slots. Empty: the table has no valid number
  void UpdateItemWear(const PropData& tool);  // after its use in a run. Its slot may have changed since the run began

  void OnWorldReady();  // the world of a battle or town has started, with its hero
  void OnWorldDestroyed() { hasWorld = false; }

 private:
  void OnCreate() override;
  void ClearData() override;
  void Queue(const Ref<Change>& change);
  void QueueTurn();  // calls OnTurn() when a request can be sent
  void OnTurn();
  void SendNext();
  bool SendRequest(const Ref<Change>& change);
  void RequestCountChange(const Ref<Change>& change);
  template <class Reply>
  void OnResult(const Ref<Change>& change, const Ref<Reply>& reply);
  void EndRequested();
  void SettleByBag(Change& change);
  void OnList(const TMsgReqBagList&, const Ref<TMsgRspBagList>& reply);
  void OnCountChanged(const TMsgReqGetItem&, const Ref<TMsgRspGetItem>& reply, const Ref<Change>& change);
  void OnSwapped(const TMsgReqSwapBagItem&, const Ref<TMsgRspSwapBagItem>& reply, const Ref<Change>& move);
  void OnTidied(const TMsgReqTidyBag&, const Ref<TMsgRspTidyBag>& reply, const Ref<Change>& tidy);
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& notification);
  void ReplaceBag(const std::vector<Ref<TBagSlot>>& slots);
  void OnSlotChanged(const TChangeItem& slot);
  void AddToBattle(const PropData& item) const;
  void DropUncarried(const PropData& item);
  void Drop(const PropData& item);
  void PublishBag();  // call it after each change of _Item: tells the battle and the windows

  bool hasWorld = false;          // the world of a battle or of the town is running
  std::vector<PropData> dropped;  // while there was no world. The next one gets them
};
