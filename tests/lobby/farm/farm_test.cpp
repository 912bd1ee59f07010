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
using enum E_MSG_ID;

namespace {

enum { coins = 2, seed = 1001, wheat = 30201, compost = 30205 };

// Wheat is a seed for 20 s, and ripe after 100 s. A plot gives 5 pieces.
struct FarmTest : LobbyTest {
  FarmTest() {
    account.store[seed] = 5;
    const auto slot = account.bag[0] = Make<TBagSlot>();
    slot->iItemID = compost;
    slot->iItemCount = 2;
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
    hand.Press("小麦种子");
    hand.Press("种植");
    RunSeconds(0.3);
  }
  int Status(int soil) { return FarmOf(account)->vSoilList[std::size_t(soil - 1)]->iStatus; }
  int StoredCount(int item) const { return account.OwnedCount(item, NotifyType_Store); }
  static std::string VisibleLabel() {  // the name label that the player sees; empty: none
    for (const CRoomObjEventName* const label :
         MarlGameViewMgr::Get().UIRoot_Common()->GetAllBelow<CRoomObjEventName>()) {
      if (label->GetNode().IsActive()) return label->GetNode().Child("Text_Name").Require<Text>().text;
    }
    return "";
  }
  template <class View>
  static std::vector<View*> FindViews() {
    std::vector<View*> seen;
    for (const auto& root : Node::Roots()) std::ranges::copy(root->GetAllBelow<View>(), std::back_inserter(seen));
    std::erase_if(seen, [](const View* view) { return !view->BaseEntSelf; });
    return seen;
  }
  static std::string ShownGround(int soil) {  // the ground that is shown, such as "using", or "huafei" with compost
    for (const CLobbyObjView50100* const land : FindViews<CLobbyObjView50100>()) {
      if (dynamic_cast<const FieldEntity&>(*land->BaseEntSelf).SoilID != soil) continue;
      for (const auto& look : land->GetNode().Child("child").Children()) {
        if (look->IsActive()) return look->name;
      }
    }
    return "";
  }
  static std::size_t CountFlyingItems() {
    return MarlGameViewMgr::Get().UIRoot_Common()->GetAllBelow<CGameObjFoodFarmItem>().size();
  }
  LobbyAccount& account = server.Account(77);
};

}  // namespace

TEST_F(FarmTest, SowsFertilisesAndHarvestsACrop) {
  EXPECT_EQ(ShownGround(1), "default");
  Sow(1);
  EXPECT_EQ(ShownGround(1), "using");
  EXPECT_EQ(StoredCount(seed), 4);
  EXPECT_EQ(VisibleLabel(), "种子 00:00:20");
  RunSeconds(2);
  EXPECT_EQ(VisibleLabel(), "种子 00:00:18");
  hand.Press("2");  // the two pieces of compost in the shortcut bar
  hand.Press("2");
  hand.Press("施肥");
  RunSeconds(0.3);
  EXPECT_EQ(ShownGround(1), "huafei");
  EXPECT_EQ(account.OwnedCount(compost), 1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("施肥")));
  RunSeconds(100);
  EXPECT_EQ(VisibleLabel(), "小麦 ");
  UsePlot(1);
  hand.Press("收割");
  RunSeconds(0.3);
  EXPECT_EQ(StoredCount(wheat), 5);
  EXPECT_EQ(CountFlyingItems(), 5u);
  EXPECT_EQ(ShownGround(1), "default");
  RunSeconds(20);
  EXPECT_EQ(CountFlyingItems(), 0u);
}

TEST_F(FarmTest, GrowsCropsFasterWithTrophies) {
  for (const int cup : {1, 2}) {  // together, crops grow 15 % faster
    const auto trophy = Make<TCupInfo>();
    trophy->iCupID = cup;
    MuseumOf(account)->vCupList.push_back(trophy);
  }
  Sow(1);
  EXPECT_EQ(VisibleLabel(), "种子 00:00:17");
  RunSeconds(88);  // without the trophies, 100 s
  EXPECT_EQ(Status(1), EN_SOIL_STATUS_GROWN);
}

TEST_F(FarmTest, HarvestsAllRipePlotsTwofoldForAnAd) {
  for (const int soil : {1, 2}) Sow(soil);
  RunSeconds(110);
  Sow(3);
  UsePlot(1);
  hand.Press("观看广告");
  RunSeconds(1);
  EXPECT_EQ(StoredCount(wheat), 2 * 2 * 5);
  EXPECT_EQ(CountFlyingItems(), 20u);
  EXPECT_EQ(Status(3), EN_SOIL_STATUS_USEING);
  EXPECT_EQ(AdPopMoudle::GetModule().GetModuleData().AdCount.at(0), 1);
}

TEST_F(FarmTest, BuysTheNextPlotAndClearsACrop) {
  EXPECT_EQ(ShownGround(4), "canunlock");
  UsePlot(4);
  EXPECT_THAT(hand.ReadScreen(), Contains("扩建这块土地需要消耗"));
  server.ChangeItems(account, {{coins, 150}});
  hand.Press("确定");
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(coins), 50);
  EXPECT_EQ(ShownGround(4), "default");
  EXPECT_EQ(ShownGround(5), "canunlock");
  Sow(4);
  UsePlot(4);
  hand.Press("确定");
  RunSeconds(0.3);
  EXPECT_EQ(ShownGround(4), "default");
}

TEST_F(FarmTest, SowsOnceWhenThePlayerSowsAgainBeforeTheReply) {
  constexpr int pumpkin = 1101;
  account.store[pumpkin] = 1;
  server.quirks.maxReplySeconds = 4;
  UsePlot(1);
  for (const int kind : {int(seed), pumpkin}) Farm_Module::SendReqFarming(kind);
  RunSeconds(5);
  EXPECT_EQ(StoredCount(seed), 4);
  EXPECT_EQ(StoredCount(pumpkin), 1);
}

TEST_F(FarmTest, KeepsACropThatRipensWhileThePlayerIsAsked) {
  Sow(1);
  RunSeconds(90);
  UsePlot(1);
  EXPECT_THAT(hand.ReadScreen(), Contains("确定铲除该作物吗？"));
  RunSeconds(20);
  hand.Press("确定");
  RunSeconds(0.3);
  EXPECT_EQ(Status(1), EN_SOIL_STATUS_GROWN);
}

// The label says "00:00:00" until the reply brings the next stage.
TEST_F(FarmTest, KeepsACropThatHasRipenedBeforeTheClientKnows) {
  const auto& farm = Farm_Module::GetModule().GetModuleData();
  Sow(1);
  RunSeconds(90);
  UsePlot(1);
  while (farm.FindPlot(1)->SecondsLeft() > 0) RunFrame(0.1);
  hand.Press("确定");
  RunFrames();
  EXPECT_EQ(Status(1), EN_SOIL_STATUS_GROWN);
  EXPECT_TRUE(farm.FindPlot(1)->IsRipe());
}

// The server always sells the next plot, whatever the client shows.
TEST_F(FarmTest, BuysNoFurtherPlotWhenTheReplyToAPurchaseWasLost) {
  server.ChangeItems(account, {{coins, 1000}});
  UsePlot(4);
  LoseReplyTo([&] { hand.Press("确定"); });
  EXPECT_EQ(ShownGround(4), "canunlock");
  UsePlot(4);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("扩建这块土地需要消耗")));
  Farm_Module::SendReqQueryFarmInfo();  // as after each login
  RunSeconds(0.5);
  EXPECT_EQ(ShownGround(4), "default");
  EXPECT_EQ(ShownGround(5), "canunlock");
  EXPECT_EQ(account.OwnedCount(coins), 900);
}

TEST_F(FarmTest, ShowsAFriendsFarmOnlyDuringTheVisit) {
  constexpr int64_t friendly = 88;
  MakeFriends(server, 77, friendly);
  Sow(2);
  const auto visit = [&] {
    const auto host = Make<TFriendAccountID>();
    host->uUin = friendly;
    FriendVisit_Module::GetModule().SendReqVisitFriend(host);
    RunSeconds(0.3);
  };
  visit();
  EXPECT_EQ(ShownGround(2), "default");
  RunSeconds(30);  // the player's own crop grows meanwhile
  EXPECT_EQ(ShownGround(2), "default");
  Farm_Module::SendReqQueryOneFarm(2);
  RunSeconds(0.3);
  EXPECT_EQ(ShownGround(2), "default");
  server.RefuseNext(E_MSG_ID_QUERY_FARM_INFO, E_SVR_RET_FAILED);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_FriendVisit);
  RunSeconds(0.3);
  EXPECT_EQ(ShownGround(2), "using");
}

TEST_F(FarmTest, RequestsAPlotAgainWhenTheReplyWasLost) {
  Sow(1);
  RunSeconds(20);
  server.ignoresRequests = true;
  RunSeconds(5);
  server.ignoresRequests = false;
  RunSeconds(17);
  EXPECT_EQ(VisibleLabel().substr(0, 6), "嫩芽");
}

TEST_F(FarmTest, RequestsAPlotAgainFiveMinutesAfterARefusal) {
  Sow(1);
  server.RefuseNext(E_MSG_ID_QUERY_ONE_FARM, E_SVR_RET_DCACHE_SYS_ERROR);
  RunSeconds(300);
  EXPECT_EQ(VisibleLabel().substr(0, 6), "种子");
  RunSeconds(25);
  EXPECT_EQ(VisibleLabel().substr(0, 6), "小麦");  // ripe meanwhile
}

// Otherwise the player would try to sow and to harvest where he can't.
TEST_F(FarmTest, ShowsAChangeWhoseReplyWasUnreadable) {
  Sow(1);
  RunSeconds(110);
  server.DamageNextReply(E_MSG_ID_FARM_GET);
  Farm_Module::SendReqFarmGet(1, false);
  RunSeconds(0.5);
  EXPECT_EQ(Status(1), EN_SOIL_STATUS_DEFAULT);
  EXPECT_EQ(ShownGround(1), "default");
  server.DamageNextReply(E_MSG_ID_FARMING);
  Farm_Module::SendReqFarming(seed);
  RunSeconds(0.5);
  EXPECT_EQ(ShownGround(1), "using");
}

TEST_F(FarmTest, RequestsTheFarmAgainWhileAnOlderRequestHasNoReply) {
  int asked = 0;
  server.On(E_MSG_ID_QUERY_FARM_INFO, [&](LobbyClient& client, const TMsgReqQueryFarmInfo&) {
    if (++asked > 1) client.SendReply(E_MSG_ID_QUERY_FARM_INFO, FarmOf(account));
  });
  UsePlot(1);
  server.DamageNextReply(E_MSG_ID_FARMING);
  Farm_Module::SendReqFarming(seed);
  RunSeconds(0.5);
  EXPECT_EQ(ShownGround(1), "default");
  Farm_Module::SendReqQueryFarmInfo();
  RunSeconds(0.5);
  EXPECT_EQ(ShownGround(1), "using");
}

TEST_F(FarmTest, CreatesOneLandAndOneCropPerPlot) {
  for (int run = 0; run < 3; ++run) {
    App_Panel::Instance().CloseWindow(PanelType::WindowID_Lobby);  // as an invitation does
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
    Farm_Module::SendReqQueryFarmInfo();
    RunSeconds(0.3);
    EXPECT_EQ(FindViews<CLobbyObjView50100>().size(), 18u);
    EXPECT_EQ(FindViews<CLobbyObjView50150>().size(), 18u);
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
  LoadSampleGame();
  EXPECT_EQ(Status(1), EN_SOIL_STATUS_DEFAULT);
}

// Plots with numbers outside of 1 to 18 are left out, and of two with the same number the first one counts.
TEST_F(FarmTest, IgnoresImpossiblePlotsFromTheServer) {
  server.On(E_MSG_ID_QUERY_FARM_INFO, [](LobbyClient& client, const TMsgReqQueryFarmInfo&) {
    const auto reply = Make<TMsgRspQueryFarmInfo>();
    for (const int id : {-1, 0, 2, 2, 19, 1'000'000, 1}) {
      const auto soil = Make<TSoilInfo>();
      soil->iSoilID = id;
      soil->iStatus = id == 2 ? int(EN_SOIL_STATUS_USEING) : 77;
      soil->iPlantID = 4711;
      soil->uiNextStageTime = -5;
      reply->vSoilList.push_back(soil);
    }
    client.SendReply(E_MSG_ID_QUERY_FARM_INFO, reply);
  });
  std::vector<int> asked;  // the plots that the client requests, because their crops should have grown
  server.On(E_MSG_ID_QUERY_ONE_FARM,
            [&](LobbyClient&, const TMsgReqQueryOneFarm& request) { asked.push_back(request.iSoilID); });
  Farm_Module::SendReqQueryFarmInfo();
  RunSeconds(5);
  EXPECT_THAT(asked, testing::UnorderedElementsAre(1, 2));
  EXPECT_EQ(ShownGround(1), "");
  EXPECT_EQ(ShownGround(2), "using");
  EXPECT_EQ(ShownGround(3), "unlock");
  PlayFlyToWarehouse({}, wheat, 1'000'000'000);
  EXPECT_EQ(CountFlyingItems(), 30u);  // never more at once
}
