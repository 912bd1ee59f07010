#pragma once

#include "battle/objects/room_events.h"
#include "config/row.h"

struct TBoxItem;

class RewardBox : public RoomEventObject {  // a press opens it: its goods fly out, and the box disappears
 public:
  Row<TBoxItem> boxItem;  // its content; null: the tables have no such box, and nobody can open it
  void CallAwake() override;
  void TriggerOprate(Player& hero) override;

 protected:
  bool ServesEveryHero() const override { return true; }
};
using CRoomObjGoodEntity10800 = RewardBox;  // old name
