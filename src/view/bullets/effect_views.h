// The views of area effects: hurt zones, sprays, lines and trails.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/renderer.h"
#include "view/base_entity_view.h"

class EffectView : public BaseEntityView {
 public:
  bool AutoDelView = false;  // of its template: it goes by itself, and may outlive its effect
  void BindView(Ref<BaseEntity> entity) override;
  void OnCache() override;

 protected:
  void Update() override;

 private:
  void SetFirstSize(const BaseEntity& entity);
  void GoByItself(bool does);
  bool isSized = false;
};

// What a bullet sprays along its way. The last of it takes a while to vanish.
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

class EffectViewLinkLine : public EffectView {  // as long as its effect
 public:
  void BindView(Ref<BaseEntity> entity) override;
  void SetSize(float length);

 private:
  Child<MeshRenderer> line{this, "line"};
};

// What a dash leaves behind. It begins anew when it is told to, and once shortly after it was made.
class EffectViewTrailRenderer : public EffectView {
 public:
  void ResetTrailRenderer();

 private:
  void Update() override;
  Child<TrailRenderer> trailRenderer{this, "trail"};
  int tick = 0;
  bool isResetAtFirst = false;
};

// Particles that grow along the ground, and upward only where their template says so.
class EffectParticleView : public BaseEntityView {
 public:
  using BaseEntityView::SetScale;
  void SetScale(float scale) override;
  bool ScaleY = false;  // of its template

 private:
  Child<ParticleSystem> ParticleRoot{this, "Particle System"};
};
