#include "platform/services/services.h"

#include <deque>
#include <nlohmann/json.hpp>

#include "platform/engine/node.h"
#include "platform/text.h"

namespace {

void ReportCall(std::string call) {
  if (HeadlessServices::onCall) HeadlessServices::onCall(std::move(call));
}

std::string adReceiver;  // the name of the node that the ad plugin reports to

// Sends the reports of a service to a node. Only one is sent in each frame, since a real service takes its time, too.
class Reporter : public Component {
 public:
  static void Send(const std::string& receiver, const char* message, std::string text) {
    Node* const node = Node::Find(receiver);
    if (!node) return;
    Reporter* const reporter = node->Get<Reporter>();
    (reporter ? *reporter : node->Add<Reporter>()).queue.push_back({message, std::move(text)});
  }

 private:
  void LateUpdate() override {
    if (queue.empty()) return;
    const auto [message, text] = std::move(queue.front());
    queue.pop_front();
    GetNode().SendMessage(message, text);
  }
  std::deque<std::pair<const char*, std::string>> queue;
};

class HeadlessAds : public AdPlugin {
  void Init(const std::string& receiver) override {
    adReceiver = receiver;
    ReportCall("ads Init " + receiver);
  }
  void ObtainAd(int kind, const std::string& id) override { ReportCall(Format("ads ObtainAd {0} {1}", kind, id)); }
  void LoadAd(int kind) override {
    ReportCall(Format("ads LoadAd {0}", kind));
    for (const auto& result : HeadlessServices::adLoadResults) HeadlessServices::SendAdResult(result, kind);
  }
  void ShowAd(int kind) override {
    ReportCall(Format("ads ShowAd {0}", kind));
    for (const auto& result : HeadlessServices::adShowResults) HeadlessServices::SendAdResult(result, kind);
  }
  void ReleaseAd(int kind) override { ReportCall(Format("ads ReleaseAd {0}", kind)); }
};

class HeadlessAnalytics : public Analytics {
  static std::string ToText(const Properties& properties) {
    std::string text;
    for (const auto& [name, value] : properties) {
      text += " " + name + "=";
      if (const auto* const number = std::get_if<int64_t>(&value)) text += std::to_string(*number);
      if (const auto* const flag = std::get_if<bool>(&value)) text += *flag ? "true" : "false";
      if (const auto* const string = std::get_if<std::string>(&value)) text += *string;
    }
    return text;
  }
  void Login(const std::string& account, const std::string&) override { ReportCall("analytics Login " + account); }
  void Logout() override { ReportCall("analytics Logout"); }
  void Track(const std::string& event, const Properties& properties, const std::string&) override {
    ReportCall("track " + event + ToText(properties));
  }
  void SetUser(const Properties& properties) override { ReportCall("analytics SetUser" + ToText(properties)); }
  void SetUserOnce(const Properties& properties) override { ReportCall("analytics SetUserOnce" + ToText(properties)); }
  void EnableAutoTrack() override { ReportCall("analytics EnableAutoTrack"); }
  void Flush(const std::string&) override { ReportCall("analytics Flush"); }
  std::string DeviceId() override { return "headless"; }
};

class HeadlessVoice : public VoiceChat {
  static int ReportAndReturn(std::string call) {
    ReportCall("voice " + std::move(call));
    return HeadlessServices::voiceResult;
  }
  int SetCallBack(const std::string& newReceiver) override {
    receiver = newReceiver;
    return ReportAndReturn("SetCallBack " + receiver);
  }
  int Init(const std::string&, const std::string&, int region, const std::string&) override {
    return ReportAndReturn(Format("Init {0}", region));
  }
  int UnInit() override { return ReportAndReturn("UnInit"); }
  int JoinChannel(const std::string& user, const std::string& channel, int role, bool) override {
    const int errorCode = ReportAndReturn(Format("JoinChannel {0} {1} {2}", user, channel, role));
    constexpr int joinedEvent = 2;
    // The event, an error code, the channel, and a value that this event doesn't have.
    if (errorCode == 0) Reporter::Send(receiver, "OnEvent", Format("{0},0,{1},", joinedEvent, channel));
    return errorCode;
  }
  int LeaveChannelAll() override { return ReportAndReturn("LeaveChannelAll"); }
  int SetVadCallbackEnabled(bool on) override { return ReportAndReturn(Format("SetVadCallbackEnabled {0}", on)); }
  int SetOutputToSpeaker(bool on) override { return ReportAndReturn(Format("SetOutputToSpeaker {0}", on)); }
  int SetVolume(int percent) override { return volume = percent, ReportAndReturn(Format("SetVolume {0}", percent)); }
  int Volume() override { return volume; }
  void MuteMicrophone(bool mute) override {
    microphoneMute = mute, ReportAndReturn(mute ? "microphone off" : "microphone on");
  }
  void MuteSpeaker(bool mute) override { speakerMute = mute, ReportAndReturn(mute ? "speaker off" : "speaker on"); }
  bool IsMicrophoneMute() override { return microphoneMute; }
  bool IsSpeakerMute() override { return speakerMute; }

  std::string receiver;
  int volume = 100;
  bool microphoneMute = false, speakerMute = false;
};

class HeadlessPhone : public Phone {
  std::string PackagePath() override { return HeadlessServices::packagePath; }
  void InstallPackage(const std::string& path) override { ReportCall("phone InstallPackage " + path); }
  void Restart(int delay) override { ReportCall(Format("phone Restart {0}", delay)); }
  void OpenURL(const std::string& url) override { ReportCall("phone OpenURL " + url); }
};

}  // namespace

std::unique_ptr<AdPlugin> Services::ads = std::make_unique<HeadlessAds>();
std::unique_ptr<Analytics> Services::analytics = std::make_unique<HeadlessAnalytics>();
std::unique_ptr<VoiceChat> Services::voice = std::make_unique<HeadlessVoice>();
std::unique_ptr<Phone> Services::phone = std::make_unique<HeadlessPhone>();

void HeadlessServices::SendAdResult(const std::string& result, int kind) {
  const nlohmann::json report{{"ResultType", result}, {"AdID", ""},     {"AdType", kind},
                              {"IsReward", true},     {"ErrorCode", 0}, {"ErrorMsg", ""}};
  Reporter::Send(adReceiver, "OnAdResult", report.dump());
}
