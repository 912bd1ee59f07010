// What would be drawn of the things in the scene. It only holds its state, and a copy of a node takes it over.
#pragma once

#include "platform/engine/assets.h"
#include "platform/engine/node.h"

class Renderer : public Component {
 public:
  Ref<Material> sharedMaterial;  // with all that were given the same
  Material& OwnMaterial();       // from the first call on, this one has a copy for itself
  std::string sortingLayerName;
  int sortingOrder = 0;
  bool castsShadows = true, receivesShadows = true;

 protected:
  void CopyFrom(const Component& original) override;

 private:
  bool ownsMaterial = false;
};
class MeshRenderer : public Renderer {};
class SkinnedMeshRenderer : public Renderer {};  // of a body that moves

class SpriteRenderer : public Renderer {
 public:
  Ref<Sprite> sprite;
  Color color;
  Vector2 size{1, 1};

 private:
  void CopyFrom(const Component& original) override;
};

class TrailRenderer : public Renderer {
 public:
  void Clear() {  // one that is off stays off
    const bool on = Enabled();
    SetEnabled(false);
    SetEnabled(on);
  }
};

class ParticleSystem : public Renderer {
 public:
  float emissionRate = 10;  // a second
  void Play() { playing = true; }
  void Stop() { playing = false; }
  bool IsPlaying() const { return playing; }

 private:
  void OnEnable() override { playing = true; }
  void CopyFrom(const Component& original) override;
  bool playing = false;
};
