// Plays music and sounds. Their ids are those of the table Sound_Sound; 0: no sound. There are several voices for each
// type of sound, and each plays one sound at a time. If all are busy, the first one stops its sound and plays the new
// one.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/engine/audio.h"
#include "platform/fixed.h"

enum class SoundType { Music, UISound, Sound };

struct SoundGroup {  // a voice
  std::string GroupName;
  ::SoundType SoundType{};
  float Volume = 1;   // at the beginning
  bool Mute = false;  // true: the voice is silent, and ignores new sounds

  std::string MixerPath() const;  // the path of its AudioMixerGroup, such as "Music/Music"
  void Init(Node& parent, Ref<AudioMixerGroup> mixerGroup);
  void SetMute(bool mute);
  void Stop();

  Weak<::AudioSource> AudioSource;
  int requestedSoundId = 0;      // the last sound that it got
  bool IsWaitPlaySound = false;  // true: that sound is still being loaded
  int CurSoundId = 0;            // the sound that it plays
  float musicVolume = 0;         // the volume of its music after fading in
};

class CSoundMgr : public Component {
 public:
  static CSoundMgr& Instance() { return *m_Instance; }

  // Any thread. The sound begins a moment later. L: for the logic core, M: for the main core.
  static void LPlaySound(int soundId, TSVector position = {});

  // Main thread.
  void MPlaySound(int soundId, Vector3 position = {});  // (0, 0, 0): from nowhere, and equally loud everywhere
  void MStopSound(int soundId);
  void MPauseMusic();
  void MResumeMusic();  // does nothing while another scene is loading: its own music comes next
  void StopSound(SoundType type);
  void SetMute(bool mute);
  void SetMute(SoundType type, bool mute);

  // The scene sets these before the first frame.
  Weak<Node> Root;  // the parent node of all voices; null: this component's node
  Ref<::AudioMixer> AudioMixer;
  std::vector<SoundGroup> SoundGroups;

  // --- nothing here calls these
  static void LStopSound(int soundId);
  void StopAllSound();

 private:
  void Awake() override { m_Instance = this; }
  void Start() override;
  static void OnLoaded(SoundGroup& voice, int soundId, const std::string& path, const Ref<AudioClip>& clip);
  void FadeIn(const SoundGroup& music, double silence);  // silence: s before the music can be heard
  static Routine VolumeSlowlyIncrease(Weak<AudioSource> source, float fullVolume, double silence);

  static inline Weak<CSoundMgr> m_Instance;
  std::map<SoundType, std::vector<SoundGroup*>> m_SoundGroupDict;
  Ref<RunningRoutine> m_Coroutine;  // fades the music in
};
