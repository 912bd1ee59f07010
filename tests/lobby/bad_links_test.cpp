// Evenings with a bad connection: a simulated player does random things, while replies are late, lost, refused or
// damaged and the connection ends again and again. In the end he must see what the server has, and must have bought
// nothing twice. Each number is another evening, and always the same one:
//   BAD_EVENINGS=1-200 build/debug/tests/test_lobby --gtest_filter=BadLinks.*
#include <gtest/gtest.h>

#include <cstdlib>
#include <random>

#include "app/lobby/heroes.h"
#include "app/lobby/login.h"
#include "app/town_login.h"
#include "battle/objects/pickups.h"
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
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;

namespace {

class RandomPlay {
 public:
  explicit RandomPlay(int number)
      : random(unsigned(number)), player(link.port, 0, [this] {
          if (framesToDisconnect-- == 0) link.Die();
          link.PollUntilIdle();
        }) {
    RegisterFeatures(server);
    SaveLocalData::DeleteKey("dorn_vok_account_number");
    TownLogin{}.Run(server, hand, [this] { player.RunFrame(); });
    account = &AccountOf(server, "player_1");
    for (auto& [coin, balance] : account->balances) balance = 100'000;
    for (const TItem& item : CDTMgr::Instance().DT_Item.GetAllItems()) {
      if (item.iWarehouseSort != 0) account->store[item.iID] = 1000;
    }
    link.heartbeatsBypassDelay = RandomBelow(2);
    server.quirks = RandomQuirks(random);
    Reconnect();
    for (const int thing : {axe, barrel, compost}) found[thing] = account->OwnedCount(thing) + CountOnGround(thing);
  }

  void Play(int steps) {
    for (; steps > 0; --steps) {
      if (RandomBelow(6) == 0) CauseServerFault();
      DoRandomAction();
      RunSeconds(RandomBelow(30) / 10.0);
    }
    link.delay = server.quirks.maxReplySeconds = 0;
    // Time for late replies to come and for lost ones to be noticed, one after the other.
    for (int i = 0; i < 9 || (i < 30 && ProtoController::HasPendingRequests()); ++i) RunSeconds(10);
    Earnings_Module::GetModule().Refresh();  // as after a login: requests a reward that was lost twice
    RunSeconds(5);
    for (int i = 0; i < 20 && ProtoController::HasPendingRequests(); ++i)
      RunSeconds(0.1);  // a hello to the server may be pending
  }

  // The connection ends this number of rendered frames after the run's end. -1: it stays.
  void WinRun(int pictures) {
    StartRun();
    constexpr int beans = 10, gold = 400;
    const int had = account->OwnedCount(beans), hadAxes = account->OwnedCount(axe);
    framesToDisconnect = pictures;
    X2MBridge::Post(LMEvent_OnGameOver{.bWin = true, .Golds = gold, .OutBPItems = {{.Numebr = 1, .IiD = axe}}});
    RunSeconds(0.1);
    hand.Press("领取");
    while (!CGameBoot::IsLobbyState() || CGameBoot::Instance()->IsSwitching()) player.RunFrame();
    for (int i = 0; i < 4; ++i) RunSeconds(10);
    EXPECT_EQ(account->OwnedCount(beans) - had, 30 + gold / 4);
    EXPECT_EQ(account->OwnedCount(axe) - hadAxes, 1);
    EXPECT_EQ(int(Player_Module::GetModule().GetCoinNumById(beans)), account->OwnedCount(beans));
  }

  // In a run, alone. The connection ends this number of rendered frames after the window offers a revival.
  void PayForRevival(int pictures) {
    constexpr int coins = 2, price = 50;
    const int had = account->OwnedCount(coins);
    App_Panel::Instance().ShowWindow(PanelType::WindowID_AloneRevive);
    player.RunSeconds(0.2);
    framesToDisconnect = pictures;
    link.delay = 0.1;
    for (int presses = 0; IsReviveOpen() && presses < 5; ++presses) {
      hand.Press("50");
      RunSeconds(40);
    }
    EXPECT_FALSE(IsReviveOpen());
    EXPECT_EQ(had - account->OwnedCount(coins), price);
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
    const std::string seen = DescribeClientState();
    RefreshAllFeatures();
    player.RunSeconds(5);
    EXPECT_EQ(seen, DescribeClientState());
    for (const auto& [coin, balance] : account->balances)
      EXPECT_EQ(int(Player_Module::GetModule().GetCoinNumById(coin)), balance) << coin;
    for (const auto& [kind, list] : Shop_Module::GetModule().GetModuleData().AllSaleItemList) {
      for (const auto& offer : list)  // what he has bought of it
        found[offer->iItemId] += offer->iBuyNum * CDTMgr::Instance().DT_SaleItem.GetDataById(offer->iSaleId)->iItemNum;
    }
    for (const int thing : {axe, barrel, compost}) {
      const int there = account->OwnedCount(thing) + CountOnGround(thing);
      EXPECT_LE(there, found[thing]) << thing << " was doubled";
      EXPECT_GE(there, found[thing] - broken[thing]) << thing << " was lost";
    }
    for (const auto& [what, level] : requestedLevels)
      EXPECT_LE(LevelOf(what), level) << what << " was raised twice for one press";
  }

 private:
  int RandomBelow(int below) { return int(random() % unsigned(below)); }
  static bool IsReviveOpen() { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_AloneRevive); }

  void RunSeconds(double seconds) {
    for (; seconds > 0; --seconds) {
      player.RunSeconds(std::min(seconds, 1.0));
      if (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel))
        hand.Press("确定");  // the question whether to connect again
    }
  }
  void Reconnect() {
    link.Die();
    player.RunSeconds(20);
  }

  void CauseServerFault() {
    constexpr int changes = 8;  // only these may be refused: a refused list is missing until the next login
    const E_MSG_ID some[] = {
        E_MSG_ID_UPGRADE_ROLE,         E_MSG_ID_STORE_UP,        E_MSG_ID_BUY_SALE_ITEM, E_MSG_ID_WORKSHOP_UP_LEVEL,
        E_MSG_ID_STORE_DELETE,         E_MSG_ID_CHANGE_ITEM_NUM, E_MSG_ID_BAG_SWAP,      E_MSG_ID_BAG_TIDY,
        E_MSG_ID_GET_ALL_ROLE,         E_MSG_ID_STORE_QUERY,     E_MSG_ID_GET_BAG_LIST,  E_MSG_ID_QUERY_SALE_ITEM_LIST,
        E_MSG_ID_BATCH_CHANGE_ITEM_NUM};
    const E_MSG_ID one = some[RandomBelow(int(std::size(some)))];
    switch (RandomBelow(6)) {
      case 0: return server.RefuseNext(some[RandomBelow(changes)], E_SVR_RET_FAILED);
      case 1: return server.DamageNextReply(one);
      case 2: return server.IgnoreNext(one);
      case 3: return link.Die();
      default: link.delay = RandomBelow(2) ? RandomBelow(25) : 0;
    }
  }

  // --- the player

  // He sometimes presses again before he sees a result.
  void PressRepeatedly(const std::function<void()>& press) {
    press();
    for (const double later : {0.3, 0.7}) {
      if (RandomBelow(3) != 0) return;
      RunSeconds(later);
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
        return RequestUpgrade(hero, [=] { RoleEditing_Module::GetModule().SendUpgradeRoleReq(hero, 1); });
      }
      case 1: return RequestUpgrade(warehouse, [] { WareHouse_Module::GetModule().SendStoreUpReq(); });
      case 2: {
        const auto& items = WareHouse_Module::GetModule().GetModuleData().GetAllItem();
        if (items.empty()) return;
        const int item = items[std::size_t(RandomBelow(int(items.size())))]->iItemID;
        return PressRepeatedly([=] { WareHouse_Module::GetModule().SendStoreDeleteReq(item, 1); });
      }
      case 3: {
        const auto offers =
            Shop_Module::GetModule().GetSaleItemList(EN_SALE_TYPE(1 + RandomBelow(EN_SALE_TYPE_MYSTICAL)));
        if (offers.empty()) return;
        const Ref offer = offers[std::size_t(RandomBelow(int(offers.size())))];
        // The client couldn't tell it from one that is being picked up.
        if (offer->iItemId == axe && ProtoController::IsPending(E_MSG_ID_CHANGE_ITEM_NUM)) return;
        return PressRepeatedly([=] { Shop_Module::GetModule().SendBuySaleItemReq(*offer); });
      }
      case 4: {
        const auto shop = E_WORKSHOP_TYPE(RandomBelow(E_WORKSHOP_TYPE_MAX));
        return PressRepeatedly([=] {
          WorkShop_Module::GetModule().SendWorkshopUpLevelReq(shop,
                                                              WorkShop_Module::GetModule().GetWorkShopLv(shop) + 1);
        });
      }
    }
  }

  void UseBag() {
    BackPack_Module& bag = BackPack_Module::GetModule();
    const std::vector<PropData> items = bag.GetModuleData()._Item;
    const auto find = [&](int item, int count) {
      found[item] += count;
      bag.PickUp({.Numebr = count, .IiD = item});
    };
    if (RandomBelow(10) == 0) {
      const int reward = RandomBelow(2) ? axe : compost;
      ++found[reward];
      return bag.SendChangeItemReq({{.Numebr = 1, .IiD = reward}}, OrginType::Battle);
    }
    if (items.empty() || RandomBelow(4) == 0) return RandomBelow(2) ? find(axe, 1) : find(barrel, 1 + RandomBelow(3));
    PropData one = items[std::size_t(RandomBelow(int(items.size())))];
    // Does nothing once the item has left its slot.
    const auto press = [&](const std::function<void(const PropData&)>& use) {
      PressRepeatedly([&] {
        for (const PropData& item : std::vector(bag.GetModuleData()._Item)) {
          if (item.Locaposint == one.Locaposint && item.IiD == one.IiD) return use(item);
        }
      });
    };
    switch (RandomBelow(5)) {
      case 0: return PressRepeatedly([&] { bag.SendPropTidyReq(); });
      case 1: return press([&, place = RandomBelow(20)](const PropData& item) { bag.Move(item, place, true); });
      case 2: return press([&](const PropData& item) { bag.Discard(item); });
      case 3:
        if (one.IiD == axe || one.IiD == barrel || one.IiD == compost) return;
        return press([&](PropData item) {
          item.Numebr = 1;
          bag.Consume(item);
        });
      case 4:
        if (one.IiD != axe) return;
        one.Wear = int16_t(RandomBelow(3) * 10);
        broken[axe] += one.Wear == 0;
        return bag.UpdateItemWear(one);
    }
  }
  enum { axe = 30301, barrel = 70001, compost = 30205 };
  std::map<int, int> found, broken;  // counts of these three items
  static int CountOnGround(int item) {
    int count = 0;
    WorldMgr::Get()->ForEachEntity([&](const BaseEntity& entity) {
      const auto* const thing = dynamic_cast<const CGameObjFoodEntity4001*>(&entity);
      if (!thing || !thing->CanOperate || !thing->dropData) return;  // or it is for sale
      if (thing->dropData->ItemId == item) count += thing->dropData->ItemCout;
    });
    return count;
  }

  // Buys the level after the one that the player sees.
  void RequestUpgrade(int what, const std::function<void()>& raise) {
    PressRepeatedly([&] {
      requestedLevels[what] = std::max(requestedLevels[what], LevelOf(what) + 1);
      raise();
      if (RandomBelow(3) == 0) raise();  // a double press
    });
  }
  static constexpr int warehouse = 0;
  static int LevelOf(int what) {
    if (what == warehouse) return WareHouse_Module::GetModule().GetModuleData().StoreLevel;
    const TCliRoleInfo* const hero = RoleEditing_Module::GetModule().Find(what);
    return hero ? hero->nLvl : 0;
  }

  static std::string DescribeClientState() {
    const auto& store = WareHouse_Module::GetModule().GetModuleData();
    std::string seen = Format("warehouse {0}, {1} used:", store.StoreLevel, store.UsedCapacity);
    std::map<int, int> items;
    for (const auto& item : store.GetAllItem()) items[item->iItemID] = int(item->uItemCount);
    for (const auto& [item, count] : items) seen += Format(" {0}x{1}", count, item);
    seen += "\nheroes:";
    for (const auto& hero : RoleEditing_Module::GetModule().GetModuleData().rolesInfo)
      seen += Format(" {0} of {1}", hero->iRoleID, hero->nLvl);
    seen += "\nworkshops:";
    for (int shop = 0; shop < E_WORKSHOP_TYPE_MAX; ++shop)
      seen += Format(" {0}", WorkShop_Module::GetModule().GetWorkShopLv(E_WORKSHOP_TYPE(shop)));
    seen += "\nbought:";
    for (const auto& [kind, list] : Shop_Module::GetModule().GetModuleData().AllSaleItemList) {
      if (kind == EN_SALE_TYPE_HHZ) continue;  // the merchant has a list of his own
      for (const auto& offer : list) seen += Format(" {0}x{1}", offer->iBuyNum, offer->iSaleId);
    }
    std::map<int, std::string> slots;
    for (const PropData& item : BackPack_Module::GetModule().GetModuleData()._Item)
      slots[item.Locaposint] = Format(" {0}: {1}x{2}", item.Locaposint, item.Numebr, item.IiD);
    seen += "\nbag:";
    for (const auto& [index, slot] : slots) seen += slot;
    return seen;
  }

  std::minstd_rand random;
  int framesToDisconnect = -1;  // rendered frames until the connection ends. Below 0: it stays
  LobbyServer server;
  BadLink link{server};
  LobbyPlayer player;
  Hand hand{[this] { player.RunFrame(); }};
  LobbyAccount* account = nullptr;
  std::map<int, int> requestedLevels;  // the highest level that was requested, of each hero and of the warehouse
};

}  // namespace

TEST(BadLinks, ShowTheServersStateInTheEnd) {
  const char* const given = std::getenv("BAD_EVENINGS");
  int first = 1, last = 3;
  if (given && std::sscanf(given, "%d-%d", &first, &last) == 1) last = first;
  for (int number = first; number <= last; ++number) {
    SCOPED_TRACE(number);
    RandomPlay evening(number);
    evening.Play(150);
    evening.ExpectServerState();
    TakeFailures();
    if (HasFailure()) break;
  }
}

TEST(BadLinks, CreditARunOnceWheneverTheConnectionEnds) {
  RandomPlay evening(1);
  for (int pictures = 0; pictures < 12; ++pictures) {
    SCOPED_TRACE(pictures);
    evening.WinRun(pictures);
  }
  TakeFailures();
}

TEST(BadLinks, ChargeARevivalOnceWheneverTheConnectionEnds) {
  RandomPlay evening(1);
  evening.StartRun();
  for (int pictures = 0; pictures < 8; ++pictures) {
    SCOPED_TRACE(pictures);
    evening.PayForRevival(pictures);
  }
  TakeFailures();
}

TEST(BadLinks, CreditARunThoughTheServerForgotTheRequest) {
  RandomPlay evening(1);
  evening.IgnoreNextReward();
  evening.WinRun(-1);
  TakeFailures();
}
