// Offers of ads, with the lobby server. There are no real ads here: each one ends at once, as if it was watched.
#include <gmock/gmock.h>

#include "battle/entity/player.h"
#include "battle/town/town_context.h"
#include "battle/world/world_mgr.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/services/ads.h"
#include "platform/services/services.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "support/lobby_test.h"
#include "support/recorder.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"

using testing::ElementsAre;
using testing::IsSupersetOf;
using enum ShowTypeEnum;
using enum OptStatusEnum;

namespace {

constexpr int adTicket = 12;  // an item
constexpr const char* watchAd = "观看广告";

// What an ad can be for, by the names that the game has for them.
constexpr ShowTypeEnum newGoods = DIQIFreeRefresh, oneOfTheGoods = DIQIFreeBuy;  // of the merchant

struct AdsTest : LobbyTest {
  using Ads = HeadlessServices;
  AdsTest() {
    player.EnterTown();
    while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading) || !WorldMgr::Get()->EntHost()) RunFrame();
  }
  ~AdsTest() override { Ads::adShowResults = usualResults; }

  // Offers an ad for something, as the logic core does in battles and in the town. The offer calls back this core and
  // the main core. amount: how many items the player gets, or the price without an ad.
  void ShowOffer(ShowTypeEnum kind, int item = 0, int amount = 0) {
    X2MBridge::SendL2MShowAdPopPanel(
        kind, item, amount, [this](OptStatusEnum choice) { logicCalls.push_back(choice); },
        [this](OptStatusEnum choice) { mainCalls.push_back(choice); });
    RunFrames();
  }
  // Since the last call of this function, each core was called back exactly once, with this choice of the player.
  void ExpectOneCallOnEachCore(OptStatusEnum choice) {
    RunFrames();
    EXPECT_THAT(std::exchange(logicCalls, {}), ElementsAre(choice));
    EXPECT_THAT(std::exchange(mainCalls, {}), ElementsAre(choice));
  }

  std::vector<OptStatusEnum> logicCalls, mainCalls;
  AdPopMoudle& ads = AdPopMoudle::GetModule();

 private:
  const std::vector<std::string> usualResults = Ads::adShowResults;  // the ad begins, brings its reward, and closes
};

}  // namespace

TEST_F(AdsTest, CallsBackBothCoresOnceHoweverAnOfferEnds) {
  ShowOffer(Item, items::bread, 3);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"看电视免费获得", "面包x3"}));  // "watch TV, and get it for free"
  hand.Press("返回");                                                          // back
  ExpectOneCallOnEachCore(ClickBack);

  ShowOffer(newGoods, 0, 40);
  hand.Press("40");  // buys them for 40 coins. The callbacks have to request that
  ExpectOneCallOnEachCore(NormalOpt);

  ShowOffer(Item, items::bread, 1);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AdPop);  // not by the player
  ExpectOneCallOnEachCore(ClickBack);

  ShowOffer(SignDaily);
  ShowOffer(Item, items::bread, 1);  // replaces the first offer, which is declined
  ExpectOneCallOnEachCore(ClickBack);

  hand.Press(watchAd);
  ExpectOneCallOnEachCore(ShowADSuccess);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_AdPop));
  EXPECT_FALSE(ads.GetModuleData().offer.CallBackInMain);  // it would keep alive what it refers to
}

// The hero stands still while a person or an interactable of the town makes an offer.
TEST_F(AdsTest, LetsTheHeroWalkAgainOnceThePlayerWatchesTheAd) {
  Player& hero = *WorldMgr::Get()->EntHost();
  hero.BlockMove(BlockReason::Dialog);
  ShowOffer(Item, items::bread, 1);
  EXPECT_FALSE(hero.AllowMove());
  hand.Press(watchAd);
  RunFrames();
  EXPECT_TRUE(hero.AllowMove());
}

TEST_F(AdsTest, TellsTheTownHowManyAdsAreLeftToday) {
  ads.GetModuleData().AdMaxCountDict = {{oneOfTheGoods, 0}};  // a limit from before an update of the tables
  ads.Refresh();                                              // reads the new limit
  RunFrames();
  const auto adsLeft = [] { return TownContext::Get().adsLeft.at(oneOfTheGoods); };
  const int limit = adsLeft();
  EXPECT_GT(limit, 0);
  for (int i = 0; i < limit; ++i) {
    EXPECT_TRUE(ads.CanPlayAd(oneOfTheGoods));
    ads.SendReqCostCnt(oneOfTheGoods);
    RunFrames();
  }
  EXPECT_EQ(adsLeft(), 0);
  ErrorLog errors;
  EXPECT_FALSE(ads.CanPlayAd(oneOfTheGoods));
  EXPECT_THAT(errors.Take(), ElementsAre("当前无法看广告"));  // the log says "no ad can be watched now"
  EXPECT_TRUE(ads.CanPlayAd(Item));                           // has no limit
  ads.AddAdCount();                                           // a tester's command: one more ad of each kind
  EXPECT_EQ(ads.GetAdCountInfo(oneOfTheGoods), Format("剩余次数:1/{0}", limit + 1));  // "left: 1/{0}"
}

TEST_F(AdsTest, AllowsAllAdsOfTheNextDayAtMidnight) {
  const auto adsLeft = [] { return TownContext::Get().adsLeft.at(oneOfTheGoods); };
  ads.Refresh();
  RunFrames();
  const int limit = adsLeft();
  for (int watched = 0; watched < limit; ++watched) {
    ads.SendReqCostCnt(oneOfTheGoods);
    RunFrames();
  }
  EXPECT_EQ(adsLeft(), 0);
  player.clock.SetWallClock(DateTime::Of(2026, 5, 2).ticks);  // the tests begin on the first of May
  RunFrames();
  EXPECT_GT(limit, 1);
  EXPECT_EQ(adsLeft(), limit);
}

// Until the server has replied, the merchant still offers what the player has paid for, and an ad would be in vain.
TEST_F(AdsTest, ShowsNoAdForSomethingThatThePlayerHasJustPaidFor) {
  RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);  // RIZeRezeded: the ads
  RunFrames();
  // Opens the merchant's offer of new goods, presses a button there, and returns how many ads are shown.
  const int price = TownContext::Get().store.value().refresh.cost;
  const auto pressInOffer = [&](const std::string& button) {
    X2MBridge::Post(LMEvent_ShowAdPopPanel{.ShowType = newGoods, .Count = price});
    RunFrames();
    ServiceLog::Take();
    hand.Press(button);
    return std::ranges::count(ServiceLog::Take(), "ads ShowAd 1");  // 1: HeadlessServices::rewardedAd
  };
  constexpr int coins = 2;
  LobbyAccount& account = server.Account(77);
  server.ChangeItems(account, {{coins, price}});
  constexpr bool hasWatchedAd = false;
  NPCTask_Module::SendReqHHZStoreRefresh(hasWatchedAd);  // the first time is free
  RunFrames();
  const Recorder recorder;
  server.quirks.maxReplySeconds = 3;
  pressInOffer(std::to_string(price));
  EXPECT_EQ(pressInOffer(watchAd), 0);
  ads.Refresh();  // other requests are sent meanwhile
  EXPECT_THAT(Recorder::Take(), testing::Contains("sends TMsgReqQueryCnt"));
  player.RunSeconds(5);  // the replies arrive
  EXPECT_EQ(account.OwnedCount(coins), 0);
  EXPECT_EQ(pressInOffer(watchAd), 1);
}

// The hero may die before an ad appears. Then the player is offered another ad, for a revival.
TEST_F(AdsTest, ShowsNoSecondAdBeforeTheFirstOneAppears) {
  std::vector<std::string> endedAds;
  const auto showAd = [&](const char* name) {
    RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);
    RunFrames();
    return RIZeRezeded::ShowAd([&endedAds, name](AdPlayState) { endedAds.push_back(name); }, QVAdTypeEnum::Reward,
                               AdSituationEnum::AloneRevive);
  };
  Ads::adShowResults = {};  // the ads report nothing by themselves
  EXPECT_TRUE(showAd("first"));
  EXPECT_FALSE(showAd("second"));
  Ads::SendAdResult(Ads::adRewarded);
  RunSeconds(1);
  EXPECT_THAT(endedAds, ElementsAre("first"));

  EXPECT_TRUE(showAd("third"));  // never reports its end
  RunSeconds(16);                // after 15 s, the client no longer waits for it
  EXPECT_TRUE(showAd("fourth"));
  Ads::SendAdResult(Ads::adClosed);
  RunSeconds(1);
  EXPECT_THAT(endedAds, ElementsAre("first", "fourth"));
}

// The player may start a battle while the ad runs, or the captain of his team may.
TEST_F(AdsTest, AnAdThatEndsDuringAChangeOfScenePaysOnce) {
  CGameBoot& boot = *CGameBoot::Instance();
  RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);
  RunFrames();
  const Recorder recorder;
  for (int framesUntilEnd = 0; framesUntilEnd < 12; ++framesUntilEnd) {
    SCOPED_TRACE(framesUntilEnd);
    Ads::adShowResults = {Ads::adBegins};  // the ad doesn't end by itself
    X2MBridge::Post(LMEvent_ShowAdPopPanel{.ShowType = newGoods, .Count = 40});
    RunFrames();
    hand.Press(watchAd);
    const int ticketsBefore = server.Account(77).OwnedCount(adTicket);
    Recorder::Take();

    // Up to 2, the ad ends right before the change of scene, and its requests are pending then. Later, it ends during
    // the change.
    const bool endsBeforeTheBattle = framesUntilEnd <= 2;
    if (!endsBeforeTheBattle) boot.EnterToBattle();
    for (int i = 0; i < framesUntilEnd; ++i) RunFrame();
    Ads::SendAdResult(Ads::adRewarded);
    Ads::SendAdResult(Ads::adClosed);
    if (endsBeforeTheBattle) boot.EnterToBattle();
    while (boot.IsSwitching()) RunFrame();
    player.RunSeconds(1);

    constexpr int ticketsPerAd = 2;
    EXPECT_EQ(server.Account(77).OwnedCount(adTicket), ticketsBefore + ticketsPerAd);
    const auto calls = Recorder::Take();
    for (const char* const request : {"sends TMsgReqWatchAD", "sends TMsgReqHHZStoreRefresh", "sends TMsgReqCostCnt"}) {
      EXPECT_EQ(std::ranges::count(calls, request), 1) << request;
    }
    boot.EnterToLobby();
    while (boot.IsSwitching() || App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
    App_Panel::Instance().CloseWindow(PanelType::WindowID_CommonReward_Panel);
  }
}
