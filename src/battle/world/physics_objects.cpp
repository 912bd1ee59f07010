/*
 * Keeps a physics body in step with the components of its LogicGo. Position and rotation reach the
 * body at once through the transform, and sizes through the collider's UpdateShape(). A new scale
 * waits for FrameTick(), which renews shape and offset together. AddBody() builds the body from
 * what the components hold at that moment, so collider and rigid body have to be added before it.
 * In the other direction, OnContact() hands contacts to the owning entity, and RaycastAll() turns
 * the bodies that were hit back into LogicGos.
 */
#include "battle/world/physics_objects.h"

#include <algorithm>

#include "battle/entity/entity.h"
#include "battle/world/base_entity.h"
#include "battle/world/math_utils.h"
#include "platform/failure.h"

// --- transform

void CustomTSTransform::SetPosition(TSVector value) {
  _position = value;
  if (body) body->SetPosition(value + _bodyOffset);
}

void CustomTSTransform::SetRotation(Rotation value) {
  _rotation = value;
  if (body) body->SetRotation(value);
}

FP CustomTSTransform::GetAngle() const { return MathUtils::getAngle(Forward()); }

void CustomTSTransform::LookAt(TSVector target) { SetRotation(Rotation::Facing(target - _position, _rotation)); }

void CustomTSTransform::Translate(TSVector offset) { SetPosition(_position + _rotation * offset); }

void CustomTSTransform::Rotate(TSVector eulerAngles) {
  // The new turn stands on the right, so it is about the entity's own axes. RotateAround() has it
  // on the left, for an axis of the world.
  SetRotation(_rotation * Rotation::Euler(eulerAngles.x, eulerAngles.y, eulerAngles.z));
}

void CustomTSTransform::RotateAround(TSVector point, TSVector axis, FP angle) {
  const Rotation turn = Rotation::Around(axis, angle);
  // Turns the arm from the point to the position. Half a turn about y around (1, 0, 0) takes (3,
  // 0, 0) to (-1, 0, 0).
  SetPosition(point + turn * (_position - point));
  SetRotation(turn * _rotation);
}

void CustomTSTransform::CopyFrom(const CustomTSTransform& other) {
  SetPosition(other._position);
  SetRotation(other._rotation);
  SetScale(other._scale);
}

void CustomTSTransform::FrameTick() {
  if (!_isScaleNew) return;
  _isScaleNew = false;
  // Has to come before UpdateShape() and MoveBodyToTransform(), which both read it through the
  // collider. With a centre at y = 1 and a new scale of 2, the body's offset becomes 2.
  _lossyScale = _scale;
  if (gameObject && gameObject->collider) {
    gameObject->collider->UpdateShape();
    gameObject->MoveBodyToTransform();
  }
}

// --- colliders

Body* CustomTSCollider::GetBody() const { return gameObject ? gameObject->body.Get() : nullptr; }

TSVector CustomTSCollider::LossyScale() const {
  return gameObject && gameObject->transform ? gameObject->transform->LossyScale() : TSVector::one;
}

TSVector CustomTSCollider::ScaledCenter() const { return center.ScaledBy(LossyScale()); }

void CustomTSCollider::SetCenter(TSVector value) {
  center = value;
  if (gameObject) gameObject->MoveBodyToTransform();
}

// Without a body both bounds are the bare centre, so the box has no size.
TSVector CustomTSCollider::BoundsMin() const { return GetBody() ? GetBody()->BoundsMin() : center; }
TSVector CustomTSCollider::BoundsMax() const { return GetBody() ? GetBody()->BoundsMax() : center; }

void CustomTSBoxCollider::SetSize(TSVector value) {
  _size = value;
  UpdateShape();
}

void CustomTSBoxCollider::UpdateShape() {
  // Before AddBody() the size is only stored. AddBody() calls this again once there is a body.
  if (Body* const body = GetBody()) body->SetBox(_size.ScaledBy(LossyScale()));
}

void CustomTSCapsuleCollider::SetRadius(FP value) {
  _radius = value;
  UpdateShape();
}

void CustomTSCapsuleCollider::SetLength(FP value) {
  _length = value;
  UpdateShape();
}

void CustomTSCapsuleCollider::UpdateShape() {
  if (Body* const body = GetBody()) body->SetCapsule(_length, _radius);
}

// In fact a capsule. The length of a cone includes the two round ends, and that of a capsule does not.
void CustomTSConeCollider::UpdateShape() {
  // Length 5 and radius 1 give a middle part of 3. If the length is below two radii, the middle
  // part is 0 and a ball remains.
  if (Body* const body = GetBody()) body->SetCapsule(Max(Length() - Radius() * 2, 0), Radius());
}

// --- bodies

LogicGo::~LogicGo() { Destroy(); }

void LogicGo::SetLayer(int value) {
  layer = value;
  if (!body) return;
  body->layer = value;
  const auto* const living = EntityAs<::Entity>();
  // The :: is needed, since inside LogicGo the plain name means the method Entity(). An owner that
  // isn't a living entity is no ghost.
  body->isGhost = living && living->IsGhost();
}

void LogicGo::AddComponent(Ref<LogicCompBase> component) {
  component->gameObject = this;
  if (auto* const newTransform = dynamic_cast<CustomTSTransform*>(component.Get())) {
    transform = newTransform;
    // Null before AddBody(), which sets it later. For a transform taken over from another LogicGo,
    // this also cuts the link to the old body.
    transform->body = body.Get();
  }
  if (auto* const newCollider = dynamic_cast<CustomTSCollider*>(component.Get())) collider = newCollider;
  components.push_back(std::move(component));
}

void LogicGo::RemoveComponent(LogicCompBase& component) {
  const auto found = std::ranges::find_if(components, [&](const auto& other) { return other.Get() == &component; });
  if (found == components.end()) return;
  component.gameObject = nullptr;
  if (&component == transform) {
    transform->body = nullptr;
    transform = nullptr;
  }
  if (&component == collider) collider = nullptr;
  // Comes last, since it may free the component that the lines above still use.
  components.erase(found);
}

void LogicGo::AddBody(CustomPhysicsWorldManager& manager) {
  // A second call changes nothing, and without a collider there is no shape to make a body from.
  if (body || !collider) return;
  const auto* rigidBody = GetComponent<CustomTSRigidBody>();
  const bool isFixed = !rigidBody || rigidBody->isKinematic;  // two fixed bodies report no contact
  body = Make<Body>(this, layer, isFixed);
  world = &manager;
  collider->UpdateShape();
  if (transform) {
    transform->body = body.Get();
    body->SetRotation(transform->GetRotation());
  }
  MoveBodyToTransform();
  // The physics gets the body only when its shape, rotation and position are set.
  manager.physics.Add(*body);
}

void LogicGo::MoveBodyToTransform() {
  if (!body || !transform || !collider) return;
  transform->_bodyOffset = collider->ScaledCenter();
  // The position stays the same, but setting it again applies the new offset to the body.
  transform->SetPosition(transform->Position());  // moves the body along
}

void LogicGo::Destroy() {
  // Must happen while the body still exists. A repeated call, as from the destructor, finds no
  // body and no components, and does nothing.
  if (body && world) world->physics.Remove(*body);
  for (const auto& component : components) {
    if (component->gameObject != this) continue;  // the entity has a new body, which has taken over the transform
    if (component.Get() == transform) transform->body = nullptr;
    component->gameObject = nullptr;
  }
  body = nullptr;
  transform = nullptr;
  collider = nullptr;
  components.clear();
}

void LogicGo::OnContact(Body& own, Body& other, Contact contact) {
  BaseEntity* const entity = owner.Get();
  auto* const touched = static_cast<LogicGo*>(other.listener);  // AddBody() makes all bodies of this physics
  if (!entity || !touched) return;
  const CustomTSCollision collision{.gameObject = touched, .own = &own, .other = &other};
  // A failure in one entity's handler is reported and ends here, so it doesn't break off the
  // physics step that called this.
  try {
    switch (contact) {
      case Contact::Enter: return entity->OnCustomCollisionEnter(collision);
      case Contact::Stay: return entity->OnCustomCollisionStay(collision);
      case Contact::Exit: return entity->OnCustomCollisionExit(collision);
    }
  } catch (...) { ReportFailure("contact"); }
}

// --- rays

std::vector<CustomTSRaycastHit> CustomPhysicsWorldManager::RaycastAll(TSVector origin, TSVector direction,
                                                                      FP maxDistance, uint32_t layerMask,
                                                                      const BaseEntity* ignore) const {
  const LogicGo* const ignoredGo = ignore ? ignore->Body() : nullptr;
  const Body* const ignoredBody = ignoredGo ? ignoredGo->body.Get() : nullptr;
  std::vector<CustomTSRaycastHit> hits;
  for (const RayHit& hit : physics.CastRay(origin, direction, maxDistance, layerMask, ignoredBody)) {
    // Holds a reference, so the LogicGo outlives its removal from the world while the caller works
    // through the hits.
    hits.push_back({.gameObject = Ref<LogicGo>(static_cast<LogicGo*>(hit.body->listener)),
                    .point = hit.point,
                    .normal = hit.normal,
                    .distance = hit.distance});
  }
  return hits;
}

std::optional<CustomTSRaycastHit> CustomPhysicsWorldManager::Raycast(TSVector origin, TSVector direction,
                                                                     FP maxDistance, uint32_t layerMask) const {
  const auto hits = RaycastAll(origin, direction, maxDistance, layerMask);
  if (hits.empty()) return {};
  // Relies on the hits being sorted with the nearest first.
  return hits.front();
}
