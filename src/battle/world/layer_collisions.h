// Which layers of bodies stop each other. The physics only reports contacts, and never pushes bodies apart. So walking
// and flying have to ask here whether a body is in the way.
#pragma once

#include <array>
#include <string>
#include <string_view>

// The file CollisionCfg. It has a flag for each pair of layers. A pair with the flag is called "ignored", but here that
// means: the two layers stop each other. The name comes from a physics that pushes bodies apart, except for these
// pairs. The bytes of the file: the two bools, the number of flags in 4 bytes, and a byte for each flag.
struct CustomPhysicsConfig {
  static constexpr int COLLISION_LAYERS = 29;    // the highest layer
  static constexpr int COLLISION_TOGGLES = 516;  // flags in the file: more than there are pairs
  bool physics2DEnabled = true;                  // true: no pair has the flag, whatever the file says
  bool physics3DEnabled = true;                  // false: the same
  std::array<bool, COLLISION_TOGGLES> physics3DIgnoreMatrix{};
  bool GetIgnoreLayerCollision(int a, int b) const;
  void IgnoreLayerCollision(int a, int b);  // sets the flag, for the tool that writes the file

  static CustomPhysicsConfig Read(std::string_view file);  // throws a Failure if the file is damaged
  std::string ToBytes() const;                             // the file's bytes
};

struct CustomLayerCollisionMatrix {
  static void SetConfig(const CustomPhysicsConfig& config);
  static bool StopEachOther(int layerA, int layerB);
};
