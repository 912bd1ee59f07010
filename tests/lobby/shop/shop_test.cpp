#include <gmock/gmock.h>

#include "battle/town/town_context.h"
#include "core/framework/game_common_funs.h"
#include "lobby/ad_shop/ad_shop_panel.h"
#include "lobby/bag/coins_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/shop/shop_module.h"
#include "lobby/shop/shop_panel.h"
#include "platform/services/services.h"
#include "platform/text.h"
#include "support/lobby_test.h"
#include "support/screen_rect.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;
using enum E_MSG_ID;

namespace {

constexpr int coins = 2, beans = 10, adTicket = 12, bread = 30101, wheat = 30201;
constexpr int lingling = 1004;  // a hero
// Rows of DT_SaleItem: goods of the merchant, of the shop, and of the ad shop.
constexpr int wheatOffer = 101, axeOffer = 102, gunOffer = 9003;
constexpr int breadOffer = 301;
constexpr int soupOffer = 501, pickaxeOffer = 502, linglingOffer = 503;

class ShopTest : public LobbyTest {
 protected:
  ShopTest() {
    player.EnterTown();
    RunSeconds(2);  // until the loading window has closed
  }
  void Open(PanelType window) {
    App_Panel::Instance().ShowWindow(window);
    RunSeconds(0.5);
  }
  void Buy(const char* thing, int left) {
    hand.Press(Format("剩余购买次数:{0}", left), thing);
    hand.Press("购买");
    RunSeconds(0.5);
  }
  LobbyAccount& account = server.Account(77);
  Shop_Module& shop = Shop_Module::GetModule();
};

}  // namespace

TEST_F(ShopTest, SellsGoodsOfTheDayUntilNoneIsLeft) {
  Open(PanelType::WindowID_Shop);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"面包", "剩余购买次数:2"}));
  Buy("面包", 2);  // the player has no beans
  EXPECT_THAT(hand.ReadScreen(), Contains("卢莫豆不足"));
  EXPECT_EQ(account.OwnedCount(bread), 0);
  server.ChangeItems(account, {{beans, 100}});
  for (int left = 2; left > 0; --left) {
    Buy("面包", left);
    EXPECT_THAT(hand.ReadScreen(), Contains("面包"));
    hand.Press("确定");  // closes the window with the bought items
    RunSeconds(0.5);
  }
  EXPECT_EQ(account.OwnedCount(bread), 4);
  EXPECT_EQ(Player_Module::GetModule().GetModuleData().LumoBean, 60u);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"60", "售罄"}));
}

TEST_F(ShopTest, ThePlayerPaysNothingWhenHisBagIsFull) {
  constexpr int axe = 30301, stew = 30103, boxes = 54;
  server.ChangeItems(account, {{axe, boxes}, {beans, 20}});  // each axe takes a box of the bag
  Open(PanelType::WindowID_Shop);
  Buy("面包", 2);
  EXPECT_THAT(hand.ReadScreen(), Contains("背包已满"));
  EXPECT_EQ(account.OwnedCount(beans), 20);
  shop.SendBuySaleItemReq(*shop.Find(soupOffer));  // for an ad: it comes although the bag is full, since the ad is over
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(stew), 2);
  hand.Press("确定");
  server.ChangeItems(account, {{axe, -2}});
  Buy("面包", 2);
  EXPECT_EQ(account.OwnedCount(bread), 2);
  EXPECT_EQ(account.OwnedCount(beans), 0);
}

// The farm and the ranch take them from the warehouse.
TEST_F(ShopTest, SeedsEggsAndFodderGoIntoTheWarehouse) {
  server.ChangeItems(account, {{beans, 100}});
  Open(PanelType::WindowID_Shop);
  for (const auto& [thing, left, item] : {std::tuple("小麦种子", 5, 1001), {"鸡蛋", 2, 60001}, {"饲料麦", 5, 21002}}) {
    Buy(thing, left);
    hand.Press("确定");
    RunSeconds(0.5);
    EXPECT_GT(account.OwnedCount(item, NotifyType_Store), 0) << thing;
  }
}

TEST_F(ShopTest, AllGoodsOfTheDayAreOnTheScreen) {
  Open(PanelType::WindowID_Shop);
  const Node& window = Node::Find("UIRoot")->GetAllBelow<Shop_Panel>().at(0)->GetNode();
  ExpectAllFit(window, window.GetAllBelow<ShopLimitedItem>());
}

TEST_F(ShopTest, TakesTheColumnsOfTheTemplateForLargerGoods) {
  const Node& art = *Assets::FindTemplate("Prefab/UI/Shop/Shop_Panel");
  LayoutGroup& goods =
      art.GetAllBelow<ShopLimitedItemsCtrl>(true).at(0)->GetNode().Child("ItemsParent").Require<LayoutGroup>();
  goods.cellSize = {300, 150};
  goods.columns = 3;
  Open(PanelType::WindowID_Shop);
  const Node& window = Node::Find("UIRoot")->GetAllBelow<Shop_Panel>().at(0)->GetNode();
  ExpectAllFit(window, window.GetAllBelow<ShopLimitedItem>());
}

TEST_F(ShopTest, ShowsAllItemsOfALargePurchaseOnTheScreen) {
  Records<TItemInfo> all(12);
  for (auto& one : all) {
    one = Make<TItemInfo>();
    one->iItemId = bread;
  }
  shop.GetModuleData().BuySuccessItems = NPCTask_Module::GetModule().GetModuleData().AwardItemList = all;
  for (const PanelType id : {PanelType::WindowID_ShopSuccess, PanelType::WindowID_NpcAwardPanel}) {
    Open(id);
    const Node& window = *CUIFrame::Instance().GetControl(GamePanelList::Row(id).ClassName)->ViewObj;
    auto names = window.GetAllBelow<Text>();
    std::erase_if(names, [](const Text* text) { return text->text != "面包"; });
    EXPECT_EQ(names.size(), all.size());
    ExpectAllFit(window, names);
  }
}

TEST_F(ShopTest, RequestsNewGoodsOnceWhenTheCountdownEnds) {
  int asked = 0;
  server.On(E_MSG_ID_QUERY_SALE_ITEM_LIST, [&](LobbyClient& client, const TMsgReqQuerySaleItemList&) {
    const auto reply = Make<TMsgResQuerySaleItemList>();
    reply->vSaleItemList = std::vector<Ref<TSaleItemList>>();
    reply->iChangeDaySec = ++asked < 4 ? 3 : 1000;
    client.SendReply(E_MSG_ID_QUERY_SALE_ITEM_LIST, reply);
  });
  for (int time = 0; time < 3; ++time) {
    Open(PanelType::WindowID_Shop);
    App_Panel::Instance().CloseWindow(PanelType::WindowID_Shop);
  }
  RunSeconds(5);
  EXPECT_EQ(asked, 3);  // while the window is closed, no countdown runs
  Open(PanelType::WindowID_Shop);
  RunSeconds(5);
  EXPECT_EQ(asked, 4);
}

TEST_F(ShopTest, RequestsNewGoodsOnceMoreAfterARefusal) {
  int asked = 0;
  server.On(E_MSG_ID_QUERY_SALE_ITEM_LIST, [&](LobbyClient& client, const TMsgReqQuerySaleItemList&) {
    const auto reply = Make<TMsgResQuerySaleItemList>();
    reply->vSaleItemList = std::vector<Ref<TSaleItemList>>();
    reply->iChangeDaySec = ++asked < 2 ? 3 : 1000;
    client.SendReply(E_MSG_ID_QUERY_SALE_ITEM_LIST, reply);
  });
  Open(PanelType::WindowID_Shop);
  server.RefuseNext(E_MSG_ID_QUERY_SALE_ITEM_LIST, E_SVR_RET_FAILED);
  RunSeconds(5);
  EXPECT_EQ(asked, 2);
  RunSeconds(32);
  EXPECT_EQ(asked, 2);
}

TEST_F(ShopTest, HidesItsCoverWhenTheServerDoesNotReply) {
  server.ignoresRequests = true;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Shop);
  RunSeconds(9);
  EXPECT_ANY_THROW(hand.Press("返回"));
  RunSeconds(2);
  hand.Press("返回");
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Shop));
}

TEST_F(ShopTest, ShowsWhatTheMerchantAndEachAdHaveBrought) {
  CommonShop_Module& merchant = CommonShop_Module::GetModule();
  ServiceLog::Take();
  merchant.SendReqBuySaleItem(wheatOffer, true);  // after an ad
  shop.SendBuyAdTicketByWatchAdReq(true);
  shop.SendBuyAdTicketByWatchAdReq(false);
  RunSeconds(3);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"礼券", "2"}));
  hand.Press("返回");
  EXPECT_EQ(Player_Module::GetModule().GetModuleData().AdTicket, 4u);
  merchant.SendReqBuySaleItem(wheatOffer, false);  // is sold already
  NPCTask_Module::SendReqHHZStoreRefresh(false);
  RunSeconds(0.5);
  EXPECT_EQ(std::exchange(server.clientErrors, {}).size(), 1u);
  merchant.SendReqBuySaleItem(wheatOffer, false);  // without coins
  server.ChangeItems(account, {{coins, 10}});
  merchant.SendReqBuySaleItem(gunOffer, false);
  merchant.SendReqBuySaleItem(wheatOffer, false);
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(wheat, NotifyType_Store), 10);
  EXPECT_TRUE(shop.GetModuleData().BuySuccessItems.empty());
}

TEST_F(ShopTest, ASoldItemLeavesTheMerchantsShelf) {
  constexpr int sale = wheatOffer;
  const auto shelves = [] { return TownContext::Get().store.value().saleIDs; };
  NPCTask_Module::GetModule().SendReqHHZStore();
  RunSeconds(0.5);
  EXPECT_THAT(shelves(), Contains(sale));
  server.IgnoreNext(E_MSG_ID_HHZ_STORE);  // the next list doesn't come at once
  CommonShop_Module::GetModule().SendReqBuySaleItem(sale, true);
  RunSeconds(0.5);
  EXPECT_THAT(shelves(), Not(Contains(sale)));
}

// A slow server may send a list from before the purchase.
TEST_F(ShopTest, AnOlderListDoesNotBringASoldItemBackToTheShelf) {
  constexpr int sale = wheatOffer;
  const auto& store = [] { return TownContext::Get().store; };
  ASSERT_THAT(store().value().saleIDs, Contains(sale));
  server.IgnoreNext(E_MSG_ID_BUY_SALE_ITEM);  // the next request gets no reply
  CommonShop_Module::GetModule().SendReqBuySaleItem(sale, false);
  NPCTask_Module::GetModule().SendReqHHZStore();
  RunSeconds(0.5);
  EXPECT_THAT(store().value().saleIDs, Not(Contains(sale)));
  server.IgnoreNext(E_MSG_ID_HHZ_STORE_REFRESH);
  NPCTask_Module::SendReqHHZStoreRefresh(true);
  NPCTask_Module::GetModule().SendReqHHZStore();
  RunSeconds(0.5);
  EXPECT_FALSE(store());
}

// The server doesn't reply, or its refusal can't be read.
TEST_F(ShopTest, AnItemComesBackToTheShelfWhenItsPurchaseFails) {
  constexpr int sale = wheatOffer;
  const auto shelves = [] { return TownContext::Get().store.value().saleIDs; };
  for (void (LobbyServer::*const spoil)(E_MSG_ID) : {&LobbyServer::IgnoreNext, &LobbyServer::DamageNextReply}) {
    (server.*spoil)(E_MSG_ID_BUY_SALE_ITEM);
    CommonShop_Module::GetModule().SendReqBuySaleItem(sale, false);  // he has no coins
    EXPECT_THAT(shelves(), Not(Contains(sale)));
    RunSeconds(20);
    EXPECT_THAT(shelves(), Contains(sale));
  }
}

TEST_F(ShopTest, APurchaseWithALateReplyIsShownAndLeavesTheShelf) {
  constexpr int sale = wheatOffer;
  const auto shelves = [] { return TownContext::Get().store.value().saleIDs; };
  CommonShop_Module::GetModule().SendReqBuySaleItem(sale, false);  // he has no coins
  RunSeconds(0.5);
  server.ChangeItems(account, {{coins, 100}});
  server.quirks.maxReplySeconds = 60;
  CommonShop_Module::GetModule().SendReqBuySaleItem(sale, false);
  RunFrame();
  server.quirks.maxReplySeconds = 0;
  RunSeconds(20);
  EXPECT_THAT(shelves(), Contains(sale));  // without a reply, it may not have been sold
  RunSeconds(45);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"小麦", "5"}));
  EXPECT_THAT(shelves(), Not(Contains(sale)));
  hand.Press("返回");
  TMsgResBuySaleItem again;
  again.iSaleType = EN_SALE_TYPE_HHZ;
  again.iSaleId = sale;
  server.Write(LobbyServer::EncodeMessage(E_MSG_ID_BUY_SALE_ITEM, again));
  RunSeconds(0.5);
  // The same reply once more shows nothing.
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonReward_Panel));
}

// The first reply is about an earlier purchase in the shop, but it goes to the merchant's request.
TEST_F(ShopTest, ShowsTheMerchantsItemWhenALateReplyComesFirst) {
  server.On(E_MSG_ID_BUY_SALE_ITEM, [](LobbyClient& client, const TMsgReqBuySaleItem& request) {
    for (const auto& [sale, item] : {std::pair(breadOffer, bread), {request.iSaleId, wheat}}) {
      const auto reply = Make<TMsgResBuySaleItem>();
      reply->iSaleId = sale;
      reply->vecItemInfo.push_back(Make<TItemInfo>());
      reply->vecItemInfo[0]->iItemId = item;
      client.SendReply(E_MSG_ID_BUY_SALE_ITEM, reply);
    }
  });
  CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer, false);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"面包", "小麦"}));
}

// Each reply goes to the request after its own.
TEST_F(ShopTest, ShowsBothPurchasesOfTheSameItemWhenTheRepliesComeLate) {
  server.On(E_MSG_ID_BUY_SALE_ITEM, [](LobbyClient&, const TMsgReqBuySaleItem&) {});
  for (const auto& [sale, seconds] : {std::pair(wheatOffer, 1), {axeOffer, 16}, {wheatOffer, 1}}) {
    CommonShop_Module::GetModule().SendReqBuySaleItem(sale, false);
    RunSeconds(seconds);
  }
  for (const int sale : {wheatOffer, axeOffer, wheatOffer}) {
    TMsgResBuySaleItem sold;
    sold.iSaleType = EN_SALE_TYPE_HHZ;
    sold.iSaleId = sale;
    sold.vecItemInfo.push_back(Make<TItemInfo>());
    sold.vecItemInfo[0]->iItemId = wheat;
    server.Write(LobbyServer::EncodeMessage(E_MSG_ID_BUY_SALE_ITEM, sold));
    RunSeconds(0.5);
    EXPECT_THAT(hand.ReadScreen(), Contains("小麦"));
    App_Panel::Instance().CloseWindow(PanelType::WindowID_CommonReward_Panel);
  }
}

// The shop and the merchant send the same kind of request, so each reply may go to the wrong one. The player gets both
// items once, whether the replies name their kind of sale or not.
TEST_F(ShopTest, ThePlayerGetsHisHeroInWhicheverOrderTheRepliesCome) {
  std::map<int, Weak<LobbyClient>> asked;
  server.On(E_MSG_ID_BUY_SALE_ITEM,
            [&](LobbyClient& client, const TMsgReqBuySaleItem& request) { asked[request.iSaleId] = &client; });
  server.ChangeItems(account, {{adTicket, 80}, {coins, 100}});
  shop.Refresh();
  RunSeconds(0.5);
  const auto answer = [&](int sale, bool namesType) {
    const bool isHero = sale == linglingOffer;
    TMsgResBuySaleItem reply;
    reply.iSaleId = sale;
    if (namesType) reply.iSaleType = isHero ? EN_SALE_TYPE_AD : EN_SALE_TYPE_HHZ;
    reply.vecItemInfo.push_back(Make<TItemInfo>());
    reply.vecItemInfo[0]->iItemId = isHero ? lingling : wheat;
    reply.vecItemInfo[0]->iItemType = isHero ? E_SERVER_ITEM_TYPE_ROLE : E_SERVER_ITEM_TYPE_BASE_ITEM;
    asked.at(sale)->SendReply(E_MSG_ID_BUY_SALE_ITEM, reply);
    RunSeconds(0.5);
  };
  for (const bool namesType : {true, false}) {
    for (const int first : {wheatOffer, linglingOffer}) {
      for (const int firstToAnswer : {wheatOffer, linglingOffer}) {
        for (const double late : {0.0, 20.0}) {
          RoleEditing_Module::GetModule().GetModuleData() = {};
          for (const int sale : {first, wheatOffer + linglingOffer - first}) {
            if (sale == linglingOffer)
              shop.SendBuySaleItemReq(*shop.Find(linglingOffer));
            else
              CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer, false);
            RunSeconds(sale == first ? late : 0.5);
          }
          answer(firstToAnswer, namesType);
          answer(wheatOffer + linglingOffer - firstToAnswer, namesType);
          const auto texts = hand.ReadScreen();
          EXPECT_EQ(std::ranges::count(texts, "灵灵"), 1);
          EXPECT_EQ(std::ranges::count(texts, "小麦"), 1);
          EXPECT_TRUE(RoleEditing_Module::GetModule().Find(lingling));
          App_Panel::Instance().CloseWindow(PanelType::WindowID_ShopSuccess);
          App_Panel::Instance().CloseWindow(PanelType::WindowID_CommonReward_Panel);
        }
      }
    }
  }
}

TEST_F(ShopTest, ARefusedItemComesBackToTheShelfWhenTheShopsReplyFollows) {
  Weak<LobbyClient> asked;
  server.On(E_MSG_ID_BUY_SALE_ITEM, [&](LobbyClient& client, const TMsgReqBuySaleItem&) { asked = &client; });
  server.ChangeItems(account, {{beans, 20}});
  shop.Refresh();
  RunSeconds(0.5);
  shop.SendBuySaleItemReq(*shop.Find(breadOffer));
  CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer, false);
  RunSeconds(0.5);
  TMsgResBuySaleItem refused, sold;
  refused.iRet = E_SVR_RET_FAILED;
  sold.iSaleType = EN_SALE_TYPE_DAY_SELECTION;
  asked->SendReply(E_MSG_ID_BUY_SALE_ITEM, refused);
  asked->SendReply(E_MSG_ID_BUY_SALE_ITEM, sold);
  RunSeconds(1);
  EXPECT_THAT(TownContext::Get().store.value().saleIDs, Contains(wheatOffer));
}

TEST_F(ShopTest, AListReplacesOnlyTheListOfItsOwnKind) {
  const auto answer = [&](int saleType, std::vector<int> items) {
    server.On(E_MSG_ID_QUERY_SALE_ITEM_LIST, [=](LobbyClient& client, const TMsgReqQuerySaleItemList&) {
      const auto reply = Make<TMsgResQuerySaleItemList>();
      const auto list = Make<TSaleItemList>();
      list->eSaleType = saleType;
      for (const int item : items) {
        list->vSaleItemList.push_back(Make<TSaleItemInfo>());
        list->vSaleItemList.back()->iItemId = item;
        list->vSaleItemList.back()->iHotSale = list->vSaleItemList.back()->iGroupID = 1;
      }
      reply->vSaleItemList.push_back(list);
      client.SendReply(E_MSG_ID_QUERY_SALE_ITEM_LIST, reply);
    });
    shop.SendQuerySaleItemListReq(EN_SALE_TYPE_ALL, false);
    RunSeconds(0.5);
  };
  answer(EN_SALE_TYPE_AD, {bread});
  answer(EN_SALE_TYPE_CHARGE, {beans, 999999});  // there is no such item
  answer(EN_SALE_TYPE_ALL, {bread});
  EXPECT_EQ(shop.GetSaleItemList(EN_SALE_TYPE_AD).size(), 1u);
  EXPECT_EQ(shop.GetSaleItemList(EN_SALE_TYPE_CHARGE).size(), 1u);
  EXPECT_TRUE(shop.GetSaleItemList(EN_SALE_TYPE_ALL).empty());
  EXPECT_TRUE(shop.CheckAlert(EN_SALE_TYPE_AD));
  EXPECT_FALSE(shop.CheckAlert(EN_SALE_TYPE_CHARGE));
  answer(EN_SALE_TYPE_AD, {});
  EXPECT_TRUE(shop.GetSaleItemList(EN_SALE_TYPE_AD).empty());
  EXPECT_FALSE(shop.CheckAlert(EN_SALE_TYPE_AD));
}

TEST_F(ShopTest, SellsBeansAfterAConfirmation) {
  Open(PanelType::WindowID_TopUp);
  server.ChangeItems(account, {{coins, 10}});
  RunSeconds(0.5);
  hand.Press("25", "300颗卢莫豆");
  EXPECT_THAT(hand.ReadScreen(), Contains("卢莫豆X300"));
  hand.Press("购买");
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(beans), 0);  // not enough coins
  hand.Press("6", "60颗卢莫豆");
  hand.Press("购买");
  RunSeconds(0.5);
  hand.Press("确定");
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"4", "60"}));
}

TEST_F(ShopTest, TheAdShopSellsForTicketsAndForAds) {
  Open(PanelType::WindowID_AdShop);
  const auto texts = hand.ReadScreen();
  const auto place = [&](const char* thing) { return std::ranges::find(texts, thing) - texts.begin(); };
  EXPECT_GT(place("木材"), place("灵灵"));  // read from the front to the back: the last one comes first
  EXPECT_GT(place("灵灵"), place("镐子"));
  constexpr int pickaxe = 30302;
  for (const char* const tickets : {"2", "4"}) {  // the pickaxe costs 3 tickets
    hand.Press("镐子");
    hand.Press("购买");
    RunSeconds(0.5);
    hand.Press("看广告");
    RunSeconds(0.5);
    EXPECT_THAT(hand.ReadScreen(), Contains(tickets));
    hand.Press("返回");  // closes the window with the tickets
  }
  hand.Press("镐子");
  hand.Press("购买");
  RunSeconds(0.5);
  hand.Press("确定");
  EXPECT_EQ(account.OwnedCount(pickaxe), 1);

  hand.Press("免费");
  RunSeconds(0.1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"免费商城", "南瓜汤", "剩余次数：2"}));
  hand.Press("领取");
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"南瓜汤", "礼券"}));  // the bought soup, and the tickets for the ad
  hand.Press("确定");
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"剩余次数：1", "3"}));
  hand.Press("看广告刷新");
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"剩余次数：2", "5"}));
}

TEST_F(ShopTest, AllGoodsOfTheAdShopCanBeScrolledIntoView) {
  Open(PanelType::WindowID_AdShop);
  for (const AdShopGroupType group : {AdShopGroupType::Gift, AdShopGroupType::Free}) {
    for (int more = 0; more < 30; ++more) {
      const auto entry = Make<TSaleItemInfo>();
      entry->iSaleId = pickaxeOffer;
      entry->iItemId = bread;
      entry->iGroupID = int(group);
      shop.GetModuleData().AllSaleItemList[EN_SALE_TYPE_AD].push_back(entry);
    }
  }
  CUIFrame::SendNotification(N::Mode_Shopping::UpdateAll);
  RunSeconds(0.1);
  const Node& window = Node::Find("UIRoot")->GetAllBelow<AdShop_Panel>().at(0)->GetNode();
  const auto gifts = window.GetAllBelow<AdShopGiftItem>();
  EXPECT_GT(gifts.size(), 30);
  ExpectAllFit(window, gifts);
  hand.Press("免费");  // this list was filled while it was hidden
  const auto goods = window.GetAllBelow<AdShopFreeItem>();
  EXPECT_GT(goods.size(), 30);
  ExpectAllFit(window, goods);
}

TEST_F(ShopTest, TheAdShopsRedPointComesBackWithTheNextDay) {
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
  shop.Refresh();
  const auto isLit = [&] {
    RunSeconds(31);  // until the town's window was filled again
    return GameUtility::FindDeepChild(*Node::Find("UIRoot"), "Img_AdShopRedNode")->IsActive();
  };
  EXPECT_TRUE(isLit());
  for (int day = 0; day < 2; ++day) {
    Open(PanelType::WindowID_AdShop);
    App_Panel::Instance().CloseWindow(PanelType::WindowID_AdShop);
    EXPECT_FALSE(isLit());
    player.clock.AdvanceNs(86400LL * 1'000'000'000);
    if (day == 1) {  // also if the server refuses the first list
      server.RefuseNext(E_MSG_ID_QUERY_SALE_ITEM_LIST, E_SVR_RET_FAILED);
      for (int i = 0; i < 2; ++i) shop.Refresh(), RunSeconds(0.5);
    }
    EXPECT_TRUE(isLit());
  }
}

TEST_F(ShopTest, AnAdPaysForAnItemThatHasLeftTheListMeanwhile) {
  Open(PanelType::WindowID_AdShop);
  hand.Press("免费");
  RunSeconds(0.1);
  HeadlessServices::adShowResults.clear();  // the ad doesn't end by itself
  hand.Press("领取");
  shop.GetModuleData().AllSaleItemList.clear();
  HeadlessServices::adShowResults = {"1", "4", "3"};
  HeadlessServices::SendAdResult("4");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"南瓜汤", "礼券"}));
}

TEST_F(ShopTest, AHeroWhoIsForSaleBelongsToThePlayerAtOnce) {
  Open(PanelType::WindowID_AdShop);
  server.ChangeItems(account, {{adTicket, 80}});
  RunSeconds(0.5);
  hand.Press("灵灵");
  hand.Press("购买");
  RunSeconds(0.5);
  EXPECT_TRUE(RoleEditing_Module::GetModule().Find(lingling));
  shop.SendQuerySaleItemListReq(EN_SALE_TYPE_AD, true);
  RunSeconds(0.5);
  EXPECT_EQ(shop.Find(pickaxeOffer)->iBuyNum, 0);
  EXPECT_EQ(shop.Find(linglingOffer)->iBuyNum, 1);  // the hero counts as bought also after the goods have changed
}

TEST_F(ShopTest, ThePlayerGetsHisHeroWhenTheReplyIsUnreadable) {
  Open(PanelType::WindowID_AdShop);
  server.ChangeItems(account, {{adTicket, 80}});
  RunSeconds(0.5);
  server.DamageNextReply(E_MSG_ID_BUY_SALE_ITEM);
  shop.SendBuySaleItemReq(*shop.Find(linglingOffer));
  RunSeconds(5);
  EXPECT_TRUE(RoleEditing_Module::GetModule().Find(lingling));
}

TEST_F(ShopTest, EachAdPaysForOneItemWhenTheServerIsSlow) {
  Open(PanelType::WindowID_AdShop);
  hand.Press("免费");
  RunSeconds(0.1);
  std::vector<Weak<LobbyClient>> asked;
  server.On(E_MSG_ID_BUY_SALE_ITEM,
            [&](LobbyClient& client, const TMsgReqBuySaleItem&) { asked.emplace_back(&client); });
  ServiceLog::Take();
  for (const std::size_t ads : {1, 2}) {
    for (int press = 0; press < 3; ++press) {
      hand.Press("领取");
      RunSeconds(1);
    }
    EXPECT_EQ(std::ranges::count(ServiceLog::Take(), "ads ShowAd 1"), 1);
    ASSERT_EQ(asked.size(), ads);
    server.ChangeItems(account, {{adTicket, 1}});  // the window is filled again
    RunSeconds(0.5);
    EXPECT_THAT(hand.ReadScreen(), Contains("剩余次数：1"));
    asked.back()->SendReply(E_MSG_ID_BUY_SALE_ITEM, TMsgResBuySaleItem());
    RunSeconds(2);
    App_Panel::Instance().CloseWindow(PanelType::WindowID_ShopSuccess);
  }
}

TEST_F(ShopTest, CountsFreeItemsWithoutAConnection) {
  Open(PanelType::WindowID_AdShop);
  hand.Press("免费");
  RunSeconds(0.1);
  ServiceLog::Take();
  server.ignoresRequests = true;
  for (int press = 0; press < 4; ++press) {  // two are left
    hand.Press("领取");
    RunSeconds(1);
    server.DisconnectAll();
    RunSeconds(4);
  }
  server.ignoresRequests = false;
  server.DisconnectAll();
  RunSeconds(10);
  EXPECT_EQ(std::ranges::count(ServiceLog::Take(), "ads ShowAd 1"), 2);
}
