// The views of area effects (EffectEntity): zones that hurt, sprays, lines and trails.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/renderer.h"
#include "view/base_entity_view.h"

class EffectView : public BaseEntityView {
 public:
  // Set by the template. False: the view disappears together with its effect. True: the view removes itself, maybe
  // later, because it fades. BindView() also sets ViewSettings::AutoDeleteView to this value.
  bool AutoDelView = false;
  void BindView(Ref<BaseEntity> entity) override;
  void OnCache() override;

 protected:
  void Update() override;

 private:
  void ApplyConfigScale(const BaseEntity& entity);
  void EnableAutoRelease(bool enable);  // the template's component that returns the object to the pool after a while
};

// The drops that a bullet sprays on its way. The last drops stay visible for DecreaseTime after the effect has ended.
class DropSprayView : public EffectView {
 public:
  DropSprayView() { AutoDelView = true; }
  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;
  void OnCache() override;
  float DecreaseTime = 1;  // s

 private:
  Child<ParticleSystem> spray{this, "spray"};
};
using EffectView4000164 = DropSprayView;  // old name

class EffectViewLinkLine : public EffectView {  // a line between two targets, such as a flash of lightning
 public:
  void BindView(Ref<BaseEntity> entity) override;
  void SetSize(float length);

 private:
  Child<MeshRenderer> line{this, "line"};
};

// The trail that a dashing boss leaves. The view doesn't follow its effect.
class EffectViewTrailRenderer : public EffectView {
 public:
  void ResetTrailRenderer();  // the trail begins again, from the present place

 private:
  void Update() override;  // resets the trail once, in the 16th rendered frame of a new view
  Child<TrailRenderer> trailRenderer{this, "trail"};
  int tick = 0;                 // rendered frames until then
  bool isResetAtFirst = false;  // this was done
};

// Particles whose scale changes their width, but their height only if ScaleY is set. No template has this class.
class EffectParticleView : public BaseEntityView {
 public:
  using BaseEntityView::SetScale;
  void SetScale(float scale) override;
  bool ScaleY = false;  // set by the template

 private:
  Child<ParticleSystem> ParticleRoot{this, "Particle System"};
};
