#include "view/model_mask.h"

#include <algorithm>
#include <cmath>

#include "battle/world/config_mgr.h"
#include "core/framework/resource_mgr.h"
#include "platform/engine/engine.h"
#include "view/entity_templates.h"

// --- the body's look

void ModelMask::SetEntity() {
  mShaderBase.emplace(*Body);
  mHittedTime = -1;
}

void ModelMask::Hitted() {
  mHittedTime = Time::UnscaledNow();
  if (mShaderBase) mShaderBase->SetHitted();
}

// The flash takes unscaled time, so a slow or paused game doesn't prolong it.
void ModelMask::Update() {
  if (mHittedTime < 0) return;
  constexpr double length = 0.3;  // s
  const double elapsed = Time::UnscaledNow() - mHittedTime;
  const bool isOver = elapsed > length;
  const auto brightness = float(std::sin(10 * elapsed));  // rises from 0 to 1, and is nearly back at 0 after 0.3 s
  if (mShaderBase) mShaderBase->OnUpdateHitted(isOver ? 0 : brightness);
  if (isOver) mHittedTime = -1;
}

void ModelMask::SetGray(bool gray) {
  if (mShaderBase) mShaderBase->SetGray(gray);
}

void ModelMask::SetTexture(const std::string& path) {
  const auto texture = path.empty() ? nullptr : ResourceMgr::LoadRes<Texture>(path);
  if (!texture) return;
  if (mShaderBase)
    mShaderBase->SetTexture(texture);
  else if (auto* const renderer = Body->Get<SkinnedMeshRenderer>())
    renderer->OwnMaterial().properties["_MainTex"] = texture;
}

int ModelMask::CountOf(GameBattleElementEnum element) const {
  const auto found = elements.find(element);
  return found != elements.end() ? found->second : 0;
}

// --- templates

static void AddClip(ClipPlayer& body, const std::string& name, double length) {
  constexpr std::string_view loops[] = {
      "Idle", "Run", "Dizzy", "Continuous", "FowardAttackPrev", "BackAttackPrev", "FowardCumulate", "BackCumulate"};
  const auto clip = Make<AnimationClip>();
  clip->length = length;
  clip->loop = std::ranges::find(loops, name) != std::end(loops);
  body.Add(name, clip);
}

// There are no model files, which would bring their clips along. So each figure gets clips without movements.
static void AddClips(ClipPlayer& body, int id) {
  // The logic ends these clips itself, so their length doesn't matter.
  constexpr double anyLength = 1;  // s
  for (const char* const name : {"Idle", "Run", "Victory", "Defeat", "Skill06", "Attack", "Attack1", "Attack2",
                                 "Attack3", "Attack4", "Attack4Attacking", "Attack4End", "Atk1Begin", "Atk1",
                                 "FowardPrepare", "FowardCumulate", "BackPrepare", "BackCumulate", "ChanggunAttack1"}) {
    AddClip(body, name, anyLength);
  }

  // The clips in the figure's file have the length that the logic expects.
  const auto clips = id != 0 ? ConfigMgr::LoadAnimatorCfg(id) : nullptr;
  if (!clips) return;
  for (const AnimInfo& clip : *clips) {
    if (clip.length > 0) AddClip(body, std::string(clip.name), clip.length.ToFloat());
  }
}

static void BuildFigure(Node& root) {
  ClipPlayer& body = *root.Add<ModelMask>().AnimatorBodyObj;
  const std::string_view name = root.name;  // such as "entity1001" of a hero, or "110001_01" of a monster
  AddClips(body, IdAtEnd(name.substr(0, name.find('_'))));
  body.defaultClip = "Idle";
  const auto material = Make<Material>();
  material->path = "Materials/Body/" + root.name;
  material->shader = "Custom/Outline";
  material->properties = {{"_Factor", 0.05f}, {"_OutLineColor", Color{0, 0, 0, 1}}, {"_RimPower", 0.f}};
  body.GetNode().Add<SkinnedMeshRenderer>().sharedMaterial = material;
}

void RegisterModelTemplates() {
  Assets::AddTemplate("ModelPrefab/", BuildFigure);
  Assets::AddTemplate<MeshRenderer>("Prefab/Weapon/");
  Assets::AddTemplate<QVShaderUtil>("Prefab/Shader/DynamicShader");
}
