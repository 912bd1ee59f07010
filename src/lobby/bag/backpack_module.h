// The player's bag, as the lobby server keeps it, and what the player does with it.
//
// What the player picks up, throws away, uses up or moves waits in one queue. The server gets one request of this queue
// at a time, or several of the same kind. Each is made from the newest bag, so it names the right slot. The next one
// follows when the bag shows the result:
//   Queue() -> OnTurn() -> SendNext() -> OnReply() -> OnTurn() -> EndRequested()
//
// What the server refuses lies before the hero again, or stays in the bag. If a reply is lost, the next list of the
// whole bag shows which items have come or gone. The others are requested again, up to three times in all. Then they
// count as refused. Moves aren't repeated: the player sees in his bag where the items are.
//
// What the player picks up without a connection waits on this device until he is in the game again. So does what is
// still queued when he is logged out, or when the client ends.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "core/framework/module.h"
#include "lobby/bag/bag_in_world.h"
#include "net/session.h"
#include "proto/forward.h"
#include "shell/events/prop_data.h"

class TarsStruct;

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
      Tidy,     // the server sorts the bag
      Action    // a move, or what WhenSlotsAreKnown() has delayed
    };
    enum State {
      Queued,     // waits to be sent, or to be sent again
      Requested,  // until the bag shows the result
      Done,       // the server has done it
      Failed      // refused, given up after three requests, or no slot has enough
    };
    Change(Kind kind, const PropData& item) : kind(kind), item(item) {}
    Change(Kind kind, std::function<void()> action) : kind(kind), action(std::move(action)) {}
    bool IsRemoval() const { return kind == Discard || kind == Consume; }
    int AddedCount() const { return IsRemoval() ? -item.Numebr : item.Numebr; }  // below 0: they leave the bag
    const Kind kind;
    State state = Queued;
    const std::function<void()> action;  // of Tidy and Action. They leave the queue when it is called
    const int64_t uin = Session::Uin;    // the account of the player

    // --- of PickUp, Discard and Consume
    PropData item;           // Numebr: how many come or go. After a lost reply: how many of them still have to
    int requests = 0;        // how many were sent
    bool isRefused = false;  // the server has refused the last one
    int countAfter = 0;      // of this item in the bag, after this change and those that were requested just before
  };

  struct ModuleData {
    std::vector<PropData> _Item;                       // the stacks: one for each slot in use, in no order
    int GetItemCount(int id) const;                    // without items that are to leave the bag
    int GetAllItemCount(int id) const;                 // the same; for Lumo coins, the balance
    int CountItems(const PropData& item) const;        // in all slots, also what is to leave the bag
    const PropData* At(int slot) const;                // null: the slot is empty
    const PropData* Find(const PropData& item) const;  // the stack to take the item from. Null: there is none
    int AvailableCount(const PropData& stack) const;   // without items that are to leave the bag

    std::map<int, double> lastUseTimes;  // of each item in the shortcut bar: s, by Time::RealNow()
    bool isStale = false;                // the whole bag was requested, and hasn't come yet

    // --- the queue
    std::vector<Ref<Change>> changes;    // until the bag shows their results. The oldest first
    int CountRest(const Change&) const;  // how many of its items have not come or gone yet
    bool isReplyLost = false;            // the next list shows what the server has done
    double notificationDeadline = 0;     // s, by Time::RealNow(): until then, the bag may still change after a reply
  };

  void Refresh() { SendPropAllDataReq(); }  // ProtoController also calls this after a lost reply
  void SendPropAllDataReq();                // requests the whole bag
  // The same, but only if the list is missing. Without this call, the list would come after a pause.
  void RefreshIfStale();

  // --- single items
  void PickUp(const PropData& item);  // if the bag has no room, the item lies before the hero again
  // Takes item.Numebr items out of the bag. The returned change's state tells later whether the server has done it.
  Ref<Change> Consume(const PropData& item);
  // Drops the stack before the hero when the server has removed it. Returns false if the stack isn't in its slot any
  // more, or if the hero holds this weapon.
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

  void OnWorldReady() { world.OnWorldReady(GetModuleData()._Item); }  // of a battle or the town, with its hero
  void OnWorldDestroyed() { world.OnWorldDestroyed(); }

 private:
  void OnCreate() override;
  void ClearData() override;

  // --- pick-ups that wait on this device
  static bool KeepPickUps(const std::vector<Ref<Change>>& changes);
  void QueueKeptPickUps();

  // --- what the server sends
  void OnList(const TMsgReqBagList&, const Ref<TMsgRspBagList>& reply);
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& notification);
  void ReplaceBag(std::vector<PropData> newStacks);
  void PublishBag();  // call it after each change of _Item: tells the battle and the windows

  // --- the queue
  void Queue(const Ref<Change>& change);
  void QueueTurn();  // calls OnTurn() when a request can be sent
  void OnTurn();
  void SendNext();
  bool PrepareRequest(Change& change);
  void SendRequest(const Ref<Change>& change);
  void OnCountChanged(const TMsgReqGetItem&, const Ref<TMsgRspGetItem>& reply, const Ref<Change>& change);
  void OnSwapped(const TMsgReqSwapBagItem&, const Ref<TMsgRspSwapBagItem>& reply);
  void OnTidied(const TMsgReqTidyBag&, const Ref<TMsgRspTidyBag>& reply);
  void OnReply(const Ref<TarsStruct>& reply);
  void EndRequested();
  void EndRequest(Change& change);
  void RemoveEnded();

  BagInWorld world;
};
