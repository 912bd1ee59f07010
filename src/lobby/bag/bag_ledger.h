// The player's changes to his bag that the lobby server has not confirmed yet: what he picks up, throws away, uses or
// earns. BackPack_Module sends the requests, and passes on what the server says. The ledger sends nothing; it finds out
// which changes the server has made.
//
// For this, it has a balance for each item: what was seen to come and go, less what replies have confirmed. Say the
// player picks up 2 breads. When the bag has them, the balance of bread is 2, and after the reply it is 0 again. If the
// reply is lost, the balance stays at 2. So when the next list of the whole bag comes, it is clear that the server has
// made this change.
//
// A balance is needed since the server says little:
// - A reply names only the item and its count, and a refusal mostly not even these. Replies come in the order of the
//   requests. So if the server has forgotten a request, each later reply seems to belong to the request before its own.
// - The notification about a changed slot comes before the reply or after it. It has the slot's new content, but not
//   the reason: items are also bought, given and broken.
// - If the connection ends, the server may or may not have carried out a pending request, and the notification about it
//   may or may not have come.
// - A tool that broke in a run is in the server's lists again until the server has been told. Its unique number shows
//   that it is the old one.
// - An item that was earned or bought looks like one that was picked up. So no other change is sent until it has come.
// - A list of the whole bag settles everything: what was requested before it has been carried out, or never will be.
#pragma once

#include <algorithm>
#include <compare>
#include <map>
#include <set>
#include <vector>

#include "platform/object.h"
#include "shell/events/prop_data.h"

struct TMsgRspGetItem;

class BagLedger {
 public:
  struct Change : Object {
    // If a balance can be explained by several lost changes, the first kind in this order is taken to have happened.
    enum Kind {
      Earn,     // a reward or a purchase
      Consume,  // the item is used, or is a price
      TryEat,   // the battle still has to decide whether the hero may eat it
      PickUp,   // from the ground
      Discard,  // back to the ground
      Move      // to another slot, or all items, when the bag is tidied
    };
    Change(Kind kind, const PropData& item) : kind(kind), item(item) {}
    bool IsRemoval() const { return kind == Consume || kind == TryEat || kind == Discard; }
    int SignedCount() const { return IsRemoval() ? -item.Numebr : item.Numebr; }  // as in the request
    const Kind kind;
    PropData item;         // with the number of items that come or go. Empty for a move
    int doneCount = 0;     // once the change has ended: how many of them the server has taken or given
    bool isLost = false;   // no reply came; the next list tells the result
    int lostRequests = 0;  // earlier ones for the same items
  };

  Ref<Change> Begin(Change::Kind kind, const PropData& item = {});      // before its request is sent
  void End(const Ref<Change>& change) { std::erase(changes, change); }  // ends it: no count has changed
  void End(Change::Kind kind);                                          // the same for all changes of a kind
  void Confirm(const Ref<Change>& change);                              // ends it: the server has made it
  // Ends the change that the reply is really about, and returns it. Null: there is none. `oldest` is the change whose
  // request got the reply from the connection, which passes each reply to the oldest request.
  Ref<Change> HandleReply(const Ref<Change>& oldest, const TMsgRspGetItem& reply);
  void OnBagChanged(const std::vector<PropData>& bag);  // call it with each new state of the bag
  // Ends all lost changes and returns them, with their doneCount. `list` is the whole bag, fresh from the server.
  [[nodiscard]] std::vector<Ref<Change>> ResolveLost(const std::vector<PropData>& list);

  bool IsPending(const Ref<Change>& change) const { return std::ranges::find(changes, change) != changes.end(); }
  // False while items are being moved, while an earned one is to come, and while a change is lost. Then a slot may have
  // another item than the client thinks, so no request that names a slot may be sent.
  bool AreSlotsKnown() const;
  int AvailableCount(const PropData& stack) const;  // without what is being taken out of the stack
  struct ItemKey {
    int id;
    // Only tools have one. It is 0 for a tool that is coming in, since the server may only number it then.
    int64_t uniqueNumber;
    auto operator<=>(const ItemKey&) const = default;
  };
  const std::set<ItemKey>& ToolsSeen() const { return toolsSeen; }

 private:
  static ItemKey KeyOf(const Change& change) { return {change.item.IiD, change.IsRemoval() ? change.item.UID : 0}; }
  int PendingCount(const ItemKey& item, bool isRemoval) const;
  int IncomingCount(const ItemKey& item) const { return PendingCount(item, false); }
  int OutgoingCount(const ItemKey& item) const { return PendingCount(item, true); }
  bool IsBrokenTool(const ItemKey& item) const;  // call it before the item is added to toolsSeen
  std::vector<Ref<Change>> changes;              // that have not ended, the oldest first
  std::map<ItemKey, int> lastBag;                // how many of each item were in the bag when it was last seen
  std::set<ItemKey> toolsSeen;                   // all tools that have been in the bag since the login
  // How many items were seen to come into the bag (above 0) or to go (below 0) without a reply. If the reply came
  // first, the sign is the other way round.
  std::map<ItemKey, int> balances;
};
