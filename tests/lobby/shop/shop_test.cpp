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
// Rows of DT_SaleItem: goods of the merchant, of the shop, and of the ad shop. Two loaves of bread cost 20 beans.
constexpr int wheatOffer = 101, axeOffer = 102, gunOffer = 9003;
constexpr int breadOffer = 301;
constexpr int soupOffer = 501, pickaxeOffer = 502, linglingOffer = 503;

// --- texts on the screen
constexpr const char *buyButton = "购买", *okButton = "确定", *backButton = "返回";
constexpr const char *breadName = "面包", *wheatName = "小麦", *soupName = "南瓜汤", *pickaxeName = "镐子",
                     *linglingName = "灵灵", *ticketsName = "礼券";
// In the ad shop: the page with the goods that are paid with an ad, and the button of each.
constexpr const char *freeTab = "免费", *claimButton = "领取";

constexpr bool afterAd = true;                      // the player has watched an ad in place of paying
constexpr const char* adWasShown = "ads ShowAd 1";  // in the ServiceLog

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
  void Buy(const char* name, int purchasesLeft) {
    hand.Press(Format("剩余购买次数:{0}", purchasesLeft), name);  // "Purchases left:2"
    hand.Press(buyButton);
    RunSeconds(0.5);
  }
  LobbyAccount& account = server.Account(77);  // the player's
  Shop_Module& shop = Shop_Module::GetModule();
};

}  // namespace

TEST_F(ShopTest, SellsGoodsOfTheDayUntilNoneIsLeft) {
  Open(PanelType::WindowID_Shop);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({breadName, "剩余购买次数:2"}));
  Buy(breadName, 2);                                       // the player has no beans
  EXPECT_THAT(hand.ReadScreen(), Contains("卢莫豆不足"));  // "Not enough beans"
  EXPECT_EQ(account.OwnedCount(bread), 0);
  server.ChangeItems(account, {{beans, 100}});
  for (int left = 2; left > 0; --left) {
    Buy(breadName, left);
    EXPECT_THAT(hand.ReadScreen(), Contains(breadName));
    hand.Press(okButton);  // closes the window with the bought items
    RunSeconds(0.5);
  }
  EXPECT_EQ(account.OwnedCount(bread), 2 * 2);
  EXPECT_EQ(Player_Module::GetModule().GetModuleData().LumoBean, 60u);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"60", "售罄"}));  // the beans, and "sold out"
}

TEST_F(ShopTest, ThePlayerPaysNothingWhenHisBagIsFull) {
  constexpr int axe = 30301, soup = 30103;
  constexpr int boxes = 54;                                  // the bag's 60 slots without the shortcut bar
  server.ChangeItems(account, {{axe, boxes}, {beans, 20}});  // each axe takes a box, and bread needs one, too
  Open(PanelType::WindowID_Shop);
  Buy(breadName, 2);
  EXPECT_THAT(hand.ReadScreen(), Contains("背包已满"));  // "Your bag is full"
  EXPECT_EQ(account.OwnedCount(beans), 20);
  // The soup is paid with an ad. The player gets it although his bag is full, since he has watched the ad already.
  shop.SendBuySaleItemReq(*shop.Find(soupOffer));
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(soup), 2);
  hand.Press(okButton);
  server.ChangeItems(account, {{axe, -2}});
  Buy(breadName, 2);
  EXPECT_EQ(account.OwnedCount(bread), 2);
  EXPECT_EQ(account.OwnedCount(beans), 0);
}

// The farm and the ranch take them from the warehouse.
TEST_F(ShopTest, SeedsEggsAndFodderGoIntoTheWarehouse) {
  server.ChangeItems(account, {{beans, 100}});
  Open(PanelType::WindowID_Shop);
  constexpr int wheatSeed = 1001, egg = 60001, hay = 21002;
  for (const auto& [name, purchasesLeft, item] :
       {std::tuple("小麦种子", 5, wheatSeed), {"鸡蛋", 2, egg}, {"饲料麦", 5, hay}}) {
    Buy(name, purchasesLeft);
    hand.Press(okButton);
    RunSeconds(0.5);
    EXPECT_GT(account.OwnedCount(item, NotifyType_Store), 0) << name;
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
  Records<TItemInfo> items(12);
  for (auto& item : items) {
    item = Make<TItemInfo>();
    item->iItemId = bread;
  }
  shop.GetModuleData().BuySuccessItems = NPCTask_Module::GetModule().GetModuleData().AwardItemList = items;
  for (const PanelType id : {PanelType::WindowID_ShopSuccess, PanelType::WindowID_NpcAwardPanel}) {
    Open(id);
    const Node& window = *CUIFrame::Instance().GetControl(GamePanelList::Row(id).ClassName)->ViewObj;
    auto names = window.GetAllBelow<Text>();
    std::erase_if(names, [](const Text* text) { return text->text != breadName; });
    EXPECT_EQ(names.size(), items.size());
    ExpectAllFit(window, names);
  }
}

TEST_F(ShopTest, RequestsNewGoodsOnceWhenTheCountdownEnds) {
  int requests = 0;
  server.On(E_MSG_ID_QUERY_SALE_ITEM_LIST, [&](LobbyClient& client, const TMsgReqQuerySaleItemList&) {
    const auto reply = Make<TMsgResQuerySaleItemList>();
    reply->vSaleItemList = std::vector<Ref<TSaleItemList>>();
    reply->iChangeDaySec = ++requests < 4 ? 3 : 1000;
    client.SendReply(E_MSG_ID_QUERY_SALE_ITEM_LIST, reply);
  });
  for (int visit = 0; visit < 3; ++visit) {
    Open(PanelType::WindowID_Shop);
    App_Panel::Instance().CloseWindow(PanelType::WindowID_Shop);
  }
  RunSeconds(5);           // longer than the 3 s
  EXPECT_EQ(requests, 3);  // one for each visit: while the window is closed, no countdown runs
  Open(PanelType::WindowID_Shop);
  RunSeconds(5);
  EXPECT_EQ(requests, 4);
}

TEST_F(ShopTest, RequestsNewGoodsOnceMoreAfterARefusal) {
  int requests = 0;  // without the refused one
  server.On(E_MSG_ID_QUERY_SALE_ITEM_LIST, [&](LobbyClient& client, const TMsgReqQuerySaleItemList&) {
    const auto reply = Make<TMsgResQuerySaleItemList>();
    reply->vSaleItemList = std::vector<Ref<TSaleItemList>>();
    reply->iChangeDaySec = ++requests < 2 ? 3 : 1000;
    client.SendReply(E_MSG_ID_QUERY_SALE_ITEM_LIST, reply);
  });
  Open(PanelType::WindowID_Shop);
  server.RefuseNext(E_MSG_ID_QUERY_SALE_ITEM_LIST, E_SVR_RET_FAILED);
  RunSeconds(5);  // the countdown of 3 s ends, and the server refuses. That refreshes the shop at once
  EXPECT_EQ(requests, 2);
  RunSeconds(32);  // the retry, 30 s after a refusal, isn't needed any more
  EXPECT_EQ(requests, 2);
}

TEST_F(ShopTest, HidesItsCoverWhenTheServerDoesNotReply) {
  server.ignoresRequests = true;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Shop);
  RunSeconds(9);
  EXPECT_ANY_THROW(hand.Press(backButton));  // the cover is in front of the button
  RunSeconds(2);                             // the cover hides after 10 s
  hand.Press(backButton);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Shop));
}

TEST_F(ShopTest, ShowsWhatTheMerchantAndEachAdHaveBrought) {
  CommonShop_Module& merchant = CommonShop_Module::GetModule();
  ServiceLog::Take();
  merchant.SendReqBuySaleItem(wheatOffer, afterAd);
  for (const bool opensWindow : {true, false}) shop.SendBuyAdTicketByWatchAdReq(opensWindow);
  RunSeconds(3);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({ticketsName, "2"}));
  hand.Press(backButton);
  EXPECT_EQ(Player_Module::GetModule().GetModuleData().AdTicket, 4u);

  merchant.SendReqBuySaleItem(wheatOffer);  // he has sold it already
  NPCTask_Module::SendReqHHZStoreRefresh(false);
  RunSeconds(0.5);
  EXPECT_EQ(std::exchange(server.clientErrors, {}).size(), 1u);  // about the wheat that wasn't for sale

  merchant.SendReqBuySaleItem(wheatOffer);  // the player has no coins
  server.ChangeItems(account, {{coins, 10}});
  merchant.SendReqBuySaleItem(gunOffer);
  merchant.SendReqBuySaleItem(wheatOffer);
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(wheat, NotifyType_Store), 2 * 5);  // for the ad, and for ten coins
  EXPECT_TRUE(shop.GetModuleData().BuySuccessItems.empty());
}

TEST_F(ShopTest, ASoldItemLeavesTheMerchantsShelf) {
  const auto shelves = [] { return TownContext::Get().store.value().saleIDs; };
  NPCTask_Module::GetModule().SendReqHHZStore();
  RunSeconds(0.5);
  EXPECT_THAT(shelves(), Contains(wheatOffer));
  server.IgnoreNext(E_MSG_ID_HHZ_STORE);  // the next list doesn't come at once
  CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer, afterAd);
  RunSeconds(0.5);
  EXPECT_THAT(shelves(), Not(Contains(wheatOffer)));
}

// A slow server may send a list from before the purchase.
TEST_F(ShopTest, AnOlderListDoesNotBringASoldItemBackToTheShelf) {
  const auto store = [] { return TownContext::Get().store; };  // empty: no list has come
  ASSERT_THAT(store().value().saleIDs, Contains(wheatOffer));
  server.IgnoreNext(E_MSG_ID_BUY_SALE_ITEM);  // the next request gets no reply
  CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer);
  NPCTask_Module::GetModule().SendReqHHZStore();
  RunSeconds(0.5);
  EXPECT_THAT(store().value().saleIDs, Not(Contains(wheatOffer)));
  server.IgnoreNext(E_MSG_ID_HHZ_STORE_REFRESH);
  NPCTask_Module::SendReqHHZStoreRefresh(true);
  NPCTask_Module::GetModule().SendReqHHZStore();
  RunSeconds(0.5);
  EXPECT_FALSE(store());
}

// The server doesn't reply, or its refusal can't be read.
TEST_F(ShopTest, AnItemComesBackToTheShelfWhenItsPurchaseFails) {
  const auto shelves = [] { return TownContext::Get().store.value().saleIDs; };
  for (const auto causeFault : {&LobbyServer::IgnoreNext, &LobbyServer::DamageNextReply}) {
    (server.*causeFault)(E_MSG_ID_BUY_SALE_ITEM);
    CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer);  // he has no coins
    EXPECT_THAT(shelves(), Not(Contains(wheatOffer)));
    RunSeconds(20);  // after 15 s, the client requests the shelves again
    EXPECT_THAT(shelves(), Contains(wheatOffer));
  }
}

TEST_F(ShopTest, APurchaseWithALateReplyIsShownAndLeavesTheShelf) {
  const auto shelves = [] { return TownContext::Get().store.value().saleIDs; };
  CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer);  // he has no coins
  RunSeconds(0.5);
  server.ChangeItems(account, {{coins, 100}});
  server.quirks.maxReplySeconds = 60;
  CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer);
  RunFrame();
  server.quirks.maxReplySeconds = 0;  // for the later requests
  RunSeconds(20);
  EXPECT_THAT(shelves(), Contains(wheatOffer));  // without a reply, it may not have been sold
  RunSeconds(45);                                // until the reply has come
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({wheatName, "5"}));
  EXPECT_THAT(shelves(), Not(Contains(wheatOffer)));
  hand.Press(backButton);

  // The same reply once more shows nothing.
  TMsgResBuySaleItem sameReply;
  sameReply.iSaleType = EN_SALE_TYPE_HHZ;
  sameReply.iSaleId = wheatOffer;
  server.Write(LobbyServer::EncodeMessage(E_MSG_ID_BUY_SALE_ITEM, sameReply));
  RunSeconds(0.5);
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
  CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({breadName, wheatName}));
}

// Each reply goes to the request after its own.
TEST_F(ShopTest, ShowsBothPurchasesOfTheSameItemWhenTheRepliesComeLate) {
  server.On(E_MSG_ID_BUY_SALE_ITEM, [](LobbyClient&, const TMsgReqBuySaleItem&) {});  // sends no reply
  // After 16 s, the first two purchases are overdue, and the wheat is for sale again.
  for (const auto& [sale, seconds] : {std::pair(wheatOffer, 1), {axeOffer, 16}, {wheatOffer, 1}}) {
    CommonShop_Module::GetModule().SendReqBuySaleItem(sale);
    RunSeconds(seconds);
  }
  for (const int sale : {wheatOffer, axeOffer, wheatOffer}) {
    TMsgResBuySaleItem reply;
    reply.iSaleType = EN_SALE_TYPE_HHZ;
    reply.iSaleId = sale;
    reply.vecItemInfo.push_back(Make<TItemInfo>());
    reply.vecItemInfo[0]->iItemId = wheat;  // in all three, so each window shows wheat
    server.Write(LobbyServer::EncodeMessage(E_MSG_ID_BUY_SALE_ITEM, reply));
    RunSeconds(0.5);
    EXPECT_THAT(hand.ReadScreen(), Contains(wheatName));
    App_Panel::Instance().CloseWindow(PanelType::WindowID_CommonReward_Panel);
  }
}

// The shop and the merchant send the same kind of request, so each reply may go to the wrong one. The player gets both
// items once, whether the replies name their kind of sale or not.
TEST_F(ShopTest, ThePlayerGetsHisHeroInWhicheverOrderTheRepliesCome) {
  std::map<int, Weak<LobbyClient>> requests;  // the client that sent the last one, by the sale's id
  server.On(E_MSG_ID_BUY_SALE_ITEM,
            [&](LobbyClient& client, const TMsgReqBuySaleItem& request) { requests[request.iSaleId] = &client; });
  server.ChangeItems(account, {{adTicket, 80}, {coins, 100}});
  shop.Refresh();
  RunSeconds(0.5);
  const auto buy = [&](int sale) {
    if (sale == linglingOffer)
      shop.SendBuySaleItemReq(*shop.Find(linglingOffer));
    else
      CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer);
  };
  const auto sendReply = [&](int sale, bool namesType) {
    const bool isHero = sale == linglingOffer;
    TMsgResBuySaleItem reply;
    reply.iSaleId = sale;
    if (namesType) reply.iSaleType = isHero ? EN_SALE_TYPE_AD : EN_SALE_TYPE_HHZ;
    reply.vecItemInfo.push_back(Make<TItemInfo>());
    reply.vecItemInfo[0]->iItemId = isHero ? lingling : wheat;
    reply.vecItemInfo[0]->iItemType = isHero ? E_SERVER_ITEM_TYPE_ROLE : E_SERVER_ITEM_TYPE_BASE_ITEM;
    requests.at(sale)->SendReply(E_MSG_ID_BUY_SALE_ITEM, reply);
    RunSeconds(0.5);
  };
  constexpr std::array<int, 2> orders[] = {{wheatOffer, linglingOffer}, {linglingOffer, wheatOffer}};
  for (const bool namesType : {true, false}) {
    for (const auto& requestOrder : orders) {
      for (const auto& replyOrder : orders) {
        for (const double pause : {0.0, 20.0}) {  // s. After 20 s, the first purchase is overdue
          RoleEditing_Module::GetModule().GetModuleData() = {};
          buy(requestOrder[0]);
          RunSeconds(pause);
          buy(requestOrder[1]);
          RunSeconds(0.5);
          for (const int sale : replyOrder) sendReply(sale, namesType);
          const auto texts = hand.ReadScreen();
          EXPECT_EQ(std::ranges::count(texts, linglingName), 1);
          EXPECT_EQ(std::ranges::count(texts, wheatName), 1);
          EXPECT_TRUE(RoleEditing_Module::GetModule().Find(lingling));
          App_Panel::Instance().CloseWindow(PanelType::WindowID_ShopSuccess);
          App_Panel::Instance().CloseWindow(PanelType::WindowID_CommonReward_Panel);
        }
      }
    }
  }
}

TEST_F(ShopTest, ARefusedItemComesBackToTheShelfWhenTheShopsReplyFollows) {
  Weak<LobbyClient> buyer;
  server.On(E_MSG_ID_BUY_SALE_ITEM, [&](LobbyClient& client, const TMsgReqBuySaleItem&) { buyer = &client; });
  server.ChangeItems(account, {{beans, 20}});
  shop.Refresh();
  RunSeconds(0.5);
  shop.SendBuySaleItemReq(*shop.Find(breadOffer));
  CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer);
  RunSeconds(0.5);
  TMsgResBuySaleItem merchantsRefusal, shopsReply;
  merchantsRefusal.iRet = E_SVR_RET_FAILED;
  shopsReply.iSaleType = EN_SALE_TYPE_DAY_SELECTION;
  buyer->SendReply(E_MSG_ID_BUY_SALE_ITEM, merchantsRefusal);
  buyer->SendReply(E_MSG_ID_BUY_SALE_ITEM, shopsReply);
  RunSeconds(1);
  EXPECT_THAT(TownContext::Get().store.value().saleIDs, Contains(wheatOffer));
}

TEST_F(ShopTest, AListReplacesOnlyTheListOfItsOwnKind) {
  const auto receiveList = [&](int saleType, std::vector<int> items) {
    server.On(E_MSG_ID_QUERY_SALE_ITEM_LIST, [=](LobbyClient& client, const TMsgReqQuerySaleItemList&) {
      const auto reply = Make<TMsgResQuerySaleItemList>();
      const auto list = Make<TSaleItemList>();
      list->eSaleType = saleType;
      for (const int item : items) {
        const auto sale = Make<TSaleItemInfo>();
        sale->iItemId = item;
        sale->iHotSale = 1;  // a special offer, which CheckAlert() reports
        sale->iGroupID = int(AdShopGroupType::Gift);
        list->vSaleItemList.push_back(sale);
      }
      reply->vSaleItemList.push_back(list);
      client.SendReply(E_MSG_ID_QUERY_SALE_ITEM_LIST, reply);
    });
    shop.SendQuerySaleItemListReq(EN_SALE_TYPE_ALL);
    RunSeconds(0.5);
  };
  constexpr int unknownItem = 999999;  // not in the tables
  receiveList(EN_SALE_TYPE_AD, {bread});
  receiveList(EN_SALE_TYPE_CHARGE, {beans, unknownItem});
  receiveList(EN_SALE_TYPE_ALL, {bread});  // no list has this type: it is ignored
  EXPECT_EQ(shop.GetSaleItemList(EN_SALE_TYPE_AD).size(), 1u);
  EXPECT_EQ(shop.GetSaleItemList(EN_SALE_TYPE_CHARGE).size(), 1u);
  EXPECT_TRUE(shop.GetSaleItemList(EN_SALE_TYPE_ALL).empty());
  EXPECT_TRUE(shop.CheckAlert(EN_SALE_TYPE_AD));
  EXPECT_FALSE(shop.CheckAlert(EN_SALE_TYPE_CHARGE));
  receiveList(EN_SALE_TYPE_AD, {});
  EXPECT_TRUE(shop.GetSaleItemList(EN_SALE_TYPE_AD).empty());
  EXPECT_FALSE(shop.CheckAlert(EN_SALE_TYPE_AD));
}

TEST_F(ShopTest, SellsBeansAfterAConfirmation) {
  Open(PanelType::WindowID_TopUp);
  server.ChangeItems(account, {{coins, 10}});
  RunSeconds(0.5);
  hand.Press("25", "300颗卢莫豆");  // 300 beans for 25 coins
  EXPECT_THAT(hand.ReadScreen(), Contains("卢莫豆X300"));
  hand.Press(buyButton);
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(beans), 0);  // not enough coins
  hand.Press("6", "60颗卢莫豆");            // 60 beans for 6 coins
  hand.Press(buyButton);
  RunSeconds(0.5);
  hand.Press(okButton);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"4", "60"}));  // coins, beans
}

TEST_F(ShopTest, TheAdShopSellsForTicketsAndForAds) {
  Open(PanelType::WindowID_AdShop);
  // The goods are in this order: timber, Lingling, the pickaxe. ReadScreen() begins with the last one.
  const auto texts = hand.ReadScreen();
  const auto indexOf = [&](const char* name) { return std::ranges::find(texts, name) - texts.begin(); };
  EXPECT_GT(indexOf("木材"), indexOf(linglingName));
  EXPECT_GT(indexOf(linglingName), indexOf(pickaxeName));
  constexpr int pickaxe = 30302;
  for (const char* const tickets : {"2", "4"}) {  // the pickaxe costs 3 tickets, and an ad brings 2
    hand.Press(pickaxeName);
    hand.Press(buyButton);
    RunSeconds(0.5);
    hand.Press("看广告");  // "watch an ad"
    RunSeconds(0.5);
    EXPECT_THAT(hand.ReadScreen(), Contains(tickets));
    hand.Press(backButton);  // closes the window with the tickets
  }
  hand.Press(pickaxeName);
  hand.Press(buyButton);
  RunSeconds(0.5);
  hand.Press(okButton);
  EXPECT_EQ(account.OwnedCount(pickaxe), 1);

  hand.Press(freeTab);
  RunSeconds(0.1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"免费商城", soupName, "剩余次数：2"}));  // "Free goods", "2 times left"
  hand.Press(claimButton);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({soupName, ticketsName}));  // the bought soup, and the tickets for the ad
  hand.Press(okButton);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"剩余次数：1", "3"}));  // "1 time left", and the tickets
  hand.Press("看广告刷新");                                            // "watch an ad for new goods"
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"剩余次数：2", "5"}));
}

TEST_F(ShopTest, AllGoodsOfTheAdShopCanBeScrolledIntoView) {
  Open(PanelType::WindowID_AdShop);
  for (const AdShopGroupType group : {AdShopGroupType::Gift, AdShopGroupType::Free}) {
    for (int added = 0; added < 30; ++added) {
      const auto sale = Make<TSaleItemInfo>();
      sale->iSaleId = pickaxeOffer;
      sale->iItemId = bread;
      sale->iGroupID = int(group);
      shop.GetModuleData().AllSaleItemList[EN_SALE_TYPE_AD].push_back(sale);
    }
  }
  CUIFrame::SendNotification(N::Mode_Shopping::UpdateAll);
  RunSeconds(0.1);
  const Node& window = Node::Find("UIRoot")->GetAllBelow<AdShop_Panel>().at(0)->GetNode();
  const auto gifts = window.GetAllBelow<AdShopGiftItem>();
  EXPECT_GT(gifts.size(), 30);
  ExpectAllFit(window, gifts);
  hand.Press(freeTab);  // this list was filled while it was hidden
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
    player.clock.AdvanceNs(24 * 3600 * 1'000'000'000LL);
    if (day == 1) {  // also if the server refuses the first list
      server.RefuseNext(E_MSG_ID_QUERY_SALE_ITEM_LIST, E_SVR_RET_FAILED);
      for (int attempt = 0; attempt < 2; ++attempt) {
        shop.Refresh();
        RunSeconds(0.5);
      }
    }
    EXPECT_TRUE(isLit());
  }
}

TEST_F(ShopTest, AnAdPaysForAnItemThatHasLeftTheListMeanwhile) {
  Open(PanelType::WindowID_AdShop);
  hand.Press(freeTab);
  RunSeconds(0.1);
  HeadlessServices::adShowResults.clear();  // the ad doesn't end by itself
  hand.Press(claimButton);
  shop.GetModuleData().AllSaleItemList.clear();
  HeadlessServices::adShowResults = {HeadlessServices::adBegins, HeadlessServices::adRewarded,
                                     HeadlessServices::adClosed};
  HeadlessServices::SendAdResult(HeadlessServices::adRewarded);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({soupName, ticketsName}));
}

TEST_F(ShopTest, AHeroWhoIsForSaleBelongsToThePlayerAtOnce) {
  Open(PanelType::WindowID_AdShop);
  server.ChangeItems(account, {{adTicket, 80}});
  RunSeconds(0.5);
  hand.Press(linglingName);
  hand.Press(buyButton);
  RunSeconds(0.5);
  EXPECT_TRUE(RoleEditing_Module::GetModule().Find(lingling));
  constexpr bool replacesGoods = true;
  shop.SendQuerySaleItemListReq(EN_SALE_TYPE_AD, replacesGoods);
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
  hand.Press(freeTab);
  RunSeconds(0.1);
  std::vector<Weak<LobbyClient>> requests;  // by the client that sent them
  server.On(E_MSG_ID_BUY_SALE_ITEM,
            [&](LobbyClient& client, const TMsgReqBuySaleItem&) { requests.emplace_back(&client); });
  ServiceLog::Take();
  for (const std::size_t ads : {1, 2}) {
    for (int press = 0; press < 3; ++press) {
      hand.Press(claimButton);
      RunSeconds(1);
    }
    EXPECT_EQ(std::ranges::count(ServiceLog::Take(), adWasShown), 1);
    ASSERT_EQ(requests.size(), ads);
    server.ChangeItems(account, {{adTicket, 1}});  // a change of the balance fills the window again
    RunSeconds(0.5);
    EXPECT_THAT(hand.ReadScreen(), Contains("剩余次数：1"));  // "1 time left"
    requests.back()->SendReply(E_MSG_ID_BUY_SALE_ITEM, TMsgResBuySaleItem());
    RunSeconds(2);  // until the reply has opened the window that is closed here
    App_Panel::Instance().CloseWindow(PanelType::WindowID_ShopSuccess);
  }
}

TEST_F(ShopTest, CountsFreeItemsWithoutAConnection) {
  Open(PanelType::WindowID_AdShop);
  hand.Press(freeTab);
  RunSeconds(0.1);
  ServiceLog::Take();
  server.ignoresRequests = true;
  for (int press = 0; press < 4; ++press) {  // but the player can get the soup only twice
    hand.Press(claimButton);
    RunSeconds(1);
    server.DisconnectAll();
    RunSeconds(4);
  }
  server.ignoresRequests = false;
  server.DisconnectAll();
  RunSeconds(10);
  EXPECT_EQ(std::ranges::count(ServiceLog::Take(), adWasShown), 2);
}
