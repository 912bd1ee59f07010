// The box with the reward of a room.
#pragma once

#include "battle/objects/room_events.h"

struct TBoxItem;

class CRoomObjGoodEntity10800 : public RoomEvent {  // a box that opens once
 public:
  Row<TBoxItem> boxItem;
  void CallAwake() override;
  void TriggerOprate(Player& hero) override;

 protected:
  void SendShowTips(int64_t, bool) override {}  // the view would open it
};
