// The bodies of entities: a physics object groups an entity's transform, collider and rigid body, and the world's
// physics manager tells the entity whom it touches and answers rays.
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

// Where an entity is. Setting a place acts at once, for rays of the same frame too.
class CustomTSTransform final : public LogicCompBase {
 public:
  TSVector Position() const { return _position; }
  void SetPosition(TSVector value);
  Rotation GetRotation() const { return _rotation; }
  void SetRotation(Rotation value);
  TSVector Scale() const { return _scale; }
  void SetScale(TSVector value) { _scale = value, _rescaled = true; }  // shapes follow with the next frame
  TSVector LossyScale() const { return _lossyScale; }

  TSVector Forward() const { return _rotation * TSVector::forward; }
  TSVector Right() const { return _rotation * TSVector::right; }
  TSVector Up() const { return _rotation * TSVector::up; }
  FP GetAngle() const;  // the heading of forward
  TSVector EulerAngles() const { return {0, GetAngle(), 0}; }
  void LookAt(TSVector target);
  void Rotate(TSVector eulerAngles);  // on its own axes
  void CopyFrom(const CustomTSTransform& other);
  void FrameTick() override;

  // --- nothing here calls these
  void Translate(TSVector v);  // along its own axes
  void RotateAround(TSVector point, TSVector axis, FP angle);

 private:
  friend LogicGo;
  Body* body = nullptr;  // goes with it, from its gameObject's AddBody to Destroy
  TSVector _position, _toBody;
  Rotation _rotation;  // the empty one turns nothing
  bool _rescaled = false;
  TSVector _scale = TSVector::one, _lossyScale = TSVector::one;
};

class CustomTSRigidBody : public LogicCompBase {
 public:
  bool isKinematic = false;  // moved by its entity alone; two such bodies never report each other
};

// The shape around the transform. A changed size counts at once.
class CustomTSCollider : public LogicCompBase {
 public:
  TSVector Center() const { return center; }
  void SetCenter(TSVector value);
  TSVector ScaledCenter() const;
  TSVector Low() const;  // of the box around it
  TSVector High() const;
  virtual FP Front() const = 0;  // how far it reaches ahead of its centre
  virtual void UpdateShape() = 0;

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
  FP Front() const override { return _size.z * 0.5_fp; }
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
  FP Front() const override { return _radius; }
  void UpdateShape() override;

 private:
  FP _radius, _length;  // not scaled
};

class CustomTSConeCollider : public CustomTSCapsuleCollider {  // no more than a capsule of the same height here
 public:
  void UpdateShape() override;
};

class LogicGo : public Object, public ContactListener {
 public:
  explicit LogicGo(int id) : Object(&worldLeftovers), ID(id) {}
  ~LogicGo() override;

  const int ID;  // of its entity
  int Layer() const { return layer; }
  void SetLayer(int value);
  void BindEntity(BaseEntity& ent) { EntBind = &ent; }
  BaseEntity* Entity() const { return EntBind.Get(); }  // none once that has ended, and for walls without one
  template <class T>
  T* EntityAs() const {
    return dynamic_cast<T*>(EntBind.Get());
  }

  void AddComponent(Ref<LogicCompBase> c);
  template <class T>
  T* GetComponent() const {
    for (const auto& c : mComs) {
      if (auto* found = dynamic_cast<T*>(c.Get())) return found;
    }
    return nullptr;
  }
  CustomTSTransform* Transform() const { return transform; }
  CustomTSCollider* Collider() const { return collider; }

  void AddBody(CustomPhysicsWorldManager& world);  // once: it touches and is touched from the next step on
  void Destroy();                                  // touches nobody any more
  bool IsInWorld() const { return bool(body); }

  // --- nothing here calls these
  void RemoveComponent(LogicCompBase& c);

 private:
  friend CustomPhysicsWorldManager;
  friend CustomTSCollider;
  friend CustomTSTransform;
  void OnContact(Body& own, Body& other, Contact contact) override;
  void Place();

  Weak<BaseEntity> EntBind;
  int layer = 0;
  std::vector<Ref<LogicCompBase>> mComs;
  CustomTSTransform* transform = nullptr;  // among mComs
  CustomTSCollider* collider = nullptr;
  Ref<Body> body;
  Weak<CustomPhysicsWorldManager> world;
};

// Whom a body touches. All of them stay until the frame is over.
struct CustomTSCollision {
  LogicGo* gameObject = nullptr;
  Body *own = nullptr, *other = nullptr;
  TouchPoint Contact() const { return own->TouchWith(*other); }  // on one's own surface
  BaseEntity* Entity() const { return gameObject->Entity(); }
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

  // The hits within a distance, nearest first, then by the age of the bodies. The mask has a bit for each layer.
  std::vector<CustomTSRaycastHit> RaycastAll(TSVector origin, TSVector direction, FP maxDistance, uint32_t layerMask,
                                             const BaseEntity* ignore = nullptr) const;
  std::optional<CustomTSRaycastHit> Raycast(TSVector origin, TSVector direction, FP maxDistance,
                                            uint32_t layerMask) const;

 private:
  friend LogicGo;
  Physics physics;
};
