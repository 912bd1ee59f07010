// The views of area effects (EffectEntity): zones that hurt, sprays, lines and trails.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/renderer.h"
#include "view/base_entity_view.h"

class EffectView : public BaseEntityView {
 public:
  bool AutoDelView = false;  // set by the template: the view ends by itself, maybe later than its effect
  void BindView(Ref<BaseEntity> entity) override;
  void OnCache() override;

 protected:
  void Update() override;

 private:
  void ApplyConfigScale(const BaseEntity& entity);
  void SetAutoRelease(bool does);  // true: returns to the pool after a while, by the template's AutoRelease
  bool isScaled = false;
};

// The drops that a bullet sprays along its way. The last drops stay for DecreaseTime after the effect has ended.
class EffectView4000164 : public EffectView {
 public:
  EffectView4000164() { AutoDelView = true; }
  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;
  void OnCache() override;
  float DecreaseTime = 1;  // s

 private:
  Child<ParticleSystem> spray{this, "spray"};
};

class EffectViewLinkLine : public EffectView {  // a line, such as a flash of lightning between two targets
 public:
  void BindView(Ref<BaseEntity> entity) override;
  void SetSize(float length);

 private:
  Child<MeshRenderer> line{this, "line"};
};

// The trail that a dashing boss leaves. The logic can clear it. A new view also clears it once, in its 16th rendered
// frame. It doesn't follow its effect.
class EffectViewTrailRenderer : public EffectView {
 public:
  void ResetTrailRenderer();

 private:
  void Update() override;
  Child<TrailRenderer> trailRenderer{this, "trail"};
  int tick = 0;  // rendered frames
  bool isResetAtFirst = false;
};

// Particles whose scale changes their width, but their height only if ScaleY is set. No template has this class yet.
class EffectParticleView : public BaseEntityView {
 public:
  using BaseEntityView::SetScale;
  void SetScale(float scale) override;
  bool ScaleY = false;  // set by the template

 private:
  Child<ParticleSystem> ParticleRoot{this, "Particle System"};
};
