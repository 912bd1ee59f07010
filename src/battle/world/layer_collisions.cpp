#include "battle/world/layer_collisions.h"

#include <algorithm>
#include <cstdint>
#include <optional>

#include "platform/failure.h"

namespace {

std::optional<CustomPhysicsConfig> layerConfig;  // empty: no world was created yet

constexpr std::size_t headerSize = 6;  // bytes of the file before the flags

// The flag's place in the file. The pairs are in this order: 0-0, 0-1 … 0-29, 1-1, 1-2 … 1-29, 2-2 …
std::size_t PairIndex(int a, int b) {
  const int low = std::min(a, b), high = std::max(a, b);
  constexpr int layers = CustomPhysicsConfig::COLLISION_LAYERS + 1;
  const int pairsBefore = low * (2 * layers + 1 - low) / 2;  // of the layers below `low`: 30 + 29 + 28 …
  return std::size_t(pairsBefore + high - low);
}

}  // namespace

void CustomLayerCollisionMatrix::SetConfig(const CustomPhysicsConfig& config) { layerConfig = config; }

// The names contradict each other, but this is meant: two layers with the "ignore" flag stop each other. The name of
// the flag comes from a physics that pushes bodies apart, except for these pairs.
bool CustomLayerCollisionMatrix::StopEachOther(int layerA, int layerB) {
  return layerConfig && layerConfig->GetIgnoreLayerCollision(layerA, layerB);
}

bool CustomPhysicsConfig::GetIgnoreLayerCollision(int a, int b) const {
  // With 2D physics on, or 3D physics off, no pair has the flag, whatever the file says.
  if (a < 0 || b < 0 || physics2DEnabled || !physics3DEnabled) return false;
  const std::size_t pair = PairIndex(a, b);
  return pair < COLLISION_TOGGLES && physics3DIgnoreMatrix[pair];
}

void CustomPhysicsConfig::IgnoreLayerCollision(int a, int b) { physics3DIgnoreMatrix.at(PairIndex(a, b)) = true; }

CustomPhysicsConfig CustomPhysicsConfig::Read(std::string_view file) {
  CustomPhysicsConfig config;
  if (file.size() < headerSize) throw Failure("the collision file is too short");
  config.physics2DEnabled = file[0];
  config.physics3DEnabled = file[1];
  uint32_t count = 0;
  for (int i = 0; i < 4; ++i) count |= uint32_t(uint8_t(file[std::size_t(2 + i)])) << (8 * i);
  if (count > COLLISION_TOGGLES || count > file.size() - headerSize)
    throw Failure("the collision file has a wrong size");
  for (uint32_t i = 0; i < count; ++i) config.physics3DIgnoreMatrix[i] = file[headerSize + i];
  return config;
}

std::string CustomPhysicsConfig::ToBytes() const {
  constexpr char count[] = {char(COLLISION_TOGGLES & 255), char(COLLISION_TOGGLES >> 8), 0, 0};
  std::string file = {char(physics2DEnabled), char(physics3DEnabled)};
  file.append(count, sizeof count);
  for (const bool isIgnored : physics3DIgnoreMatrix) file += char(isIgnored);
  return file;
}
