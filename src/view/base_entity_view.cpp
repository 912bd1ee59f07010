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
  const EntityViewState* const state = EntityState();
  LastSyncPos = state ? state->position : BaseEntSelf->transform->Position();
  LastSyncRot = state ? state->rotation : BaseEntSelf->transform->GetRotation();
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
  if (!AutoDeleteView) GetNode().Destroy();  // others return to a pool, or are removed later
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
  const EntityViewState* const state = EntityState();
  if (!state) return;
  Transform world = GetNode().WorldTransform();
  world.position = ToScene(state->position);
  world.rotation = ToScene(state->rotation);
  GetNode().SetWorldTransform(world);
}

void BaseEntityView::Update() {
  if (!UpdateSelf || !BaseEntSelf) return;
  if (const EntityViewState* const state = EntityState()) Follow(*state, state->position);
}

void BaseEntityView::Follow(const EntityViewState& state, TSVector target) {
  const float logicFPS = LogicFPS.ToFloat();
  const Transform before = GetNode().WorldTransform();
  Transform world = before;
  const Vector3 end = ToScene(target), toEnd = end - world.position;
  const float distance = toEnd.Length();

  // A new target gives the view the speed with which it arrives one logic frame later, when the next target comes.
  const bool hasMoved = target.DistanceTo(LastSyncPos) > 0.0001_fp, hasTurned = state.rotation != LastSyncRot;
  if (hasMoved) TargetSimuSpeed = logicFPS * distance;
  if (hasMoved || hasTurned) FrameStartTime = Time::Now() - Time::Delta();  // so the turn begins in this frame
  LastSyncPos = target;
  LastSyncRot = state.rotation;

  const float step = TargetSimuSpeed * float(Time::Delta());
  world.position = step >= distance ? end : world.position + toEnd * (step / distance);

  // Turning and growing take one logic frame.
  const bool isTurning = FrameStartTime > 0.001;  // 0: the view neither turns nor grows
  const double elapsed = Time::Now() - FrameStartTime;
  const bool isDone = FP::FromFloat(float(elapsed)) >= LogicFrameDeltaFP;
  const float progress = logicFPS * float(elapsed);  // from 0 to 1
  if (isTurning && UpdateRotation) {
    const Quaternion rotation = ToScene(state.rotation);
    if (world.rotation != rotation) world.rotation = isDone ? rotation : world.rotation.Slerp(rotation, progress);
  }
  if (world != before) GetNode().SetWorldTransform(world);
  if (isTurning && UpdateScale) {
    Vector3& scale = GetNode().local.scale;
    scale = isDone ? ToScene(state.scale) : scale.Slerp(ToScene(state.scale), progress);
  }
  if (isDone) FrameStartTime = 0;
}

// --- entities that stick to others

void BaseEntityView::OnAddFollowEntity(BaseEntityView* follower) {
  if (follower) follower->OnAttachToEntity();
}

// Leaves the monster's view, which would take this one along when it is removed.
void BaseEntityView::OnLeaveFollowEntity() {
  constexpr bool keepWorld = true;  // the view stays where it is
  GetNode().SetParent(MarlGameViewMgr::Get().EffectPoolRoot(), keepWorld);
}

Node* BaseEntityView::FindChildRecursively(const Node& parent, std::string_view name) {
  if (Node* const found = parent.FindChild(name)) return found;
  for (const auto& child : parent.Children()) {
    if (Node* const found = FindChildRecursively(*child, name)) return found;
  }
  return nullptr;
}
