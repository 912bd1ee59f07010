// The views of doors and traps. They have two looks, and the logic tells them which one to show.
#pragma once

#include "platform/engine/children.h"
#include "view/objects/object_view.h"

class RoomDoorView : public ObjectView {  // one cell wide
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;

 protected:
  void Widen(Vector3 stepToNextCell);  // repeats the models in the four cells beside the first one

 private:
  // Only one of these is visible. Each contains the model for its state.
  Child<Node> OpenParent{this, "OpenParent"}, CloseParent{this, "CloseParent"};
  Child<Node> ObjOpen{this, "OpenParent/ObjOpen"}, ObjClose{this, "CloseParent/ObjClose"};
};
using CRoomObjGoodView10500 = RoomDoorView;  // old name
class WideDoorAlongXView : public RoomDoorView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
};
using CRoomObjGoodView10502 = WideDoorAlongXView;  // old name
class WideDoorAlongZView : public RoomDoorView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
};
using CRoomObjGoodView10503 = WideDoorAlongZView;  // old name

class FloorSpikesView : public ObjectView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;

 private:
  Child<Node> TrapObj{this, "child/Trap"};  // visible while the spikes are out
};
using CRoomObjGoodView10400 = FloorSpikesView;  // old name
class MudPatchView : public BaseEntityView {
  Child<Node> TrapObj{this, "child/Trap"};  // always visible
};
using CRoomObjGoodView10406 = MudPatchView;  // old name
