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
  const Vector3 goal = View->GetNode().WorldTransform().position + Offset;
  const Vector3 place = GetNode().WorldTransform().position.Lerp(goal, Factor * MoveFac);
  MoveTo(GetNode(), place);
  if (Arrived || (goal - place).Length() >= 0.5f) return;
  MoveFac = 1;
  Arrived = true;
}

// The camera doesn't follow its target during the zoom, since that would move it back.
void CamZoomTarget::BeginZoom(float zoomVal, float zoomDuration, float timeScale,
                              std::function<void()> onZoomFinishAct) {
  if (auto* const follower = GetNode().Get<CamFollowTarget>()) follower->SetEnabled(false);
  m_onZoomFinishAct = std::move(onZoomFinishAct);
  const Transform from = GetNode().WorldTransform();
  if (zoomTween) zoomTween->Kill();
  zoomTween = Ref(&Tween::Start(this).To<Vector3>([this] { return GetNode().WorldTransform().position; },
                                                  from.position + from.Forward() * zoomVal, zoomDuration,
                                                  [this](Vector3 place) { MoveTo(GetNode(), place); }));
  isInZoom = true;
  CGameMgr::Instance().SetTimeScale(timeScale);
}

void CamZoomTarget::FinishZoom(float timeScale) {
  if (auto* const follower = GetNode().Get<CamFollowTarget>()) follower->SetEnabled(true);
  if (!std::exchange(isInZoom, false)) return;
  if (const auto old = std::exchange(zoomTween, nullptr)) old->Kill();
  CGameMgr::Instance().SetTimeScale(timeScale);
  if (const auto finished = std::exchange(m_onZoomFinishAct, {})) finished();
}

// A battle may end without FinishZoom(). A paused game keeps its time scale of 0.
void CamZoomTarget::OnDestroy() {
  if (isInZoom && !CGameMgr::Paused()) CGameMgr::Instance().SetTimeScale(1);
}
