// Trade in a level: a merchant with a window, and booths with goods for sale. People of the town: townspeople.h.
#pragma once

#include "battle/objects/room_events.h"

struct TEvent_Custom_Angel;
struct TEvent_Custom_Demon;

class RoomMerchant : public RoomEventObject {  // a merchant. A press opens the window with his offers
 public:
  Row<TEvent_Custom_Demon> NpcCfg;  // which merchant he is, and what he offers; null: the table is empty
  void CallAwake() override;
  void TriggerOprate(Player& hero) override;
  bool OnDisableOprate(const MLEvent_DisableOprate& event) override;

 protected:
  void SendShowTips(int64_t, bool) override {}  // sends nothing: the view opens the window at any such event

 private:
  bool isDoneForPlayer = false;  // only in a team: the player of this device has chosen an offer
};
using CRoomObjGoodEntity10700 = RoomMerchant;  // its name in the game

// Sets up booths with things for sale. A press only shows a text.
class BoothSale : public RoomEventObject {
 public:
  std::vector<Row<TEvent_Custom_Angel>> event_Custom_Angels;  // by booth
  void CallAwake() override;
  void TriggerOprate(Player& hero) override;

 protected:
  void OnBindPhysics(int id) override;

 private:
  int RandomBoothCount(int playerCount) const;
  Row<TGoods_Goods> good_goods;
};
using CRoomObjGoodEntity10701 = BoothSale;  // its name in the game
