// Three sellers in the town: the shop sells for beans. The ad shop sells for tickets, which each ad brings, or directly
// for an ad. The merchant sells for coins or for an ad, and has a shelf for each item.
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
#include "support/sample_game.h"
#include "support/screen_rect.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;
using enum E_MSG_ID;

namespace {

using items::axe, items::bread, items::pickaxe, items::wheat;
constexpr int coins = int(CoinType::LumoCoin), beans = int(CoinType::LumoBeans), adTicket = int(CoinType::AdTicket);
constexpr int lingling = 1004;     // a hero
constexpr int boxesOfTheBag = 54;  // its 60 slots without the shortcut bar. An axe fills one

// --- offers: rows of DT_SaleItem
constexpr int wheatOffer = 101, axeOffer = 102, gunOffer = 9003;  // of the merchant. The gun isn't for sale
constexpr int breadOffer = 301;                                   // of the shop: two loaves for 20 beans
constexpr int pickaxeOffer = 502, linglingOffer = 503;            // of the ad shop
constexpr int offeredWheat = 5;
constexpr int breadPurchases = 2;  // so often, the shop sells its bread to a player each day

// --- texts on the screen
constexpr const char *buyButton = "购买", *okButton = "确定", *backButton = "返回";
constexpr const char *breadName = "面包", *wheatName = "小麦", *axeName = "斧头", *soupName = "南瓜汤",
                     *pickaxeName = "镐子", *linglingName = "灵灵", *ticketsName = "礼券";
// In the ad shop: the page with the goods that are paid with an ad, and the button of each.
constexpr const char *freeTab = "免费", *claimButton = "领取";

constexpr const char* adWasShown = "ads ShowAd 1";  // in the ServiceLog. 1 is the kind of ads that bring a reward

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
    hand.Press(Format("剩余购买次数:{0}", purchasesLeft), name);  // the button in the item's line: "Purchases left:2"
    hand.Press(buyButton);
    RunSeconds(0.5);
  }
  void OpenFreeGoods() {  // of the ad shop
    Open(PanelType::WindowID_AdShop);
    hand.Press(freeTab);
    RunSeconds(0.1);
  }
  template <class Window>
  static const Node& FindWindow() {
    return Node::Find("UIRoot")->GetAllBelow<Window>().at(0)->GetNode();
  }
  LobbyAccount& account = server.Account(Login_Module::Uin);  // the player's
  Shop_Module& shop = Shop_Module::GetModule();
};

}  // namespace

TEST_F(ShopTest, SellsGoodsOfTheDayUntilNoneIsLeft) {
  Open(PanelType::WindowID_Shop);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({breadName, "剩余购买次数:2"}));
  Buy(breadName, breadPurchases);                          // the player has no beans
  EXPECT_THAT(hand.ReadScreen(), Contains("卢莫豆不足"));  // "Not enough beans"
  EXPECT_EQ(account.OwnedCount(bread), 0);
  server.ChangeItems(account, {{beans, 100}});
  for (int left = breadPurchases; left > 0; --left) {
    Buy(breadName, left);
    EXPECT_THAT(hand.ReadScreen(), Contains(breadName));
    hand.Press(okButton);  // closes the window with the bought items
    RunSeconds(0.5);
  }
  EXPECT_EQ(account.OwnedCount(bread), 2 * breadPurchases);             // two loaves each time
  EXPECT_EQ(Player_Module::GetModule().GetModuleData().LumoBean, 60u);  // 100 - 2 * 20
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"60", "售罄"}));         // the beans, and "sold out"
}

TEST_F(ShopTest, ASecondPurchaseOfTheSameThingHasToWaitForTheReply) {
  server.ChangeItems(account, {{beans, 100}});
  Open(PanelType::WindowID_Shop);
  server.quirks.maxReplySeconds = 4;  // at least 2 s
  for (int purchase = 0; purchase < 2; ++purchase) Buy(breadName, breadPurchases);
  EXPECT_THAT(hand.ReadScreen(), Contains("正在购买，请稍候"));  // "buying, please wait"
  RunSeconds(10);
  EXPECT_EQ(account.OwnedCount(bread), 2);
}

// Only purchases are slow, and all lists come at once. The player presses again until he sees what he has bought.
TEST_F(ShopTest, SellsAThingOnceWhenTheReplyTakesAlmostAMinute) {
  server.ChangeItems(account, {{beans, 100}});
  Open(PanelType::WindowID_Shop);
  int purchases = 0;
  server.On(E_MSG_ID_BUY_SALE_ITEM, [&](LobbyClient&, const TMsgReqBuySaleItem&) { ++purchases; });
  for (int second = 0; second < 55; ++second) {
    Buy(breadName, breadPurchases);
    RunSeconds(0.5);
  }
  EXPECT_EQ(purchases, 1);
}

TEST_F(ShopTest, ThePlayerPaysNothingWhenHisBagIsFull) {
  server.ChangeItems(account, {{axe, boxesOfTheBag}, {beans, 20}});
  Open(PanelType::WindowID_Shop);
  Buy(breadName, breadPurchases);
  EXPECT_THAT(hand.ReadScreen(), Contains("背包已满"));  // "Your bag is full"
  EXPECT_EQ(account.OwnedCount(beans), 20);
  server.ChangeItems(account, {{axe, -1}});
  Buy(breadName, breadPurchases);
  EXPECT_EQ(account.OwnedCount(bread), 2);
  EXPECT_EQ(account.OwnedCount(beans), 0);
}

// Otherwise the player would have watched the ad in vain.
TEST_F(ShopTest, ThePlayerGetsWhatAnAdHasPaidForAlsoWhenHisBagIsFull) {
  server.ChangeItems(account, {{axe, boxesOfTheBag}});
  OpenFreeGoods();
  hand.Press(claimButton);
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(items::pumpkinSoup), 2);
}

// The farm and the ranch take these items from the warehouse.
TEST_F(ShopTest, SeedsEggsAndFodderGoIntoTheWarehouse) {
  server.ChangeItems(account, {{beans, 100}});
  Open(PanelType::WindowID_Shop);
  constexpr int hay = 21002;
  for (const auto& [name, purchasesLeft, item] :
       {std::tuple("小麦种子", 5, items::wheatSeed), {"鸡蛋", 2, items::egg}, {"饲料麦", 5, hay}}) {
    Buy(name, purchasesLeft);
    hand.Press(okButton);
    RunSeconds(0.5);
    EXPECT_GT(account.OwnedCount(item, NotifyType_Store), 0) << name;
  }
}

TEST_F(ShopTest, AllGoodsOfTheDayAreOnTheScreen) {
  Open(PanelType::WindowID_Shop);
  const Node& window = FindWindow<Shop_Panel>();
  ExpectAllFit(window, window.GetAllBelow<ShopLimitedItem>());
}

// A designer may make the goods larger in the window's template. Then they wouldn't fit into the usual 10 columns.
TEST_F(ShopTest, TakesTheColumnsOfTheTemplateForLargerGoods) {
  const Node& art = *Assets::FindTemplate("Prefab/UI/Shop/Shop_Panel");
  constexpr bool includesHidden = true;
  LayoutGroup& goods = art.GetAllBelow<ShopLimitedItemsCtrl>(includesHidden)
                           .at(0)
                           ->GetNode()
                           .Child("ItemsParent")
                           .Require<LayoutGroup>();
  goods.cellSize = {300, 50};  // flat, so that the window has room for more goods
  goods.columns = 3;
  Open(PanelType::WindowID_Shop);
  const Node& window = FindWindow<Shop_Panel>();
  ExpectAllFit(window, window.GetAllBelow<ShopLimitedItem>());
}

TEST_F(ShopTest, ShowsAllItemsOfALargePurchaseOrRewardOnTheScreen) {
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

constexpr int soon = 3, muchLater = 1000;  // s, until the shop has new goods

static void ReplyWithoutGoods(LobbyClient& client, int secondsToNewGoods) {
  const auto reply = Make<TMsgResQuerySaleItemList>();
  reply->vSaleItemList = std::vector<Ref<TSaleItemList>>();
  reply->iChangeDaySec = secondsToNewGoods;
  client.SendReply(E_MSG_ID_QUERY_SALE_ITEM_LIST, reply);
}

TEST_F(ShopTest, RequestsNewGoodsOnceWhenTheCountdownEnds) {
  int requests = 0;
  server.On(E_MSG_ID_QUERY_SALE_ITEM_LIST, [&](LobbyClient& client, const TMsgReqQuerySaleItemList&) {
    ReplyWithoutGoods(client, ++requests < 4 ? soon : muchLater);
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

// After a refusal, the client requests the data of the window again at once. If this succeeds, it needs no other retry,
// which would come after 30 s.
TEST_F(ShopTest, RequestsNewGoodsOnceMoreAfterARefusal) {
  int requests = 0;  // without the refused one
  server.On(E_MSG_ID_QUERY_SALE_ITEM_LIST, [&](LobbyClient& client, const TMsgReqQuerySaleItemList&) {
    ReplyWithoutGoods(client, ++requests < 2 ? soon : muchLater);
  });
  Open(PanelType::WindowID_Shop);
  server.RefuseNext(E_MSG_ID_QUERY_SALE_ITEM_LIST, E_SVR_RET_FAILED);
  RunSeconds(5);  // the countdown of 3 s ends
  EXPECT_EQ(requests, 2);
  RunSeconds(32);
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

// --- the merchant
//
// His purchases and those in the shop are the same kind of request, and a reply doesn't name its request. It goes to
// the oldest one that is pending. So after a lost or late reply, each reply may go to a wrong request, and the client
// has to look at the offer that the reply is about.

namespace {
struct MerchantPurchase : ShopTest {
  enum class Payment { Coins, Ad };
  void Buy(int offer, Payment payment = Payment::Coins) {
    CommonShop_Module::GetModule().SendReqBuySaleItem(offer, payment == Payment::Ad);
  }
  void RequestShelves() { NPCTask_Module::GetModule().SendReqHHZStore(); }
  void RequestNewGoods() {  // "HHZ" is the merchant
    constexpr bool forAnAd = true;
    NPCTask_Module::SendReqHHZStoreRefresh(forAnAd);
  }
  // The offers on his shelves. Throws an exception if their list hasn't come.
  static std::vector<int> Shelves() { return TownContext::Get().store.value().saleIDs; }
  int OwnedWheat() { return account.OwnedCount(wheat, NotifyType_Store); }
  // A reply about an offer of the merchant, which has brought wheat.
  static Ref<TMsgResBuySaleItem> WheatReply(int offer) {
    const auto reply = Make<TMsgResBuySaleItem>();
    reply->iSaleType = EN_SALE_TYPE_HHZ;
    reply->iSaleId = offer;
    reply->vecItemInfo = {Make<TItemInfo>()};
    reply->vecItemInfo[0]->iItemId = wheat;
    return reply;
  }
  void LeaveRepliesToTheTest() {  // purchases get no other replies than those of SendReply()
    server.On(E_MSG_ID_BUY_SALE_ITEM, [](LobbyClient&, const TMsgReqBuySaleItem&) {});
  }
  void SendReply(const TMsgResBuySaleItem& reply) {
    server.Write(LobbyServer::EncodeMessage(E_MSG_ID_BUY_SALE_ITEM, reply));
    RunSeconds(0.5);
  }
};
}  // namespace

TEST_F(MerchantPurchase, AnAdBringsTheItemAndTickets) {
  Buy(wheatOffer, Payment::Ad);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({wheatName, "5", ticketsName, "2"}));
  EXPECT_EQ(OwnedWheat(), offeredWheat);
  EXPECT_TRUE(shop.GetModuleData().BuySuccessItems.empty());  // the shop won't show them with its next purchase

  hand.Press(backButton);
  server.ChangeItems(account, {{coins, 60}});  // the price of the axe
  Buy(axeOffer);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), AllOf(Contains(axeName), Not(Contains(ticketsName))));
}

TEST_F(MerchantPurchase, SellsOnlyWhatIsOnHisShelvesAndWhatThePlayerCanPay) {
  Buy(wheatOffer);  // the player has no coins
  RunSeconds(0.5);
  EXPECT_EQ(OwnedWheat(), 0);
  server.ChangeItems(account, {{coins, 10}});  // the price of the wheat
  Buy(wheatOffer);
  Buy(gunOffer);
  RunSeconds(0.5);
  EXPECT_EQ(OwnedWheat(), offeredWheat);
  EXPECT_EQ(account.OwnedCount(coins), 0);
  EXPECT_EQ(std::exchange(server.clientErrors, {}).size(), 1u);  // about the gun
}

TEST_F(MerchantPurchase, ASoldItemLeavesItsShelf) {
  EXPECT_THAT(Shelves(), Contains(wheatOffer));
  server.IgnoreNext(E_MSG_ID_HHZ_STORE);  // the next list doesn't come at once
  Buy(wheatOffer, Payment::Ad);
  RunSeconds(0.5);
  EXPECT_THAT(Shelves(), Not(Contains(wheatOffer)));
}

// A slow server may send a list from before the purchase.
TEST_F(MerchantPurchase, AnOlderListDoesNotBringASoldItemBack) {
  server.IgnoreNext(E_MSG_ID_BUY_SALE_ITEM);  // the purchase stays pending
  Buy(wheatOffer);
  RequestShelves();
  RunSeconds(0.5);
  EXPECT_THAT(Shelves(), Not(Contains(wheatOffer)));
}

// The player has asked for new goods, so the old ones aren't for sale any more.
TEST_F(MerchantPurchase, AnOlderListDoesNotFillTheShelvesBeforeTheNewGoodsCome) {
  server.IgnoreNext(E_MSG_ID_HHZ_STORE_REFRESH);
  RequestNewGoods();
  RequestShelves();
  RunSeconds(0.5);
  EXPECT_FALSE(TownContext::Get().store);
}

// The server doesn't reply, or its refusal can't be read.
TEST_F(MerchantPurchase, AnItemComesBackToItsShelfWhenItsPurchaseFails) {
  for (const auto causeFault : {&LobbyServer::IgnoreNext, &LobbyServer::DamageNextReply}) {
    (server.*causeFault)(E_MSG_ID_BUY_SALE_ITEM);
    Buy(wheatOffer);  // he has no coins
    EXPECT_THAT(Shelves(), Not(Contains(wheatOffer)));
    RunSeconds(untilRefreshed);
    EXPECT_THAT(Shelves(), Contains(wheatOffer));
  }
}

TEST_F(MerchantPurchase, APurchaseWithALateReplyIsShownOnceAndLeavesItsShelf) {
  server.ChangeItems(account, {{coins, 100}});
  server.quirks.maxReplySeconds = 160;  // at least 80 s
  Buy(wheatOffer);
  RunFrame();
  server.quirks.maxReplySeconds = 0;  // for the later requests
  RunSeconds(untilRefreshed);
  EXPECT_THAT(Shelves(), Contains(wheatOffer));  // without a reply, it may not have been sold
  RunSeconds(160 - untilRefreshed);              // until the reply has come
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({wheatName, "5"}));
  EXPECT_THAT(Shelves(), Not(Contains(wheatOffer)));
  hand.Press(backButton);
  SendReply(*WheatReply(wheatOffer));  // the same once more
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonReward_Panel));
}

// As ShopTest.SellsAThingOnceWhenTheReplyTakesAlmostAMinute
TEST_F(MerchantPurchase, AnItemIsSoldOnceWhenTheReplyTakesAlmostAMinute) {
  int purchases = 0;
  server.On(E_MSG_ID_BUY_SALE_ITEM, [&](LobbyClient&, const TMsgReqBuySaleItem&) { ++purchases; });
  for (int second = 0; second < 55; ++second) {
    Buy(wheatOffer);
    RunSeconds(1);
  }
  EXPECT_EQ(purchases, 1);
  SendReply(*WheatReply(wheatOffer));
  EXPECT_THAT(hand.ReadScreen(), Contains(wheatName));
}

TEST_F(MerchantPurchase, ShowsHisItemWhenALateReplyOfTheShopComesFirst) {
  LeaveRepliesToTheTest();
  Buy(wheatOffer);
  RunFrames();
  for (const auto& [offer, item] : {std::pair(breadOffer, bread), {wheatOffer, wheat}}) {
    TMsgResBuySaleItem reply;
    reply.iSaleId = offer;
    reply.vecItemInfo.push_back(Make<TItemInfo>());
    reply.vecItemInfo[0]->iItemId = item;
    SendReply(reply);
  }
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({breadName, wheatName}));
}

// The player buys wheat from the merchant and a hero in the ad shop. He gets both once, in whichever order the requests
// and their replies come, and also if the replies don't name their kind of sale, as some servers do.
TEST_F(MerchantPurchase, ThePlayerGetsHisHeroInWhicheverOrderTheRepliesCome) {
  LeaveRepliesToTheTest();
  server.ChangeItems(account, {{adTicket, 80}, {coins, 100}});
  shop.Refresh();
  RunSeconds(0.5);
  const auto buy = [&](int offer) {
    if (offer == linglingOffer)
      shop.SendBuySaleItemReq(*shop.Find(linglingOffer));
    else
      Buy(wheatOffer);
  };
  const auto sendReply = [&](int offer, bool namesType) {
    const auto reply = WheatReply(offer);
    if (offer == linglingOffer) {
      reply->iSaleType = EN_SALE_TYPE_AD;
      reply->vecItemInfo[0]->iItemId = lingling;
      reply->vecItemInfo[0]->iItemType = E_SERVER_ITEM_TYPE_ROLE;
    }
    if (!namesType) reply->iSaleType = 0;
    SendReply(*reply);
  };
  constexpr std::array<int, 2> orders[] = {{wheatOffer, linglingOffer}, {linglingOffer, wheatOffer}};
  for (const bool namesType : {true, false}) {
    for (const auto& requestOrder : orders) {
      for (const auto& replyOrder : orders) {
        for (const double pause : {0.0, untilRefreshed}) {  // s. After the longer one, the first request has ended
          RoleEditing_Module::GetModule().GetModuleData() = {};
          buy(requestOrder[0]);
          RunSeconds(pause);
          buy(requestOrder[1]);
          RunSeconds(0.5);
          for (const int offer : replyOrder) sendReply(offer, namesType);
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

// The refusal goes to the shop's request, which is older. Then the merchant's request gets the reply to the shop's
// purchase, and must not take it for a success of its own.
TEST_F(MerchantPurchase, ARefusedItemComesBackToItsShelfWhenTheShopsReplyFollows) {
  LeaveRepliesToTheTest();
  server.ChangeItems(account, {{beans, 20}});
  shop.Refresh();
  RunSeconds(0.5);
  shop.SendBuySaleItemReq(*shop.Find(breadOffer));
  Buy(wheatOffer);
  RunSeconds(0.5);
  EXPECT_THAT(Shelves(), Not(Contains(wheatOffer)));
  TMsgResBuySaleItem merchantsRefusal, shopsReply;
  merchantsRefusal.iRet = E_SVR_RET_FAILED;
  shopsReply.iSaleType = EN_SALE_TYPE_DAY_SELECTION;
  SendReply(merchantsRefusal);
  SendReply(shopsReply);
  EXPECT_THAT(Shelves(), Contains(wheatOffer));
}

// --- lists of offers

TEST_F(ShopTest, AListReplacesOnlyTheListOfItsOwnKind) {
  const auto receiveList = [&](int saleType, std::vector<int> items) {
    server.On(E_MSG_ID_QUERY_SALE_ITEM_LIST, [=](LobbyClient& client, const TMsgReqQuerySaleItemList&) {
      const auto reply = Make<TMsgResQuerySaleItemList>();
      const auto list = Make<TSaleItemList>();
      list->eSaleType = saleType;
      for (const int item : items) {
        const auto sale = Make<TSaleItemInfo>();
        sale->iItemId = item;
        sale->iHotSale = 1;  // a special offer. For those of the ad shop, CheckAlert() lights the red point
        sale->iGroupID = int(AdShopGroupType::Gift);
        list->vSaleItemList.push_back(sale);
      }
      reply->vSaleItemList.push_back(list);
      client.SendReply(E_MSG_ID_QUERY_SALE_ITEM_LIST, reply);
    });
    shop.SendQuerySaleItemListReq(EN_SALE_TYPE_ALL);
    RunSeconds(0.5);
  };
  receiveList(EN_SALE_TYPE_AD, {bread});
  receiveList(EN_SALE_TYPE_CHARGE, {beans, items::unknown});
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

// --- the ad shop

TEST_F(ShopTest, TheAdShopBeginsWithSpecialOffers) {
  Open(PanelType::WindowID_AdShop);
  const auto getX = [this](const char* name) { return hand.Find(name).WorldTransform().position.x; };
  EXPECT_LT(getX("木材"), getX(linglingName));  // timber
  EXPECT_LT(getX(linglingName), getX(pickaxeName));
}

TEST_F(ShopTest, APlayerWithoutTicketsCanWatchAdsForThem) {
  Open(PanelType::WindowID_AdShop);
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
  EXPECT_EQ(account.OwnedCount(pickaxe), 1);
  EXPECT_EQ(account.OwnedCount(adTicket), 1);
}

TEST_F(ShopTest, EachAdBringsAFreeItemAndTicketsAndCanRenewTheOffers) {
  OpenFreeGoods();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"免费商城", soupName, "剩余次数：2"}));  // "Free goods", "2 times left"
  hand.Press(claimButton);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({soupName, ticketsName}));
  hand.Press(okButton);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"剩余次数：1", "2"}));  // "1 time left", and the tickets
  hand.Press("看广告刷新");                                            // "watch an ad for new goods"
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"剩余次数：2", "4"}));
}

TEST_F(ShopTest, AllGoodsOfTheAdShopAreOnTheScreen) {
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
  const Node& window = FindWindow<AdShop_Panel>();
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
    RunSeconds(31);  // the town requests the mails every 30 s, and then shows all red points anew
    return GameUtility::FindDeepChild(*Node::Find("UIRoot"), "Img_AdShopRedNode")->IsActive();
  };
  EXPECT_TRUE(isLit());
  for (const bool isFirstListRefused : {false, true}) {
    Open(PanelType::WindowID_AdShop);
    App_Panel::Instance().CloseWindow(PanelType::WindowID_AdShop);
    EXPECT_FALSE(isLit());
    constexpr int64_t dayNs = 24 * 3600 * 1'000'000'000LL;
    player.clock.AdvanceNs(dayNs);
    if (isFirstListRefused) {
      server.RefuseNext(E_MSG_ID_QUERY_SALE_ITEM_LIST, E_SVR_RET_FAILED);
      for (int login = 0; login < 2; ++login) {
        shop.Refresh();
        RunSeconds(0.5);
      }
    }
    EXPECT_TRUE(isLit());
  }
}

// While the player watches the ad, a new list without the soup could come.
TEST_F(ShopTest, AnAdPaysForAnItemThatHasLeftTheListMeanwhile) {
  OpenFreeGoods();
  HeadlessServices::adShowResults.clear();  // the ad doesn't end by itself
  hand.Press(claimButton);
  shop.GetModuleData().AllSaleItemList.clear();
  HeadlessServices::adShowResults = {HeadlessServices::adBegins, HeadlessServices::adRewarded,
                                     HeadlessServices::adClosed};  // as usual, for the later tests
  HeadlessServices::SendAdResult(HeadlessServices::adRewarded);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({soupName, ticketsName}));
}

TEST_F(ShopTest, ABoughtHeroBelongsToThePlayerAtOnceAndForever) {
  Open(PanelType::WindowID_AdShop);
  server.ChangeItems(account, {{adTicket, 83}});  // Lingling costs 80 tickets, and the pickaxe 3
  RunSeconds(0.5);
  for (const char* const name : {linglingName, pickaxeName}) {
    hand.Press(name);
    hand.Press(buyButton);
    RunSeconds(0.5);
    hand.Press(okButton);
  }
  EXPECT_TRUE(RoleEditing_Module::GetModule().Find(lingling));
  EXPECT_EQ(shop.Find(pickaxeOffer)->iBuyNum, 1);
  constexpr bool renewsOffers = true;
  shop.SendQuerySaleItemListReq(EN_SALE_TYPE_AD, renewsOffers);
  RunSeconds(0.5);
  EXPECT_EQ(shop.Find(pickaxeOffer)->iBuyNum, 0);  // he can buy another one
  EXPECT_EQ(shop.Find(linglingOffer)->iBuyNum, 1);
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
  OpenFreeGoods();
  ServiceLog::Take();
  server.quirks.maxReplySeconds = 8;
  for (const char* const timesLeft : {"剩余次数：1", "剩余次数：0"}) {  // "1 time left"
    for (int press = 0; press < 3; ++press) {
      hand.Press(claimButton);
      RunSeconds(1);
    }
    EXPECT_EQ(std::ranges::count(ServiceLog::Take(), adWasShown), 1);
    server.ChangeItems(account, {{adTicket, 1}});  // a change of the balance fills the window again
    RunSeconds(0.5);
    EXPECT_THAT(hand.ReadScreen(), Contains(timesLeft));  // while the request is pending
    RunSeconds(20);                                       // until the server has replied about the soup and the tickets
    hand.Press(okButton);                                 // closes the window with the bought items
    EXPECT_THAT(hand.ReadScreen(), Contains(timesLeft));
  }
  hand.Press(claimButton);
  EXPECT_THAT(hand.ReadScreen(), Contains("剩余购买次数已用完"));  // "none left"
  EXPECT_EQ(std::ranges::count(ServiceLog::Take(), adWasShown), 0);
  EXPECT_EQ(account.OwnedCount(items::pumpkinSoup), 2 * 2);
}

TEST_F(ShopTest, CountsFreeItemsWithoutAConnection) {
  OpenFreeGoods();
  ServiceLog::Take();
  server.ignoresRequests = true;
  for (int press = 0; press < 4; ++press) {  // more than the two times that are left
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
