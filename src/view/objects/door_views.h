// The views of doors and traps. They have two looks, and the logic tells them which one to show.
#pragma once

#include "platform/engine/children.h"
#include "view/objects/object_view.h"

struct LMEvent_SetDoorState;

class CRoomObjGoodView10500 : public ObjectView {  // a door, one cell wide
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;

 protected:
  void Widen(Vector3 stepToNextCell);  // repeats the models in the four cells beside the first one

 private:
  void OnShow();  // adds the models
  bool SetDoorState(const LMEvent_SetDoorState& event);
  Child<Node> OpenParent{this, "OpenParent"}, CloseParent{this, "CloseParent"};  // what is shown in each state
  Child<Node> ObjOpen{this, "OpenParent/ObjOpen"}, ObjClose{this, "CloseParent/ObjClose"};
};
class CRoomObjGoodView10502 : public CRoomObjGoodView10500 {  // a wide door, along x
 public:
  void BindView(Ref<BaseEntity> entity) override;
};
class CRoomObjGoodView10503 : public CRoomObjGoodView10500 {  // a wide door, along z
 public:
  void BindView(Ref<BaseEntity> entity) override;
};

class CRoomObjGoodView10400 : public ObjectView {  // a trap whose spikes come and go
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;

 private:
  Child<Node> TrapObj{this, "child/Trap"};
};
class CRoomObjGoodView10406 : public BaseEntityView {  // a trap that is always visible
  Child<Node> TrapObj{this, "child/Trap"};
};
