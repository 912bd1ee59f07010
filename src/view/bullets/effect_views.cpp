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
  EnableAutoRelease(false);  // the view lasts as long as its entity
  ApplyConfigScale(*entity);
  BaseEntityView::BindView(std::move(entity));
}

void EffectView::OnCache() {
  EnableAutoRelease(true);  // the next user may play the effect without an entity
  if (auto* const shine = GetNode().Get<RenderShine>()) shine->SetEnabled(false);
  BaseEntityView::OnCache();
}

void EffectView::EnableAutoRelease(bool enable) {
  if (auto* const timer = GetNode().Get<AutoRelease>()) timer->SetEnabled(enable);
}

// Applies iScale, in thousandths. The scene object has its usual scale again when it leaves the pool.
void EffectView::ApplyConfigScale(const BaseEntity& entity) {
  const auto* const effect = dynamic_cast<const EffectEntity*>(&entity);
  const auto row = effect ? CDTMgr::Instance().DT_Fx_Fx.GetItemByID(effect->FxID) : nullptr;
  if (row && row->iScale >= 1) GetNode().local.scale = GetNode().local.scale * (float(row->iScale) / 1000);
}

// Jumps to its entity from more than 1 m away, and otherwise moves at the entity's speed. Over the last 0.1 m,
// the view gets slower and slower.
void EffectView::Update() {
  const EntityViewState* const state = UpdateSelf ? EntityState() : nullptr;
  if (!state) return;
  const float time = float(Time::Delta());
  Transform world = GetNode().WorldTransform();
  const Vector3 target = ToScene(state->position), gap = target - world.position;
  const float distance = gap.Length();
  if (distance > 1)
    world.position = target;
  else if (distance >= 0.1f)
    world.position = world.position + gap * (time * state->moveSpd.ToFloat() / distance);
  else
    world.position = world.position.Lerp(target, 0.6f);
  const float shareOfTurn = state->rotateSpd.ToFloat() * 0.1f;  // in each rendered frame
  if (UpdateRotation) world.rotation = world.rotation.Lerp(ToScene(state->rotation), shareOfTurn);
  GetNode().SetWorldTransform(world);
  if (UpdateScale) GetNode().local.scale = ToScene(state->scale);
}

// --- sprays, lines, trails and particles

void DropSprayView::BindView(Ref<BaseEntity> entity) {
  EffectView::BindView(std::move(entity));
  spray->emissionRate = 30;  // drops a second
}

void DropSprayView::UnbindView() {
  spray->emissionRate = 0;
  CallLater("fade", DecreaseTime, [this] {
    if (!ViewPool::ReturnToPool(GetNode())) EffectView::UnbindView();
  });
}

void DropSprayView::OnCache() {
  CancelCalls("fade");
  EffectView::OnCache();
}

void EffectViewLinkLine::BindView(Ref<BaseEntity> entity) {
  EffectView::BindView(std::move(entity));
  line->sortingLayerName = "BulletEffect";
  const auto* const effect = dynamic_cast<const EffectEntity*>(BaseEntSelf.Get());
  if (effect) SetSize(effect->size.z.ToFloat());  // 0: both ends are at one place
}

void EffectViewLinkLine::SetSize(float length) { line->GetNode().local.scale = {1, length, 1}; }

void EffectViewTrailRenderer::ResetTrailRenderer() { trailRenderer->Clear(); }

void EffectViewTrailRenderer::Update() {
  constexpr int framesBefore = 15;
  if (isResetAtFirst || ++tick <= framesBefore) return;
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

// Effects that are played without an entity return to the pool by their AutoRelease. If their template has none, they
// stay until their user returns them.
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
  Assets::AddTemplate("Effect/Held/", [](Node& root) {  // effects that heroes, bombs or windows end
    root.Add<EffectView>();
    root.Add<ParticleSystem>();
  });
  Assets::AddTemplate<ParticleSystem>("Effect/Prefab/Main/");        // effects in windows, which end them
  Assets::AddTemplate<DropSprayView>("Effect/Prefab/4000164");       // drops
  Assets::AddTemplate<EffectViewLinkLine>("Effect/Prefab/4000231");  // lightning
  Assets::AddTemplate("Effect/Prefab/Monster/Pev/", BuildWarning);
  Assets::AddTemplate<EffectViewTrailRenderer>("Effect/Prefab/Monster/Bullet/Boss_150001_02_Canying");
}
