#include <gmock/gmock.h>

#include "core/config/build.h"
#include "lobby/services/ads.h"
#include "lobby/services/analytics.h"
#include "lobby/services/voice.h"
#include "support/lobby_test.h"

using testing::AllOf;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;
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
  void LoadAd() {  // the client does this when a window opens that offers an ad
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

// --- services that throw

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

}  // namespace

// --- ads

TEST_F(ServicesTest, GivesTheRewardOnceWhenTheAdHasEnded) {
  LoadAd();
  ServiceLog::Take();
  EXPECT_TRUE(ShowAd("a"));
  EXPECT_THAT(TakeResults(), IsEmpty());
  RunFrames();
  EXPECT_THAT(TakeResults(), ElementsAre("a pays"));
  EXPECT_THAT(ServiceLog::Take(),
              Contains(AllOf(StartsWith("track ad_show "), HasSubstr("ad_situation=广告商店"))));  // the ad shop
}

TEST_F(ServicesTest, PaysOnlyForAnAdThatWasWatchedToItsEnd) {
  LoadAd();
  for (const auto& [reports, result] : std::initializer_list<std::pair<std::vector<std::string>, const char*>>{
           {{adBegins, adClosed}, "a fails"},
           {{adNotShown}, "a fails"},
           {{adBegins, adTapped, adRewarded, adClosed}, "a pays"}}) {
    HeadlessServices::adShowResults = reports;
    EXPECT_TRUE(ShowAd("a"));
    RunFrames();
    EXPECT_THAT(TakeResults(), ElementsAre(result));
  }
}

TEST_F(ServicesTest, LoadsTheNextAdAfterEachAd) {
  LoadAd();
  HeadlessServices::adLoadResults = {adNotLoaded};
  LoadAd();  // does nothing: the plugin has an ad
  EXPECT_TRUE(ShowAd("a"));
  RunSeconds(2);  // until the ad is over, and the server has replied about its reward
  EXPECT_FALSE(ShowAd("b"));
  EXPECT_THAT(hand.ReadScreen(), Contains("广告加载失败"));  // "The ad couldn't be loaded"
  HeadlessServices::adLoadResults = {adLoaded};
  LoadAd();
  for (const char* const name : {"c", "d"}) {
    EXPECT_TRUE(ShowAd(name));
    RunSeconds(2);
  }
  EXPECT_THAT(TakeResults(), ElementsAre("a pays", "c pays", "d pays"));
}

TEST_F(ServicesTest, ShowsEachAdThoughThePluginDropsLoadedOnes) {
  struct ForgetfulAds : BrokenAds {
    void LoadAd(int) override {
      isLoaded = true;
      HeadlessServices::SendAdResult(adLoaded);
      if (std::exchange(isShowing, false)) Close();
    }
    void ShowAd(int) override {
      if (!std::exchange(isLoaded, false)) return HeadlessServices::SendAdResult(adNotShown);
      isShowing = true;
      HeadlessServices::SendAdResult(adRewarded);  // the client loads the next ad now
    }
    void Close() {  // drops the loaded ad
      isLoaded = false;
      HeadlessServices::SendAdResult(adClosed);
    }
    bool isLoaded = false, isShowing = false;
  };
  const auto forgetful = new ForgetfulAds;
  std::unique_ptr<AdPlugin> ads(forgetful);
  std::swap(Services::ads, ads);
  LoadAd();
  for (const char* const name : {"a", "b"}) {
    EXPECT_TRUE(ShowAd(name));
    RunSeconds(2);
  }
  forgetful->isLoaded = false;  // the plugin also drops an ad after an hour
  RunFrame(60 * 60);
  LoadAd();
  EXPECT_TRUE(ShowAd("c"));
  RunSeconds(2);
  EXPECT_THAT(TakeResults(), ElementsAre("a pays", "b pays", "c pays"));
  std::swap(Services::ads, ads);
}

TEST_F(ServicesTest, HoldsTheRewardOfAnAdUntilTheServerCanBeReached) {
  LoadAd();
  server.Close();
  RunFrames();
  EXPECT_TRUE(ShowAd("a"));
  RunFrames();
  EXPECT_FALSE(ShowAd("b"));
  EXPECT_THAT(TakeResults(), IsEmpty());
  const auto onLogin = RIZeRezeded::TryResend;  // the client calls it after each login
  onLogin();
  onLogin();
  EXPECT_THAT(TakeResults(), ElementsAre("a pays"));
  EXPECT_FALSE(ShowAd("b"));  // the server hasn't replied about the reward yet
  RunSeconds(16);             // the next ad waits for this reply for 15 s at most
  EXPECT_TRUE(ShowAd("b"));
}

TEST_F(ServicesTest, ADeviceWithoutAdsGivesTheRewardAtOnce) {
  Build::platform = Build::Platform::IOS;
  EXPECT_TRUE(ShowAd("a"));
  EXPECT_THAT(TakeResults(), ElementsAre("a pays"));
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
  for (const char* const report : {"", "{", "[]", "{}", R"({"ResultType":4})"}) {  // the 4 has to be a text
    plugin.SendMessage("OnAdResult", report);
    EXPECT_THAT(errors.Take(), SizeIs(1)) << report;
  }
  plugin.SendMessage("OnAdResult", R"({"ResultType":"9"})");  // a newer plugin may send more kinds of reports
  EXPECT_THAT(errors.Take(), IsEmpty());
  LoadAd();
  EXPECT_TRUE(ShowAd("a"));
  RunFrames();
  EXPECT_THAT(TakeResults(), ElementsAre("a pays"));
}

TEST_F(ServicesTest, GoesOnWhenAnOutsideServiceThrows) {
  LoadAd();
  std::unique_ptr<AdPlugin> ads = std::make_unique<BrokenAds>();
  std::unique_ptr<Analytics> analytics = std::make_unique<BrokenAnalytics>();
  std::swap(Services::ads, ads);
  std::swap(Services::analytics, analytics);
  EXPECT_TRUE(ShowAd("a"));
  EXPECT_THAT(TakeResults(), ElementsAre("a fails"));
  EXPECT_THAT(TakeFailures(), AllOf(Contains("outside service: no plugin"), Each(StartsWith("outside service: "))));
  EXPECT_FALSE(ShowAd("b"));  // no ad could be loaded
  EXPECT_THAT(TakeFailures(), Each(StartsWith("outside service: ")));
  VUDEVIzorazo::TrackDeath("1001");
  EXPECT_THAT(TakeFailures(), ElementsAre("outside service: unknown failure"));
  Login_Module::GetModule().LogOut();
  RunFrames();
  EXPECT_EQ(Scenes::Current(), "MainStart");  // the scene of the login window
  std::swap(Services::ads, ads);
  std::swap(Services::analytics, analytics);
  EXPECT_THAT(TakeFailures(), AllOf(Not(IsEmpty()), Each(StartsWith("outside service: "))));
}

// --- the voice chat of a team

namespace {
struct VoiceTest : ServicesTest {
  struct Buttons : Component {  // in a battle, they are a part of its window
    Child<VoiceOpratePanel> panel{this, "panel"};
  };
  void JoinChannel() {
    SelkoVoiceSdk::JoinChannelSingleMode("77", "31");  // the player's and the team's number
    RunFrames();                                       // until the service has reported that he has joined
  }
  void PressSpeaker() { hand.Press(buttons.GetNode().Child("Btn_Speaker")); }
  void PressMicrophone() { hand.Press(buttons.GetNode().Child("Btn_Microphone")); }
  static std::string State() {  // the two functions return true for "muted"
    return std::string(SelkoVoiceSdk::MicrophoneState() ? "can't speak" : "speaks") +
           (SelkoVoiceSdk::SpeakerState() ? ", can't hear" : ", hears");
  }
  VoiceOpratePanel& buttons = *Node::Create("voice", Node::Find("UIRoot")).Add<Buttons>().panel;
};
}  // namespace

TEST_F(VoiceTest, ThePlayerCanSpeakWhileHeIsInAChannel) {
  EXPECT_EQ(State(), "can't speak, hears");
  JoinChannel();
  EXPECT_EQ(State(), "speaks, hears");
  ServiceLog::Take();
  SelkoVoiceSdk::LeaveChannelAll();
  EXPECT_THAT(ServiceLog::Take(), ElementsAre("voice LeaveChannelAll", "voice microphone off"));
  EXPECT_EQ(State(), "can't speak, hears");
}

TEST_F(VoiceTest, TheMicrophoneStaysOffIfThePlayerLeavesBeforeHeHasJoined) {
  SelkoVoiceSdk::JoinChannelSingleMode("77", "31");
  SelkoVoiceSdk::LeaveChannelAll();
  RunFrames();
  EXPECT_EQ(State(), "can't speak, hears");
}

TEST_F(VoiceTest, APlayerWhoHearsNobodyCanNotSpeak) {
  JoinChannel();
  buttons.Refresh();
  PressSpeaker();
  EXPECT_EQ(State(), "can't speak, can't hear");
  PressMicrophone();
  EXPECT_EQ(State(), "can't speak, can't hear");
  // "First tap the loudspeaker to turn on the voice chat!"
  EXPECT_THAT(hand.ReadScreen(), Contains("请先点击小喇叭按钮开启语音聊天!"));
  PressSpeaker();
  EXPECT_EQ(State(), "can't speak, hears");
  PressMicrophone();
  EXPECT_EQ(State(), "speaks, hears");
}

// Otherwise, the next team would hear a player who believes that his microphone is off.
TEST_F(VoiceTest, WhatThePlayerHasMutedStaysMutedInTheNextChannel) {
  JoinChannel();
  PressMicrophone();
  SelkoVoiceSdk::LeaveChannelAll();
  JoinChannel();
  EXPECT_EQ(State(), "can't speak, hears");
  PressMicrophone();
  EXPECT_EQ(State(), "speaks, hears");

  SelkoVoiceSdk::LeaveChannelAll();
  PressSpeaker();  // the microphone is off anyway, since he is in no channel
  JoinChannel();
  EXPECT_EQ(State(), "can't speak, can't hear");
  PressSpeaker();
  PressMicrophone();
  EXPECT_EQ(State(), "speaks, hears");
}

TEST_F(VoiceTest, ThePreviousPlayersMuteEndsWithTheLogOut) {
  JoinChannel();
  PressSpeaker();  // also mutes the microphone
  Login_Module::GetModule().LogOut();
  JoinChannel();
  EXPECT_EQ(State(), "speaks, hears");
}

TEST_F(VoiceTest, LogsTheErrorCodesOfTheService) {
  HeadlessServices::voiceResult = 7;
  ErrorLog errors;
  JoinChannel();
  EXPECT_THAT(errors.Take(), ElementsAre("【SelkoVoiceSdk 】OnSelkoError errorCode:7"));
}

TEST_F(VoiceTest, TheButtonsShowTheCurrentStateInEachBattle) {
  const auto isShown = [this](const char* part) { return buttons.GetNode().Child(part).IsActive(); };
  constexpr const char* soundWaves = "image_1";  // while another member speaks
  for (int battle = 0; battle < 2; ++battle) {
    buttons.GetNode().SetActive(true);
    RunFrame();
    EXPECT_TRUE(isShown("Btn_Microphone/DisAble"));  // muted: the player is in no channel yet
    EXPECT_FALSE(isShown(soundWaves));
    buttons.GetNode().SetActive(false);
    JoinChannel();
    buttons.GetNode().SetActive(true);
    EXPECT_TRUE(isShown("Btn_Microphone/Enable"));
    buttons.ShowSpeaking(true);
    buttons.GetNode().SetActive(false);
    SelkoVoiceSdk::LeaveChannelAll();
  }
}
