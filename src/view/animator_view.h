// Plays the clips that the logic asks for on an entity's model. Calls that come before the model wait for it.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/engine/animator.h"
#include "platform/fixed.h"

class IAnimatorView : public Component {
 public:
  virtual void Play(const std::string& clip, float fadeLength) = 0;   // s, from the last clip to this one
  virtual void Sample(FP time) = 0;                                   // moves the default clip to this time, in s
  virtual void ManualSetAniObj(ClipPlayer* body) = 0;                 // of the new model; null: it has no animations
  virtual void SetSpeed(const std::string& clip, float speed) = 0;    // 1: normal
  virtual void SetClipTime(const std::string& clip, float time) = 0;  // s
  virtual void Stop(const std::string& clip, float fadeLength) = 0;
};

class MarlAnimatorView : public IAnimatorView {
 public:
  void Play(const std::string& clip, float fadeLength = 0) override;  // a clip that the model lacks changes nothing
  void Sample(FP time) override;
  void ManualSetAniObj(ClipPlayer* body) override;  // also makes the calls that have waited for the model
  void SetSpeed(const std::string& clip, float speed) override;
  void SetClipTime(const std::string& clip, float time) override;
  void Stop(const std::string&, float) override {}  // does nothing: the next clip replaces this one
  void Reset();                                     // for another entity: calls wait for its model again
  bool IsPlaying(const std::string& clip) const { return Anim && Anim->IsPlaying(clip); }
  const std::string& LastClip() const { return lastClip; }  // that has begun, and may have ended

  Weak<ClipPlayer> Anim;

 private:
  void CallWhenModelIsSet(std::function<void()> call);  // at once, if it is set already
  ClipPlayer::ClipState* FindClip(const std::string& clip) const { return Anim ? Anim->Find(clip) : nullptr; }
  std::string lastClip;
  bool isModelSet = false;                            // ManualSetAniObj() was called
  std::vector<std::function<void()>> mCacheFuncList;  // the calls that wait for the model
};
