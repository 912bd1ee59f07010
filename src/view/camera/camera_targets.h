// The battle's camera: glides after one view, and can be pushed in towards what it sees while time runs slowly.
#pragma once

#include <functional>

#include "platform/engine/node.h"
#include "platform/engine/tween.h"

class BaseEntityView;

class CamFollowTarget : public Component {
 public:
  void SetTarget(BaseEntityView* view);  // null: it stays where it is
  void DirectFocusTarget();              // at once
  bool CheckTarget() const { return View && !disableToSetPos; }

  float Factor = 0.1f;           // of the way that is left, in each rendered frame
  Vector3 Offset;                // from whom it follows; zero: as it stood when it got its first target
  float MoveFac = 1;             // slower for the way to somebody new
  bool disableToSetPos = false;  // of the scene: the camera stands still

 private:
  void Update() override;
  Weak<BaseEntityView> View;
  bool Arrived = false;
};

class CamZoomTarget : public Component {
 public:
  // By so much along its view, in so many seconds. The action follows when it is over.
  void BeginZoom(float zoomVal, float zoomDuration, float timeScale, std::function<void()> onZoomFinishAct);
  void FinishZoom(float timeScale);

  // --- nothing here calls these
  bool IsInZoom() const { return isInZoom; }

 private:
  void OnDestroy() override;
  bool isInZoom = false;
  Ref<Tween> push;
  std::function<void()> m_onZoomFinishAct;
};
