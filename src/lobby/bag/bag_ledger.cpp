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

// The connection gives each reply to the oldest request. If the server has forgotten that one, the reply is about a
// later request: the first that has its item and count. The changes before that one have got no reply, and count as
// lost.
Ref<Change> BagLedger::HandleReply(const Ref<Change>& asked, const TMsgRspGetItem& reply) {
  std::vector<Ref<Change>> open;
  std::ranges::copy_if(changes, std::back_inserter(open), [](const Ref<Change>& change) {
    return !change->isLost &&
           (change->kind == Change::PickUp || change->kind == Change::Consume || change->kind == Change::Discard);
  });
  auto first = std::ranges::find(open, asked);
  if (first == open.end()) first = open.begin();
  auto match = std::find_if(first, open.end(), [&](const Ref<Change>& change) {
    const bool isSameTool = change->item.UID == 0 || reply.lUniqID == 0 || change->item.UID == reply.lUniqID;
    return change->item.IiD == reply.iItemID && change->SignedCount() == reply.iItemCount && isSameTool;
  });
  if (match == open.end()) match = first;  // a refusal, which names no item
  if (match == open.end()) return nullptr;
  for (; first != match; ++first) (*first)->isLost = true;
  if (reply.iRet == 0)
    Confirm(*match);
  else
    std::erase(changes, *match);
  return *match;
}

// Compares the bag with its last state, and adds the difference to the balances. What comes or goes beyond the pending
// changes has another cause, such as a gift, and isn't counted.
void BagLedger::OnBagChanged(const std::vector<PropData>& bag) {
  std::map<ItemKey, int> now;
  for (const PropData& item : bag) now[{item.IiD, item.UID}] += item.Numebr;
  for (const auto& [item, count] : now) lastBag[item] -= count;
  for (const auto& [item, gone] : lastBag) {  // how many have gone since then. Below 0: they have come
    if (gone < 0 && IsBrokenTool(item)) continue;
    const ItemKey key = gone < 0 ? ItemKey(item.first, 0) : item;
    int& balance = balances[key];
    if (gone < 0) balance = std::max(balance, std::min(balance - gone, PendingCount(key, false)));
    if (gone > 0) balance = std::min(balance, std::max(balance - gone, -PendingCount(key, true)));
  }
  lastBag = std::move(now);
}

// True for a tool that was in the bag before and that the player isn't picking up: it broke, and the server has not
// been told yet.
bool BagLedger::IsBrokenTool(const ItemKey& tool) {
  if (tool.second == 0 || toolsSeen.insert(tool).second) return false;
  return std::ranges::none_of(changes, [&](const auto& change) { return change->item.UID == tool.second; });
}

int BagLedger::PendingCount(const ItemKey& item, bool takesOut) const {
  int count = 0;
  for (const auto& change : changes) {
    if (change->IsRemoval() == takesOut && KeyOf(*change) == item) count += change->item.Numebr;
  }
  return count;
}

// A balance may fit several lost changes. Whichever is chosen, each item ends up in one place: in the bag, on the
// ground before the hero, or used.
std::vector<Ref<Change>> BagLedger::ResolveLost(const std::vector<PropData>& list) {
  OnBagChanged(list);
  std::vector<Ref<Change>> lost;
  std::ranges::copy_if(changes, std::back_inserter(lost), &Change::isLost);
  std::erase_if(changes, [](const Ref<Change>& change) { return change->isLost; });
  std::ranges::stable_sort(lost, {}, &Change::kind);
  for (const auto& change : lost) {
    int& balance = balances[KeyOf(*change)];
    change->doneCount = std::clamp(change->IsRemoval() ? -balance : balance, 0, change->item.Numebr);
    // A used item has had its effect, so it counts as gone even if the server still has it. What the bag then has too
    // many of counts for a lost pick-up of the same item.
    const int count = change->kind == Change::Consume ? change->item.Numebr : change->doneCount;
    balance += change->IsRemoval() ? count : -count;
  }
  for (auto& [item, balance] : balances)
    balance = std::clamp(balance, -PendingCount(item, true), PendingCount(item, false));
  return lost;
}

bool BagLedger::AreSlotsKnown() const {
  return std::ranges::none_of(
      changes, [](const auto& one) { return one->isLost || one->kind == Change::Move || one->kind == Change::Earn; });
}

int BagLedger::AvailableCount(const PropData& stack) const {
  const ItemKey item(stack.IiD, stack.UID);
  const auto found = balances.find(item);
  const int balance = found == balances.end() ? 0 : found->second;
  // A balance above 0 that no incoming item explains: the server has confirmed a removal, but the bag still shows the
  // items.
  int left = stack.Numebr - std::max(balance - PendingCount(item, false), 0);
  int gone = std::max(-balance, 0);  // these have left the bag already, so they aren't subtracted again
  for (const auto& change : changes) {
    if (!change->IsRemoval() || KeyOf(*change) != item) continue;
    const int seen = std::min(gone, change->item.Numebr);
    gone -= seen;
    if (change->item.Locaposint == stack.Locaposint) left -= change->item.Numebr - seen;
  }
  return std::max(left, 0);
}
