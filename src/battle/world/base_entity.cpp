/*
 * Carries an entity from the binding of its components and body through its ticks to its end. A
 * removal request marks the stage, and the next FrameTick() acts on it after the transform and the
 * components have ticked. DisposeAll() then releases the view, the body and the followers, and
 * last tells the components. Work that needs a view goes through OnceViewIsBound(), which queues
 * it until OnBindView() runs the queue.
 */
#include "battle/world/base_entity.h"

#include <algorithm>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/world/game_mgr.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "platform/failure.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

BaseEntity::BaseEntity() : Object(&worldDeletionList), transform(Make<CustomTSTransform>()) {}
BaseEntity::~BaseEntity() = default;

// Disposal is final: once the stage is Disposed, neither value changes it, so a late
// CancelRemoval() can't bring the entity back.
void BaseEntity::SetIsDeleate(bool value) {
  if (!IsDisposed()) stage = value ? Stage::Removing : Stage::Active;
}

TSVector BaseEntity::Position() const { return transform->Position(); }
void BaseEntity::SetPosition(TSVector position) { transform->SetPosition(position); }

std::string BaseEntity::ToString() const { return std::to_string(IDType) + " #" + std::to_string(ID); }

// --- life

void BaseEntity::CallAwake() {
  // Set before the components awake, so that they find the world through their entity.
  mWorldMgr = WorldMgr::Get();
  CallComponents(&BaseComponent::CallAwake);
}
void BaseEntity::CallStart() { CallComponents(&BaseComponent::CallStart); }
void BaseEntity::CallUpdate() { CallComponents(&BaseComponent::CallUpdate); }
void BaseEntity::CallDestroy() { CallComponents(&BaseComponent::CallDestroy); }

// Because of the copy, a component that is added during the step doesn't get this step from here,
// and one that is removed meanwhile still gets it.
void BaseEntity::CallComponents(void (BaseComponent::*step)()) {
  const auto current = components;  // a copy: a component may add others
  for (const auto& component : current) ((*component).*step)();
}

void BaseEntity::FrameTick() {
  if (IsDisposed()) return;
  transform->FrameTick();
  // By index, since a tick may add and remove components. The Ref keeps the component in memory during its own tick.
  for (std::size_t i = 0; i < components.size(); ++i) Ref(components[i])->FrameTick();
  // If a component has already called DisposeAll() in its tick, the stage is Disposed by now and
  // the entity isn't ended a second time.
  if (stage == Stage::Removing) DisposeAll();
}

void BaseEntity::DisposeAll() {
  const Ref<BaseEntity> keep(this);  // the world's lists may have the last reference
  // A dead hero stays in the world's lists (StaysListed), since AllPlayerIsDead() counts him.
  if (mWorldMgr && !StaysListed()) mWorldMgr->RemoveEntity(*this);
  Dispose();
  // The second call can also be nested. If A and B follow each other, A's Dispose() ends B, which
  // calls A's DisposeAll() again. That inner call finishes A, and the outer one stops here, so
  // CallDestroy() runs once.
  if (IsDisposed()) return;  // this is a second call
  SetDisposed();
  CallDestroy();
}

void BaseEntity::SetDisposed() {
  if (IsDisposed()) return;
  // The stage changes before the world is told, so IsDisposed() is already true inside
  // OnDisposed().
  stage = Stage::Disposed;
  if (mWorldMgr) mWorldMgr->OnDisposed(*this);
}

void BaseEntity::Dispose() {
  DisposeCustom();
  DisposeLogicGo();
  OnDispose();
}

void BaseEntity::DisposeCustom() {
  if (isViewReleased) return;
  isViewReleased = true;
  // If no view is bound yet, this waits in the queue, and a view that arrives after the end is
  // unbound at once. The message is built before ClearView(), which sets BaseEntView to null.
  OnceViewIsBound([this] {
    X2MBridge::Post(LMEvent_UnBindView{.EntityID = ID, .TypeEntity = TypeEntity, .BaseEntView = BaseEntView});
    ClearView();
  });
}

void BaseEntity::DisposeLogicGo() {
  if (GoLogic) GoLogic->Destroy();
}

void BaseEntity::OnDispose() { DisposeFollowEntities(); }

void BaseEntity::ReleaseRefs() {
  followers.clear();
  components.clear();
  End();  // empties each Weak that refers to this entity
}

void BaseEntity::DispatchCollision(std::string_view eventKey, const CustomTSCollision& col) const {
  if (GameMgr::HasHandlers(eventKey)) GameMgr::DispatchEvent(eventKey, ID, {col.gameObject});
}

// --- components and body

void BaseEntity::OnBindComps() { components.clear(); }

// The component is in the list before BindEntity() runs, so others that it registers there are
// ticked after it.
void BaseEntity::RegisterComp(Ref<BaseComponent> com) {
  components.push_back(com);
  com->BindEntity(*this);
}

void BaseEntity::UnRegisterComp(BaseComponent& com) {
  // The list may hold the last reference to com, which is still needed while it is unbound and
  // erased.
  const Ref<BaseComponent> keep(&com);
  com.UnBindEntity();
  std::erase(components, keep);
}

void BaseEntity::OnBindPhysics(int id) {
  constexpr FP length = 3, radius = 0.5_fp;
  OnCreatePhxCapsule(id, length, radius);
}

namespace {

enum class BodyType { Normal, Kinematic };  // two kinematic bodies report no contact

// Gives the entity a body, and puts it into the physics.
void BuildBody(BaseEntity& entity, int id, Ref<CustomTSCollider> collider, TSVector center,
               BodyType type = BodyType::Normal) {
  entity.GoLogic = Make<LogicGo>(id);
  entity.GoLogic->BindEntity(entity);
  collider->SetCenter(center);
  const auto rigidBody = Make<CustomTSRigidBody>();
  rigidBody->isKinematic = type == BodyType::Kinematic;
  // The body gets the entity's own transform object, so both share one position.
  entity.GoLogic->AddComponent(entity.transform);
  entity.GoLogic->AddComponent(rigidBody);
  entity.GoLogic->AddComponent(collider);
  // Comes last, when the body has all its parts. Without a world the body exists but is in no
  // physics.
  if (WorldMgr* const world = WorldMgr::Get()) entity.GoLogic->AddBody(world->PhysicsMgr());
}

}  // namespace

void BaseEntity::OnCreatePhxCapsule(int id, FP length, FP radius, TSVector center) {
  const auto collider = Make<CustomTSCapsuleCollider>();
  collider->SetRadius(radius);
  collider->SetLength(length);
  BuildBody(*this, id, collider, center);
}

static Ref<CustomTSCollider> MakeBoxCollider(TSVector size) {
  const auto collider = Make<CustomTSBoxCollider>();
  collider->SetSize(size);
  return collider;
}
void BaseEntity::OnCreatePhxBox(int id, TSVector size, TSVector center) {
  BuildBody(*this, id, MakeBoxCollider(size), center);
}
void BaseEntity::CreateKinematicBox(int id, TSVector size, TSVector center) {
  BuildBody(*this, id, MakeBoxCollider(size), center, BodyType::Kinematic);
}

void BaseEntity::OnCreatephxCone(int id, FP height, FP radius, bool isKinematic) {
  const auto collider = Make<CustomTSConeCollider>();
  collider->SetRadius(radius);
  collider->SetLength(height);
  BuildBody(*this, id, collider, {}, isKinematic ? BodyType::Kinematic : BodyType::Normal);
}

// --- view

void BaseEntity::OnBindView() {
  // Set before the queue runs: an action that calls OnceViewIsBound() again has its new action run
  // at once instead of being queued.
  mViewBinded = true;
  RunActionsForView();
}

void BaseEntity::RunActionsForView() {
  const auto actions = std::exchange(actionsForView, {});  // each is called only once
  for (const auto& action : actions) {
    // A failing action is reported and the rest still run. An action that runs directly in
    // OnceViewIsBound() passes its exception to the caller.
    try {
      action();
    } catch (...) { ReportFailure("view action"); }
  }
}

void BaseEntity::OnceViewIsBound(std::function<void()> action) {
  if (mViewBinded) {
    action();
  } else {
    actionsForView.push_back(std::move(action));
  }
}

void BaseEntity::SetActive(bool bActive) {
  IsActive = bActive;
  // BaseEntView is read when the action runs, since it may still be null now. Queued calls run in
  // order, so the last one decides.
  OnceViewIsBound([this, bActive] { X2MBridge::Post(LMEvent_ViewSetActive{.View = BaseEntView, .Active = bActive}); });
}

void BaseEntity::SetScale(FP scale) {
  OnSetScaleBefore(scale);
  OnceViewIsBound([this, scale] {
    X2MBridge::Post(LMEvent_ViewSetScale{.View = BaseEntView, .Scale = scale});
    OnSetScale(scale);
  });
}

void BaseEntity::SetScale(TSVector scale) {
  OnceViewIsBound([this, scale] {
    X2MBridge::Post(LMEvent_ViewSetScale{.View = BaseEntView, .ScaleVec = scale, .useVector = true});
    OnSetScaleVec(scale);
  });
}

void BaseEntity::SetHide(bool bHide, bool andBody) {
  if (!GoLogic || !GoLogic->IsInWorld()) return;
  if (bHide == isHidden) return;  // a second SetHide(true) would overwrite layerBeforeHiding
  isHidden = bHide;
  // Saved even if andBody is false, so that a later SetHide(false) with the default andBody puts
  // back the right layer.
  if (bHide) layerBeforeHiding = GoLogic->Layer();
  if (andBody) GoLogic->SetLayer(bHide ? CLayerMgr::Hide : layerBeforeHiding);
  SetActive(!bHide);
}

void BaseEntity::SyncViewPos() {
  if (mWorldMgr) mWorldMgr->ViewUpdates.SetChanged();  // views read the new position from there
  X2MBridge::SendSyncPos(BaseEntView);
}

// --- followers

void BaseEntity::AddFollowEntity(BaseEntity& follower) {
  followers.push_back(Ref<BaseEntity>(&follower));
  if (auto* const bullet = dynamic_cast<BulletBaseEntity*>(&follower)) bullet->AttachToTarget(*this);
  OnAddFollowEntity(follower);
  TimerSystem* const timers = TimerSystem::Get();
  if (DelayDisposeTime <= 0 || !timers) return;  // 0: followers end with this entity
  // The delay is read now, so a later change of DelayDisposeTime doesn't affect this follower. The
  // Refs keep both entities in memory until the timer has run.
  timers->AddDelayToTrrgger(
      [host = Ref<BaseEntity>(this), follower = Ref<BaseEntity>(&follower)](FP) {
        if (host->IsRemoved()) return;  // then the follower ends or stays as EndWithHost says
        const auto found = std::ranges::find(host->followers, follower);
        if (found == host->followers.end()) return;  // it follows no more
        host->followers.erase(found);
        follower->DisposeAll();
      },
      DelayDisposeTime);
}

void BaseEntity::OnAddFollowEntity(BaseEntity& follower) {
  X2MBridge::Post(LMEvent_AddFollowEntity{.ViewFollow = follower.BaseEntView, .ViewRoot = BaseEntView});
}

// Only ends the following. The follower lives on, and its pending timer finds it gone from the
// list and does nothing.
void BaseEntity::RemoveFollowEntity(BaseEntity& follower) {
  std::erase(followers, Ref<BaseEntity>(&follower));
  OnRemoveFollowEntity(follower);
}

void BaseEntity::DisposeFollowEntities() {
  const auto former = std::exchange(followers, {});  // emptied first: two entities may follow each other
  // Last added, first ended: with three followers i is 2, 1, 0, and with none the body never runs.
  // Those without EndWithHost are just forgotten.
  for (std::size_t i = former.size(); i-- > 0;) {
    if (former[i]->EndWithHost) former[i]->DisposeAll();
  }
}

// With Forward() (0, 0, 1), a target at the offset (3, 0, 2) gives 2 and is in front, while (3, 0,
// -2) gives -2 and isn't. Exactly sideways gives 0, which is false.
bool IsFaceFront(const BaseEntity* entity, const BaseEntity* target) {
  return entity && target && entity->transform->Forward().Dot(target->Position() - entity->Position()) > 0;
}
