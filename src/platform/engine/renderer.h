// Renderers make a node visible. This version draws nothing, so a renderer only keeps what it would draw, and how. A
// copy of its node gets the same state.
#pragma once

#include "platform/engine/assets.h"
#include "platform/engine/node.h"

class Renderer : public Component {
 public:
  Ref<Material> sharedMaterial;  // may belong to several renderers, and a change then shows on all of them
  Material& OwnMaterial();       // for a change of this renderer alone. The first call copies sharedMaterial
  std::string sortingLayerName;
  int sortingOrder = 0;  // within the layer; the highest one is in front
  bool castsShadows = true;

 protected:
  void CopyFrom(const Component& original) override;

 private:
  bool ownsMaterial = false;
};
class MeshRenderer : public Renderer {};
class SkinnedMeshRenderer : public Renderer {};  // for a figure whose limbs move

class SpriteRenderer : public Renderer {
 public:
  Ref<Sprite> sprite;
  Color color;
  Vector2 size{1, 1};

 private:
  void CopyFrom(const Component& original) override;
};

class TrailRenderer : public Renderer {  // draws a line behind a moving node
 public:
  void Clear() {  // removes the line so far, as when the renderer is disabled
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
