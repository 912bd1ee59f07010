// Which layers stop each other: the pairs that the collision file calls ignored.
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

// The physics reports all contacts and stops nobody. Whoever moves asks here what is in his way.
struct CustomLayerCollisionMatrix {
  static void SetConfig(const CustomPhysicsConfig& config);
  // Pairs that the file calls ignored: a physics that pushes would see to the others itself.
  static bool StopEachOther(int layerA, int layerB);
};
