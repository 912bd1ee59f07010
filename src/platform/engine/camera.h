// Nothing is drawn, but places on the screen belong to places in the scene.
#pragma once

#include "platform/engine/assets.h"
#include "platform/engine/node.h"

// What is seen behind everything: its material has a picture for each side.
class Skybox : public Component {
 public:
  const Ref<Material> material = Make<Material>();
};

class Camera : public Component {
 public:
  static const Camera* Find(std::string_view node);  // among the active ones; none when there is none
  float fieldOfView = 60;                            // degrees from the lower to the upper edge
  float orthographicSize = 0;                        // half the height that it sees; 0: it sees in perspective

  // (0, 0) is the lower left corner of the screen, (1, 1) the upper right one; z is the distance.
  Vector3 WorldToViewport(Vector3 position) const;
  Vector3 ViewportToWorld(Vector3 share) const;

 private:
  Vector2 HalfView(float distance) const;
  void CopyFrom(const Component& original) override;
  void OnEnable() override { active.push_back(this); }
  void OnDisable() override { std::erase(active, this); }
  static inline std::vector<const Camera*> active;
};
