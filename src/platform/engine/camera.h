// Cameras. Nothing is drawn in this version, but the game needs to know where on the screen a node is.
#pragma once

#include "platform/engine/assets.h"
#include "platform/engine/node.h"

// The background behind everything else: a cube around the scene. Its material has a picture for each of the six sides.
class Skybox : public Component {
 public:
  const Ref<Material> material = Make<Material>();
};

class Camera : public Component {
 public:
  static const Camera* Find(std::string_view nodeName);  // null: no active camera is on a node of that name
  float fieldOfView = 60;                                // degrees from the lower to the upper edge of the view
  float orthographicSize = 0;  // half the height of the view, in units of the world; 0: a perspective view

  // A place in the viewport is a place on the screen, with the distance from the camera as z. (0, 0) is the lower left
  // corner of the screen, and (1, 1) the upper right one.
  Vector3 WorldToViewport(Vector3 position) const;
  Vector3 ViewportToWorld(Vector3 place) const;

 private:
  Vector2 HalfViewSize(float distance) const;  // half of what the camera sees at that distance, in units of the world
  void CopyFrom(const Component& original) override;
  void OnEnable() override { active.push_back(this); }
  void OnDisable() override { std::erase(active, this); }
  static inline std::vector<const Camera*> active;
};
