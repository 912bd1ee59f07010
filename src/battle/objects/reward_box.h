#pragma once

#include "battle/objects/room_events.h"

struct TBoxItem;

class CRoomObjGoodEntity10800 : public RoomEventObject {  // a box: a press opens it, it scatters its goods, and is gone
 public:
  Row<TBoxItem> boxItem;  // what is in it. null: the tables have no such box, and nobody can open it
  void CallAwake() override;
  void TriggerOprate(Player& hero) override;

 protected:
  void SendShowTips(int64_t, bool) override {}  // sends nothing: the view plays the opening at any such event
};
