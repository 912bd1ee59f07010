#include "core/framework/view_utils.h"

#include "core/framework/game_updater.h"
#include "core/log/diagnostic.h"
#include "platform/engine/camera.h"
#include "platform/text.h"

Vector3 ViewUtils::World2Screen(Vector3 position) {
  const Camera* const camera = Camera::Find("MainCamera");
  if (!camera) return {};
  const CGameMgr& screen = CGameMgr::Instance();
  const Vector3 viewport = camera->WorldToViewport(position);  // 0 to 1 across the screen
  return {viewport.x * float(screen.ScreenWidth), viewport.y * float(screen.ScreenHeight), 0};
}

// The place in a rectangle of the UI that covers this place of the scene.
Vector3 ViewUtils::CovertWorlPosToUIPos(const Node& parent, Vector3 position) {
  const Camera *const main = Camera::Find("MainCamera"), *const ui = Camera::Find("UICamera");
  if (!main || !ui) return {};
  const Transform rectangle = parent.WorldTransform();
  Vector3 viewport = main->WorldToViewport(position);      // both cameras have the same one
  viewport.z = ui->WorldToViewport(rectangle.position).z;  // as far from the camera as the rectangle
  const Vector3 local = Transform{ui->ViewportToWorld(viewport)}.RelativeTo(rectangle).position;
  return {local.x, local.y, 0};
}

// The direction of a bullet in a fan of `count` bullets. 0 is the middle of the fan.
float ViewUtils::GetBulletAngle(int index, int count, float totalAngle) {
  if (totalAngle >= 360) Diagnostic::Error("QV Utils BulletAngle ERROR ");
  return -totalAngle / 2 + totalAngle / float(count - 1) * float(index);
}

// The new heading of a thing that flies from `position` against the wall and bounces off.
FP ViewUtils::ExcuteReboundWall(const Physics& world, TSVector position, FP heading, const Body& wall, FP offset) {
  constexpr FP maxDistance = 100;
  constexpr FP slope = 1.23_fp;  // near a corner, the side that faces x counts as hit
  const TSVector direction{Sin(heading), 0, Cos(heading)};
  for (const RayHit& hit : world.CastRay(position + direction * offset, direction, maxDistance, 1u << wall.layer)) {
    if (hit.body != &wall) continue;
    const TSVector fromCenter = hit.point - wall.Position(), size = wall.BoundsMax() - wall.BoundsMin();
    const bool isSideFacingZ = Abs(fromCenter.x) < Abs(fromCenter.z) * (size.x / (size.z * slope));
    if (isSideFacingZ) return 180 - heading;
    break;
  }
  return -heading;  // a side that faces x, or no hit
}

std::string ViewUtils::GetSecond3String(int64_t seconds) {
  return Format("{0:D2}:{1:D2}:{2:D2}", seconds / 3600, seconds % 3600 / 60, seconds % 60);
}
std::string ViewUtils::GetSecond2String(int seconds) { return Format("{0:D2}:{1:D2}", seconds / 60, seconds % 60); }
