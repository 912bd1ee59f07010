#include "platform/engine/camera.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/device.h"

const Camera* Camera::Find(std::string_view nodeName) {
  const auto found = std::ranges::find(active, nodeName, [](const Camera* camera) { return camera->GetNode().name; });
  return found == active.end() ? nullptr : *found;
}

Vector2 Camera::HalfView(float distance) const {
  const float height =
      orthographicSize > 0 ? orthographicSize : distance * std::tan(fieldOfView * std::numbers::pi_v<float> / 360);
  const float ratio = Screen::height > 0 ? float(Screen::width) / float(Screen::height) : 1;
  return {height * ratio, height};
}

Vector3 Camera::WorldToViewport(Vector3 position) const {
  const Transform camera{GetNode().WorldTransform().position,
                         GetNode().WorldTransform().rotation};  // without the scale of its node
  const Vector3 seen = Transform{position}.RelativeTo(camera).position;
  const Vector2 half = HalfView(seen.z);
  if (half.y == 0) return {0.5f, 0.5f, seen.z};  // right at the camera
  return {0.5f + seen.x / half.x / 2, 0.5f + seen.y / half.y / 2, seen.z};
}

Vector3 Camera::ViewportToWorld(Vector3 place) const {
  const Vector2 half = HalfView(place.z);
  const Transform camera = GetNode().WorldTransform();
  return camera.position + camera.rotation * Vector3{(place.x * 2 - 1) * half.x, (place.y * 2 - 1) * half.y, place.z};
}

void Camera::CopyFrom(const Component& original) {
  const auto& camera = dynamic_cast<const Camera&>(original);
  fieldOfView = camera.fieldOfView;
  orthographicSize = camera.orthographicSize;
}
