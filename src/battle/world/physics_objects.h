// The bodies of entities. A LogicGo is a body: it groups the entity's transform (its position), a collider (its shape)
// and a rigid body. CustomPhysicsWorldManager holds all of them. It tells entities what they touch, and casts rays.
#pragma once

#include <optional>
#include <vector>

#include "battle/world/base_entity.h"
#include "battle/world/layer_collisions.h"
#include "platform/physics.h"

class LogicCompBase : public BaseComponent {
 public:
  LogicGo* gameObject = nullptr;  // owns this component
};

// An entity's position, rotation and scale. A new position counts at once, also for rays in the same frame.
class CustomTSTransform final : public LogicCompBase {
 public:
  TSVector Position() const { return _position; }
  void SetPosition(TSVector value);
  Rotation GetRotation() const { return _rotation; }
  void SetRotation(Rotation value);
  TSVector Scale() const { return _scale; }
  void SetScale(TSVector value) { _scale = value, _isScaleNew = true; }  // the collider gets it in FrameTick()
  TSVector LossyScale() const { return _lossyScale; }                    // the scale that the collider has

  TSVector Forward() const { return _rotation * TSVector::forward; }
  TSVector Right() const { return _rotation * TSVector::right; }
  TSVector Up() const { return _rotation * TSVector::up; }
  FP GetAngle() const;  // the heading of Forward() in degrees: 0 is +z, 90 is +x
  TSVector EulerAngles() const { return {0, GetAngle(), 0}; }
  void LookAt(TSVector target);
  void Rotate(TSVector eulerAngles);  // on its own axes
  void CopyFrom(const CustomTSTransform& other);
  void FrameTick() override;

  // --- nothing here calls these
  void Translate(TSVector offset);  // along its own axes
  void RotateAround(TSVector point, TSVector axis, FP angle);

 private:
  friend LogicGo;
  Body* body = nullptr;  // moves with this transform. Set from LogicGo::AddBody() to Destroy()
  TSVector _position;
  TSVector _bodyOffset;      // from the position to the middle of the body
  Rotation _rotation;        // empty: turns nothing
  bool _isScaleNew = false;  // the collider doesn't have the scale yet
  TSVector _scale = TSVector::one, _lossyScale = TSVector::one;
};

class CustomTSRigidBody : public LogicCompBase {  // tells which contacts the body reports
 public:
  bool isKinematic = false;  // true: reports no contact with other kinematic bodies
};

// The shape of a body. A new size counts at once.
class CustomTSCollider : public LogicCompBase {
 public:
  TSVector Center() const { return center; }  // relative to the transform's position, and not scaled
  void SetCenter(TSVector value);
  TSVector ScaledCenter() const;
  TSVector BoundsMin() const;            // the lowest x, y and z of the shape, in the world
  TSVector BoundsMax() const;            // the highest
  virtual FP FrontDistance() const = 0;  // from the centre to the front
  virtual void UpdateShape() = 0;        // gives the size to the physics

 protected:
  Body* GetBody() const;
  TSVector LossyScale() const;

 private:
  TSVector center;
};

class CustomTSBoxCollider : public CustomTSCollider {
 public:
  TSVector Size() const { return _size; }
  void SetSize(TSVector value);
  FP FrontDistance() const override { return _size.z * 0.5_fp; }
  void UpdateShape() override;

 private:
  TSVector _size = TSVector::one;  // scaled with the transform
};

class CustomTSCapsuleCollider : public CustomTSCollider {
 public:
  FP Radius() const { return _radius; }
  FP Length() const { return _length; }
  void SetRadius(FP value);
  void SetLength(FP value);
  FP FrontDistance() const override { return _radius; }
  void UpdateShape() override;

 private:
  // The transform's scale doesn't change them.
  FP _radius;
  FP _length;  // without the two round ends
};

// In fact a capsule. Its length includes the two round ends.
class CustomTSConeCollider : public CustomTSCapsuleCollider {
 public:
  void UpdateShape() override;
};

// A body: what other entities touch and hit.
class LogicGo : public Object, public ContactListener {
 public:
  explicit LogicGo(int id) : Object(&worldDeletionList), ID(id) {}
  ~LogicGo() override;

  const int ID;  // the entity's run-time id
  int Layer() const { return layer; }
  void SetLayer(int value);
  void BindEntity(BaseEntity& ent) { owner = &ent; }
  BaseEntity* Entity() const { return owner.Get(); }  // null: BaseEntity::ReleaseRefs() was called, 10 s after its end
  template <class T>
  T* EntityAs() const {  // null: the entity is no T
    return dynamic_cast<T*>(owner.Get());
  }

  void AddComponent(Ref<LogicCompBase> component);
  template <class T>
  T* GetComponent() const {
    for (const auto& component : components) {
      if (auto* found = dynamic_cast<T*>(component.Get())) return found;
    }
    return nullptr;
  }
  CustomTSTransform* Transform() const { return transform; }
  CustomTSCollider* Collider() const { return collider; }

  void AddBody(CustomPhysicsWorldManager& world);  // from the next physics step on the body touches others
  void Destroy();                                  // from now on it touches nothing
  bool IsInWorld() const { return bool(body); }    // between AddBody() and Destroy()

  // --- nothing here calls these
  void RemoveComponent(LogicCompBase& component);

 private:
  friend CustomPhysicsWorldManager;
  friend CustomTSCollider;
  friend CustomTSTransform;
  void OnContact(Body& own, Body& other, Contact contact) override;
  void MoveBodyToTransform();

  Weak<BaseEntity> owner;
  int layer = 0;
  std::vector<Ref<LogicCompBase>> components;
  CustomTSTransform* transform = nullptr;  // in components
  CustomTSCollider* collider = nullptr;    // in components
  Ref<Body> body;
  Weak<CustomPhysicsWorldManager> world;
};

// What a body touches, for BaseEntity::OnCustomCollisionEnter() and so on. The pointers are valid until the frame ends.
struct CustomTSCollision {
  LogicGo* gameObject = nullptr;  // the body that is touched
  Body *own = nullptr, *other = nullptr;
  ContactPoint GetContactPoint() const { return own->GetContactPoint(*other); }  // on the surface of the own body
  BaseEntity* Entity() const { return gameObject->Entity(); }                    // the entity that is touched
  template <class T>
  T* EntityAs() const {
    return gameObject->EntityAs<T>();
  }
};

struct CustomTSRaycastHit {
  Ref<LogicGo> gameObject;
  TSVector point, normal;
  FP distance;
};

class CustomPhysicsWorldManager : public Object {
 public:
  explicit CustomPhysicsWorldManager(const CustomPhysicsConfig& config) {
    CustomLayerCollisionMatrix::SetConfig(config);
  }
  void UpdateStep() { physics.Step(); }

  // All bodies that the ray hits, the nearest first, and of two at the same distance the older one. The mask has a bit
  // for each layer, see LayerMask(). The ray passes through the body of `ignore`.
  std::vector<CustomTSRaycastHit> RaycastAll(TSVector origin, TSVector direction, FP maxDistance, uint32_t layerMask,
                                             const BaseEntity* ignore = nullptr) const;
  // Only the nearest. Empty: nothing is hit.
  std::optional<CustomTSRaycastHit> Raycast(TSVector origin, TSVector direction, FP maxDistance,
                                            uint32_t layerMask) const;
  // True: a ray along this line hits nothing. False: there is a body near it, which the ray may hit or not.
  bool IsNothingNear(TSVector from, TSVector to, uint32_t layerMask) const {
    return physics.FindNearLine(from, to, layerMask).empty();
  }

 private:
  friend LogicGo;
  Physics physics;
};
