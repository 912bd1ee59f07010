// What a figure's body looks like: with its outline, white when it is hit, grey when it is dead, and dissolving when it
// goes.
#pragma once

#include <string>
#include <vector>

#include "platform/engine/assets.h"
#include "platform/engine/renderer.h"

// The shaders that code asks for by name. It stays from scene to scene.
class QVShaderUtil : public Component {
 public:
  static QVShaderUtil* Instance() { return instance.Get(); }
  static std::string GetShader(std::string_view name);  // empty when there is none

 private:
  void Awake() override;
  static inline Weak<QVShaderUtil> instance;
  std::vector<std::string> _shaders{"Custom/Rim001", "Custom/Dissolve"};
};

class ModelMaterialNormal {
 public:
  explicit ModelMaterialNormal(const Node& body);
  void SetHitted();
  void OnUpdateHitted(float brightness);
  void SetGray(bool gray);
  void SetTexture(const Ref<Texture>& texture);
  Ref<Texture> CurTexture;

  // --- nothing here calls these
  void ReturnToDefault();  // to the outline that it had at first

 private:
  Weak<Renderer> renderer;
  Ref<Material> material;  // its own, also while it wears another one; none for a body without a renderer
  MaterialState first;
};

// The body goes up in smoke, within 0.1 s.
class DynamicDissolve : public Component {
 public:
  void StartDissolve(const Ref<Texture>& mainTexture);

 private:
  void Update() override;
  std::vector<Ref<Material>> materials;
  float progress = 0;
};
