/*
 * Switches doors and floor spikes between two looks when the logic reports a change. BindView()
 * subscribes to one kind of event, and for doors also adds the models of the current theme.
 * HandleEvent() then compares the entity's id and shows or hides nodes. The wide doors run the
 * same binding first, because they copy the models that it adds.
 */
#include "view/objects/door_views.h"

#include "battle/objects/walls_and_doors.h"
#include "platform/text.h"
#include "shell/events/views.h"
#include "view/marl_game_view_mgr.h"

// --- doors

void RoomDoorView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(std::move(entity));
  Listen({LMEvent_SetDoorState::Key});
  const int theme = MarlGameViewMgr::Get().ThemeID;
  AddObject(Format("Prefab/Map/Door/{0}/DoorOpen", theme), *ObjOpen);
  AddObject(Format("Prefab/Map/Door/{0}/DoorClose", theme), *ObjClose);
  // A door looks open until an event says otherwise.
  CloseParent->SetActive(false);
}

void RoomDoorView::Widen(Vector3 stepToNextCell) {
  constexpr int width = 5;  // cells
  const auto repeat = [&](const Node& model, Node* parent) {
    // World coordinates keep the step along the world's axis, however the door is turned. From x =
    // 3 with a step of 1, the copies stand at 4, 5, 6 and 7.
    Transform world = model.WorldTransform();
    for (int i = 1; i < width; ++i) {
      world.position = world.position + stepToNextCell;
      model.Clone(parent).SetWorldTransform(world);
    }
  };
  // The copies go below the parents that HandleEvent() switches, so they appear and vanish with
  // the first model.
  repeat(*ObjOpen, OpenParent.Get());
  repeat(*ObjClose, CloseParent.Get());
}

bool RoomDoorView::HandleEvent(BaseEvent& event) {
  if (event.EventKey() != LMEvent_SetDoorState::Key) return eventPassedOn;
  const auto& change = event.As<LMEvent_SetDoorState>();
  if (!change.entity || change.entity->ID != EntID) return eventPassedOn;
  OpenParent->SetActive(change.DoorState == EDoorState::eOpen);
  CloseParent->SetActive(change.DoorState == EDoorState::eClose);
  return eventConsumed;
}

void WideDoorAlongXView::BindView(Ref<BaseEntity> entity) {
  RoomDoorView::BindView(std::move(entity));
  Widen({1, 0, 0});
}

void WideDoorAlongZView::BindView(Ref<BaseEntity> entity) {
  RoomDoorView::BindView(std::move(entity));
  Widen({0, 0, 1});
}

// --- spikes

void FloorSpikesView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(std::move(entity));
  Listen({LMEvent_Map_ChangeTrapState::Key});
}

bool FloorSpikesView::HandleEvent(BaseEvent& event) {
  if (event.EventKey() != LMEvent_Map_ChangeTrapState::Key) return eventPassedOn;
  const auto& change = event.As<LMEvent_Map_ChangeTrapState>();
  // A change of another trap is passed on, for that trap's own view.
  if (!change.Entity || change.Entity->ID != EntID) return eventPassedOn;
  TrapObj->SetActive(change.bTrap);
  return eventConsumed;
}
