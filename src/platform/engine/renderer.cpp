#include "platform/engine/renderer.h"

#include <utility>

Material& Renderer::OwnMaterial() {
  if (std::exchange(ownsMaterial, true)) return *sharedMaterial;
  const auto copy = Make<Material>();
  if (sharedMaterial) {
    static_cast<MaterialState&>(*copy) = *sharedMaterial;
    copy->path = sharedMaterial->path;
  }
  sharedMaterial = copy;
  return *copy;
}

void Renderer::CopyFrom(const Component& original) {
  const auto& renderer = dynamic_cast<const Renderer&>(original);
  sharedMaterial = renderer.sharedMaterial;
  sortingLayerName = renderer.sortingLayerName;
  sortingOrder = renderer.sortingOrder;
  castsShadows = renderer.castsShadows;
}

void SpriteRenderer::CopyFrom(const Component& original) {
  Renderer::CopyFrom(original);
  const auto& renderer = dynamic_cast<const SpriteRenderer&>(original);
  sprite = renderer.sprite;
  color = renderer.color;
  size = renderer.size;
}

void ParticleSystem::CopyFrom(const Component& original) {
  Renderer::CopyFrom(original);
  emissionRate = dynamic_cast<const ParticleSystem&>(original).emissionRate;
}
