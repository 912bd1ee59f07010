// The views of doors and traps. They have two looks, and the logic tells them which one to show.
#pragma once

#include "platform/engine/children.h"
#include "view/objects/object_view.h"

struct LMEvent_SetDoorState;

class RoomDoorView : public ObjectView {  // a door, one cell wide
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
using CRoomObjGoodView10500 = RoomDoorView;       // its name in the game
class WideDoorAlongXView : public RoomDoorView {  // a wide door, along x
 public:
  void BindView(Ref<BaseEntity> entity) override;
};
using CRoomObjGoodView10502 = WideDoorAlongXView;  // its name in the game
class WideDoorAlongZView : public RoomDoorView {   // a wide door, along z
 public:
  void BindView(Ref<BaseEntity> entity) override;
};
using CRoomObjGoodView10503 = WideDoorAlongZView;  // its name in the game

class FloorSpikesView : public ObjectView {  // a trap whose spikes come and go
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;

 private:
  Child<Node> TrapObj{this, "child/Trap"};
};
using CRoomObjGoodView10400 = FloorSpikesView;  // its name in the game
class MudPatchView : public BaseEntityView {    // a trap that is always visible
  Child<Node> TrapObj{this, "child/Trap"};
};
using CRoomObjGoodView10406 = MudPatchView;  // its name in the game
