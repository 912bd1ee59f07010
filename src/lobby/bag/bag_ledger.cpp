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

void BagLedger::Answer(const Ref<Change>& change) {
  if (std::erase(changes, change) == 0) return;
  change->made = change->item.Numebr;
  sums[Of(*change)] -= change->Count();
}

Ref<Change> BagLedger::Answer(const Ref<Change>& asked, const TMsgRspGetItem& answer) {
  std::vector<Ref<Change>> open;
  std::ranges::copy_if(changes, std::back_inserter(open), [](const Ref<Change>& change) {
    return !change->isLost &&
           (change->kind == Change::PicksUp || change->kind == Change::Uses || change->kind == Change::ThrowsAway);
  });
  auto first = std::ranges::find(open, asked);
  if (first == open.end()) first = open.begin();
  auto its = std::find_if(first, open.end(), [&](const Ref<Change>& change) {
    const bool isIt = change->item.UID == 0 || answer.lUniqID == 0 || change->item.UID == answer.lUniqID;
    return change->item.IiD == answer.iItemID && change->Count() == answer.iItemCount && isIt;
  });
  if (its == open.end()) its = first;
  if (its == open.end()) return nullptr;
  for (; first != its; ++first) (*first)->isLost = true;
  if (answer.iRet == 0)
    Answer(*its);
  else
    std::erase(changes, *its);
  return *its;
}

void BagLedger::See(const std::vector<PropData>& bag) {
  std::map<Item, int> now;
  for (const PropData& item : bag) now[{item.IiD, item.UID}] += item.Numebr;
  for (const auto& [item, count] : now) seen[item] -= count;
  for (const auto& [item, gone] : seen) {  // more than he has asked for comes of something else
    if (gone < 0 && ComesBack(item)) continue;
    const Item key = gone < 0 ? Item(item.first, 0) : item;
    int& sum = sums[key];
    if (gone < 0) sum = std::max(sum, std::min(sum - gone, Asked(key, false)));
    if (gone > 0) sum = std::min(sum, std::max(sum - gone, -Asked(key, true)));
  }
  seen = std::move(now);
}

bool BagLedger::ComesBack(const Item& tool) {
  if (tool.second == 0 || tools.insert(tool).second) return false;
  return std::ranges::none_of(changes, [&](const auto& change) { return change->item.UID == tool.second; });
}

int BagLedger::Asked(const Item& item, bool takesOut) const {
  int count = 0;
  for (const auto& change : changes) {
    if (change->TakesOut() == takesOut && Of(*change) == item) count += change->item.Numebr;
  }
  return count;
}

// Whatever he had or found lies in the bag now, or before him, or was used. So nothing gets lost and nothing is there
// twice, also where the sum may mean this change or that one.
std::vector<Ref<Change>> BagLedger::Settle(const std::vector<PropData>& list) {
  See(list);
  std::vector<Ref<Change>> lost;
  std::ranges::copy_if(changes, std::back_inserter(lost), &Change::isLost);
  std::erase_if(changes, [](const Ref<Change>& change) { return change->isLost; });
  std::ranges::stable_sort(lost, {}, &Change::kind);
  for (const auto& change : lost) {
    int& sum = sums[Of(*change)];
    change->made = std::clamp(change->TakesOut() ? -sum : sum, 0, change->item.Numebr);
    const int count = change->kind == Change::Uses ? change->item.Numebr : change->made;  // it has had its effect
    sum += change->TakesOut() ? count : -count;
  }
  for (auto& [item, sum] : sums) sum = std::clamp(sum, -Asked(item, true), Asked(item, false));
  return lost;
}

bool BagLedger::IsStill() const {
  return std::ranges::none_of(
      changes, [](const auto& one) { return one->isLost || one->kind == Change::Moves || one->kind == Change::Earns; });
}

int BagLedger::Left(const PropData& stack) const {
  const Item item(stack.IiD, stack.UID);
  const auto found = sums.find(item);
  const int sum = found == sums.end() ? 0 : found->second;
  int gone = std::max(-sum, 0);                                     // of what is asked for below
  int left = stack.Numebr - std::max(sum - Asked(item, false), 0);  // that was answered, and is still seen
  for (const auto& change : changes) {
    if (!change->TakesOut() || Of(*change) != item) continue;
    const int seen = std::min(gone, change->item.Numebr);
    gone -= seen;
    if (change->item.Locaposint == stack.Locaposint) left -= change->item.Numebr - seen;
  }
  return std::max(left, 0);
}
