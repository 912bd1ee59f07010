#include "view/base_entity_view.h"

#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "platform/engine/engine.h"
#include "shell/events/views.h"
#include "shell/post.h"
#include "view/animator_view.h"
#include "view/marl_game_view_mgr.h"
#include "view/to_scene.h"

// --- binding

void BaseEntityView::BindView(Ref<BaseEntity> entity) {
  OnBaseBindView(std::move(entity));
  NotifyBound();
}

void BaseEntityView::OnBaseBindView(Ref<BaseEntity> entity) {
  EntID = entity->ID;
  BaseEntSelf = std::move(entity);
  // An entity that isn't in the table can't move, or has ended. So its own place can be read here.
  const EntityViewState* const shown = EntityState();
  LastSyncPos = shown ? shown->position : BaseEntSelf->transform->Position();
  LastSyncRot = shown ? shown->rotation : BaseEntSelf->transform->GetRotation();
  if (!SetAwakePos) return;
  Transform world = GetNode().WorldTransform();
  world.position = ToScene(LastSyncPos);
  world.rotation = ToScene(LastSyncRot);
  GetNode().SetWorldTransform(world);
}

void BaseEntityView::NotifyBound() {
  X2LBridge::Post(MLEvent_EntityOnBind{.Entity = BaseEntSelf, .View = Ref<BaseEntityView>(this)});
}

void BaseEntityView::UnbindView() {
  BaseEntSelf = nullptr;
  EntID = 0;
  if (!AutoDeleteView) GetNode().Destroy();
}

void BaseEntityView::OnCache() {
  BaseEntSelf = nullptr;
  EntID = 0;
  static_cast<ViewSettings&>(*this) = initialSettings;
  StopRoutines();
  if (auto* const animator = GetNode().Get<MarlAnimatorView>()) animator->Reset();
}

const EntityViewState* BaseEntityView::EntityState() const {
  return MarlGameViewMgr::Get().Entities().Find(EntID, tableIndex);
}

// --- places

void BaseEntityView::SyncView() {
  if (!BaseEntSelf) return;
  const EntityViewState* const shown = EntityState();
  if (!shown) return;
  Transform world = GetNode().WorldTransform();
  world.position = ToScene(shown->position);
  world.rotation = ToScene(shown->rotation);
  GetNode().SetWorldTransform(world);
}

void BaseEntityView::Update() {
  if (!UpdateSelf || !BaseEntSelf) return;
  if (const EntityViewState* const shown = EntityState()) Follow(*shown, shown->position);
}

// Moves at an even speed, with which the view arrives when the logic computes the next place.
void BaseEntityView::Follow(const EntityViewState& shown, TSVector target) {
  const float logicFPS = LogicFPS.ToFloat();
  const Transform before = GetNode().WorldTransform();
  Transform world = before;
  const Vector3 end = ToScene(target), gap = end - world.position;
  const float left = gap.Length();
  if (target != LastSyncPos && target.DistanceTo(LastSyncPos) > 0.0001_fp) {
    TargetSimuSpeed = logicFPS * left;
    FrameStartTime = Time::Now() - Time::Delta();
  }
  if (shown.rotation != LastSyncRot) FrameStartTime = Time::Now() - Time::Delta();
  LastSyncPos = target;
  LastSyncRot = shown.rotation;
  const float step = TargetSimuSpeed * float(Time::Delta());
  world.position = step >= left ? end : world.position + gap * (step / left);

  // Turning and growing take one logic frame.
  const double passed = Time::Now() - FrameStartTime;
  const bool turns = FrameStartTime > 0.001, done = FP::FromFloat(float(passed)) >= LogicFrameDeltaFP;
  const float share = logicFPS * float(passed);
  if (turns && UpdateRotation) {
    const Quaternion rotation = ToScene(shown.rotation);
    if (world.rotation != rotation) world.rotation = done ? rotation : world.rotation.Slerp(rotation, share);
  }
  if (world != before) GetNode().SetWorldTransform(world);
  if (turns && UpdateScale) {
    Vector3& scale = GetNode().local.scale;
    scale = done ? ToScene(shown.scale) : scale.Slerp(ToScene(shown.scale), share);
  }
  if (done) FrameStartTime = 0;
}

// --- entities that stick to others

void BaseEntityView::OnAddFollowEntity(BaseEntityView* follower) {
  if (follower) follower->OnAttachToEntity();
}

void BaseEntityView::OnLeaveFollowEntity() { GetNode().SetParent(MarlGameViewMgr::Get().EffectPoolRoot(), true); }

Node* BaseEntityView::FindChildRecursively(const Node& parent, std::string_view name) {
  if (Node* const found = parent.FindChild(name)) return found;
  for (const auto& child : parent.Children()) {
    if (Node* const found = FindChildRecursively(*child, name)) return found;
  }
  return nullptr;
}
