#include <gmock/gmock.h>

#include "core/config/build.h"
#include "lobby/services/ads.h"
#include "lobby/services/analytics.h"
#include "lobby/services/voice.h"
#include "support/lobby_test.h"

using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

// RIZeRezeded shows ads, and VUDEVIzorazo reports to the analytics. The reports of the ad plugin: "1" the ad begins,
// "2" the player taps it, "3" he closes it, "4" he has earned his reward, "5" loaded, "6" not loaded, "7" it can't be
// shown.
struct ServicesTest : LobbyTest {
  ~ServicesTest() override {
    Build::platform = Build::Platform::Android;
    HeadlessServices::adLoadResults = {"5"};
    HeadlessServices::adShowResults = {"1", "4", "3"};
    HeadlessServices::voiceResult = 0;
    RIZeRezeded::ClearCallbacks();
  }
  void LoadAd() {
    RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);
    RunFrames();
  }
  // Shows an ad. At its end, Take() has "a pays" or "a fails".
  bool ShowAd(const std::string& name) {
    return RIZeRezeded::ShowAd(
        [this, name](AdPlayState state) { results.push_back(name + (state == AdPlayState::Suc ? " pays" : " fails")); },
        QVAdTypeEnum::Reward, AdSituationEnum::Shop);
  }
  std::vector<std::string> TakeResults() { return std::exchange(results, {}); }
  std::vector<std::string> results;
};

struct BrokenAds : AdPlugin {
  void Init(const std::string&) override { throw Failure("no plugin"); }
  void ObtainAd(int, const std::string&) override { throw Failure("no plugin"); }
  void LoadAd(int) override { throw Failure("no plugin"); }
  void ShowAd(int) override { throw Failure("no plugin"); }
  void ReleaseAd(int) override { throw Failure("no plugin"); }
};
struct BrokenAnalytics : Analytics {
  void Login(const std::string&, const std::string&) override { throw 1; }
  void Logout() override { throw 1; }
  void Track(const std::string&, const Properties&, const std::string&) override { throw 1; }
  void SetUser(const Properties&) override { throw 1; }
  void SetUserOnce(const Properties&) override { throw 1; }
  void EnableAutoTrack() override { throw 1; }
  void Flush(const std::string&) override { throw 1; }
  std::string DeviceId() override { throw 1; }
};

struct VoiceButtons : Component {
  Child<VoiceOpratePanel> panel{this, "panel"};
};

}  // namespace

TEST_F(ServicesTest, GivesTheRewardOfAnAdOnceAndLoadsTheNextAd) {
  LoadAd();
  HeadlessServices::adLoadResults = {"6"};
  LoadAd();  // doesn't load another ad, since one is there
  ServiceLog::Take();
  EXPECT_TRUE(ShowAd("a"));
  EXPECT_THAT(TakeResults(), IsEmpty());  // the ad isn't over
  RunFrames();
  EXPECT_THAT(TakeResults(), ElementsAre("a pays"));
  EXPECT_THAT(ServiceLog::Take(), Contains(AllOf(StartsWith("track ad_show "), HasSubstr("ad_situation=广告商店"))));
  RunSeconds(2);  // until the server has replied about the reward
  EXPECT_FALSE(ShowAd("early"));
  EXPECT_THAT(hand.ReadScreen(), Contains("广告加载失败"));
  HeadlessServices::adLoadResults = {"5"};
  LoadAd();
  for (const auto& [answers, end] : std::initializer_list<std::pair<std::vector<std::string>, const char*>>{
           {{"1", "3"}, "b fails"}, {{"7"}, "b fails"}, {{"1", "2", "4", "3"}, "b pays"}}) {
    HeadlessServices::adShowResults = answers;
    EXPECT_TRUE(ShowAd("b"));
    RunFrames();
    EXPECT_THAT(TakeResults(), ElementsAre(end));
  }
}

TEST_F(ServicesTest, HoldsTheRewardOfAnAdUntilTheServerCanBeReached) {
  LoadAd();
  server.Close();
  RunFrames();
  EXPECT_TRUE(ShowAd("a"));
  RunFrames();
  EXPECT_FALSE(ShowAd("b"));
  EXPECT_THAT(TakeResults(), IsEmpty());
  RIZeRezeded::TryResend();
  RIZeRezeded::TryResend();
  EXPECT_THAT(TakeResults(), ElementsAre("a pays"));
  EXPECT_FALSE(ShowAd("b"));  // the server hasn't replied about the reward yet
  RunSeconds(16);
  Build::platform = Build::Platform::IOS;  // a device without ads
  EXPECT_TRUE(ShowAd("c"));
  EXPECT_THAT(TakeResults(), ElementsAre("c pays"));
}

TEST_F(ServicesTest, GoesOnWhenAnOutsideServiceThrows) {
  LoadAd();
  std::unique_ptr<AdPlugin> ads = std::make_unique<BrokenAds>();
  std::unique_ptr<Analytics> analytics = std::make_unique<BrokenAnalytics>();
  std::swap(Services::ads, ads);
  std::swap(Services::analytics, analytics);
  EXPECT_TRUE(ShowAd("a"));
  EXPECT_THAT(TakeResults(), ElementsAre("a fails"));
  EXPECT_FALSE(ShowAd("b"));  // no ad could be loaded
  VUDEVIzorazo::TrackDeath("1001");
  Login_Module::GetModule().LogOut();
  RunFrames();
  EXPECT_EQ(Scenes::Current(), "MainStart");
  std::swap(Services::ads, ads);
  std::swap(Services::analytics, analytics);
  EXPECT_THAT(TakeFailures(), Each(StartsWith("outside service: ")));
}

TEST_F(ServicesTest, GivesTheNextRewardWhenACallbackThrows) {
  LoadAd();
  for (const char* const name : {"a", "b"}) {
    RIZeRezeded::ShowAd([](AdPlayState) { throw Failure("gone"); }, QVAdTypeEnum::Reward, AdSituationEnum::Shop);
    RunFrames();
    EXPECT_THAT(TakeFailures(), ElementsAre("end of an ad: gone"));
    RunSeconds(2);
    EXPECT_TRUE(ShowAd(name));
    RunFrames();
    EXPECT_THAT(TakeResults(), ElementsAre(std::string(name) + " pays"));
    RunSeconds(2);
  }
}

TEST_F(ServicesTest, LogsDamagedMessagesOfTheAdPlugin) {
  ErrorLog errors;
  Node& plugin = *Node::Find("ObjRoot/QVSDKCallback");
  for (const char* const answer : {"", "{", "[]", "{}", "{\"ResultType\":4}", "{\"ResultType\":\"9\"}"})
    plugin.SendMessage("OnAdResult", answer);
  EXPECT_EQ(errors.Take().size(), 5u);
  LoadAd();
  EXPECT_TRUE(ShowAd("a"));
  RunFrames();
  EXPECT_THAT(TakeResults(), ElementsAre("a pays"));
}

TEST_F(ServicesTest, TurnsTheMicrophoneOnInAVoiceChannelAndMutesWithTheButtons) {
  VoiceOpratePanel& panel = *Node::Create("voice", Node::Find("UIRoot")).Add<VoiceButtons>().panel;
  RunFrame();
  SelkoVoiceSdk::JoinChannelSingleMode("77", "31");
  RunFrames();
  EXPECT_FALSE(SelkoVoiceSdk::MicrophoneState());
  panel.Refresh();
  const auto press = [&](const char* button) {
    hand.Press(panel.GetNode().Child(button));
    return std::string(SelkoVoiceSdk::MicrophoneState() ? "muted" : "speaks") +
           (SelkoVoiceSdk::SpeakerState() ? ", deaf" : ", hears");
  };
  EXPECT_EQ(press("Btn_Speaker"), "muted, deaf");  // muting the speaker also mutes the microphone
  EXPECT_EQ(press("Btn_Microphone"), "muted, deaf");
  EXPECT_THAT(hand.ReadScreen(), Contains("请先点击小喇叭按钮开启语音聊天!"));
  EXPECT_EQ(press("Btn_Speaker"), "muted, hears");
  EXPECT_EQ(press("Btn_Microphone"), "speaks, hears");
  ServiceLog::Take();
  SelkoVoiceSdk::LeaveChannelAll();
  EXPECT_THAT(ServiceLog::Take(), ElementsAre("voice LeaveChannelAll", "voice microphone off"));
  SelkoVoiceSdk::JoinChannelSingleMode("77", "31");
  SelkoVoiceSdk::LeaveChannelAll();
  RunFrames();  // until the event comes that the channel was joined
  EXPECT_TRUE(SelkoVoiceSdk::MicrophoneState());

  HeadlessServices::voiceResult = 7;
  ErrorLog errors;
  SelkoVoiceSdk::JoinChannelSingleMode("77", "31");
  EXPECT_THAT(errors.Take(), ElementsAre("【SelkoVoiceSdk 】OnSelkoError errorCode:7"));
}

// The next battle uses the same window.
TEST_F(ServicesTest, ShowsTheCurrentStateWhenTheVoiceButtonsOpenAgain) {
  VoiceOpratePanel& panel = *Node::Create("voice", Node::Find("UIRoot")).Add<VoiceButtons>().panel;
  const auto shown = [&](const char* part) { return panel.GetNode().Child(part).IsActive(); };
  for (int battle = 0; battle < 2; ++battle) {
    panel.GetNode().SetActive(true);
    RunFrame();
    EXPECT_TRUE(shown("Btn_Microphone/DisAble"));
    EXPECT_FALSE(shown("image_1"));
    panel.GetNode().SetActive(false);
    SelkoVoiceSdk::JoinChannelSingleMode("77", "31");
    RunFrames();
    panel.GetNode().SetActive(true);
    EXPECT_TRUE(shown("Btn_Microphone/Enable"));
    panel.ShowSpeaking(true);
    panel.GetNode().SetActive(false);
    SelkoVoiceSdk::LeaveChannelAll();
  }
}
