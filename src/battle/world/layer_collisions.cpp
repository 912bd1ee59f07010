#include "battle/world/layer_collisions.h"

#include <algorithm>
#include <cstdint>
#include <optional>

#include "platform/failure.h"

namespace {
std::optional<CustomPhysicsConfig> layerConfig;

// The flag's place in the file: the pairs 0-0, 0-1 ... 0-29, then 1-1 ... 1-29, and so on.
std::size_t PairIndex(int a, int b) {
  const int i = std::min(a, b), j = std::max(a, b);
  return std::size_t(j + (59 - i) * i / 2);
}

}  // namespace

void CustomLayerCollisionMatrix::SetConfig(const CustomPhysicsConfig& config) { layerConfig = config; }

bool CustomLayerCollisionMatrix::StopEachOther(int layerA, int layerB) {
  return layerConfig && layerConfig->GetIgnoreLayerCollision(layerA, layerB);
}

bool CustomPhysicsConfig::GetIgnoreLayerCollision(int a, int b) const {
  if (a < 0 || b < 0 || physics2DEnabled || !physics3DEnabled) return false;
  const std::size_t pair = PairIndex(a, b);
  return pair < COLLISION_TOGGLES && physics3DIgnoreMatrix[pair];
}

void CustomPhysicsConfig::IgnoreLayerCollision(int a, int b) { physics3DIgnoreMatrix.at(PairIndex(a, b)) = true; }

CustomPhysicsConfig CustomPhysicsConfig::Read(std::string_view file) {
  CustomPhysicsConfig config;
  if (file.size() < 6) throw Failure("the collision file is too short");
  config.physics2DEnabled = file[0];
  config.physics3DEnabled = file[1];
  uint32_t count = 0;
  for (int i = 0; i < 4; ++i) count |= uint32_t(uint8_t(file[std::size_t(2 + i)])) << (8 * i);
  if (count > COLLISION_TOGGLES || count > file.size() - 6) throw Failure("the collision file has a wrong size");
  for (uint32_t i = 0; i < count; ++i) config.physics3DIgnoreMatrix[i] = file[6 + i];
  return config;
}

std::string CustomPhysicsConfig::ToBytes() const {
  std::string file = {char(physics2DEnabled),
                      char(physics3DEnabled),
                      char(COLLISION_TOGGLES & 255),
                      char(COLLISION_TOGGLES >> 8),
                      0,
                      0};
  for (const bool ignored : physics3DIgnoreMatrix) file += char(ignored);
  return file;
}
