// Components of effect templates, which let an effect turn, grow, pulse and end by itself. Their time is scaled with
// the game's speed. No template has AutoRotate, AutoScale or BillboardSprite: they are for a host with art.
#pragma once

#include <optional>

#include "platform/engine/curve.h"
#include "platform/engine/renderer.h"

// Turns the object faster and faster, and then at MaxSpeed until the object is hidden.
class AutoRotate : public Component {
 public:
  enum RotateAxisType { x, y, z };
  float StartSpeed = 0, MaxSpeed = 720;  // degrees a second
  float TotalTime = 1.5f;                // s from StartSpeed to MaxSpeed
  std::optional<AnimationCurve> Curve;   // from 0 (StartSpeed) to 1 (MaxSpeed), over a time from 0 to 1; none: evenly
  RotateAxisType AxisType = x;           // an axis of the object, not of the world

 private:
  void OnEnable() override;
  void Update() override;
  void CopyFrom(const Component& original) override;
  double TimePast = 0;  // s, since the object was shown
  float curSpeed = 0;   // degrees a second
};

// Lets the object grow from StartScale to EndScale when it is shown.
class AutoScale : public Component {
 public:
  float TotalTime = 1;  // s
  Vector3 StartScale{0, 0, 0}, EndScale{1, 1, 1};

 private:
  void OnEnable() override;
  void Update() override;
  void CopyFrom(const Component& original) override;
  double TimePast = 0;  // s, since the object was shown
  bool bStart = false;  // it is still growing
};

// Ends its object some seconds after it was shown. The derived classes say how.
class DespawnTimer : public Component {
 public:
  void SetDespawnTime(float seconds) { pDespawnTime = DespawnTime = seconds; }  // from now, and from each later show

 protected:
  virtual void OnElapsed() = 0;

 private:
  void OnEnable() override;
  void Update() override;
  void CopyFrom(const Component& original) override;
  float DespawnTime = 2;    // s, from when the object is shown
  double pDespawnTime = 0;  // s that are left
  bool bStart = false;      // the time is running
};
class AutoRelease : public DespawnTimer {
  void OnElapsed() override;  // returns the object to its pool, or destroys it if it has none
};
class AutoDeactive : public DespawnTimer {
  void OnElapsed() override { GetNode().SetActive(false); }
};

// Lets an object pulse between two opacities, together with its children.
class RenderShine : public Component {
 public:
  float mStartAlpha = 60, mEndAlpha = 255;  // of 255
  float mInerval = 1;                       // the interval: s from one opacity to the other. Set it by SetInterval()
  void SetInterval(float seconds);
  void Reset();                // starts again, from mStartAlpha
  void SetAlpha(float alpha);  // 0 to 1

  // --- nothing here calls these
  void FadeOut();  // from the present opacity to mStartAlpha, and then destroys the object

 private:
  void Start() override;
  void Update() override;
  void OnDisable() override;
  void CopyFrom(const Component& original) override;
  struct Part {
    Ref<Material> material;  // only this object uses it
    float ownAlpha;          // 0 to 1. It comes back when this component is switched off
  };
  std::vector<Part> parts;
  double mPastTime = 0;    // s since the opacity began to rise or to fall
  float mSpeed = 0;        // change of the opacity in a second, of 255
  float mCurAlpha = 1;     // the present opacity. 0 to 1, unlike the others
  bool mStateAdd = true;   // the opacity rises; false: it falls
  bool mNeedHide = false;  // FadeOut() was called
};

// Always faces the main camera.
class BillboardSprite : public Component {
  void LateUpdate() override;
};
