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

// Reports of the ad plugin.
constexpr const char *adBegins = HeadlessServices::adBegins, *adTapped = "2", *adClosed = HeadlessServices::adClosed,
                     *adRewarded = HeadlessServices::adRewarded, *adLoaded = HeadlessServices::adLoaded,
                     *adNotLoaded = "6", *adNotShown = "7";

// RIZeRezeded shows ads, and VUDEVIzorazo reports to the analytics.
struct ServicesTest : LobbyTest {
  ~ServicesTest() override {
    Build::platform = Build::Platform::Android;
    HeadlessServices::adLoadResults = {adLoaded};
    HeadlessServices::adShowResults = {adBegins, adRewarded, adClosed};
    HeadlessServices::voiceResult = 0;
    RIZeRezeded::ClearCallbacks();
  }
  void LoadAd() {
    RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);
    RunFrames();
  }
  // Shows an ad. At its end, TakeResults() has "NAME pays" or "NAME fails". Returns false if no ad can be shown.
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
// Throws a number: outside code may throw anything.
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
void JoinChannel() { SelkoVoiceSdk::JoinChannelSingleMode("77", "31"); }  // the player's and the team's number

}  // namespace

TEST_F(ServicesTest, GivesTheRewardOfAnAdOnceAndLoadsTheNextAd) {
  LoadAd();
  HeadlessServices::adLoadResults = {adNotLoaded};
  LoadAd();  // doesn't load another ad, since one is there
  ServiceLog::Take();
  EXPECT_TRUE(ShowAd("a"));
  EXPECT_THAT(TakeResults(), IsEmpty());  // the ad isn't over
  RunFrames();
  EXPECT_THAT(TakeResults(), ElementsAre("a pays"));
  EXPECT_THAT(ServiceLog::Take(),
              Contains(AllOf(StartsWith("track ad_show "), HasSubstr("ad_situation=广告商店"))));  // the ad shop
  RunSeconds(2);  // until the server has replied about the reward
  EXPECT_FALSE(ShowAd("early"));
  EXPECT_THAT(hand.ReadScreen(), Contains("广告加载失败"));  // "The ad couldn't be loaded"
  HeadlessServices::adLoadResults = {adLoaded};
  LoadAd();
  for (const auto& [reports, result] : std::initializer_list<std::pair<std::vector<std::string>, const char*>>{
           {{adBegins, adClosed}, "b fails"},
           {{adNotShown}, "b fails"},
           {{adBegins, adTapped, adRewarded, adClosed}, "b pays"}}) {
    HeadlessServices::adShowResults = reports;
    EXPECT_TRUE(ShowAd("b"));
    RunFrames();
    EXPECT_THAT(TakeResults(), ElementsAre(result));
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
  for (int login = 0; login < 2; ++login) RIZeRezeded::TryResend();  // the second login gives no second reward
  EXPECT_THAT(TakeResults(), ElementsAre("a pays"));
  EXPECT_FALSE(ShowAd("b"));               // the server hasn't replied about the reward yet
  RunSeconds(16);                          // ShowAd() waits for this reply for 15 s at most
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
    RunSeconds(2);  // until the server has replied about the ad's tickets
    EXPECT_TRUE(ShowAd(name));
    RunFrames();
    EXPECT_THAT(TakeResults(), ElementsAre(std::string(name) + " pays"));
    RunSeconds(2);
  }
}

TEST_F(ServicesTest, LogsDamagedMessagesOfTheAdPlugin) {
  ErrorLog errors;
  Node& plugin = *Node::Find("ObjRoot/QVSDKCallback");
  for (const char* const report : {"", "{", "[]", "{}", R"({"ResultType":4})"})
    plugin.SendMessage("OnAdResult", report);
  EXPECT_EQ(errors.Take().size(), 5u);
  plugin.SendMessage("OnAdResult", R"({"ResultType":"9"})");  // a newer plugin may send more kinds of reports
  EXPECT_THAT(errors.Take(), IsEmpty());
  LoadAd();
  EXPECT_TRUE(ShowAd("a"));
  RunFrames();
  EXPECT_THAT(TakeResults(), ElementsAre("a pays"));
}

TEST_F(ServicesTest, TurnsTheMicrophoneOnInAVoiceChannelAndMutesWithTheButtons) {
  VoiceOpratePanel& panel = *Node::Create("voice", Node::Find("UIRoot")).Add<VoiceButtons>().panel;
  RunFrame();
  JoinChannel();
  RunFrames();
  EXPECT_FALSE(SelkoVoiceSdk::MicrophoneState());
  panel.Refresh();
  const auto press = [&](const char* button) {  // returns what the player can do then
    hand.Press(panel.GetNode().Child(button));
    return std::string(SelkoVoiceSdk::MicrophoneState() ? "can't speak" : "speaks") +
           (SelkoVoiceSdk::SpeakerState() ? ", can't hear" : ", hears");
  };
  EXPECT_EQ(press("Btn_Speaker"), "can't speak, can't hear");  // muting the speaker also mutes the microphone
  EXPECT_EQ(press("Btn_Microphone"), "can't speak, can't hear");
  // "First tap the loudspeaker to turn on the voice chat!"
  EXPECT_THAT(hand.ReadScreen(), Contains("请先点击小喇叭按钮开启语音聊天!"));
  EXPECT_EQ(press("Btn_Speaker"), "can't speak, hears");
  EXPECT_EQ(press("Btn_Microphone"), "speaks, hears");
  ServiceLog::Take();
  SelkoVoiceSdk::LeaveChannelAll();
  EXPECT_THAT(ServiceLog::Take(), ElementsAre("voice LeaveChannelAll", "voice microphone off"));
  JoinChannel();
  SelkoVoiceSdk::LeaveChannelAll();
  RunFrames();  // until the event comes that the channel was joined
  EXPECT_TRUE(SelkoVoiceSdk::MicrophoneState());

  HeadlessServices::voiceResult = 7;  // an error code
  ErrorLog errors;
  JoinChannel();
  EXPECT_THAT(errors.Take(), ElementsAre("【SelkoVoiceSdk 】OnSelkoError errorCode:7"));
}

// The buttons belong to a window that each battle opens again.
TEST_F(ServicesTest, ShowsTheCurrentStateWhenTheVoiceButtonsOpenAgain) {
  VoiceOpratePanel& panel = *Node::Create("voice", Node::Find("UIRoot")).Add<VoiceButtons>().panel;
  const auto isShown = [&](const char* part) { return panel.GetNode().Child(part).IsActive(); };
  for (int battle = 0; battle < 2; ++battle) {
    panel.GetNode().SetActive(true);
    RunFrame();
    EXPECT_TRUE(isShown("Btn_Microphone/DisAble"));  // muted: the player is in no channel yet
    EXPECT_FALSE(isShown("image_1"));                // of a member who speaks
    panel.GetNode().SetActive(false);
    JoinChannel();
    RunFrames();
    panel.GetNode().SetActive(true);
    EXPECT_TRUE(isShown("Btn_Microphone/Enable"));
    panel.ShowSpeaking(true);
    panel.GetNode().SetActive(false);
    SelkoVoiceSdk::LeaveChannelAll();
  }
}
