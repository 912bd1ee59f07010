// Which layers ignore each other, as the collision file says.
#pragma once

#include <array>
#include <string>
#include <string_view>

struct CustomPhysicsConfig {
  static constexpr int COLLISION_LAYERS = 29, COLLISION_TOGGLES = 516;
  bool physics2DEnabled = true, physics3DEnabled = true;
  std::array<bool, COLLISION_TOGGLES> physics3DIgnoreMatrix{};
  bool GetIgnoreLayerCollision(int a, int b) const;
  void IgnoreLayerCollision(int a, int b);  // for whoever writes the file

  static CustomPhysicsConfig Read(std::string_view file);  // throws a Failure when it is damaged
  std::string Written() const;
};

// Which layers ignore each other. The physics reports all contacts; whoever minds asks here.
struct CustomLayerCollisionMatrix {
  static void SetConfig(const CustomPhysicsConfig& config);
  static bool CollisionEnabled(int layerA, int layerB);
};
