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
class LedgerPlay {
 public:
  // newsFollow: the notification about a changed slot comes after the reply; false: before it.
  LedgerPlay(unsigned number, bool newsFollow) : random(number), notifiesAfterReply(newsFollow) {}

  void Play(int steps) {
    for (; steps > 0; --steps) {
      switch (RandomBelow(8)) {
        case 0: PickUp(); break;
        case 1: ThrowAway(); break;
        case 2: Earn(); break;
        case 3:
          requests.emplace_back([this] { replies.emplace_back([this, list = bag] { HandleBagList(list); }); });
          break;
        case 4: nextFault = RandomBelow(3) == 0 ? Fault(RandomBelow(4)) : nextFault; break;
        case 5: DeliverNext(replies); break;
        default: DeliverNext(requests);
      }
      if (RandomBelow(40) == 0) DeliverAll();
      if (RandomBelow(40) == 0) Disconnect();
    }
    DeliverAll();
  }
  std::map<int, int> AllItems() const {  // in the bag and on the ground: ids and counts
    std::map<int, int> there = onGround;
    for (const PropData& item : bag) there[item.IiD] += item.Numebr;
    return there;
  }
  std::map<int, int> found;  // all that the player has ever got: ids and counts

 private:
  using MessageQueue = std::deque<std::function<void()>>;
  enum Fault {
    NoFault,
    IgnoresRequest,
    RefusesRequest,
    DamagesReply
  };  // what happens to the next request or its reply
  int RandomBelow(int below) { return int(random() % unsigned(below)); }
  static void DeliverNext(MessageQueue& wire) {
    if (wire.empty()) return;
    const auto next = wire.front();
    wire.pop_front();
    next();
  }

  // --- the player

  void PickUp() {
    if (!ledger.AreSlotsKnown()) return;
    const int item = RandomBelow(2) ? axe : barrel, count = item == axe ? 1 : 1 + RandomBelow(3);
    found[item] += count;
    SendRequest(ledger.Begin(Change::PickUp, {.Numebr = count, .IiD = item}));
  }
  void ThrowAway() {
    if (!ledger.AreSlotsKnown() || clientBag.empty()) return;
    PropData item = clientBag[std::size_t(RandomBelow(int(clientBag.size())))];
    item.Numebr = ledger.AvailableCount(item);
    if (item.Numebr > 0) SendRequest(ledger.Begin(Change::Discard, item));
  }
  void SendRequest(const Ref<Change>& change) {
    pendingChanges.push_back(change);
    requests.emplace_back([=, this] { HandleRequest(*change); });
  }
  void Earn() {  // or buy
    if (earning || !pendingChanges.empty() || !unreadableChanges.empty()) return;
    earning = ledger.Begin(Change::Earn, {.Numebr = 1, .IiD = axe});
    requests.emplace_back([this] {
      ++found[axe];
      Give(axe, 1, 0);
      SendReply([this] { ledger.Confirm(std::exchange(earning, nullptr)); });
    });
  }

  // Messages from the server: a notification, a list of the whole bag, and the reply to a change.
  void HandleBagChange(const std::vector<PropData>& items) { ledger.OnBagChanged(clientBag = items); }
  void HandleBagList(const std::vector<PropData>& list) {
    clientBag = list;
    for (const auto& change : ledger.ResolveLost(list)) DropRest(*change);
  }
  void DropRest(const Change& change) {  // what didn't get into the bag, or was thrown away
    if (change.kind == Change::PickUp) onGround[change.item.IiD] += change.item.Numebr - change.doneCount;
    if (change.kind == Change::Discard) onGround[change.item.IiD] += change.doneCount;
  }
  void HandleReply(const TMsgRspGetItem& answer) {
    const Ref change = ledger.HandleReply(pendingChanges.front(), answer);  // each reply goes to the oldest request
    pendingChanges.pop_front();
    if (change) DropRest(*change);
  }

  void HandleDamagedReply() {  // an unreadable reply: only its request is known
    unreadableChanges.push_back(pendingChanges.front());
    pendingChanges.pop_front();
  }

  // All messages arrive. Requests without a reply are lost by then.
  void DeliverAll() {
    while (!requests.empty() || !replies.empty()) DeliverNext(requests), DeliverNext(replies);
    LoseMessages();
  }
  void Disconnect() {  // the connection ends. Some requests have arrived
    for (int count = RandomBelow(4); count > 0; --count) DeliverNext(requests);
    LoseMessages();
  }
  void LoseMessages() {
    requests.clear(), replies.clear(), hasIgnoredRequest = false;
    if (earning) pendingChanges.push_back(std::exchange(earning, nullptr));
    for (auto* const open : {&unreadableChanges, &pendingChanges}) {
      for (const auto& change : std::exchange(*open, {})) change->isLost = true;
    }
    HandleBagList(bag);
  }

  // --- the server

  void HandleRequest(const Change& change) {
    const Fault spoilt = std::exchange(nextFault, NoFault);
    if (spoilt == IgnoresRequest) return void(hasIgnoredRequest = true);
    const auto answer = Make<TMsgRspGetItem>();
    if ((spoilt == RefusesRequest && !hasIgnoredRequest) || !Has(change)) {
      answer->iRet = 1;
      return void(replies.emplace_back([=, this] { HandleReply(*answer); }));
    }
    answer->iItemID = change.item.IiD;
    answer->iItemCount = change.SignedCount();
    answer->lUniqID = change.item.UID;
    Give(change.item.IiD, change.SignedCount(), change.item.UID);
    SendReply([=, this] { spoilt == DamagesReply ? HandleDamagedReply() : HandleReply(*answer); });
  }
  bool Has(const Change& change) const {
    return !change.IsRemoval() || std::ranges::any_of(bag, [&](const PropData& item) {
      return item.IiD == change.item.IiD && item.UID == change.item.UID && item.Numebr >= change.item.Numebr;
    });
  }
  void SendReply(const std::function<void()>& answer) {
    if (notifiesAfterReply) replies.push_back(answer);
    replies.emplace_back([this, now = bag] { HandleBagChange(now); });
    if (!notifiesAfterReply) replies.push_back(answer);
  }
  void Give(int id, int count, int64_t uid) {
    auto place = std::ranges::find_if(
        bag, [&](const PropData& item) { return item.IiD == id && item.UID == uid && (id != axe || uid != 0); });
    if (place == bag.end())
      place = bag.insert(place, {.Locaposint = lastPlace++, .IiD = id, .UID = id == axe ? ++lastToolId : 0});
    place->Numebr += count;
    std::erase_if(bag, [](const PropData& item) { return item.Numebr == 0; });
  }

  std::minstd_rand random;
  const bool notifiesAfterReply;
  Fault nextFault = NoFault;
  bool hasIgnoredRequest = false;        // a request without a reply. A refusal now would be taken for its reply
  std::vector<PropData> bag, clientBag;  // as the server keeps it, and as the client last saw it
  std::map<int, int> onGround;           // on the ground: ids and counts
  int lastPlace = 0, lastToolId = 0;     // the last slot and the last unique number that the server gave
  MessageQueue requests, replies;        // messages that have not arrived yet
  std::deque<Ref<Change>> pendingChanges,
      unreadableChanges;  // changes that wait for their reply; whose reply was unreadable
  Ref<Change> earning;    // null: no item is being earned
  BagLedger ledger;
};

}  // namespace

TEST(BagLedger, KeepsEachItemInOnePlaceWhateverGetsLost) {
  for (unsigned number = 0; number < 500; ++number) {
    SCOPED_TRACE(number);
    LedgerPlay day(number / 2, number % 2);
    day.Play(200);
    ASSERT_EQ(day.AllItems(), day.found);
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
