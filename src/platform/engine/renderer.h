// What is visible of the things in a scene. This version draws nothing: a renderer only keeps what it would draw, and
// how. A copy of its node gets the same state.
#pragma once

#include "platform/engine/assets.h"
#include "platform/engine/node.h"

class Renderer : public Component {
 public:
  Ref<Material> sharedMaterial;  // a change of it shows on all renderers that have the same one
  Material& OwnMaterial();       // the first call replaces sharedMaterial by an own copy
  std::string sortingLayerName;
  int sortingOrder = 0;  // within the layer; the highest one is in front
  bool castsShadows = true;

 protected:
  void CopyFrom(const Component& original) override;

 private:
  bool ownsMaterial = false;
};
class MeshRenderer : public Renderer {};
class SkinnedMeshRenderer : public Renderer {};  // of a body whose limbs move

class SpriteRenderer : public Renderer {
 public:
  Ref<Sprite> sprite;
  Color color;
  Vector2 size{1, 1};

 private:
  void CopyFrom(const Component& original) override;
};

class TrailRenderer : public Renderer {  // draws the way that its node has taken
 public:
  void Clear() {  // begins anew: a disabled trail forgets the way
    const bool wasEnabled = IsEnabled();
    SetEnabled(false);
    SetEnabled(wasEnabled);
  }
};

class ParticleSystem : public Renderer {
 public:
  float emissionRate = 10;  // particles a second
  void Play() { playing = true; }
  void Stop() { playing = false; }
  bool IsPlaying() const { return playing; }

 private:
  void OnEnable() override { playing = true; }
  void CopyFrom(const Component& original) override;
  bool playing = false;
};
