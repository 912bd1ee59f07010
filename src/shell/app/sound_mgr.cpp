/*
 * Plays sounds on a fixed set of voices, grouped by type. Start() gives each voice its audio
 * source and enters it in m_SoundGroupDict, through which the later calls find it. LPlaySound()
 * and LStopSound() only post events; MPlaySound() picks a voice, reserves it with IsWaitPlaySound
 * and loads the clip, and OnLoaded() starts it if the request still stands. Music also fades in,
 * with one fade at a time for all its voices.
 */
#include "shell/app/sound_mgr.h"

#include <algorithm>

#include "config/tables.h"
#include "config/tables/effects.h"
#include "core/framework/resource_mgr.h"
#include "shell/app/game_boot.h"
#include "shell/events/effects.h"
#include "shell/post.h"

constexpr float spatial = 0.75f;  // 1: a sound is only heard near its place; 0: it is equally loud everywhere

// --- voices

void SoundGroup::Init(Node& parent, Ref<AudioMixerGroup> mixerGroup) {
  ::AudioSource& source = Node::Create(GroupName, &parent).Add<::AudioSource>();
  source.volume = Volume;
  source.mute = Mute;
  source.spatialBlend = SoundType == SoundType::Sound ? spatial : 0;
  source.loop = SoundType == SoundType::Music;
  source.output = std::move(mixerGroup);
  AudioSource = &source;
}

// The voice keeps the flag as well, because MPlaySound() drops requests for a muted voice. Such
// sounds don't come back when the mute ends.
void SoundGroup::SetMute(bool mute) { AudioSource->mute = Mute = mute; }

void SoundGroup::Stop() {
  // Tells OnLoaded() to drop a clip that is still loading; otherwise the sound would start after
  // the stop.
  IsWaitPlaySound = false;
  AudioSource->Stop();
}

std::string SoundGroup::MixerPath() const {
  // Picked by the enum's value, so the order must be that of SoundType.
  constexpr const char* names[] = {"Music", "UISound", "Sound"};
  return Format("{0}/{1}", names[int(SoundType)], GroupName);
}

void CSoundMgr::Start() {
  if (!AudioMixer) return Diagnostic::Error("AudioMixer为空");
  if (SoundGroups.empty()) return Diagnostic::Error("当前没有有效的音频组件");
  if (!Root) Root = &GetNode();
  for (SoundGroup& voice : SoundGroups) {
    voice.Init(*Root, AudioMixer->FindGroup(voice.MixerPath()));
    // The dictionary points into SoundGroups, whose elements must therefore stay in place from now
    // on.
    m_SoundGroupDict[voice.SoundType].push_back(&voice);
  }
}

// --- playing

void CSoundMgr::LPlaySound(int soundId, TSVector position) {
  if (soundId != 0) X2MBridge::Post(LMEvent_L2M_PlaySound{.SoundId = soundId, .Position = position});
}

void CSoundMgr::LStopSound(int soundId) {
  if (soundId != 0) X2MBridge::Post(LMEvent_L2M_StopSound{.SoundId = soundId});
}

void CSoundMgr::MPlaySound(int soundId, Vector3 position) {
  if (soundId == 0) return;
  const auto row = CDTMgr::Instance().DT_Sound_Sound.GetItemByID(soundId);
  if (!row) return Diagnostic::Error("ID = {0} 的音效不存在", soundId);
  const auto type = SoundType(row->iType);
  const auto& voices = m_SoundGroupDict[type];
  if (voices.empty()) return Diagnostic::Error("ID = {0} 的音效类型：{1} 不存在", soundId, row->iType);
  const auto isFree = [](const SoundGroup* group) {
    // A voice whose clip is still loading isn't playing yet, but is taken. Without the first test,
    // two quick requests would get the same voice.
    return !group->IsWaitPlaySound && !group->AudioSource->IsPlaying();
  };
  const auto freeVoice = std::ranges::find_if(voices, isFree);
  // If all voices are busy, the first one stops its sound for the new one.
  SoundGroup& voice = freeVoice != voices.end() ? **freeVoice : *voices.front();
  if (voice.Mute) return;
  if (type == SoundType::Music) {
    const auto volume = ParseFloat(row->sVolumn);
    if (!volume) return Diagnostic::Error("sound {0} has no volume: {1}", soundId, row->sVolumn);
    voice.musicVolume = *volume;
    constexpr double newMusicSilence = 2;  // s
    // The silence counts from the request, not from the moment when the clip has loaded.
    FadeIn(voice, newMusicSilence);
  }
  voice.requestedSoundId = soundId;
  voice.IsWaitPlaySound = true;
  voice.AudioSource->GetNode().SetWorldTransform({position});
  const bool hasPosition = position != Vector3();  // otherwise it is equally loud everywhere
  voice.AudioSource->spatialBlend = hasPosition ? spatial : 0;
  const std::string path(row->sPath);
  // The callback may come after the manager has gone, so it touches the voice only if self is
  // still there. The path is a copy for the same reason: the error message needs it later.
  ResourceMgr::LoadResAsync<AudioClip>(path, [self = Weak(this), &voice, soundId, path](Ref<AudioClip> clip) {
    if (self) OnLoaded(voice, soundId, path, clip);
  });
}

void CSoundMgr::OnLoaded(SoundGroup& voice, int soundId, const std::string& path, const Ref<AudioClip>& clip) {
  if (!clip) Diagnostic::Error("ID = {0} 的音效文件加载失败,Path = {1}", soundId, path);
  // If sound 5 and then sound 7 were requested, the clip of 5 ends here and leaves IsWaitPlaySound
  // set for 7.
  if (voice.requestedSoundId != soundId) return;  // the voice has got another sound meanwhile
  // The flag is cleared even if loading has failed, or the voice would count as busy from then on.
  const bool wasStopped = !std::exchange(voice.IsWaitPlaySound, false);
  if (wasStopped || !clip) return;
  voice.CurSoundId = soundId;
  voice.AudioSource->SetClip(clip);
  voice.AudioSource->Play();
}

void CSoundMgr::MStopSound(int soundId) {
  if (soundId == 0) return;
  for (const auto& [type, voices] : m_SoundGroupDict) {
    for (SoundGroup* const voice : voices) {
      if (voice->CurSoundId != soundId || !voice->AudioSource->Clip()) continue;
      // Without a clip, a music voice is also passed over by MResumeMusic().
      voice->AudioSource->SetClip(nullptr);
      voice->CurSoundId = 0;
    }
  }
}

void CSoundMgr::StopSound(SoundType type) {
  for (SoundGroup* const voice : m_SoundGroupDict[type]) voice->Stop();
}

void CSoundMgr::SetMute(SoundType type, bool mute) {
  for (SoundGroup* const voice : m_SoundGroupDict[type]) voice->SetMute(mute);
}

constexpr SoundType allTypes[] = {SoundType::Music, SoundType::UISound, SoundType::Sound};

void CSoundMgr::StopAllSound() {
  for (const SoundType type : allTypes) StopSound(type);
}

void CSoundMgr::SetMute(bool mute) {
  for (const SoundType type : allTypes) SetMute(type, mute);
}

// --- music

void CSoundMgr::MPauseMusic() {
  for (SoundGroup* const voice : m_SoundGroupDict[SoundType::Music]) voice->AudioSource->Pause();
}

void CSoundMgr::MResumeMusic() {
  const auto boot = CGameBoot::Instance();
  const bool isSceneEnding = boot && boot->IsSwitching();  // it closes the windows that have paused the music
  if (isSceneEnding) return;
  const auto& voices = m_SoundGroupDict[SoundType::Music];
  const auto hasClip = [](const SoundGroup* voice) { return bool(voice->AudioSource->Clip()); };
  const auto music = std::ranges::find_if(voices, hasClip);
  if (music == voices.end()) return;
  constexpr double noSilence = 0;
  FadeIn(**music, noSilence);
  (*music)->AudioSource->UnPause();
}

void CSoundMgr::FadeIn(const SoundGroup& music, double silence) {
  // Two fades at once would both write volumes, so the old one has to end first.
  if (m_Coroutine) m_Coroutine->Stop();
  m_Coroutine = Run(VolumeSlowlyIncrease(music.AudioSource, music.musicVolume, silence));
}

// The full volume is reached about 4 s after the silence.
Routine CSoundMgr::VolumeSlowlyIncrease(Weak<AudioSource> source, float fullVolume, double silence) {
  constexpr int steps = 20;
  constexpr double secondsPerStep = 0.2;
  source->volume = 0;
  if (silence > 0) co_await Seconds(silence);
  while (source->volume < fullVolume) {
    // A full volume of 0.5 grows by 0.025 every 0.2 s. The minimum makes the last step land
    // exactly on the full volume, which ends the loop.
    source->volume = std::min(source->volume + fullVolume / steps, fullVolume);
    co_await Seconds(secondsPerStep);
  }
}
