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

constexpr int adTicket = 12;

// The ad plugin reports "1" when an ad begins, "4" when the player has earned his reward, and "3" when he closes it.
struct AdsTest : LobbyTest {
  AdsTest() {
    player.EnterTown();
    while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading) || !WorldMgr::Get()->EntHost()) RunFrame();
  }
  void ShowOffer(ShowTypeEnum kind, int id = 0, int count = 0) {
    const auto tell = [this](int core) {
      return [this, core](OptStatusEnum answer) { answers.push_back(core + int(answer)); };
    };
    X2MBridge::SendL2MShowAdPopPanel(kind, id, count, tell(10), tell(20));
    RunFrames();
  }
  std::vector<int> TakeAnswers() {
    RunFrames();
    std::ranges::sort(answers);
    return std::exchange(answers, {});
  }
  // The answer, as the callbacks of the logic core (10) and the main core (20) note it.
  static std::vector<int> Both(OptStatusEnum answer) { return {10 + int(answer), 20 + int(answer)}; }

  std::vector<int> answers;
  AdPopMoudle& ads = AdPopMoudle::GetModule();
};

}  // namespace

TEST_F(AdsTest, CallsTheCallbacksOfBothCoresOnce) {
  ShowOffer(Item, 30101, 3);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"看电视免费获得", "面包x3"}));
  hand.Press("返回");
  EXPECT_EQ(TakeAnswers(), Both(ClickBack));
  ShowOffer(DIQIFreeRefresh, 0, 40);  // new goods of the merchant, for an ad or 40 coins
  hand.Press("40");
  EXPECT_EQ(TakeAnswers(), Both(NormalOpt));
  ShowOffer(Item, 30101, 1);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_AdPop);  // not by the player
  EXPECT_EQ(TakeAnswers(), Both(ClickBack));
  ShowOffer(SignDaily);
  ShowOffer(Item, 30101, 1);  // replaces the first offer, which is declined
  EXPECT_EQ(TakeAnswers(), Both(ClickBack));

  WorldMgr::Get()->EntHost()->BlockMove(BlockReason::Dialog);
  hand.Press("观看广告");
  EXPECT_EQ(TakeAnswers(), Both(ShowADSuccess));
  EXPECT_TRUE(WorldMgr::Get()->EntHost()->AllowMove());
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_AdPop));
  EXPECT_FALSE(ads.GetModuleData().offer.CallBackInMain);  // the callback isn't kept
}

TEST_F(AdsTest, TellsTheTownHowManyAdsAreLeftToday) {
  ads.GetModuleData().AdMaxCountDict = {{DIQIFreeBuy, 0}};  // a limit from before an update
  ads.Refresh();
  RunFrames();
  const auto left = [] { return TownContext::Get().adsLeft.at(DIQIFreeBuy); };
  const int most = left();
  EXPECT_GT(most, 0);
  for (int i = 0; i < most; ++i) {
    EXPECT_TRUE(ads.CanPlayAd(DIQIFreeBuy));
    ads.SendReqCostCnt(DIQIFreeBuy);
    RunFrames();
  }
  EXPECT_EQ(left(), 0);
  ErrorLog errors;
  EXPECT_FALSE(ads.CanPlayAd(DIQIFreeBuy));
  EXPECT_THAT(errors.Take(), ElementsAre("当前无法看广告"));
  EXPECT_TRUE(ads.CanPlayAd(Item));
  ads.AddAdCount();
  EXPECT_EQ(ads.GetAdCountInfo(DIQIFreeBuy), Format("剩余次数:1/{0}", most + 1));
}

TEST_F(AdsTest, AllowsAllAdsOfTheNextDayAtMidnight) {
  const auto hasOne = [] { return TownContext::Get().CanPlayAd(DIQIFreeBuy); };
  for (int i = 0; hasOne() && i < 100; ++i) {
    ads.SendReqCostCnt(DIQIFreeBuy);
    RunFrames();
  }
  EXPECT_FALSE(hasOne());
  player.clock.SetWallClock(DateTime::Of(2026, 5, 2).ticks);
  RunFrames();
  EXPECT_TRUE(hasOne());
}

TEST_F(AdsTest, ShowsNoAdForSomethingThatThePlayerHasJustPaidFor) {
  RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);  // RIZeRezeded: the ads
  RunFrames();
  const int price = TownContext::Get().store.value().refresh.cost;
  const auto take = [&](const std::string& way) {
    X2MBridge::Post(LMEvent_ShowAdPopPanel{.ShowType = DIQIFreeRefresh, .Count = price});
    RunFrames();
    ServiceLog::Take();
    hand.Press(way);
    return std::ranges::count(ServiceLog::Take(), "ads ShowAd 1");
  };
  const Recorder recorder;
  server.quirks.maxReplySeconds = 3;
  take(std::to_string(price));
  EXPECT_EQ(take("观看广告"), 0);
  ads.Refresh();  // other requests are sent meanwhile
  EXPECT_THAT(Recorder::Take(), testing::Contains("sends TMsgReqQueryCnt"));
  player.RunSeconds(5);
  EXPECT_EQ(take("观看广告"), 1);
  player.RunSeconds(10);
}

// The hero may die before an ad appears. Then the player is offered another ad, for a revival.
TEST_F(AdsTest, ShowsNoSecondAdBeforeTheFirstOneAppears) {
  std::vector<std::string> paid;
  const auto watches = [&](const char* ad) {
    RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);
    RunFrames();
    return RIZeRezeded::ShowAd([&paid, ad](AdPlayState) { paid.push_back(ad); }, QVAdTypeEnum::Reward,
                               AdSituationEnum::AloneRevive);
  };
  HeadlessServices::adShowResults = {};
  EXPECT_TRUE(watches("first"));
  EXPECT_FALSE(watches("second"));
  HeadlessServices::SendAdResult("4");
  RunSeconds(1);
  EXPECT_THAT(paid, ElementsAre("first"));
  EXPECT_TRUE(watches("third"));  // this ad never reports its end
  RunSeconds(16);
  EXPECT_TRUE(watches("fourth"));
  HeadlessServices::SendAdResult("3");
  RunSeconds(1);
  EXPECT_THAT(paid, ElementsAre("first", "fourth"));
  HeadlessServices::adShowResults = {"1", "4", "3"};
}

// The player may start a battle while the ad runs, or the captain of his team may.
TEST_F(AdsTest, AnAdThatEndsDuringAChangeOfScenePaysOnce) {
  CGameBoot& boot = *CGameBoot::Instance();
  RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);
  RunFrames();
  const Recorder recorder;
  for (int frame = 0; frame < 12; ++frame) {
    SCOPED_TRACE(frame);
    HeadlessServices::adShowResults = {"1"};  // the ad doesn't end by itself
    X2MBridge::Post(LMEvent_ShowAdPopPanel{.ShowType = DIQIFreeRefresh, .Count = 40});
    RunFrames();
    hand.Press("观看广告");
    const int tickets = server.Account(77).OwnedCount(adTicket);
    Recorder::Take();
    if (frame > 2) boot.EnterToBattle();
    for (int i = 0; i < frame; ++i) RunFrame();
    HeadlessServices::SendAdResult("4");
    HeadlessServices::SendAdResult("3");
    if (frame <= 2) boot.EnterToBattle();
    while (boot.IsSwitching()) RunFrame();
    player.RunSeconds(1);
    EXPECT_GT(server.Account(77).OwnedCount(adTicket), tickets);
    const auto sent = Recorder::Take();
    for (const char* const request : {"sends TMsgReqWatchAD", "sends TMsgReqHHZStoreRefresh", "sends TMsgReqCostCnt"}) {
      EXPECT_EQ(std::ranges::count(sent, request), 1) << request;
    }
    boot.EnterToLobby();
    while (boot.IsSwitching() || App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
    App_Panel::Instance().CloseWindow(PanelType::WindowID_CommonReward_Panel);
  }
  HeadlessServices::adShowResults = {"1", "4", "3"};
}
