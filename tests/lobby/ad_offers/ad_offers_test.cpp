// Offers of ads, with the lobby server. There are no real ads here: each one ends at once, as if it was watched.
#include <gmock/gmock.h>

#include "battle/entity/player.h"
#include "battle/town/town_context.h"
#include "battle/world/world_mgr.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/services/ads.h"
#include "platform/services/services.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "support/lobby_test.h"
#include "support/recorder.h"
#include "ui/framework/app_panel.h"

using testing::ElementsAre;
using testing::IsSupersetOf;
using enum ShowTypeEnum;
using enum OptStatusEnum;

namespace {

constexpr int adTicket = 12, bread = 30101;  // items
constexpr const char* watchAd = "观看广告";

struct AdsTest : LobbyTest {
  using Ads = HeadlessServices;
  AdsTest() {
    player.EnterTown();
    while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading) || !WorldMgr::Get()->EntHost()) RunFrame();
  }
  ~AdsTest() override { Ads::adShowResults = usualResults; }

  // Offers an ad as a battle does. The offer calls back both the logic core and the main core.
  void ShowOffer(ShowTypeEnum kind, int id = 0, int count = 0) {
    X2MBridge::SendL2MShowAdPopPanel(
        kind, id, count, [this](OptStatusEnum choice) { logicCalls.push_back(choice); },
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

TEST_F(AdsTest, CallsTheCallbacksOfBothCoresOnce) {
  ShowOffer(Item, bread, 3);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"看电视免费获得", "面包x3"}));  // "watch TV, and get it for free"
  hand.Press("返回");                                                          // back
  ExpectOneCallOnEachCore(ClickBack);

  ShowOffer(DIQIFreeRefresh, 0, 40);  // new goods of the merchant, for an ad or 40 coins
  hand.Press("40");
  ExpectOneCallOnEachCore(NormalOpt);

  ShowOffer(Item, bread, 1);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AdPop);  // not by the player
  ExpectOneCallOnEachCore(ClickBack);

  ShowOffer(SignDaily);
  ShowOffer(Item, bread, 1);  // replaces the first offer, which is declined
  ExpectOneCallOnEachCore(ClickBack);

  WorldMgr::Get()->EntHost()->BlockMove(BlockReason::Dialog);
  hand.Press(watchAd);
  ExpectOneCallOnEachCore(ShowADSuccess);
  EXPECT_TRUE(WorldMgr::Get()->EntHost()->AllowMove());
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_AdPop));
  EXPECT_FALSE(ads.GetModuleData().offer.CallBackInMain);  // the callback isn't kept
}

TEST_F(AdsTest, TellsTheTownHowManyAdsAreLeftToday) {
  ads.GetModuleData().AdMaxCountDict = {{DIQIFreeBuy, 0}};  // a limit from before an update
  ads.Refresh();
  RunFrames();
  const auto adsLeft = [] { return TownContext::Get().adsLeft.at(DIQIFreeBuy); };
  const int limit = adsLeft();
  EXPECT_GT(limit, 0);
  for (int i = 0; i < limit; ++i) {
    EXPECT_TRUE(ads.CanPlayAd(DIQIFreeBuy));
    ads.SendReqCostCnt(DIQIFreeBuy);
    RunFrames();
  }
  EXPECT_EQ(adsLeft(), 0);
  ErrorLog errors;
  EXPECT_FALSE(ads.CanPlayAd(DIQIFreeBuy));
  EXPECT_THAT(errors.Take(), ElementsAre("当前无法看广告"));  // "no ad can be watched now"
  EXPECT_TRUE(ads.CanPlayAd(Item));                           // has no limit
  ads.AddAdCount();
  EXPECT_EQ(ads.GetAdCountInfo(DIQIFreeBuy), Format("剩余次数:1/{0}", limit + 1));  // "left: 1/{0}"
}

TEST_F(AdsTest, AllowsAllAdsOfTheNextDayAtMidnight) {
  const auto isAdLeft = [] { return TownContext::Get().CanPlayAd(DIQIFreeBuy); };
  for (int i = 0; isAdLeft() && i < 100; ++i) {
    ads.SendReqCostCnt(DIQIFreeBuy);
    RunFrames();
  }
  EXPECT_FALSE(isAdLeft());
  player.clock.SetWallClock(DateTime::Of(2026, 5, 2).ticks);  // the tests begin on the first of May
  RunFrames();
  EXPECT_TRUE(isAdLeft());
}

TEST_F(AdsTest, ShowsNoAdForSomethingThatThePlayerHasJustPaidFor) {
  RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);  // RIZeRezeded: the ads
  RunFrames();
  // Takes the merchant's offer of new goods, and returns how many ads are shown.
  const int price = TownContext::Get().store.value().refresh.cost;
  const auto pressInOffer = [&](const std::string& button) {
    X2MBridge::Post(LMEvent_ShowAdPopPanel{.ShowType = DIQIFreeRefresh, .Count = price});
    RunFrames();
    ServiceLog::Take();
    hand.Press(button);
    return std::ranges::count(ServiceLog::Take(), "ads ShowAd 1");  // 1: HeadlessServices::rewardedAd
  };
  const Recorder recorder;
  server.quirks.maxReplySeconds = 3;
  pressInOffer(std::to_string(price));
  EXPECT_EQ(pressInOffer(watchAd), 0);
  ads.Refresh();  // other requests are sent meanwhile
  EXPECT_THAT(Recorder::Take(), testing::Contains("sends TMsgReqQueryCnt"));
  player.RunSeconds(5);  // the replies arrive
  EXPECT_EQ(pressInOffer(watchAd), 1);
  player.RunSeconds(10);  // the client gets the replies for the ad, too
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
    X2MBridge::Post(LMEvent_ShowAdPopPanel{.ShowType = DIQIFreeRefresh, .Count = 40});
    RunFrames();
    hand.Press(watchAd);
    const int ticketsBefore = server.Account(77).OwnedCount(adTicket);
    Recorder::Take();

    const bool endsBeforeTheBattle = framesUntilEnd <= 2;
    if (!endsBeforeTheBattle) boot.EnterToBattle();
    for (int i = 0; i < framesUntilEnd; ++i) RunFrame();
    Ads::SendAdResult(Ads::adRewarded);
    Ads::SendAdResult(Ads::adClosed);
    if (endsBeforeTheBattle) boot.EnterToBattle();
    while (boot.IsSwitching()) RunFrame();
    player.RunSeconds(1);

    EXPECT_GT(server.Account(77).OwnedCount(adTicket), ticketsBefore);
    const auto calls = Recorder::Take();
    for (const char* const request : {"sends TMsgReqWatchAD", "sends TMsgReqHHZStoreRefresh", "sends TMsgReqCostCnt"}) {
      EXPECT_EQ(std::ranges::count(calls, request), 1) << request;
    }
    boot.EnterToLobby();
    while (boot.IsSwitching() || App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
    App_Panel::Instance().CloseWindow(PanelType::WindowID_CommonReward_Panel);
  }
}
