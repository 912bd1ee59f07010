// What the player has asked to change in his bag, and what has become of it. The bag tells it what the server says, and
// does what follows; it asks for nothing itself.
//
// The server says little of a change:
// - Its answer names the item and the count, a refusal mostly nothing. Answers come in the order of the requests: has
//   one been forgotten, each later one seems to be for the one before it.
// - News of it come before the answer or after it. They tell what lies in a place by now, and not what that came of:
//   things are bought, given and broken, too.
// - When the connection ends, it has been made or not, and some of it may have been told.
// - A tool that has broken is back in its lists until it has heard of that. No other one has its number.
// - What is earned or bought looks like what is picked up. So nothing else begins until that has come.
// - A list tells it all: what was asked for before has been made by then, or never will be.
// So each item has one sum: what was seen to come and go, less what was answered. What is left of it when a list comes
// is the work of the changes that got lost.
#pragma once

#include <algorithm>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "platform/object.h"
#include "shell/events/prop_data.h"

struct TMsgRspGetItem;

class BagLedger {
 public:
  struct Change : Object {
    enum Kind { Earns, Uses, WantsToEat, PicksUp, ThrowsAway, Moves };  // a sum is divided in this order
    Change(Kind kind, const PropData& item) : kind(kind), item(item) {}
    bool TakesOut() const { return kind == Uses || kind == WantsToEat || kind == ThrowsAway; }
    int Count() const { return TakesOut() ? -item.Numebr : item.Numebr; }
    const Kind kind;
    PropData item;        // so many of it. None when he moves things
    int made = 0;         // so many of them, once it has ended
    bool isLost = false;  // the next list ends it
  };

  Ref<Change> Begin(Change::Kind kind, const PropData& item = {});
  void End(const Ref<Change>& change) { std::erase(changes, change); }  // it has made nothing
  void End(Change::Kind kind);
  void Answer(const Ref<Change>& change);                                            // it has been made
  Ref<Change> Answer(const Ref<Change>& asked, const TMsgRspGetItem& answer);        // answers whose it was; or none
  void See(const std::vector<PropData>& bag);                                        // as the server has told it
  [[nodiscard]] std::vector<Ref<Change>> Settle(const std::vector<PropData>& list);  // answers what had got lost

  bool IsUnderWay(const Ref<Change>& change) const { return std::ranges::find(changes, change) != changes.end(); }
  bool IsStill() const;                   // places are what they seem
  int Left(const PropData& stack) const;  // without what he has asked to take out of it
  using Item = std::pair<int, int64_t>;   // a tool has a number, by which it goes, but may not have one when it comes
  const std::set<Item>& Tools() const { return tools; }

 private:
  static Item Of(const Change& change) { return {change.item.IiD, change.TakesOut() ? change.item.UID : 0}; }
  int Asked(const Item& item, bool takesOut) const;
  bool ComesBack(const Item& tool);  // by itself
  std::vector<Ref<Change>> changes;  // under way, the oldest first
  std::map<Item, int> seen;          // in the bag
  std::set<Item> tools;              // that he has had
  std::map<Item, int> sums;          // below 0: more has gone than was answered, or less has come
};
