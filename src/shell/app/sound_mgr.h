// Music and sounds by their ids in the game's data; 0 is none. Each voice plays one sound at a time. When all of a kind
// are busy, the first one changes to the new sound.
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
  float Volume = 1;   // at first
  bool Mute = false;  // refuses new sounds

  std::string MixerPath() const;  // of its group
  void Init(Node& parent, Ref<AudioMixerGroup> mixerGroup);
  void SetMute(bool mute);
  void Stop();

  Weak<::AudioSource> AudioSource;
  int asked = 0;     // the sound that it shall play
  float target = 0;  // how loud its music is once it has faded in
  int CurSoundId = 0;
  bool IsWaitPlaySound = false;  // for its clip
};

class CSoundMgr : public Component {
 public:
  static CSoundMgr& Instance() { return *m_Instance; }

  // From the logic, or whoever has no manager at hand. Any thread.
  static void LPlaySound(int soundId, TSVector position = {});

  // Main thread.
  void MPlaySound(int soundId, Vector3 position = {});  // (0, 0, 0): as loud everywhere
  void MStopSound(int soundId);
  void MPauseMusic();
  void MResumeMusic();
  void StopSound(SoundType type);
  void SetMute(bool mute);
  void SetMute(SoundType type, bool mute);

  // The scene sets them before the first frame.
  Weak<Node> Root;  // of the voices; none: its own node
  Ref<::AudioMixer> AudioMixer;
  std::vector<SoundGroup> SoundGroups;

  // --- nothing here calls these
  static void LStopSound(int soundId);
  void StopAllSound();

 private:
  void Awake() override { m_Instance = this; }
  void Start() override;
  static void OnLoaded(SoundGroup& voice, int soundId, const std::string& path, const Ref<AudioClip>& clip);
  void FadeIn(const SoundGroup& music, bool resume);
  static Routine VolumeSlowlyIncrease(Weak<AudioSource> source, float target, bool resume);

  static inline Weak<CSoundMgr> m_Instance;
  std::map<SoundType, std::vector<SoundGroup*>> m_SoundGroupDict;
  Ref<RunningRoutine> m_Coroutine;  // fades the music in
};
