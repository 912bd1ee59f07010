// Two components of the battle's camera: one follows a view, the other moves the camera closer to it while time runs
// slowly.
#pragma once

#include <functional>

#include "platform/engine/node.h"
#include "platform/engine/tween.h"

class BaseEntityView;

class CamFollowTarget : public Component {
 public:
  void SetTarget(BaseEntityView* view);  // null: the camera stays where it is
  void DirectFocusTarget();              // moves the camera to the target at once
  bool CheckTarget() const { return View && !disableToSetPos; }

  float Factor = 0.1f;           // the share of the way to the target that the camera moves in a rendered frame
  Vector3 Offset;                // from the target to the camera; zero: as it is when the first target is set
  float MoveFac = 1;             // below 1: the camera is slower until it has reached a new target
  bool disableToSetPos = false;  // true: the camera never moves. No scene sets it

 private:
  void Update() override;
  Weak<BaseEntityView> View;
  bool Arrived = false;  // has come near to this target, and MoveFac is 1 again
};

class CamZoomTarget : public Component {
 public:
  // Moves the camera forward by zoomVal metres in zoomDuration seconds. timeScale: below 1, the game is slower from now
  // on. onZoomFinishAct is called by FinishZoom().
  void BeginZoom(float zoomVal, float zoomDuration, float timeScale, std::function<void()> onZoomFinishAct);
  void FinishZoom(float timeScale);  // the camera follows its target again. timeScale: 1 for the normal speed

  // --- nothing here calls these
  bool IsInZoom() const { return isInZoom; }

 private:
  void OnDestroy() override;
  bool isInZoom = false;
  Ref<Tween> zoomTween;  // the move of BeginZoom()
  std::function<void()> m_onZoomFinishAct;
};
