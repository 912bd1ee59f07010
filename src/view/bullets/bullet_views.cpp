#include "view/bullets/bullet_views.h"

#include "battle/bullet/bullet_base_entity.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/effects.h"
#include "core/log/diagnostic.h"
#include "platform/engine/engine.h"
#include "platform/engine/renderer.h"
#include "platform/text.h"
#include "view/effects.h"
#include "view/entity_templates.h"
#include "view/marl_game_view_mgr.h"
#include "view/to_scene.h"

// --- models

static Node* MakeModel(Node& parent, int id) {
  const auto row = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(id);
  const std::string path(row ? row->sModelID : "Meshs/goods/Model10110101");
  if (path.empty()) return nullptr;  // an invisible bullet, which fires visible ones
  const Node* const original = Assets::FindTemplate(path);
  if (!original) {
    Diagnostic::Error("BulletBaseView load error weapon id:{0}, path :{1}", id, path);
    return nullptr;
  }
  Node& model = original->Clone(&parent);
  const auto scale = row ? ParseFloat(row->sModelScale) : std::nullopt;
  model.local = {.scale = Vector3{1, 1, 1} * scale.value_or(1)};
  return &model;
}

static void ClearTrails(const Node& node) {
  for (TrailRenderer* const trail : node.GetAllBelow<TrailRenderer>()) trail->Clear();
}

// --- BulletBaseView

void BulletBaseView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(std::move(entity));
  if (!std::exchange(mModelInited, true)) {
    Node* const model = MakeModel(*child, BaseEntSelf->IDType);
    const auto* const bullet = dynamic_cast<const BulletBaseEntity*>(BaseEntSelf.Get());
    if (model && bullet) model->local.scale = model->local.scale * bullet->scaleFactor.ToFloat();
  }
  ClearTrails(GetNode());  // otherwise they would reach from the last bullet's end to this one's start
}

void BulletBaseView::UnbindView() { MarlGameViewMgr::Get().UnBindViewByID(EntID); }

void BulletBaseView::Update() {
  if (const EntityViewState* const state = UpdateSelf ? EntityState() : nullptr) Fly(*state);
}

void BulletBaseView::Fly(const EntityViewState& state) {
  if (state.moveSpd == 0) return SyncView();
  const Vector3 before = GetNode().WorldTransform().position;
  Follow(state, state.position);
  Transform world = GetNode().WorldTransform();
  const Vector3 way = world.position - before;
  if (!RotateByPos || way == Vector3()) return;
  world.rotation = world.rotation.Lerp(Quaternion::Facing(way), RotFac);
  GetNode().SetWorldTransform(world);
}

// --- views that change when their bullet sticks to an entity

void BulletView2000000::BindView(Ref<BaseEntity> entity) {
  BulletBaseView::BindView(std::move(entity));
  if (auto* const timer = RootHide->Get<AutoDeactive>()) timer->Destroy();
  RootHide->SetActive(true);
}

void BulletView2000000::OnAttachToEntity() {
  if (AutoDeactiveTime > 0)
    RootHide->Add<AutoDeactive>().SetDespawnTime(AutoDeactiveTime);
  else
    RootHide->SetActive(false);
}

void BulletView1010014::OnAttachToEntity() {
  BulletView2000000::OnAttachToEntity();
  constexpr int smoulder = 4000243;
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(smoulder);
  if (!row || ReadyEffect) return;
  const auto receive = [view = Weak<BulletView1010014>(this), id = EntID](Weak<PoolLease> effect) {
    if (!effect) return;
    if (!view || view->EntID != id || view->ReadyEffect) return void(ViewPool::ReturnToPool(effect->GetNode()));
    view->ReadyEffect = effect;
    effect->GetNode().SetParent(&view->GetNode());
    effect->GetNode().local.position = {};
  };
  MarlGameViewMgr::Get().EffectCache().GetAsync(std::string(row->sPath), receive);
}

// --- views that follow their bullet in another way

static constexpr float negligibleGap = 0.01f;  // units; a smaller gap to the bullet can't be seen

// The way in this rendered frame: horizontally at the bullet's speed, and vertically 60 % of the gap.
static Vector3 GlideStep(const EntityViewState& state, Vector3 gap) {
  const float step = state.moveSpd.ToFloat() * float(Time::Delta());
  const Vector3 level = Vector3{gap.x, 0, gap.z}.Normalized() * step;
  return {level.x, 0.6f * gap.y, level.z};
}

Vector3 BulletBaseView::GapTo(const EntityViewState& state) const {
  return ToScene(state.position) - GetNode().WorldTransform().position;
}

void BulletBaseView::MoveAndSpin(Vector3 way, Vector3 axis) {
  constexpr float turn = 1;  // degree in a rendered frame
  Transform world = GetNode().WorldTransform();
  world.position = world.position + way;
  world.rotation = world.rotation * Quaternion::Around(axis, turn);
  GetNode().SetWorldTransform(world);
}

// At the height of its bullet, the blade moves by 60 % of the gap in each rendered frame. Otherwise it glides there.
void BulletViewMoveFac::Fly(const EntityViewState& state) {
  const Vector3 gap = GapTo(state);
  const float share = gap.Length() < negligibleGap ? 1 : 0.6f;
  MoveAndSpin(gap.y == 0 ? gap * share : GlideStep(state, gap), {0, 1, 0});
}

// It seems to be the wrong way round that only small gaps are closed slowly. But these can't be seen anyway.
void BulletViewSyncFac::Fly(const EntityViewState& state) {
  const Vector3 gap = GapTo(state);
  Transform world = GetNode().WorldTransform();
  world.position = world.position + gap * (gap.Length() > negligibleGap ? 1 : 0.7f);
  GetNode().SetWorldTransform(world);
}

void BulletView11000201::Fly(const EntityViewState& state) { MoveAndSpin(GlideStep(state, GapTo(state)), {1, 0, 0}); }

void BulletSplitView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(std::move(entity));
  if (Node* const model = MakeModel(*child, BaseEntSelf->IDType)) model->local = {};
}

void BulletSplitView::Update() {
  const EntityViewState* const state = UpdateSelf ? EntityState() : nullptr;
  if (!state) return;
  if (state->moveSpd == 0) return SyncView();
  const float time = float(Time::Delta());
  Transform world = GetNode().WorldTransform();
  const Vector3 gap = ToScene(state->position) - world.position;
  if (gap.y == 0) {
    world.position = world.position + gap.Normalized() * (state->moveSpd.ToFloat() * time);
  } else {
    const Vector3 center = HostPos->WorldTransform().position;
    const Quaternion turn = Quaternion::Around({0, 1, 0}, 30 * time);
    world.position = center + turn * (world.position - center);
    world.rotation = turn * world.rotation;
  }
  world.rotation = world.rotation.Lerp(ToScene(state->rotation), state->rotateSpd.ToFloat() * 0.1f);
  GetNode().SetWorldTransform(world);
}

// --- the class of each bullet's view

void RegisterBulletViews() {
  const std::string bullets = "Prefab/Bullet/";
  RegisterDefaultView<BulletBaseView>(bullets);
  RegisterLaserViews();
  RegisterView<BulletView1010014>(bullets, 1010014);
  RegisterView<BulletView2000000>(bullets, 2000000);
  RegisterView<BulletView2000000>(bullets, 2000010);
  RegisterView<BulletView2000000>(bullets, 1010017);  // goes on sawing where it has hit
  RegisterView<BulletView2000328>(bullets, 2000328);
  RegisterView<BulletViewMoveFac>(bullets, 2000021);  // a thrown blade
  RegisterView<BulletView11000201>(bullets, 11000201);
  RegisterView<BulletView11000201>(bullets, 13000501);
  for (const int id : {101001901, 2001105, 2001106})
    RegisterView<BulletViewSyncFac>(bullets, id);  // rings around a hero
  Assets::AddTemplate(bullets + "10210902", [](Node& root) {
    root.Add<BulletSplitView>();
    root.Child("HostPos").local.position = {0.5f, 0, 0};
  });
  Assets::AddTemplate("Meshs/", [](Node& root) {
    root.Add<MeshRenderer>();
    root.Add<TrailRenderer>();
  });
}
