// What effect templates carry to move by themselves, and to go again. All count from the moment they become active, in
// scaled time.
#pragma once

#include <optional>

#include "platform/engine/curve.h"
#include "platform/engine/renderer.h"

// Spins up to speed, and goes on until it is hidden.
class AutoRotate : public Component {
 public:
  enum RotateAxisType { x, y, z };
  float TotalTime = 1.5f, StartSpeed = 0, MaxSpeed = 720;  // s; degrees a second
  std::optional<AnimationCurve> Curve;                     // of the speed over a time from 0 to 1; else it rises evenly
  RotateAxisType AxisType = x;                             // its own

 private:
  void OnEnable() override;
  void Update() override;
  void CopyFrom(const Component& original) override;
  double TimePast = 0;
  float curSpeed = 0;
};

class AutoScale : public Component {
 public:
  float TotalTime = 1;  // s
  Vector3 StartScale{0, 0, 0}, EndScale{1, 1, 1};

 private:
  void OnEnable() override;
  void Update() override;
  void CopyFrom(const Component& original) override;
  double TimePast = 0;
  bool bStart = false;
};

// Does away with its object after a while.
class Countdown : public Component {
 public:
  void SetDespawnTime(float seconds) { pDespawnTime = DespawnTime = seconds; }  // from now on, and every time

 protected:
  virtual void OnOver() = 0;

 private:
  void OnEnable() override;
  void Update() override;
  void CopyFrom(const Component& original) override;
  float DespawnTime = 2;
  double pDespawnTime = 0;  // that is left
  bool bStart = false;
};
class AutoRelease : public Countdown {
  void OnOver() override;  // back to the pool that it is from
};
class AutoDeactive : public Countdown {
  void OnOver() override { GetNode().SetActive(false); }
};

// Lets all that is drawn of an object pulse between two strengths.
class RenderShine : public Component {
 public:
  float mStartAlpha = 60, mEndAlpha = 255;  // of 255
  float mInerval = 1;                       // s until it turns; SetInterval also fits the speed to it
  void SetInterval(float seconds);
  void Reset();
  void SetAlpha(float alpha);

  // --- nothing here calls these
  void FadeOut();  // from where it is, and then it ends with its object

 private:
  void Start() override;
  void Update() override;
  void CopyFrom(const Component& original) override;
  std::vector<Ref<Material>> mats;  // its own
  double mPastTime = 0;             // in this direction
  float mSpeed = 0, mCurAlpha = 1;
  bool mStateAdd = true, mNeedHide = false;
};

// Turns towards the player.
class BillboardSprite : public Component {
  void LateUpdate() override;
};
