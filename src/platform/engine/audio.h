// Sounds. This version plays none, but it keeps track of which sound would be heard, how loud, and for how long.
#pragma once

#include "platform/engine/assets.h"
#include "platform/engine/node.h"

struct AudioClip : Asset {
  double length = 1;  // s
};

struct AudioMixerGroup : Asset {};  // sounds whose volume is set together, such as the music
struct AudioMixer : Asset {
  void AddGroup(std::string groupPath);
  Ref<AudioMixerGroup> FindGroup(std::string_view groupPath) const;  // null: there is none

 private:
  std::vector<Ref<AudioMixerGroup>> groups;
};

class AudioSource : public Component {
 public:
  float volume = 1;        // 0 to 1
  float spatialBlend = 0;  // 0: equally loud everywhere; 1: comes from its node
  bool mute = false, loop = false;
  Ref<AudioMixerGroup> output;

  const Ref<AudioClip>& Clip() const { return clip; }
  void SetClip(Ref<AudioClip> newClip);  // stops the old clip; the new one begins with Play()
  void Play();                           // from the beginning of the clip
  void Stop();
  void Pause();
  void UnPause();          // goes on behind the pause; does nothing if there is none
  bool IsPlaying() const;  // false while paused. Sounds ignore Time::scale
  // How often a clip has begun. The host needs it: the same clip may begin again before it has ended.
  int PlayCount() const { return playCount; }

 private:
  void OnDisable() override { Stop(); }
  enum class State { Stopped, Playing, Paused };
  State state = State::Stopped;
  int playCount = 0;
  double startTime = 0;          // Time::UnscaledNow() at the last Play() or UnPause()
  double playedBeforePause = 0;  // s of the clip, before startTime
  Ref<AudioClip> clip;           // null: Play() does nothing
};
