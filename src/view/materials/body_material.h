// The look of a model's body: it has an outline, flashes white when it is hit, is grey when it is dead, and may
// dissolve at the end.
#pragma once

#include <string>
#include <vector>

#include "platform/engine/assets.h"
#include "platform/engine/renderer.h"

// The shaders that the code uses by name. There is one such component, which stays in all scenes.
class QVShaderUtil : public Component {
 public:
  static QVShaderUtil* Instance() { return instance.Get(); }
  static std::string GetShader(std::string_view name);  // empty: there is no such shader

 private:
  void Awake() override;
  static inline Weak<QVShaderUtil> instance;
  std::vector<std::string> _shaders{"Custom/Rim001", "Custom/Dissolve"};
};

class ModelMaterialNormal {
 public:
  explicit ModelMaterialNormal(const Node& body);
  void SetHitted();                       // starts a white flash
  void OnUpdateHitted(float brightness);  // of the flash, in each rendered frame; 0 ends it
  void SetGray(bool gray);
  void SetTexture(const Ref<Texture>& texture);
  Ref<Texture> CurTexture;

  // --- nothing here calls these
  void ReturnToDefault();  // to the shader and the outline of the template

 private:
  Weak<Renderer> renderer;
  Ref<Material> material;         // of the body, also while the renderer uses another one. Null: there is no renderer
  MaterialState initialMaterial;  // as the template has it
};

// Dissolves a body within 0.1 s.
class DynamicDissolve : public Component {
 public:
  void StartDissolve(const Ref<Texture>& mainTexture);

 private:
  void Update() override;
  std::vector<Ref<Material>> materials;
  float progress = 0;  // from 0 to 1, when nothing of the body is left
};
