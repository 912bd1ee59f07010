// The bag, as a player uses it, with the lobby server.
#include <gmock/gmock.h>

#include <numeric>

#include "battle/entity/player.h"
#include "battle/objects/pickups.h"
#include "battle/world/battle_data.h"
#include "battle/world/world_mgr.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/backpack_panel.h"
#include "lobby/shop/shop_module.h"
#include "lobby/weapon_rack/held_weapons.h"
#include "proto/zone.h"
#include "shell/events/battle.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "support/dropped_items.h"
#include "support/lobby_test.h"
#include "support/recorder.h"
#include "support/sample_game.h"
#include "support/screen_rect.h"
#include "support/table_rows.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

using enum E_MSG_ID;
using testing::Contains;
using testing::Not;
using testing::UnorderedElementsAre;

void RegisterBag(LobbyServer& server);  // in the sample server: lets it answer the requests about the bag

namespace {

enum { bread = items::bread, axe = items::axe, seeds = items::wheatSeed, compost = 30205 };
enum { barrel = 70001 };  // a part for weapons

// Texts on the screen.
constexpr const char *tidyUp = "整理", *discard = "丢弃", *use = "使用";

struct BagPlay : LobbyTest {
  ~BagPlay() override { BackPack_Panel::paginat = 1; }  // the next test begins with the first page
  // --- the bag on the server. The client gets it with its next list
  void PutInSlot(int slot, int id, int count) {
    const auto stack = account.bag[slot] = Make<TBagSlot>();
    stack->usIndex = slot;
    stack->iItemID = id;
    stack->iItemCount = count;
    stack->shWear = 100;
  }
  struct AxeState {
    int wear, uid;
  };
  void PutAxeInSlot(int slot, AxeState state) {
    PutInSlot(slot, axe, 1);
    account.bag[slot]->shWear = int16_t(state.wear);
    account.bag[slot]->lUniqID = state.uid;
  }
  int CountAt(int slot) const { return account.bag.contains(slot) ? account.bag.at(slot)->iItemCount : 0; }

  void OpenBag() {
    bag.SendPropAllDataReq();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_BackPack);
    RunFrames();
  }
  // duringLoading: called in each frame until the battle has a hero.
  void EnterBattle(const std::function<void()>& duringLoading = [] {}) {
    bag.SendPropAllDataReq();  // as after a login
    RunFrames();
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching() || !WorldMgr::Get() || !WorldMgr::Get()->EntHost()) {
      duringLoading();
      RunFrame();
    }
    while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
    RunFrames();
    itemsAtBeginning = int(ItemsOnTheGround().size());
  }
  enum BoxPlace { InBagWindow, InShortcutBar };
  static BackPack_Item& Box(int slot, BoxPlace place = InBagWindow) {  // the slot on the screen
    for (BackPack_Item* const box : Node::Find("UIRoot")->GetAllBelow<BackPack_Item>()) {
      if (box->backboxId == slot && box->IsInBagWindow() == (place == InBagWindow)) return *box;
    }
    throw Failure("no box");
  }
  void Drag(int fromSlot, int toSlot) { hand.Drag(Box(fromSlot).GetNode(), dragStart, &Box(toSlot).GetNode()); }
  static constexpr Vector2 dragStart{60, 0};  // pixels: far enough to begin a drag
  // The windows, and the picture of a dragged item, which is no part of a window.
  static std::size_t CountOnScreen() { return Node::Find("UIRoot")->Children().size(); }

  // The connection breaks, and the client connects again and gets a new list of the bag.
  void Reconnect() {
    server.DisconnectAll();
    RunSeconds(0.5);           // until the client is connected again
    bag.SendPropAllDataReq();  // as after each login
    RunSeconds(0.5);
  }

  // --- the battle
  std::vector<const DropItemData*> ItemsOnTheGround() const {  // without those that lay there at the beginning
    std::vector<const DropItemData*> drops;
    WorldMgr::Get()->ForEachEntity([&](const BaseEntity& entity) {
      const auto* const item = dynamic_cast<const ItemPickup*>(&entity);
      if (item && item->dropData) drops.push_back(item->dropData.Get());
    });
    drops.erase(drops.begin(), drops.begin() + itemsAtBeginning);
    return drops;
  }
  int itemsAtBeginning = 0;         // on the ground
  static int CountCarriedItems() {  // as the battle counts them
    int count = 0;
    for (const PropData& item : WorldMgr::Get()->EntHost()->BattleData().GetItemList()) count += item.Numebr;
    return count;
  }

  LobbyAccount& account = server.Account(77);  // the player's
  BackPack_Module& bag = BackPack_Module::GetModule();
  const std::vector<PropData>& items = bag.GetModuleData()._Item;
};

}  // namespace

TEST_F(BagPlay, RequestsARefusedListWhenTheWindowOpens) {
  PutInSlot(0, bread, 5);
  server.On(E_MSG_ID_GET_BAG_LIST, [](LobbyClient& client, const TMsgReqBagList&) {
    client.Refuse(E_MSG_ID_GET_BAG_LIST, E_SVR_RET_DCACHE_SYS_ERROR);
  });
  bag.SendPropAllDataReq();
  RunFrames(10);
  EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 0);
  RegisterBag(server);  // the server sends the list again. By itself, the client would only request it after 15 s
  App_Panel::Instance().ShowWindow(PanelType::WindowID_BackPack);
  RunFrames();
  EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 5);
}

// The player would read its error each time.
TEST_F(BagPlay, DoesNotRequestARefusedListWithEachItemThatIsPickedUp) {
  int requests = 0;
  server.On(E_MSG_ID_GET_BAG_LIST, [&](LobbyClient& client, const TMsgReqBagList&) {
    ++requests;
    client.Refuse(E_MSG_ID_GET_BAG_LIST, E_SVR_RET_DCACHE_SYS_ERROR);
  });
  bag.SendPropAllDataReq();
  RunFrames();
  const int requestsBefore = requests;
  for (int i = 0; i < 3; ++i) {
    bag.PickUp({.Numebr = 1, .IiD = bread});
    RunFrames();
  }
  EXPECT_EQ(requests, requestsBefore);
  RegisterBag(server);  // the server sends the list again
  RunSeconds(20);       // the client requests it after 15 s
  EXPECT_EQ(account.OwnedCount(bread), 3);
}

// Some servers leave out a list that is empty.
TEST_F(BagPlay, TakesAnItemAfterAnEmptyBagWasTidied) {
  server.quirks.sendsEmptyLists = false;
  OpenBag();
  hand.Press(tidyUp);
  bag.PickUp({.Numebr = 1, .IiD = barrel});
  RunFrames(10);
  EXPECT_EQ(account.OwnedCount(barrel), 1);
}

TEST_F(BagPlay, ShowsAPageOfSlotsWithTheShortcutsInTheFirstRow) {
  OpenBag();
  const Node& window = Node::Find("UIRoot")->GetAllBelow<BackPack_Panel>().at(0)->GetNode();
  const auto boxes = window.GetAllBelow<BackPack_Item>();
  EXPECT_EQ(boxes.size(), 24);
  ExpectAllFit(window, boxes);
  const float firstRow = ScreenRectOf(Box(0).GetNode()).min.y;
  for (int slot = 1; slot <= BackPack_Module::shortcutCount; ++slot) {
    const bool isInFirstRow = ScreenRectOf(Box(slot).GetNode()).min.y == firstRow;
    EXPECT_EQ(isInFirstRow, slot < BackPack_Module::shortcutCount) << slot;
  }
}

TEST_F(BagPlay, MovesAnItemToTheSlotWhereItIsDropped) {
  PutInSlot(6, bread, 5);
  PutInSlot(7, seeds, 3);
  OpenBag();
  Drag(6, 2);  // into the shortcut bar
  EXPECT_EQ(CountAt(2), 5);
  EXPECT_EQ(Box(2).Item()->IiD, bread);
  EXPECT_FALSE(Box(6).Item());
  Drag(2, 7);  // they change places
  EXPECT_EQ(CountAt(2), 3);
  EXPECT_EQ(CountAt(7), 5);
}

TEST_F(BagPlay, LetsAWeaponPartChangePlacesWithAnotherItem) {
  PutInSlot(7, bread, 5);
  PutInSlot(8, barrel, 1);
  OpenBag();
  Drag(8, 7);
  EXPECT_EQ(CountAt(8), 5);
  EXPECT_EQ(CountAt(7), 1);
}

TEST_F(BagPlay, ShowsEachSlotOnOnePageWhateverTheLengthOfAPage) {
  constexpr int capacityRow = 2001, boxesPerPageRow = 2002, capacity = 60;
  LoadConfig(TableRow("Global", {{"iID", capacityRow}, {"sParam1", capacity}}) +
             TableRow("Global", {{"iID", boxesPerPageRow}, {"sParam1", 12}}));
  OpenBag();
  std::vector<int> shownSlots;
  for (const char* const page : {"1", "2", "3", "4", "5"}) {
    hand.Press(page, page);
    for (const BackPack_Item* const box : Node::Find("UIRoot")->GetAllBelow<BackPack_Item>()) {
      if (box->IsInBagWindow()) shownSlots.push_back(box->backboxId);
    }
  }
  std::vector<int> allSlots(capacity);
  std::iota(allSlots.begin(), allSlots.end(), 0);
  EXPECT_EQ(shownSlots, allSlots);
}

// What an ad brings into a full bag may lie on a page of its own.
TEST_F(BagPlay, ShowsTheLastPageWhenTheCurrentOneIsGone) {
  constexpr int thirdPage = 48, fourthPage = 72;  // their first slots. The bag itself has 60 slots
  PutInSlot(fourthPage, bread, 1);
  OpenBag();
  hand.Press("4");
  RunFrames();
  EXPECT_NO_THROW(Box(fourthPage));
  account.bag.clear();
  OpenBag();
  EXPECT_NO_THROW(Box(thirdPage));
}

TEST_F(BagPlay, MovesAndTidiesTheItemsOfTheSecondPage) {
  PutInSlot(2, seeds, 3);
  PutInSlot(30, compost, 2);
  OpenBag();
  hand.Press("2", "2");  // the second page, which begins with slot 24
  EXPECT_EQ(Box(30).Item()->IiD, compost);
  Drag(30, 35);
  EXPECT_EQ(CountAt(35), 2);

  server.RefuseNext(E_MSG_ID_BAG_SWAP, E_SVR_RET_BAG_POS_ERROR);
  Drag(35, 24);
  EXPECT_THAT(hand.ReadScreen(), Contains("不能放在这里"));  // "it can't be put here"
  EXPECT_EQ(CountAt(35), 2);
  EXPECT_EQ(Box(35).Item()->IiD, compost);

  hand.Press(tidyUp);  // moves all items to the front, except for the shortcuts
  RunFrames();
  EXPECT_FALSE(Box(35).Item());
  hand.Press("1", "1");  // the first page
  EXPECT_EQ(Box(2).Item()->IiD, seeds);
  EXPECT_EQ(Box(6).Item()->IiD, compost);
}

// Otherwise the player would think that he has watched the ad in vain.
TEST_F(BagPlay, ShowsWhatAnAdHasBroughtIntoTheFullBag) {
  constexpr int capacity = 60, slotOfLastPage = 50;
  constexpr bool hasWatchedAd = true;
  for (int slot = 0; slot < capacity; ++slot) PutAxeInSlot(slot, {.wear = 100, .uid = slot + 1});
  ASSERT_EQ(server.Give(account, {{bread, 2}}, hasWatchedAd), 0);  // 0: no error
  OpenBag();
  hand.Press("3", "3");  // the last page
  EXPECT_EQ(Box(capacity).Item()->IiD, bread);
  Drag(capacity, slotOfLastPage);  // the bread and an axe change places
  EXPECT_EQ(CountAt(slotOfLastPage), 2);
  EXPECT_EQ(Box(slotOfLastPage).Item()->IiD, bread);
  EXPECT_EQ(Box(capacity).Item()->IiD, axe);
}

TEST_F(BagPlay, ShowsAnItemOnceAfterItIsDroppedOnAnUnknownOne) {
  constexpr int unknown = 999999;  // an item that the tables lack
  PutInSlot(6, bread, 5);
  PutInSlot(7, unknown, 1);
  OpenBag();
  Drag(6, 7);
  EXPECT_EQ(CountAt(7), 5);
  EXPECT_EQ(Box(7).Item()->IiD, bread);
  EXPECT_FALSE(Box(6).Item());
  EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 5);
}

TEST_F(BagPlay, MovesNothingIfTheDraggedItemIsGone) {
  PutInSlot(6, bread, 5);
  PutInSlot(7, seeds, 3);
  OpenBag();
  const std::size_t countBefore = CountOnScreen();
  const auto dragBreadToSlot9 = [&](const std::function<void()>& duringDrag) {
    hand.PutFinger(Box(6).GetNode());
    hand.MoveFinger(dragStart);
    duringDrag();
    RunFrames();
    hand.MoveFinger(dragStart, &Box(9).GetNode());
    hand.LiftFinger();
    EXPECT_EQ(CountOnScreen(), countBefore);  // the dragged picture is gone
  };
  dragBreadToSlot9([&] { server.ChangeItems(account, {{seeds, 1}}); });  // another item changes
  EXPECT_EQ(CountAt(9), 5);
  Drag(9, 6);  // back again

  dragBreadToSlot9([&] {
    server.ChangeItems(account, {{bread, -5}});
    server.ChangeItems(account, {{compost, 2}});  // comes into the same slot
  });
  EXPECT_EQ(CountAt(9), 0);
  EXPECT_EQ(CountAt(6), 2);
}

TEST_F(BagPlay, ReturnsADraggedItemWhenItsPageOrWindowCloses) {
  PutInSlot(6, bread, 5);
  OpenBag();
  const std::size_t countBefore = CountOnScreen();
  const auto showPage = [](int page) { CUIFrame::SendNotification(N::Mode_BagItem::UpdateBackPage, page); };
  const std::function<void()> interruptions[] = {
      [&] { showPage(2); },
      [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_BackPack); },
  };
  for (const auto& interrupt : interruptions) {
    hand.PutFinger(Box(6).GetNode());
    hand.MoveFinger(dragStart, &Box(9).GetNode());
    interrupt();
    RunFrames();
    hand.LiftFinger();
    EXPECT_EQ(CountAt(6), 5);
    showPage(1);
    OpenBag();
    EXPECT_EQ(CountOnScreen(), countBefore);  // the dragged picture is gone
    EXPECT_EQ(Box(6).Item()->IiD, bread);
  }
}

TEST_F(BagPlay, KeepsTheWearOfAToolThatIsDiscardedAndPickedUp) {
  PutAxeInSlot(6, {.wear = 40, .uid = 9});
  PutAxeInSlot(7, {.wear = 70, .uid = 10});
  EnterBattle();
  OpenBag();
  hand.Press(Box(6).GetNode());
  EXPECT_THAT(hand.ReadScreen(), Contains("砍树用的工具"));  // "a tool for trees"
  server.ChangeItems(account, {{seeds, 1}});                 // doesn't end the selection
  RunFrames();
  hand.Press(discard);  // also closes the bag, so that the player sees the axe
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_BackPack));
  RunFrames(30);
  EXPECT_FALSE(account.bag.contains(6));
  EXPECT_EQ(account.bag.at(7)->shWear, 70);
  ASSERT_EQ(ItemsOnTheGround().size(), 1u);
  const DropItemData& droppedAxe = *ItemsOnTheGround().back();
  EXPECT_EQ(droppedAxe.Wear, 40);
  EXPECT_EQ(droppedAxe.UID, 9);

  bag.PickUp({.Numebr = 1, .IiD = axe, .Wear = droppedAxe.Wear, .UID = droppedAxe.UID});
  RunFrames();
  // The axe is in slot 6 again, the first one behind the shortcuts.
  EXPECT_EQ(account.bag.at(6)->shWear, 40);
  EXPECT_EQ(account.bag.at(6)->lUniqID, 9);
}

TEST_F(BagPlay, DiscardsNoWeaponThatTheHeroHolds) {
  PutInSlot(0, weapons::pistol, 1);
  OpenBag();
  hand.Press(Box(0).GetNode());
  auto& heldWeapons = HeldWeapons_Module::GetModule().GetModuleData().held;
  for (const bool isHeld : {true, false}) {
    heldWeapons = {isHeld ? weapons::pistol : weapons::rifle};
    hand.Press(discard);
    RunFrames();
    EXPECT_EQ(CountAt(0), isHeld ? 1 : 0);
  }
}

TEST_F(BagPlay, PicksUpADiscardedToolInTheTown) {
  PutAxeInSlot(6, {.wear = 40, .uid = 9});
  bag.SendPropAllDataReq();
  GoToTown();
  bag.Discard(*bag.GetModuleData().At(6));
  RunFrames(10);
  EXPECT_TRUE(account.bag.empty());
  // The axe lies where the hero stands. He has to step up to it before he can pick it up.
  const Vector3 axePlace = MarlGameViewMgr::Get().OwnHeroView()->GetNode().WorldTransform().position;
  hand.WalkTo({axePlace.x, 0, axePlace.z - 4});
  hand.WalkTo(axePlace);
  hand.PressContextButton();
  RunUntil([&] { return !account.bag.empty(); });
  ASSERT_EQ(account.bag.size(), 1u);
  EXPECT_EQ(account.bag.begin()->second->shWear, 40);
}

TEST_F(BagPlay, LeavesAnItemOnTheGroundWhenTheBagIsFull) {
  // A slot holds 99 breads, so each has room for two more. But the bag doesn't divide the four breads that are found.
  for (int slot = 0; slot < 60; ++slot) PutInSlot(slot, bread, 97);
  EnterBattle();
  const int carriedBefore = CountCarriedItems();
  X2MBridge::Post(LMEvent_PropPick{.propData = {.Numebr = 4, .IiD = bread}});
  RunFrames(30);
  EXPECT_EQ(ItemsOnTheGround().size(), 1u);
  EXPECT_EQ(CountCarriedItems(), carriedBefore);
  EXPECT_THAT(hand.ReadScreen(), Contains("背包空间已满，无法拾取"));  // "the bag is full"
}

TEST_F(BagPlay, ShowsTheButtonToEatAtTheSecondPress) {
  PutInSlot(1, bread, 2);
  EnterBattle();
  BackPack_Item& box = Box(1, InShortcutBar);
  hand.Press(box.GetNode());  // only selects the bread
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(use)));
  hand.Press(box.GetNode());
  EXPECT_THAT(hand.ReadScreen(), Contains(use));
  hand.Drag(box.GetNode(), dragStart);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(use)));
}

TEST_F(BagPlay, EatsAlsoIfTheFingerSlipsALittleOnTheButton) {
  PutInSlot(1, bread, 2);
  EnterBattle();
  BackPack_Item& box = Box(1, InShortcutBar);
  for (int press = 0; press < 2; ++press) hand.Press(box.GetNode());  // the second one shows the button
  hand.Drag(hand.Find(use), dragStart);
  RunFrames();
  EXPECT_EQ(CountAt(1), 1);
  hand.Drag(box.GetNode(), dragStart, &Box(2, InShortcutBar).GetNode());  // beside the button, a drag still moves it
  RunFrames();
  EXPECT_EQ(CountAt(2), 1);
}

TEST_F(BagPlay, EatsNoMoreFoodThanThereIs) {
  PutInSlot(1, bread, 2);
  PutInSlot(6, bread, 1);
  EnterBattle();
  const auto eat = [&] {
    while (!testing::Matches(Contains(use))(hand.ReadScreen())) hand.Press(Box(1, InShortcutBar).GetNode());
    hand.Press(use);
    RunSeconds(0.4);  // the bar ignores a second use that comes within 0.35 s
  };
  eat();
  EXPECT_EQ(CountAt(1), 1);
  server.ignoresRequests = true;
  eat();
  EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 1);  // the one in slot 6
  eat();                                                  // slot 1 still shows its last bread, which is eaten already
  server.ignoresRequests = false;
  Reconnect();  // now the server gets to know all meals
  RunFrames();
  EXPECT_EQ(account.OwnedCount(bread), 1);
}

TEST_F(BagPlay, EatsAtOnceWhileTheSlotsAreNotKnown) {
  PutInSlot(1, bread, 2);
  EnterBattle();
  Player& hero = *WorldMgr::Get()->EntHost();
  const int64_t healthBefore = hero.HPMaxValue() / 2;
  hero.SetHPValue(healthBefore);
  server.quirks.maxReplySeconds = 4;
  bag.SendPropTidyReq();  // until the reply, the bread may be in any slot
  for (int press = 0; press < 2; ++press)
    hand.Press(Box(1, InShortcutBar).GetNode());  // the second one shows the button
  hand.Press(use);
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(bread), 2);
  EXPECT_GT(hero.HPValue(), healthBefore);
  RunSeconds(10);
  EXPECT_EQ(account.OwnedCount(bread), 1);
}

TEST_F(BagPlay, EatsTwoDifferentDishesWithinAMoment) {
  PutInSlot(0, bread, 2);
  PutInSlot(1, items::pumpkinSoup, 2);
  EnterBattle();
  for (const int slot : {0, 1}) {
    hand.Press(Box(slot, InShortcutBar).GetNode());
    hand.Press(Box(slot, InShortcutBar).GetNode());  // shows the button
    hand.Press(use);
  }
  RunFrames();
  EXPECT_EQ(CountAt(0), 1);
  EXPECT_EQ(CountAt(1), 1);
}

TEST_F(BagPlay, CountsOnlyMealsThatTheHeroHasEaten) {
  PutInSlot(1, items::pumpkinSoup, 2);
  EnterBattle();
  const Recorder recorder;
  const auto pressUse = [&] {
    while (!testing::Matches(Contains(use))(hand.ReadScreen())) hand.Press(Box(1, InShortcutBar).GetNode());
    Recorder::Take();
    hand.Press(use);
    RunSeconds(0.4);  // the bar ignores a second use that comes within 0.35 s
    return std::ranges::count(Recorder::Take(), "sends TMsgReqReportAchi");  // for the achievement for meals
  };
  EXPECT_EQ(pressUse(), 1);
  EXPECT_EQ(pressUse(), 0);  // the first soup still works, so the second one stays in the bag
  EXPECT_EQ(CountAt(1), 1);
}

TEST_F(BagPlay, WearsAToolThatWasMovedDuringTheRun) {
  PutAxeInSlot(6, {.wear = 10, .uid = 9});
  EnterBattle();
  bag.SendPropSwapReq(6, 3);
  RunFrames();
  Player& hero = *WorldMgr::Get()->EntHost();
  PropData tool = hero.BattleData().GetItemList().front();
  EXPECT_EQ(tool.Locaposint, 6);   // the battle doesn't know the new slot, so the bag goes by the unique number
  for (const int wear : {5, 0}) {  // at 0, the axe breaks
    // The battle does this when the hero fells a tree.
    tool.Wear = int16_t(wear);
    X2MBridge::Post(LMEvent_UpdateItemWear{.Player = Ref(&hero), .PropData = tool});
    hero.BattleData().UpdateItemWear(tool);
    RunFrames();
    if (wear > 0) { EXPECT_EQ(account.bag.at(3)->shWear, wear); }
  }
  EXPECT_TRUE(account.bag.empty());
  EXPECT_TRUE(items.empty());
  EXPECT_TRUE(hero.BattleData().GainedItems().empty());  // the axe isn't loot
}

// In a team, a hero can pick up a tool that a friend has thrown away, and takes it home.
TEST_F(BagPlay, KeepsTheHerosOwnAxeWhenAFriendsAxeBreaks) {
  constexpr int newAxeWear = 100, friendsAxeWear = 5;
  LobbyAccount& friendsAccount = server.Account(78);
  for (LobbyAccount* const owner : {&account, &friendsAccount}) server.ChangeItems(*owner, {{axe, 1}});
  EnterBattle();
  const TBagSlot& friendsAxe = *friendsAccount.bag.begin()->second;
  bag.PickUp({.Numebr = 1, .IiD = axe, .Wear = friendsAxeWear, .UID = friendsAxe.lUniqID});
  RunFrames();
  ASSERT_EQ(account.bag.size(), 2u);
  PropData brokenAxe = *std::ranges::find(items, friendsAxeWear, &PropData::Wear);
  brokenAxe.Wear = 0;
  X2MBridge::Post(LMEvent_UpdateItemWear{.Player = Ref(WorldMgr::Get()->EntHost()), .PropData = brokenAxe});
  RunFrames();
  ASSERT_EQ(account.bag.size(), 1u);
  EXPECT_EQ(account.bag.begin()->second->shWear, newAxeWear);
}

TEST_F(BagPlay, StartsARunWithTheNewestBag) {
  PutInSlot(1, bread, 2);
  EnterBattle([&] { server.ChangeItems(account, {{bread, 1}}); });  // one bread more in each frame
  EXPECT_GT(CountAt(1), 2);
  EXPECT_EQ(CountCarriedItems(), CountAt(1));
  server.ChangeItems(account, {{bread, 3}});
  RunFrames();
  EXPECT_EQ(CountCarriedItems(), CountAt(1));
}

TEST_F(BagPlay, CarriesNoMoreItemsWhenTheServerMovesThem) {
  PutInSlot(1, bread, 5);
  EnterBattle();
  const auto notifyCounts = [&](const std::vector<std::pair<int, int>>& counts) {  // the new ones, by slot
    const auto group = Make<TChangeTypeInfo>();
    group->usType = NotifyType_Item;
    for (const auto& [slot, count] : counts) {
      const auto item = Make<TChangeItem>();
      item->usIndex = slot;
      item->iID = bread;
      item->iChangeCnt = count - CountAt(slot);
      item->iCurCnt = count;
      group->astChangeItemlist.push_back(item);
      PutInSlot(slot, bread, count);
    }
    const auto notification = Make<TMsgChangeNotify>();
    notification->astChangeTypeList = {group};
    server.Push(account.uin, E_MSG_ID_CHANGE_NOTIFY, *notification);
    RunFrames();
  };
  notifyCounts({{6, 5}, {1, 0}});
  EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 5);
  EXPECT_EQ(CountCarriedItems(), 5);
  notifyCounts({{6, 0}, {1, 7}});  // adds two
  EXPECT_EQ(CountCarriedItems(), 7);
}

// The windows and the tasks show this number. It must not jump back and forth between the reply and the notification.
TEST_F(BagPlay, CountsARemovalOnceInEachFrame) {
  for (const bool notifiesAfterReply : {false, true}) {
    SCOPED_TRACE(notifiesAfterReply);
    server.quirks.notifiesAfterReply = notifiesAfterReply;
    PutInSlot(1, bread, 5);
    bag.SendPropAllDataReq();
    RunFrames();
    bag.Consume({.Numebr = 2, .Locaposint = 1, .IiD = bread});
    for (int frame = 0; frame < 10; ++frame) {
      EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 3) << frame;
      RunFrame();
    }
    EXPECT_EQ(CountAt(1), 3);
  }
}

TEST_F(BagPlay, MatchesEachReplyToItsRemoval) {
  PutInSlot(1, bread, 5);
  PutInSlot(2, bread, 4);
  EnterBattle();
  bag.Consume({.Numebr = 1, .Locaposint = 1, .IiD = bread});
  bag.Discard(*bag.GetModuleData().At(2));
  bag.PickUp({.Numebr = 1, .IiD = bread});
  EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 4);  // 5 - 1, before any reply
  RunFrames(30);
  ASSERT_EQ(ItemsOnTheGround().size(), 1u);
  EXPECT_EQ(ItemsOnTheGround().back()->ItemCout, 4);
  EXPECT_EQ(CountAt(1), 5 - 1 + 1);
  EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 5 - 1 + 1);
}

// The server grants a weapon as a change of what the player has. The hero gets it in his hand, so there must be a hero.
TEST_F(BagPlay, GivesAGrantedWeaponWhenTheTownIsReady) {
  const auto item = Make<TChangeItem>();
  item->iID = weapons::shotgun;
  const auto group = Make<TChangeTypeInfo>();
  group->usType = NotifyType_EquipmentAdd;
  group->astChangeItemlist = {item};
  const auto notification = Make<TMsgChangeNotify>();
  notification->astChangeTypeList = {group};
  bag.SendPropAllDataReq();
  RunFrames();
  server.Push(account.uin, E_MSG_ID_CHANGE_NOTIFY, *notification);  // there is no town yet
  RunFrames();
  GoToTown();
  const auto& held = HeldWeapons_Module::GetModule().GetModuleData();
  EXPECT_EQ(std::ranges::count(held.held, weapons::shotgun), 1);
  EXPECT_TRUE(held.pendingGrants.empty());
}

// The hero may be in another room by then, or the run may be over. So the items don't fall to the ground.
TEST_F(BagPlay, PutsAnItemIntoTheBagThoughItsRequestWasLost) {
  PutInSlot(1, bread, 5);
  EnterBattle();
  server.DamageNextReply(E_MSG_ID_CHANGE_ITEM_NUM);  // the item has come, but its reply is unreadable
  bag.PickUp({.Numebr = 1, .IiD = bread});
  RunFrames();
  server.ignoresRequests = true;
  bag.PickUp({.Numebr = 2, .IiD = bread});
  RunFrames();
  server.ignoresRequests = false;
  Reconnect();
  EXPECT_EQ(CountAt(1), 5 + 1 + 2);
  EXPECT_EQ(CountCarriedItems(), CountAt(1));
  EXPECT_TRUE(ItemsOnTheGround().empty());
}

TEST_F(BagPlay, DropsAnItemAgainWhenThreeRequestsForItAreLost) {
  EnterBattle();
  const auto ignoreRequest = [&] { server.IgnoreNext(E_MSG_ID_CHANGE_ITEM_NUM); };
  ignoreRequest();
  bag.PickUp({.Numebr = 2, .IiD = bread});
  RunFrames();
  for (int lostRequests = 1; lostRequests < 3; ++lostRequests) {
    EXPECT_TRUE(ItemsOnTheGround().empty());
    ignoreRequest();
    Reconnect();
  }
  Reconnect();
  EXPECT_TRUE(account.bag.empty());
  ASSERT_EQ(ItemsOnTheGround().size(), 1u);
  EXPECT_EQ(ItemsOnTheGround().back()->ItemCout, 2);
}

TEST_F(BagPlay, DropsAnItemAgainWhenTheServerRefusesIt) {
  EnterBattle();
  server.RefuseNext(E_MSG_ID_CHANGE_ITEM_NUM, E_SVR_RET_BAG_ITEM_FULL);
  bag.PickUp({.Numebr = 2, .IiD = bread});
  RunFrames(30);
  EXPECT_THAT(hand.ReadScreen(), Contains("背包已满"));  // the server's "the bag is full"
  ASSERT_EQ(ItemsOnTheGround().size(), 1u);
  EXPECT_EQ(ItemsOnTheGround().back()->ItemCout, 2);
}

TEST_F(BagPlay, RequestsAnItemAgainWhenTheRefusalIsLost) {
  PutInSlot(1, bread, 5);
  EnterBattle();
  server.RefuseNext(E_MSG_ID_CHANGE_ITEM_NUM, E_SVR_RET_BAG_ITEM_FULL);
  server.DamageNextReply(E_MSG_ID_CHANGE_ITEM_NUM);
  bag.PickUp({.Numebr = 2, .IiD = bread});
  bag.PickUp({.Numebr = 1, .IiD = bread});  // its notification looks like one for the first request
  RunFrames();
  Reconnect();
  EXPECT_EQ(CountAt(1), 5 + 1 + 2);
  EXPECT_TRUE(ItemsOnTheGround().empty());
}

TEST_F(BagPlay, RequestsAnItemAgainWhenTheServerForgetsTheRequest) {
  PutInSlot(1, bread, 5);
  EnterBattle();
  server.IgnoreNext(E_MSG_ID_CHANGE_ITEM_NUM);
  bag.PickUp({.Numebr = 1, .IiD = axe, .Wear = 40});
  bag.Discard(*bag.GetModuleData().At(1));  // waits until the pick-up has ended
  RunSeconds(untilRefreshed);
  ASSERT_EQ(account.bag.size(), 1u);
  EXPECT_EQ(account.bag.begin()->second->iItemID, axe);
  ASSERT_EQ(ItemsOnTheGround().size(), 1u);
  EXPECT_EQ(ItemsOnTheGround().back()->ItemId, bread);
}

TEST_F(BagPlay, TellsAnEarnedItemFromOneThatIsPickedUp) {
  EnterBattle();
  server.IgnoreNext(E_MSG_ID_CHANGE_ITEM_NUM);
  bag.SendChangeItemReq({{.Numebr = 1, .IiD = barrel}}, OrginType::Battle);
  bag.PickUp({.Numebr = 1, .IiD = barrel});  // waits until the earned one has come. The server ignores it
  RunSeconds(untilRefreshed);
  EXPECT_EQ(account.OwnedCount(barrel), 2);  // the earned one, and the other one, which is requested again
}

// The replies to both requests are lost.
TEST_F(BagPlay, TellsABoughtItemFromOneThatIsPickedUp) {
  constexpr int beans = 10;       // an item
  constexpr int twoBreads = 301;  // an offer of the shop
  Shop_Module& shop = Shop_Module::GetModule();
  shop.Refresh();
  EnterBattle();
  server.ChangeItems(account, {{beans, 100}});
  RunFrames();
  server.dropsReplies = true;
  shop.SendBuySaleItemReq(*shop.Find(twoBreads));
  bag.PickUp({.Numebr = 1, .IiD = bread});
  RunFrames();
  server.dropsReplies = false;
  Reconnect();
  RunSeconds(untilRefreshed);
  EXPECT_EQ(account.OwnedCount(bread), 2 + 1);
}

// Whether the server gets the requests or not: what the player has done counts after the next entry, once.
TEST_F(BagPlay, KeepsADiscardedItemInOnePlaceWhenTheConnectionEnds) {
  for (bool* const fault : {&server.ignoresRequests, &server.dropsReplies}) {
    SCOPED_TRACE(fault == &server.dropsReplies ? "the replies are lost" : "the requests are lost");
    account.bag.clear();
    PutInSlot(1, bread, 5);
    PutAxeInSlot(6, {.wear = 40, .uid = 9});
    PutAxeInSlot(7, {.wear = 70, .uid = 10});
    EnterBattle();
    *fault = true;
    for (const int slot : {1, 6, 7}) bag.Discard(*bag.GetModuleData().At(slot));
    constexpr int foundAxeWear = 90;
    bag.PickUp({.Numebr = 1, .IiD = axe, .Wear = foundAxeWear});
    RunFrames();
    *fault = false;
    Reconnect();
    RunFrames();  // the pick-up is only requested when the things are thrown away
    ASSERT_EQ(account.bag.size(), 1u);
    EXPECT_EQ(account.bag.begin()->second->shWear, foundAxeWear);
    std::vector<int> wearOnTheGround;
    for (const DropItemData* const item : ItemsOnTheGround()) wearOnTheGround.push_back(item->Wear);
    constexpr int breadsWear = 100;  // bread doesn't wear out
    EXPECT_THAT(wearOnTheGround, UnorderedElementsAre(breadsWear, 40, 70));

    ASSERT_EQ(items.size(), 1u);
    const auto carried = WorldMgr::Get()->EntHost()->BattleData().GetItemList();
    ASSERT_EQ(carried.size(), 1u);
    EXPECT_EQ(carried[0].UID, items[0].UID);
  }
}

// The connection breaks, and the reply to a gift is lost. Before the client notices, the player throws the rest away.
TEST_F(BagPlay, DropsOnlyWhatHasLeftTheBagAfterALostReply) {
  PutInSlot(1, bread, 30);
  EnterBattle();
  server.dropsReplies = true;
  server.ChangeItems(account, {{bread, -1}});  // the gift
  RunFrames();
  server.dropsReplies = false;
  server.ignoresRequests = true;
  bag.Discard(*bag.GetModuleData().At(1));
  RunFrames();
  server.ignoresRequests = false;
  Reconnect();
  int countOnTheGround = 0;
  for (const DropItemData* const item : ItemsOnTheGround()) countOnTheGround += item->ItemCout;
  EXPECT_LE(CountAt(1) + countOnTheGround, 30);
}

// The server gives a new axe its number, so the client can't tell it from the used one by that.
TEST_F(BagPlay, PicksUpANewAxeAndAUsedOneThoughTheServerForgetsTheFirst) {
  for (const bool isNewOneFirst : {true, false}) {
    account.bag.clear();
    EnterBattle();
    const PropData newAxe{.Numebr = 1, .IiD = axe}, usedAxe{.Numebr = 1, .IiD = axe, .Wear = 40, .UID = 9};
    server.IgnoreNext(E_MSG_ID_CHANGE_ITEM_NUM);
    bag.PickUp(isNewOneFirst ? newAxe : usedAxe);
    bag.PickUp(isNewOneFirst ? usedAxe : newAxe);
    RunSeconds(2 * untilRefreshed);
    EXPECT_EQ(account.OwnedCount(axe), 2) << isNewOneFirst;
  }
}

// Requests to use, move or discard an item name its slot. The client can't know the slots until the server has let the
// bread and the axe change places.
TEST_F(BagPlay, DelaysRequestsForASlotWhileItemsMove) {
  PutInSlot(1, bread, 50);
  PutInSlot(2, seeds, 3);
  PutAxeInSlot(6, {.wear = 10, .uid = 9});
  EnterBattle();
  bag.SendPropSwapReq(1, 6);                                                            // the bread and the axe
  bag.UpdateItemWear({.Numebr = 1, .Locaposint = 6, .IiD = axe, .Wear = 0, .UID = 9});  // it breaks
  const PropData movedSeeds = *bag.GetModuleData().At(2);
  bag.Move(movedSeeds, 9);
  bag.Consume({.Numebr = 1, .Locaposint = 1, .IiD = bread});
  bag.Discard(movedSeeds);
  EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 49);
  RunFrames(10);
  ASSERT_EQ(account.bag.size(), 1u);
  EXPECT_EQ(CountAt(6), 49);
  EXPECT_EQ(items[0].Numebr, 49);
  EXPECT_EQ(ItemsOnTheGround().back()->ItemId, seeds);
}

TEST_F(BagPlay, DiscardsTheAxeThatWasMovedAndNotTheOneInItsPlace) {
  PutAxeInSlot(6, {.wear = 40, .uid = 9});
  PutAxeInSlot(7, {.wear = 70, .uid = 10});
  EnterBattle();
  const PropData movedAxe = *bag.GetModuleData().At(6);
  bag.Move(movedAxe, 7);  // they change places
  bag.Discard(movedAxe);
  RunFrames(30);
  ASSERT_EQ(account.bag.size(), 1u);
  EXPECT_EQ(account.bag.begin()->second->lUniqID, 10);
  ASSERT_EQ(ItemsOnTheGround().size(), 1u);
  EXPECT_EQ(ItemsOnTheGround().back()->UID, 9);
}

TEST_F(BagPlay, PutsTheHerosOwnToolBackIntoTheBag) {
  PutAxeInSlot(6, {.wear = 60, .uid = 9});
  EnterBattle();
  bag.Discard(*bag.GetModuleData().At(6));
  RunFrames(10);
  EXPECT_TRUE(account.bag.empty());
  Player& hero = *WorldMgr::Get()->EntHost();
  X2MBridge::Post(LMEvent_PropPick{.propData = {.Numebr = 1, .IiD = axe, .Wear = 60, .UID = 9}});
  RunFrames(10);
  ASSERT_EQ(account.bag.size(), 1u);
  EXPECT_EQ(account.bag.begin()->second->shWear, 60);
  EXPECT_TRUE(hero.BattleData().GetOutItemList().empty());
  ASSERT_EQ(hero.BattleData().GetItemList().size(), 1u);
  EXPECT_TRUE(hero.BattleData().GainedItems().empty());  // the axe isn't loot
}

// The reply comes while the run loads. So the seeds fall down in the run, and the hero can take them there. If they
// also counted as loot already, he would bring home twice as many.
TEST_F(BagPlay, CountsSeedsOnceThatWereThrownAwayJustBeforeARun) {
  PutInSlot(6, seeds, 3);
  bag.SendPropAllDataReq();
  GoToTown();
  bag.Discard(*bag.GetModuleData().At(6));
  bag.OnWorldDestroyed();  // the town ends. In tests, a run loads in a frame, so this makes the time longer
  RunFrames(10);
  EnterBattle();
  RunSeconds(3);  // until the hero can take them
  EXPECT_EQ(CountOnGround(seeds), 3);
  EXPECT_TRUE(WorldMgr::Get()->EntHost()->BattleData().GetOutItemList().empty());
}
