#pragma once

#include "battle/objects/room_events.h"

struct TBoxItem;

// A box with a reward. A press opens it: its goods fly out, and the box disappears.
class RewardBox : public RoomEventObject {
 public:
  Row<TBoxItem> boxItem;  // its content. null: the tables have no such box, and nobody can open it
  void CallAwake() override;
  void TriggerOprate(Player& hero) override;

 protected:
  void SendShowTips(int64_t, bool) override {}  // sends nothing: the view plays the opening at any such event
};
using CRoomObjGoodEntity10800 = RewardBox;  // its name in the game
