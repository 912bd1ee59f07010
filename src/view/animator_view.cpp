/*
 * Calls run at once if the model is set. Otherwise they wait in a list, in their order, until
 * ManualSetAniObj() makes them, and Reset() drops those that still wait. Clips are looked up when
 * a call runs, since only then is the model known.
 */
#include "view/animator_view.h"

void MarlAnimatorView::CallWhenModelIsSet(std::function<void()> call) {
  if (isModelSet)
    call();
  else
    mCacheFuncList.push_back(std::move(call));
}

void MarlAnimatorView::ManualSetAniObj(ClipPlayer* body) {
  Anim = body;
  isModelSet = true;
  // The list is emptied before the loop, so a call that changes it can't disturb the loop.
  for (const auto& call : std::exchange(mCacheFuncList, {})) call();
}

void MarlAnimatorView::Reset() {
  Anim = {};
  isModelSet = false;
  mCacheFuncList.clear();
}

void MarlAnimatorView::Play(const std::string& clip, float fadeLength) {
  CallWhenModelIsSet([=, this] {
    if (!FindClip(clip)) return;  // ClipPlayer would play its default clip for an empty name
    lastClip = clip;
    // The length itself has no effect, since CrossFade() changes the clip at once.
    fadeLength > 0 ? Anim->CrossFade(clip) : Anim->Play(clip);
  });
}

void MarlAnimatorView::SetSpeed(const std::string& clip, float speed) {
  CallWhenModelIsSet([=, this] {
    if (auto* const state = FindClip(clip)) state->speed = speed;
  });
}

void MarlAnimatorView::SetClipTime(const std::string& clip, float time) {
  CallWhenModelIsSet([=, this] {
    if (auto* const state = FindClip(clip)) state->time = time;
  });
}

void MarlAnimatorView::Sample(FP time) {
  CallWhenModelIsSet([=, this] {
    // The model may be set and still be null, and defaultClip is read before FindClip() could
    // check that.
    if (!Anim) return;
    if (auto* const state = FindClip(Anim->defaultClip)) state->time = time.ToFloat();
  });
}
