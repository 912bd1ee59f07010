/*
 * Animates effect objects frame by frame and ends them when their time is up. Each timed component
 * adds Time::Delta() to a clock of its own and works out its speed, size or opacity from it. In
 * AutoRotate, AutoScale and DespawnTimer, OnEnable() sets the clock back, so an object that is
 * shown again starts afresh. CopyFrom() takes over the settings but not the running state.
 */
#include "view/effects.h"

#include <algorithm>

#include "platform/engine/camera.h"
#include "platform/engine/engine.h"
#include "view/view_pools.h"

// --- AutoRotate

void AutoRotate::OnEnable() {
  TimePast = 0;
  curSpeed = StartSpeed;
}

void AutoRotate::Update() {
  TimePast += Time::Delta();
  if (TimePast <= TotalTime) {
    const float progress = TotalTime > 0 ? float(TimePast) / TotalTime : 1;
    // With the default values and no curve, the speed after 0.75 s is half of 720, so 360 degrees
    // a second.
    curSpeed = StartSpeed + (Curve ? Curve->At(progress) : progress) * (MaxSpeed - StartSpeed);
  }
  const Vector3 axis{float(AxisType == x), float(AxisType == y), float(AxisType == z)};
  Quaternion& rotation = GetNode().local.rotation;
  rotation = rotation * Quaternion::Around(axis, curSpeed * float(Time::Delta()));
}

void AutoRotate::CopyFrom(const Component& original) {
  const auto& other = dynamic_cast<const AutoRotate&>(original);
  TotalTime = other.TotalTime;
  StartSpeed = other.StartSpeed;
  MaxSpeed = other.MaxSpeed;
  Curve = other.Curve;
  AxisType = other.AxisType;
}

// --- AutoScale

void AutoScale::OnEnable() {
  TimePast = 0;
  bStart = true;
  GetNode().local.scale = StartScale;
}

void AutoScale::Update() {
  if (!bStart) return;
  TimePast += Time::Delta();
  // The frame that passes TotalTime sets exactly EndScale, however long it was. Later frames leave
  // the scale alone.
  bStart = TimePast <= TotalTime;
  const float progress = TotalTime > 0 ? float(TimePast) / TotalTime : 1;
  GetNode().local.scale = bStart ? StartScale + (EndScale - StartScale) * progress : EndScale;
}

void AutoScale::CopyFrom(const Component& original) {
  const auto& other = dynamic_cast<const AutoScale&>(original);
  TotalTime = other.TotalTime;
  StartScale = other.StartScale;
  EndScale = other.EndScale;
}

// --- DespawnTimer, AutoRelease

void DespawnTimer::OnEnable() {
  pDespawnTime = DespawnTime;
  bStart = true;
}

void DespawnTimer::Update() {
  if (!bStart) return;
  pDespawnTime -= Time::Delta();
  if (pDespawnTime > 0) return;
  // Cleared before OnElapsed(), which may hide or destroy the object. The timer runs again only
  // after the next OnEnable(); SetDespawnTime() alone doesn't restart it.
  bStart = false;
  OnElapsed();
}

void DespawnTimer::CopyFrom(const Component& original) {
  DespawnTime = dynamic_cast<const DespawnTimer&>(original).DespawnTime;
}

void AutoRelease::OnElapsed() {
  if (!ViewPool::ReturnToPool(GetNode())) GetNode().Destroy();
}

// --- RenderShine

static Color& ColorOf(Material& material) {
  auto& property = material.properties[material.HasProperty("_TintColor") ? "_TintColor" : "_Color"];
  // A property that is new or holds another type becomes a default Color, so that std::get() can't
  // throw. The caller gets a reference and writes straight into the material.
  if (!std::holds_alternative<Color>(property)) property = Color();
  return std::get<Color>(property);
}

void RenderShine::Start() {
  for (Renderer* const renderer : GetNode().GetAllBelow<Renderer>()) {
    Material& material = renderer->OwnMaterial();
    // Notes the opacity before the first pulse changes it, for OnDisable() to restore.
    parts.push_back({Ref(&material), ColorOf(material).a});
  }
  // CopyFrom() copies the interval but not mSpeed, so the speed has to be worked out here.
  SetInterval(mInerval);
}

void RenderShine::SetInterval(float seconds) {
  mInerval = seconds;
  // From 60 to 255 in 1 s gives 195 a second. An interval of 0 gives speed 0 instead of a division
  // by zero.
  mSpeed = mInerval > 0 ? (mEndAlpha - mStartAlpha) / mInerval : 0;
}

void RenderShine::Reset() {
  mStateAdd = true;
  mPastTime = 0;
  mNeedHide = false;
}

// With the default values and a present opacity of 0.5, the clock is set to (255 - 127.5) / 195,
// about 0.65 s. The fall then ends after another 0.35 s, and Update() destroys the object.
void RenderShine::FadeOut() {
  mStateAdd = false;
  mNeedHide = true;
  // The time that a fall from mEndAlpha to the present opacity takes, so that the fall goes on from there.
  mPastTime = mSpeed > 0 ? (mEndAlpha - mCurAlpha * 255) / mSpeed : mInerval;
}

void RenderShine::Update() {
  mPastTime += Time::Delta();
  if (mPastTime > mInerval) {
    if (mNeedHide) return GetNode().Destroy();
    // At time 0 the new direction begins at the opacity where the old one ended, so the turn isn't
    // visible.
    mPastTime = 0;
    mStateAdd = !mStateAdd;
  }
  const float change = mSpeed * float(mPastTime);
  SetAlpha(std::clamp((mStateAdd ? mStartAlpha + change : mEndAlpha - change) / 255, 0.f, 1.f));
}

// Gives all parts the same opacity, whatever their own was. While the component runs, the next
// Update() overwrites it.
void RenderShine::SetAlpha(float alpha) {
  mCurAlpha = alpha;
  for (const Part& part : parts) ColorOf(*part.material).a = alpha;
}

void RenderShine::OnDisable() {
  for (const Part& part : parts) ColorOf(*part.material).a = part.ownAlpha;
}

void RenderShine::CopyFrom(const Component& original) {
  const auto& other = dynamic_cast<const RenderShine&>(original);
  mStartAlpha = other.mStartAlpha;
  mEndAlpha = other.mEndAlpha;
  mInerval = other.mInerval;
}

// --- BillboardSprite

void BillboardSprite::LateUpdate() {
  const Camera* const camera = Camera::Find("MainCamera");
  if (!camera) return;
  Transform world = GetNode().WorldTransform();
  // The direction runs from the object to the camera. It is set in world space, so a turned parent
  // doesn't matter.
  world.rotation = Quaternion::Facing(camera->GetNode().WorldTransform().position - world.position);
  GetNode().SetWorldTransform(world);
}
