// Services of other companies and of the phone: rewarded ads, analytics, voice chat, installing a new version. The host
// replaces them by real ones before the client starts. The headless services here only report each call, and send
// results that tests can choose (HeadlessServices).
//
// Ads and voice chat report to a node of the scene, on the main thread. Otherwise the game's buttons may stay blocked.
// On another thread, use CGameBoot (shell/app/game_boot.h):
//   CGameBoot::AddTaskInMainThread([receiver, report] {
//     if (Node* const node = Node::Find(receiver)) node->SendMessage("OnAdResult", report);
//   });
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "platform/failure.h"
#include "platform/object.h"

// Shows ads. On Android, these are static methods of the Java class "com.dorn.lumo.qvsdk.QVSDKPluginUtil".
//
// The plugin reports what happens with the message "OnAdResult", to the node that Init() names. The text is a JSON
// object, such as {"ResultType":"4","AdType":1}. Other fields aren't read. AdType is the kind of the ad, a
// QVAdTypeEnum. Kind 1 is an ad for which the player gets a reward. ResultType is a text:
//   after LoadAd  "5": an ad is loaded, also if it was loaded before. "6": there is none
//   after ShowAd  "1": the ad begins. "2": the player has pressed it. "4": he gets his reward. "3": the ad is closed.
//                 "7": it can't be shown
// "4" has to come before "3", or the player gets nothing. Some ad services report them the other way round.
class AdPlugin {
 public:
  virtual ~AdPlugin() = default;
  virtual void Init(const std::string& receiver) = 0;  // the name of the node that gets the reports
  virtual void ObtainAd(int kind, const std::string& id) = 0;
  virtual void LoadAd(int kind) = 0;
  virtual void ShowAd(int kind) = 0;
  virtual void ReleaseAd(int kind) = 0;
};

// Counts what players do. Any thread may call it. An appId chooses one of several applications; empty: the one that the
// service was set up for.
class Analytics {
 public:
  using Property = std::variant<int64_t, bool, std::string>;
  using Properties = std::map<std::string, Property>;
  virtual ~Analytics() = default;
  virtual void Login(const std::string& account, const std::string& appId) = 0;
  virtual void Logout() = 0;
  virtual void Track(const std::string& event, const Properties& properties, const std::string& appId) = 0;
  virtual void SetUser(const Properties& properties) = 0;
  virtual void SetUserOnce(const Properties& properties) = 0;
  virtual void EnableAutoTrack() = 0;
  virtual void Flush(const std::string& appId) = 0;
  virtual std::string DeviceId() = 0;
};

// Lets the players of a team talk to each other. The functions return 0 for success, or else an error code.
//
// The service reports events with the message "OnEvent", to the node that SetCallBack() names. The text is such as
// "2,0,31,": the number of the event, an error code, the channel, and a value. Only the number is read, but all three
// commas have to be there. The numbers are:
//   2       the player has joined the channel. The client turns his microphone on, unless he has muted it or
//           the speaker
//   20, 21  another player begins to talk, and stops
//   29      the microphone is on. The client turns the speaker on, too
//   31      the speaker is on. The client sets its volume
class VoiceChat {
 public:
  virtual ~VoiceChat() = default;
  virtual int SetCallBack(const std::string& receiver) = 0;  // the name of the node that gets the events
  virtual int Init(const std::string& key, const std::string& secret, int region, const std::string& extraRegion) = 0;
  virtual int UnInit() = 0;
  virtual int JoinChannel(const std::string& user, const std::string& channel, int role, bool extraFlag) = 0;
  virtual int LeaveChannelAll() = 0;
  virtual int SetVadCallbackEnabled(bool on) = 0;  // true: sends an event when a player begins or stops to talk
  virtual int SetOutputToSpeaker(bool on) = 0;
  virtual int SetVolume(int percent) = 0;
  virtual int Volume() = 0;
  virtual void MuteMicrophone(bool mute) = 0;
  virtual void MuteSpeaker(bool mute) = 0;
  virtual bool IsMicrophoneMute() = 0;
  virtual bool IsSpeakerMute() = 0;
};

class Phone {
 public:
  virtual ~Phone() = default;
  virtual std::string PackagePath() = 0;  // the file that this application was installed from
  // Opens the system's installer, which asks the player. On Android above API level 23, the installer can't read the
  // file unless the application's file provider shares it. The provider is called like the package, + ".fileprovider".
  virtual void InstallPackage(const std::string& path) = 0;
  virtual void Restart(int delay) = 0;               // on Android, calls "doRestart" of the host's activity
  virtual void OpenURL(const std::string& url) = 0;  // in the browser, or in the store
};

struct Services {
  // None of these is ever null.
  static std::unique_ptr<AdPlugin> ads;
  static std::unique_ptr<Analytics> analytics;
  static std::unique_ptr<VoiceChat> voice;
  static std::unique_ptr<Phone> phone;

  // Calls a service. If the service throws, that is reported here, and the result is false: the game goes on. Any
  // thread.
  template <class Call>
  static bool Try(Call call) {
    try {
      call();
      return true;
    } catch (...) { ReportFailure("outside service"); }
    return false;
  }

  // The client's own services, by their type. There is one of each type at a time. Main thread.
  template <class T>
  static void AddService(T* service) {
    if (registered<T>) throw Failure("there is one already: " + ClassName(typeid(T)));
    registered<T> = service;
  }
  template <class T>
  static T* GetService() {  // null: not added yet, or it has ended
    return registered<T>.Get();
  }

 private:
  template <class T>
  static inline Weak<T> registered;
};

// Chooses what the headless services do. Tests change it.
struct HeadlessServices {
  // Gets a line of text for each call of a service, on the thread of the call. Null: the calls aren't reported.
  static inline void (*onCall)(std::string call) = nullptr;

  // Values of ResultType in the ad plugin's reports.
  static constexpr const char *adBegins = "1", *adClosed = "3", *adRewarded = "4", *adLoaded = "5";
  // The reports that follow LoadAd and ShowAd, one in each frame.
  static inline std::vector<std::string> adLoadResults{adLoaded}, adShowResults{adBegins, adRewarded, adClosed};
  static constexpr int rewardedAd = 1;                                         // a kind of ad
  static void SendAdResult(const std::string& result, int kind = rewardedAd);  // sends one more report

  static inline int voiceResult = 0;      // what all functions of the voice chat return; 0: success
  static inline std::string packagePath;  // Phone::PackagePath()
};
