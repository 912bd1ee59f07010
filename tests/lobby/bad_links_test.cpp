// Evenings with a bad connection: a simulated player does random things, while replies are late, lost, refused or
// damaged, and the connection ends again and again. In the end, he must see what the server has, and must have bought
// nothing twice. Each number is the seed of another evening, which is always the same:
//   BAD_EVENINGS=1-200 build/debug/tests/test_lobby --gtest_filter=BadLinks.*
#include <gtest/gtest.h>

#include <cstdlib>
#include <random>

#include "app/lobby/heroes.h"
#include "app/lobby/login.h"
#include "app/town_login.h"
#include "battle/entity/player.h"
#include "battle/world/world_mgr.h"
#include "config/records.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "core/config/save_local_data.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/bag/earnings.h"
#include "lobby/features.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/shop/shop_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "lobby/workshop/workshop_module.h"
#include "net/proto_controller.h"
#include "proto/shop.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "support/bad_link.h"
#include "support/dropped_items.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;

namespace {

class RandomPlay {
 public:
  explicit RandomPlay(int seed)
      : random(unsigned(seed)), player(link.port, 0, [this] {
          if (framesToDisconnect-- == 0) {
            interruptedRequests += ProtoController::HasPendingRequests();
            link.Die();
          }
          link.PollUntilIdle();
        }) {
    RegisterFeatures(server);
    SaveLocalData::DeleteKey("dorn_vok_account_number");  // forgets the accounts of earlier tests
    TownLogin{}.Run(server, hand, [this] { player.RunFrame(); });
    account = &AccountOf(server, "player_1");
    // The player can pay for everything.
    for (auto& [coin, balance] : account->balances) balance = 100'000;
    for (const TItem& item : CDTMgr::Instance().DT_Item.GetAllItems()) {
      const bool fitsIntoWarehouse = item.iWarehouseSort != 0;
      if (fitsIntoWarehouse) account->store[item.iID] = 1000;
    }
    link.heartbeatsBypassDelay = RandomBelow(2);
    server.quirks = RandomQuirks(random);
    Reconnect();  // then the client gets the new balances and items
    for (const int item : trackedItems) received[item] = account->OwnedCount(item) + CountOnGround(item);
  }

  void Play(int steps) {
    for (; steps > 0; --steps) {
      if (RandomBelow(6) == 0) CauseFault();
      DoRandomAction();
      RunAndConfirm(RandomBelow(30) / 10.0);
    }
    link.delay = server.quirks.maxReplySeconds = 0;
    // Late replies come now, and the client notices the lost ones, one after the other. That takes 90 to 600 s, since
    // each lost request ends after 75 s.
    const auto isBusy = [&] {
      const auto& data = bag.GetModuleData();
      return ProtoController::HasPendingRequests() || !data.changes.empty();
    };
    for (int i = 0; i < 9 || (i < 60 && isBusy()); ++i) RunAndConfirm(10);
    // As after the next entry. A reward whose request and its repetition were lost is requested again only then.
    Earnings_Module::GetModule().Refresh();
    RunAndConfirm(100);  // one of the faults above may only happen now, and a lost request ends after 75 s
    // The client requests the player's mails every 30 s. This reply may still be on its way.
    for (int i = 0; i < 20 && isBusy(); ++i) RunAndConfirm(0.1);
  }

  static constexpr int never = -1;
  int interruptedRequests = 0;  // how often WinRun() or PayForRevival() ended the connection during a request
  // The player wins a run, and must get its reward once. newFramesToDisconnect: the connection ends this many rendered
  // frames after the run.
  void WinRun(int newFramesToDisconnect) {
    StartRun();
    constexpr int beans = 10, gold = 400;
    const int beansBefore = account->OwnedCount(beans), axesBefore = account->OwnedCount(axe);
    framesToDisconnect = newFramesToDisconnect;
    X2MBridge::Post(LMEvent_OnGameOver{.bWin = true, .Golds = gold, .OutBPItems = {{.Numebr = 1, .IiD = axe}}});
    RunAndConfirm(0.1);
    hand.Press("领取");  // collect
    while (!CGameBoot::IsLobbyState() || CGameBoot::Instance()->IsSwitching()) player.RunFrame();
    // A request without a reply ends after 75 s. Then the client requests the reward once more.
    for (int i = 0; i < 10; ++i) RunAndConfirm(10);
    constexpr int beansPerMap = 30, goldPerBean = 4;  // rules of the game. The run ended on its first map, which counts
    EXPECT_EQ(account->OwnedCount(beans) - beansBefore, beansPerMap + gold / goldPerBean);
    EXPECT_EQ(account->OwnedCount(axe) - axesBefore, 1);
    EXPECT_EQ(int(Player_Module::GetModule().GetCoinNumById(beans)), account->OwnedCount(beans));
  }

  // The hero dies in a run, alone. The player must pay for his revival once, and the hero must live again.
  // newFramesToDisconnect: the connection ends this many rendered frames after the offer.
  void PayForRevival(int newFramesToDisconnect) {
    constexpr int coins = 2, price = 50;
    const int coinsBefore = account->OwnedCount(coins);
    StartRun();  // a hero can only be revived once in a run
    player.RunSeconds(5);
    Player& hero = *WorldMgr::Get()->EntHost();
    constexpr int moreThanAnyLife = 999'999;
    hero.BeHit({.num = moreThanAnyLife});
    player.RunSeconds(1);
    EXPECT_TRUE(IsReviveOpen());
    framesToDisconnect = newFramesToDisconnect;
    link.delay = 0.1;
    // After a lost reply, the window is still open, and the player presses again.
    for (int presses = 0; IsReviveOpen() && presses < 5; ++presses) {
      hand.Press("50");  // the price is on the button
      RunAndConfirm(40);
    }
    EXPECT_FALSE(IsReviveOpen());
    EXPECT_EQ(coinsBefore - account->OwnedCount(coins), price);
    EXPECT_FALSE(hero.IsDead());
  }
  void StartRun() {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching() || App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) {
      player.RunFrame();
    }
  }

  void IgnoreNextReward() { server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM); }

  // Compares what the player sees with the server's state, which all features request once more.
  void ExpectServerState() {
    EXPECT_FALSE(ProtoController::HasPendingRequests());
    const std::string stateBefore = DescribeClientState();
    RefreshAllFeatures();
    for (const E_MSG_ID list : {E_MSG_ID_STORE_QUERY, E_MSG_ID_GET_ALL_ROLE, E_MSG_ID_GET_WORKSHOP_INFO,
                                E_MSG_ID_QUERY_SALE_ITEM_LIST, E_MSG_ID_GET_BAG_LIST})
      EXPECT_TRUE(ProtoController::IsPending(list)) << int(list);
    // If the server forgets one of these requests, it ends after 75 s, and the list is requested again.
    for (int i = 0; i < 40 && ProtoController::HasPendingRequests(); ++i) player.RunSeconds(5);
    EXPECT_EQ(stateBefore, DescribeClientState());
    for (const auto& [coin, balance] : account->balances)
      EXPECT_EQ(int(Player_Module::GetModule().GetCoinNumById(coin)), balance) << coin;
    std::map<int, int> receivedOrBought = received;
    for (const auto& [kind, list] : Shop_Module::GetModule().GetModuleData().AllSaleItemList) {
      for (const auto& offer : list) {
        const int itemsPerPurchase = CDTMgr::Instance().DT_SaleItem.GetDataById(offer->iSaleId)->iItemNum;
        receivedOrBought[offer->iItemId] += offer->iBuyNum * itemsPerPurchase;
      }
    }
    for (const int item : trackedItems) {
      const int count = account->OwnedCount(item) + CountOnGround(item);
      EXPECT_LE(count, receivedOrBought[item]) << item << " was doubled";
      // Not every axe in `broken` has really broken: the bag ignores the wear of one that is being thrown away.
      EXPECT_GE(count, receivedOrBought[item] - broken[item]) << item << " was lost";
    }
    for (const auto& [upgraded, level] : requestedLevels)
      EXPECT_LE(LevelOf(upgraded), level) << upgraded << " was raised twice for one press";
  }

 private:
  int RandomBelow(int limit) { return int(random() % unsigned(limit)); }
  static bool IsReviveOpen() { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_AloneRevive); }

  // Lets the game run. The player presses OK whenever the client asks whether to connect again.
  void RunAndConfirm(double seconds) {
    for (; seconds > 0; --seconds) {
      player.RunSeconds(std::min(seconds, 1.0));
      const bool isQuestionOpen = App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel);
      if (isQuestionOpen) hand.Press("确定");  // OK
    }
  }
  void Reconnect() {  // the dead connection is closed after 10 s, and then the client connects again
    link.Die();
    player.RunSeconds(20);
  }

  void CauseFault() {
    // Only the first 8 requests are refused. They change something.
    constexpr int refusable = 8;
    const E_MSG_ID requests[] = {
        E_MSG_ID_UPGRADE_ROLE,         E_MSG_ID_STORE_UP,        E_MSG_ID_BUY_SALE_ITEM, E_MSG_ID_WORKSHOP_UP_LEVEL,
        E_MSG_ID_STORE_DELETE,         E_MSG_ID_CHANGE_ITEM_NUM, E_MSG_ID_BAG_SWAP,      E_MSG_ID_BAG_TIDY,
        E_MSG_ID_GET_ALL_ROLE,         E_MSG_ID_STORE_QUERY,     E_MSG_ID_GET_BAG_LIST,  E_MSG_ID_QUERY_SALE_ITEM_LIST,
        E_MSG_ID_BATCH_CHANGE_ITEM_NUM};
    const E_MSG_ID request = requests[RandomBelow(int(std::size(requests)))];
    switch (RandomBelow(6)) {
      case 0: return server.RefuseNext(requests[RandomBelow(refusable)], E_SVR_RET_FAILED);
      case 1: return server.DamageNextReply(request);
      case 2: return server.IgnoreNext(request);
      case 3: return link.Die();
      default: link.delay = RandomBelow(2) ? RandomBelow(25) : 0;  // s
    }
  }

  // --- the player

  // The player sometimes presses again before he sees a result.
  void PressRepeatedly(const std::function<void()>& press) {
    press();
    for (const double pause : {0.3, 0.7}) {
      if (RandomBelow(3) != 0) return;
      RunAndConfirm(pause);
      press();
    }
  }

  void DoRandomAction() {
    if (RandomBelow(2)) return UseBag();
    switch (RandomBelow(5)) {
      case 0: {
        const auto& heroes = RoleEditing_Module::GetModule().GetModuleData().rolesInfo;
        if (heroes.empty()) return;
        const int hero = heroes[std::size_t(RandomBelow(int(heroes.size())))]->iRoleID;
        constexpr int stars = 1;
        return RequestUpgrade(hero, [=] { RoleEditing_Module::GetModule().SendUpgradeRoleReq(hero, stars); });
      }
      case 1: return RequestUpgrade(warehouse, [] { WareHouse_Module::GetModule().SendStoreUpReq(); });
      case 2: {  // throws something away
        const auto& items = WareHouse_Module::GetModule().GetModuleData().GetAllItem();
        if (items.empty()) return;
        const int item = items[std::size_t(RandomBelow(int(items.size())))]->iItemID;
        return PressRepeatedly([=] { WareHouse_Module::GetModule().SendStoreDeleteReq(item, 1); });
      }
      case 3: {
        const auto list = EN_SALE_TYPE(1 + RandomBelow(EN_SALE_TYPE_MYSTICAL));  // the lists have the numbers from 1
        const auto offers = Shop_Module::GetModule().GetSaleItemList(list);
        if (offers.empty()) return;
        const Ref offer = offers[std::size_t(RandomBelow(int(offers.size())))];
        return PressRepeatedly([=] { Shop_Module::GetModule().SendBuySaleItemReq(*offer); });
      }
      case 4: {
        const auto workshop = E_WORKSHOP_TYPE(RandomBelow(E_WORKSHOP_TYPE_MAX));
        return PressRepeatedly([=] {
          WorkShop_Module& workshops = WorkShop_Module::GetModule();
          workshops.SendWorkshopUpLevelReq(workshop, workshops.GetWorkShopLv(workshop) + 1);
        });
      }
    }
  }

  void EarnReward() {
    const int reward = RandomBelow(2) ? axe : compost;
    ++received[reward];
    bag.SendChangeItemReq({{.Numebr = 1, .IiD = reward}}, OrginType::Battle);
  }
  void PickUp(int item, int count) {  // if the bag is full, the item falls to the ground
    received[item] += count;
    bag.PickUp({.Numebr = count, .IiD = item});
  }
  void UseBag() {
    if (RandomBelow(10) == 0) return EarnReward();
    const std::vector<PropData> stacks = bag.GetModuleData()._Item;
    if (stacks.empty() || RandomBelow(4) == 0)
      return RandomBelow(2) ? PickUp(axe, 1) : PickUp(barrel, 1 + RandomBelow(3));
    UseStack(stacks[std::size_t(RandomBelow(int(stacks.size())))]);
  }
  void UseStack(PropData chosen) {
    // Does nothing once the item has left its slot.
    const auto pressChosen = [&](const std::function<void(const PropData&)>& use) {
      PressRepeatedly([&] {
        for (const PropData& stack : std::vector(bag.GetModuleData()._Item)) {
          if (stack.Locaposint == chosen.Locaposint && stack.IiD == chosen.IiD) return use(stack);
        }
      });
    };
    switch (RandomBelow(5)) {
      case 0: return PressRepeatedly([&] { bag.SendPropTidyReq(); });
      case 1: {
        const int toSlot = RandomBelow(20);
        return pressChosen([&](const PropData& stack) { bag.Move(stack, toSlot); });
      }
      case 2: return pressChosen([&](const PropData& stack) { bag.Discard(stack); });
      case 3:  // uses one up
        if (std::ranges::count(trackedItems, chosen.IiD) > 0) return;
        return pressChosen([&](PropData item) {
          item.Numebr = 1;
          bag.Consume(item);
        });
      case 4:  // fells a tree
        if (chosen.IiD != axe) return;
        chosen.Wear = int16_t(RandomBelow(3) * 10);  // at 0, the axe breaks
        broken[axe] += chosen.Wear == 0;
        return bag.UpdateItemWear(chosen);
    }
  }
  // Items that are counted: a tool, a part for weapons, and food for plants. The player doesn't use them up, except for
  // axes.
  enum { axe = items::axe, barrel = 70001, compost = 30205 };
  static constexpr int trackedItems[] = {axe, barrel, compost};
  std::map<int, int> received, broken;  // how many the player has got, and how many axes have broken; by item

  // Buys the level after the one that the player sees. upgraded: a hero's id, or `warehouse`.
  void RequestUpgrade(int upgraded, const std::function<void()>& sendRequest) {
    PressRepeatedly([&] {
      requestedLevels[upgraded] = std::max(requestedLevels[upgraded], LevelOf(upgraded) + 1);
      sendRequest();
      if (RandomBelow(3) == 0) sendRequest();  // two presses in the same frame
    });
  }
  static constexpr int warehouse = 0;
  static int LevelOf(int upgraded) {
    if (upgraded == warehouse) return WareHouse_Module::GetModule().GetModuleData().StoreLevel;
    const TCliRoleInfo* const hero = RoleEditing_Module::GetModule().Find(upgraded);
    return hero ? hero->nLvl : 0;
  }

  static std::string DescribeClientState() {
    const auto& store = WareHouse_Module::GetModule().GetModuleData();
    std::string state = Format("warehouse {0}, {1} used:", store.StoreLevel, store.UsedCapacity);
    std::map<int, int> items;
    for (const auto& item : store.GetAllItem()) items[item->iItemID] = int(item->uItemCount);
    for (const auto& [item, count] : items) state += Format(" {0}x{1}", count, item);
    state += "\nheroes:";
    for (const auto& hero : RoleEditing_Module::GetModule().GetModuleData().rolesInfo)
      state += Format(" {0} of {1}", hero->iRoleID, hero->nLvl);
    state += "\nworkshops:";
    for (int type = 0; type < E_WORKSHOP_TYPE_MAX; ++type)
      state += Format(" {0}", WorkShop_Module::GetModule().GetWorkShopLv(E_WORKSHOP_TYPE(type)));
    state += "\nbought:";
    for (const auto& [kind, list] : Shop_Module::GetModule().GetModuleData().AllSaleItemList) {
      if (kind == EN_SALE_TYPE_HHZ) continue;  // of the town's merchant. CommonShop_Module has his newest goods
      for (const auto& offer : list) state += Format(" {0}x{1}", offer->iBuyNum, offer->iSaleId);
    }
    std::map<int, std::string> slots;  // sorts the stacks by their slots
    for (const PropData& stack : BackPack_Module::GetModule().GetModuleData()._Item)
      slots[stack.Locaposint] = Format(" {0}: {1}x{2}", stack.Locaposint, stack.Numebr, stack.IiD);
    state += "\nbag:";
    for (const auto& [slot, description] : slots) state += description;
    return state;
  }

  std::minstd_rand random;
  int framesToDisconnect = never;  // rendered frames until the connection ends. Below 0: it doesn't end
  LobbyServer server;
  BadLink link{server};
  LobbyPlayer player;
  Hand hand{[this] { player.RunFrame(); }};
  LobbyAccount* account = nullptr;
  BackPack_Module& bag = BackPack_Module::GetModule();
  std::map<int, int> requestedLevels;  // the highest level that was requested, of each hero and of the warehouse
};

}  // namespace

TEST(BadLinks, ShowTheServersStateInTheEnd) {
  int first = 1, last = 3;
  const char* const range = std::getenv("BAD_EVENINGS");  // such as "1-200" or "7"
  if (range && std::sscanf(range, "%d-%d", &first, &last) == 1) last = first;
  for (int seed = first; seed <= last; ++seed) {
    SCOPED_TRACE(seed);
    RandomPlay evening(seed);
    constexpr int steps = 150;
    evening.Play(steps);
    evening.ExpectServerState();
    if (HasFailure()) break;
  }
}

TEST(BadLinks, CreditARunOnceWheneverTheConnectionEnds) {
  RandomPlay evening(1);
  for (int framesToDisconnect = 0; framesToDisconnect < 12; ++framesToDisconnect) {
    SCOPED_TRACE(framesToDisconnect);
    evening.WinRun(framesToDisconnect);
  }
  EXPECT_GT(evening.interruptedRequests, 0);
}

TEST(BadLinks, ChargeARevivalOnceWheneverTheConnectionEnds) {
  RandomPlay evening(1);
  for (int framesToDisconnect = 0; framesToDisconnect < 8; ++framesToDisconnect) {
    SCOPED_TRACE(framesToDisconnect);
    evening.PayForRevival(framesToDisconnect);
  }
  EXPECT_GT(evening.interruptedRequests, 0);
}

TEST(BadLinks, CreditARunThoughTheServerForgotTheRequest) {
  RandomPlay evening(1);
  evening.IgnoreNextReward();
  evening.WinRun(RandomPlay::never);
}
