// Plays for a figure the clips that its mind in the battle asks for. Calls that come before there is a body wait for
// it.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/engine/animator.h"
#include "platform/fixed.h"

class IAnimatorView : public Component {
 public:
  virtual void Play(const std::string& clip, float fadeLength) = 0;  // s
  virtual void Sample(FP time) = 0;                                  // stands still in the default clip
  virtual void ManualSetAniObj(ClipPlayer* body) = 0;                // null for a figure without one
  virtual void SetSpeed(const std::string& clip, float speed) = 0;
  virtual void SetClipTime(const std::string& clip, float time) = 0;
  virtual void Stop(const std::string& clip, float fadeLength) = 0;
};

class MarlAnimatorView : public IAnimatorView {
 public:
  void Play(const std::string& clip, float fadeLength) override;  // a clip that the model lacks changes nothing
  void Sample(FP time) override;
  void ManualSetAniObj(ClipPlayer* body) override;
  void SetSpeed(const std::string& clip, float speed) override;
  void SetClipTime(const std::string& clip, float time) override;
  void Stop(const std::string&, float) override {}  // the next clip takes its place
  void Reset();                                     // for another figure: waits for its body again
  bool IsPlaying(const std::string& clip) const { return Anim && Anim->IsPlaying(clip); }
  const std::string& LastClip() const { return lastClip; }  // the last one that began

  Weak<ClipPlayer> Anim;

 private:
  std::string lastClip;
  void WhenReady(std::function<void()> call);
  bool ready = false;
  std::vector<std::function<void()>> mCacheFuncList;
};
