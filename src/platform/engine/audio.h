// Sources of sound. Nothing is heard: what counts is which clip plays, how loud, and for how long.
#pragma once

#include "platform/engine/assets.h"
#include "platform/engine/node.h"

struct AudioClip : Asset {
  double length = 1;  // s
};

struct AudioMixerGroup : Asset {};
struct AudioMixer : Asset {
  void AddGroup(std::string groupPath);
  Ref<AudioMixerGroup> FindGroup(std::string_view groupPath) const;  // none when there is none
 private:
  std::vector<Ref<AudioMixerGroup>> groups;
};

class AudioSource : public Component {
 public:
  float volume = 1;
  float spatialBlend = 0;  // 0: as loud everywhere, 1: comes from where it stands
  bool mute = false, loop = false;
  Ref<AudioMixerGroup> output;

  const Ref<AudioClip>& Clip() const { return clip; }
  void SetClip(Ref<AudioClip> newClip);  // which waits for Play
  void Play();                           // from the beginning
  void Stop();
  void Pause();
  void UnPause();          // goes on where it was; what was not paused stays as it is
  bool IsPlaying() const;  // not while it is paused. Runs on while the game is slow or stands still

 private:
  void OnDisable() override { Stop(); }
  enum class State { Stopped, Playing, Paused };
  State state = State::Stopped;
  double since = 0, played = 0;  // s; the second one before that
  Ref<AudioClip> clip;
};
