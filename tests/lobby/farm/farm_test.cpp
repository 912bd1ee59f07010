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
#include "support/sample_game.h"
#include "support/table_rows.h"
#include "ui/framework/app_panel.h"
#include "view/hud/event_name.h"
#include "view/marl_game_view_mgr.h"

using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using testing::StartsWith;
using enum E_MSG_ID;

namespace {

constexpr int coins = 2, compost = 30205;  // items

// Wheat is a seed for 20 s, and ripe 80 s later. The client learns of each stage about a second late.
constexpr double seedSeconds = 20, ripeAfter = 100;  // seconds since the crop was sown
constexpr std::size_t fruitsPerPlot = 5;
constexpr int nextPlot = 4, laterPlot = 5;  // a new player has three plots
constexpr const char *seedLabel = "种子", *greenLabel = "青麦",
                     *ripeLabel = "小麦";  // the label begins with the stage

// The grounds that a plot shows, by the names of their nodes. In the game, "unlock" is a locked plot.
constexpr const char *emptyGround = "default", *sownGround = "using", *fertilisedGround = "huafei",
                     *groundForSale = "canunlock", *lockedGround = "unlock";

constexpr const char *harvest = "收割", *fertilise = "施肥", *ok = "确定";  // buttons
constexpr const char *removalQuestion = "确定铲除该作物吗？", *purchaseQuestion = "扩建这块土地需要消耗";

struct FarmTest : LobbyTest {
  FarmTest() {
    account.store[items::wheatSeed] = 5;
    const auto stack = account.bag[0] = Make<TBagSlot>();
    stack->iItemID = compost;
    stack->iItemCount = 2;
    RefreshLikeALogin();
    GoToTown();
  }
  void UsePlot(int plot) {  // the hero walks there, and the player presses the context button
    hand.Use(*FindPlotNode(plot));
    RunSeconds(0.3);
  }
  void Sow(int plot) {
    UsePlot(plot);
    hand.Press("小麦种子");  // wheat seeds
    hand.Press("种植");      // sow
    RunSeconds(0.3);
  }
  void GiveTrophy(int id) {
    const auto trophy = Make<TCupInfo>();
    trophy->iCupID = id;
    MuseumOf(account)->vCupList.push_back(trophy);
  }
  void GiveTrophyWith(const char* bonus) {
    constexpr int newTrophy = 3;
    AddToSampleGame(TableRow("Cup", {{"iID", newTrophy}, {"sValue", bonus}}));
    GiveTrophy(newTrophy);
  }
  int ServersStatus(int plot) { return FarmOf(account)->vSoilList[std::size_t(plot - 1)]->iStatus; }
  int StoredCount(int item) const { return account.OwnedCount(item, NotifyType_Store); }
  static std::string LabelAtHero() {  // of the plot beside him; empty: none
    for (const ObjectNameLabel* const label : MarlGameViewMgr::Get().UIRoot_Common()->GetAllBelow<ObjectNameLabel>()) {
      if (label->GetNode().IsActive()) return label->GetNode().Child("Text_Name").Require<Text>().text;
    }
    return "";
  }
  template <class View>
  static std::vector<View*> FindViews() {  // without the templates, which show no entity
    std::vector<View*> views;
    for (const auto& root : Node::Roots()) std::ranges::copy(root->GetAllBelow<View>(), std::back_inserter(views));
    std::erase_if(views, [](const View* view) { return !view->BaseEntSelf; });
    return views;
  }
  static std::string ShownGround(int plot) {  // empty: none
    for (const FarmLandView* const view : FindViews<FarmLandView>()) {
      if (dynamic_cast<const FieldEntity&>(*view->BaseEntSelf).SoilID != plot) continue;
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
  EXPECT_EQ(StoredCount(items::wheatSeed), 4);
  EXPECT_EQ(LabelAtHero(), "种子 00:00:20");
  RunSeconds(2);
  EXPECT_EQ(LabelAtHero(), "种子 00:00:18");
  hand.Press("2");  // selects the two pieces of compost in the shortcut bar
  hand.Press("2");  // shows their button
  hand.Press(fertilise);
  RunSeconds(0.3);
  EXPECT_EQ(LabelAtHero(), "种子 00:00:09");  // compost halves the time until the next stage
  EXPECT_EQ(ShownGround(1), fertilisedGround);
  EXPECT_EQ(account.OwnedCount(compost), 1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(fertilise)));  // a plot is fertilised only once
  RunSeconds(ripeAfter);
  EXPECT_EQ(LabelAtHero(), std::string(ripeLabel) + " ");  // without a time
  UsePlot(1);
  hand.Press(harvest);
  RunSeconds(0.3);
  EXPECT_EQ(StoredCount(items::wheat), int(fruitsPerPlot));
  EXPECT_EQ(CountFlyingItems(), fruitsPerPlot);
  EXPECT_EQ(ShownGround(1), emptyGround);
  RunSeconds(20);  // until all have arrived in the warehouse
  EXPECT_EQ(CountFlyingItems(), 0u);
}

TEST_F(FarmTest, GrowsCropsFasterWithTrophies) {
  constexpr double speed = 1.15;  // with these two trophies
  for (const int id : {1, 2}) GiveTrophy(id);
  Sow(1);
  EXPECT_EQ(LabelAtHero(), "种子 00:00:17");  // seedSeconds / speed, in whole seconds
  RunSeconds(ripeAfter / speed + 1);
  EXPECT_EQ(ServersStatus(1), EN_SOIL_STATUS_GROWN);
}

TEST_F(FarmTest, HarvestsMoreFruitsWithATrophyForThem) {
  GiveTrophyWith("FruitNum + 2");
  Sow(1);
  RunSeconds(ripeAfter + 1);
  UsePlot(1);
  hand.Press(harvest);
  RunSeconds(0.3);
  EXPECT_EQ(StoredCount(items::wheat), int(fruitsPerPlot) + 2);
}

TEST_F(FarmTest, CropsGrowHoweverSlowTrophiesMakeThem) {
  GiveTrophyWith("GrowSpeed% - 100");
  Sow(1);
  EXPECT_EQ(LabelAtHero(), "种子 00:33:20");  // 100 times seedSeconds
}

TEST_F(FarmTest, HarvestsAllRipePlotsTwofoldForAnAd) {
  Sow(1);
  Sow(2);
  RunSeconds(ripeAfter + 10);
  Sow(3);
  UsePlot(1);
  hand.Press("观看广告");  // watch the ad
  RunSeconds(1);
  constexpr std::size_t fruits = 2 * 2 * fruitsPerPlot;  // of two plots, twofold
  EXPECT_EQ(StoredCount(items::wheat), int(fruits));
  EXPECT_EQ(CountFlyingItems(), fruits);
  EXPECT_EQ(ServersStatus(3), EN_SOIL_STATUS_USEING);
  // The player can watch only a few of these ads each day.
  EXPECT_EQ(AdPopMoudle::GetModule().GetModuleData().AdCount.at(std::size_t(ShowTypeEnum::Fram)), 1);
}

// The player shouldn't have to watch another ad for the harvest that the server has forgotten. Replies don't say which
// request they belong to, so the reply about plot 2 comes to the request for plot 1.
TEST_F(FarmTest, HarvestsAPlotForTheSameAdWhenTheServerHasForgottenOneOfTwoRequests) {
  Sow(1);
  Sow(2);
  RunSeconds(ripeAfter + 10);
  UsePlot(1);
  server.IgnoreNext(E_MSG_ID_FARM_GET);  // the request for plot 1
  hand.Press("观看广告");                // watch the ad
  RunSeconds(1);
  constexpr int fruitsForAnAd = 2 * int(fruitsPerPlot);
  EXPECT_EQ(StoredCount(items::wheat), fruitsForAnAd);
  RunSeconds(untilRefreshed);  // the request for plot 2 gets no reply
  EXPECT_EQ(StoredCount(items::wheat), 2 * fruitsForAnAd);
}

TEST_F(FarmTest, BuysTheNextPlot) {
  server.ChangeItems(account, {{coins, 150}});
  EXPECT_EQ(ShownGround(nextPlot), groundForSale);
  UsePlot(nextPlot);
  EXPECT_THAT(hand.ReadScreen(), Contains(purchaseQuestion));
  hand.Press(ok);
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(coins), 50);  // the plot costs 100
  EXPECT_EQ(ShownGround(nextPlot), emptyGround);
  EXPECT_EQ(ShownGround(laterPlot), groundForSale);
  Sow(nextPlot);
  EXPECT_EQ(ShownGround(nextPlot), sownGround);
}

TEST_F(FarmTest, RemovesACropThatStillGrows) {
  Sow(1);
  UsePlot(1);
  EXPECT_THAT(hand.ReadScreen(), Contains(removalQuestion));
  hand.Press(ok);
  RunSeconds(0.3);
  EXPECT_EQ(ShownGround(1), emptyGround);
}

TEST_F(FarmTest, SowsOnceWhenThePlayerSowsAgainBeforeTheReply) {
  std::vector<int> sownSeeds;
  server.On(E_MSG_ID_FARMING, [&](LobbyClient&, const TMsgReqFarming& request) {  // doesn't reply
    sownSeeds.push_back(request.iPlantID);
  });
  UsePlot(1);
  for (const int seed : {items::wheatSeed, items::pumpkinSeed}) Farm_Module::SendReqFarming(seed);
  RunFrames();
  EXPECT_THAT(sownSeeds, ElementsAre(items::wheatSeed));
}

TEST_F(FarmTest, APlotWorksAgainAfterTheServerHasRefusedAChangeAndThenTheList) {
  server.RefuseNext(E_MSG_ID_FARMING, E_SVR_RET_FAILED);
  server.RefuseNext(E_MSG_ID_QUERY_FARM_INFO, E_SVR_RET_FAILED);
  Sow(1);
  EXPECT_EQ(ShownGround(1), emptyGround);
  UsePlot(1);  // only requests the list
  Sow(1);
  EXPECT_EQ(ShownGround(1), sownGround);
}

TEST_F(FarmTest, KeepsACropThatRipensWhileThePlayerIsAsked) {
  Sow(1);
  RunSeconds(ripeAfter - 10);
  UsePlot(1);
  EXPECT_THAT(hand.ReadScreen(), Contains(removalQuestion));
  RunSeconds(20);
  hand.Press(ok);
  RunSeconds(0.3);
  EXPECT_EQ(ServersStatus(1), EN_SOIL_STATUS_GROWN);
}

// The client requests a plot a second after its crop's time is over. Until then, the crop isn't ripe for the client.
TEST_F(FarmTest, KeepsACropThatHasRipenedBeforeTheClientKnows) {
  const auto& farm = Farm_Module::GetModule().GetModuleData();
  Sow(1);
  RunSeconds(ripeAfter - 10);
  UsePlot(1);
  EXPECT_TRUE(RunUntil([&] { return farm.FindPlot(1)->SecondsLeft() == 0; }));
  EXPECT_FALSE(farm.FindPlot(1)->IsRipe());
  hand.Press(ok);  // would remove a crop that still grows
  RunFrames();
  EXPECT_EQ(ServersStatus(1), EN_SOIL_STATUS_GROWN);
  EXPECT_TRUE(farm.FindPlot(1)->IsRipe());
}

// The request for a purchase names no plot: the server sells the next one. If the player could buy the same plot again,
// he would pay for the plot behind it.
TEST_F(FarmTest, BuysNoFurtherPlotWhenTheReplyToAPurchaseWasLost) {
  server.ChangeItems(account, {{coins, 1000}});
  UsePlot(nextPlot);
  LoseReplyTo([&] { hand.Press(ok); });
  EXPECT_EQ(ShownGround(nextPlot), groundForSale);  // though the player has bought the plot
  UsePlot(nextPlot);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(purchaseQuestion)));
  RefreshLikeALogin();
  EXPECT_EQ(ShownGround(nextPlot), emptyGround);
  EXPECT_EQ(ShownGround(laterPlot), groundForSale);
  EXPECT_EQ(account.OwnedCount(coins), 1000 - 100);
}

TEST_F(FarmTest, ShowsAFriendsFarmOnlyDuringTheVisit) {
  constexpr int64_t friendsAccount = 88;
  MakeFriends(server, account.uin, friendsAccount);
  Sow(2);
  const auto host = Make<TFriendAccountID>();
  host->uUin = friendsAccount;
  FriendVisit_Module::GetModule().SendReqVisitFriend(host);
  RunSeconds(0.3);
  EXPECT_EQ(ShownGround(2), emptyGround);
  RunSeconds(30);  // the player's own crop grows meanwhile
  EXPECT_EQ(ShownGround(2), emptyGround);
  Farm_Module::SendReqQueryOneFarm(2);  // the reply is about the player's own plot
  RunSeconds(0.3);
  EXPECT_EQ(ShownGround(2), emptyGround);
  server.RefuseNext(E_MSG_ID_QUERY_FARM_INFO, E_SVR_RET_FAILED);       // so the client has only what it remembers
  App_Panel::Instance().CloseWindow(PanelType::WindowID_FriendVisit);  // ends the visit
  RunSeconds(0.3);
  EXPECT_EQ(ShownGround(2), sownGround);
}

TEST_F(FarmTest, RequestsAPlotAgainWhenTheReplyWasLost) {
  Sow(1);
  RunSeconds(seedSeconds);
  server.ignoresRequests = true;
  RunSeconds(5);  // the client requests the next stage in the first second
  server.ignoresRequests = false;
  EXPECT_THAT(LabelAtHero(), StartsWith(seedLabel));
  RunSeconds(untilRefreshed - 5);
  EXPECT_THAT(LabelAtHero(), StartsWith(greenLabel));
}

// If the client requested the plot more often, the player would read the server's error again and again.
TEST_F(FarmTest, RequestsAPlotAgainFiveMinutesAfterARefusal) {
  Sow(1);
  server.RefuseNext(E_MSG_ID_QUERY_ONE_FARM, E_SVR_RET_DCACHE_SYS_ERROR);
  RunSeconds(300);  // the request after 21 s is refused
  EXPECT_THAT(LabelAtHero(), StartsWith(seedLabel));
  RunSeconds(25);  // the next request comes after 321 s
  EXPECT_THAT(LabelAtHero(), StartsWith(ripeLabel));
}

// After an unreadable reply, the client requests the whole farm. Otherwise the player would try to sow and to harvest
// where he can't.
TEST_F(FarmTest, ShowsAChangeWhoseReplyWasUnreadable) {
  Sow(1);
  RunSeconds(ripeAfter + 10);
  server.DamageNextReply(E_MSG_ID_FARM_GET);
  Farm_Module::SendReqFarmGet(1);
  RunSeconds(0.5);
  EXPECT_EQ(ServersStatus(1), EN_SOIL_STATUS_DEFAULT);
  EXPECT_EQ(ShownGround(1), emptyGround);
  server.DamageNextReply(E_MSG_ID_FARMING);
  Farm_Module::SendReqFarming(items::wheatSeed);  // on the same plot as the last time
  RunSeconds(0.5);
  EXPECT_EQ(ShownGround(1), sownGround);
}

// The client doesn't wait for the reply to the older request, which may never come.
TEST_F(FarmTest, RequestsTheFarmAgainWhileAnOlderRequestHasNoReply) {
  int requestCount = 0;
  server.On(E_MSG_ID_QUERY_FARM_INFO, [&](LobbyClient& client, const TMsgReqQueryFarmInfo&) {
    const bool isFirst = ++requestCount == 1;
    if (!isFirst) client.SendReply(E_MSG_ID_QUERY_FARM_INFO, FarmOf(account));
  });
  UsePlot(1);
  server.DamageNextReply(E_MSG_ID_FARMING);  // so the client requests the whole farm
  Farm_Module::SendReqFarming(items::wheatSeed);
  RunSeconds(0.5);
  EXPECT_EQ(ShownGround(1), emptyGround);
  Farm_Module::SendReqQueryFarmInfo();
  RunSeconds(0.5);
  EXPECT_EQ(ShownGround(1), sownGround);
}

// A new list, an opened window and a new town each make the client show all plots.
TEST_F(FarmTest, CreatesOneLandAndOneCropPerPlot) {
  for (int run = 0; run < 3; ++run) {
    App_Panel::Instance().CloseWindow(PanelType::WindowID_Lobby);  // as an invitation does
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
    Farm_Module::SendReqQueryFarmInfo();
    RunSeconds(0.3);
    EXPECT_EQ(FindViews<FarmLandView>().size(), std::size_t(Farm_Module::MaxSoildNum));  // the ground
    EXPECT_EQ(FindViews<FarmCropView>().size(), std::size_t(Farm_Module::MaxSoildNum));  // the crops
    CGameBoot::Instance()->EnterToBattle();
    EXPECT_TRUE(RunUntil([] { return !CGameBoot::Instance()->IsSwitching(); }));
    GoToTown();
  }
}

// The server, which has the client's tables here, empties the plot.
TEST_F(FarmTest, EmptiesAPlotWhoseCropTheTablesNoLongerHave) {
  constexpr int rye = 1900;
  AddToSampleGame(TableRow("FarmItem", {{"iID", rye}, {"sGrowStage", "1;2;4"}, {"sGrowTime", "20;40;40"}}));
  account.store[rye] = 1;
  Farm_Module::GetModule().GetModuleData().plotToSow = 1;
  Farm_Module::SendReqFarming(rye);
  RunSeconds(0.3);
  EXPECT_EQ(ServersStatus(1), EN_SOIL_STATUS_USEING);
  LoadSampleGame();  // without rye
  EXPECT_EQ(ServersStatus(1), EN_SOIL_STATUS_DEFAULT);
}

// Plots with numbers outside of 1 to 18 are left out. If two plots have the same number, the first one counts. An
// unknown crop can be removed, like all others.
TEST_F(FarmTest, IgnoresImpossiblePlotsFromTheServer) {
  constexpr int unknownStatus = 77, unknownCrop = 4711;
  server.On(E_MSG_ID_QUERY_FARM_INFO, [=](LobbyClient& client, const TMsgReqQueryFarmInfo&) {
    const auto reply = Make<TMsgRspQueryFarmInfo>();
    using Plot = std::pair<int, int>;  // its number and its status
    for (const auto& [id, status] :
         {Plot(-1, unknownStatus), Plot(0, unknownStatus), Plot(2, EN_SOIL_STATUS_USEING), Plot(2, EN_SOIL_STATUS_LOCK),
          Plot(19, unknownStatus), Plot(1'000'000, unknownStatus), Plot(1, unknownStatus)}) {
      const auto soil = Make<TSoilInfo>();
      soil->iSoilID = id;
      soil->iStatus = status;
      soil->iPlantID = unknownCrop;
      soil->uiNextStageTime = -5;  // seconds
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
  EXPECT_EQ(ShownGround(1), "");  // its status is unknown
  EXPECT_EQ(ShownGround(2), sownGround);
  EXPECT_EQ(ShownGround(3), lockedGround);  // the server's list lacks this plot
}

// More fruits would slow the game down.
TEST_F(FarmTest, ShowsAtMost30FlyingFruits) {
  const Vector3 anyPlace{};
  constexpr int pieces = 1'000'000'000;
  PlayFlyToWarehouse(anyPlace, items::wheat, pieces);
  EXPECT_EQ(CountFlyingItems(), 30u);
}
