// Random evenings with the bag: the player picks items up, earns them, throws them away, moves and eats them.
// Meanwhile, replies are late, lost, refused or damaged, the server forgets requests, and the connection ends. When all
// this is over, each item must be in one place, once. Each number is the seed of another evening, which is always the
// same:
//   BAG_EVENINGS=1-200 build/debug/tests/test_lobby --gtest_filter=RandomBag.*
#include <gtest/gtest.h>

#include <array>
#include <cstdlib>
#include <map>
#include <random>

#include "app/lobby/login.h"
#include "app/town_login.h"
#include "core/config/save_local_data.h"
#include "lobby/bag/backpack_module.h"
#include "support/bad_link.h"
#include "support/dropped_items.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"

using enum E_MSG_ID;

namespace {

class BagEvening {
 public:
  explicit BagEvening(int seed) : random(unsigned(seed)) {
    RegisterFeatures(server);
    SaveLocalData::DeleteKey("dorn_vok_account_number");  // forgets the accounts of earlier tests
    TownLogin{}.Run(server, hand, [this] { player.RunFrame(); });
    account = &AccountOf(server, "player_1");
    server.quirks = RandomQuirks(random);
  }

  void Play(int steps) {
    for (; steps > 0; --steps) {
      if (RandomBelow(6) == 0) CauseFault();
      DoRandomAction();
      player.RunSeconds(RandomBelow(5) / 10.0);
      if (RandomBelow(10) == 0) Wait(untilRequestEnds);
    }
    // The connection is sound again, but some of the faults above may only happen now, one after the other.
    link.delay = server.quirks.maxReplySeconds = 0;
    Wait(10 * untilRequestEnds);
  }

  void ExpectEachItemOnce() {
    EXPECT_EQ(ClientsBag(), ServersBag());
    for (const int item : {axe, bread}) {
      const int inBag = account->OwnedCount(item);
      const int left = inBag + CountOnGround(item);
      EXPECT_LE(left, received[item]) << item << " was doubled";
      EXPECT_GE(left, received[item] - eaten[item]) << item << " was lost";
      EXPECT_EQ(bag.GetModuleData().GetItemCount(item), inBag) << "some are still being taken out";
    }
  }

 private:
  // Bread comes in packs. The player eats less than a pack in an evening. So a lost pack can't be taken for eaten
  // bread, and a doubled one can't make up for it.
  enum { axe = items::axe, bread = items::bread, packOfBread = 10 };

  int RandomBelow(int limit) { return int(random() % unsigned(limit)); }

  static constexpr double untilRequestEnds = 80;  // s. Without a reply, a request ends after 75 s
  // The player presses OK whenever the client asks whether to connect again.
  void Wait(double seconds) {
    constexpr double frameLength = 0.5;  // s: long frames make the test fast
    for (; seconds > 0; seconds -= frameLength) {
      player.RunFrame(frameLength);
      const bool isQuestionOpen = App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel);
      if (isQuestionOpen) hand.Press("确定");  // OK
    }
  }

  // The requests for rewards only suffer from the connection. RandomRewards has the other faults for them.
  void CauseFault() {
    constexpr E_MSG_ID changes[] = {E_MSG_ID_CHANGE_ITEM_NUM, E_MSG_ID_BAG_SWAP, E_MSG_ID_BAG_TIDY};
    const E_MSG_ID change = changes[RandomBelow(int(std::size(changes)))];
    switch (RandomBelow(6)) {
      case 0: return server.RefuseNext(change, E_SVR_RET_FAILED);
      case 1: return server.DamageNextReply(change);
      case 2: return server.IgnoreNext(change);
      case 3: return server.IgnoreNext(E_MSG_ID_GET_BAG_LIST);
      case 4: return link.Die();
      default: link.delay = RandomBelow(2) ? RandomBelow(25) : 0;  // s
    }
  }

  // The player buys nothing. If the server forgot an item that he has picked up, and sold him an equal one at the same
  // time, the client could not tell which of the two has come.
  void DoRandomAction() {
    const auto& stacks = bag.GetModuleData()._Item;
    if (stacks.empty()) return bag.PickUp(NewItem());
    const PropData stack = stacks[std::size_t(RandomBelow(int(stacks.size())))];
    const int slot = RandomBelow(20);
    switch (RandomBelow(10)) {
      case 0: return bag.SendPropTidyReq();
      case 1: return bag.SendPropSwapReq(stack.Locaposint, slot);
      case 2: return bag.Move(stack, slot);
      case 3: return bag.SendPropAllDataReq();
      case 4: return bag.SendChangeItemReq({NewItem()}, OrginType::Battle);  // a reward
      case 5: return Eat();
      case 6:
      case 7: bag.Discard(stack); return;
      default: bag.PickUp(NewItem());
    }
  }
  PropData NewItem() {
    const int item = RandomBelow(2) ? axe : bread;
    const int count = item == bread ? packOfBread : 1;
    received[item] += count;
    return {.Numebr = count, .IiD = item};
  }
  void Eat() {
    if (bag.GetModuleData().GetItemCount(bread) == 0 || eaten[bread] == packOfBread - 1) return;
    ++eaten[bread];
    bag.Consume({.Numebr = 1, .IiD = bread});
  }

  using Slots = std::map<int, std::array<int64_t, 3>>;  // by slot: the item, its count and its unique number
  Slots ServersBag() const {
    Slots slots;
    for (const auto& [index, slot] : account->bag) slots[index] = {slot->iItemID, slot->iItemCount, slot->lUniqID};
    return slots;
  }
  Slots ClientsBag() const {
    Slots slots;
    for (const PropData& stack : bag.GetModuleData()._Item)
      slots[stack.Locaposint] = {stack.IiD, stack.Numebr, stack.UID};
    return slots;
  }

  std::minstd_rand random;
  LobbyServer server;
  BadLink link{server};
  LobbyPlayer player{link.port, 0, [this] { link.PollUntilIdle(); }};
  Hand hand{[this] { player.RunFrame(); }};
  LobbyAccount* account = nullptr;
  BackPack_Module& bag = BackPack_Module::GetModule();
  std::map<int, int> received, eaten;  // by item: how many the player has got, and how many he has tried to eat
};

}  // namespace

TEST(RandomBag, KeepsEachItemInOnePlaceWhateverGetsLost) {
  int first = 1, last = 25;
  const char* const range = std::getenv("BAG_EVENINGS");  // such as "1-200" or "7"
  if (range && std::sscanf(range, "%d-%d", &first, &last) == 1) last = first;
  for (int seed = first; seed <= last && !HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    BagEvening evening(seed);
    constexpr int steps = 100;
    evening.Play(steps);
    evening.ExpectEachItemOnce();
  }
}
