// What the game uses of services of others: rewarded ads, analytics, voice chat, and the phone's own. A build for a
// device puts its own in place; without one there is the headless form, which notes each call and answers as a test
// wants it to.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "platform/failure.h"
#include "platform/object.h"

// Static methods of the Java class "com.dorn.lumo.qvsdk.QVSDKPluginUtil". It answers with the message "OnAdResult" to a
// scene object, whose text is a JSON object: ResultType, AdID, AdType, IsReward, ErrorCode and ErrorMsg.
class AdPlugin {
 public:
  virtual ~AdPlugin() = default;
  virtual void Init(const std::string& answersTo) = 0;
  virtual void ObtainAd(int kind, const std::string& id) = 0;
  virtual void LoadAd(int kind) = 0;
  virtual void ShowAd(int kind) = 0;
  virtual void ReleaseAd(int kind) = 0;
};

// Any thread. An empty application id is the one that the service was set up for.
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

// Answers 0, or the code of an error. Its events come as the message "OnEvent" to a scene object.
class VoiceChat {
 public:
  virtual ~VoiceChat() = default;
  virtual int SetCallBack(const std::string& answersTo) = 0;
  virtual int Init(const std::string& key, const std::string& secret, int region, const std::string& extraRegion) = 0;
  virtual int UnInit() = 0;
  virtual int JoinChannel(const std::string& user, const std::string& channel, int role, bool flag) = 0;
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
  // Shows the system's installer, which asks the player. Above API level 23 it may only read what the application's
  // file provider (the package's name and ".fileprovider") grants it.
  virtual void InstallPackage(const std::string& path) = 0;
  virtual void Restart(int delay) = 0;               // "doRestart" of the host's activity
  virtual void OpenURL(const std::string& url) = 0;  // in the browser, or in the store
};

struct Services {
  static std::unique_ptr<AdPlugin> ads;  // none of these is ever missing
  static std::unique_ptr<Analytics> analytics;
  static std::unique_ptr<VoiceChat> voice;
  static std::unique_ptr<Phone> phone;

  // Whoever asks a service goes on without it: what it throws is reported. Answers whether it has done it. Any thread.
  template <class Call>
  static bool Try(Call call) {
    try {
      call();
      return true;
    } catch (...) { ReportFailure("outside service"); }
    return false;
  }

  // The client's own, one for each type, and only under that. They may end, and others take their places. Main thread.
  template <class T>
  static void AddService(T* service) {
    if (registered<T>) throw Failure("there is one already: " + ClassName(typeid(T)));
    registered<T> = service;
  }
  template <class T>
  static T* GetService() {  // none before it is there
    return registered<T>.Get();
  }

 private:
  template <class T>
  static inline Weak<T> registered;
};

// For tests of the headless forms.
struct HeadlessServices {
  static inline void (*note)(std::string call) = nullptr;  // any thread
  // What the plugin answers, one in each frame from the next one on: the result's number.
  static inline std::vector<std::string> whenLoaded{"5"}, whenShown{"1", "4", "3"};
  static inline int voiceCode = 0;
  static inline std::string package;                              // path of the phone's
  static void AnswerAd(const std::string& result, int kind = 1);  // as if the plugin had something to tell
};
