// The base class of components: parts of an entity, such as its buffs or its weapons. The entity calls their steps:
// CallAwake, CallStart, FrameTick in each logic frame, and CallDestroy.
#pragma once

#include "battle/forward.h"
#include "battle/world/rollback.h"

class BaseComponent : public Object, public IRollbackAble {
 public:
  BaseComponent() : Object(&worldDeletionList) {}

  virtual void CallAwake() {}
  virtual void CallStart() {}
  virtual void CallDestroy() {}
  virtual void BindEntity(BaseEntity& ent);
  virtual void UnBindEntity() { mEntity = nullptr; }  // the component may still read the transform
  virtual void FrameTick() {}

  // --- nothing here calls these
  virtual void CallUpdate() {}

 protected:
  Ref<CustomTSTransform> transform;  // that of the entity
  BaseEntity* mEntity = nullptr;     // owns this component
};
