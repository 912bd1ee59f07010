// A part of an entity: it shares the entity's transform and is driven by the entity's own calls.
#pragma once

#include "battle/forward.h"
#include "battle/world/rollback.h"

class BaseComponent : public Object, public IRollbackAble {
 public:
  BaseComponent() : Object(&worldLeftovers) {}

  virtual void CallAwake() {}
  virtual void CallStart() {}
  virtual void CallDestroy() {}
  virtual void BindEntity(BaseEntity& ent);
  virtual void UnBindEntity() { mEntity = nullptr; }  // the transform stays: who was unbound may still read it
  virtual void FrameTick() {}

  // --- nothing here calls these
  virtual void CallUpdate() {}

 protected:
  Ref<CustomTSTransform> transform;
  BaseEntity* mEntity = nullptr;  // owns this component
};
