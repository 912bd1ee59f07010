// Services of other companies and of the phone: rewarded ads, analytics, voice chat, installing a new version. A build
// for a device replaces them by real ones. The ones here are headless: they do nothing but report each call, and send
// answers that tests can choose (HeadlessServices).
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "platform/failure.h"
#include "platform/object.h"

// On Android, these are static methods of the Java class "com.dorn.lumo.qvsdk.QVSDKPluginUtil". The plugin reports to a
// node of the scene, with the message "OnAdResult". Its text is a JSON object with the fields ResultType, AdID, AdType,
// IsReward, ErrorCode and ErrorMsg. The kind of an ad (AdType) is 1 if the player gets a reward for it.
class AdPlugin {
 public:
  virtual ~AdPlugin() = default;
  virtual void Init(const std::string& receiver) = 0;  // the name of that node
  virtual void ObtainAd(int kind, const std::string& id) = 0;
  virtual void LoadAd(int kind) = 0;
  virtual void ShowAd(int kind) = 0;
  virtual void ReleaseAd(int kind) = 0;
};

// Any thread. An appId chooses one of several applications; empty: the one that the service was set up for.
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

// A result of 0 means success, and any other one is an error code. The service reports to a node of the scene, with the
// message "OnEvent".
class VoiceChat {
 public:
  virtual ~VoiceChat() = default;
  virtual int SetCallBack(const std::string& receiver) = 0;  // the name of that node
  virtual int Init(const std::string& key, const std::string& secret, int region, const std::string& extraRegion) = 0;
  virtual int UnInit() = 0;
  virtual int JoinChannel(const std::string& user, const std::string& channel, int role, bool extraFlag) = 0;
  virtual int LeaveChannelAll() = 0;
  virtual int SetVadCallbackEnabled(bool on) = 0;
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
  // Opens the system's installer, which asks the player. Above API level 23, the installer can't read the file unless
  // the application's file provider shares it. The provider's name is that of the package and ".fileprovider".
  virtual void InstallPackage(const std::string& path) = 0;
  virtual void Restart(int delay) = 0;               // calls "doRestart" of the host's activity
  virtual void OpenURL(const std::string& url) = 0;  // in the browser, or in the store
};

struct Services {
  static std::unique_ptr<AdPlugin> ads;  // these four are never null
  static std::unique_ptr<Analytics> analytics;
  static std::unique_ptr<VoiceChat> voice;
  static std::unique_ptr<Phone> phone;

  // Calls a service. The game goes on if the service fails: its exception is reported here, and the result is false.
  // Any thread.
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

// What the headless services do. Tests change it.
struct HeadlessServices {
  static inline void (*onCall)(std::string call) = nullptr;  // gets a line for each call, on its thread. Null: nothing

  // The ad plugin's reports after LoadAd and ShowAd, one in each frame. They are values of ResultType: "5" loaded; "1"
  // the ad begins, "4" the player has earned his reward, "3" he has closed the ad.
  static inline std::vector<std::string> adLoadResults{"5"}, adShowResults{"1", "4", "3"};
  static void SendAdResult(const std::string& result, int kind = 1);  // sends one more report. Kind 1: a rewarded ad

  static inline int voiceResult = 0;      // the result of calls of the voice chat
  static inline std::string packagePath;  // Phone::PackagePath()
};
