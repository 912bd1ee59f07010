// The farm with a lobby server: the hero walks up to the plots, and the player presses buttons.
#include <gmock/gmock.h>

#include "app/lobby/achievement.h"
#include "app/lobby/farm.h"
#include "app/lobby/friend.h"
#include "battle/town/fields.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/bag/backpack_item.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/farm/farm_module.h"
#include "lobby/friend/friend_visit_module.h"
#include "lobby/town/farm_item.h"
#include "lobby/town/field_views.h"
#include "lobby/town/town_scene.h"
#include "lobby/warehouse/ware_house_module.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"
#include "view/hud/event_name.h"
#include "view/marl_game_view_mgr.h"

using testing::Contains;
using testing::Not;
using testing::StartsWith;
using enum E_MSG_ID;

namespace {

// Items. Wheat is a seed for 20 s, and ripe after 100 s. A plot brings 5 pieces.
enum { coins = 2, seed = 1001, wheat = 30201, compost = 30205 };
constexpr std::size_t fruitsPerPlot = 5;

// The grounds that a plot shows, by the names of their nodes.
constexpr const char *emptyGround = "default", *sownGround = "using", *fertilisedGround = "huafei",
                     *groundForSale = "canunlock", *lockedGround = "unlock";

constexpr const char *harvest = "收割", *fertilise = "施肥", *ok = "确定";  // buttons
constexpr const char *removalQuestion = "确定铲除该作物吗？", *purchaseQuestion = "扩建这块土地需要消耗";

struct FarmTest : LobbyTest {
  FarmTest() {
    account.store[seed] = 5;
    const auto stack = account.bag[0] = Make<TBagSlot>();
    stack->iItemID = compost;
    stack->iItemCount = 2;
    BackPack_Module::GetModule().SendPropAllDataReq();
    WareHouse_Module::GetModule().SendStoreQueryReq();
    GoToTown();
  }
  void GoToTown() {
    player.EnterTown();
    while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
    RunSeconds(1);
  }
  void UsePlot(int soil) {
    hand.Use(*FindPlotNode(soil));
    RunSeconds(0.3);
  }
  void Sow(int soil) {
    UsePlot(soil);
    hand.Press("小麦种子");  // wheat seeds
    hand.Press("种植");      // sow
    RunSeconds(0.3);
  }
  int Status(int soil) { return FarmOf(account)->vSoilList[std::size_t(soil - 1)]->iStatus; }
  int StoredCount(int item) const { return account.OwnedCount(item, NotifyType_Store); }
  static std::string VisibleLabel() {  // the name label that the player sees; empty: none
    for (const ObjectNameLabel* const label : MarlGameViewMgr::Get().UIRoot_Common()->GetAllBelow<ObjectNameLabel>()) {
      if (label->GetNode().IsActive()) return label->GetNode().Child("Text_Name").Require<Text>().text;
    }
    return "";
  }
  template <class View>
  static std::vector<View*> FindViews() {  // those that show an entity
    std::vector<View*> views;
    for (const auto& root : Node::Roots()) std::ranges::copy(root->GetAllBelow<View>(), std::back_inserter(views));
    std::erase_if(views, [](const View* view) { return !view->BaseEntSelf; });
    return views;
  }
  static std::string ShownGround(int soil) {
    for (const FarmLandView* const view : FindViews<FarmLandView>()) {
      if (dynamic_cast<const FieldEntity&>(*view->BaseEntSelf).SoilID != soil) continue;
      for (const auto& ground : view->GetNode().Child("child").Children()) {
        if (ground->IsActive()) return ground->name;
      }
    }
    return "";
  }
  static std::size_t CountFlyingItems() {
    return MarlGameViewMgr::Get().UIRoot_Common()->GetAllBelow<HarvestFlight>().size();
  }
  LobbyAccount& account = server.Account(77);  // the player's
};

}  // namespace

TEST_F(FarmTest, SowsFertilisesAndHarvestsACrop) {
  EXPECT_EQ(ShownGround(1), emptyGround);
  Sow(1);
  EXPECT_EQ(ShownGround(1), sownGround);
  EXPECT_EQ(StoredCount(seed), 4);
  EXPECT_EQ(VisibleLabel(), "种子 00:00:20");  // "seed"
  RunSeconds(2);
  EXPECT_EQ(VisibleLabel(), "种子 00:00:18");
  hand.Press("2");  // selects the two pieces of compost in the shortcut bar
  hand.Press("2");  // shows their button
  hand.Press(fertilise);
  RunSeconds(0.3);
  EXPECT_EQ(ShownGround(1), fertilisedGround);
  EXPECT_EQ(account.OwnedCount(compost), 1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(fertilise)));
  RunSeconds(100);
  EXPECT_EQ(VisibleLabel(), "小麦 ");  // "wheat"
  UsePlot(1);
  hand.Press(harvest);
  RunSeconds(0.3);
  EXPECT_EQ(StoredCount(wheat), int(fruitsPerPlot));
  EXPECT_EQ(CountFlyingItems(), fruitsPerPlot);
  EXPECT_EQ(ShownGround(1), emptyGround);
  RunSeconds(20);
  EXPECT_EQ(CountFlyingItems(), 0u);
}

TEST_F(FarmTest, GrowsCropsFasterWithTrophies) {
  for (const int id : {1, 2}) {  // together, crops grow 15 % faster
    const auto trophy = Make<TCupInfo>();
    trophy->iCupID = id;
    MuseumOf(account)->vCupList.push_back(trophy);
  }
  Sow(1);
  EXPECT_EQ(VisibleLabel(), "种子 00:00:17");  // 20 s / 1.15
  RunSeconds(88);                              // 100 s / 1.15, and a bit more
  EXPECT_EQ(Status(1), EN_SOIL_STATUS_GROWN);
}

TEST_F(FarmTest, HarvestsAllRipePlotsTwofoldForAnAd) {
  Sow(1);
  Sow(2);
  RunSeconds(110);  // until these are ripe
  Sow(3);
  UsePlot(1);
  hand.Press("观看广告");  // watch the ad
  RunSeconds(1);
  constexpr std::size_t fruits = 2 * 2 * fruitsPerPlot;  // of two plots, twofold
  EXPECT_EQ(StoredCount(wheat), int(fruits));
  EXPECT_EQ(CountFlyingItems(), fruits);
  EXPECT_EQ(Status(3), EN_SOIL_STATUS_USEING);
  EXPECT_EQ(AdPopMoudle::GetModule().GetModuleData().AdCount.at(std::size_t(ShowTypeEnum::Fram)), 1);
}

TEST_F(FarmTest, BuysTheNextPlotAndClearsACrop) {
  EXPECT_EQ(ShownGround(4), groundForSale);
  UsePlot(4);
  EXPECT_THAT(hand.ReadScreen(), Contains(purchaseQuestion));
  server.ChangeItems(account, {{coins, 150}});
  hand.Press(ok);
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(coins), 50);  // the plot costs 100
  EXPECT_EQ(ShownGround(4), emptyGround);
  EXPECT_EQ(ShownGround(5), groundForSale);
  Sow(4);
  UsePlot(4);
  hand.Press(ok);  // removes the crop
  RunSeconds(0.3);
  EXPECT_EQ(ShownGround(4), emptyGround);
}

TEST_F(FarmTest, SowsOnceWhenThePlayerSowsAgainBeforeTheReply) {
  constexpr int pumpkinSeed = 1101;
  account.store[pumpkinSeed] = 1;
  server.quirks.maxReplySeconds = 4;
  UsePlot(1);
  Farm_Module::SendReqFarming(seed);
  Farm_Module::SendReqFarming(pumpkinSeed);
  RunSeconds(5);
  EXPECT_EQ(StoredCount(seed), 4);
  EXPECT_EQ(StoredCount(pumpkinSeed), 1);
}

TEST_F(FarmTest, KeepsACropThatRipensWhileThePlayerIsAsked) {
  Sow(1);
  RunSeconds(90);
  UsePlot(1);
  EXPECT_THAT(hand.ReadScreen(), Contains(removalQuestion));
  RunSeconds(20);  // the crop is ripe after 100 s
  hand.Press(ok);
  RunSeconds(0.3);
  EXPECT_EQ(Status(1), EN_SOIL_STATUS_GROWN);
}

// When the crop's time is over, the client requests the plot. Until the reply, the crop isn't ripe for the client.
TEST_F(FarmTest, KeepsACropThatHasRipenedBeforeTheClientKnows) {
  const auto& farm = Farm_Module::GetModule().GetModuleData();
  Sow(1);
  RunSeconds(90);
  UsePlot(1);
  while (farm.FindPlot(1)->SecondsLeft() > 0) RunFrame(0.1);
  hand.Press(ok);
  RunFrames();
  EXPECT_EQ(Status(1), EN_SOIL_STATUS_GROWN);
  EXPECT_TRUE(farm.FindPlot(1)->IsRipe());
}

// The server always sells the next plot, whatever the client shows.
TEST_F(FarmTest, BuysNoFurtherPlotWhenTheReplyToAPurchaseWasLost) {
  server.ChangeItems(account, {{coins, 1000}});
  UsePlot(4);
  LoseReplyTo([&] { hand.Press(ok); });
  EXPECT_EQ(ShownGround(4), groundForSale);  // though the player has bought the plot
  UsePlot(4);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(purchaseQuestion)));
  Farm_Module::SendReqQueryFarmInfo();  // as after each login
  RunSeconds(0.5);
  EXPECT_EQ(ShownGround(4), emptyGround);
  EXPECT_EQ(ShownGround(5), groundForSale);
  EXPECT_EQ(account.OwnedCount(coins), 1000 - 100);
}

TEST_F(FarmTest, ShowsAFriendsFarmOnlyDuringTheVisit) {
  constexpr int64_t friendsAccount = 88;
  MakeFriends(server, 77, friendsAccount);
  Sow(2);
  const auto host = Make<TFriendAccountID>();
  host->uUin = friendsAccount;
  FriendVisit_Module::GetModule().SendReqVisitFriend(host);
  RunSeconds(0.3);
  EXPECT_EQ(ShownGround(2), emptyGround);
  RunSeconds(30);  // the player's own crop grows meanwhile
  EXPECT_EQ(ShownGround(2), emptyGround);
  Farm_Module::SendReqQueryOneFarm(2);
  RunSeconds(0.3);
  EXPECT_EQ(ShownGround(2), emptyGround);
  server.RefuseNext(E_MSG_ID_QUERY_FARM_INFO, E_SVR_RET_FAILED);       // so the client has only what it remembers
  App_Panel::Instance().CloseWindow(PanelType::WindowID_FriendVisit);  // ends the visit
  RunSeconds(0.3);
  EXPECT_EQ(ShownGround(2), sownGround);
}

TEST_F(FarmTest, RequestsAPlotAgainWhenTheReplyWasLost) {
  Sow(1);
  RunSeconds(20);  // the next stage is due
  server.ignoresRequests = true;
  RunSeconds(5);
  server.ignoresRequests = false;
  RunSeconds(17);                                   // after 15 s, the request is overdue, and the farm is refreshed
  EXPECT_THAT(VisibleLabel(), StartsWith("嫩芽"));  // "sprout"
}

TEST_F(FarmTest, RequestsAPlotAgainFiveMinutesAfterARefusal) {
  Sow(1);
  server.RefuseNext(E_MSG_ID_QUERY_ONE_FARM, E_SVR_RET_DCACHE_SYS_ERROR);
  RunSeconds(300);
  EXPECT_THAT(VisibleLabel(), StartsWith("种子"));  // "seed"
  RunSeconds(25);
  EXPECT_THAT(VisibleLabel(), StartsWith("小麦"));  // "wheat": it has ripened meanwhile
}

// Otherwise the player would try to sow and to harvest where he can't.
TEST_F(FarmTest, ShowsAChangeWhoseReplyWasUnreadable) {
  Sow(1);
  RunSeconds(110);
  server.DamageNextReply(E_MSG_ID_FARM_GET);
  Farm_Module::SendReqFarmGet(1);
  RunSeconds(0.5);
  EXPECT_EQ(Status(1), EN_SOIL_STATUS_DEFAULT);
  EXPECT_EQ(ShownGround(1), emptyGround);
  server.DamageNextReply(E_MSG_ID_FARMING);
  Farm_Module::SendReqFarming(seed);
  RunSeconds(0.5);
  EXPECT_EQ(ShownGround(1), sownGround);
}

TEST_F(FarmTest, RequestsTheFarmAgainWhileAnOlderRequestHasNoReply) {
  int requestCount = 0;
  server.On(E_MSG_ID_QUERY_FARM_INFO, [&](LobbyClient& client, const TMsgReqQueryFarmInfo&) {
    const bool isFirst = ++requestCount == 1;
    if (!isFirst) client.SendReply(E_MSG_ID_QUERY_FARM_INFO, FarmOf(account));
  });
  UsePlot(1);
  server.DamageNextReply(E_MSG_ID_FARMING);  // so the client requests the whole farm
  Farm_Module::SendReqFarming(seed);
  RunSeconds(0.5);
  EXPECT_EQ(ShownGround(1), emptyGround);
  Farm_Module::SendReqQueryFarmInfo();
  RunSeconds(0.5);
  EXPECT_EQ(ShownGround(1), sownGround);
}

TEST_F(FarmTest, CreatesOneLandAndOneCropPerPlot) {
  for (int run = 0; run < 3; ++run) {
    App_Panel::Instance().CloseWindow(PanelType::WindowID_Lobby);  // as an invitation does
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
    Farm_Module::SendReqQueryFarmInfo();
    RunSeconds(0.3);
    EXPECT_EQ(FindViews<FarmLandView>().size(), std::size_t(Farm_Module::MaxSoildNum));  // the ground
    EXPECT_EQ(FindViews<FarmCropView>().size(), std::size_t(Farm_Module::MaxSoildNum));  // the crops
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    RunSeconds(1);
    GoToTown();
  }
}

// The server and the client read the same tables here.
TEST_F(FarmTest, EmptiesAPlotWhoseCropTheTablesNoLongerHave) {
  constexpr int rye = 1900;
  AddToSampleGame("[FarmItem]\niID sGrowStage sGrowTime iFruitID iFruitNum\n1900 1;2;4 20;40;40 30201 5\n");
  account.store[rye] = 1;
  Farm_Module::GetModule().GetModuleData().plotToSow = 1;
  Farm_Module::SendReqFarming(rye);
  RunSeconds(0.3);
  EXPECT_EQ(Status(1), EN_SOIL_STATUS_USEING);
  LoadSampleGame();  // without rye
  EXPECT_EQ(Status(1), EN_SOIL_STATUS_DEFAULT);
}

// Plots with numbers outside of 1 to 18 are left out. If two plots have the same number, the first one counts.
TEST_F(FarmTest, IgnoresImpossiblePlotsFromTheServer) {
  constexpr int unknownStatus = 77, unknownCrop = 4711;
  server.On(E_MSG_ID_QUERY_FARM_INFO, [](LobbyClient& client, const TMsgReqQueryFarmInfo&) {
    const auto reply = Make<TMsgRspQueryFarmInfo>();
    for (const int id : {-1, 0, 2, 2, 19, 1'000'000, 1}) {
      const auto soil = Make<TSoilInfo>();
      soil->iSoilID = id;
      soil->iStatus = id == 2 ? int(EN_SOIL_STATUS_USEING) : unknownStatus;
      soil->iPlantID = unknownCrop;
      soil->uiNextStageTime = -5;
      reply->vSoilList.push_back(soil);
    }
    client.SendReply(E_MSG_ID_QUERY_FARM_INFO, reply);
  });
  std::vector<int> requestedPlots;  // because their crops should have grown
  server.On(E_MSG_ID_QUERY_ONE_FARM,
            [&](LobbyClient&, const TMsgReqQueryOneFarm& request) { requestedPlots.push_back(request.iSoilID); });
  Farm_Module::SendReqQueryFarmInfo();
  RunSeconds(5);
  EXPECT_THAT(requestedPlots, testing::UnorderedElementsAre(1, 2));
  EXPECT_EQ(ShownGround(1), "");
  EXPECT_EQ(ShownGround(2), sownGround);
  EXPECT_EQ(ShownGround(3), lockedGround);
}

TEST_F(FarmTest, ShowsAtMost30FlyingFruits) {
  PlayFlyToWarehouse({}, wheat, 1'000'000'000);
  EXPECT_EQ(CountFlyingItems(), 30u);
}
