// The ledger alone, without a client: the tests play a server that keeps the bag, and the messages between the two.
#include "lobby/bag/bag_ledger.h"

#include <gmock/gmock.h>

#include <deque>
#include <functional>
#include <map>
#include <random>

#include "proto/bag.h"

using Change = BagLedger::Change;

namespace {

enum { barrel = 70001, axe = 30301 };

// A player picks up, throws away and earns items, while replies are lost or late, and requests are refused. In the end,
// each item must be in the bag or on the ground, once.
class Day {
 public:
  // newsFollow: the notification about a changed slot comes after the reply; false: before it.
  Day(unsigned number, bool newsFollow) : random(number), newsFollow(newsFollow) {}

  void Pass(int steps) {
    for (; steps > 0; --steps) {
      switch (Draw(8)) {
        case 0: PickUp(); break;
        case 1: ThrowAway(); break;
        case 2: Earn(); break;
        case 3: requests.emplace_back([this] { answers.emplace_back([this, list = bag] { Take(list); }); }); break;
        case 4: spoils = Draw(3) == 0 ? Spoils(Draw(4)) : spoils; break;
        case 5: Next(answers); break;
        default: Next(requests);
      }
      if (Draw(40) == 0) Wait();
      if (Draw(40) == 0) Die();
    }
    Wait();
  }
  std::map<int, int> There() const {  // in the bag and on the ground: ids and counts
    std::map<int, int> there = lying;
    for (const PropData& item : bag) there[item.IiD] += item.Numebr;
    return there;
  }
  std::map<int, int> found;  // all that the player has ever got: ids and counts

 private:
  using Wire = std::deque<std::function<void()>>;
  enum Spoils { Nothing, Forgets, Refuses, Damages };  // what happens to the next request or its reply
  int Draw(int below) { return int(random() % unsigned(below)); }
  static void Next(Wire& wire) {
    if (wire.empty()) return;
    const auto next = wire.front();
    wire.pop_front();
    next();
  }

  // --- the player

  void PickUp() {
    if (!ledger.AreSlotsKnown()) return;
    const int item = Draw(2) ? axe : barrel, count = item == axe ? 1 : 1 + Draw(3);
    found[item] += count;
    Ask(ledger.Begin(Change::PickUp, {.Numebr = count, .IiD = item}));
  }
  void ThrowAway() {
    if (!ledger.AreSlotsKnown() || seen.empty()) return;
    PropData item = seen[std::size_t(Draw(int(seen.size())))];
    item.Numebr = ledger.AvailableCount(item);
    if (item.Numebr > 0) Ask(ledger.Begin(Change::Discard, item));
  }
  void Ask(const Ref<Change>& change) {
    asked.push_back(change);
    requests.emplace_back([=, this] { Do(*change); });
  }
  void Earn() {  // or buy
    if (earning || !asked.empty() || !unread.empty()) return;
    earning = ledger.Begin(Change::Earn, {.Numebr = 1, .IiD = axe});
    requests.emplace_back([this] {
      ++found[axe];
      Give(axe, 1, 0);
      Tell([this] { ledger.Confirm(std::exchange(earning, nullptr)); });
    });
  }

  // Messages from the server: a notification, a list of the whole bag, and the reply to a change.
  void See(const std::vector<PropData>& items) { ledger.OnBagChanged(seen = items); }
  void Take(const std::vector<PropData>& list) {
    seen = list;
    for (const auto& change : ledger.ResolveLost(list)) LayDown(*change);
  }
  void LayDown(const Change& change) {  // what didn't get into the bag, or was thrown away
    if (change.kind == Change::PickUp) lying[change.item.IiD] += change.item.Numebr - change.doneCount;
    if (change.kind == Change::Discard) lying[change.item.IiD] += change.doneCount;
  }
  void Hear(const TMsgRspGetItem& answer) {
    const Ref change = ledger.HandleReply(asked.front(), answer);  // each reply goes to the oldest request
    asked.pop_front();
    if (change) LayDown(*change);
  }

  void HearNonsense() {  // an unreadable reply: only its request is known
    unread.push_back(asked.front());
    asked.pop_front();
  }

  // All messages arrive. Requests without a reply are lost by then.
  void Wait() {
    while (!requests.empty() || !answers.empty()) Next(requests), Next(answers);
    Lose();
  }
  void Die() {  // the connection ends. Some requests have arrived
    for (int count = Draw(4); count > 0; --count) Next(requests);
    Lose();
  }
  void Lose() {
    requests.clear(), answers.clear(), hasForgotten = false;
    if (earning) asked.push_back(std::exchange(earning, nullptr));
    for (auto* const open : {&unread, &asked}) {
      for (const auto& change : std::exchange(*open, {})) change->isLost = true;
    }
    Take(bag);
  }

  // --- the server

  void Do(const Change& change) {
    const Spoils spoilt = std::exchange(spoils, Nothing);
    if (spoilt == Forgets) return void(hasForgotten = true);
    const auto answer = Make<TMsgRspGetItem>();
    if ((spoilt == Refuses && !hasForgotten) || !Has(change)) {
      answer->iRet = 1;
      return void(answers.emplace_back([=, this] { Hear(*answer); }));
    }
    answer->iItemID = change.item.IiD;
    answer->iItemCount = change.SignedCount();
    answer->lUniqID = change.item.UID;
    Give(change.item.IiD, change.SignedCount(), change.item.UID);
    Tell([=, this] { spoilt == Damages ? HearNonsense() : Hear(*answer); });
  }
  bool Has(const Change& change) const {
    return !change.IsRemoval() || std::ranges::any_of(bag, [&](const PropData& item) {
      return item.IiD == change.item.IiD && item.UID == change.item.UID && item.Numebr >= change.item.Numebr;
    });
  }
  void Tell(const std::function<void()>& answer) {
    if (newsFollow) answers.push_back(answer);
    answers.emplace_back([this, now = bag] { See(now); });
    if (!newsFollow) answers.push_back(answer);
  }
  void Give(int id, int count, int64_t uid) {
    auto place = std::ranges::find_if(
        bag, [&](const PropData& item) { return item.IiD == id && item.UID == uid && (id != axe || uid != 0); });
    if (place == bag.end())
      place = bag.insert(place, {.Locaposint = lastPlace++, .IiD = id, .UID = id == axe ? ++lastTool : 0});
    place->Numebr += count;
    std::erase_if(bag, [](const PropData& item) { return item.Numebr == 0; });
  }

  std::minstd_rand random;
  const bool newsFollow;
  Spoils spoils = Nothing;
  bool hasForgotten = false;              // a request without a reply. A refusal now would be taken for its reply
  std::vector<PropData> bag, seen;        // as the server keeps it, and as the client last saw it
  std::map<int, int> lying;               // on the ground: ids and counts
  int lastPlace = 0, lastTool = 0;        // the last slot and the last unique number that the server gave
  Wire requests, answers;                 // messages that have not arrived yet
  std::deque<Ref<Change>> asked, unread;  // changes that wait for their reply; whose reply was unreadable
  Ref<Change> earning;                    // null: no item is being earned
  BagLedger ledger;
};

}  // namespace

TEST(BagLedger, KeepsEachItemInOnePlaceWhateverGetsLost) {
  for (unsigned number = 0; number < 500; ++number) {
    SCOPED_TRACE(number);
    Day day(number / 2, number % 2);
    day.Pass(200);
    ASSERT_EQ(day.There(), day.found);
  }
}

TEST(BagLedger, CountsARemovalOnceWhetherReplyOrNotificationComesFirst) {
  BagLedger ledger;
  const auto lie = [](int count) { return PropData{.Numebr = count, .IiD = barrel}; };
  ledger.OnBagChanged({lie(5)});
  const auto used = ledger.Begin(Change::Consume, lie(2));
  EXPECT_EQ(ledger.AvailableCount(lie(5)), 3);
  ledger.OnBagChanged({lie(3)});
  EXPECT_EQ(ledger.AvailableCount(lie(3)), 3);
  ledger.Confirm(used);
  EXPECT_EQ(ledger.AvailableCount(lie(3)), 3);

  ledger.Confirm(ledger.Begin(Change::Discard, lie(3)));
  EXPECT_EQ(ledger.AvailableCount(lie(3)), 0);
  ledger.OnBagChanged({});
  ledger.OnBagChanged({lie(4)});  // bought
  EXPECT_EQ(ledger.AvailableCount(lie(4)), 4);
}

TEST(BagLedger, LearnsFromTheListWhetherAPriceWasPaid) {
  BagLedger ledger;
  const auto lie = [](int count) { return PropData{.Numebr = count, .IiD = barrel}; };
  for (const bool isPaid : {true, false}) {
    ledger.OnBagChanged({lie(5)});
    const auto price = ledger.Begin(Change::Consume, lie(2));
    price->isLost = true;
    EXPECT_FALSE(ledger.AreSlotsKnown());
    EXPECT_EQ(ledger.ResolveLost({lie(isPaid ? 3 : 5)}).size(), 1u);
    EXPECT_EQ(price->doneCount, isPaid ? 2 : 0);
  }
}

TEST(BagLedger, TellsABrokenToolThatReturnsFromOneThatIsPickedUp) {
  BagLedger ledger;
  const PropData broken{.Numebr = 1, .IiD = axe, .UID = 7};
  ledger.OnBagChanged({broken});
  ledger.OnBagChanged({});
  for (const bool isHis : {false, true}) {
    const auto found = ledger.Begin(Change::PickUp, {.Numebr = 1, .IiD = axe, .UID = isHis ? 7 : 0});
    found->isLost = true;
    EXPECT_EQ(ledger.ResolveLost({broken}).size(), 1u);
    EXPECT_EQ(found->doneCount, isHis);
    ledger.OnBagChanged({});
  }
}
