// Voice chat: the channel of the player's team, and whether his microphone and his speaker are muted. Main thread.
#pragma once

#include <string>

#include "platform/engine/animator.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class SelkoVoiceSdk : public Component {
 public:
  static SelkoVoiceSdk& GetInstance();
  static inline std::string strAPPKey, strAPPSecret;  // keys of the chat service; the host sets them
  static inline std::string strApiKey;                // nothing reads it

  static inline bool reportsErrors = true;  // error codes of the service go to the log
  static void SetCallBack();                // tells the service which node gets its events
  static void InitVoiceSdk();
  static void JoinChannelSingleMode(const std::string& sUseId, const std::string& strChannelID);  // as a free talker
  static void LeaveChannelAll();
  static void LogOut();  // leaves the channel, and forgets what the player has muted
  static void SetOutputToSpeaker(bool on);
  static void SetVolume(int percent);

  // These states are true while the device is muted.
  static bool MicrophoneState() { return microphoneMute; }
  static bool SpeakerState() { return speakerMute; }
  static void MuteMicrophone(bool isMuted = true);
  static void MuteSpeaker(bool isMuted = true);
  static void RestoreMicrophone();        // turns it on unless the player has muted it. Only in a channel
  static inline bool staysMuted = false;  // the player has muted his microphone, also for later channels

  // --- nothing here calls these
  static int GetVolume();
  static bool GetMicrophoneMute();
  static bool GetSpeakerMute();

 private:
  void Awake() override { instance = this; }
  void OnDestroy() override;
  void OnMessage(std::string_view name, std::string_view text) override;
  static void OnEvent(std::string_view text);
  static void OnSelkoError(int errorCode);

  static inline Weak<SelkoVoiceSdk> instance;
  static inline bool microphoneMute = true, speakerMute = false;
  static inline bool inChannel = false;  // the player has joined a channel, or is about to
};

// The buttons for the microphone and the speaker. They are part of several windows.
class VoiceOpratePanel : public Component {
 public:
  void Refresh();                      // shows the current state. Windows call it on "On_Voice_State_Chane"
  void ShowSpeaking(bool isSpeaking);  // whether another member speaks

 private:
  void Awake() override;
  void OnEnable() override;  // each time when the window opens
  void OnSpeaker();
  void OnMicrophone();

  struct MuteButton : Component {
    Child<Button> button{this};
    Child<Node> enable{this, "Enable"}, disable{this, "DisAble"};
    void Show(bool isMuted) {
      enable->SetActive(!isMuted);
      disable->SetActive(isMuted);
    }
  };
  Child<MuteButton> Btn_Speaker{this, "Btn_Speaker"}, Btn_Microphone{this, "Btn_Microphone"};
  Child<Animator> animator_Speaker{this, "animator_Speaker"};  // moves the two images while another member speaks
  Child<Image> image_1{this, "image_1"}, image_2{this, "image_2"};
};
