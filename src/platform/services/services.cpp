#include "platform/services/services.h"

#include <deque>
#include <nlohmann/json.hpp>

#include "platform/engine/node.h"
#include "platform/text.h"

namespace {

void Note(std::string call) {
  if (HeadlessServices::note) HeadlessServices::note(std::move(call));
}

std::string answersTo;  // the plugin's

// Tells one thing a frame, like an outside service whose answers take their time.
class Teller : public Component {
 public:
  static void Tell(const std::string& object, const char* message, std::string text) {
    Node* const node = Node::Find(object);
    if (!node) return;
    Teller* const teller = node->Get<Teller>();
    (teller ? *teller : node->Add<Teller>()).waiting.push_back({message, std::move(text)});
  }

 private:
  void LateUpdate() override {
    if (waiting.empty()) return;
    const auto [message, text] = std::move(waiting.front());
    waiting.pop_front();
    GetNode().SendMessage(message, text);
  }
  std::deque<std::pair<const char*, std::string>> waiting;
};

class HeadlessAds : public AdPlugin {
  void Init(const std::string& object) override {
    answersTo = object;
    Note("ads Init " + object);
  }
  void ObtainAd(int kind, const std::string& id) override { Note(Format("ads ObtainAd {0} {1}", kind, id)); }
  void LoadAd(int kind) override {
    Note(Format("ads LoadAd {0}", kind));
    for (const auto& result : HeadlessServices::whenLoaded) HeadlessServices::AnswerAd(result, kind);
  }
  void ShowAd(int kind) override {
    Note(Format("ads ShowAd {0}", kind));
    for (const auto& result : HeadlessServices::whenShown) HeadlessServices::AnswerAd(result, kind);
  }
  void ReleaseAd(int kind) override { Note(Format("ads ReleaseAd {0}", kind)); }
};

class HeadlessAnalytics : public Analytics {
  static std::string Shown(const Properties& properties) {
    std::string text;
    for (const auto& [name, value] : properties) {
      text += " " + name + "=";
      if (const auto* const number = std::get_if<int64_t>(&value)) text += std::to_string(*number);
      if (const auto* const flag = std::get_if<bool>(&value)) text += *flag ? "true" : "false";
      if (const auto* const words = std::get_if<std::string>(&value)) text += *words;
    }
    return text;
  }
  void Login(const std::string& account, const std::string&) override { Note("analytics Login " + account); }
  void Logout() override { Note("analytics Logout"); }
  void Track(const std::string& event, const Properties& properties, const std::string&) override {
    Note("track " + event + Shown(properties));
  }
  void SetUser(const Properties& properties) override { Note("analytics SetUser" + Shown(properties)); }
  void SetUserOnce(const Properties& properties) override { Note("analytics SetUserOnce" + Shown(properties)); }
  void EnableAutoTrack() override { Note("analytics EnableAutoTrack"); }
  void Flush(const std::string&) override { Note("analytics Flush"); }
  std::string DeviceId() override { return "headless"; }
};

class HeadlessVoice : public VoiceChat {
  static int Done(std::string call) {
    Note("voice " + std::move(call));
    return HeadlessServices::voiceCode;
  }
  int SetCallBack(const std::string& object) override {
    answersTo = object;
    return Done("SetCallBack " + object);
  }
  int Init(const std::string&, const std::string&, int region, const std::string&) override {
    return Done(Format("Init {0}", region));
  }
  int UnInit() override { return Done("UnInit"); }
  int JoinChannel(const std::string& user, const std::string& channel, int role, bool) override {
    const int code = Done(Format("JoinChannel {0} {1} {2}", user, channel, role));
    if (code == 0) Teller::Tell(answersTo, "OnEvent", "2,0," + channel + ",");
    return code;
  }
  int LeaveChannelAll() override { return Done("LeaveChannelAll"); }
  int SetVadCallbackEnabled(bool on) override { return Done(Format("SetVadCallbackEnabled {0}", on)); }
  int SetOutputToSpeaker(bool on) override { return Done(Format("SetOutputToSpeaker {0}", on)); }
  int SetVolume(int percent) override { return volume = percent, Done(Format("SetVolume {0}", percent)); }
  int Volume() override { return volume; }
  void MuteMicrophone(bool mute) override { microphone = mute, Done(mute ? "microphone off" : "microphone on"); }
  void MuteSpeaker(bool mute) override { speaker = mute, Done(mute ? "speaker off" : "speaker on"); }
  bool IsMicrophoneMute() override { return microphone; }
  bool IsSpeakerMute() override { return speaker; }

  std::string answersTo;
  int volume = 100;
  bool microphone = false, speaker = false;
};

class HeadlessPhone : public Phone {
  std::string PackagePath() override { return HeadlessServices::package; }
  void InstallPackage(const std::string& path) override { Note("phone InstallPackage " + path); }
  void Restart(int delay) override { Note(Format("phone Restart {0}", delay)); }
  void OpenURL(const std::string& url) override { Note("phone OpenURL " + url); }
};

}  // namespace

std::unique_ptr<AdPlugin> Services::ads = std::make_unique<HeadlessAds>();
std::unique_ptr<Analytics> Services::analytics = std::make_unique<HeadlessAnalytics>();
std::unique_ptr<VoiceChat> Services::voice = std::make_unique<HeadlessVoice>();
std::unique_ptr<Phone> Services::phone = std::make_unique<HeadlessPhone>();

void HeadlessServices::AnswerAd(const std::string& result, int kind) {
  const nlohmann::json answer{{"ResultType", result}, {"AdID", ""},     {"AdType", kind},
                              {"IsReward", true},     {"ErrorCode", 0}, {"ErrorMsg", ""}};
  Teller::Tell(answersTo, "OnAdResult", answer.dump());
}
