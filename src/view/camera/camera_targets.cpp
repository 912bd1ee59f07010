/*
 * Moves the battle's camera in world space. CamFollowTarget covers a share of the way to its view
 * plus Offset in each frame. CamZoomTarget moves the same node with a tween and changes the game's
 * time scale. Only one of them may write the position at a time, so a zoom disables the follower
 * on its node until FinishZoom().
 */
#include "view/camera/camera_targets.h"

#include "core/framework/game_updater.h"
#include "view/base_entity_view.h"

static void MoveTo(Node& node, Vector3 position) {
  Transform world = node.WorldTransform();
  world.position = position;
  node.SetWorldTransform(world);
}

void CamFollowTarget::SetTarget(BaseEntityView* view) {
  if (disableToSetPos) return;
  View = view;
  // The slow approach counts anew for each target. But Update() leaves MoveFac at 1 after an
  // arrival, so the next slow approach needs it set again.
  Arrived = false;
  if (view && Offset == Vector3())
    Offset = GetNode().WorldTransform().position - view->GetNode().WorldTransform().position;
}

void CamFollowTarget::DirectFocusTarget() {
  if (!CheckTarget()) return;
  View->SyncView();
  MoveTo(GetNode(), View->GetNode().WorldTransform().position + Offset);
}

void CamFollowTarget::Update() {
  if (!CheckTarget()) return;
  // With a Factor of 0.1 and a MoveFac of 0.5, a frame covers 5% of the way that is left.
  const Vector3 goal = View->GetNode().WorldTransform().position + Offset;
  // With a MoveFac below 1, the camera is slower until it has reached the new target.
  const Vector3 position = GetNode().WorldTransform().position.Lerp(goal, Factor * MoveFac);
  MoveTo(GetNode(), position);
  constexpr float arrivalDistance = 0.5f;
  if (Arrived || (goal - position).Length() >= arrivalDistance) return;
  MoveFac = 1;
  Arrived = true;
}

// During the zoom, the camera doesn't follow its target: that would move the camera back.
void CamZoomTarget::BeginZoom(float zoomVal, float zoomDuration, float timeScale,
                              std::function<void()> onZoomFinishAct) {
  if (auto* const follower = GetNode().Get<CamFollowTarget>()) follower->SetEnabled(false);
  m_onZoomFinishAct = std::move(onZoomFinishAct);
  const Transform from = GetNode().WorldTransform();
  // A second zoom starts from where the first has brought the camera, and its callback replaces
  // the earlier one, which isn't called.
  if (zoomTween) zoomTween->Kill();
  zoomTween = Ref(&Tween::Start(this).To<Vector3>([this] { return GetNode().WorldTransform().position; },
                                                  from.position + from.Forward() * zoomVal, zoomDuration,
                                                  [this](Vector3 position) { MoveTo(GetNode(), position); }));
  isInZoom = true;
  CGameMgr::Instance().SetTimeScale(timeScale);
}

void CamZoomTarget::FinishZoom(float timeScale) {
  if (auto* const follower = GetNode().Get<CamFollowTarget>()) follower->SetEnabled(true);
  // Without a zoom, a call only enables the follower and leaves the time scale alone.
  const bool wasInZoom = std::exchange(isInZoom, false);
  if (!wasInZoom) return;
  if (const auto tween = std::exchange(zoomTween, nullptr)) tween->Kill();
  CGameMgr::Instance().SetTimeScale(timeScale);
  // The member is emptied before the call, so the callback may begin another zoom and its new
  // callback stays.
  if (const auto onFinish = std::exchange(m_onZoomFinishAct, {})) onFinish();
}

// A battle may end without FinishZoom(). A paused game keeps its time scale of 0.
void CamZoomTarget::OnDestroy() {
  if (isInZoom && !CGameMgr::Paused()) CGameMgr::Instance().SetTimeScale(1);
}
