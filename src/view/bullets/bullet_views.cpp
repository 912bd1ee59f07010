#include "view/bullets/bullet_views.h"

#include <algorithm>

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
  constexpr std::string_view defaultModel = "Meshs/goods/Model10110101";  // of bullets that the table lacks
  const auto row = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(id);
  const std::string path(row ? row->sModelID : defaultModel);
  if (path.empty()) return nullptr;  // an invisible bullet, which fires visible ones
  const Node* const original = Assets::FindTemplate(path);
  if (!original) {
    Diagnostic::Error("BulletBaseView load error weapon id:{0}, path :{1}", id, path);
    return nullptr;
  }
  Node& model = original->Clone(&parent);
  const float scale = row ? ParseFloat(row->sModelScale).value_or(1) : 1;
  model.local = {.scale = {scale, scale, scale}};
  return &model;
}

static void ClearTrails(const Node& node) {
  for (TrailRenderer* const trail : node.GetAllBelow<TrailRenderer>()) trail->Clear();
}

// --- BulletBaseView

void BulletBaseView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(std::move(entity));
  const bool isFirstBullet = !std::exchange(mModelInited, true);
  if (isFirstBullet) {  // the next ones get the same model
    model = MakeModel(*child, BaseEntSelf->IDType);
    if (model) modelScale = model->local.scale;
  }
  const auto* const bullet = dynamic_cast<const BulletBaseEntity*>(BaseEntSelf.Get());
  if (model && bullet) model->local.scale = modelScale * bullet->scaleFactor.ToFloat();
  ClearTrails(GetNode());  // otherwise they would reach from the last bullet's end to this one's start
}

void BulletBaseView::UnbindView() { MarlGameViewMgr::Get().UnBindViewByID(EntID); }

void BulletBaseView::Update() {
  if (const EntityViewState* const state = UpdateSelf ? EntityState() : nullptr) Fly(*state);
}

void BulletBaseView::Fly(const EntityViewState& state) {
  if (state.moveSpd == 0) return SyncView();  // without a speed, the view doesn't glide
  const Vector3 before = GetNode().WorldTransform().position;
  Follow(state, state.position);
  Transform world = GetNode().WorldTransform();
  const Vector3 direction = world.position - before;
  if (!RotateByPos || direction == Vector3()) return;
  world.rotation = world.rotation.Lerp(Quaternion::Facing(direction), RotFac);
  GetNode().SetWorldTransform(world);
}

// --- views that change when their bullet sticks to an entity

void StickingBulletView::BindView(Ref<BaseEntity> entity) {
  BulletBaseView::BindView(std::move(entity));
  if (auto* const timer = RootHide->Get<AutoDeactive>()) timer->Destroy();  // of the last bullet
  RootHide->SetActive(true);
}

void StickingBulletView::OnAttachToEntity() {
  if (AutoDeactiveTime > 0)
    RootHide->Add<AutoDeactive>().SetDespawnTime(AutoDeactiveTime);
  else
    RootHide->SetActive(false);
}

void StickyTimeBombView::OnAttachToEntity() {
  StickingBulletView::OnAttachToEntity();
  constexpr int smoke = 4000243;  // effect
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(smoke);
  if (!row || ReadyEffect) return;
  const auto receive = [view = Weak<StickyTimeBombView>(this), id = EntID](Weak<PoolLease> effect) {
    if (!effect) return;
    const bool isWanted = view && view->EntID == id && !view->ReadyEffect;  // the bomb may have exploded meanwhile
    if (!isWanted) return void(ViewPool::ReturnToPool(effect->GetNode()));
    view->ReadyEffect = effect;
    effect->GetNode().SetParent(&view->GetNode());
    effect->GetNode().local.position = {};
  };
  MarlGameViewMgr::Get().EffectCache().GetAsync(std::string(row->sPath), receive);
}

// --- views that follow their bullet in another way

static constexpr float negligibleGap = 0.01f;  // m; a smaller gap to the bullet can't be seen
static constexpr float closingShare = 0.6f;    // of the gap, in each rendered frame

// A step towards the bullet at its speed, in this rendered frame. It never leads past the bullet, even if the frame is
// as long as a phone call.
static Vector3 StepAlong(const EntityViewState& state, Vector3 gap) {
  const float distance = state.moveSpd.ToFloat() * float(Time::Delta());
  return gap.Normalized() * std::min(distance, gap.Length());
}

// The same for a bullet that also changes its height: horizontally at the bullet's speed, and vertically 60 % of the
// gap.
static Vector3 GlideStep(const EntityViewState& state, Vector3 gap) {
  const Vector3 horizontal = StepAlong(state, {gap.x, 0, gap.z});
  return {horizontal.x, closingShare * gap.y, horizontal.z};
}

Vector3 BulletBaseView::GapTo(const EntityViewState& state) const {
  return ToScene(state.position) - GetNode().WorldTransform().position;
}

void BulletBaseView::MoveAndSpin(Vector3 step, Vector3 axis) {
  constexpr float turn = 1;  // degree in a rendered frame
  Transform world = GetNode().WorldTransform();
  world.position = world.position + step;
  world.rotation = world.rotation * Quaternion::Around(axis, turn);
  GetNode().SetWorldTransform(world);
}

void ThrownBladeView::Fly(const EntityViewState& state) {
  const Vector3 gap = GapTo(state);
  const float share = gap.Length() < negligibleGap ? 1 : closingShare;
  const bool isAtHeightOfBullet = gap.y == 0;
  MoveAndSpin(isAtHeightOfBullet ? gap * share : GlideStep(state, gap), {0, 1, 0});
}

// The view jumps to its bullet. Only a gap that can't be seen is closed slowly.
void HeroRingView::Fly(const EntityViewState& state) {
  const Vector3 gap = GapTo(state);
  const float share = gap.Length() > negligibleGap ? 1 : 0.7f;
  Transform world = GetNode().WorldTransform();
  world.position = world.position + gap * share;
  GetNode().SetWorldTransform(world);
}

void TumblingBombView::Fly(const EntityViewState& state) { MoveAndSpin(GlideStep(state, GapTo(state)), {1, 0, 0}); }

void OrbSatelliteView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(std::move(entity));
  if (Node* const model = MakeModel(*child, BaseEntSelf->IDType)) model->local = {};
}

void OrbSatelliteView::Update() {
  const EntityViewState* const state = UpdateSelf ? EntityState() : nullptr;
  if (!state) return;
  if (state->moveSpd == 0) return SyncView();
  Transform world = GetNode().WorldTransform();
  const Vector3 gap = ToScene(state->position) - world.position;
  const bool isAtHeightOfBullet = gap.y == 0;
  if (isAtHeightOfBullet) {
    world.position = world.position + StepAlong(*state, gap);
  } else {
    constexpr float angularSpeed = 30;  // degrees a second
    const Vector3 center = HostPos->WorldTransform().position;
    const Quaternion turn = Quaternion::Around({0, 1, 0}, angularSpeed * float(Time::Delta()));
    world.position = center + turn * (world.position - center);
    world.rotation = turn * world.rotation;
  }
  const float shareOfTurn = state->rotateSpd.ToFloat() * 0.1f;  // in each rendered frame
  world.rotation = world.rotation.Lerp(ToScene(state->rotation), shareOfTurn);
  GetNode().SetWorldTransform(world);
}

// --- the class of each bullet's view

void RegisterBulletViews() {
  const std::string bullets = "Prefab/Bullet/";
  RegisterDefaultView<BulletBaseView>(bullets);
  RegisterLaserViews();

  constexpr int stickyBomb = 1010014, thrownBlade = 2000021, returningShot = 2000328;
  constexpr int saw = 1010017;  // goes on sawing where it has hit
  RegisterView<StickyTimeBombView>(bullets, stickyBomb);
  for (const int id : {2000000, 2000010, saw}) RegisterView<StickingBulletView>(bullets, id);
  RegisterView<ReturningShotView>(bullets, returningShot);
  RegisterView<ThrownBladeView>(bullets, thrownBlade);
  constexpr int bombsOfMonsters[] = {11000201, 13000501}, ringsAroundHeroes[] = {101001901, 2001105, 2001106};
  for (const int id : bombsOfMonsters) RegisterView<TumblingBombView>(bullets, id);
  for (const int id : ringsAroundHeroes) RegisterView<HeroRingView>(bullets, id);
  Assets::AddTemplate(bullets + "10210902", [](Node& root) {  // a ball that circles around a bigger one
    root.Add<OrbSatelliteView>();
    root.Child("HostPos").local.position = {0.5f, 0, 0};
  });
  Assets::AddTemplate("Meshs/", [](Node& root) {
    root.Add<MeshRenderer>();
    root.Add<TrailRenderer>();
  });
}
