#include "view/animator_view.h"

void MarlAnimatorView::WhenReady(std::function<void()> call) {
  if (ready)
    call();
  else
    mCacheFuncList.push_back(std::move(call));
}

void MarlAnimatorView::ManualSetAniObj(ClipPlayer* body) {
  Anim = body;
  ready = true;
  for (const auto& call : std::exchange(mCacheFuncList, {})) call();
}

void MarlAnimatorView::Reset() {
  Anim = {};
  ready = false;
  mCacheFuncList.clear();
}

void MarlAnimatorView::Play(const std::string& clip, float fadeLength) {
  WhenReady([=, this] {
    if (!Anim || !Anim->Find(clip)) return;  // ClipPlayer would play its default clip for an empty name
    lastClip = clip;
    fadeLength > 0 ? Anim->CrossFade(clip) : Anim->Play(clip);
  });
}

void MarlAnimatorView::SetSpeed(const std::string& clip, float speed) {
  WhenReady([=, this] {
    if (auto* const playing = Anim ? Anim->Find(clip) : nullptr) playing->speed = speed;
  });
}

void MarlAnimatorView::SetClipTime(const std::string& clip, float time) {
  WhenReady([=, this] {
    if (auto* const playing = Anim ? Anim->Find(clip) : nullptr) playing->time = time;
  });
}

void MarlAnimatorView::Sample(FP time) {
  WhenReady([=, this] {
    if (auto* const playing = Anim ? Anim->Find(Anim->defaultClip) : nullptr) playing->time = time.ToFloat();
  });
}
