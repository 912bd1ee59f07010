#include "lobby/services/voice.h"

#include "core/log/diagnostic.h"
#include "platform/services/services.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"

SelkoVoiceSdk& SelkoVoiceSdk::GetInstance() {
  return instance ? *instance : CGameBoot::Instance()->GetNode().Add<SelkoVoiceSdk>();
}

void SelkoVoiceSdk::OnSelkoError(int errorCode) {
  if (errorCode != 0 && reportsErrors) Diagnostic::Error("【SelkoVoiceSdk 】OnSelkoError errorCode:{0}", errorCode);
}

// Calls the chat service, and returns its error code. 0: done; -1: it threw.
template <class... Taken, class... Given>
static int Call(int (VoiceChat::*call)(Taken...), const Given&... given) {
  int code = -1;
  Services::Try([&] { code = (*Services::voice.*call)(given...); });
  return code;
}

void SelkoVoiceSdk::SetCallBack() { OnSelkoError(Call(&VoiceChat::SetCallBack, GetInstance().GetNode().name)); }
void SelkoVoiceSdk::InitVoiceSdk() {
  constexpr int defaultRegion = 10001;
  OnSelkoError(Call(&VoiceChat::Init, strAPPKey, strAPPSecret, defaultRegion, ""));
}

void SelkoVoiceSdk::JoinChannelSingleMode(const std::string& sUseId, const std::string& strChannelID) {
  constexpr int freeTalker = 1;  // a role in the channel
  constexpr bool extraFlag = false;
  const int code = Call(&VoiceChat::JoinChannel, sUseId, strChannelID, freeTalker, extraFlag);
  if (code != 0) return OnSelkoError(code);
  inChannel = true;
  OnSelkoError(Call(&VoiceChat::SetVadCallbackEnabled, true));  // sends SpeakStart and SpeakEnd: see OnEvent()
}

void SelkoVoiceSdk::LeaveChannelAll() {
  inChannel = false;
  OnSelkoError(Call(&VoiceChat::LeaveChannelAll));
  if (!microphoneMute) MuteMicrophone();  // in the next channel, OnEvent() turns it on again
}

// In the next player's first channel, both devices are on, whatever this player has muted.
void SelkoVoiceSdk::LogOut() {
  LeaveChannelAll();
  staysMuted = false;
  if (speakerMute) MuteSpeaker(false);
}

void SelkoVoiceSdk::SetOutputToSpeaker(bool on) { OnSelkoError(Call(&VoiceChat::SetOutputToSpeaker, on)); }
void SelkoVoiceSdk::SetVolume(int percent) { OnSelkoError(Call(&VoiceChat::SetVolume, percent)); }
int SelkoVoiceSdk::GetVolume() { return Services::voice->Volume(); }
bool SelkoVoiceSdk::GetMicrophoneMute() { return Services::voice->IsMicrophoneMute(); }
bool SelkoVoiceSdk::GetSpeakerMute() { return Services::voice->IsSpeakerMute(); }

void SelkoVoiceSdk::MuteMicrophone(bool isMuted) {
  microphoneMute = isMuted;
  Services::Try([=] { Services::voice->MuteMicrophone(isMuted); });
}
void SelkoVoiceSdk::MuteSpeaker(bool isMuted) {
  speakerMute = isMuted;
  Services::Try([=] { Services::voice->MuteSpeaker(isMuted); });
}

void SelkoVoiceSdk::RestoreMicrophone() {
  if (!inChannel) return;
  MuteMicrophone(staysMuted || speakerMute);
  CUIFrame::SendNotification(N::Mode_Voice_Sdk::On_Voice_State_Chane);
}

void SelkoVoiceSdk::OnDestroy() {
  LeaveChannelAll();
  OnSelkoError(Call(&VoiceChat::UnInit));
}

void SelkoVoiceSdk::OnMessage(std::string_view name, std::string_view text) {
  if (name == "OnEvent") OnEvent(text);
}

// text: "2,0,31,": the event, an error code, the channel, and a value that depends on the event.
void SelkoVoiceSdk::OnEvent(std::string_view text) {
  enum { Joined = 2, SpeakStart = 20, SpeakEnd = 21, MicrophoneOn = 29, SpeakerOn = 31 };
  constexpr int volume = 70;  // %
  const auto fields = Split(text, ',');
  const auto event = fields.size() < 4 ? std::nullopt : ParseInt(fields[0]);
  if (!event) throw Failure("no event of the voice chat: " + std::string(text));
  switch (*event) {
    case Joined: return RestoreMicrophone();  // does nothing if the player has left the channel meanwhile
    case SpeakStart: return CUIFrame::SendNotification(N::Mode_Voice_Sdk::On_SomeBody_Speak_Start);
    case SpeakEnd: return CUIFrame::SendNotification(N::Mode_Voice_Sdk::On_SomeBody_Speak_End);
    case MicrophoneOn:  // the player can be heard, so he also hears the others
      MuteSpeaker(false);
      return CUIFrame::SendNotification(N::Mode_Voice_Sdk::On_Voice_State_Chane);
    case SpeakerOn: return SetVolume(volume);
    default: return;
  }
}

// --- the buttons

void VoiceOpratePanel::Awake() {
  Btn_Microphone->button->onClick = [this] { OnMicrophone(); };
  Btn_Speaker->button->onClick = [this] { OnSpeaker(); };
}

void VoiceOpratePanel::OnEnable() {
  Refresh();
  ShowSpeaking(false);
}

void VoiceOpratePanel::Refresh() {
  Btn_Speaker->Show(SelkoVoiceSdk::SpeakerState());
  Btn_Microphone->Show(SelkoVoiceSdk::MicrophoneState());
}

void VoiceOpratePanel::ShowSpeaking(bool isSpeaking) {
  animator_Speaker->SetEnabled(isSpeaking);
  if (isSpeaking) animator_Speaker->Play("VoiceSpeak");
  image_1->GetNode().SetActive(isSpeaking);
  image_2->GetNode().SetActive(isSpeaking);
}

// SpeakerState() and MicrophoneState() return true for "muted".
// Muting the speaker also mutes the microphone: a player who hears nobody can't be heard.
void VoiceOpratePanel::OnSpeaker() {
  SelkoVoiceSdk::MuteSpeaker(!SelkoVoiceSdk::SpeakerState());
  if (SelkoVoiceSdk::SpeakerState() && !SelkoVoiceSdk::MicrophoneState()) OnMicrophone();
  Refresh();
}

// The microphone can't be turned on while the speaker is muted.
void VoiceOpratePanel::OnMicrophone() {
  if (SelkoVoiceSdk::MicrophoneState() && SelkoVoiceSdk::SpeakerState()) {
    constexpr float duration = 1.5f;  // s
    // "First tap the loudspeaker to turn on the voice chat!"
    return FloatTipsManager::ShowImmediately("请先点击小喇叭按钮开启语音聊天!", "", duration);
  }
  SelkoVoiceSdk::staysMuted = !SelkoVoiceSdk::MicrophoneState();
  SelkoVoiceSdk::MuteMicrophone(SelkoVoiceSdk::staysMuted);
  Refresh();
}
