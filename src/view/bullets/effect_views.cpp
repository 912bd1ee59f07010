#include "view/bullets/effect_views.h"

#include "battle/skill/area_effects.h"
#include "config/tables.h"
#include "config/tables/effects.h"
#include "platform/engine/animator.h"
#include "platform/engine/children.h"
#include "platform/engine/engine.h"
#include "view/effects.h"
#include "view/entity_templates.h"
#include "view/to_scene.h"
#include "view/view_pools.h"

// --- EffectView

void EffectView::BindView(Ref<BaseEntity> entity) {
  AutoDeleteView = AutoDelView;
  SetAutoRelease(false);  // lasts as long as its entity
  if (!std::exchange(isScaled, true)) ApplyConfigScale(*entity);
  BaseEntityView::BindView(std::move(entity));
}

void EffectView::OnCache() {
  SetAutoRelease(true);
  BaseEntityView::OnCache();
}

void EffectView::SetAutoRelease(bool does) {
  if (auto* const timer = GetNode().Get<AutoRelease>()) timer->SetEnabled(does);
}

// Applies iScale, in thousandths, once to each scene object. Later effects that reuse the object don't have this
// factor.
void EffectView::ApplyConfigScale(const BaseEntity& entity) {
  const auto* const effect = dynamic_cast<const EffectEntity*>(&entity);
  const auto row = effect ? CDTMgr::Instance().DT_Fx_Fx.GetItemByID(effect->FxID) : nullptr;
  if (row && row->iScale >= 1) GetNode().local.scale = GetNode().local.scale * (float(row->iScale) / 1000);
}

// Jumps to its entity if that is more than 1 unit away, and otherwise moves at the entity's speed. It glides over the
// last 0.1 units.
void EffectView::Update() {
  const EntityViewState* const state = UpdateSelf ? EntityState() : nullptr;
  if (!state) return;
  const float time = float(Time::Delta());
  Transform world = GetNode().WorldTransform();
  const Vector3 target = ToScene(state->position), gap = target - world.position;
  const float left = gap.Length();
  if (left > 1)
    world.position = target;
  else if (left >= 0.1f)
    world.position = world.position + gap * (time * state->moveSpd.ToFloat() / left);
  else
    world.position = world.position.Lerp(target, 0.6f);
  if (UpdateRotation) {
    world.rotation = world.rotation.Lerp(ToScene(state->rotation), state->rotateSpd.ToFloat() * 0.1f);
  }
  GetNode().SetWorldTransform(world);
  if (UpdateScale) GetNode().local.scale = ToScene(state->scale);
}

// --- sprays, lines, trails and particles

void EffectView4000164::BindView(Ref<BaseEntity> entity) {
  EffectView::BindView(std::move(entity));
  spray->emissionRate = 30;
}

void EffectView4000164::UnbindView() {
  spray->emissionRate = 0;
  CallLater("fade", DecreaseTime, [this] {
    if (!ViewPool::ReturnToPool(GetNode())) EffectView::UnbindView();
  });
}

void EffectView4000164::OnCache() {
  CancelCalls("fade");
  EffectView::OnCache();
}

void EffectViewLinkLine::BindView(Ref<BaseEntity> entity) {
  EffectView::BindView(std::move(entity));
  line->sortingLayerName = "BulletEffect";
  const auto* const effect = dynamic_cast<const EffectEntity*>(BaseEntSelf.Get());
  if (effect && effect->size.z > 0) SetSize(effect->size.z.ToFloat());
}

void EffectViewLinkLine::SetSize(float length) { line->GetNode().local.scale = {1, length, 1}; }

void EffectViewTrailRenderer::ResetTrailRenderer() { trailRenderer->Clear(); }

void EffectViewTrailRenderer::Update() {
  if (isResetAtFirst || ++tick <= 15) return;
  isResetAtFirst = true;
  ResetTrailRenderer();
}

void EffectParticleView::SetScale(float scale) {
  BaseEntityView::SetScale(scale);
  ParticleRoot->GetNode().local.scale = {scale, ScaleY ? scale : 1, scale};
}

// --- the class of each effect's view

// A warning on the floor, which Earlywarning() opens and closes.
static void BuildWarning(Node& root) {
  root.Add<EffectView>();
  auto& clips = root.Add<ClipPlayer>();
  for (const char* const clip : {"pevopen", "pevoclose"}) clips.Add(clip, Make<AnimationClip>());
  Node::Create("line", &root).Add<SpriteRenderer>();
}

// An effect that shows an entity lasts as long as the entity. All others are played once, and their AutoRelease returns
// them to the pool. Templates without AutoRelease stay until their user gives them back.
void RegisterEffectTemplates() {
  Assets::AddTemplate("Effect/", [](Node& root) {
    root.Add<EffectView>();
    root.Add<ParticleSystem>();
    root.Add<AutoRelease>();
  });
  Assets::AddTemplate("Effect/Prefab/Hero/CreateBullet/CreateHeroBullet_8001", [](Node& root) {
    root.Add<AutoRelease>();
    Node::Create("pev", &root).Add<ParticleSystem>();  // the beam: EffPlayByPath() sets its length
  });
  Assets::AddTemplate<ParticleSystem>("Effect/Held/");
  Assets::AddTemplate<ParticleSystem>("Effect/Prefab/Main/");  // effects in windows, which end them
  Assets::AddTemplate<EffectView4000164>("Effect/Prefab/4000164");
  Assets::AddTemplate<EffectViewLinkLine>("Effect/Prefab/4000231");
  Assets::AddTemplate("Effect/Prefab/Monster/Pev/", BuildWarning);
  Assets::AddTemplate<EffectViewTrailRenderer>("Effect/Prefab/Monster/Bullet/Boss_150001_02_Canying");
}
