#include "lobby/bag/bag_ledger.h"

#include <algorithm>
#include <iterator>

#include "proto/bag.h"

using Change = BagLedger::Change;

Ref<Change> BagLedger::Begin(Change::Kind kind, const PropData& item) {
  return changes.emplace_back(Make<Change>(kind, item));
}

void BagLedger::End(Change::Kind kind) {
  std::erase_if(changes, [=](const Ref<Change>& change) { return change->kind == kind; });
}

void BagLedger::Confirm(const Ref<Change>& change) {
  if (std::erase(changes, change) == 0) return;
  change->doneCount = change->item.Numebr;
  balances[KeyOf(*change)] -= change->SignedCount();
}

// If the server has forgotten the oldest request, the reply is about a later one: the first with the reply's item and
// count. The changes before that one have got no reply, and count as lost.
Ref<Change> BagLedger::HandleReply(const Ref<Change>& oldest, const TMsgRspGetItem& reply) {
  std::vector<Ref<Change>> waiting;  // for a reply of this kind
  std::ranges::copy_if(changes, std::back_inserter(waiting), [](const Ref<Change>& change) {
    return !change->isLost &&
           (change->kind == Change::PickUp || change->kind == Change::Consume || change->kind == Change::Discard);
  });
  auto first = std::ranges::find(waiting, oldest);
  if (first == waiting.end()) first = waiting.begin();  // an earlier request has got the reply of `oldest`

  auto match = std::find_if(first, waiting.end(), [&](const Ref<Change>& change) {
    const bool isSameTool = change->item.UID == 0 || reply.lUniqID == 0 || change->item.UID == reply.lUniqID;
    return change->item.IiD == reply.iItemID && change->SignedCount() == reply.iItemCount && isSameTool;
  });
  if (match == waiting.end()) match = first;  // a refusal, which names no item
  if (match == waiting.end()) return nullptr;
  for (; first != match; ++first) (*first)->isLost = true;
  if (reply.iRet == 0)
    Confirm(*match);
  else
    End(*match);
  return *match;
}

// Compares the bag with its last state, and adds the difference to the balances. What comes or goes beyond the pending
// changes has another cause, such as a gift, and isn't counted.
void BagLedger::OnBagChanged(const std::vector<PropData>& bag) {
  std::map<ItemKey, int> newBag;
  for (const PropData& item : bag) newBag[{item.IiD, item.UID}] += item.Numebr;
  std::map<ItemKey, int> removedCounts = std::move(lastBag);  // below 0: items were added
  for (const auto& [item, count] : newBag) removedCounts[item] -= count;
  for (const auto& [item, removed] : removedCounts) {
    if (removed > 0) {
      int& balance = balances[item];
      const int lowest = -OutgoingCount(item);
      if (balance > lowest) balance = std::max(balance - removed, lowest);
    } else if (removed < 0) {
      const bool isBroken = IsBrokenTool(item);  // first: it looks for the tool in toolsSeen
      const bool isTool = item.uniqueNumber != 0;
      if (isTool) toolsSeen.insert(item);
      if (isBroken) continue;
      const int added = -removed;
      const ItemKey incomingItem{.id = item.id, .uniqueNumber = 0};
      int& balance = balances[incomingItem];
      const int highest = IncomingCount(incomingItem);
      if (balance < highest) balance = std::min(balance + added, highest);
    }
  }
  lastBag = std::move(newBag);
}

// True for a tool that was in the bag before and that the player isn't picking up: it broke, and the server has not
// been told yet.
bool BagLedger::IsBrokenTool(const ItemKey& item) const {
  const auto isOfThisTool = [&](const Ref<Change>& change) { return change->item.UID == item.uniqueNumber; };
  return toolsSeen.contains(item) && std::ranges::none_of(changes, isOfThisTool);
}

int BagLedger::PendingCount(const ItemKey& item, bool isRemoval) const {
  int count = 0;
  for (const auto& change : changes) {
    if (change->IsRemoval() == isRemoval && KeyOf(*change) == item) count += change->item.Numebr;
  }
  return count;
}

// Finds out which lost changes the server has made. A balance above 0 means that items came into the bag without a
// reply, and one below 0 that items went. A balance may fit several lost changes: then the first in the order of
// Change::Kind counts as made, and so the changes are sorted. Whichever is chosen, each item ends up in one place: in
// the bag, on the ground before the hero, or used.
std::vector<Ref<Change>> BagLedger::ResolveLost(const std::vector<PropData>& list) {
  OnBagChanged(list);
  std::vector<Ref<Change>> lost;
  std::ranges::copy_if(changes, std::back_inserter(lost), &Change::isLost);
  std::erase_if(changes, [](const Ref<Change>& change) { return change->isLost; });
  std::ranges::stable_sort(lost, {}, &Change::kind);
  for (const auto& change : lost) {
    int& balance = balances[KeyOf(*change)];
    const int seenCount = change->IsRemoval() ? -balance : balance;
    change->doneCount = std::clamp(seenCount, 0, change->item.Numebr);
    // A used item has had its effect, so it counts as gone even if the server still has it. What the bag then has too
    // many of counts for a lost pick-up of the same item.
    const int settledCount = change->kind == Change::Consume ? change->item.Numebr : change->doneCount;
    balance += change->IsRemoval() ? settledCount : -settledCount;
  }
  // The changes that are still pending can explain no more than this.
  for (auto& [item, balance] : balances) balance = std::clamp(balance, -OutgoingCount(item), IncomingCount(item));
  return lost;
}

// Items that are being moved or earned may come into any slot, and so may those of a lost change.
bool BagLedger::AreSlotsKnown() const {
  return std::ranges::none_of(changes, [](const Ref<Change>& change) {
    return change->isLost || change->kind == Change::Move || change->kind == Change::Earn;
  });
}

int BagLedger::AvailableCount(const PropData& stack) const {
  const ItemKey item{stack.IiD, stack.UID};
  const auto found = balances.find(item);
  const int balance = found == balances.end() ? 0 : found->second;
  // If the balance is above 0 and no incoming item explains that, the server has confirmed a removal, but the bag still
  // shows the removed items.
  const int removedButShown = std::max(balance - IncomingCount(item), 0);
  int available = stack.Numebr - removedButShown;
  // If the balance is below 0, items have left the bag before the reply. So they aren't subtracted a second time.
  int alreadyGone = std::max(-balance, 0);
  for (const auto& change : changes) {
    if (!change->IsRemoval() || KeyOf(*change) != item) continue;
    const int goneOfThisChange = std::min(alreadyGone, change->item.Numebr);
    alreadyGone -= goneOfThisChange;
    if (change->item.Locaposint == stack.Locaposint) available -= change->item.Numebr - goneOfThisChange;
  }
  return std::max(available, 0);
}
