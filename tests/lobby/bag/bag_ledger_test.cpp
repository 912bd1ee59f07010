// The ledger alone, which has the changes of the bag that the client has requested and the server has not confirmed.
// There is no client: the tests play a server that keeps the bag, and the messages between the two.
#include "lobby/bag/bag_ledger.h"

#include <gmock/gmock.h>

#include <deque>
#include <functional>
#include <map>
#include <random>

#include "proto/bag.h"

using Change = BagLedger::Change;

namespace {

enum { barrel = 70001, axe = 30301 };  // items. Each axe is a tool of its own, and barrels form stacks

// A player picks up, throws away and earns items, while replies are lost or late, and requests are refused. In the end,
// each item must be in the bag or on the ground, once.
class LedgerPlay {
 public:
  // notifiesAfterReply: the notification about a changed slot comes after the reply; false: before it.
  LedgerPlay(unsigned seed, bool notifiesAfterReply) : random(seed), notifiesAfterReply(notifiesAfterReply) {}

  void Play(int steps) {
    for (; steps > 0; --steps) {
      switch (RandomBelow(8)) {
        case 0: PickUp(); break;
        case 1: ThrowAway(); break;
        case 2: Earn(); break;
        case 3: RequestBagList(); break;
        case 4:
          if (RandomBelow(3) == 0) nextFault = Fault(RandomBelow(4));
          break;
        case 5: DeliverNext(replies); break;
        default: DeliverNext(requests);
      }
      if (RandomBelow(40) == 0) DeliverAllAndReconnect();
      if (RandomBelow(40) == 0) Disconnect();
    }
    DeliverAllAndReconnect();
  }
  std::map<int, int> CountItems() const {  // in the bag and on the ground: ids and counts
    std::map<int, int> counts = onGround;
    for (const PropData& item : bag) counts[item.IiD] += item.Numebr;
    return counts;
  }
  std::map<int, int> received;  // all that the player has ever got: ids and counts

 private:
  using MessageQueue = std::deque<std::function<void()>>;
  enum Fault { NoFault, IgnoresRequest, RefusesRequest, DamagesReply };
  int RandomBelow(int limit) { return int(random() % unsigned(limit)); }
  static void DeliverNext(MessageQueue& queue) {
    if (queue.empty()) return;
    const auto handleMessage = queue.front();
    queue.pop_front();
    handleMessage();
  }

  // --- the player

  // These two name a slot in their requests. So they wait while the client can't know what is in which slot.
  void PickUp() {
    if (!ledger.AreSlotsKnown()) return;
    const int item = RandomBelow(2) ? axe : barrel, count = item == axe ? 1 : 1 + RandomBelow(3);
    received[item] += count;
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
  void RequestBagList() {
    requests.emplace_back([this] { replies.emplace_back([this, list = bag] { HandleBagList(list); }); });
  }
  // Earns or buys an axe. This request waits for all others, and they for it: until it has ended, AreSlotsKnown() is
  // false.
  void Earn() {
    if (earning || !pendingChanges.empty() || !unreadableChanges.empty()) return;
    earning = ledger.Begin(Change::Earn, {.Numebr = 1, .IiD = axe});
    requests.emplace_back([this] {
      const Fault fault = std::exchange(nextFault, NoFault);
      if (fault == IgnoresRequest) return;
      if (fault != RefusesRequest) {
        ++received[axe];
        ChangeBag(axe, 1, 0);
      }
      SendReply([this, fault] {
        const auto change = std::exchange(earning, nullptr);
        if (fault == NoFault) return ledger.Confirm(change);
        change->isLost = true;
        RequestBagList();
      });
    });
  }

  // --- messages from the server

  void HandleNotification(const std::vector<PropData>& newBag) {
    clientBag = newBag;
    ledger.OnBagChanged(newBag);
  }
  void HandleBagList(const std::vector<PropData>& list) {
    clientBag = list;
    for (const auto& change : ledger.ResolveLost(list)) DropRest(*change);
  }
  void DropRest(const Change& change) {  // what didn't get into the bag, or was thrown away
    if (change.kind == Change::PickUp) onGround[change.item.IiD] += change.item.Numebr - change.doneCount;
    if (change.kind == Change::Discard) onGround[change.item.IiD] += change.doneCount;
  }
  void HandleReply(const TMsgRspGetItem& reply) {
    const Ref change = ledger.HandleReply(pendingChanges.front(), reply);  // each reply goes to the oldest request
    pendingChanges.pop_front();
    if (change) DropRest(*change);
  }
  void HandleDamagedReply() {  // an unreadable reply: only its request is known
    unreadableChanges.push_back(pendingChanges.front());
    pendingChanges.pop_front();
  }

  // --- the connection

  void DeliverAllAndReconnect() {  // only a new connection ends ignored requests
    while (!requests.empty() || !replies.empty()) {
      DeliverNext(requests);
      DeliverNext(replies);
    }
    Reconnect();
  }
  void Disconnect() {  // some requests have arrived, but no more replies come
    for (int count = RandomBelow(4); count > 0; --count) DeliverNext(requests);
    Reconnect();
  }
  // Messages on their way are lost, and so are the changes without a reply. The client gets a new list of the bag.
  void Reconnect() {
    requests.clear();
    replies.clear();
    hasIgnoredRequest = false;
    if (earning) pendingChanges.push_back(std::exchange(earning, nullptr));
    for (auto* const withoutReply : {&unreadableChanges, &pendingChanges}) {
      for (const auto& change : std::exchange(*withoutReply, {})) change->isLost = true;
    }
    HandleBagList(bag);
  }

  // --- the server

  void HandleRequest(const Change& change) {
    const Fault fault = std::exchange(nextFault, NoFault);
    if (fault == IgnoresRequest) {
      hasIgnoredRequest = true;
      return;
    }
    const auto reply = Make<TMsgRspGetItem>();
    if ((fault == RefusesRequest && !hasIgnoredRequest) || !CanMake(change)) {
      constexpr int refused = 1;  // any error code
      reply->iRet = refused;
      replies.emplace_back([=, this] { HandleReply(*reply); });
      return;
    }
    reply->iItemID = change.item.IiD;
    reply->iItemCount = change.SignedCount();
    reply->lUniqID = change.item.UID;
    ChangeBag(change.item.IiD, change.SignedCount(), change.item.UID);
    SendReply([=, this] { fault == DamagesReply ? HandleDamagedReply() : HandleReply(*reply); });
  }
  bool CanMake(const Change& change) const {  // false: the bag doesn't have the items to remove
    return !change.IsRemoval() || std::ranges::any_of(bag, [&](const PropData& item) {
      return item.IiD == change.item.IiD && item.UID == change.item.UID && item.Numebr >= change.item.Numebr;
    });
  }
  void SendReply(const std::function<void()>& handleReply) {  // and the notification
    if (notifiesAfterReply) replies.push_back(handleReply);
    replies.emplace_back([this, newBag = bag] { HandleNotification(newBag); });
    if (!notifiesAfterReply) replies.push_back(handleReply);
  }
  // Changes the count of a stack by `count`, which may be below 0. A tool without a unique number is new: it gets a
  // number and a slot of its own.
  void ChangeBag(int id, int count, int64_t uid) {
    const bool isNewTool = id == axe && uid == 0;
    auto stack = std::ranges::find_if(
        bag, [&](const PropData& item) { return item.IiD == id && item.UID == uid && !isNewTool; });
    if (stack == bag.end())
      stack = bag.insert(stack, {.Locaposint = nextSlot++, .IiD = id, .UID = id == axe ? ++lastToolId : 0});
    stack->Numebr += count;
    std::erase_if(bag, [](const PropData& item) { return item.Numebr == 0; });
  }

  std::minstd_rand random;
  const bool notifiesAfterReply;
  Fault nextFault = NoFault;  // what happens to the next request or its reply
  // On this connection. If true, the server refuses only what the bag can't do: the client would take a refusal for the
  // missing reply, and in rare cases, the player would have an item twice.
  bool hasIgnoredRequest = false;
  std::vector<PropData> bag, clientBag;       // as the server keeps it, and as the client last saw it
  std::map<int, int> onGround;                // ids and counts
  int nextSlot = 0, lastToolId = 0;           // the slots and unique numbers that the server gives
  MessageQueue requests, replies;             // messages that have not arrived yet
  std::deque<Ref<Change>> pendingChanges;     // wait for their replies
  std::deque<Ref<Change>> unreadableChanges;  // have got an unreadable reply
  Ref<Change> earning;                        // null: no item is being earned
  BagLedger ledger;
};

}  // namespace

TEST(BagLedger, KeepsEachItemInOnePlaceWhateverGetsLost) {
  constexpr int steps = 200;
  for (unsigned seed = 0; seed < 250; ++seed) {
    for (const bool notifiesAfterReply : {false, true}) {
      SCOPED_TRACE(testing::Message() << "seed " << seed << (notifiesAfterReply ? ", notifies late" : ""));
      LedgerPlay game(seed, notifiesAfterReply);
      game.Play(steps);
      ASSERT_EQ(game.CountItems(), game.received);
    }
  }
}

static PropData Barrels(int count) { return {.Numebr = count, .IiD = barrel}; }

TEST(BagLedger, CountsARemovalOnceWhetherReplyOrNotificationComesFirst) {
  BagLedger ledger;
  ledger.OnBagChanged({Barrels(5)});
  const auto payment = ledger.Begin(Change::Consume, Barrels(2));
  EXPECT_EQ(ledger.AvailableCount(Barrels(5)), 3);  // of the 5 in the stack
  ledger.OnBagChanged({Barrels(3)});                // the notification
  EXPECT_EQ(ledger.AvailableCount(Barrels(3)), 3);
  ledger.Confirm(payment);  // the reply
  EXPECT_EQ(ledger.AvailableCount(Barrels(3)), 3);

  ledger.Confirm(ledger.Begin(Change::Discard, Barrels(3)));  // this time, the reply comes first
  EXPECT_EQ(ledger.AvailableCount(Barrels(3)), 0);
  ledger.OnBagChanged({});
  ledger.OnBagChanged({Barrels(4)});  // bought
  EXPECT_EQ(ledger.AvailableCount(Barrels(4)), 4);
}

TEST(BagLedger, LearnsFromTheListWhetherAPriceWasPaid) {
  BagLedger ledger;
  for (const bool isPaid : {true, false}) {
    ledger.OnBagChanged({Barrels(5)});
    const auto price = ledger.Begin(Change::Consume, Barrels(2));
    price->isLost = true;  // as the bag notes when no reply comes
    EXPECT_FALSE(ledger.AreSlotsKnown());
    EXPECT_EQ(ledger.ResolveLost({Barrels(isPaid ? 3 : 5)}).size(), 1u);
    EXPECT_EQ(price->doneCount, isPaid ? 2 : 0);
  }
}

// The server learns only at the end of a run that a tool has broken. Until then, its lists still have the tool. The
// same unique number can also come back if the player has thrown the tool away, and picks it up again.
TEST(BagLedger, TellsABrokenToolThatReturnsFromOneThatIsPickedUp) {
  BagLedger ledger;
  constexpr int uniqueNumber = 7;
  const PropData brokenAxe{.Numebr = 1, .IiD = axe, .UID = uniqueNumber};
  ledger.OnBagChanged({brokenAxe});
  ledger.OnBagChanged({});  // it broke, but the server's list below still has it
  for (const bool picksUpThisAxe : {false, true}) {
    const auto pickUp =
        ledger.Begin(Change::PickUp, {.Numebr = 1, .IiD = axe, .UID = picksUpThisAxe ? uniqueNumber : 0});
    pickUp->isLost = true;
    EXPECT_EQ(ledger.ResolveLost({brokenAxe}).size(), 1u);
    EXPECT_EQ(pickUp->doneCount, picksUpThisAxe ? 1 : 0);
    ledger.OnBagChanged({});
  }
}
