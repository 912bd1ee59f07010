// Doors and traps, which switch between two looks as the logic tells them.
#pragma once

#include "platform/engine/children.h"
#include "view/objects/object_view.h"

struct LMEvent_SetDoorState;

class CRoomObjGoodView10500 : public ObjectView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;

 protected:
  void Widen(Vector3 step);  // to the cells beside it

 private:
  void OnShow();
  bool SetDoorState(const LMEvent_SetDoorState& event);
  Child<Node> OpenParent{this, "OpenParent"}, CloseParent{this, "CloseParent"};  // what is shown in each state
  Child<Node> ObjOpen{this, "OpenParent/ObjOpen"}, ObjClose{this, "CloseParent/ObjClose"};
};
class CRoomObjGoodView10502 : public CRoomObjGoodView10500 {  // a wide one, along x
 public:
  void BindView(Ref<BaseEntity> entity) override;
};
class CRoomObjGoodView10503 : public CRoomObjGoodView10500 {  // along z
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
class CRoomObjGoodView10406 : public BaseEntityView {  // one that is always there
  Child<Node> TrapObj{this, "child/Trap"};
};
