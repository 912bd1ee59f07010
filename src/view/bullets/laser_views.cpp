#include "view/bullets/laser_views.h"

#include <algorithm>

#include "battle/world/base_entity.h"
#include "platform/engine/engine.h"
#include "view/entity_templates.h"
#include "view/to_scene.h"

// How beams differ in their looks, by their config ids. ScaleFac is the length of the beam's mesh at scale 1.
// TweenScaleMin and TweenScaleMax are the scales between which its thickness pulses.
const LaserSegmentView::Look LaserSegmentView::looks[] = {
    {.id = 1010111, .ScaleFac = 1.6f},
    {.id = 200032401, .TweenScaleMin = 2, .TweenScaleMax = 3, .ScaleFac = 1.8f},
    {.id = 200032501, .TweenScaleMin = 4, .TweenScaleMax = 5, .ScaleFac = 3.4f},
    {.id = 200033201, .TweenScaleMin = 0, .TweenScaleMax = 1, .ScaleFac = 11, .IsContinus = false, .liesAlongZ = true},
    {.id = 103011901, .TweenScaleMax = 1, .growsEachTime = true},
    {.id = 2000045, .TweenScaleMax = 1, .TweenScaleEndTime = 0.2f},
    {.id = 200032302, .TweenScaleMax = 1, .TweenScaleEndTime = 0.2f},
    {.id = 200032304, .TweenScaleMax = 1, .TweenScaleEndTime = 0.2f},
    {.id = 200032306, .TweenScaleMax = 1, .TweenScaleEndTime = 0.2f},
    {.id = 200032309, .TweenScaleMax = 1, .widthScalesHeight = true},
    {}};  // id 0: all other beams

void LaserSegmentView::Awake() {
  initRoot = TransLaserRoot->local;
  initMesh = TransLaser->GetNode().local;
}

void LaserSegmentView::BindView(Ref<BaseEntity> entity) {
  const auto fits = [&](const Look& candidate) { return candidate.id == entity->IDType || candidate.id == 0; };
  look = std::ranges::find_if(looks, fits);
  BulletBaseView::BindView(std::move(entity));
  curScale = look->TweenScaleMax;
  isInEndState = false;
  UpdateSize();
}

void LaserSegmentView::UnbindView() {
  if (!GetNode().IsActiveInScene()) return BulletBaseView::UnbindView();  // a hidden view gets no frames for its end
  isInEndState = true;
  timePast = 0;
}

void LaserSegmentView::OnCache() {
  BulletBaseView::OnCache();
  width = height = timePast = 0;
  IsAdding = false;
  TransLaserRoot->local = initRoot;
  TransLaser->GetNode().local = initMesh;
}

// --- its size

void LaserSegmentView::SetSize(float newWidth, float newHeight) {
  if (!BaseEntSelf) return;  // the view is in its pool again, and the event came too late
  width = newWidth;
  height = newHeight;
  UpdateSize();
}

Vector3& LaserSegmentView::MeshScale() const { return TransLaser->GetNode().local.scale; }

void LaserSegmentView::UpdateSize() {
  TransLaserRoot->local.position = CreateRoot->local.position = {0, 0, initRoot.position.z - height / 2};
  TransLaserRoot->local.scale = {width, width, 1};
  UpdateLaserHeight(height / look->ScaleFac);
}

void LaserSegmentView::UpdateLaserHeight(float meshScale) {
  Vector3& scale = MeshScale();
  (look->liesAlongZ ? scale.z : scale.x) = meshScale;
}

void LaserSegmentView::UpdateLaserWidth() {
  Vector3& scale = MeshScale();
  (look->liesAlongZ ? scale.x : scale.z) = curScale;
  scale.y = curScale;
}

// --- in each rendered frame

void LaserSegmentView::Update() {
  if (isInEndState) return Fade();
  const EntityViewState* const state = EntityState();
  if (!state) return;
  if (look->IsContinus) Pulse();
  constexpr float closingShare = 0.5f;  // of the way to the bullet
  Transform world = GetNode().WorldTransform();
  world.position = world.position.Lerp(ToScene(state->position), closingShare);
  world.rotation = ToScene(state->rotation);
  GetNode().SetWorldTransform(world);
}

// The beam gets thinner and thicker by turns, faster and faster until it turns round. So it may go a bit beyond its
// limits.
void LaserSegmentView::Pulse() {
  constexpr float TweenScaleContinueTime = 0.1f;  // s, until the speed doesn't grow any more
  timePast += float(Time::Delta());
  const float step = std::min(timePast / TweenScaleContinueTime, 1.f) * (look->TweenScaleMax - look->TweenScaleMin);
  curScale += IsAdding ? step : -step;
  const bool isAtLimit = IsAdding ? curScale >= look->TweenScaleMax : curScale <= look->TweenScaleMin;
  if (isAtLimit) {
    timePast = 0;
    IsAdding = !IsAdding;
  }
  UpdateLaserWidth();
}

// Makes the beam thinner, faster and faster, and then returns the view to its pool.
void LaserSegmentView::Fade() {
  timePast += float(Time::Delta());
  curScale -= timePast / look->TweenScaleEndTime * look->TweenScaleMax;
  if (curScale < 0) return BulletBaseView::UnbindView();
  UpdateLaserWidth();
}

// --- beams that grow once

void GrowingLaserView::UpdateSize() {
  TransLaserRoot->local.position = {0, 0, -height / 2};
  constexpr float ScaleTime = 0.02f;  // s
  constexpr float meshLength = 1.5f;
  UpdateLaserHeight(std::min(PastTime / ScaleTime, 1.f) * height / meshLength);
  UpdateLaserWidth();
}

void GrowingLaserView::UpdateLaserWidth() {
  LaserSegmentView::UpdateLaserWidth();
  if (look->widthScalesHeight) MeshScale().y = width * look->ScaleFac;
}

void GrowingLaserView::Update() {
  if (isInEndState) return LaserSegmentView::Update();
  PastTime += float(Time::Delta());
  UpdateSize();
}

void GrowingLaserView::OnCache() {
  if (look && look->growsEachTime) PastTime = 0;
  LaserSegmentView::OnCache();
}

// --- the class of each beam's view

void RegisterLaserViews() {
  const std::string bullets = "Prefab/Bullet/";
  RegisterView<LaserSegmentView>(bullets, 1010105);
  RegisterViews<LaserSegmentView>(bullets, 1010107, 1010114);
  RegisterViews<LaserSegmentView>(bullets, 1010116, 1010118);
  for (const int id : {200021301, 200032401, 200032501, 200033201}) RegisterView<LaserSegmentView>(bullets, id);
  for (const int id : {103011901, 2000045, 200032302, 200032304, 200032306, 200032309}) {
    RegisterView<GrowingLaserView>(bullets, id);
  }
}
