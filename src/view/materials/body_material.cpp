/*
 * Changes how bodies are drawn by editing their materials. ModelMaterialNormal holds the
 * renderer's own material and edits it in place; a flash needs SetHitted() for the shader before
 * OnUpdateHitted() sets the power. DynamicDissolve instead gives the renderers new materials and
 * raises their progress in Update(). Both get shader names from QVShaderUtil, which has none to
 * give before Awake() has set the shared instance.
 */
#include "view/materials/body_material.h"

#include <algorithm>

#include "core/framework/resource_mgr.h"
#include "platform/engine/engine.h"

// --- shaders

void QVShaderUtil::Awake() {
  if (instance) Diagnostic::Error("重复创建ShaderBinder");  // "created twice"
  GetNode().KeepAcrossScenes();
  instance = this;
}

std::string QVShaderUtil::GetShader(std::string_view name) {
  if (!instance) return "";
  // A name outside the list gives an empty string, at which SetHitted() keeps the current shader.
  const auto found = std::ranges::find(instance->_shaders, name);
  return found != instance->_shaders.end() ? *found : "";
}

// --- the body

ModelMaterialNormal::ModelMaterialNormal(const Node& body) {
  renderer = body.Get<SkinnedMeshRenderer>();
  if (!renderer) renderer = body.Get<MeshRenderer>();
  if (!renderer) return;
  renderer->sortingLayerName = "Player";
  renderer->castsShadows = true;
  material = Ref(&renderer->OwnMaterial());
  // A copy, taken before the first change, because ReturnToDefault() reads the template's values
  // from it.
  initialMaterial = *material;
}

void ModelMaterialNormal::ReturnToDefault() {
  if (!material || !renderer) return;
  // StartDissolve() may have put another material on the renderer, so the body's own one goes back
  // first.
  renderer->sharedMaterial = material;
  material->shader = initialMaterial.shader;
  for (const char* const property : {"_OutLineColor", "_Factor", "_RimPower"}) {
    // Properties that the template lacks are left alone, as are the texture and the grey keyword.
    if (initialMaterial.HasProperty(property)) material->properties[property] = initialMaterial.properties[property];
  }
}

void ModelMaterialNormal::SetHitted() {
  if (!material) return;
  // The body keeps this shader after the flash. The rim can't be seen then, because its power is 0.
  if (const std::string rim = QVShaderUtil::GetShader("Custom/Rim001"); !rim.empty()) material->shader = rim;
  constexpr Color white{1, 1, 1, 1};
  material->properties["_RimColor"] = white;
}

void ModelMaterialNormal::OnUpdateHitted(float brightness) {
  if (material) material->properties["_RimPower"] = brightness;
}

void ModelMaterialNormal::SetGray(bool gray) {
  if (!material) return;
  if (gray)
    material->keywords.insert("SHOW_GRAY");
  else
    material->keywords.erase("SHOW_GRAY");
}

void ModelMaterialNormal::SetTexture(const Ref<Texture>& texture) {
  CurTexture = texture;
  if (material) material->properties["_MainTex"] = texture;
}

// --- dissolving

void DynamicDissolve::StartDissolve(const Ref<Texture>& mainTexture) {
  progress = 0;
  materials.clear();
  const auto pattern = ResourceMgr::LoadRes<Texture>("Materials/Body/dissolemix");
  for (SkinnedMeshRenderer* const renderer : GetNode().GetAllBelow<SkinnedMeshRenderer>()) {
    const auto material = Make<Material>();
    material->shader = QVShaderUtil::GetShader("Custom/Dissolve");
    material->properties = {{"_MainTex", mainTexture}, {"_DissolveTex", pattern}, {"_DissolveProgress", 0.f}};
    // From here on, changes to ModelMaterialNormal's material don't show on this renderer.
    renderer->sharedMaterial = material;
    materials.push_back(material);
  }
}

void DynamicDissolve::Update() {
  if (materials.empty()) return;
  constexpr float speed = 10;  // so it takes 0.1 s
  // A frame of 0.02 s adds 0.2, so five such frames reach 1.
  progress += float(Time::Delta()) * speed;
  for (const auto& material : materials) material->properties["_DissolveProgress"] = progress;
}
