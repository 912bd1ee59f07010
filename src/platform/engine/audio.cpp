#include "platform/engine/audio.h"

#include <algorithm>

#include "platform/engine/engine.h"

void AudioMixer::AddGroup(std::string groupPath) {
  groups.push_back(Make<AudioMixerGroup>());
  groups.back()->path = std::move(groupPath);
}

Ref<AudioMixerGroup> AudioMixer::FindGroup(std::string_view groupPath) const {
  const auto found = std::ranges::find(groups, groupPath, [](const auto& group) { return group->path; });
  return found != groups.end() ? *found : nullptr;
}

void AudioSource::SetClip(Ref<AudioClip> newClip) {
  Stop();
  clip = std::move(newClip);
}

void AudioSource::Play() {
  if (!clip) return;
  state = State::Playing;
  ++playCount;
  startTime = Time::UnscaledNow();
  playedBeforePause = 0;
}

void AudioSource::Stop() { state = State::Stopped; }

void AudioSource::Pause() {
  if (!IsPlaying()) return;
  state = State::Paused;
  playedBeforePause += Time::UnscaledNow() - startTime;
}

void AudioSource::UnPause() {
  if (state != State::Paused) return;
  state = State::Playing;
  startTime = Time::UnscaledNow();
}

bool AudioSource::IsPlaying() const {
  return state == State::Playing && (loop || playedBeforePause + Time::UnscaledNow() - startTime < clip->length);
}
