#include "platform/engine/camera.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/device.h"

const Camera* Camera::Find(std::string_view nodeName) {
  const auto found = std::ranges::find(active, nodeName, [](const Camera* camera) { return camera->GetNode().name; });
  return found == active.end() ? nullptr : *found;
}

Vector2 Camera::HalfViewSize(float distance) const {
  const float halfAngle = fieldOfView * std::numbers::pi_v<float> / 360;  // radians
  const float height = orthographicSize > 0 ? orthographicSize : distance * std::tan(halfAngle);
  const float aspectRatio = Screen::height > 0 ? float(Screen::width) / float(Screen::height) : 1;
  return {height * aspectRatio, height};
}

Vector3 Camera::WorldToViewport(Vector3 position) const {
  const Transform node = GetNode().WorldTransform();
  const Transform camera{node.position, node.rotation};  // a camera ignores the scale of its node
  const Vector3 fromCamera = Transform{position}.RelativeTo(camera).position;
  const Vector2 half = HalfViewSize(fromCamera.z);
  if (half.y == 0) return {0.5f, 0.5f, fromCamera.z};  // exactly at the camera: the middle of the screen
  return {0.5f + fromCamera.x / half.x / 2, 0.5f + fromCamera.y / half.y / 2, fromCamera.z};
}

Vector3 Camera::ViewportToWorld(Vector3 place) const {
  const Vector2 half = HalfViewSize(place.z);
  const Vector3 fromCamera{(place.x * 2 - 1) * half.x, (place.y * 2 - 1) * half.y, place.z};
  const Transform node = GetNode().WorldTransform();
  return node.position + node.rotation * fromCamera;
}

void Camera::CopyFrom(const Component& original) {
  const auto& camera = dynamic_cast<const Camera&>(original);
  fieldOfView = camera.fieldOfView;
  orthographicSize = camera.orthographicSize;
}
