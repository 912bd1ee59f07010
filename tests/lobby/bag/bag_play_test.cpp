// The bag, as a player uses it, with the lobby server.
#include <gmock/gmock.h>

#include "battle/entity/player.h"
#include "battle/objects/pickups.h"
#include "battle/world/battle_data.h"
#include "battle/world/world_mgr.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/backpack_panel.h"
#include "lobby/bag/shortcut_bar.h"
#include "lobby/shop/shop_module.h"
#include "lobby/weapon_rack/held_weapons.h"
#include "proto/zone.h"
#include "shell/events/battle.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "support/lobby_test.h"
#include "support/screen_rect.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/framework/windows.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

using enum E_MSG_ID;
using testing::Contains;
using testing::Not;
using testing::UnorderedElementsAre;

namespace {

enum { bread = 30101, seeds = 1001, compost = 30205, barrel = 70001, axe = 30301 };

struct BarWindow : CPanelBase {  // replaces the window of a run
  BarWindow() { letsPointerThrough = true; }
  Child<ShortcutBar> Shortcut{this, "Shortcut"};
  void OnFill() override { Shortcut->Fill(); }
};

struct BagPlay : LobbyTest {
  BagPlay() {
    Windows windows;
    windows.Add<BarWindow>("Battle_Control", "Battle/Battle_Panel", {N::Mode_BagItem::UpdateDataDes});
  }
  void PutInSlot(int slot, int id, int count, int wear = 100, int uid = 0) {
    const auto made = account.bag[slot] = Make<TBagSlot>();
    made->usIndex = slot;
    made->iItemID = id;
    made->iItemCount = count;
    made->shWear = int16_t(wear);
    made->lUniqID = uid;
  }
  void Open() {
    bag.SendPropAllDataReq();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_BackPack);
    RunFrames();
  }
  void EnterBattle(const std::function<void()>& meanwhile = [] {}) {
    bag.SendPropAllDataReq();
    RunFrames();
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching() || !WorldMgr::Get() || !WorldMgr::Get()->EntHost()) {
      meanwhile();
      RunFrame();
    }
    while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
    RunFrames();
  }
  static BackPack_Item& Box(int slot, bool inWindow = true) {
    for (BackPack_Item* const box : Node::Find("UIRoot")->GetAllBelow<BackPack_Item>()) {
      if (box->backboxId == slot && box->isShortcutOrBox == inWindow) return *box;
    }
    throw Failure("no box");
  }
  void Drag(int from, int to) { hand.Drag(Box(from).GetNode(), {60, 0}, &Box(to).GetNode()); }
  int CountAt(int slot) const { return account.bag.contains(slot) ? account.bag.at(slot)->iItemCount : 0; }
  static std::vector<const DropItemData*> DroppedItems() {
    std::vector<const DropItemData*> drops;
    WorldMgr::Get()->ForEachEntity([&](const BaseEntity& entity) {
      const auto* const item = dynamic_cast<const CGameObjFoodEntity4001*>(&entity);
      if (item && item->dropData) drops.push_back(item->dropData.Get());
    });
    return drops;
  }

  static int CountCarried() {  // the number of items that the run counts
    int count = 0;
    for (const PropData& item : WorldMgr::Get()->EntHost()->BattleData().GetItemList()) count += item.Numebr;
    return count;
  }

  LobbyAccount& account = server.Account(77);
  BackPack_Module& bag = BackPack_Module::GetModule();
  const std::vector<PropData>& items = bag.GetModuleData()._Item;
};

}  // namespace

TEST_F(BagPlay, RequestsARefusedListWhenTheWindowOpens) {
  PutInSlot(0, bread, 5);
  server.RefuseNext(E_MSG_ID_GET_BAG_LIST, E_SVR_RET_FAILED);
  bag.SendPropAllDataReq();
  RunFrames();
  EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 0);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_BackPack);
  RunFrames();
  EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 5);
}

// Some servers leave out a list that is empty.
TEST_F(BagPlay, TakesAnItemAfterAnEmptyBagWasTidied) {
  server.On(E_MSG_ID_GET_BAG_LIST, [](LobbyClient& client, const TMsgReqBagList&) {
    client.SendReply(E_MSG_ID_GET_BAG_LIST, TMsgRspBagList());
  });
  server.On(E_MSG_ID_BAG_TIDY,
            [](LobbyClient& client, const TMsgReqTidyBag&) { client.SendReply(E_MSG_ID_BAG_TIDY, TMsgRspTidyBag()); });
  Open();
  hand.Press("整理");
  bag.PickUp({.Numebr = 1, .IiD = barrel});
  RunFrames(10);
  EXPECT_EQ(account.OwnedCount(barrel), 1);
}

TEST_F(BagPlay, ShowsAllSlotsWithTheShortcutsInTheFirstRow) {
  Open();
  const Node& window = Node::Find("UIRoot")->GetAllBelow<BackPack_Panel>().at(0)->GetNode();
  const auto boxes = window.GetAllBelow<BackPack_Item>();
  EXPECT_EQ(boxes.size(), 24);  // one page
  ExpectAllFit(window, boxes);
  const float row = ScreenRectOf(Box(0).GetNode()).min.y;
  for (int slot = 1; slot <= BackPack_Module::shortcutCount; ++slot) {
    EXPECT_EQ(ScreenRectOf(Box(slot).GetNode()).min.y == row, slot < BackPack_Module::shortcutCount) << slot;
  }
}

TEST_F(BagPlay, MovesAnItemToTheSlotWhereItIsDropped) {
  PutInSlot(6, bread, 5);
  PutInSlot(7, seeds, 3);
  PutInSlot(8, barrel, 1);
  PutInSlot(30, compost, 2);
  Open();
  Drag(6, 2);  // into the shortcut bar
  EXPECT_EQ(CountAt(2), 5);
  EXPECT_EQ(Box(2).Item()->IiD, bread);
  EXPECT_FALSE(Box(6).Item());
  Drag(2, 7);  // they change places
  EXPECT_EQ(CountAt(2), 3);
  EXPECT_EQ(CountAt(7), 5);
  Drag(8, 7);  // a large item stays in its slot
  EXPECT_EQ(CountAt(8), 1);

  hand.Press("2", "2");
  EXPECT_EQ(Box(30).Item()->IiD, compost);
  Drag(30, 35);
  EXPECT_EQ(CountAt(35), 2);

  server.RefuseNext(E_MSG_ID_BAG_SWAP, E_SVR_RET_BAG_POS_ERROR);
  Drag(35, 24);
  EXPECT_THAT(hand.ReadScreen(), Contains("不能放在这里"));
  EXPECT_EQ(CountAt(35), 2);
  EXPECT_EQ(Box(35).Item()->IiD, compost);

  hand.Press("整理");
  EXPECT_EQ(Box(35).Item(), std::nullopt);
  hand.Press("1", "1");
  EXPECT_EQ(Box(2).Item()->IiD, seeds);
}

TEST_F(BagPlay, ShowsAnItemOnceAfterItIsDroppedOnAnUnknownOne) {
  constexpr int gone = 999999;
  PutInSlot(6, bread, 5);
  PutInSlot(7, gone, 1);
  Open();
  Drag(6, 7);
  EXPECT_EQ(CountAt(7), 5);
  EXPECT_EQ(Box(7).Item()->IiD, bread);
  EXPECT_FALSE(Box(6).Item());
  EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 5);
}

TEST_F(BagPlay, MovesNothingIfTheDraggedItemIsGone) {
  PutInSlot(6, bread, 5);
  PutInSlot(7, seeds, 3);
  Open();
  const std::size_t inFront = Node::Find("UIRoot")->Children().size();
  for (const bool isStillThere : {true, false}) {
    hand.PutFinger(Box(6).GetNode());
    hand.MoveFinger({60, 0});
    if (isStillThere) {
      server.ChangeItems(account, {{seeds, 1}});
    } else {
      server.ChangeItems(account, {{bread, -5}});
    }
    RunFrames();
    hand.MoveFinger({60, 0}, &Box(9).GetNode());
    hand.LiftFinger();
    EXPECT_EQ(Node::Find("UIRoot")->Children().size(), inFront);
    if (!isStillThere) break;
    EXPECT_EQ(CountAt(9), 5);
    Drag(9, 6);
  }
  EXPECT_EQ(CountAt(9), 0);
}

TEST_F(BagPlay, ReturnsADraggedItemWhenItsPageOrWindowCloses) {
  PutInSlot(6, bread, 5);
  Open();
  const std::size_t inFront = Node::Find("UIRoot")->Children().size();
  const std::function<void()> ends[] = {
      [] { CUIFrame::SendNotification(N::Mode_BagItem::UpdateBackPage, 2); },
      [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_BackPack); },
  };
  for (const auto& end : ends) {
    hand.PutFinger(Box(6).GetNode());
    hand.MoveFinger({60, 0}, &Box(9).GetNode());
    end();
    RunFrames();
    hand.LiftFinger();
    EXPECT_EQ(CountAt(6), 5);
    CUIFrame::SendNotification(N::Mode_BagItem::UpdateBackPage, 1);
    Open();
    EXPECT_EQ(Node::Find("UIRoot")->Children().size(), inFront);
    EXPECT_EQ(Box(6).Item()->IiD, bread);
  }
}

TEST_F(BagPlay, DropsADiscardedToolBeforeTheHeroWhoCanPickItUpAgain) {
  PutInSlot(6, axe, 1, 40, 9);
  PutInSlot(7, axe, 1, 70, 10);
  PutInSlot(8, bread, 95);
  EnterBattle();
  const std::size_t before = DroppedItems().size();
  Open();
  hand.Press(Box(6).GetNode());
  EXPECT_THAT(hand.ReadScreen(), Contains("砍树用的工具"));
  server.ChangeItems(account, {{seeds, 1}});  // the other axe keeps its wear
  RunFrames();
  hand.Press("丢弃");
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_BackPack));
  RunFrames(30);
  EXPECT_FALSE(account.bag.contains(6));
  EXPECT_EQ(account.bag.at(7)->shWear, 70);
  ASSERT_EQ(DroppedItems().size(), before + 1);
  const DropItemData& drop = *DroppedItems().back();
  EXPECT_EQ(drop.Wear, 40);
  EXPECT_EQ(drop.UID, 9);

  bag.PickUp({.Numebr = drop.ItemCout, .IiD = drop.ItemId, .Wear = drop.Wear, .UID = drop.UID});
  RunFrames();
  EXPECT_EQ(account.bag.at(6)->shWear, 40);
  EXPECT_EQ(account.bag.at(6)->lUniqID, 9);
}

TEST_F(BagPlay, PicksUpADiscardedToolInTheTown) {
  PutInSlot(6, axe, 1, 40, 9);
  bag.SendPropAllDataReq();
  player.EnterTown();
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
  RunSeconds(4);
  bag.Discard(*bag.GetModuleData().At(6));
  RunFrames(10);
  EXPECT_TRUE(account.bag.empty());
  const Vector3 place = MarlGameViewMgr::Get().OwnHeroView()->GetNode().WorldTransform().position;
  hand.WalkTo({place.x, 0, place.z - 4});
  hand.WalkTo(place);
  hand.PressContextButton();
  RunFrames(100);
  ASSERT_EQ(account.bag.size(), 1u);
  EXPECT_EQ(account.bag.begin()->second->shWear, 40);
}

TEST_F(BagPlay, LeavesAnItemOnTheGroundWhenTheBagIsFull) {
  for (int slot = 0; slot < 60; ++slot) PutInSlot(slot, bread, 97);  // of 99
  EnterBattle();
  const std::size_t before = DroppedItems().size();
  const int had = CountCarried();
  X2MBridge::Post(LMEvent_PropPick{.propData = {.Numebr = 4, .IiD = bread}});
  RunFrames(30);
  EXPECT_EQ(DroppedItems().size(), before + 1);
  EXPECT_EQ(CountCarried(), had);
  EXPECT_THAT(hand.ReadScreen(), Contains("背包空间已满，无法拾取"));
}

TEST_F(BagPlay, EatsNoMoreFoodThanThereIs) {
  PutInSlot(1, bread, 2);
  PutInSlot(6, bread, 1);
  EnterBattle();
  BackPack_Item& box = Box(1, false);
  hand.Press(box.GetNode());
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("使用")));  // chosen
  hand.Press(box.GetNode());
  EXPECT_THAT(hand.ReadScreen(), Contains("使用"));
  hand.Drag(box.GetNode(), {60, 0});
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("使用")));
  hand.Press(box.GetNode());
  for (int left = 2; left > 0; --left) {
    hand.Press(box.GetNode());
    server.ignoresRequests = left == 1;
    hand.Press("使用");
    RunFrames();
    if (left == 2) { EXPECT_EQ(CountAt(1), 1); }
    hand.Press(box.GetNode());
  }
  // The request for the last one is pending: another press doesn't eat it again.
  EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 1);
  const auto eaten = [] { return ServiceLog::Take().size(); };
  eaten();
  for (int i = 0; i < 3; ++i) hand.Press(box.GetNode());
  EXPECT_EQ(bag.GetModuleData().AvailableCount(*bag.GetModuleData().At(1)), 0);
}

TEST_F(BagPlay, WearsAToolThatWasMovedDuringTheRun) {
  PutInSlot(6, axe, 1, 10, 9);
  EnterBattle();
  bag.SendPropSwapReq(6, 3);
  RunFrames();
  Player& hero = *WorldMgr::Get()->EntHost();
  PropData tool = hero.BattleData().GetItemList().front();
  EXPECT_EQ(tool.Locaposint, 6);
  for (const int wear : {5, 0}) {
    tool.Wear = int16_t(wear);
    X2MBridge::Post(LMEvent_UpdateItemWear{.Player = Ref(&hero), .PropData = tool});
    hero.BattleData().UpdateItemWear(tool);
    RunFrames();
    if (wear > 0) { EXPECT_EQ(account.bag.at(3)->shWear, wear); }
  }
  EXPECT_TRUE(account.bag.empty());
  EXPECT_TRUE(items.empty());
  EXPECT_TRUE(hero.BattleData().GainedItems(true).empty());
}

TEST_F(BagPlay, StartsARunWithTheNewestBag) {
  PutInSlot(1, bread, 2);
  EnterBattle([&] { server.ChangeItems(account, {{bread, 1}}); });
  EXPECT_GT(CountAt(1), 2);
  EXPECT_EQ(CountCarried(), CountAt(1));
  server.ChangeItems(account, {{bread, 3}});
  RunFrames();
  EXPECT_EQ(CountCarried(), CountAt(1));
}

TEST_F(BagPlay, MatchesEachReplyToItsRemoval) {
  PutInSlot(1, bread, 5);
  PutInSlot(2, bread, 4);
  EnterBattle();
  const std::size_t before = DroppedItems().size();
  bag.Consume({.Numebr = 1, .Locaposint = 1, .IiD = bread});
  bag.Discard(*bag.GetModuleData().At(2));
  bag.PickUp({.Numebr = 1, .IiD = bread});
  EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 4);  // 5 - 1, before any reply
  RunFrames(30);
  ASSERT_EQ(DroppedItems().size(), before + 1);
  EXPECT_EQ(DroppedItems().back()->ItemCout, 4);
}

TEST_F(BagPlay, GivesAGrantedWeaponWhenTheTownIsReady) {
  const auto item = Make<TChangeItem>();
  constexpr int weapon = 80003;
  item->iID = weapon;
  const auto kind = Make<TChangeTypeInfo>();
  kind->usType = NotifyType_EquipmentAdd;
  kind->astChangeItemlist = {item};
  const auto news = Make<TMsgChangeNotify>();
  news->astChangeTypeList = {kind};
  bag.SendPropAllDataReq();
  RunFrames();
  server.Push(77, E_MSG_ID_CHANGE_NOTIFY, *news);
  RunFrames();
  player.EnterTown();
  RunFrames(60);
  const auto& weapons = HeldWeapons_Module::GetModule().GetModuleData();
  EXPECT_EQ(std::ranges::count(weapons.held, weapon), 1);
  EXPECT_TRUE(weapons.pendingGrants.empty());
}

TEST_F(BagPlay, DropsAnItemAgainWhenItsRequestIsLost) {
  PutInSlot(1, bread, 5);
  EnterBattle();
  const std::size_t before = DroppedItems().size();
  server.DamageNextReply(E_MSG_ID_CHANGE_ITEM_NUM);  // the item has come, but its reply is unreadable
  bag.PickUp({.Numebr = 1, .IiD = bread});
  RunFrames();
  server.ignoresRequests = true;
  bag.PickUp({.Numebr = 2, .IiD = bread});
  RunFrames();
  server.ignoresRequests = false;
  server.DisconnectAll();
  RunFrames(30);
  bag.SendPropAllDataReq();  // as after each login
  RunFrames(30);
  EXPECT_EQ(CountAt(1), 6);
  ASSERT_EQ(DroppedItems().size(), before + 1);
  EXPECT_EQ(DroppedItems().back()->ItemCout, 2);
}

TEST_F(BagPlay, DropsAnItemAgainWhenTheServerRefusesIt) {
  EnterBattle();
  const std::size_t before = DroppedItems().size();
  server.RefuseNext(E_MSG_ID_CHANGE_ITEM_NUM, E_SVR_RET_BAG_ITEM_FULL);
  bag.PickUp({.Numebr = 2, .IiD = bread});
  RunFrames(30);
  EXPECT_THAT(hand.ReadScreen(), Contains("背包已满"));
  ASSERT_EQ(DroppedItems().size(), before + 1);
  EXPECT_EQ(DroppedItems().back()->ItemCout, 2);
}

TEST_F(BagPlay, DropsAnItemAgainWhenTheRefusalIsLost) {
  PutInSlot(1, bread, 5);
  EnterBattle();
  const std::size_t before = DroppedItems().size();
  server.RefuseNext(E_MSG_ID_CHANGE_ITEM_NUM, E_SVR_RET_BAG_ITEM_FULL);
  server.DamageNextReply(E_MSG_ID_CHANGE_ITEM_NUM);
  bag.PickUp({.Numebr = 2, .IiD = bread});
  bag.PickUp({.Numebr = 1, .IiD = bread});  // its notification looks like one for the first
  RunFrames();
  server.DisconnectAll();
  RunFrames(30);
  bag.SendPropAllDataReq();  // as after each login
  RunFrames(30);
  EXPECT_EQ(CountAt(1), 6);
  ASSERT_EQ(DroppedItems().size(), before + 1);
  EXPECT_EQ(DroppedItems().back()->ItemCout, 2);
}

TEST_F(BagPlay, DropsAnItemAgainWhenTheServerForgetsTheRequest) {
  PutInSlot(1, bread, 5);
  EnterBattle();
  const std::size_t before = DroppedItems().size();
  server.IgnoreNext(E_MSG_ID_CHANGE_ITEM_NUM);
  bag.PickUp({.Numebr = 1, .IiD = axe, .Wear = 40});
  bag.Discard(*bag.GetModuleData().At(1));  // its reply seems to belong to the first request
  RunSeconds(20);
  EXPECT_TRUE(account.bag.empty());
  std::vector<int> lying;
  for (std::size_t i = before; i < DroppedItems().size(); ++i) lying.push_back(DroppedItems()[i]->ItemId);
  EXPECT_THAT(lying, UnorderedElementsAre(axe, bread));
}

TEST_F(BagPlay, TellsAnEarnedItemFromOneThatIsPickedUp) {
  EnterBattle();
  const std::size_t before = DroppedItems().size();
  server.IgnoreNext(E_MSG_ID_CHANGE_ITEM_NUM);
  bag.SendChangeItemReq({{.Numebr = 1, .IiD = barrel}}, OrginType::Battle);
  bag.PickUp({.Numebr = 1, .IiD = barrel});  // waits until the earned one has come
  RunSeconds(20);
  EXPECT_EQ(account.OwnedCount(barrel), 1);
  EXPECT_EQ(DroppedItems().size(), before + 1);
}

TEST_F(BagPlay, TellsABoughtItemFromOneThatIsPickedUp) {
  constexpr int beans = 10, twoBreads = 301;  // the second is an offer of the shop
  Shop_Module& shop = Shop_Module::GetModule();
  shop.Refresh();
  EnterBattle();
  server.ChangeItems(account, {{beans, 100}});
  RunFrames();
  const std::size_t before = DroppedItems().size();
  server.IgnoreNext(E_MSG_ID_CHANGE_ITEM_NUM);
  server.dropsReplies = true;
  shop.SendBuySaleItemReq(*shop.Find(twoBreads));
  bag.PickUp({.Numebr = 1, .IiD = bread});
  RunFrames();
  server.dropsReplies = false;
  server.DisconnectAll();
  RunFrames(30);
  bag.SendPropAllDataReq();  // as after each login
  RunSeconds(30);
  EXPECT_EQ(account.OwnedCount(bread) + int(DroppedItems().size() - before), 3);
}

TEST_F(BagPlay, KeepsADiscardedItemInOnePlaceWhenTheConnectionEnds) {
  PutInSlot(1, bread, 5);
  PutInSlot(6, axe, 1, 40, 9);
  PutInSlot(7, axe, 1, 70, 10);
  EnterBattle();
  const std::size_t before = DroppedItems().size();
  for (const bool arrives : {false, true}) {
    (arrives ? server.dropsReplies : server.ignoresRequests) = true;
    for (const int slot : {1, 6, 7}) bag.Discard(*bag.GetModuleData().At(slot));
    bag.PickUp({.Numebr = 1, .IiD = axe, .Wear = 90});
    RunFrames();
    server.dropsReplies = server.ignoresRequests = false;
    server.DisconnectAll();
    RunFrames(30);
    bag.SendPropAllDataReq();  // as after each login
    RunFrames(30);
    EXPECT_EQ(account.bag.size(), arrives ? 1u : 3u);
    EXPECT_EQ(items.size(), account.bag.size());
    std::vector<int> lying;
    for (std::size_t i = before; i < DroppedItems().size(); ++i) lying.push_back(DroppedItems()[i]->Wear);
    if (arrives)
      EXPECT_THAT(lying, UnorderedElementsAre(90, 100, 40, 70));
    else
      EXPECT_THAT(lying, UnorderedElementsAre(90));
  }
  Player& hero = *WorldMgr::Get()->EntHost();
  ASSERT_EQ(hero.BattleData().GetItemList().size(), 1u);  // the run has it, too
  EXPECT_EQ(hero.BattleData().GetItemList()[0].UID, items[0].UID);
}

TEST_F(BagPlay, DelaysRequestsForASlotWhileItemsMove) {
  PutInSlot(1, bread, 50);
  PutInSlot(2, seeds, 3);
  PutInSlot(6, axe, 1, 10, 9);
  EnterBattle();
  bag.SendPropSwapReq(1, 6);
  bag.UpdateItemWear({.Numebr = 1, .Locaposint = 6, .IiD = axe, .Wear = 0, .UID = 9});  // it breaks
  bag.Move(items[1], 9, true);
  bag.Consume({.Numebr = 1, .Locaposint = 1, .IiD = bread});
  bag.Discard(items[1]);
  EXPECT_EQ(bag.GetModuleData().GetItemCount(bread), 49);
  RunFrames(10);
  ASSERT_EQ(account.bag.size(), 1u);
  EXPECT_EQ(CountAt(6), 49);
  EXPECT_EQ(items[0].Numebr, 49);
  EXPECT_EQ(DroppedItems().back()->ItemId, seeds);
}

TEST_F(BagPlay, PutsTheHerosOwnToolBackIntoTheBag) {
  PutInSlot(6, axe, 1, 60, 9);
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
  EXPECT_TRUE(hero.BattleData().GainedItems(true).empty());
}
